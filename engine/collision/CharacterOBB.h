#pragma once

#include "engine/foundation/KRTypes.h"

#include <cstdint>
#include <span>
#include <vector>

// The hit boxes of one figure: a box on each bone that can be hit, which follows its pose.
class CharacterOBB
{
public:
	struct HitBox
	{
		int32_t bone = 0;
		KRVECTOR3 halfSize, center;     // in the bone's axes
		const KRMATRIX *pose = nullptr; // the bone in the figure's own space; borrowed from the mesh that owns us
	};

	void AddBox(const HitBox &box) { m_aBoxes.push_back(box); }
	std::span<const HitBox> GetBoxes() const { return m_aBoxes; }
	const HitBox *FindBox(int32_t bone) const; // null when that bone has none

	// The nearest box goes into gCollisionData: fraction, point and normal in the world, and the bone as the part.
	bool RayIntersectsChOBB(const KRMATRIX &world, KRVECTOR3 start, KRVECTOR3 displacement, float radius) const;
	bool InfiniteRayIntersectsChOBB(const KRMATRIX &world, KRVECTOR3 start, KRVECTOR3 direction, float radius) const;

private:
	std::vector<HitBox> m_aBoxes;
};
