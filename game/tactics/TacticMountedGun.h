#pragma once

#include "game/tactics/Tactic.h"

class GroundVehicleNode;

// He runs to a vehicle that has called him, and which keeps its first gun for him meanwhile ("find").
class TacticFind : public Tactic
{
public:
	using Tactic::Tactic;
	static void Send(SkinnedCharacterNode &soldier, GroundVehicleNode &vehicle); // at once; nothing without a brain

	uint32_t GetType() const override { return TACTIC_FIND; }
	std::string GetString() const override { return "GotoMachineGun"; }
	HUDState GetHUDState() const override { return HUD_STATE_GOING_TO; }
	void Init(KRAbsoluteTime now) override;
	void DecideTactic(KRAbsoluteTime now) override;
	void Refresh(KRAbsoluteTime now) override;
	void ArrivedAtDestination(KRAbsoluteTime now) override;
	void LeaveTactic(uint32_t next) override;

private:
	bool HasSeat() const; // the vehicle still waits for him, or has taken him
	void ReleaseSeat();   // unless he sits in it
	void SetOut(const GroundVehicleNode &vehicle);
	void GiveUp();
	void StopMusic();

	Handle<GroundVehicleNode> m_pVehicle;
	int32_t m_nApproaches = 0;
	int32_t m_nMusic = -1; // while it plays for him
};

// He sits behind a mounted gun, and leaves it only for an order ("engf").
class TacticEngageFixed : public Tactic
{
public:
	using Tactic::Tactic;

	uint32_t GetType() const override { return TACTIC_ENGAGE_FIXED; }
	std::string GetString() const override { return "Engaging from vehicle"; }
	HUDState GetHUDState() const override { return HUD_STATE_AT_GUN; }
	void Init(KRAbsoluteTime now) override;
	void DecideTactic(KRAbsoluteTime now) override;
	void Refresh(KRAbsoluteTime now) override { AttackIfPossible(now); }
	void LeaveTactic(uint32_t next) override; // he gets off
	void AttackIfPossible(KRAbsoluteTime now) override;
	bool DecideToLowerGun(KRAbsoluteTime) override { return false; }

private:
	bool IsGunOnTarget() const;
};
