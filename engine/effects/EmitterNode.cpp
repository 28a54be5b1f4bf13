/*
 * Simulates particles in world space and hands them to the particle manager to draw. Refresh
 * drives it through Run, which moves the living particles, emits new ones and then fits the
 * bounding sphere and visibility to what is left. Two records hold the settings, the emission and
 * the group's look, and TakeSettings copies both between emitters. The count of what is still to
 * emit is kept apart from them, so settings can change without touching a burst, and
 * SetNumParticlestoEmit begins a new one.
 */
#include "engine/effects/EmitterNode.h"

#include "engine/collision/Collision.h"
#include "engine/effects/KRSFX.h"
#include "engine/effects/ParticleManager.h"
#include "engine/files/SnapshotStream.h"
#include "engine/foundation/KRMath.h"
#include "engine/foundation/Random.h"
#include "engine/mesh/Mesh.h"
#include "engine/render/materials/BaseMaterial.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRSceneContainer.h"

#include <algorithm>

namespace
{
constexpr float BLAST_SIZE_FACTOR = 0.6323f;
constexpr float AGE_AT_BIRTH = 0.00001f;
constexpr float OPAQUE_SHARE = 0.2f; // of the maximum: thinner smoke hides nobody
constexpr float ONE_FRAME = 1.0f / 60;
constexpr uint32_t FILLING_STEPS = 150; // endless smoke has risen for five seconds when it is first seen
constexpr float FILLING_STEP = 1.0f / 30;

// Draws the three axes independently, so results fill a box around the middle, not a sphere. With
// a middle of (0, 0, 100) and 100 on each axis, z falls between 0 and 200.
KRVECTOR3 Vary(KRVECTOR3 middle, KRVECTOR3 by)
{
	return middle + KRVECTOR3{RandomBetween(-by.x, by.x), RandomBetween(-by.y, by.y), RandomBetween(-by.z, by.z)};
}

float FromByte(int32_t channel)
{
	return static_cast<float>(channel) / 255;
}
} // namespace

EmitterNode::EmitterNode()
{
	m_nClassMask |= NODECLASS_EMITTER;
	SetClassName("emitter");
	SetFloating(true);
	SetSphereIntersectFlags(SWEEP_SIGHT);
}

// The copy goes on from the original's count and gathered time but gets none of its living
// particles. Its m_bHasEmitted is not set here either, so an endless copy fills itself at its
// first refresh.
Node *EmitterNode::Duplicate(const char *name, const KRVECTOR3 *offset, Node *target)
{
	EmitterNode *copy = MakeCopy<EmitterNode>("emitter", name, target);
	if (!copy)
		return nullptr;
	BoneNode::Duplicate(name, offset, copy);
	copy->TakeSettings(*this);
	copy->m_nToEmit = m_nToEmit;
	copy->m_nEmitted = m_nEmitted;
	copy->m_fEmissionTime = m_fEmissionTime;
	return copy;
}

// Leaves the count, the living particles and the creation time alone. Particles already in flight
// change their look at once, for the look belongs to the whole group.
void EmitterNode::TakeSettings(const EmitterNode &other)
{
	m_Emission = other.m_Emission;
	m_Group.look = other.m_Group.look;
	m_sMeshName = other.m_sMeshName;
	m_sMaterialName = other.m_sMaterialName;
}

// ---- The look

void EmitterNode::LoadMesh(const char *name)
{
	// The name is kept even without a particle manager, so ListChunks can still give it. When the
	// mesh cannot be had, name and reference both change to the quad.
	m_sMeshName = name;
	if (!gParticleManager)
		return;
	m_Group.look.pMesh = MeshRef(name);
	if (!m_Group.look.pMesh)
		m_Group.look.pMesh = MeshRef((m_sMeshName = Mesh::QUAD).c_str());
}

void EmitterNode::LoadMaterial(const char *name)
{
	m_sMaterialName = name;
	m_Group.look.material = MaterialRef(name);
	// Set to 1 for other names too, so that changing from a blast material to a plain one undoes
	// the factor.
	m_Group.look.fSizeFactor = m_sMaterialName.find("blast") != std::string::npos ? BLAST_SIZE_FACTOR : 1;
}

// Gives null for an interval out of range, which the setters below take as nothing to do.
ParticleInterval *EmitterNode::FindInterval(int32_t interval)
{
	auto &intervals = m_Group.look.aIntervals;
	return interval >= 0 && interval < std::ssize(intervals) ? &intervals[interval] : nullptr;
}

void EmitterNode::SetIntervalColor(int32_t interval, int32_t red, int32_t green, int32_t blue, int32_t alpha)
{
	if (ParticleInterval *found = FindInterval(interval))
		found->color = {FromByte(red), FromByte(green), FromByte(blue), FromByte(alpha)};
}

void EmitterNode::SetIntervalAlpha(int32_t interval, int32_t alpha)
{
	if (ParticleInterval *found = FindInterval(interval))
		found->color.a = FromByte(alpha);
}

void EmitterNode::SetIntervalScale(int32_t interval, float scale)
{
	if (ParticleInterval *found = FindInterval(interval))
		found->fScale = scale;
}

void EmitterNode::SetIntervalRotation(int32_t interval, float degrees)
{
	if (ParticleInterval *found = FindInterval(interval))
		found->fRotation = Radians(degrees);
}

void EmitterNode::SetIntervalTime(int32_t interval, float seconds)
{
	if (ParticleInterval *found = FindInterval(interval))
		found->fTime = seconds;
}

void EmitterNode::SetUVAnimation(int32_t rows, int32_t columns, float rate)
{
	// At least one row and one column: a 0 from a script counts as 1.
	m_Group.look.fFlipRows = static_cast<float>(std::max(rows, 1));
	m_Group.look.fFlipColumns = static_cast<float>(std::max(columns, 1));
	m_Group.look.fFlipRate = rate;
}

// ---- The emission

void EmitterNode::SetPhysics(uint32_t mode, float mass, KRVECTOR3 dampening, float collisionRadius)
{
	m_Emission.nMode = static_cast<PhysicsMode>(mode);
	m_Emission.fMass = mass;
	m_Emission.vDampening = dampening;
	m_Emission.fCollisionRadius = collisionRadius;
}

void EmitterNode::SetCollisionSFX(const char *effect, uint32_t copies)
{
	m_Emission.pCollisionEffect = EffectRef(effect, copies);
}

void EmitterNode::SetEmitterInfo(const EmitterInfo &preset)
{
	// The preset's quantity is not taken, so nothing starts until SetNumParticlestoEmit is called.
	TakeSettings(preset.GetEmitter());
}

// Starts a new count and drops the gathered time. Living particles fly on; Extinguish is what
// removes them.
void EmitterNode::SetNumParticlestoEmit(int32_t count)
{
	m_nToEmit = count;
	m_nEmitted = 0;
	m_fEmissionTime = 0;
}

bool EmitterNode::StopEmittingFromNewEmitters()
{
	// An emitter started at the very moment of the checkpoint counts as older and keeps burning.
	if (m_tCreated <= gSnapshot.tTaken)
		return false;
	Extinguish();
	return true;
}

// The bounds must be fitted after the clearing: that brings the radius to 0 and hides the node.
void EmitterNode::Extinguish()
{
	SetNumParticlestoEmit(0);
	m_Group.particles.clear();
	FitBounds();
}

// Turns gathered time into particles. What is left over stays for the next step, so the rate holds
// at any frame length. At a rate of 40 and steps of 1/60 s, the first step gathers 0.67 of a
// particle and gives none; the second reaches 1.33, gives one and keeps 0.33.
void EmitterNode::EmitNewParticles(float seconds)
{
	if (seconds < 0 || !gParticleManager || !IsEmitting())
		return;
	const bool onlyDecorates = m_Emission.fOpaqueRadius <= 0;
	if (onlyDecorates && !gParticleManager->IsEnabled())
	{
		// A burst is given up for good, but WITHOUT_END is -1 and survives the minimum, so endless
		// emitters resume when particles are enabled again.
		m_nToEmit = std::min(m_nToEmit, 0);
		return;
	}

	m_bHasEmitted = true;
	m_fEmissionTime += seconds;
	// At half detail one particle stands for two, in time and in count: a burst of 5 is counted
	// off as 2, 2 and 1 and shows three particles. Smoke with an opaque radius keeps its full
	// number, since it decides what can be seen.
	const int32_t weight = onlyDecorates && gParticleManager->IsHalfDetail() ? 2 : 1;
	const uint32_t maximum = std::min(m_Emission.nMaximum, MOST_PARTICLES);
	// A rate of 0 fails the last condition, so the division below is not reached. Time goes on
	// gathering while the group is full, and places that become free are filled from it.
	while (IsEmitting() && m_Group.particles.size() < maximum &&
	       m_fEmissionTime * m_Emission.fRate > static_cast<float>(weight))
	{
		m_Group.particles.push_back(MakeParticle());
		m_fEmissionTime -= static_cast<float>(weight) / m_Emission.fRate;
		if (m_nToEmit != WITHOUT_END)
			m_nEmitted += std::min(weight, m_nToEmit - m_nEmitted);
		else if (m_Emission.bStopAtMax)
			break;
	}
}

Particle EmitterNode::MakeParticle() const
{
	// The position is moved and turned by the emitter's matrix, the velocity is transformed as a
	// direction. From here on the particle is in world space and does not follow the emitter.
	return {TransformPoint(Vary(m_Emission.vStartPosition, m_Emission.vPositionVariance), m_World),
	        TransformDirection(Vary(m_Emission.vStartVelocity, m_Emission.vVelocityVariance), m_World), AGE_AT_BIRTH};
}

void EmitterNode::UpdateParticlePositions(float seconds)
{
	if (seconds < 0)
		return;
	const float lifetime = m_Group.look.GetLifetime();
	for (Particle &particle : m_Group.particles)
	{
		// Age comes first, so a particle whose time is up neither moves nor collides again.
		particle.fAge += seconds;
		if (particle.fAge >= lifetime)
			continue;
		particle.vPosition += particle.vVelocity * seconds;
		// The position above used the velocity from before the force. Rising at 100 with a force
		// of -9.8 and a step of 0.1 s, a particle climbs 10 and then has 99.02. The factor applies
		// once a step, whatever its length, so more steps a second slow particles more.
		particle.vVelocity = (particle.vVelocity + m_Emission.vTotalForce * seconds) * m_Emission.fVelocityFactor;
		if (m_Emission.nMode != PASS_THROUGH && GetScene() && !DetectAndHandleCollision(particle, seconds))
			particle.fAge = lifetime;
	}
	// A collision ends a particle by setting its age to the lifetime, which leaves the removal to
	// this line, outside the loop over the same vector.
	std::erase_if(m_Group.particles, [&](const Particle &particle) { return particle.fAge >= lifetime; });
}

// Looks one step ahead.
bool EmitterNode::DetectAndHandleCollision(Particle &particle, float seconds)
{
	const KRVECTOR3 step = particle.vVelocity * seconds;
	if (step == KRVECTOR3{})
		return true;
	const auto contact =
	    GetScene()->SphereIntersectsTerrain({particle.vPosition, step, m_Emission.fCollisionRadius, SWEEP_SHOOTABLE});
	if (!contact)
		return true;

	const KRVECTOR3 normal = contact->normal, keep = m_Emission.vDampening;
	// Mirrors the velocity at the surface, then scales it along the world's axes, not along the
	// normal. On a floor with normal (0, 0, 1), (30, 0, -40) turns into (30, 0, 40); a dampening
	// of (0.5, 0.5, 0.25) leaves (15, 0, 10).
	const KRVECTOR3 back = particle.vVelocity - normal * (2 * Dot(normal, particle.vVelocity));
	particle.vPosition += normal * m_Emission.fCollisionRadius;
	particle.vVelocity = {back.x * keep.x, back.y * keep.y, back.z * keep.z};
	if (m_Emission.pCollisionEffect)
		m_Emission.pCollisionEffect->StartOnSurface(*contact, GetScene());
	// The collision effect has started by now, both for a bounce and for an end.
	return m_Emission.nMode != DIE_ON_CONTACT;
}

void EmitterNode::Run(uint32_t steps, float secondsEach)
{
	// Moving before emitting keeps newborn particles at their starting point for the step in which
	// they are born.
	for (uint32_t i = 0; i < steps; ++i)
	{
		UpdateParticlePositions(secondsEach);
		EmitNewParticles(secondsEach);
	}
	FitBounds();
}

void EmitterNode::FitBounds()
{
	// Compares squared distances and takes one root at the end. The look's reach is added because
	// particles have a size, and the opaque radius is the least, so that the bounds cover the
	// smoke that blocks the sight.
	float farthest = 0;
	for (const Particle &particle : m_Group.particles)
		farthest = std::max(farthest, DistanceSquared(particle.vPosition, GetPos()));
	const bool hasParticles = !m_Group.particles.empty();
	SetBSRadius(hasParticles ? std::max(std::sqrt(farthest) + m_Group.look.GetReach(), m_Emission.fOpaqueRadius) : 0);
	if (hasParticles != IsVisible())
		SetVisible(hasParticles);
}

// ---- The frame

bool EmitterNode::NeedRefresh() const
{
	return IsEmitting() || !m_Group.particles.empty() || IsDeletionPending();
}

int32_t EmitterNode::Refresh(KRAbsoluteTime now)
{
	// Placed decorations freeze here, with their particles kept as they are.
	if (m_bPlaced && !gEnvironment->WantsDetails())
		return REFRESH_DONE;
	const int32_t result = BoneNode::Refresh(now);
	// EmitNewParticles sets m_bHasEmitted once it gets past its checks, so the filling happens
	// once. While particles are disabled the flag stays false, and the filling is done when they
	// return.
	if (m_nToEmit == WITHOUT_END && !m_bHasEmitted)
		Run(FILLING_STEPS, FILLING_STEP);
	// The time that it rested is not for emitting: else a burst would depend on how long ago the last one was.
	Run(1, m_bRested ? std::min(GetFrameSeconds(), ONE_FRAME) : GetFrameSeconds());
	// Worked out after the step, so the refresh in which the last particle dies marks the rest.
	// The next start then gets at most 1/60 s, however long the pause was.
	m_bRested = !NeedRefresh();
	return result;
}

void EmitterNode::RenderGeometry(BaseCameraNode *, uint32_t pass, KRAbsoluteTime)
{
	if (pass & KRRENDER_MAIN)
		gParticleManager->AddParticleGroupToRenderList(m_Group);
}

std::optional<TRIANGLE_COLLISION_DATA> EmitterNode::SphereIntersectsNode(const Sweep &sweep)
{
	// With a maximum of 50, smoke blocks the sight from the 11th particle on. The sweep is tested
	// against the opaque radius, not the larger bounding sphere.
	const bool isDense =
	    static_cast<float>(m_Group.particles.size()) > OPAQUE_SHARE * static_cast<float>(m_Emission.nMaximum);
	if (!(sweep.mask & GetSphereIntersectFlags()) || !IsVisible() || !isDense || m_Emission.fOpaqueRadius <= 0)
		return {};
	return SweepOwnSphere(sweep, m_Emission.fOpaqueRadius);
}
