#pragma once

#include "game/ai/AITuning.h"
#include "game/ai/HUDState.h"
#include "game/ai/HalvecsAIState.h"
#include "game/ai/squads/Psyche.h"

#include <memory>
#include <span>

class GroundVehicleNode;
class LadderNode;
class Tactic;
class Team;
class Variable;
class WeaponNode;
struct LookedAt;
struct Perception;

// The brain of one character whom no player steers. It knows what he has noticed and what he was ordered, runs one
// tactic at a time, and drives him by the same body commands as a player's hands. It walks him in every frame, but
// thinks only when the AI manager, which owns it, gives it a turn.
class HalvecsAI : public Mortal
{
public:
	// ---- Its life, thinking and tactics (HalvecsAI.cpp)
	HalvecsAI();
	~HalvecsAI();
	void SetCharacter(SkinnedCharacterNode &character); // once, before anything else
	SkinnedCharacterNode &GetCharacter() const { return *m_pCharacter; }
	bool IsActive() const { return m_bActive; }
	void Activate() { m_bActive = true; } // when the second player has given him back
	void Deactivate() { m_bActive = false; }

	bool Refresh(KRAbsoluteTime now);                // one think; false when he cannot
	KRAbsoluteTime GetNow() const { return m_tNow; } // of the last think that has ended

	Tactic *GetTactic() const { return m_pTactic.get(); } // null for none
	uint32_t GetTacticType() const;                       // 0 for none
	void DecideTactic(KRAbsoluteTime now);
	void ForceTactic(uint32_t code); // at once, and he wants no other; an unknown code leaves him none
	uint32_t GetWantedTactic() const { return m_Choice.m_dwWantedTactic; }
	void SetWantedTactic(uint32_t code) { m_Choice.m_dwWantedTactic = code; } // for the next think
	// For the next think, which does not ask the present one; for good, he never decides for himself again.
	void DemandTactic(uint32_t code, bool forGood = false);
	uint32_t GetPrevTactic() const { return m_Choice.m_dwPrevTactic; }
	TacticChoice &GetTacticChoice() { return m_Choice; }
	void Say(const char *line) const;
	void AbandonCover(); // the next search will not find it, nor any while he is under fire

	// ---- Whom he knows of (HalvecsAITargets.cpp). A slot is TargetList::NONE for nobody.
	// A sighting adds to his surity; anything else raises it to the amount. The position is the stimulus's.
	int32_t SenseTarget(SkinnedCharacterNode &other, KRAbsoluteTime time, float amount,
	                    std::optional<KRVECTOR3> position = {}, bool knownOnly = false, bool seen = false);
	void Perceive(const Perception &perception); // from the proximity manager
	void WarnOfGrenade(KRVECTOR3 position);
	void UpdateTargetList(KRAbsoluteTime now);
	int32_t AddTarget(SkinnedCharacterNode &other, float surity);
	void RemoveTargetNode(const Node *node);
	void SetSawMeFirst(SkinnedCharacterNode &other, SawFirst who);
	SawFirst GetSawMeFirst(const SkinnedCharacterNode &other) const;

	int32_t GetTarget(const Node *node) const;
	AITarget *GetTargetByID(int32_t slot); // null for a free one
	std::span<AITarget> GetTargets() { return std::span(m_Targets.m_aTargets).first(m_Targets.m_lTargetSlots); }
	std::span<const AITarget> GetTargets() const { return const_cast<HalvecsAI *>(this)->GetTargets(); } // with gaps
	int32_t GetNumTargets() const;
	bool IsTargetConfirmed() const { return m_Targets.m_bTargetConfirmed; }
	AITarget *GetHighestSurityTarget();
	AITarget *GetNearestTargetThatCanSeeMe();
	bool HasTargetsAboveSurity(float level, const AITarget *except = nullptr, bool hostileOnly = false) const;
	bool HasTargetsInCoverArc() const;
	float GetDistanceToClosestEnemy() const;                                // 100,000,000 without one
	bool IsEnemy(const AITarget &target) const;                             // false for a free slot
	bool IsAimingAt(const SkinnedCharacterNode &other, float surity) const; // and surer of him than that
	bool AimTargetIsTargetingMe() const;
	WeaponNode *GetNearestDiscardedWeapon() const;

	void SetSightDistance(float distance) { m_Senses.m_fSightDistance = distance; }
	void SetDeaf(bool deaf) { m_Senses.m_bDeaf = deaf; }
	bool IsFriendlyInLineOfFire() const { return m_Senses.m_bFriendlyInLineOfFire; }
	bool IsGrenadeNearby() const { return m_Senses.m_bGrenadeNearby; }
	KRVECTOR3 GetGrenadePos() const { return m_Senses.m_vGrenadePos; }

	// ---- Aiming and firing (HalvecsAIFiring.cpp)
	AITarget *GetAimTarget() { return GetTargetByID(m_Targets.m_lAimSlot); } // null for none; else it has a node
	const AITarget *GetAimTarget() const { return const_cast<HalvecsAI *>(this)->GetAimTarget(); }
	SkinnedCharacterNode *GetAimCharacter() const; // null for none
	void SetAimTarget(int32_t slot) { m_Targets.m_lAimSlot = slot; }
	KRVECTOR3 GetTargetPos() const; // of the part that he aims at; only with an aim target
	// Prefers those within so many degrees of a direction. The best one's slot, which he need not have taken.
	int32_t ChooseAimTarget(std::optional<KRVECTOR3> facing = {}, float maxAngle = 0);
	void ChooseROF();
	void ChooseAimWeapon();
	bool DecideAttackAimTarget() const;
	bool AttackAimTarget(KRAbsoluteTime now); // true when his aim was on the target
	bool CanFireRPG() const;
	void LookAtAimTarget(LookPriority priority = LOOK_WITH_TORSO);
	void ReloadCurrentWeaponIfNeeded(KRAbsoluteTime now, bool early); // early: at half a magazine
	void ReleaseTrigger();                                            // if he holds it
	KRAbsoluteTime GetNextGrenadeTime() const { return m_Gunnery.m_tNextGrenade; }
	void SetNextGrenadeTime(KRAbsoluteTime time) { m_Gunnery.m_tNextGrenade = time; }

	// ---- Walking (HalvecsAIMovement.cpp; the plans in HalvecsAIPath.cpp)
	// The destination that he has settled on, or the given one when he refuses: as within 300 ms of the last. The
	// flags are PathFlags; the scene may be null.
	KRVECTOR3 SetDestination(KRVECTOR3 destination, int32_t space, bool plan = true, uint32_t flags = 0);
	KRVECTOR3 SetDestination(KRVECTOR3 destination, KRSceneContainer *scene, bool plan = true, uint32_t flags = 0);
	void AllowReplan() { m_Walk.m_tNextReplan = {}; }  // at once
	void InsertImmediateDestination(KRVECTOR3 point);  // a detour
	void PlanAround(const GroundVehicleNode &vehicle); // which has come to stand in his way, or elsewhere
	KRVECTOR3 ShortenPath(float distance);             // the new destination
	void AdjustDestination(KRVECTOR3 point);           // which counts as reached
	void StopMovingToDestination();                    // not on a ladder
	void RefreshMovement(KRAbsoluteTime now);
	void Move(MoveCode code);
	void ArrivedAtIntermediatePoint();
	void NotifyGotOffLadder();

	bool IsMovingToDestination() const { return m_Walk.m_bMovingToDestination; }
	bool IsOnFinalLeg() const { return m_Walk.IsOnFinalLeg(); }
	KRVECTOR3 GetDestination() const { return m_Walk.m_vDestination; }
	KRVECTOR3 GetPathPointPos() const { return m_Walk.m_PathPoint.position; }
	bool IsGoingAroundVehicle() const;
	bool IsGoingUpLadder() const;
	LadderNode *GetLadderOnPath() const; // the next, or null
	Walk &GetWalk() { return m_Walk; }
	const Walk &GetWalk() const { return m_Walk; }
	int32_t GetSpaceID() const { return m_Walk.m_lSpaceID; }

	// ---- Looking and turning (HalvecsAIFacing.cpp). A step of 0 seconds has no limit.
	void SetLookAt(std::optional<KRVECTOR3> point, LookPriority priority = LOOK_WITH_TORSO); // none: where he walks
	void SetLookInDirection(KRVECTOR3 direction, LookPriority priority = LOOK_WITH_TORSO);
	void MasterControlLookAt(KRVECTOR3 point, LookPriority priority);
	bool DoTeamMemberFace(KRAbsoluteTime now); // true while he looks at the mate
	const LookRequest &GetLook() const { return m_Gaze.m_Request; }
	MoveCode SetOrientation(const LookRequest &look, std::optional<KRVECTOR3> moveTo, float seconds);
	void DoYaw(float angle, float seconds);
	void SetUpperBodyRotation(float target, float seconds);
	float TurnHeadYaw(float angle, float side) const; // the head's share of a turn

	// ---- Orders (HalvecsAIOrders.cpp). His tactic carries them out at his next think.
	OrderAnswer OrderGoTo(const LookedAt &place);
	OrderAnswer OrderCover(const LookedAt &place);
	OrderAnswer OrderSuppress(const LookedAt &place);
	OrderAnswer OrderGrenade(const LookedAt &place, bool smoke);
	OrderAnswer OrderFlank(const LookedAt &place);
	OrderAnswer OrderRestrain(SkinnedCharacterNode &prisoner);
	OrderAnswer OrderHold();
	OrderAnswer OrderTakeDown();
	OrderAnswer OrderTarget(Node *node); // a character, or a vehicle with one in it
	OrderAnswer OrderToggleFiring();
	OrderAnswer OrderToggleFollowing();
	void ClearFormationOrders(); // every task, not only to follow
	void RestorePrevOrders();    // with their position and scene
	void SetFiring(bool allowed);
	void SetFollowing(bool following);

	bool HasOrder(uint32_t anyOf) const { return m_Orders.m_dwOrders & anyOf; }
	uint32_t GetOrderWord() const { return m_Orders.m_dwOrders; }
	void ChangeOrders(uint32_t clear, uint32_t set) { m_Orders.m_dwOrders = (m_Orders.m_dwOrders & ~clear) | set; }
	KRVECTOR3 GetOrderPos() const { return m_Orders.m_vOrderPos; }
	KRSceneContainer *GetOrderScene() const { return m_Orders.m_pOrderScene.Get(); }
	Node *GetOrderTarget() const { return m_Orders.m_pOrderTarget.Get(); }
	void SetOrderPlace(KRVECTOR3 position, KRSceneContainer *scene);
	Orders &GetOrders() { return m_Orders; }
	HUDState GetHUDActionState() const;
	HUDState GetHUDMovementState() const;

	// ---- How he feels, and what he says (HalvecsAIPsyche.cpp)
	float GetMorale() const { return m_Morale.GetValue(); }
	float GetDiscipline() const { return m_Discipline.GetValue(); }
	PsycheModelTrait &GetMoraleTrait() { return m_Morale; }
	PsycheModelTrait &GetDisciplineTrait() { return m_Discipline; }
	float GetStressThreshold() const { return m_Nerves.m_fStressThreshold; }
	bool IsInCover() const { return m_Nerves.m_bInCover; }
	void SetInCover(bool inCover) { m_Nerves.m_bInCover = inCover; }
	void SetLastSettled(KRAbsoluteTime time) { m_Nerves.m_tLastSettled = time; }
	void HandleAffecter(const char *name, float scale = 1);
	bool CanBeMotivated() const;
	void Motivate() { BeShoutedAt("moti"); }
	bool CanComply() const;
	void Comply() { BeShoutedAt("comp"); }
	void Restrain();
	void NotifyWasHit();
	void TalkAboutBeingShot(const SkinnedCharacterNode &shooter);
	void KilledEnemy(const SkinnedCharacterNode &victim);
	void ReactToBeingPinned();
	void DetermineFacialExpression();

	// ---- Scripts, by way of his character (HalvecsAIScript.cpp)
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result);

private:
	// HalvecsAI.cpp
	bool IsBusyWithLadder() const;
	bool IsHidingInCover() const;
	void TakeHeartFromLeader();
	void StayOutOfAbandonedCover();
	void FeelAimedAt(float seconds);
	void CheckForBeingPinned(KRAbsoluteTime now);
	void RunTactic(KRAbsoluteTime now);
	void TellTactic(void (Tactic::*event)(KRAbsoluteTime), KRAbsoluteTime now);
	void DoChores(KRAbsoluteTime now);
	void ChooseNightVision();

	// HalvecsAITargets.cpp
	void Forget(int32_t slot);
	void ReactToSurity(int32_t slot, float before);
	void ReportSighting(SkinnedCharacterNode &other);
	void AgeTarget(int32_t slot, KRAbsoluteTime now);
	float GetSightInterval() const;
	void CheckLineOfFire();

	// HalvecsAIFiring.cpp
	float WeighTarget(const AITarget &target, bool inView) const;
	void TakeAim(int32_t slot);
	FirePace SetUpWeapon(const WeaponNode &weapon);
	bool MustSpareFriend() const;
	bool IsAimOnTarget() const;
	void Strike(KRAbsoluteTime now);
	void WorkTrigger(KRAbsoluteTime now);
	void PullOnce(KRAbsoluteTime now, const AITuning::Duration &pause);
	void FireBursts(KRAbsoluteTime now, const AITuning::Duration &length);
	void CeaseFireForFriends();

	// HalvecsAIPath.cpp
	void FindOwnSpace();
	bool PlanPath(uint32_t flags);
	bool IsGoingThroughDoor() const;
	void OpenDoorOnPath();
	void GoRoundOpenDoor();

	// HalvecsAIMovement.cpp
	void CheckForArrival(KRAbsoluteTime now, float seconds);
	float MeasureStall(float distance, float seconds);
	bool HasFallenOffHisWay() const;
	void Arrive(KRAbsoluteTime now);
	void StartAfresh();
	MoveCode Steer(float seconds);
	bool EndLean();
	bool MustQueueForLadder() const;
	void GetOnLadderWhenFree();
	void Breathe() const;

	// HalvecsAIFacing.cpp
	void RequestLook(LookRequest look);
	void PitchTowards(KRVECTOR3 point, LookPriority priority);
	float Face(KRVECTOR3 point, float seconds);
	void LookWhileStanding(KRVECTOR3 point, LookPriority priority, float seconds);
	MoveCode WalkWhileLooking(KRVECTOR3 point, KRVECTOR3 moveTo, LookPriority priority);

	// HalvecsAIOrders.cpp
	OrderAnswer AskTactic();
	OrderAnswer GiveTask(uint32_t task, KRVECTOR3 position, KRSceneContainer *scene, Node *target = nullptr);
	void KeepOrders(const Orders &before);

	// HalvecsAIPsyche.cpp
	void BeShoutedAt(const char *affecter);

	const AITuning &m_Tuning;                     // the manager's
	SkinnedCharacterNode *m_pCharacter = nullptr; // who does not end before his brain
	bool m_bActive = true;
	KRAbsoluteTime m_tNow;
	KRAbsoluteTime m_tNextStateCheck;

	TargetList m_Targets;
	Senses m_Senses;
	Gunnery m_Gunnery;
	Walk m_Walk;
	PathStatistics m_PathStatistics;
	Gaze m_Gaze;
	Orders m_Orders;
	PsycheModelTrait m_Morale, m_Discipline;
	Nerves m_Nerves;
	TacticChoice m_Choice;
	std::unique_ptr<Tactic> m_pTactic;
	int32_t m_nTacticCalls = 0;                              // that have not returned
	std::vector<std::unique_ptr<Tactic>> m_aReplacedTactics; // during those
};
