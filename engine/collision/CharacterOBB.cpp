/*
 * Finds which of a figure's hit boxes a sweep meets first. The sweep is brought into the figure's
 * space and tried against each box in its present pose, and the nearest contact goes back into the
 * world. The infinite variant only changes the length of the move and then takes the same path.
 */
#include "engine/collision/CharacterOBB.h"

#include "engine/foundation/KRMath.h"

#include <algorithm>

const CharacterOBB::HitBox *CharacterOBB::FindBox(int32_t bone) const
{
	const auto box = std::ranges::find(m_aBoxes, bone, &HitBox::bone);
	return box == m_aBoxes.end() ? nullptr : &*box;
}

std::optional<TRIANGLE_COLLISION_DATA> CharacterOBB::RayIntersectsChOBB(const KRMATRIX &world, const Sweep &sweep) const
{
	// The ray comes into the figure's space once, which is cheaper than to bring every box into the world.
	const KRMATRIX inverse = Inverse(world);
	Sweep inFigure = sweep;
	inFigure.start = TransformPoint(sweep.start, inverse);
	inFigure.move = TransformDirection(sweep.move, inverse);

	std::optional<TRIANGLE_COLLISION_DATA> nearest;
	for (const HitBox &box : m_aBoxes)
	{
		auto contact = SphereIntersectsBox(inFigure, *box.pose, box.center, box.halfSize);
		if (contact)
			contact->part = box.bone;
		KeepNearest(nearest, contact);
	}
	if (nearest)
		nearest->TransformContact(world);
	return nearest;
}

std::optional<TRIANGLE_COLLISION_DATA> CharacterOBB::InfiniteRayIntersectsChOBB(const KRMATRIX &world,
                                                                                Sweep sweep) const
{
	constexpr float BEYOND_EVERY_MAP = 100000;
	// The contact's fraction then counts in lengths of 100000 units: 0.005 is 500 units from the
	// start.
	sweep.move = Normalized(sweep.move) * BEYOND_EVERY_MAP;
	return RayIntersectsChOBB(world, sweep);
}
