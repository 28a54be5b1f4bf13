#pragma once

#include "engine/foundation/Handle.h"
#include "engine/foundation/KRTime.h"
#include "engine/foundation/KRTypes.h"
#include "game/ai/HUDState.h"
#include "game/ai/TacticCode.h"
#include "game/characters/BodyCommand.h"

#include <memory>
#include <span>
#include <string>
#include <vector>

class AnimStateCharacter;
class HalvecsAI;
class KRSceneContainer;
class SkinnedCharacterNode;
class Team;
struct AITarget;
struct CoverPoint;
struct InfoPoint;

// What others go by who do not know the class. Each tactic's stand in TacticFactory.cpp.
enum TacticTrait : uint32_t
{
	TRAIT_NONE = 0,
	TRAIT_INTERLUDE = 0x1,        // ends by returning to the one before
	TRAIT_FORMATION = 0x2,        // the squad marches in it
	TRAIT_TOO_BUSY_FOR_GUN = 0x4, // no vehicle calls him to its gun
	TRAIT_DEFEATED = 0x8,         // he fights no more
	TRAIT_POSTED = 0x10,          // a mate holds his place when the game is restored
	TRAIT_FIGHTS_ON = 0x20        // whatever becomes of his nerve
};

// What a brain's soldier is doing now. At each think the brain asks it which tactic it wants next, then lets it act; a
// tactic never switches by itself. This base does nothing of its own ("none"), and holds what all share: obeying
// orders, the control of fire, and the use of cover.
class Tactic
{
public:
	// Ready to run, with the brain's order bits set that the code stands for. Null for a code that names none.
	static std::unique_ptr<Tactic> Create(uint32_t code, HalvecsAI &ai, KRAbsoluteTime now);
	static bool Exists(uint32_t code);
	static bool Has(uint32_t code, TacticTrait trait); // false for a code that names none

	explicit Tactic(HalvecsAI &ai);
	Tactic(const Tactic &) = delete;
	Tactic &operator=(const Tactic &) = delete;
	virtual ~Tactic() = default;

	// For the brain
	virtual uint32_t GetType() const { return TACTIC_NONE; }
	virtual std::string GetString() const { return "Doing Nothing"; } // for whoever looks for faults
	virtual HUDState GetHUDState() const { return HUD_STATE_NONE; }   // while nothing worse befalls him
	virtual void Init(KRAbsoluteTime now);
	virtual void DecideTactic(KRAbsoluteTime now); // writes the brain's wanted code
	virtual void Refresh(KRAbsoluteTime now);
	virtual void ArrivedAtDestination(KRAbsoluteTime now);
	virtual void LeaveTactic(uint32_t) {}                     // with the next one's code, before that is made
	virtual uint32_t WillAcceptOrders(uint32_t) { return 0; } // the new order word; 2 and more refuse it
	virtual float AssessThreat(const AITarget &) const { return 0; }
	virtual void UnselectCover(); // the character is giving up his cover point

	KRAbsoluteTime GetTimeInTactic() const;
	bool IsInCover() const { return m_bInCover; }
	bool IsPoppedOut() const { return m_bPoppedOut; }
	bool LooksIndependently() const { return m_bIndependentLook; } // of where he walks
	void SetPreferredTargetDir(const KRVECTOR3 *direction);        // null for none

	// Fire control (TacticFire.cpp)
	virtual void AttackIfPossible(KRAbsoluteTime now);
	virtual bool DecideToLowerGun(KRAbsoluteTime now); // true when it is to be down
	virtual bool DecideToThrowGrenade(KRAbsoluteTime) { return false; }
	virtual void ReloadIfNeededAndNoTarget(KRAbsoluteTime now);
	std::vector<KRVECTOR3> BuildEnemyPositionArray() const; // where they are, or were last known to be

	// Cover (TacticCover.cpp)
	bool PopIntoCover(); // whether it acted, as the next
	bool PopOutOfCover();

protected:
	static constexpr KRAbsoluteTime UNSET{-1000};
	static constexpr float GUN_CLEARANCE = 60; // before a wall that is nearer he lowers it
	static float GetConstant(const char *name);

	// What UseCover may do besides hiding while he reloads or is under fire
	enum CoverUse : uint32_t
	{
		STAY_OUT = 0,
		STEP_ASIDE = 0x1,  // to the overwatch position, for a target that is hard to see
		HIDE_IN_TURN = 0x2 // by the timer
	};

	// ---- How things stand (Tactic.cpp)
	KRVECTOR3 GetPos() const;
	KRSceneContainer *GetScene() const;
	const AnimStateCharacter &GetBody() const;
	Team *GetTeam() const; // these three may be null
	SkinnedCharacterNode *GetLeader() const;
	CoverPoint *GetCover() const;
	float GetSurity() const; // of his aim target; 0 without one
	bool IsStressed() const;
	bool IsWalking() const; // towards a destination
	bool IsLimping() const;
	bool IsLimpingAlong() const { return IsLimping() && IsWalking(); } // too hurt to shoot on his way
	bool IsHighValueTarget() const;
	bool IsNearOnFloor(KRVECTOR3 point, float distance) const;
	bool LooksAlong(KRVECTOR3 direction, float tolerance) const;
	bool HasFightingTeammateNear() const;

	// ---- Deciding. The first two answer whether they have asked for another tactic.
	bool ReactToGrenade();
	bool ObeyOrders(uint32_t except = 0); // the OrderFlags that are this tactic's own, or no reason to leave it
	void ObeyOrdersOnTheMarch();
	void HoldHere();
	void ReturnToPreviousTactic();
	void SurrenderOrCharge();

	// ---- His body. Each does nothing when it is so already.
	void Do(BodyCommand command, float value = PRESSED);
	void Stand();
	void Crouch();
	void StraightenUp(); // out of a lean too
	void SetSprinting(bool on);
	void SetSneaking(bool on);
	void SetScanning(bool on);
	void SetFidgeting(bool on);
	void LookAround(); // where he walks
	void Say(const char *line);
	void SayLater(const char *line, uint32_t milliseconds);
	void Vanish(); // from the level

	// ---- Walking. These plan at once, however recent the brain's last plan is, so false means that there is no way.
	// The destination becomes the one that he has settled on.
	bool WalkTo(KRVECTOR3 &destination, int32_t space, uint32_t pathFlags = 0);
	bool WalkTo(KRVECTOR3 &destination, KRSceneContainer *scene, uint32_t pathFlags = 0);
	bool WalkTo(const InfoPoint &point);
	void WalkUpTo(const SkinnedCharacterNode &leader); // to his own distance from him
	bool CanReachAnyPlayer();                          // stops him
	bool IsJoinedByLadder(int32_t space) const;
	bool IsLeaderBeyondLadder() const;

	// ---- Fire control (TacticFire.cpp)
	virtual bool IsEnemy(const SkinnedCharacterNode &other) const;
	void ChooseAimTarget();
	bool SetGunDown(bool down); // answers with its argument
	bool IsGunAgainstWall() const;
	bool LookToThrow(KRVECTOR3 direction, float tolerance); // true once he looks that way
	void LookAtPathToLastKnown();                           // only with an aim target
	bool AdjustVectorAwayFromWall(KRVECTOR3 &direction);    // whether there is one

	// ---- Cover (TacticCover.cpp)
	void UseCover(KRAbsoluteTime now, uint32_t uses = STEP_ASIDE | HIDE_IN_TURN);
	virtual bool CoverIsInsufficient(KRAbsoluteTime now);
	// The point is moved to where the way to it ends. False when there is none.
	bool WalkToCover(CoverPoint &point, uint32_t pathFlags = 0);
	bool TakeCoverPoint(CoverPoint &point, uint32_t pathFlags = 0); // claims it first
	bool GoToOverwatchPosition();                                   // false when his point has none
	void ReturnFromOverwatch();
	CoverPoint *HandleUnreachableCover(); // takes the best of the rest of the last list that he can get to
	// The nearest that shelters him from the threat, and best from the others too. The radius is about himself.
	CoverPoint *FindCoverFrom(KRVECTOR3 threat, std::span<const KRVECTOR3> threats, uint32_t flags = 0,
	                          float radius = 0) const;

	HalvecsAI &m_AI;
	SkinnedCharacterNode &m_Character; // who outlives his brain

	KRAbsoluteTime m_tStart;
	KRAbsoluteTime m_tAttackNotBefore;
	KRVECTOR3 m_vPreferredTargetDir;
	float m_fPreferredTargetArc = 180; // degrees
	bool m_bUsePreferredTargetDir = false;
	bool m_bIndependentLook = true;

	bool m_bInCover = false; // he has arrived at his cover point
	bool m_bPoppedOut = false;
	bool m_bAtOverwatch = false;
	bool m_bGoingToOverwatch = false;
	bool m_bFaceCoverDir = false; // he must turn to it before he can lean

private:
	bool UsesOverwatch() const { return m_bAtOverwatch || m_bGoingToOverwatch; }
	void SeeWhetherPoppedOut(const CoverPoint &cover);
	void CheckStillInCover(KRAbsoluteTime now);
	bool IsReadyToLean(const CoverPoint &cover);
	bool PrefersRightLean(const CoverPoint &cover, float chance) const;

	KRAbsoluteTime m_tNextPop;
	KRAbsoluteTime m_tNextCoverArcCheck;
	KRAbsoluteTime m_tNextInCoverCheck;
};
