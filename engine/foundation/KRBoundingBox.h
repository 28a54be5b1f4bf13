#pragma once

#include "engine/foundation/KRTypes.h"

#include <cstdint>

class KRFile;

// A box along the world's axes. There is no empty one: a box made from nothing is the origin, and keeps it while it
// grows.
class KRBoundingBox
{
public:
	KRBoundingBox() = default;
	KRBoundingBox(KRVECTOR3 lowest, KRVECTOR3 highest) { Init(lowest, highest); }
	KRBoundingBox(const KRVECTOR3 *points, uint32_t count) { SetMinMax(points, count); }

	void Init(KRVECTOR3 lowest, KRVECTOR3 highest);          // as they are
	void SetMinMax(const KRVECTOR3 *points, uint32_t count); // around the points, of which there is one at least
	void Merge(const KRBoundingBox *other);
	// Around a sphere and the point that its centre is pushed to.
	void CalculateExtrudedRadius(KRVECTOR3 centre, float radius, KRVECTOR3 direction, float length);

	float GetRadius() const;                    // half the diagonal
	void GetGeometry(KRVECTOR3 *corners) const; // eight: around the face of the lowest y, then of the highest

	// False when the file ends too early, and then the box is as it was.
	bool Read(KRFile *file);
	bool Write(KRFile *file) const;

	KRVECTOR3 min;
	KRVECTOR3 max;

private:
	void Grow(KRVECTOR3 point);
};
