#pragma once

#include "engine/foundation/KRBoundingBox.h"

#include <array>

struct BoxBVol;

// The ground that a vehicle covers, with a margin for those who walk round it. All questions are seen from above.
class PathingBox
{
public:
	void Fit(const BoxBVol &box);              // until then it is nowhere
	void Enclose(const KRBoundingBox &bounds); // as well, in the vehicle's axes
	void Update(const KRMATRIX &world);

	KRVECTOR3 GetRearPoint() const; // in the vehicle's axes
	float GetRadius() const;        // of a circle around its origin that holds it
	bool PushPointOutside(KRVECTOR3 *point) const;
	bool Intersects(KRVECTOR3 from, KRVECTOR3 to, KRVECTOR3 *corner) const;

private:
	KRVECTOR3 m_vLowest, m_vHighest;     // in the vehicle's axes
	std::array<KRVECTOR3, 4> m_aCorners; // in the world, anticlockwise from the right rear
	KRVECTOR3 m_vOrigin;
};
