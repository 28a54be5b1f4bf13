#include "game/characters/SkinnedCharacterNode.h"

#include "game/ai/places/DoorwayNode.h"
#include "game/ai/squads/TeamMembers.h"
#include "game/flow/HalvecsApp.h"
#include "game/flow/HalvecsViewPort.h"
#include "game/flow/campaign/GameData.h"
#include "game/screens/hud/RadialMenu.h"
#include "game/vehicles/GroundVehicleNode.h"
#include "game/vehicles/VehicleCallOuts.h"
#include "game/weapons/WeaponNode.h"

namespace
{
constexpr KRAbsoluteTime NAME_CALL{500}; // how long it takes to call a mate
constexpr KRAbsoluteTime LONGEST_WAIT{1000};

constexpr RankLines CALLS = {"order_private", "order_private1class", "order_lancecorporal", "order_corporal",
                             "order_sargeant"};

constexpr char TEAM_MENU[] = "teammenu";

// Pressed while a menu is open, it closes that without a choice.
void PressMenuButton(HalvecsViewPort &view, float pressed, const char *menu)
{
	if (pressed > 0 && view.GetRadialMenu())
		view.RemoveRadialMenu();
	else
		view.ShowRadialMenu(pressed, menu);
}

// Null for somebody who is not worth naming.
const char *NameTarget(Node &node, const Team &squad)
{
	const SkinnedCharacterNode *man = SkinnedCharacterNode::From(&node);
	if (const GroundVehicleNode *vehicle = man ? man->GetMyVehicle() : GroundVehicleNode::From(&node))
		return VehicleCallOuts::For(*vehicle).targeted;
	if (!man)
		return nullptr;
	const SkinnedCharacterNode &target = *man;
	if (target.GetIdentity().HasHvtNumber())
		return "firehvt";
	if (target.GetIdentity().m_bHvtType5)
		return "firetom";
	if (const WeaponNode *weapon = target.GetEquippedWeapon(); weapon && weapon->GetWeaponCode() == WEAPON_SVD)
		return "firesniper";
	return target.GetTeam() && target.GetTeam()->IsHostile(&squad) ? "fireopfor" : nullptr;
}
} // namespace

Team *SkinnedCharacterNode::GetSquadToOrder() const
{
	return IsDead() ? nullptr : GetTeam();
}

Node *SkinnedCharacterNode::GetReticleObject() const
{
	const HalvecsViewPort *view = gHalvecsApp->FindViewPort(this);
	return view ? view->GetCursorOverNode() : nullptr;
}

// ---- Choosing mates

// He calls them one after the other, however fast they are chosen.
void SkinnedCharacterNode::InputSelectTeammate(float pressed, int32_t slot)
{
	Team *squad = GetSquadToOrder();
	const SkinnedCharacterNode *mate = squad ? squad->GetMember(slot) : nullptr;
	if (pressed <= 0 || !mate || !mate->IsConscious())
		return;
	const KRAbsoluteTime now = GetLastUpdateTime();
	KRAbsoluteTime &nextCall = m_Orders.m_tTeammateSelect;
	const bool justCalled = squad->GetSelectTime(slot) + NAME_CALL >= now;
	if (!squad->SelectMember(slot, GetTeamMember(), m_Orders.m_bToggleSelection) || justCalled ||
	    nextCall - now >= LONGEST_WAIT)
		return;

	nextCall = std::max(nextCall, now);
	const std::string byName = std::string("order_") + mate->GetName();
	SayLater(this, mate->GetAI() ? byName.c_str() : ChooseByRank(CALLS, slot),
	         static_cast<uint32_t>((nextCall - now).GetValue()));
	nextCall = nextCall + NAME_CALL;
}

void SkinnedCharacterNode::InputSelectTeam(float pressed)
{
	Team *squad = GetSquadToOrder();
	if (pressed <= 0 || !squad)
		return;
	const bool justCalled = squad->GetLastSelectTime() + NAME_CALL >= GetLastUpdateTime();
	if (squad->SelectAllMembers(GetTeamMember(), m_Orders.m_bToggleSelection) && !justCalled)
		ExecuteCommand(COMMAND_SPEAK, "order_team");
}

// ---- Orders about the place that he looks at

void SkinnedCharacterNode::InputOrderFlank()
{
	if (const auto place = GetLookAtPoint(); place && GetSquadToOrder())
		GetTeam()->OrderFlank(place->vPoint, place->pScene);
}

void SkinnedCharacterNode::InputOrderFrag()
{
	if (const auto place = GetLookAtPoint(); place && GetSquadToOrder())
		GetTeam()->OrderGrenade(place->vPoint, place->pScene, false);
	ExecuteCommand(COMMAND_SPEAK, "fragoutcommand");
}

void SkinnedCharacterNode::InputOrderSmoke()
{
	if (const auto place = GetLookAtPoint(); place && GetSquadToOrder())
		GetTeam()->OrderGrenade(place->vPoint, place->pScene, true);
}

void SkinnedCharacterNode::InputOrderCoverFire()
{
	if (const auto place = GetLookAtPoint(); place && GetSquadToOrder())
		GetTeam()->OrderSuppressCover(place->vPoint, place->pScene, true);
	ExecuteCommand(COMMAND_SPEAK, "covercommand");
}

void SkinnedCharacterNode::InputOrderSuppressFire()
{
	const auto place = GetLookAtPoint();
	if (!place || !GetSquadToOrder())
		return;
	ExecuteCommand(COMMAND_SPEAK, "order_suppress");
	GetTeam()->OrderSuppressCover(place->vPoint, place->pScene, false);
}

// ---- Marching and firing

void SkinnedCharacterNode::InputOrderDoubleColumn()
{
	if (Team *squad = GetSquadToOrder())
		squad->OrderDoubleColumn();
}

void SkinnedCharacterNode::InputOrderSingleColumn()
{
	if (Team *squad = GetSquadToOrder())
		squad->OrderSingleColumn();
}

void SkinnedCharacterNode::CallOutOrder(const char *line, void (Team::*order)())
{
	Team *squad = GetSquadToOrder();
	if (!squad)
		return;
	ExecuteCommand(COMMAND_SPEAK, line);
	(squad->*order)();
}

void SkinnedCharacterNode::InputOrderHoldFire()
{
	CallOutOrder("form_holdfire", &Team::OrderHoldFire);
}

void SkinnedCharacterNode::InputOrderOpenFire()
{
	CallOutOrder("form_freefire", &Team::OrderOpenFire);
}

void SkinnedCharacterNode::InputOrderHoldPosition()
{
	CallOutOrder("form_holdposition", &Team::OrderHoldPosition);
}

void SkinnedCharacterNode::InputOrderToggleFiring()
{
	Team *squad = GetSquadToOrder();
	if (!squad)
		return;
	if (squad->GetNumMembersInTactic(TACTIC_TAKE_DOWN) > 1) // he counts himself
		ShowGameMessage("you_cant_do_that");
	else
		ExecuteCommand(COMMAND_SPEAK, squad->OrderToggleFiring() ? "form_freefire" : "form_holdfire");
}

void SkinnedCharacterNode::InputOrderToggleFollowing()
{
	if (Team *squad = GetSquadToOrder())
		ExecuteCommand(COMMAND_SPEAK, squad->OrderToggleFollowing() ? "order_formup" : "form_holdposition");
}

// ---- Orders about what is under the reticle

void SkinnedCharacterNode::OrderTakeDown(bool withGrenade, const char *line)
{
	auto *doorway = dynamic_cast<DoorwayNode *>(GetReticleObject());
	if (!doorway || !GetSquadToOrder())
		return;
	GetTeam()->OrderTakeDown(doorway, withGrenade);
	ExecuteCommand(COMMAND_SPEAK, line);
}

void SkinnedCharacterNode::InputOrderTakeDown()
{
	OrderTakeDown(false, "takedowncommand");
}

void SkinnedCharacterNode::InputOrderTakeDownFrag()
{
	OrderTakeDown(true, "fragtdcommand");
}

void SkinnedCharacterNode::InputOrderTargetEnemy()
{
	Node *target = GetReticleObject();
	Team *squad = GetSquadToOrder();
	if (!target || !squad)
		return;
	squad->OrderTarget(target);
	if (const char *line = NameTarget(*target, *squad))
		ExecuteCommand(COMMAND_SPEAK, line);
}

void SkinnedCharacterNode::InputReticleOverCharacter(const char *name)
{
	SkinnedCharacterNode *other = name ? FindHandler<SkinnedCharacterNode>(name) : nullptr;
	if (std::exchange(m_Orders.m_pReticleCharacter, other).Get() == other || !other)
		return;
	m_Orders.m_tReticleOver = GetLastUpdateTime();
	if (HalvecsAI *brain = other->GetAI())
		brain->SetDeaf(false);
}

// ---- Radial menus

void SkinnedCharacterNode::InputContextMenu(float pressed)
{
	if (HalvecsViewPort *view = gHalvecsApp->FindViewPort(this))
		view->ShowRadialMenu(pressed != 0 ? PRESSED : RELEASED);
}

void SkinnedCharacterNode::InputAcceptContextMenu(float pressed)
{
	if (HalvecsViewPort *view = gHalvecsApp->FindViewPort(this); view && pressed > 0)
		view->AcceptRadialMenu();
}

void SkinnedCharacterNode::InputTeamRadialMenu(float pressed)
{
	if (HalvecsViewPort *view = gHalvecsApp->FindViewPort(this))
		PressMenuButton(*view, pressed, TEAM_MENU);
}

void SkinnedCharacterNode::InputToggleTeamRadialMenu(float pressed)
{
	if (HalvecsViewPort *view = gHalvecsApp->FindViewPort(this); view && view->GetRadialMenu() && pressed > 0)
	{
		const bool wasTeamMenu = std::string_view(view->GetRadialMenu()->GetFieldName()).starts_with(TEAM_MENU);
		view->RemoveRadialMenu();
		view->ShowRadialMenu(PRESSED, wasTeamMenu ? nullptr : TEAM_MENU);
	}
	m_Orders.m_bTeamRadialMenuOpen = !m_Orders.m_bTeamRadialMenuOpen;
}

// A menu that is open closes whatever he has begun to do meanwhile.
void SkinnedCharacterNode::InputWeaponRadialMenu(float pressed)
{
	HalvecsViewPort *view = gHalvecsApp->FindViewPort(this);
	if (view && (view->GetRadialMenu() || (CanEquip() && !IsInVehicle() && !m_AnimState.IsSprinting())))
		PressMenuButton(*view, pressed, "wpnmenu");
}

// ---- Calls for help

void SkinnedCharacterNode::InputOrderCorpsman()
{
	if (gGameData->CallCorpsman())
		ExecuteCommand(COMMAND_SPEAK, "order_corpsman");
}

void SkinnedCharacterNode::InputOrderHalvecSniper()
{
	if (!gGameData->CallHalvecSniper())
		return;
	gGameData->AdjustRating(GetTeamMember(), RATING_SNIPER_CALLED);
	ExecuteCommand(COMMAND_SPEAK, "order_sniper");
}
