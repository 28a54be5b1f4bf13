#pragma once

#include "disc/maker/levels/Level.h"
#include "engine/foundation/KRMath.h"
#include "game/ai/navigation/Outline.h"

// Where a man can walk, worked out from the rooms, solids, holes and props of a level. All is in game units here.
namespace levels
{

constexpr float CLEARANCE = 18; // that his middle keeps from walls: the radius of his sphere, and their trim
constexpr float HIGHEST_STEP = STEP_METRES * UNITS_PER_METRE; // his sphere passes over it

// One connected piece of ground at one height
struct Region
{
	bool Contains(KRVECTOR3 point) const; // seen from above
	bool Carries(KRVECTOR3 feet) const;   // and at its height

	int scene = 0;
	float height = 0;
	Outline boundary;
	std::vector<Outline> holes;
};

// Where the ground of a ramp, which belongs to the floor at its foot, meets that at its head
struct RampLink
{
	int scene = 0;
	KRVECTOR3 foot;
	float headHeight = 0;
};

// The regions on all floors of rooms, and on the tops of blocks at these heights; the small ones first.
std::vector<Region> FindRegions(const Level &level, std::vector<float> heights);
std::vector<RampLink> FindRampLinks(const Level &level);

int FindSceneAbove(const Level &level, KRVECTOR3 feet); // -1 for none

// What stands in a scene, in metres. Ramps are not among it.
std::vector<Box> ListStandingBoxes(const Level &level, int scene);

} // namespace levels
