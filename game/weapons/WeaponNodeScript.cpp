#include "game/weapons/WeaponNode.h"

#include "engine/foundation/KRMath.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "engine/script/Commander.h"
#include "engine/script/Words.h"

#include <algorithm>
#include <tuple>

namespace
{
// Each word that attaches a flash serves the next mode. Null when all have theirs.
int32_t *FindFreeFlash(WeaponFile &file, int32_t FireModeData::*flash)
{
	const auto mode = std::ranges::find(file.aModes, FireModeData::NONE, flash);
	return mode == file.aModes.end() ? nullptr : &(*mode.*flash);
}

int32_t MaterialFromScript(Arguments in) // scripts count from 1
{
	return std::max(in.Integer(0), 0) - 1;
}

void LoadFirstPersonMesh(WeaponNode &weapon, Arguments in)
{
	if (weapon.GetFPMesh())
		weapon.GetFPMesh()->LoadMesh(in.Text(0).c_str(), in.Integer(1));
}

void LoadFirstPersonMaterial(WeaponNode &weapon, Arguments in)
{
	if (weapon.GetFPMesh())
		weapon.GetFPMesh()->LoadMaterial(MaterialFromScript(in), in.Text(1).c_str(), in.Integer(2));
}
} // namespace

void WeaponNode::AttachLaunchMesh(Arguments in)
{
	MultiMesh *model = GetMultiMesh();
	int32_t *flash = FindFreeFlash(m_File, &FireModeData::nThirdPersonFlash);
	const int32_t instance = model ? model->GetNumInstances() : 0;
	if (model && flash && model->LoadMesh(in.Text(0).c_str(), instance))
	{
		model->LoadMaterial(0, in.Text(0).c_str(), instance);
		model->SetMeshinstanceShadowCaster(instance, false);
		*flash = instance;
		HideFlashInstances();
	}
	m_Flash.fSeconds = in.Number(1);
}

void WeaponNode::AttachLaunchMeshFP(Arguments in)
{
	SkinnedMultiMesh *model = GetFPSkinnedMesh();
	if (int32_t *flash = FindFreeFlash(m_File, &FireModeData::nFirstPersonFlash); model && flash)
	{
		*flash = model->AttachMesh(in.Text(0).c_str(), in.Integer(1));
		HideFlashInstances();
	}
	m_Flash.fSeconds = in.Number(2);
}

// The game goes back to a checkpoint: what has been dropped since goes, and nobody is firing.
void WeaponNode::ResetForRestart()
{
	if (!GetOwner())
		return MarkForDeletion();
	CeaseFire();
	HideFlash();
	m_Trigger = {};
}

int32_t WeaponNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr ArgumentCount ONE_OR_TWO = {1, 2, REFUSE};
	static constexpr Word<WeaponNode> WORDS[] = {
	    {Whole("loadweapondata"), Exactly(1),
	     [](auto &weapon, Arguments in) { weapon.LoadWeaponData(in.Text(0).c_str()); }},
	    {Whole("attachlaunchmesh"), AtLeast(1), CALL<&WeaponNode::AttachLaunchMesh>},
	    {Whole("attachlaunchmeshfp"), AtLeast(1), CALL<&WeaponNode::AttachLaunchMeshFP>},
	    {"sdelete", ANY, [](auto &weapon, Arguments) { weapon.ResetForRestart(); }},

	    {Whole("loadfp"), Exactly(1, REFUSE),
	     [](auto &, Arguments in) { gCommander->RunRSRCFile("txt", in.Text(0).c_str()); }},
	    {Whole("createfirstpersonskmesh"), ANY, [](auto &weapon, Arguments) { weapon.CreateFirstPersonSKMesh(); }},
	    {Whole("createfirstpersonmesh"), ANY,
	     [](auto &weapon, Arguments)
	     {
		     if (!weapon.m_pFPMesh || weapon.GetFPSkinnedMesh())
			     weapon.m_pFPMesh = std::make_unique<MultiMesh>();
	     }},
	    {Whole("loadfirstpersonmesh"), ONE_OR_TWO, CALL<LoadFirstPersonMesh>},
	    {Whole("loadfirstpersonmtl"), AtLeast(2, REFUSE), CALL<LoadFirstPersonMaterial>},
	    {Whole("loadfirstpersonskin"), ONE_OR_TWO,
	     [](auto &weapon, Arguments in)
	     {
		     if (SkinnedMultiMesh *model = weapon.GetFPSkinnedMesh())
			     model->LoadSkin(in.Text(0).c_str(), in.Integer(1));
	     }},
	    {Whole("loadfirstpersonskmfile"), Exactly(1, REFUSE),
	     [](auto &weapon, Arguments in)
	     {
		     if (SkinnedMultiMesh *model = weapon.GetFPSkinnedMesh())
			     std::ignore = model->LoadSkinnedMesh(in.Text(0).c_str()); // it has complained
	     }},
	    {Whole("setfirstpersonanimation"), Exactly(2, REFUSE),
	     [](auto &weapon, Arguments in)
	     { weapon.SetFirstPersonAnimationSlot(in.Integer(0), weapon.GetAnimationTime(), 0); }},
	    {Whole("firstpersonrot"), Exactly(3, REFUSE),
	     [](auto &weapon, Arguments in) { weapon.m_FPMatrix = RotationFromDegrees(in.Vector(0)) * weapon.m_FPMatrix; }},
	    {Whole("firstpersontrans"), Exactly(3, REFUSE),
	     [](auto &weapon, Arguments in) { weapon.m_FPMatrix.SetPos(weapon.m_FPMatrix.GetPos() + in.Vector(0)); }},
	    {"fpmtl", Exactly(2, PASS_ON),
	     [](auto &weapon, Arguments in) { weapon.FPMtlVisi(MaterialFromScript(in), in.Integer(1) == 1); }},

	    {"help", ANY, NO_EFFECT},
	    {"identify", ANY, NO_EFFECT},
	    {"laser", ANY, NO_EFFECT},
	    {"raytrace", ANY, NO_EFFECT},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return MeshNode::HandleCommand(word, arguments, count, result);
}
