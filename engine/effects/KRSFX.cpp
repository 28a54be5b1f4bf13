/*
 * Reads effects by name, shares them among their users and plays them. Load finds an effect or
 * reads its script, and EffectRef keeps it alive by a count of uses; the last Release deletes it
 * and takes it off the list of names. Start plays the chosen parts at a place: lights from a ring
 * of eight, sounds as nodes of the scene, emitters from sets used in turn, vibration and a shock
 * wave. StartOnSurface adds a decal to these.
 */
#include "engine/effects/KRSFX.h"

#include "engine/app/BaseApp.h"
#include "engine/audio/KRAudioManager.h"
#include "engine/collision/Collision.h"
#include "engine/effects/EmitterNode.h"
#include "engine/effects/ParticleManager.h"
#include "engine/files/Asset.h"
#include "engine/files/TextReader.h"
#include "engine/foundation/Complaint.h"
#include "engine/foundation/KRMath.h"
#include "engine/foundation/KRText.h"
#include "engine/foundation/Random.h"
#include "engine/mesh/GeometryDecal.h"
#include "engine/physics/ProximityManager.h"
#include "engine/render/materials/BaseMaterial.h"
#include "engine/render/materials/MaterialCollisionTable.h"
#include "engine/scene/cameras/CameraManager.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/scene/lights/LightManager.h"
#include "engine/scene/lights/LightNode.h"
#include "engine/scene/nodes/SoundNode.h"
#include "platform/wii/VibrationSystem.h"

#include <algorithm>

namespace
{
constexpr uint32_t MOST_COPIES = 32;
constexpr uint32_t HITS_IN_ONE_FRAME = 4; // on one kind of surface, that all raise their dust
constexpr float LIGHT_RANGE = 500;        // until the light's first key says otherwise

// The pointers here count as no use: an effect lives as long as its users hold it, and its
// destructor takes it out.
std::vector<KRSFX *> gEffects; // all that can be found by name
// Works as a stack, for reading one effect can load others through the collision effects of its
// emitters.
std::vector<std::string> gEffectsBeingRead;
std::array<Handle<LightNode>, 8> gEffectLights; // their scenes'
size_t gNextEffectLight = 0;

bool MayTakeAPlayer(const SFXSoundInfo &sound, KRVECTOR3 place)
{
	return gAudioManager->ShouldPlayLowPrioritySound(place.x, place.y, place.z, sound.fVolume);
}

// The scene owns it, and deletes it when it has played.
SoundNode &AddSound(const SFXSoundInfo &sound, KRVECTOR3 place, KRSceneContainer *scene, bool positional)
{
	auto *node = new SoundNode;
	node->SetScene(scene);
	node->Init(sound.sName.c_str(), false);
	node->SetPos(place);
	node->SetRanges(sound.fRangeMin, sound.fRangeMax);
	node->SetLooping(sound.bLooping);
	node->Set3D(positional);
	// Playing waits for the node's refresh, so callers can still set the volume or the originator
	// on the returned node.
	node->PlayNextRefresh();
	return *node;
}
} // namespace

// ---- Sharing

KRSFX *KRSFX::Load(const char *name, uint32_t copies)
{
	// No name is no error: the caller gets null, and an EffectRef made from it is simply empty.
	if (!name || !*name)
		return nullptr;
	const auto isWanted = [&](const std::string &other) { return StringCompare(other.c_str(), name, true) == 0; };
	// Hands the caller a use of its own, to be given back with one Release. The number of copies
	// was settled by the first loading; a later call that asks for more gets the effect as it is.
	if (const auto found = std::ranges::find_if(gEffects, isWanted, &KRSFX::m_sName); found != gEffects.end())
	{
		(*found)->AddRef();
		return *found;
	}
	// Breaks rings such as A, whose sparks start B, whose sparks start A: the inner request for A
	// gets null, so B is read without it. An effect joins gEffects only after it is read, so the
	// search above cannot find it half done.
	if (std::ranges::any_of(gEffectsBeingRead, isWanted))
	{
		Complain(name, "its particles would start it again and again");
		return nullptr;
	}
	const Asset script("sfx", name);
	if (!script)
	{
		Complain(std::string(name) + ".sfx", "there is no such effect");
		return nullptr;
	}

	TextReader text(script);
	// The name has to be on the stack before the constructor runs, because that is where the
	// script is parsed.
	gEffectsBeingRead.emplace_back(name);
	auto *effect = new KRSFX(name, text, copies);
	gEffectsBeingRead.pop_back();
	return gEffects.emplace_back(effect);
}

KRSFX::KRSFX(const char *name, TextReader &text, uint32_t copies) : m_sName(name)
{
	m_Script.ParseScript(text);
	// Counts from 1, since the script's own emitters are the first set: 4 copies make three more
	// sets, 0 or 1 make none, and 100 are held to 32 in total.
	for (uint32_t i = 1; i < std::min(copies, MOST_COPIES); ++i)
		m_Copies.push_back(m_Script.emitters);
}

KRSFX::~KRSFX()
{
	// After Cleanup the list is empty, and this finds nothing to erase.
	std::erase(gEffects, this);
}

// The effect may be gone on return, so the caller must not use its pointer again.
void KRSFX::Release()
{
	if (--m_nUses == 0)
		delete this;
}

void KRSFX::ServeCollisionTable()
{
	// The table deals in plain pointers, so what the first function hands out has to come back
	// through the second, once for each loading.
	MaterialCollisionTable::SetEffectFunctions([](const char *name) { return Load(name, HITS_IN_ONE_FRAME); },
	                                           [](KRSFX *effect) { effect->Release(); });
}

void KRSFX::Cleanup()
{
	// Forgets the effects without deleting them; those still held go with their last Release. The
	// same name is read afresh from then on.
	gEffects.clear();
	gEffectLights = {};
	gNextEffectLight = 0;
}

// Load has already counted this use, so there is no AddRef here, unlike in the copy below.
EffectRef::EffectRef(const char *name, uint32_t copies) : m_pEffect(KRSFX::Load(name, copies)) {}

EffectRef::EffectRef(const EffectRef &other) : m_pEffect(other.m_pEffect)
{
	if (m_pEffect)
		m_pEffect->AddRef();
}

EffectRef::~EffectRef()
{
	if (m_pEffect)
		m_pEffect->Release();
}

// ---- Playing

bool KRSFX::CanPlay(const KRSceneContainer *scene) const
{
	// "env_" anywhere in the name marks a decoration, which is skipped when the environment wants
	// no details.
	const bool onlyDecorates = m_sName.find("env_") != std::string::npos;
	return !gNoGui && scene && (!onlyDecorates || gEnvironment->WantsDetails());
}

void KRSFX::StartOnSurface(const TRIANGLE_COLLISION_DATA &contact, KRSceneContainer *scene)
{
	KRMATRIX world;
	MatFromNormal(&world, contact.normal, contact.point);
	// The decal is no part of Start, so it needs this check of its own; Start repeats the check
	// for the rest.
	if (CanPlay(scene))
		PlaceDecal(contact, world);
	Start(world, scene);
}

void KRSFX::Start(const KRMATRIX &world, KRSceneContainer *scene, bool positional, Node *originator, int32_t bone,
                  uint32_t parts)
{
	if (!CanPlay(scene))
		return;
	if (parts & SFX_LIGHTS)
		PlayLights(world.GetPos(), scene);
	if (parts & SFX_SOUNDS)
		PlaySounds(world.GetPos(), scene, positional, originator);
	if (parts & SFX_EMITTERS)
		PlayEmitters(world, scene, originator, bone);
	if (parts & SFX_VIBRATION)
		Vibrate(world.GetPos());
	if (parts & SFX_SHOCK_WAVE) // last, for it may be the end of this effect's holder
		ApplyShockWave(world, *scene);
}

// Hands out the eight places in a ring, so the ninth request gets the first light again, even if
// it is still shining. It is switched off before it is set up anew. A place whose handle is empty
// acquires a light under the place's own number; if that fails the result is null, and the ring
// moves on all the same.
LightNode *KRSFX::FindFreeLight()
{
	Handle<LightNode> &place = gEffectLights[gNextEffectLight];
	if (!place)
		place = gLightManager->AcquireLight(
		    "point", (LightManager::EFFECT_LIGHT_PREFIX + ("_" + std::to_string(gNextEffectLight))).c_str());
	gNextEffectLight = (gNextEffectLight + 1) % gEffectLights.size();
	if (place)
		place.Get()->SetActive(false);
	return place.Get();
}

void KRSFX::PlayLights(KRVECTOR3 place, KRSceneContainer *scene) const
{
	for (const LightInfo &info : m_Script.lights)
		if (LightNode *light = FindFreeLight())
		{
			light->SetIntervals(info.aIntervals);
			light->SetScene(scene);
			light->Place(Translation(place));
			light->SetRange(LIGHT_RANGE);
			light->StartAnimation(info.nLoopCount);
		}
}

// With a group chance, at most one sound plays, picked at random; without it, each named sound is
// tried on its own.
void KRSFX::PlaySounds(KRVECTOR3 place, KRSceneContainer *scene, bool positional, Node *originator) const
{
	const std::vector<SFXSoundInfo> &sounds = m_Script.sounds;
	if (m_Script.soundGroupChance)
	{
		// A chance of 0.25 plays when the random share is below 0.25. From 1 upwards no number is
		// drawn and the sound is not held back here. The test for an empty list also guards the
		// remainder below against dividing by 0.
		if (sounds.empty() || (*m_Script.soundGroupChance < 1 && RandomShare() >= *m_Script.soundGroupChance))
			return;
		const SFXSoundInfo &sound = sounds[static_cast<size_t>(KRRand()) % sounds.size()];
		if (MayTakeAPlayer(sound, place))
			AddSound(sound, place, scene, positional).SetVolumeFloat(sound.fVolume);
		return;
	}
	for (const SFXSoundInfo &sound : sounds)
		if (!sound.sName.empty() && (m_Script.bHighPriority || MayTakeAPlayer(sound, place)))
		{
			// The AI hears of a sound only when somebody caused it, and by the ranges in the
			// script.
			AddSound(sound, place, scene, positional).SetOriginatingNode(originator);
			if (originator)
				gProximityManager->NotifyAIAboutSound(place, sound.fRangeMin, sound.fRangeMax, originator);
		}
}

void KRSFX::PlayEmitters(const KRMATRIX &world, KRSceneContainer *scene, Node *originator, int32_t bone)
{
	// Turn 0 uses the script's own emitters, turn n the copy n - 1. Starting an emitter again
	// takes it from where it was, so the sets let several plays of one effect be seen at once.
	for (const EmitterInfo &info : m_nNextTurn == 0 ? m_Script.emitters : m_Copies[m_nNextTurn - 1])
	{
		// Start leaves the last carrier, so attaching has to come after it. Without an originator
		// the emitter stays unattached.
		info.Start(world, scene);
		if (originator && bone != Attachment::NO_BONE)
			info.GetEmitter().AttachToBone(originator, bone);
		else if (originator) // smoke goes up, however its grenade lies
			info.GetEmitter().Attach(originator, {}, !originator->IsNodeOfType(NODECLASS_SMOKE_GRENADE_AMMO));
	}
	// With three copies the turns run 0, 1, 2, 3 and back to 0; without copies it stays at 0.
	m_nNextTurn = (m_nNextTurn + 1) % (m_Copies.size() + 1);
}

void KRSFX::PlaceDecal(const TRIANGLE_COLLISION_DATA &contact, const KRMATRIX &world) const
{
	const std::optional<DecalInfo> &decal = m_Script.decal;
	if (!decal || !decal->pMesh)
		return;
	const auto mode = static_cast<GEOMETRYDECAL_MODE>(decal->nMode);
	// A node that was hit takes the decal itself; otherwise it goes to the contact's scene, the
	// one case in which the decal's list matters. With neither, nothing is placed.
	if (contact.node)
		contact.node->AddGeometryDecal(decal->pMesh.Get(), decal->material.Get(), mode, world);
	else if (contact.scene)
		contact.scene->AddGeometryDecal(decal->pMesh.Get(), decal->material.Get(), mode, world, decal->nList);
}

void KRSFX::ApplyShockWave(const KRMATRIX &world, KRSceneContainer &scene) const
{
	// Works on a copy, because origin and direction come from the place of this play, the
	// direction from the third row of the matrix. A wave without a range above 0 is not passed on.
	ShockWaveInfo wave = m_Script.shockWave.value_or(ShockWaveInfo{});
	wave.vOrigin = world.GetPos();
	wave.vDirection = world.GetRow(2);
	if (wave.fRange > 0)
		scene.ApplyShockWave(wave);
}

// Only the player who has the input focus holds a remote.
void KRSFX::Vibrate(KRVECTOR3 place) const
{
	const Node *player = gBaseApp->GetInputFocus();
	// A player without a view of their own feels nothing.
	if (!player || !gCameraManager->FindView(player))
		return;
	// Distance weakens the intensity and leaves the times alone: a strength of 0.5 on an intensity
	// of 0.8 starts the motor at 0.4. A strength of 0 starts nothing.
	for (const VibrationInfo &vibration : m_Script.vibrations)
		if (const float strength = vibration.GetStrength(Distance(place, player->GetPos())); strength > 0)
			gpVibration->Start(static_cast<uint32_t>(VibrationSystem::FindControllerSlot(player)), vibration.nMotor,
			                   vibration.fAttackTime, strength * vibration.fIntensity, vibration.fDecayTime);
}

// Draws the decal and the particles of each listed effect once, without starting it, so that what
// a first drawing has to prepare is done here. The further sets of emitters are left out, for they
// are copies with the same look.
void KRSFX::WarmUp(KRAbsoluteTime time)
{
	for (const KRSFX *effect : gEffects)
	{
		if (const std::optional<DecalInfo> &decal = effect->m_Script.decal; decal && decal->pMesh)
			GeometryDecal(decal->pMesh.Get(), decal->material.Get(), {}, {}).Render(KRRENDER_MAIN, time);
		for (const EmitterInfo &info : effect->m_Script.emitters)
		{
			ParticleGroup sample;
			sample.look = info.GetEmitter().GetParticleGroup().look;
			// A single particle at the origin, as old as the first interval's time.
			sample.particles = {{{}, WORLD_UP, sample.look.aIntervals[0].fTime}};
			gParticleManager->AddParticleGroupToRenderList(sample);
			// Draws at once, while the sample still exists.
			gParticleManager->RenderParticleGroups(ParticleManager::PARTICLE_PASS, time);
		}
	}
}
