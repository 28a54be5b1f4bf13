#pragma once

#include "engine/foundation/Handle.h"
#include "engine/foundation/KRTime.h"
#include "engine/foundation/KRTypes.h"

#include <array>
#include <cfloat>
#include <cstdint>
#include <ranges>
#include <string>

class DoorwayNode;
class GroundVehicleNode;
class HalvecsAI;
class KRSceneContainer;
class LadderNode;
class Node;
class SkinnedCharacterNode;
struct LookedAt;

constexpr int32_t TEAMS = 32;
constexpr int32_t PLAYER_TEAM = 0; // the player in slot 0, his mates in 1 to 3
constexpr int32_t NO_TEAM = -1;

// Each team has the bit of its number.
enum Side : uint32_t
{
	SIDE_PLAYER = 0x0000003F,
	SIDE_ENEMY = 0x3FFFFFC0,
	SIDE_CIVILIAN = 0xC0000000,

	// The enemies are two blocs, which also fight each other.
	SIDE_NORTHERN_AND_RADICAL = 0x00FC0FC0,
	SIDE_EASTERN_AND_MILITIA = 0x3F03F000
};

enum FormationKind : int32_t
{
	FORMATION_DOUBLE_COLUMN = 0,
	FORMATION_SINGLE_COLUMN = 1,
	FORMATION_OPEN = 4,
	FORMATION_CLOSED = 5
};

// The room that a squad is taking. Each order begins it anew; the members' tactics carry it on.
struct TakeDown
{
	static constexpr KRAbsoluteTime NO_GRENADE_YET{-1000};
	static constexpr int32_t NO_STACK_POINT = 4;

	Handle<DoorwayNode> pDoorway;
	int32_t nSide = 0; // from which they come
	bool bWithGrenade = false;
	bool bGo = false; // the leader has given the word, or has gone in
	bool bLeaderEnteredRoom = false;
	bool bStackerArrived = false;
	KRAbsoluteTime tGrenade = NO_GRENADE_YET;
};

// Where somebody has walked. Behind a door that is another scene than the one that he is in now.
struct Breadcrumb
{
	KRVECTOR3 vPosition;
	Handle<KRSceneContainer> pScene;
};

// Characters who act together: the player's squad, a group of enemies, some civilians. It passes orders to their
// brains, makes one of them speak for all, and keeps what their tactics share. The application owns all 32.
// A member is conscious above health 0 and alive above -100. A slot that does not exist counts as empty.
class Team : public Mortal
{
public:
	static constexpr int32_t SLOTS = 16;
	static constexpr int32_t NO_SLOT = -1;
	static constexpr int32_t TRAILS = 3; // the members in the first slots leave one
	static constexpr uint32_t ANY_TACTIC = 0;

	// ---- Who it is, and who is in it (Team.cpp)
	Team() { ClearTeam(); }
	void Init(int32_t index, std::string name); // gives it its side
	void ClearTeam();                           // keeps only those two
	void Refresh(KRAbsoluteTime now);           // once a frame, from whichever member comes first
	const std::string &GetName() const { return m_sName; }
	uint32_t GetSide() const { return m_dwSide; }
	bool IsOn(Side side) const { return m_dwSide & side; }
	void SetHostility(uint32_t sides) { m_dwHostility = sides; }
	uint32_t GetHostility() const { return m_dwHostility; }
	bool IsHostile(uint32_t sides) const { return (sides & m_dwHostility) == sides; }
	bool IsHostile(const Team *other) const { return other && IsHostile(other->m_dwSide); } // need not be mutual
	bool IsAlly(const Team *other) const { return other && other->m_dwHostility == m_dwHostility; }

	// For SkinnedCharacterNode::SetTeam. The wanted slot or the next free one; NO_SLOT when all are taken.
	int32_t AddMember(SkinnedCharacterNode *character, int32_t slot);
	void RemoveMember(int32_t slot);
	SkinnedCharacterNode *GetMember(int32_t slot) const; // or null
	auto GetMembers() const                              // for (SkinnedCharacterNode *member : ...): never null
	{
		return m_aSlots | std::views::transform([](const Slot &slot) { return slot.pMember.Get(); }) |
		       std::views::filter([](const SkinnedCharacterNode *member) { return member != nullptr; });
	}
	int32_t GetMemberCount() const { return m_nMemberCount; } // who have ever joined
	int32_t GetIndexInTeam(const SkinnedCharacterNode *character) const;

	SkinnedCharacterNode *GetLeader() const;                    // or null
	int32_t AppointNewLeader(KRAbsoluteTime now, int32_t slot); // 0; 1 while the last one is still missed
	void LeaderDies(KRAbsoluteTime now);

	// ---- Questions (Team.cpp). Tactics go by their codes.
	int32_t GetNumMembersActive() const; // conscious and visible
	int32_t GetNumMembersAlive() const;
	int32_t GetNumMembersConscious() const;
	bool HasCasualty() const;                             // a member who is down or dead
	int32_t GetNumMembersInTactic(uint32_t tactic) const; // the player counts for every tactic
	// How many of those who are alive and in the tactic stand before him; SLOTS when he is no living member.
	int32_t GetPositionInTeam(const SkinnedCharacterNode *character, uint32_t tactic) const;
	// Which of the conscious mates in the tactic, counted from 1, is the first with a frag grenade; -1 for none.
	int32_t GetFirstMemberIndexWithGrenade(uint32_t tactic, bool selectedOnly) const;
	// Null for nobody
	SkinnedCharacterNode *GetUnhealthiestMember() const;
	SkinnedCharacterNode *GetClosestMemberToMember(int32_t slot, bool consciousOnly = true,
	                                               float limit = FLT_MAX) const;
	SkinnedCharacterNode *GetSelectedNearestToLeader() const;
	SkinnedCharacterNode *GetRandomLivingTeammate() const;
	SkinnedCharacterNode *GetGunner() const; // who carries the machine gun, and answers for the whole squad

	bool AnyOtherMemberAwareOfThreats(const SkinnedCharacterNode *character) const;
	bool AnyOtherMemberFleeing(const SkinnedCharacterNode *character) const;
	bool AnyOtherMemberFleeingGrenade(const SkinnedCharacterNode *character) const;
	bool AnyUndefeatedTeammateIsWithinDistance(int32_t slot, float distance) const;
	bool AnyTeammateCloserToLadderIsGoingToGetOnIt(int32_t slot, const LadderNode *ladder, bool atTop) const;
	bool HasTakenDamageWithinTime(float seconds) const;
	bool IsInCombat(KRAbsoluteTime now) const; // only ever a team that a player leads

	// ---- Marching (TeamFormation.cpp)
	void SetTeamFormationTactic(uint32_t tactic); // those who march in another formation change over
	uint32_t GetFormationTactic() const { return m_dwFormationTactic; }
	bool IsDoubleColumn() const { return m_bDoubleColumn; }
	void CalculateFollowSpacing(const SkinnedCharacterNode *character); // as he moves: lays his trail
	// Where the one at that place in the file should be. Null until the trail is long enough.
	const Breadcrumb *GetFollowPosition(int32_t place, int32_t trail = 0, float scale = 1) const;
	// Gives him his last target back while that is too near the target of the man whom he follows.
	void GetModifedMovePosition(int32_t slot, KRVECTOR3 &position, float spacing);
	// Of those who were sent somewhere together one moves while the others cover him. The first passes the turn on; the
	// second does so too when he whose turn it is has fallen, or has been called away.
	void IncrementBounder(int32_t slot, bool leaveGroup);
	bool IsHisTurnToMove(int32_t slot);
	bool IsBounder(int32_t slot) const { return GetSlot(slot).bBounder; }
	int32_t GetGoToPlace(int32_t slot) const { return GetSlot(slot).nGoToPlace; } // from 1; 0 when he was never sent
	void WarpTeamToLeader();

	// ---- Choosing mates, and orders to those chosen (TeamOrders.cpp). `keep` is the slot of him who chooses.
	bool SelectMember(int32_t slot, int32_t keep, bool toggle); // these two: whether they are selected now
	bool SelectAllMembers(int32_t keep, bool toggle);
	void LeaveChoice(int32_t slot); // he can obey no longer; if he was the only one, all others are selected
	bool IsSelected(int32_t slot) const { return GetSlot(slot).bSelected; }
	KRAbsoluteTime GetSelectTime(int32_t slot) const { return GetSlot(slot).tSelected; }
	KRAbsoluteTime GetLastSelectTime() const { return m_tLastSelect; }

	void OrderGoTo(const LookedAt &place);
	void OrderFlank(const LookedAt &place);
	void OrderGrenade(const LookedAt &place, bool smoke);
	void OrderRestrain(SkinnedCharacterNode *prisoner);
	void OrderSuppressCover(const LookedAt &place, bool cover);
	void OrderTarget(Node *target);
	void OrderHoldFire();
	void OrderOpenFire();
	void OrderHoldPosition();
	bool OrderToggleFiring();    // whether they may fire now
	bool OrderToggleFollowing(); // whether they follow now
	void OrderSingleColumn();
	void OrderDoubleColumn();

	// ---- Taking a room (TeamOrders.cpp, TeamTakeDown.cpp)
	void OrderTakeDown(DoorwayNode *doorway, bool withGrenade);
	TakeDown &GetTakeDown() { return m_TakeDown; }
	const TakeDown &GetTakeDown() const { return m_TakeDown; }
	void RefreshTakeDown(); // from those in the stack: they follow a leader who goes in first
	bool GetTakeDownHasLeaderEnteredRoom() const { return m_TakeDown.bLeaderEnteredRoom; }
	int32_t GetTakeDownLeaderStackPoint() const; // 0 to 2, or NO_STACK_POINT
	bool GetTakeDownPointStacked() const;        // the first man is ready
	void TakedownStackerArrives();

	// ---- What happens to all of them (TeamReactions.cpp)
	void HandleAffecter(const char *affecter, const SkinnedCharacterNode *except = nullptr);
	void NotifyTeamOfTarget(SkinnedCharacterNode &target, HalvecsAI &notifier, bool speak);
	void ReactToNewHostile(SkinnedCharacterNode *spotter, SkinnedCharacterNode &hostile); // the spotter may be null
	void ReactToFriendlyDeath(const SkinnedCharacterNode &fallen);
	void ReactToFriendlySupportFire(uint32_t delayMilliseconds);
	void ReactToDestroyedVehicle(const GroundVehicleNode &vehicle);

	// The characters keep these themselves.
	KRAbsoluteTime m_tLastSpoken;        // by one of its brains
	bool m_bFormationHelperFlag = false; // the leader has swapped to the road ahead

private:
	struct Slot
	{
		Handle<SkinnedCharacterNode> pMember;
		bool bSelected = true;
		KRAbsoluteTime tSelected;
		KRVECTOR3 vLastMovePosition; // zero for none
		KRAbsoluteTime tBoundGroup;  // of the order that he was sent by, which he shares with his group
		KRAbsoluteTime tMadeBounder;
		bool bBounder = false;
		int32_t nGoToPlace = 0;
	};
	// Where somebody has last walked: a ring of breadcrumbs.
	struct Trail
	{
		static constexpr int32_t CRUMBS = 15;

		std::array<Breadcrumb, CRUMBS> aCrumbs;
		int32_t nNewest = 0;
		bool bFull = false;
	};

	static bool IsSlot(int32_t slot) { return slot >= 0 && slot < SLOTS; }
	const Slot &GetSlot(int32_t slot) const;
	template <class Test>
	SkinnedCharacterNode *FindNearest(KRVECTOR3 place, float limit, Test test) const;
	void KeepOnlySelected(int32_t slot, int32_t keep);
	void OrderEach(uint32_t order, bool wanted);
	void OrderColumn(FormationKind from, FormationKind to);
	int32_t GetLeadersSide() const;

	std::string m_sName;
	uint32_t m_dwSide = 0;
	uint32_t m_dwHostility = 0;

	std::array<Slot, SLOTS> m_aSlots;
	int32_t m_nMemberCount = 0;
	int32_t m_nLeader = 0;
	KRAbsoluteTime m_tLeaderHoldUntil;
	KRAbsoluteTime m_tLastSelect;
	KRAbsoluteTime m_tLastCombat, m_tLastRefresh;

	uint32_t m_dwFormationTactic = 0;
	FormationKind m_nFormationKind = FORMATION_DOUBLE_COLUMN;
	bool m_bDoubleColumn = true;
	std::array<Trail, TRAILS> m_aTrails;
	TakeDown m_TakeDown;
};
