/*
 * Works out a particle's look from its age alone: colour and scale by blending two of its four
 * intervals, and the picture by turning flip-book pages.
 */
#include "engine/effects/ParticleGroup.h"

#include "engine/foundation/KRMath.h"
#include "engine/mesh/Mesh.h"

#include <algorithm>

std::optional<ParticleInterval> ParticleLook::At(float age) const
{
	if (age < aIntervals[0].fTime)
		return std::nullopt;
	const size_t segment = age < aIntervals[1].fTime ? 0 : age < aIntervals[2].fTime ? 1 : 2;
	const ParticleInterval &from = aIntervals[segment], &to = aIntervals[segment + 1];
	// Two intervals at the same time would divide by zero, so the earlier one is taken as it is.
	const float share = to.fTime > from.fTime ? (age - from.fTime) / (to.fTime - from.fTime) : 0;
	return ParticleInterval{LerpColor(from.color, to.color, share), fSizeFactor * Lerp(from.fScale, to.fScale, share),
	                        0, age};
}

float ParticleLook::GetReach() const
{
	const float scale = std::ranges::max(aIntervals, {}, &ParticleInterval::fScale).fScale;
	return pMesh ? pMesh->GetBoundingRadius() * scale * fSizeFactor : 0;
}

// The picture repeats, so the frames are counted on without end. Its rows are counted from the bottom.
KRVECTOR2 ParticleLook::GetTexCoord(KRVECTOR2 point, float age) const
{
	if (fFlipRows <= 1 && fFlipColumns <= 1)
		return point;
	// With 4 rows and 4 columns at 8 frames a second, age 0.7 gives frame 5 and row 1.
	const float frame = std::floor(age * fFlipRate), row = std::floor(age * fFlipRate / fFlipRows);
	return {(point.x + frame) / fFlipColumns, (row - point.y) / fFlipRows};
}
