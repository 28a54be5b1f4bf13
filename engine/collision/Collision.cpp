/*
 * Works out where a moving sphere first touches a ball, a cylinder or a box, and answers simpler
 * questions about triangles and about spheres at rest. The sweeps share one method: a Passage
 * begins as the whole endless line, each bound of the solid cuts it shorter, and GetContact turns
 * what is left into a contact. For balls and boxes the solid is grown by the sphere's radius, so
 * that only the sphere's centre has to be followed.
 */
#include "engine/collision/Collision.h"

#include "engine/foundation/KRMath.h"
#include "engine/render/materials/MaterialManager.h"

#include <algorithm>
#include <cmath>

namespace
{
// The stretch of a sweep that lies inside a convex solid. Each of the solid's bounds cuts it shorter.
struct Passage
{
	void Narrow(float from, float to, KRVECTOR3 normalAtFrom)
	{
		// The latest entry wins and brings its normal, since a solid is entered only when the last
		// of its bounds is crossed. The bounds may therefore come in any order.
		if (from > enter)
		{
			enter = from;
			normal = normalAtFrom;
		}
		leave = std::min(leave, to);
	}

	// Between two planes across a unit axis; the start is told from the middle.
	void KeepInSlab(KRVECTOR3 start, KRVECTOR3 displacement, KRVECTOR3 axis, float halfWidth)
	{
		const float offset = Dot(start, axis), speed = Dot(displacement, axis);
		// Movement along the planes would divide by zero below. A start between them leaves the
		// passage as it was; one outside sets the leave to -1, which GetContact turns down.
		if (speed == 0)
			return Narrow(-FLT_MAX, std::abs(offset) <= halfWidth ? FLT_MAX : -1, axis);
		const float side = speed > 0 ? -1 : 1;
		// With a half width of 10, an offset of -30 and a speed of 100 it enters at (-10 + 30) /
		// 100 = 0.2 and leaves at 0.4.
		Narrow((side * halfWidth - offset) / speed, (-side * halfWidth - offset) / speed, axis * side);
	}

	// Worked out from the closest approach: the usual discriminant loses a small ball on a long ray.
	void KeepInBall(KRVECTOR3 start, KRVECTOR3 displacement, float radius)
	{
		const float lengthSquared = LengthSquared(displacement);
		const float closest = lengthSquared > 0 ? -Dot(start, displacement) / lengthSquared : 0;
		const KRVECTOR3 offset = start + displacement * closest;
		// With radius 5 and a line that passes 3 from the centre, room is 16; a move of length 10
		// then spends 4 / 10 = 0.4 on either side of the closest point.
		const float room = radius * radius - LengthSquared(offset);
		if (room < 0 || lengthSquared == 0)
			return Narrow(-FLT_MAX, room < 0 ? -1 : FLT_MAX, WORLD_UP);
		const float half = std::sqrt(room / lengthSquared);
		Narrow(closest - half, closest + half, Normalized(offset - displacement * half));
	}

	// A solid that stands in a portal is met where the sweep comes through.
	std::optional<TRIANGLE_COLLISION_DATA> GetContact(const Sweep &sweep, float radius) const
	{
		if (!(enter <= leave && enter <= 1 && leave >= 0 && sweep.Counts(leave)))
			return {};
		const float fraction = std::max(enter, sweep.minFraction);
		// The normal is still zero when no bound has raised the enter, as for a sweep without
		// movement that begins inside.
		const KRVECTOR3 away = normal == KRVECTOR3{} ? WORLD_UP : normal;
		return TRIANGLE_COLLISION_DATA{away, sweep.start + sweep.move * fraction - away * radius, fraction};
	}

	float enter = -FLT_MAX, leave = FLT_MAX;
	KRVECTOR3 normal; // where it enters
};
} // namespace

void TRIANGLE_COLLISION_DATA::TransformContact(const KRMATRIX &world)
{
	point = TransformPoint(point, world);
	// A matrix that scales changes the normal's length, so it is made one again. The fraction
	// stays, as proportions along a line survive the matrix.
	normal = Normalized(TransformDirection(normal, world));
}

BaseMaterial *TRIANGLE_COLLISION_DATA::GetHitMaterial() const
{
	return material < 0 ? nullptr : gMaterialManager->GetMaterialByIndex(material);
}

void KeepNearest(std::optional<TRIANGLE_COLLISION_DATA> &nearest, const std::optional<TRIANGLE_COLLISION_DATA> &contact)
{
	if (contact && contact->fraction < (nearest ? nearest->fraction : NO_CONTACT))
		nearest = contact;
}

std::optional<TRIANGLE_COLLISION_DATA> CapsuleIntersectsSphere(const Sweep &sweep, KRVECTOR3 center, float sphereRadius)
{
	Passage passage;
	passage.KeepInBall(sweep.start - center, sweep.move, sweep.radius + sphereRadius);
	return passage.GetContact(sweep, sweep.radius);
}

std::optional<TRIANGLE_COLLISION_DATA> RayIntersectsCylinder(const Sweep &sweep, KRVECTOR3 center,
                                                             const KRMATRIX *orientation, float length, float radius)
{
	const KRVECTOR3 axis = orientation ? Normalized(orientation->GetRow(2)) : WORLD_UP;
	const auto across = [axis](KRVECTOR3 vector) { return vector - axis * Dot(vector, axis); };
	Passage passage;
	// Seen along its axis the cylinder is a circle, so the round side is a ball test without the
	// axial part. The slab then adds the two ends.
	passage.KeepInBall(across(sweep.start - center), across(sweep.move), radius);
	passage.KeepInSlab(sweep.start - center, sweep.move, axis, length / 2);
	return passage.GetContact(sweep, 0);
}

std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsBox(const Sweep &sweep, const KRMATRIX &placement,
                                                           KRVECTOR3 center, KRVECTOR3 halfSize)
{
	const KRVECTOR3 offset = sweep.start - TransformPoint(center, placement);
	Passage passage;
	passage.KeepInSlab(offset, sweep.move, placement.GetRow(0), halfSize.x + sweep.radius);
	passage.KeepInSlab(offset, sweep.move, placement.GetRow(1), halfSize.y + sweep.radius);
	passage.KeepInSlab(offset, sweep.move, placement.GetRow(2), halfSize.z + sweep.radius);
	return passage.GetContact(sweep, sweep.radius);
}

bool RayIntersectsTriangle(KRVECTOR3 origin, KRVECTOR3 direction, KRVECTOR3 a, KRVECTOR3 b, KRVECTOR3 c, float *t,
                           float *u, float *v)
{
	constexpr float LEAST_DETERMINANT = 1e-6f;
	const KRVECTOR3 toB = b - a, toC = c - a, acrossC = Cross(direction, toC);
	const float determinant = Dot(toB, acrossC);
	// The determinant is negative for a ray from behind and near zero for one along the plane.
	// Both end here, so the divisions below have no zero to meet.
	if (determinant < LEAST_DETERMINANT)
		return false;

	const KRVECTOR3 offset = origin - a, acrossB = Cross(offset, toB);
	const float shareB = Dot(offset, acrossC), shareC = Dot(direction, acrossB);
	if (shareB < 0 || shareC < 0 || shareB + shareC > determinant)
		return false;
	*t = Dot(toC, acrossB) / determinant;
	if (u)
		*u = shareB / determinant;
	if (v)
		*v = shareC / determinant;
	return true;
}

std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsSphere(KRVECTOR3 center, float radius, KRVECTOR3 otherCenter,
                                                              float otherRadius)
{
	const KRVECTOR3 offset = center - otherCenter;
	if (Length(offset) > radius + otherRadius)
		return {};
	const KRVECTOR3 normal = offset == KRVECTOR3{} ? WORLD_UP : Normalized(offset);
	return TRIANGLE_COLLISION_DATA{normal, otherCenter + normal * otherRadius};
}

float SphereToBoxDistance(KRVECTOR3 center, float radius, const KRMATRIX &placement, KRVECTOR3 boxCenter,
                          KRVECTOR3 halfSize)
{
	const KRVECTOR3 offset = center - TransformPoint(boxCenter, placement);
	const auto beyond = [&](int axis, float half)
	{ return std::max(std::abs(Dot(offset, placement.GetRow(axis))) - half, 0.0f); };
	// An axis on which the centre lies within the box adds nothing. A centre 3 beyond one face and
	// 4 beyond another is 5 away, and a radius of 2 leaves 3.
	const KRVECTOR3 gap{beyond(0, halfSize.x), beyond(1, halfSize.y), beyond(2, halfSize.z)};
	return std::max(Length(gap) - radius, 0.0f);
}
