#include "engine/collision/CharacterOBB.h"

#include "engine/collision/Collision.h"
#include "engine/foundation/KRMath.h"

#include <algorithm>

const CharacterOBB::HitBox *CharacterOBB::FindBox(int32_t bone) const
{
	const auto box = std::ranges::find(m_aBoxes, bone, &HitBox::bone);
	return box == m_aBoxes.end() ? nullptr : &*box;
}

bool CharacterOBB::RayIntersectsChOBB(const KRMATRIX &world, KRVECTOR3 start, KRVECTOR3 displacement,
                                      float radius) const
{
	// The ray comes into the figure's space once, which is cheaper than to bring every box into the world.
	const KRMATRIX inverse = Inverse(world);
	const KRVECTOR3 from = TransformPoint(start, inverse), along = TransformDirection(displacement, inverse);

	TRIANGLE_COLLISION_DATA nearest = gCollisionData;
	bool hit = false;
	for (const HitBox &box : m_aBoxes)
	{
		if (!SphereIntersectsBox(from, along, radius, *box.pose, box.center, box.halfSize) ||
		    (hit && gCollisionData.fraction >= nearest.fraction))
			continue;
		nearest = gCollisionData;
		nearest.part = box.bone;
		hit = true;
	}
	if (hit)
		nearest.TransformContact(world);
	gCollisionData = nearest;
	return hit;
}

bool CharacterOBB::InfiniteRayIntersectsChOBB(const KRMATRIX &world, KRVECTOR3 start, KRVECTOR3 direction,
                                              float radius) const
{
	constexpr float BEYOND_EVERY_MAP = 100000;
	return RayIntersectsChOBB(world, start, Normalized(direction) * BEYOND_EVERY_MAP, radius);
}
