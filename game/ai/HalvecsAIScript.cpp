#include "game/ai/HalvecsAI.h"

#include "engine/foundation/KRMath.h"
#include "engine/script/Commander.h"
#include "engine/script/TimeManager.h"
#include "engine/script/Words.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/tactics/Tactic.h"
#include "game/weapons/WeaponNode.h"

namespace
{
template <class Kind>
Kind *FindNamed(Arguments in)
{
	const std::string name = in.Text(0);
	if (!FindAnyHandler(name))
		gCommander->ReportNobody(name);
	return FindHandler<Kind>(name);
}

void Equip(HalvecsAI &brain, Arguments in)
{
	if (const int32_t slot = in.Integer(0); slot == FORCE_PRIMARY || slot == FORCE_SECONDARY)
		brain.GetCharacter().ExecuteCommand(slot == FORCE_PRIMARY ? COMMAND_EQUIP_RIFLE : COMMAND_EQUIP_ALT_RIFLE);
}

void Fire(HalvecsAI &brain, Arguments)
{
	if (WeaponNode *weapon = brain.GetCharacter().GetArms().GetEquippedWeapon())
		weapon->Fire();
}

void LookAt(HalvecsAI &brain, Arguments in)
{
	if (in.Text(0) == "nothing")
		return brain.SetLookAt({});
	const Node *node = FindNamed<Node>(in);
	const std::string part = in.Text(1, "upperbody");
	if (node && (part == "lowerbody" || part == "upperbody" || part == "head"))
		brain.SetLookAt(node->GetPos(), part == "lowerbody" ? LOOK_WITH_BODY
		                                : part == "head"    ? LOOK_WITH_HEAD
		                                                    : LOOK_WITH_TORSO);
}

void OrderRestrain(HalvecsAI &brain, Arguments in)
{
	if (SkinnedCharacterNode *prisoner = FindNamed<SkinnedCharacterNode>(in))
		brain.OrderRestrain(*prisoner);
}

void SetAimTarget(HalvecsAI &brain, Arguments in)
{
	SkinnedCharacterNode *enemy = FindNamed<SkinnedCharacterNode>(in);
	if (!enemy)
		return;
	const KRAbsoluteTime time = in.Has(1) ? KRAbsoluteTime::FromSeconds(in.Number(1)) : gTimeManager->GetGameTime();
	if (const int32_t slot = brain.SenseTarget(*enemy, time, in.Number(2, 1)); slot != TargetList::NONE)
		brain.SetAimTarget(slot);
}

// One who had surrendered takes up a weapon again, and a prisoner stays one.
void SetTactic(HalvecsAI &brain, Arguments in)
{
	SkinnedCharacterNode &character = brain.GetCharacter();
	if (character.GetAnimState().IsRestrained())
		return;
	const std::string tactic = in.Text(0);
	const bool exists = Tactic::Exists(FourCC(tactic.c_str()));
	if (!exists)
		gCommander->Report(tactic, "is no tactic");
	brain.DemandTactic(exists ? FourCC(tactic.c_str()) : NO_TACTIC);
	if (brain.GetTacticType() == TACTIC_SURRENDER && brain.GetWantedTactic() != TACTIC_SURRENDER)
	{
		if (!character.GetArms().GetSecondaryWeapon() && !character.GetArms().GetPrimaryWeapon())
			return;
		character.ExecuteCommand(character.GetArms().GetSecondaryWeapon() ? COMMAND_EQUIP_ALT_RIFLE
		                                                                  : COMMAND_EQUIP_RIFLE);
	}
	brain.GetTacticChoice().m_bTacticLocked = in.Boolean(1);
}

// A script's word is never lost to the pause between two plans.
void GoTo(HalvecsAI &brain, Arguments in)
{
	const Node *node = in.Count() == 1 ? FindNamed<Node>(in) : nullptr;
	if (!node && in.Count() == 1)
		return;
	brain.AllowReplan();
	brain.SetDestination(node ? node->GetPos() : in.Vector(0), node ? node->GetScene() : nullptr);
}
} // namespace

int32_t HalvecsAI::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<HalvecsAI> WORDS[] = {
	    {"accept", AtLeast(1), [](auto &brain, Arguments in) { brain.m_Walk.m_fArrivalDistSq = Square(in.Number(0)); }},
	    {"clear", ANY, [](auto &brain, Arguments) { brain.m_Nerves.m_lMotivateCount = 0; }},
	    {"deaf", ANY,
	     [](auto &brain, Arguments in) { brain.SetDeaf(in.Count() == 1 ? in.Boolean(0) : !brain.m_Senses.m_bDeaf); }},
	    {Whole("equip"), Exactly(1), CALL<Equip>},
	    {Whole("faceteammember"), Exactly(2),
	     [](auto &brain, Arguments in)
	     {
		     brain.m_Gaze.m_lFaceMember = in.Integer(0);
		     brain.m_Gaze.m_tFaceMemberUntil = brain.m_tNow + KRAbsoluteTime::FromSeconds(in.Number(1));
	     }},
	    {Whole("fire"), ANY, CALL<Fire>},
	    {"follow", Exactly(1), CALL<GoTo>},
	    {Whole("lookat"), {1, 2, IGNORE}, CALL<LookAt>},
	    {Whole("psycheaff"), Exactly(1), [](auto &brain, Arguments in) { brain.HandleAffecter(in.Text(0).c_str()); }},
	    {Whole("restrain"), Exactly(1), CALL<::OrderRestrain>},
	    {Whole("setaimtarget"), {1, 3, IGNORE}, CALL<::SetAimTarget>},
	    {"setdestination", {1, 3, IGNORE}, CALL<GoTo>},
	    {Whole("sethealth"), Exactly(1),
	     [](auto &brain, Arguments in) { brain.GetCharacter().GetWounds().SetHealthLevel(in.Integer(0)); }},
	    {Whole("settactic"), {1, 2, IGNORE}, CALL<SetTactic>},
	    {"stop", ANY, [](auto &brain, Arguments) { brain.StopMovingToDestination(); }},
	};
	return RunWord(WORDS, *this, word, {arguments, count, result}).value_or(NOT_HANDLED);
}
