#include "game/weapons/projectiles/RocketNode.h"

#include "engine/foundation/KRMath.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/nodes/SoundNode.h"
#include "engine/scene/nodes/TriggerNode.h"
#include "engine/script/Words.h"
#include "game/ai/AIManager.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/flow/campaign/GameData.h"
#include "game/vehicles/GroundVehicleNode.h"

#include <algorithm>

namespace
{
constexpr float THRUST_MASS = 5; // whatever the body's
constexpr float FLIGHT_SOUND_NEAR = 100, FLIGHT_SOUND_FAR = 2000;

constexpr float INNER_RADIUS = 200, OUTER_RADIUS = 500; // of a missile's blast
constexpr float DAMAGE_TO_PEOPLE = 120;
constexpr float SHELTER_RADIUS = 2;
constexpr float BLOW_OUT_RADII = 20;
constexpr uint32_t BLOW_OUT_COPIES = 6;

// 1 within the inner radius, and 0 from the outer one on.
float GetBlastShare(const Node &victim, KRVECTOR3 origin)
{
	return std::clamp((OUTER_RADIUS - Distance(victim.GetPos(), origin)) / (OUTER_RADIUS - INNER_RADIUS), 0.0f, 1.0f);
}
} // namespace

// ---- The rocket

RocketNode::RocketNode()
{
	m_nClassMask |= NODECLASS_ROCKET;
	SetAcceleration({});
}

RocketNode::~RocketNode()
{
	EndFlightSound();
}

Node *RocketNode::Duplicate(const char *name, const KRVECTOR3 *offset, Node *target)
{
	auto *copy = dynamic_cast<RocketNode *>(FragGrenadeAmmoNode::Duplicate(name, offset, target));
	if (!copy)
		return nullptr;
	copy->m_bBurning = m_bBurning;
	copy->m_fThrust = m_fThrust;
	copy->m_fThrustMultiplier = m_fThrustMultiplier;
	return copy;
}

void RocketNode::Startup(KRVECTOR3 velocity, KRVECTOR3 spin, int32_t ignoreSlot, KRAbsoluteTime now)
{
	FragGrenadeAmmoNode::Startup(velocity, spin, ignoreSlot, now);
	gPhysicsManager->SetBodyAsShot(GetPhysicsSlot());
	m_bBurnDone = false;
	m_fThrust = FIRST_THRUST;
	m_fThrustMultiplier = 1;
	StartFlightSound();
}

void RocketNode::StartFlightSound()
{
	EndFlightSound();
	const std::string &own = GetTypeData().sFlightSound;
	if (!GetScene() || (own.empty() && !m_bBurning))
		return;
	auto *sound = new SoundNode;
	sound->Init(own.empty() ? "rocketfly" : own.c_str(), false);
	sound->Attach(this); // which puts it into our scene
	sound->SetPos(GetPos());
	sound->SetRanges(FLIGHT_SOUND_NEAR, FLIGHT_SOUND_FAR);
	sound->SetLooping(own.empty());
	sound->PlayNextRefresh();
	m_pFlightSound = sound;
}

void RocketNode::EndFlightSound()
{
	if (SoundNode *sound = std::exchange(m_pFlightSound, nullptr).Get())
	{
		sound->Stop();
		sound->DetachFrom();
		sound->MarkForDeletion();
	}
}

int32_t RocketNode::Refresh(KRAbsoluteTime now)
{
	const int32_t result = FragGrenadeAmmoNode::Refresh(now);
	if (m_bBurning && !m_bBurnDone)
	{
		SetAppliedForce(m_vLaunchVelocity * (THRUST_MASS * m_fThrust));
		m_bBurnDone = m_fThrustMultiplier == 1;
		m_fThrust *= m_fThrustMultiplier;
	}
	return result;
}

CollisionResponse RocketNode::HandleCollision(Node *other, const TRIANGLE_COLLISION_DATA &contact, float *)
{
	if (other)
	{
		StartEffect(GetTypeData().pImpactEffect, contact);
		Strike(*other, contact.point);
	}
	else
		StartSurfaceEffect(contact);
	Detonate(contact.point, contact.normal);
	return RESPONSE_REMOVE_PROJECTILE;
}

void RocketNode::Strike(Node &other, KRVECTOR3 point)
{
	if (SkinnedCharacterNode *victim = SkinnedCharacterNode::From(&other))
	{
		if (!Spares(*victim))
			Wound(*victim, GetTypeData().fDamage, DAMAGE_ROCKET, point, nullptr);
	}
	else if (GroundVehicleNode *vehicle = GroundVehicleNode::From(&other))
	{
		if (vehicle != GetOriginatingNode())
			Damage(*vehicle, GetTypeData().fDamage, DAMAGE_ROCKET, point);
	}
	else if (other.IsNodeOfType(NODECLASS_BONE))
		static_cast<BoneNode &>(other).TakeDamage(GetTypeData().fDamage, DAMAGE_ROCKET, point, nullptr, -1, false);
}

void RocketNode::ShutDown()
{
	EndFlightSound();
	FragGrenadeAmmoNode::ShutDown();
}

int32_t RocketNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr auto SET_MULTIPLIER = [](RocketNode &rocket, Arguments in)
	{ rocket.m_fThrustMultiplier = in.Number(0); };
	static constexpr Word<RocketNode> WORDS[] = {
	    {"burn", Exactly(1), [](auto &rocket, Arguments in) { rocket.SetBurning(in.Integer(0) == 1); }},
	    {"force", Exactly(1), [](auto &rocket, Arguments in) { rocket.m_fThrust = in.Number(0); }},
	    {"facc", Exactly(1), SET_MULTIPLIER},
	    {"grav", Exactly(1), SET_MULTIPLIER},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return FragGrenadeAmmoNode::HandleCommand(word, arguments, count, result);
}

// ---- The missile

HellfireNode::HellfireNode() : m_pBlowOut("blowoutfx", BLOW_OUT_COPIES)
{
	m_nClassMask |= NODECLASS_HELLFIRE;
}

void HellfireNode::Detonate(KRVECTOR3 point, KRVECTOR3 normal)
{
	Burst(OnSurface(point, normal));
	const KRVECTOR3 origin = point + normal * OFF_THE_SURFACE;
	for (const Handle<Node> &node : GatherNodes(origin, OUTER_RADIUS, NODECLASS_CHARACTER | NODECLASS_GROUND_VEHICLE))
		if (SkinnedCharacterNode *character = SkinnedCharacterNode::From(node.Get()))
			HitCharacter(*character, origin);
		else if (GroundVehicleNode *vehicle = GroundVehicleNode::From(node.Get()))
			HitVehicle(*vehicle, origin);
	BlowOut(origin);
	ShutDown();
}

// The squad is safe indoors from what falls outside.
bool HellfireNode::IsSheltered(const SkinnedCharacterNode &victim, KRVECTOR3 origin) const
{
	if (!victim.IsInPlayerTeam() || victim.GetScene() == GetScene())
		return false;
	const auto hit = gEnvironment->SphereIntersectsAnything(
	    GetScene(), {origin, victim.GetPos() - origin, SHELTER_RADIUS, SWEEP_SHOT});
	return hit && hit->node != &victim;
}

void HellfireNode::HitCharacter(SkinnedCharacterNode &victim, KRVECTOR3 origin)
{
	const float share = GetBlastShare(victim, origin);
	const Node *firedFrom = GetOriginatingNode();
	if (share == 0 || victim.GetWounds().IsDead() || (firedFrom && victim.RidesOn(*firedFrom)) ||
	    IsSheltered(victim, origin))
		return;
	const int32_t before = victim.GetWounds().GetHealth();
	victim.TakeDamage(DAMAGE_TO_PEOPLE * share * share * share, DAMAGE_MISSILE, origin, nullptr, -1, false);
	ReportHit(victim, before);
}

void HellfireNode::ReportHit(SkinnedCharacterNode &victim, int32_t healthBefore)
{
	Node *firedFrom = GetOriginatingNode();
	const GroundVehicleNode *vehicle = GroundVehicleNode::From(firedFrom);
	if (SkinnedCharacterNode *shooter = vehicle ? vehicle->GetFirstGunner() : SkinnedCharacterNode::From(firedFrom))
	{
		const AnimStateCharacter &state = victim.GetAnimState();
		if (shooter->IsHumanPlayer() && !state.IsSurrendering() && !state.IsRestrained())
			gGameData->ScoreShot(*shooter, victim, healthBefore, victim.GetWounds().GetHealth(), true);
		gAIManager->ReactToShot(shooter, &victim, healthBefore, victim.GetWounds().GetHealth());
		return;
	}
	const bool fromHelicopter = firedFrom && firedFrom->IsNodeOfType(NODECLASS_HELO);
	if (!fromHelicopter || !victim.GetTeam() || !(victim.GetTeam()->GetHostility() & SIDE_PLAYER))
		gAIManager->ReactToShot(&victim, &victim, healthBefore, victim.GetWounds().GetHealth());
}

void HellfireNode::HitVehicle(GroundVehicleNode &vehicle, KRVECTOR3 origin)
{
	const float share = GetBlastShare(vehicle, origin);
	if (share > 0 && &vehicle != GetOriginatingNode() && !vehicle.IsDestroyed())
		Damage(vehicle, GetTypeData().fDamage * share, DAMAGE_MISSILE, origin);
}

// Dust bursts from the windows that a level has marked.
void HellfireNode::BlowOut(KRVECTOR3 origin)
{
	for (const Handle<Node> &node : GatherNodes(origin, BLOW_OUT_RADII * GetPlainBlastRadius(), NODECLASS_TRIGGER))
		if (const auto &trigger = static_cast<TriggerNode &>(*node.Get());
		    trigger.m_Settings.dwFilter == TRIGGER_BY_BLAST)
			StartEffect(m_pBlowOut, OnSurface(trigger.GetPos(), trigger.GetTransform().GetRow(0)));
}
