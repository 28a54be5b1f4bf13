/*
 * Gives an emitter's settings to the outside in two ways. ListChunks passes them by reference
 * under fixed numbers, some with a name as well, so that stored values can replace them;
 * HandleCommand maps script words to the setters and to the emission's fields. Names of meshes and
 * materials go through LoadMesh and LoadMaterial in both, which keeps the references in step with
 * the names. Commands that change the rate, the maximum or the interval times also restart the
 * count.
 */
#include "engine/effects/EmitterNode.h"

#include "engine/files/Chunks.h"
#include "engine/script/Words.h"

#include <algorithm>

namespace
{
// Entries without a value count on from the one before, so CHUNK_RATE is 0xD0006. Inserting one in
// the middle would shift those after it and lose the match with stored data.
enum : uint32_t
{
	CHUNK_MESH = 0xD0001,
	CHUNK_MATERIAL,
	CHUNK_TO_EMIT,
	CHUNK_MAXIMUM = 0xD0005,
	CHUNK_RATE,
	CHUNK_VELOCITY,
	CHUNK_VELOCITY_VARIANCE,
	CHUNK_FORCE,
	CHUNK_INTERVALS, // time, colour, scale and rotation of each
	CHUNK_DAMPENING = 0xD001A,
	CHUNK_MASS,
	CHUNK_MODE,
	CHUNK_COLLISION_RADIUS,
	CHUNK_OPAQUE_RADIUS
};

constexpr uint32_t MOST_STEPS_AHEAD = 10000; // a slip of the finger must not hang the game

void SetColor(EmitterNode &emitter, Arguments in)
{
	emitter.SetIntervalColor(in.Integer(0), in.Integer(1), in.Integer(2), in.Integer(3), in.Integer(4));
}

void SetPhysics(EmitterNode &emitter, Arguments in)
{
	// The script's order differs from the method's: mode, mass, radius, then the three dampening
	// values. "2 0 5 0.5 0.5 0.5" means to die on contact, with no mass, a radius of 5 and half of
	// each axis kept.
	emitter.SetPhysics(static_cast<uint32_t>(in.Integer(0)), in.Number(1), in.Vector(3), in.Number(2));
}

// The field is a template argument, so each vector gets a plain function of its own that CALL can
// take without further data.
template <KRVECTOR3 EmitterNode::Emission::*FIELD>
void SetVector(EmitterNode &emitter, Arguments in)
{
	emitter.m_Emission.*FIELD = in.Vector(0);
}
} // namespace

void EmitterNode::ListChunks(Chunks &chunks)
{
	SetBSRadius(0); // where its particles happen to be is no part of a level
	BoneNode::ListChunks(chunks);
	// Must follow the base's part, for it measures from the node's position, which the base may
	// have changed.
	FitBounds();
	// Works on a copy of the name, and LoadMesh then sets the member and the reference together.
	// An empty name leaves the present mesh in place.
	if (std::string mesh = m_sMeshName;
	    chunks({CHUNK_MESH, "mesh"}, FixedText(mesh, STORED_NAME_SIZE)) && !mesh.empty())
		LoadMesh(mesh.c_str());
	if (std::string name = m_sMaterialName;
	    chunks({CHUNK_MATERIAL, "material"}, FixedText(name, STORED_NAME_SIZE)) && !name.empty())
		LoadMaterial(name.c_str());
	// Four intervals of four values take the 16 numbers from 0xD000A to 0xD0019, which ends just
	// before CHUNK_DAMPENING. The order of the four lines in the loop fixes the number of each
	// value, and a fifth value or interval would run into the chunks that follow.
	uint32_t number = CHUNK_INTERVALS;
	for (ParticleInterval &interval : m_Group.look.aIntervals)
	{
		chunks(number++, interval.fTime);
		chunks(number++, interval.color);
		chunks(number++, interval.fScale);
		chunks(number++, interval.fRotation);
	}
	chunks({CHUNK_TO_EMIT, "emit"}, m_nToEmit);
	// Taken as it comes: EmitNewParticles applies the limit of MOST_PARTICLES.
	chunks({CHUNK_MAXIMUM, "particles"}, m_Emission.nMaximum);
	chunks({CHUNK_RATE, "rate"}, m_Emission.fRate);
	chunks({CHUNK_VELOCITY, "velocity"}, m_Emission.vStartVelocity);
	chunks({CHUNK_VELOCITY_VARIANCE, "variance"}, m_Emission.vVelocityVariance);
	chunks({CHUNK_FORCE, "force"}, m_Emission.vTotalForce);
	chunks({CHUNK_DAMPENING, "dampening"}, m_Emission.vDampening);
	chunks(CHUNK_MASS, m_Emission.fMass);
	chunks({CHUNK_MODE, "physics"}, m_Emission.nMode);
	chunks({CHUNK_COLLISION_RADIUS, "radius"}, m_Emission.fCollisionRadius);
	chunks({CHUNK_OPAQUE_RADIUS, "opaque"}, m_Emission.fOpaqueRadius);
}

int32_t EmitterNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	// An owned emitter is put out but not deleted, because its owner still holds it. Returning
	// here keeps the word from reaching the base class.
	if (FourCC(word) == FourCC("delete") && OwnedByOtherNode()) // its effect will start it again
	{
		Extinguish();
		return HANDLED;
	}

	// "emit" raises negative numbers to 0, so a script cannot ask for WITHOUT_END with it: -1
	// stops the emission.
	static constexpr Word<EmitterNode> WORDS[] = {
	    {"emit", Exactly(1),
	     [](auto &emitter, Arguments in) { emitter.SetNumParticlestoEmit(std::max(in.Integer(0), 0)); }},
	    {"presimulate", Exactly(2),
	     [](auto &emitter, Arguments in)
	     {
		     // The second argument is the whole time, shared out among the steps: 100 steps over 5
		     // seconds are 0.05 s each. A request for 20000 steps over 100 seconds runs 10000
		     // steps of 0.01 s, so the limit makes steps longer and not the time shorter. With 0
		     // steps nothing runs and nothing is divided by 0.
		     if (const uint32_t steps = std::min(in.Unsigned(0), MOST_STEPS_AHEAD))
			     emitter.Run(steps, in.Number(1) / static_cast<float>(steps));
	     }},
	    {"rate", Exactly(1),
	     [](auto &emitter, Arguments in)
	     {
		     // Time gathered at the old rate would be worth a different number of particles at the
		     // new one, so it is dropped with the count. A burst that was partly emitted starts
		     // again from its full number, and living particles stay.
		     emitter.m_Emission.fRate = in.Number(0);
		     emitter.RestartCount();
	     }},
	    {Whole("numparticles"), Exactly(1),
	     [](auto &emitter, Arguments in)
	     {
		     emitter.m_Emission.nMaximum = in.Unsigned(0);
		     emitter.RestartCount();
	     }},
	    {Whole("settime"), Exactly(2),
	     [](auto &emitter, Arguments in)
	     {
		     // An interval out of range changes no time, but the count restarts all the same.
		     emitter.SetIntervalTime(in.Integer(0), in.Number(1));
		     emitter.RestartCount();
	     }},
	    {Whole("settimes"), Exactly(4),
	     [](auto &emitter, Arguments in)
	     {
		     // Exactly(4) matches the number of intervals, so the last argument is the particles'
		     // lifetime.
		     for (int32_t i = 0; i < in.Count(); ++i)
			     emitter.SetIntervalTime(i, in.Number(i));
		     emitter.RestartCount();
	     }},

	    {Whole("startpos"), Exactly(3), CALL<SetVector<&Emission::vStartPosition>>},
	    {Whole("startposvariance"), Exactly(3), CALL<SetVector<&Emission::vPositionVariance>>},
	    {Whole("startvelocity"), Exactly(3), CALL<SetVector<&Emission::vStartVelocity>>},
	    {Whole("startvariance"), Exactly(3), CALL<SetVector<&Emission::vVelocityVariance>>},
	    {Whole("totalforce"), Exactly(3), CALL<SetVector<&Emission::vTotalForce>>},
	    {Whole("setvdampen"), Exactly(1),
	     [](auto &emitter, Arguments in) { emitter.m_Emission.fVelocityFactor = in.Number(0); }},
	    {Whole("setphysics"), Exactly(6), CALL<::SetPhysics>},
	    {Whole("collisionsfx"),
	     {1, 2, IGNORE},
	     [](auto &emitter, Arguments in) { emitter.SetCollisionSFX(in.Text(0).c_str(), in.Unsigned(1, 1)); }},
	    {"opaqueradius", Exactly(1), [](auto &emitter, Arguments in) { emitter.SetOpaqueRadius(in.Number(0)); }},

	    {Whole("loadmesh"), Exactly(1), [](auto &emitter, Arguments in) { emitter.LoadMesh(in.Text(0).c_str()); }},
	    {Whole("loadmtl"), Exactly(1), [](auto &emitter, Arguments in) { emitter.LoadMaterial(in.Text(0).c_str()); }},
	    {Whole("layer"), Exactly(1), [](auto &emitter, Arguments in) { emitter.SetLayer(in.Integer(0)); }},
	    {Whole("setcolor"), Exactly(5), CALL<SetColor>},
	    {Whole("setscale"), Exactly(2),
	     [](auto &emitter, Arguments in) { emitter.SetIntervalScale(in.Integer(0), in.Number(1)); }},
	    {Whole("setrotation"), Exactly(2),
	     [](auto &emitter, Arguments in) { emitter.SetIntervalRotation(in.Integer(0), in.Number(1)); }},
	    {Whole("setuvanimation"), Exactly(3),
	     [](auto &emitter, Arguments in) { emitter.SetUVAnimation(in.Integer(0), in.Integer(1), in.Number(2)); }},
	};
	// The table is asked first, so its words win over the base's; a word that it does not answer
	// goes on to BoneNode.
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return BoneNode::HandleCommand(word, arguments, count, result);
}
