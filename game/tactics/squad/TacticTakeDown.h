#pragma once

#include "game/tactics/Tactic.h"

class DoorwayNode;
struct TakeDown;
struct TakeDownPoint;

// The squad takes a room ("take"). They stack beside its door; at the leader's word one may throw in a grenade; then
// they go in one after the other, each to a corner of his own, and hold until it is clear.
class TacticTakeDown : public Tactic
{
public:
	using Tactic::Tactic;

	uint32_t GetType() const override { return TACTIC_TAKE_DOWN; }
	std::string GetString() const override { return "HalvecsTakeDown"; }
	HUDState GetHUDState() const override;
	void Init(KRAbsoluteTime now) override;
	void DecideTactic(KRAbsoluteTime now) override;
	void Refresh(KRAbsoluteTime now) override;
	void ArrivedAtDestination(KRAbsoluteTime now) override;
	void LeaveTactic(uint32_t next) override;
	uint32_t WillAcceptOrders(uint32_t orders) override;
	bool DecideToLowerGun(KRAbsoluteTime now) override;

	bool IsStacked() const;
	bool HasLeftStack() const { return m_State.stage != Stage::Stack; }
	bool IsThrowingGrenadeIn() const { return m_State.stage == Stage::GrenadeReady || m_State.stage == Stage::Throw; }
	int32_t GetStackPoint() const { return m_State.nStackPoint; }

private:
	enum class Stage
	{
		Stack,
		GrenadeReady,
		Throw,
		GrenadeWait,
		Breach,
		GoIn,
		Hold
	};
	// All that a new order forgets
	struct State
	{
		Stage stage = Stage::Stack;
		Handle<DoorwayNode> pDoorway;
		int32_t nStackPoint = -1; // from the door back
		int32_t nLeaderStackPoint = 3;
		int32_t nGrenadierPlace = -1;
		KRVECTOR3 vStackPosition;
		KRAbsoluteTime tArrived, tCloseDoor, tGo;
		KRAbsoluteTime tHoldUntil; // in the room: from the first quiet moment on, before which it is 0
		bool bArrived = false;
		bool bSentIn = false;
		bool bWithGrenade = false;
		bool bIsGrenadier = false;
		bool bStartAgain = false;
	};

	TakeDown &GetPlan() const;
	DoorwayNode &GetDoorway() const { return *m_State.pDoorway.Get(); }
	TakeDownPoint *GetPoint(bool inRoom) const; // his own, or null
	bool HoldsFrag() const;
	void PutFragAway();
	void MoveDoor(bool open);
	void QueueAtDoor(KRAbsoluteTime now);

	void RefreshStackStage(KRAbsoluteTime now);
	void BreakOff();
	bool IsJostled(KRAbsoluteTime now) const;
	void ChooseStackPoint();
	void GoToStackPoint(KRAbsoluteTime now);
	void WaitInStack();
	void LeaveStack(KRAbsoluteTime now);
	void RefreshGrenadeReadyStage(KRAbsoluteTime now);
	void RefreshThrowStage(KRAbsoluteTime now);
	void RefreshGrenadeWaitStage(KRAbsoluteTime now);
	bool HasDustSettled(KRAbsoluteTime now) const;
	bool IsWaitingForLeader(KRAbsoluteTime now) const;
	void RefreshBreachStage(KRAbsoluteTime now);
	void RefreshGoToStage();
	void RefreshHoldStage(KRAbsoluteTime now);

	State m_State;
};
