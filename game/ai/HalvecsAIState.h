#pragma once

#include "engine/collision/Collision.h"
#include "engine/foundation/Handle.h"
#include "engine/foundation/KRTime.h"
#include "game/ai/TacticCode.h"
#include "game/ai/navigation/AStarPathPoint.h"

#include <array>
#include <optional>
#include <set>
#include <vector>

class KRSceneContainer;
struct CoverPoint;
class Node;
class SkinnedCharacterNode;

// What a brain is made of, grouped by who writes it. Angles are degrees, times in floats are seconds.

constexpr KRAbsoluteTime SECOND{1000};

// ---- What he knows

enum SawFirst : int32_t
{
	SAW_UNDECIDED = -1,
	I_SAW_HIM_FIRST,
	HE_SAW_ME_FIRST
};

// Somebody whom he has seen, heard or been told of. The record of one who is deleted is free at once.
struct AITarget
{
	// How sure he must be
	static constexpr float AWARE = 0.1f;
	static constexpr float CONFIRMED = 0.75f;
	static constexpr float TRACKED = 0.8f; // he knows where the other is, even behind a wall

	SkinnedCharacterNode *GetNode() const { return m_pNode.Get(); } // null for a free slot
	KRSceneContainer *GetScene() const { return m_pScene.Get(); }

	Handle<SkinnedCharacterNode> m_pNode;
	Handle<KRSceneContainer> m_pScene;
	KRVECTOR3 m_vLastKnownPos;
	KRVECTOR3 m_vLastSeenPos; // carried on by the velocity: where he is guessed to be
	KRVECTOR3 m_vVelocity;    // on the ground
	float m_fSightLength = 0; // how far the last line of sight towards him ran
	float m_fDistance = 0;
	KRAbsoluteTime m_tLastSensed; // with a surity above 0.6
	float m_fSurity = 0;          // 0..1
	SawFirst m_lSawMeFirst = SAW_UNDECIDED;
	uint32_t m_dwTargetTactic = 0;
	SightPoint m_lAimPart = SIGHT_HEAD;
	bool m_bNewlyConfirmed = false; // until the next think
};

struct TargetList
{
	static constexpr int32_t CAPACITY = 64;
	static constexpr int32_t NONE = -1;

	std::array<AITarget, CAPACITY> m_aTargets;
	int32_t m_lTargetSlots = 0; // one past the highest that was ever used
	int32_t m_lAimSlot = NONE;
	bool m_bTargetConfirmed = false; // one was, since this think began
};

struct Senses
{
	float m_fSightDistance = 0;
	KRAbsoluteTime m_tLastSightCheck;
	SightPoint m_lSightPart = SIGHT_ORIGIN; // each sweep tries another
	bool m_bDeaf = false;
	bool m_bFriendlyInLineOfFire = false;
	bool m_bGrenadeNearby = false; // until the end of the next think
	KRVECTOR3 m_vGrenadePos;
};

// ---- What he is to do

enum OrderFlag : uint32_t
{
	ORDER_GO_TO = 0x2,
	ORDER_FIRE = 0x4, // he may
	ORDER_FOLLOW = 0x8,
	ORDER_TAKE_DOWN = 0x10,
	ORDER_SUPPRESS = 0x20,
	ORDER_COVER = 0x40,
	ORDER_TARGET = 0x80,
	ORDER_GUARD = 0x100,
	ORDER_AGGRESSIVE = 0x200,
	ORDER_CAUTIOUS = 0x400,
	ORDER_DEFENSIVE = 0x800,
	ORDER_SMOKE = 0x1000,
	ORDER_FRAG = 0x2000,
	ORDER_RESTRAIN = 0x4000,
	ORDER_FLANK = 0x8000
};

constexpr uint32_t ORDER_STANCES = ORDER_GUARD | ORDER_AGGRESSIVE | ORDER_CAUTIOUS | ORDER_DEFENSIVE; // one at a time
constexpr uint32_t ORDER_GRENADES = ORDER_SMOKE | ORDER_FRAG;

// The tactic that carries a task out; none for what only says how he fights. As a switch without a default, so that the
// compiler names an order that is missing.
constexpr TacticCode GetTacticForOrder(OrderFlag order)
{
	switch (order)
	{
	case ORDER_GO_TO:
	case ORDER_RESTRAIN:
		return TACTIC_GO_TO;
	case ORDER_FOLLOW:
		return TACTIC_COLUMN;
	case ORDER_TAKE_DOWN:
		return TACTIC_TAKE_DOWN;
	case ORDER_SUPPRESS:
	case ORDER_COVER:
	case ORDER_TARGET:
		return TACTIC_SUPPRESS;
	case ORDER_SMOKE:
	case ORDER_FRAG:
		return TACTIC_GRENADE;
	case ORDER_FLANK:
		return TACTIC_FLANK;
	case ORDER_FIRE:
	case ORDER_GUARD:
	case ORDER_AGGRESSIVE:
	case ORDER_CAUTIOUS:
	case ORDER_DEFENSIVE:
		return NO_TACTIC;
	}
	return NO_TACTIC;
}

// What a new order replaces: he has one task at a time.
constexpr uint32_t ORDER_TASKS = []
{
	uint32_t tasks = 0;
	for (uint32_t flag = 1; flag != 0; flag <<= 1)
		if (GetTacticForOrder(static_cast<OrderFlag>(flag)) != NO_TACTIC)
			tasks |= flag;
	return tasks;
}();

enum OrderAnswer : int32_t
{
	ORDER_ACCEPTED,
	ORDER_RELUCTANT, // but accepted
	ORDER_REFUSED
};

struct Orders
{
	uint32_t m_dwOrders = ORDER_FIRE;
	KRVECTOR3 m_vOrderPos;
	Handle<KRSceneContainer> m_pOrderScene;
	Handle<Node> m_pOrderTarget;

	// What he returns to
	uint32_t m_dwPrevOrders = ORDER_FIRE;
	KRVECTOR3 m_vPrevOrderPos;
	Handle<KRSceneContainer> m_pPrevOrderScene;
};

struct TacticChoice
{
	uint32_t m_dwWantedTactic = NO_TACTIC_CODE;
	uint32_t m_dwPrevTactic = NO_TACTIC_CODE;
	bool m_bForceTactic = false;  // the wanted one is taken without asking the present one
	bool m_bTacticLocked = false; // and that stays so
};

// ---- How he feels

struct Nerves
{
	float m_fStressThreshold = 0.5f; // of his character's shot stress
	KRAbsoluteTime m_tLastSettled;   // he arrived, ducked into cover or was pinned
	KRAbsoluteTime m_tLastUpset{-10000};
	KRAbsoluteTime m_tLastMotivated{-10000}; // or made to comply
	int32_t m_lMotivateCount = 0;            // each time counts half as much as the one before
	bool m_bLeaderAffecterApplied = false;
	bool m_bInCover = false; // ducked into it: he does not forget those whom he cannot see meanwhile
	std::set<const CoverPoint *> m_AbandonedCover; // to which he does not go back yet

	KRAbsoluteTime m_tLastBreath;
	KRAbsoluteTime m_tNextShotTalk;
	std::optional<KRAbsoluteTime> m_tNextSpeech; // he confirms then
};

// ---- How he shoots

// How he paces the trigger. A pull fires whatever the weapon is set to.
enum class FirePace : int32_t
{
	SlowShots,
	QuickShots,
	RifleBursts,
	SlowPulls, // of a weapon that is set to bursts
	QuickPulls,
	ShortMachineGunBursts,
	LongMachineGunBursts,
	ShortHeavyBursts,
	LongHeavyBursts,
	Continuous,
	Sniping
};

struct Gunnery
{
	FirePace m_lROFMode = FirePace::SlowShots;
	KRAbsoluteTime m_tNextAimChoice;
	KRAbsoluteTime m_tNextShot; // or the end of the burst
	std::optional<KRAbsoluteTime> m_tReloadAt;
	KRAbsoluteTime m_tNextGrenade; // no throw from cover before then
	bool m_bWeaponUsable = true;
};

// ---- Where he goes

enum MoveCode : int32_t
{
	MOVE_STOP,
	MOVE_FORWARD,
	MOVE_RIGHT,
	MOVE_LEFT,
	MOVE_BACK
};

// Whether he gets any nearer to the point that he walks to
struct Headway
{
	float m_fNearest = FLT_MAX;
	float m_fStalledSeconds = 0; // for which he has walked since
};

struct Walk
{
	bool IsOnFinalLeg() const { return m_lPathIndex == 0 && m_vDestination == m_PathPoint.position; }

	bool m_bMovingToDestination = false;
	bool m_bWaitingForLadder = false;
	KRVECTOR3 m_vDestination;
	float m_fArrivalDistSq = 1;
	int32_t m_lSpaceID = NO_SPACE, m_lDestSpaceID = NO_SPACE; // the obstacle spaces of him and of his destination
	MoveCode m_lMoveDir = MOVE_STOP;
	KRAbsoluteTime m_tNextReplan;
	KRAbsoluteTime m_tLastStep;
	Headway m_Headway;
	int32_t m_nFreshStarts = 0; // plans that he has made on this walk because he was stuck

	AStarPathPoint m_PathPoint, m_PrevPathPoint; // that he walks to, and that he has reached
	std::vector<AStarPathPoint> m_aPath;         // from the destination back to the first point that he walked to
	int32_t m_lPathIndex = 0;                    // counts down
};

struct PathStatistics
{
	uint32_t m_dwObstacleTests = 0, m_dwEdgeTests = 0, m_dwPathSearches = 0;
};

// ---- Where he looks

// What turns
enum LookPriority : int32_t
{
	LOOK_WITH_BODY,
	LOOK_WITH_TORSO, // whichever way he walks
	LOOK_WITH_HEAD
};

struct LookRequest
{
	std::optional<KRVECTOR3> m_vLook;
	bool m_bLookIsDirection = false;
	LookPriority m_lLookPriority = LOOK_WITH_TORSO;
};

struct Gaze
{
	LookRequest m_Request;
	std::optional<LookRequest> m_SavedLook; // while a master look has his head
	bool m_bLookHeld = false;               // requests are ignored for the rest of this think

	int32_t m_lFaceMember = 0; // the slot of the mate whom he turns to
	std::optional<KRAbsoluteTime> m_tFaceMemberUntil;
};
