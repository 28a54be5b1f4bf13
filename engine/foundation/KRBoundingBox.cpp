/*
 * Keeps a box as its lowest and highest corner, and builds, widens, saves and loads it. SetMinMax
 * and Merge both widen through Grow, which moves a side outwards or leaves it, so a box never
 * shrinks there. Read and Write share one layout: a float, then the two corners.
 */
#include "engine/foundation/KRBoundingBox.h"

#include "engine/files/KRFile.h"
#include "engine/files/KRTypedIO.h"
#include "engine/foundation/KRMath.h"

#include <algorithm>

void KRBoundingBox::Init(KRVECTOR3 lowest, KRVECTOR3 highest)
{
	min = lowest;
	max = highest;
}

void KRBoundingBox::Grow(KRVECTOR3 point)
{
	min = {std::min(min.x, point.x), std::min(min.y, point.y), std::min(min.z, point.z)};
	max = {std::max(max.x, point.x), std::max(max.y, point.y), std::max(max.z, point.z)};
}

void KRBoundingBox::SetMinMax(const KRVECTOR3 *points, uint32_t count)
{
	// Starting from the first point, not from the box as it was, keeps old corners out of the
	// result.
	min = max = points[0];
	for (uint32_t i = 1; i < count; ++i)
		Grow(points[i]);
}

void KRBoundingBox::Merge(const KRBoundingBox *other)
{
	const KRBoundingBox added = *other; // it may be this one
	Grow(added.min);
	Grow(added.max);
}

void KRBoundingBox::CalculateExtrudedRadius(KRVECTOR3 centre, float radius, KRVECTOR3 direction, float length)
{
	const KRVECTOR3 reach{radius, radius, radius};
	// Only the centre is pushed, not the sphere: radius 1 at the origin, pushed 5 along x, reaches
	// from -1 to 5.
	const KRVECTOR3 points[] = {centre - reach, centre + reach, centre + direction * length};
	SetMinMax(points, 3);
}

float KRBoundingBox::GetRadius() const
{
	return Distance(min, max) / 2;
}

void KRBoundingBox::GetGeometry(KRVECTOR3 *corners) const
{
	for (const float y : {min.y, max.y})
	{
		*corners++ = {min.x, y, min.z};
		*corners++ = {min.x, y, max.z};
		*corners++ = {max.x, y, max.z};
		*corners++ = {max.x, y, min.z};
	}
}

bool KRBoundingBox::Read(KRFile *file)
{
	float version;
	KRVECTOR3 corners[2];
	if (ReadFloat(file, &version) != sizeof(version) || ReadKRVECTOR3(file, corners, 2) != sizeof(corners))
		return false;
	// Reached only when everything was read, so a short file changes nothing.
	Init(corners[0], corners[1]);
	return true;
}

bool KRBoundingBox::Write(KRFile *file) const
{
	const float version = 1;
	const KRVECTOR3 corners[] = {min, max};
	return WriteFloat(file, &version) == sizeof(version) && WriteKRVECTOR3(file, corners, 2) == sizeof(corners);
}
