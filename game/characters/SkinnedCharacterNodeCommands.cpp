#include "game/characters/SkinnedCharacterNode.h"

#include "engine/mesh/nodes/ActionNode.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "game/characters/PartOf.h"
#include "game/weapons/AmmoManager.h"

#include <algorithm>
#include <iterator>

namespace
{

template <class Argument>
struct Command
{
	BodyCommand code;
	void (*run)(SkinnedCharacterNode &man, Argument argument);
};

template <class Row, size_t COUNT>
const Row *FindRow(const Row (&rows)[COUNT], uint32_t code)
{
	const Row *row = std::ranges::find(rows, code, &Row::code);
	return row != std::end(rows) ? row : nullptr;
}

Node *FindNode(const char *name)
{
	return gEnvironment->GetLevel().GetNode(name);
}

// A row's call for a member that takes nothing, or the value
template <auto MEMBER>
void Just(SkinnedCharacterNode &man, float value)
{
	auto &part = PartOf(man, MEMBER);
	if constexpr (std::is_invocable_v<decltype(MEMBER), decltype(part), float>)
		(part.*MEMBER)(value);
	else
		(part.*MEMBER)();
}

// For a member that takes the value and then these
template <auto MEMBER, auto... ARGUMENTS>
void WithValue(SkinnedCharacterNode &man, float value)
{
	(PartOf(man, MEMBER).*MEMBER)(value, ARGUMENTS...);
}

// For one that takes only these
template <auto MEMBER, auto... ARGUMENTS>
void With(SkinnedCharacterNode &man, float)
{
	(PartOf(man, MEMBER).*MEMBER)(ARGUMENTS...);
}

void Nothing(SkinnedCharacterNode &, float) {}

void Cower(SkinnedCharacterNode &man, float pressed)
{
	man.DoInputAnimStateDesired(pressed > 0 ? REQUEST_COWER : REQUEST_STOP_COWERING);
}

void ToggleFollowing(SkinnedCharacterNode &man, float pressed)
{
	if (pressed > 0)
		man.GetPlayerOrders().InputOrderToggleFollowing();
}

void UseActionNode(SkinnedCharacterNode &man, const char *name)
{
	if (auto *action = dynamic_cast<ActionNode *>(FindNode(name)))
		action->HandleAction(man.GetName());
}

void GetOnLadder(SkinnedCharacterNode &man, const char *name)
{
	if (!man.GetAnimState().IsProne() && !man.IsGoingProne())
		man.StartGetOnLadder(name);
}

// However little the body had of a kind, he finds two magazines of it.
void Pillage(SkinnedCharacterNode &man, SkinnedCharacterNode &body)
{
	for (int32_t type = 0; type < AMMO_TYPES; ++type)
		if (body.GetArms().GetAmmunition().Get(type) != 0 && &body != &man)
		{
			const AmmoTypeData &data = gAmmoManager->GetAmmoTypeData(type);
			const int32_t magazines = type == AMMO_RPK ? 1 : 2;
			man.GetArms().GetAmmunition().Add(type, magazines * data.nClipSize, data.nInitialClips * data.nClipSize);
			body.GetArms().GetAmmunition().Set(type, 0);
		}
}

} // namespace

// ---- With a value

bool SkinnedCharacterNode::ExecuteCommand(uint32_t code, float value)
{
	if (m_Wounds.IsDead())
		return true;
	if ((code == COMMAND_RELOAD && value <= 0) || (code == COMMAND_SNEAK && IsSneaking() == (value > 0)))
		return false;
	const ValueCommand run = FindValueCommand(code);
	if (run)
		run(*this, value);
	return run != nullptr;
}

bool SkinnedCharacterNode::HandleExternalCommand(uint32_t code, float value, float)
{
	return (code == COMMAND_PITCH || code == COMMAND_YAW) && ExecuteCommand(code, value);
}

SkinnedCharacterNode::ValueCommand SkinnedCharacterNode::FindValueCommand(uint32_t code)
{
	using Man = SkinnedCharacterNode;
	static constexpr Command<float> COMMANDS[] = {
	    {COMMAND_PITCH, Just<&Controls::Pitch>},
	    {COMMAND_YAW, Just<&Controls::InputYaw>},
	    {COMMAND_SET_PITCH, [](Man &man, float degrees) { man.m_Facing.m_fPitch = degrees; }},
	    {COMMAND_SET_UPPER_BODY_ROTATION, [](Man &man, float degrees) { man.m_Facing.m_fUpperBodyRotation = degrees; }},

	    {COMMAND_MOVE_FORWARD, WithValue<&Controls::InputMove, REQUEST_FORWARD, REQUEST_STOP_FORWARD>},
	    {COMMAND_MOVE_BACKWARD, WithValue<&Controls::InputMove, REQUEST_BACKWARD, REQUEST_STOP_BACKWARD>},
	    {COMMAND_MOVE_LEFT, WithValue<&Controls::InputMove, REQUEST_LEFT, REQUEST_STOP_LEFT>},
	    {COMMAND_MOVE_RIGHT, WithValue<&Controls::InputMove, REQUEST_RIGHT, REQUEST_STOP_RIGHT>},
	    {COMMAND_STOP_MOVING, Nothing},
	    {COMMAND_SPRINT, Just<&Controls::InputSetSprint>},
	    {COMMAND_SPRINT_BUTTON, Just<&Controls::InputSetSprint>},
	    {COMMAND_LIMP, Just<&Controls::InputSetLimp>},
	    {COMMAND_TOGGLE_SNEAK, Just<&Controls::InputSneak>},
	    {COMMAND_SNEAK, [](Man &man, float) { man.GetControls().InputSneak(PRESSED); }},

	    {COMMAND_CROUCH, With<&Man::DoInputAnimStateDesired, REQUEST_CROUCH>},
	    {COMMAND_CROUCH_BUTTON, Just<&Controls::InputCrouchToggle>},
	    {COMMAND_PRONE, Just<&Controls::InputProne>},
	    {COMMAND_TOGGLE_PRONE, Just<&Controls::InputProneToggle>},
	    {COMMAND_STAND, Just<&Controls::DoStand>},
	    {COMMAND_LEAN_LEFT, WithValue<&Controls::InputLean, REQUEST_LEAN_LEFT>},
	    {COMMAND_LEAN_RIGHT, WithValue<&Controls::InputLean, REQUEST_LEAN_RIGHT>},
	    {COMMAND_UNLEAN, Just<&Controls::InputUnlean>},
	    {COMMAND_COWER, Cower},
	    {COMMAND_TAUNT, Just<&Controls::InputTaunt>},
	    {COMMAND_DUCK, Just<&Controls::InputDuck>},
	    {COMMAND_DETACH, Just<&Controls::InputDetachFrom>},

	    {COMMAND_EQUIP_RIFLE, With<&Arms::StartEquipRifle, SLOT_PRIMARY, 0, true>},
	    {COMMAND_EQUIP_RIFLE_ONLY, With<&Arms::StartEquipRifle, SLOT_PRIMARY, 0, false>},
	    {COMMAND_EQUIP_ALT_RIFLE, With<&Arms::StartEquipRifle, SLOT_SECONDARY, 0, true>},
	    {COMMAND_EQUIP_ALT_RIFLE_ONLY, With<&Arms::StartEquipRifle, SLOT_SECONDARY, 0, false>},
	    {COMMAND_EQUIP_LAUNCHER, With<&Arms::StartEquipRifle, SLOT_PRIMARY, 1, true>},
	    {COMMAND_EQUIP_FRAG, Just<&Arms::StartEquipFragGrenade>},
	    {COMMAND_EQUIP_SMOKE, Just<&Arms::StartEquipSmokeGrenade>},
	    {COMMAND_QUICK_SWITCH, Just<&Arms::StartQuickWeaponSwitch>},
	    {COMMAND_DROP_WEAPON,
	     [](Man &man, float) { man.GetArms().DropArbitraryWeapon(man.GetArms().GetEquippedWeapon()); }},
	    {COMMAND_RELOAD, Just<&Arms::InputReload>},
	    {COMMAND_ATTACK, Just<&Arms::StartAttackPrimary>},
	    {COMMAND_MELEE, Just<&Arms::InputMeleeAttack>},
	    {COMMAND_ROLL_FRAG, Just<&Arms::InputRollFragGrenade>},
	    {COMMAND_GUN_DOWN, Just<&Controls::InputPutGunDown>},
	    {COMMAND_GUN_UP, Just<&Controls::InputBringGunUp>},
	    {COMMAND_ROF_SINGLE, With<&Arms::InputSetROF, ROF_SINGLE>},
	    {COMMAND_ROF_BURST, With<&Arms::InputSetROF, ROF_BURST>},
	    {COMMAND_ROF_AUTO, With<&Arms::InputSetROF, ROF_AUTOMATIC>},
	    {COMMAND_CYCLE_ROF, Just<&Arms::CycleRateOfFire>},
	    {COMMAND_SWITCH_WEAPON_MODE, Nothing},
	    {COMMAND_REFILL_AMMO, Just<&Arms::HandleRefillAmmo>},

	    {COMMAND_ZOOM, [](Man &man, float value) { man.GetOptics().InputZoom(value == PRESSED); }},
	    {COMMAND_ZOOM_IN, Just<&Optics::InputZoomIn>},
	    {COMMAND_ZOOM_OUT, With<&Optics::ChangeZoomLevel, -1>},
	    {COMMAND_ZOOM_CYCLE, Just<&Optics::InputZoomCycle>},
	    {COMMAND_ZOOM_TOGGLE, Just<&Optics::InputZoomToggle>},
	    {COMMAND_ZOOM_CANCEL, Just<&Optics::InputZoomCancel>},
	    {COMMAND_NIGHT_VISION, Just<&Optics::InputToggleNightVision>},

	    {COMMAND_ACTION_KEY, Just<&PlayerOrders::ActionKey>},
	    {COMMAND_SURRENDER, Just<&Controls::InputSurrender>},
	    {COMMAND_COMPLY, Just<&PlayerOrders::InputComply>},
	    {COMMAND_SPEAK_BY_ID, Nothing},

	    {COMMAND_CONTEXT_MENU, Just<&PlayerOrders::InputMenuButton>},
	    {COMMAND_CONTEXT_MENU_BUTTON, Just<&PlayerOrders::InputMenuButton>},
	    {COMMAND_TEAM_MENU, Just<&PlayerOrders::InputTeamRadialMenu>},
	    {COMMAND_TOGGLE_TEAM_MENU, Just<&PlayerOrders::InputToggleTeamRadialMenu>},
	    {COMMAND_WEAPON_MENU, Just<&PlayerOrders::InputWeaponRadialMenu>},

	    {COMMAND_SELECT_MATE_1, WithValue<&PlayerOrders::InputSelectTeammate, 1>},
	    {COMMAND_SELECT_MATE_2, WithValue<&PlayerOrders::InputSelectTeammate, 2>},
	    {COMMAND_SELECT_MATE_3, WithValue<&PlayerOrders::InputSelectTeammate, 3>},
	    {COMMAND_SELECT_MATE_4, WithValue<&PlayerOrders::InputSelectTeammate, 4>},
	    {COMMAND_SELECT_MATE_5, WithValue<&PlayerOrders::InputSelectTeammate, 5>},
	    {COMMAND_SELECT_TEAM, Just<&PlayerOrders::InputSelectTeam>},

	    {COMMAND_ORDER_CORPSMAN, Just<&PlayerOrders::InputOrderCorpsman>},
	    {COMMAND_ORDER_SNIPER, Just<&PlayerOrders::InputOrderHalvecSniper>},
	    {COMMAND_ORDER_DOUBLE_COLUMN, Just<&PlayerOrders::InputOrderDoubleColumn>},
	    {COMMAND_ORDER_SINGLE_COLUMN, Just<&PlayerOrders::InputOrderSingleColumn>},
	    {COMMAND_ORDER_FLANK, Just<&PlayerOrders::InputOrderFlank>},
	    {COMMAND_ORDER_FRAG, Just<&PlayerOrders::InputOrderFrag>},
	    {COMMAND_ORDER_SMOKE, Just<&PlayerOrders::InputOrderSmoke>},
	    {COMMAND_ORDER_GO_TO, Just<&PlayerOrders::InputOrderGoTo>},
	    {COMMAND_ORDER_HOLD_FIRE, Just<&PlayerOrders::InputOrderHoldFire>},
	    {COMMAND_ORDER_HOLD_POSITION, Just<&PlayerOrders::InputOrderHoldPosition>},
	    {COMMAND_ORDER_OPEN_FIRE, Just<&PlayerOrders::InputOrderOpenFire>},
	    {COMMAND_ORDER_SUPPRESS, Just<&PlayerOrders::InputOrderSuppressFire>},
	    {COMMAND_ORDER_TAKE_DOWN, Just<&PlayerOrders::InputOrderTakeDown>},
	    {COMMAND_ORDER_TAKE_DOWN_FRAG, Just<&PlayerOrders::InputOrderTakeDownFrag>},
	    {COMMAND_ORDER_TARGET_ENEMY, Just<&PlayerOrders::InputOrderTargetEnemy>},
	    {COMMAND_ORDER_TOGGLE_FIRING, Just<&PlayerOrders::InputOrderToggleFiring>},
	    {COMMAND_ORDER_TOGGLE_FOLLOWING, ToggleFollowing},
	};
	const auto *row = FindRow(COMMANDS, code);
	return row ? row->run : nullptr;
}

// ---- With a name

bool SkinnedCharacterNode::ExecuteCommand(uint32_t code, const char *text)
{
	using Man = SkinnedCharacterNode;
	static constexpr Command<const char *> WITH_ANY_NAME[] = {
	    {COMMAND_SPEAK, [](Man &man, const char *line) { man.Speak(line); }},
	    {COMMAND_RADIO, [](Man &man, const char *line) { man.Speak(line, true); }},
	    {COMMAND_PLAY_SOUND, [](Man &man, const char *sound) { man.PlaySound(sound); }},
	    {COMMAND_GET_ON_LADDER, GetOnLadder},
	    {COMMAND_PICK_UP, [](Man &man, const char *name) { man.GetArms().InputPickUpWeapon(name); }},
	    {COMMAND_OPEN_DOOR, [](Man &man, const char *name) { man.GetControls().InputOpenDoor(name); }},
	    {COMMAND_TAKE_VEHICLE, [](Man &man, const char *name) { man.GetSeat().TakeControlOfGroundVehicle(name, -1); }},
	    {COMMAND_ORDER_USE_ITEM,
	     [](Man &man, const char *name) { man.GetPlayerOrders().GiveOrderUseItem(FindHandler<Node>(name)); }},
	    {COMMAND_USE_ACTION_NODE, UseActionNode},
	    {COMMAND_AIR_STRIKE,
	     [](Man &man, const char *name) { man.GetPlayerOrders().CallStrike(FindHandler<Node>(name), false); }},
	    {COMMAND_MORTAR_STRIKE,
	     [](Man &man, const char *name) { man.GetPlayerOrders().CallStrike(FindHandler<Node>(name), true); }},
	};
	static constexpr Command<Man &> WITH_A_CHARACTER[] = {
	    {COMMAND_MED_KIT, [](Man &man, Man &patient) { man.GetArms().InputUseMedKit(patient); }},
	    {COMMAND_MOTIVATE, [](Man &man, Man &mate) { man.GetPlayerOrders().Motivate(mate); }},
	    {COMMAND_ORDER_RESTRAIN, [](Man &man, Man &prisoner) { man.GetPlayerOrders().OrderRestrain(prisoner); }},
	    {COMMAND_BE_RESTRAINED, [](Man &man, Man &captor) { man.DoRestrained(&captor); }},
	    {COMMAND_RESTRAIN, [](Man &man, Man &prisoner) { prisoner.DoRestrained(&man); }},
	    {COMMAND_PILLAGE, Pillage},
	};

	if (m_Wounds.IsDead())
		return true;
	if (const auto *row = FindRow(WITH_ANY_NAME, code))
	{
		if (text)
			row->run(*this, text);
		return true;
	}
	const auto *row = FindRow(WITH_A_CHARACTER, code);
	if (!row)
		return false;
	Node *node = text ? FindNode(text) : nullptr;
	if (Man *other = From(node))
	{
		row->run(*this, *other);
		return true;
	}
	return code == COMMAND_MED_KIT || (node && (code == COMMAND_MOTIVATE || code == COMMAND_ORDER_RESTRAIN));
}
