#pragma once

#include "disc/maker/levels/Faces.h"

// The ground of the open scene, and the land around it that nobody walks on.
namespace levels
{

// Above the open room's floor: 0 in the room and on a level apron around it.
float GetLandHeight(const Level &level, KRVECTOR3 place);
void AddGround(Site &site, const Room &open); // with its paving, the apron, the hills and their hamlets

// The colour of the ground from place to place: sand and paving, stains, and weeds along the walls.
class GroundPaint
{
public:
	explicit GroundPaint(const Level &level) : m_Level(level), m_pRoom(level.FindOpenRoom()) {}

	KRVECTOR3 GetColour(KRVECTOR3 place) const;
	float GetDrift(KRVECTOR3 place) const;                      // how far sand covers the paving there, 0 to 1
	KRVECTOR3 AddMist(KRVECTOR3 colour, KRVECTOR3 place) const; // to what is seen down in the gorge

private:
	const Floor *FindPaving(KRVECTOR3 place) const;
	float GetWeeds(KRVECTOR3 place) const;

	const Level &m_Level;
	const Room *m_pRoom;
};

// Soft blobs of about that many metres, about -1 to 1, that do not repeat within a level
float Blobs(float x, float y, float size, int octaves, uint32_t seed);

} // namespace levels
