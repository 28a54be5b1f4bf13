#pragma once

#include "engine/foundation/Handle.h"
#include "engine/foundation/KRTypes.h"
#include "engine/mesh/MeshRef.h"
#include "engine/render/materials/MaterialRef.h"

#include <array>
#include <optional>
#include <vector>

// In the world: once emitted, it no longer follows its emitter.
struct Particle
{
	KRVECTOR3 vPosition, vVelocity;
	float fAge = 0; // seconds
};

// What a particle looks like at one age.
struct ParticleInterval
{
	KRCOLORVALUE color;
	float fScale = 1;
	float fRotation = 0; // radians; kept and not drawn
	float fTime = 0;     // seconds
};

// What all particles of one emitter look like: a small mesh that faces the camera, and changes with age.
struct ParticleLook
{
	float GetLifetime() const { return aIntervals.back().fTime; }
	std::optional<ParticleInterval> At(float age) const; // nothing before the first interval
	float GetReach() const;                              // of the largest particle, from its middle
	// Where a point of the mesh's picture lies in the flip-book, at that age.
	KRVECTOR2 GetTexCoord(KRVECTOR2 point, float age) const;

	MeshRef pMesh;
	MaterialRef material;
	std::array<ParticleInterval, 4> aIntervals = {{{{0.8f, 0.8f, 0, 1}, 0.5f, 0, 0},
	                                               {{0.8f, 0.6f, 0.1f, 1}, 1, 3.1415927f, 1},
	                                               {{1, 0.4f, 0.1f, 1}, 1.5f, 12.566371f, 3},
	                                               {{0, 0, 0, 0}, 1, 15.707964f, 6}}};
	float fSizeFactor = 1;  // on all scales
	uint8_t nLayer = 0;     // the lowest is drawn first, and none above 9
	float fFadesWithin = 0; // of the eye: before it, one puff would hide all else
	float fFlipRows = 1, fFlipColumns = 1;
	float fFlipRate = 0; // frames a second
};

// An emitter's particles, as the particle manager draws them.
struct ParticleGroup : Mortal
{
	ParticleLook look;
	std::vector<Particle> particles; // the oldest first
};
