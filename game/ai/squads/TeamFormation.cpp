#include "game/ai/squads/Team.h"

#include "engine/foundation/KRMath.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/script/TimeManager.h"
#include "game/characters/TeamMembers.h"
#include "game/tactics/Tactic.h"

namespace
{
constexpr float CRUMB_SPACING = 16;
constexpr float CRUMB_PROGRESS = 48; // from the one two back: whoever turns on the spot leaves none
constexpr float ROOM_TO_MOVE = 1.1f; // times the spacing

float GroundDistance(KRVECTOR3 a, KRVECTOR3 b)
{
	return Length(Flat(a - b));
}

bool IsOnHisWay(const SkinnedCharacterNode &member)
{
	return CanTakeOrders(member) && member.GetAI()->HasOrder(ORDER_GO_TO);
}

// In a double column the second man leads the other file, and the fourth walks behind the leader.
int32_t FindManAhead(const Team &team, int32_t slot)
{
	const auto marches = [&](int32_t other) { return team.GetMember(other) && team.GetMember(other)->IsConscious(); };
	const int32_t head = team.IsDoubleColumn() ? Team::NO_SLOT : 0;
	switch (slot)
	{
	case 1:
		return head;
	case 2:
		return marches(1) ? 1 : head;
	case 3:
		return team.IsDoubleColumn() ? 0 : marches(2) ? 2 : marches(1) ? 1 : 0;
	default:
		return Team::NO_SLOT;
	}
}
} // namespace

void Team::SetTeamFormationTactic(uint32_t tactic)
{
	m_dwFormationTactic = tactic;
	if (!Tactic::Has(tactic, TRAIT_FORMATION))
		return;
	const FormationKind column = m_bDoubleColumn ? FORMATION_DOUBLE_COLUMN : FORMATION_SINGLE_COLUMN;
	for (int32_t slot = 1; slot < SLOTS; ++slot)
	{
		const SkinnedCharacterNode *mate = GetMember(slot);
		const uint32_t present = mate ? GetTacticOf(*mate) : NO_TACTIC;
		if (present == tactic || !(Tactic::Has(present, TRAIT_FORMATION) || present == TACTIC_NONE))
			continue;
		m_nFormationKind = tactic == TACTIC_COLUMN           ? column
		                   : tactic == TACTIC_OPEN_FORMATION ? FORMATION_OPEN
		                                                     : FORMATION_CLOSED;
		if (!mate->m_pLadder && !mate->IsInVehicle())
			mate->GetAI()->SetWantedTactic(tactic);
	}
}

void Team::CalculateFollowSpacing(const SkinnedCharacterNode *character)
{
	const int32_t slot = GetIndexInTeam(character);
	if (slot == NO_SLOT || slot >= TRAILS || !(character->GetAnimState().GetPosture() & POSTURE_FORWARD))
		return;
	Trail &trail = m_aTrails[slot];
	const int32_t next = (trail.nNewest + 1) % Trail::CRUMBS,
	              older = (trail.nNewest + Trail::CRUMBS - 2) % Trail::CRUMBS;
	const KRVECTOR3 place = character->GetPos();
	if (GroundDistance(place, trail.aCrumbs[older].vPosition) <= CRUMB_PROGRESS ||
	    GroundDistance(place, trail.aCrumbs[trail.nNewest].vPosition) <= CRUMB_SPACING)
		return;
	trail.aCrumbs[next] = {place, character->GetScene()};
	trail.nNewest = next;
	trail.bFull |= next == 0;
}

// The living share the trail evenly. Counting on from the newest crumb comes round to the oldest.
const Breadcrumb *Team::GetFollowPosition(int32_t place, int32_t trail, float scale) const
{
	const int32_t living = GetNumMembersAlive();
	if (trail < 0 || trail >= TRAILS || !m_aTrails[trail].bFull || living == 0)
		return nullptr;
	const Trail &followed = m_aTrails[trail];
	const float ahead = static_cast<float>((living - place) * Trail::CRUMBS) / static_cast<float>(living) * scale;
	const int32_t crumb = ToSInt32(static_cast<float>(followed.nNewest) + ahead) % Trail::CRUMBS;
	return &followed.aCrumbs[crumb < 0 ? crumb + Trail::CRUMBS : crumb];
}

void Team::GetModifedMovePosition(int32_t slot, KRVECTOR3 &position, float spacing)
{
	if (!IsSlot(slot))
		return;
	KRVECTOR3 &last = m_aSlots[slot].vLastMovePosition;
	const KRVECTOR3 ahead = GetSlot(FindManAhead(*this, slot)).vLastMovePosition;
	if (ahead == KRVECTOR3() || last == KRVECTOR3() || GroundDistance(last, ahead) > ROOM_TO_MOVE * spacing)
		last = position;
	else
		position = last;
}

// The turn goes to him who has waited longest and stands still.
void Team::IncrementBounder(int32_t slot, bool leaveGroup)
{
	if (!IsSlot(slot))
		return;
	Slot *chosen = &m_aSlots[slot];
	const KRAbsoluteTime group = chosen->tBoundGroup;
	if (leaveGroup)
		chosen->tBoundGroup = {};
	for (Slot &other : m_aSlots)
	{
		const SkinnedCharacterNode *member = other.pMember.Get();
		if (!member || other.tBoundGroup != group)
			continue;
		other.bBounder = false;
		if (other.tMadeBounder <= chosen->tMadeBounder && IsOnHisWay(*member) &&
		    !member->GetAI()->IsMovingToDestination())
			chosen = &other;
	}
	chosen->tMadeBounder = gTimeManager->GetGameTime();
	chosen->bBounder = true;
}

bool Team::IsHisTurnToMove(int32_t slot)
{
	const auto hasTurn = [group = GetSlot(slot).tBoundGroup](const Slot &other)
	{ return other.bBounder && other.tBoundGroup == group && other.pMember && IsOnHisWay(*other.pMember.Get()); };
	if (std::ranges::none_of(m_aSlots, hasTurn))
		IncrementBounder(slot, false);
	return IsBounder(slot);
}

void Team::WarpTeamToLeader()
{
	const SkinnedCharacterNode *leader = GetMember(0);
	if (!leader)
		return;
	m_aTrails = {};
	SetTeamFormationTactic(TACTIC_CLOSED_FORMATION);
	for (SkinnedCharacterNode *mate : GetMembers())
		if (mate != leader && CanTakeOrders(*mate) && mate->GetAI()->HasOrder(ORDER_FOLLOW))
		{
			mate->SetPos(leader->GetPos());
			mate->SetScene(leader->GetScene());
			mate->ResetOldMatrix(); // he has come through no portal
		}
}
