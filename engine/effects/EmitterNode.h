#pragma once

#include "engine/effects/EffectRef.h"
#include "engine/effects/ParticleGroup.h"
#include "engine/scene/BoneNode.h"

class EmitterInfo;

// Emits, moves and retires particles ("emitter"): smoke, sparks, fire, debris. It stands in a level, or belongs to an
// effect or a weapon that starts it again and again. It is visible while it has particles.
class EmitterNode : public BoneNode
{
public:
	static constexpr int32_t WITHOUT_END = -1;
	static constexpr uint32_t MOST_PARTICLES = 4096; // alive at once, whatever a script or a file asks for
	enum PhysicsMode : uint32_t
	{
		PASS_THROUGH = 0,
		BOUNCE = 1, // as any other number
		DIE_ON_CONTACT = 2
	};

	// How particles start and fly.
	struct Emission
	{
		KRVECTOR3 vStartPosition, vPositionVariance; // in the emitter's axes, like the velocities
		KRVECTOR3 vStartVelocity{0, 0, 100}, vVelocityVariance{100, 100, 100};
		KRVECTOR3 vTotalForce{0, 0, -9.8f}; // an acceleration, in the world
		float fVelocityFactor = 1;          // at each step
		float fRate = 40;                   // particles a second
		uint32_t nMaximum = 0;              // alive at once
		bool bStopAtMax = false;            // an endless emission gives one particle a step at most
		float fOpaqueRadius = 0;            // dense smoke blocks the sight within it

		PhysicsMode nMode = PASS_THROUGH;
		float fMass = 0; // kept and not used
		float fCollisionRadius = 0;
		KRVECTOR3 vDampening; // what is left of each axis of the velocity after a bounce
		EffectRef pCollisionEffect;
	};

	EmitterNode();

	// The look. An interval outside 0 to 3 is ignored; colours count to 255.
	void LoadMesh(const char *name); // "quad" in place of a missing one
	void LoadMaterial(const char *name);
	void SetIntervalColor(int32_t interval, int32_t red, int32_t green, int32_t blue, int32_t alpha);
	void SetIntervalAlpha(int32_t interval, int32_t alpha);
	void SetIntervalScale(int32_t interval, float scale);
	void SetIntervalRotation(int32_t interval, float degrees);
	void SetIntervalTime(int32_t interval, float seconds); // that of the last is the lifetime
	void SetUVAnimation(int32_t rows, int32_t columns, float rate);
	void SetLayer(int32_t layer) { m_Group.look.nLayer = static_cast<uint8_t>(layer); }
	void FadeWithin(float distance) { m_Group.look.fFadesWithin = distance; } // of the eye

	// The emission
	void SetPhysics(uint32_t mode, float mass, KRVECTOR3 dampening, float collisionRadius);
	void SetOpaqueRadius(float radius) { m_Emission.fOpaqueRadius = radius; }
	void SetCollisionSFX(const char *effect, uint32_t copies);
	void SetEmitterInfo(const EmitterInfo &preset); // takes its look and emission
	void SetNumParticlestoEmit(int32_t count);      // counting from now
	void SetCreationTime(KRAbsoluteTime time) { m_tCreated = time; }
	// After a restart: true, and all its particles are gone, when it was started later than the checkpoint.
	bool StopEmittingFromNewEmitters();
	const ParticleGroup &GetParticleGroup() const { return m_Group; }

	void EmitNewParticles(float seconds);
	void UpdateParticlePositions(float seconds);

	Node *Duplicate(const char *name, const KRVECTOR3 *offset, Node *target) override;
	bool NeedRefresh() const override;
	int32_t Refresh(KRAbsoluteTime now) override;
	void RenderGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time) override;
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsNode(const Sweep &sweep) override;

	// Records and scripts (EmitterNodeScript.cpp)
	void ListChunks(Chunks &chunks) override;
	void FinishLoading() override { m_bPlaced = true; }
	uint32_t GetCommandHandlerType() const override { return FourCC("Emit"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

	Emission m_Emission;

private:
	bool IsEmitting() const { return m_nEmitted < m_nToEmit || m_nToEmit == WITHOUT_END; }
	ParticleInterval *FindInterval(int32_t interval);
	void TakeSettings(const EmitterNode &other);
	void RestartCount() { SetNumParticlestoEmit(m_nToEmit); }
	void Extinguish();
	void Run(uint32_t steps, float secondsEach);
	Particle MakeParticle() const;
	bool DetectAndHandleCollision(Particle &particle, float seconds); // false when that was its end
	void FitBounds();

	ParticleGroup m_Group;
	std::string m_sMeshName, m_sMaterialName;
	int32_t m_nToEmit = 0, m_nEmitted = 0;
	float m_fEmissionTime = 0; // seconds gathered towards the next particle
	KRAbsoluteTime m_tCreated;
	bool m_bHasEmitted = false;
	bool m_bRested = true;  // it has had no refresh since it last had anything to do
	bool m_bPlaced = false; // by a level, as a decoration
};
