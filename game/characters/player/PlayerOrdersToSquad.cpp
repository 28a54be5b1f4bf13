#include "game/characters/player/PlayerOrders.h"

#include "engine/scene/level/KRSceneContainer.h"
#include "engine/scene/level/PortalNode.h"
#include "game/ai/AIManager.h"
#include "game/ai/places/DoorwayNode.h"
#include "game/ai/squads/LookedAt.h"
#include "game/characters/TeamMembers.h"
#include "game/flow/HalvecsViewPort.h"
#include "game/tactics/Tactic.h"
#include "game/vehicles/GroundVehicleNode.h"
#include "game/vehicles/VehicleCallOuts.h"
#include "game/weapons/WeaponNode.h"

#include <algorithm>
#include <vector>

namespace
{
constexpr int32_t LAST_MATE = 3;    // the slot
constexpr float DOORWAY_DEPTH = 20; // a portal so near its sill is the doorway's

// Its own scene, unless it stands in a portal
KRSceneContainer *GetSceneBeyond(const DoorwayNode &doorway, KRVECTOR3 viewer)
{
	for (const PortalNode *portal : doorway.GetScene()->GetPortals())
		if (portal->GetSceneBehind() && portal->CalculateDistanceToFace(doorway.GetTakeDownPos()) < DOORWAY_DEPTH)
			return SignedDistance(portal->GetFacePlane(), viewer) < 0 ? portal->GetSceneBehind() : portal->GetScene();
	return doorway.GetScene();
}

// Of the selected mates. Null when there is none.
SkinnedCharacterNode *ChooseGunner(const Team &squad, const Node *nearestTo)
{
	SkinnedCharacterNode *chosen = nullptr;
	const auto distance = [nearestTo](const Node &mate)
	{ return nearestTo ? Distance(mate.GetPos(), nearestTo->GetPos()) : 0; };
	for (int32_t slot = 1; slot <= LAST_MATE; ++slot)
		if (SkinnedCharacterNode *mate = squad.GetMember(slot); mate && squad.IsSelected(slot) &&
		                                                        CanTakeOrders(*mate) && mate->GetAI()->IsActive() &&
		                                                        (!chosen || distance(*mate) < distance(*chosen)))
			chosen = mate;
	return chosen;
}

// Null for somebody who is not worth naming.
const char *NameTarget(Node &node, const Team &squad)
{
	const SkinnedCharacterNode *man = SkinnedCharacterNode::From(&node);
	if (const GroundVehicleNode *vehicle = man ? man->GetSeat().GetMyVehicle() : GroundVehicleNode::From(&node))
		return VehicleCallOuts::For(*vehicle).targeted;
	if (!man)
		return nullptr;
	const SkinnedCharacterNode &target = *man;
	if (target.GetIdentity().HasHvtNumber())
		return "firehvt";
	if (target.GetIdentity().m_bHvtType5)
		return "firetom";
	if (const WeaponNode *weapon = target.GetArms().GetEquippedWeapon(); weapon && weapon->IsFor(WeaponRole::SNIPER))
		return "firesniper";
	return target.GetTeam() && target.GetTeam()->IsHostile(&squad) ? "fireopfor" : nullptr;
}
} // namespace

Team *PlayerOrders::GetSquadToOrder() const
{
	return m_Man.GetWounds().IsDead() ? nullptr : m_Man.GetTeam();
}

Node *PlayerOrders::GetReticleObject() const
{
	const HalvecsViewPort *view = HalvecsViewPort::FindFollowing(&m_Man);
	return view ? view->GetCursorOverNode() : nullptr;
}

// ---- Orders about the place that he looks at

void PlayerOrders::GiveOrderGoTo()
{
	Team *squad = GetSquadToOrder();
	if (!squad)
		return;
	std::optional<LookedAt> place = m_Man.GetFirstPerson().GetLookAtPoint();
	if (!place)
	{
		if (squad->GetSelectedNearestToLeader())
			m_Man.Speak("order_cantreach");
		return;
	}
	if (GroundVehicleNode *vehicle = GroundVehicleNode::From(place->pNode))
		return OrderMateToGun(*vehicle, false);
	m_Man.Speak("order_go");
	if (const auto *doorway = dynamic_cast<const DoorwayNode *>(place->pNode))
		place->pScene = GetSceneBeyond(*doorway, m_Man.GetPos());
	squad->OrderGoTo(*place);
}

void PlayerOrders::GiveOrderUseItem(Node *item)
{
	if (GroundVehicleNode *vehicle = GroundVehicleNode::From(item))
		OrderMateToGun(*vehicle, true);
}

void PlayerOrders::OrderMateToGun(GroundVehicleNode &vehicle, bool nearest)
{
	const Team *squad = GetSquadToOrder();
	if (!squad)
		return;
	if (!vehicle.IsUsable())
		return m_Man.ShowGameMessage("you_cant_do_that");
	m_Man.Speak(vehicle.IsNest() ? "order_mgun" : "order_50cal");
	if (SkinnedCharacterNode *mate = ChooseGunner(*squad, nearest ? &vehicle : nullptr))
		vehicle.SetSummonedAI(*mate, 0);
}

void PlayerOrders::InputOrderFlank()
{
	if (const auto place = m_Man.GetFirstPerson().GetLookAtPoint(); place && GetSquadToOrder())
		GetSquadToOrder()->OrderFlank(*place);
}

void PlayerOrders::InputOrderFrag()
{
	if (const auto place = m_Man.GetFirstPerson().GetLookAtPoint(); place && GetSquadToOrder())
		GetSquadToOrder()->OrderGrenade(*place, false);
	m_Man.Speak("fragoutcommand");
}

void PlayerOrders::InputOrderSmoke()
{
	if (const auto place = m_Man.GetFirstPerson().GetLookAtPoint(); place && GetSquadToOrder())
		GetSquadToOrder()->OrderGrenade(*place, true);
}

void PlayerOrders::InputOrderCoverFire()
{
	if (const auto place = m_Man.GetFirstPerson().GetLookAtPoint(); place && GetSquadToOrder())
		GetSquadToOrder()->OrderSuppressCover(*place, true);
	m_Man.Speak("covercommand");
}

void PlayerOrders::InputOrderSuppressFire()
{
	const auto place = m_Man.GetFirstPerson().GetLookAtPoint();
	if (!place || !GetSquadToOrder())
		return;
	m_Man.Speak("order_suppress");
	GetSquadToOrder()->OrderSuppressCover(*place, false);
}

// ---- Marching and firing

void PlayerOrders::InputOrderDoubleColumn()
{
	if (Team *squad = GetSquadToOrder())
		squad->OrderDoubleColumn();
}

void PlayerOrders::InputOrderSingleColumn()
{
	if (Team *squad = GetSquadToOrder())
		squad->OrderSingleColumn();
}

void PlayerOrders::CallOutOrder(const char *line, void (Team::*order)())
{
	Team *squad = GetSquadToOrder();
	if (!squad)
		return;
	m_Man.Speak(line);
	(squad->*order)();
}

void PlayerOrders::InputOrderHoldFire()
{
	CallOutOrder("form_holdfire", &Team::OrderHoldFire);
}

void PlayerOrders::InputOrderOpenFire()
{
	CallOutOrder("form_freefire", &Team::OrderOpenFire);
}

void PlayerOrders::InputOrderHoldPosition()
{
	CallOutOrder("form_holdposition", &Team::OrderHoldPosition);
}

void PlayerOrders::InputOrderToggleFiring()
{
	Team *squad = GetSquadToOrder();
	if (!squad)
		return;
	if (squad->GetNumMembersInTactic(TACTIC_TAKE_DOWN) > 1) // he counts himself
		m_Man.ShowGameMessage("you_cant_do_that");
	else
		m_Man.Speak(squad->OrderToggleFiring() ? "form_freefire" : "form_holdfire");
}

void PlayerOrders::InputOrderToggleFollowing()
{
	if (Team *squad = GetSquadToOrder())
		m_Man.Speak(squad->OrderToggleFollowing() ? "order_formup" : "form_holdposition");
}

// ---- Orders about what is under the reticle

void PlayerOrders::OrderTakeDown(bool withGrenade, const char *line)
{
	auto *doorway = dynamic_cast<DoorwayNode *>(GetReticleObject());
	if (!doorway || !GetSquadToOrder())
		return;
	GetSquadToOrder()->OrderTakeDown(doorway, withGrenade);
	m_Man.Speak(line);
}

void PlayerOrders::InputOrderTakeDown()
{
	OrderTakeDown(false, "takedowncommand");
}

void PlayerOrders::InputOrderTakeDownFrag()
{
	OrderTakeDown(true, "fragtdcommand");
}

void PlayerOrders::InputOrderTargetEnemy()
{
	Node *target = GetReticleObject();
	Team *squad = GetSquadToOrder();
	if (!squad)
		return;
	const SkinnedCharacterNode *man = SkinnedCharacterNode::From(target);
	if (!target || (man && !man->IsHostileTo(m_Man)))
		return m_Man.ShowGameMessage("you_cant_do_that");
	squad->OrderTarget(target);
	if (const char *line = NameTarget(*target, *squad))
		m_Man.Speak(line);
}

void PlayerOrders::OrderRestrain(SkinnedCharacterNode &prisoner)
{
	if (Team *squad = GetSquadToOrder())
		squad->OrderRestrain(&prisoner);
	m_Man.Speak("securecommand");
}

void PlayerOrders::Motivate(SkinnedCharacterNode &mate)
{
	HalvecsAI *brain = mate.GetAI();
	if (!brain || !brain->CanBeMotivated())
		return m_Man.ShowGameMessage("you_cant_do_that");
	m_Man.Speak("motivate");
	brain->Motivate();
	m_Man.ShowGameMessage("motivated");
}

void PlayerOrders::InputComply()
{
	const auto place = m_Man.GetFirstPerson().GetLookAtPoint();
	if (!place)
		return;
	m_Man.Speak("order_comply");
	const float radius = SkinnedCharacterNode::GetTuning().fComplyRadius;
	gAIManager->ComplyAIInRadius(m_Man, place->vPoint, radius);
	const std::vector<HalvecsAI *> hearers = gAIManager->GetOtherSidesWithin(place->vPoint, radius);
	const auto fights = [this](const HalvecsAI *brain)
	{
		const SkinnedCharacterNode &man = brain->GetCharacter();
		return m_Man.IsHostileTo(man) && !man.GetAnimState().IsSurrendering() && !man.GetAnimState().IsRestrained();
	};
	const auto mayGiveUp = [&](const HalvecsAI *brain)
	{ return fights(brain) && !Tactic::Has(brain->GetTacticType(), TRAIT_FIGHTS_ON); };
	if (hearers.empty())
		m_Man.ShowGameMessage("comply_unheard");
	else if (std::ranges::any_of(hearers, mayGiveUp))
		m_Man.ShowGameMessage("comply_heard");
	else if (std::ranges::any_of(hearers, fights))
		m_Man.ShowGameMessage("comply_refused");
}
