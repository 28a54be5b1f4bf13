#pragma once

#include "engine/collision/Collision.h"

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

	// The nearest box, with its bone as the part
	std::optional<TRIANGLE_COLLISION_DATA> RayIntersectsChOBB(const KRMATRIX &world, const Sweep &sweep) const;
	std::optional<TRIANGLE_COLLISION_DATA> InfiniteRayIntersectsChOBB(const KRMATRIX &world, Sweep sweep) const;

private:
	std::vector<HitBox> m_aBoxes;
};
