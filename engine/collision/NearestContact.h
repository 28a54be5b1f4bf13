#pragma once

#include "engine/collision/Collision.h"

// Keeps the nearest contact of several sweeps along one way; of two alike, the first.
class NearestContact
{
public:
	// With the result of a sweep that has just filled the shared record. True when it is the nearest so far.
	bool Offer(bool hit, const TRIANGLE_COLLISION_DATA &contact = gCollisionData)
	{
		const bool nearer = hit && contact.fraction < m_Nearest.fraction;
		if (nearer)
			m_Nearest = contact;
		return nearer;
	}

	// Puts it into the shared record, which keeps the doorway that any of the sweeps has passed. False when there was
	// none, and then the record holds none either.
	bool Publish()
	{
		if (m_Nearest.fraction == NO_CONTACT)
		{
			gCollisionData.ClearContact();
			return false;
		}
		m_Nearest.doorway = gCollisionData.doorway;
		m_Nearest.doorwayFraction = gCollisionData.doorwayFraction;
		gCollisionData = m_Nearest;
		return true;
	}

private:
	TRIANGLE_COLLISION_DATA m_Nearest;
};
