/*
 * Fills gCoverPointManager with the places where a man can take cover. The written spots go in
 * first; then each standing box of each scene is walked side by side, and its height decides
 * between popping up over it and leaning out at its corners. Found places pass through Offer,
 * which drops those without ground, near a doorway or too near a point that is already there, so
 * the order of adding decides who wins.
 */
#include "disc/maker/levels/ways/Cover.h"

#include "disc/maker/levels/ways/Ground.h"
#include "disc/maker/levels/ways/Survey.h"
#include "engine/foundation/KRMath.h"
#include "game/ai/navigation/ObstacleSpace.h"
#include "game/ai/places/CoverPointManager.h"

#include <algorithm>

namespace levels
{
namespace
{
constexpr float LOWEST = 31;            // hides a crouching man
constexpr float HIGHEST_TO_POP_UP = 56; // a standing one shoots over it
constexpr float NARROWEST = 30;
// The traced ground ends CLEARANCE away from things, and the 3 more keep the place inside that
// edge.
constexpr float FROM_WALL = CLEARANCE + 3;
constexpr float SPACING = 60;                                 // along a low wall
constexpr float FROM_RIGHT_CORNER = 10, FROM_LEFT_CORNER = 2; // leaning, he gets his weapon just past it
constexpr float LEAN = 30;
constexpr float FIELD_OF_FIRE = 100;   // free before a man who leans out
constexpr float CLEAR_OF_DOORS = 0.9f; // metres

// Sees written and found points alike, and ends at the first index that has no point.
bool IsTaken(KRVECTOR3 place)
{
	for (int32_t index = 0; const CoverPoint *other = gCoverPointManager->GetCoverPoint(index); ++index)
		if (Distance(other->position, place) < 2 * CLEARANCE)
			return true;
	return false;
}

void Offer(const Survey &survey, KRVECTOR3 place, KRVECTOR3 direction, uint32_t flags)
{
	// Hole boxes are in metres and the place is in engine units. Windows do not count, as they do
	// not reach the floor.
	const auto isBefore = [&](const Hole &hole)
	{ return hole.reachesFloor && hole.box.Contains(place / UNITS_PER_METRE, CLEAR_OF_DOORS); };
	const ObstacleSpace *ground = survey.FindGround(place);
	if (ground && place.z <= ground->GetFloorHeight() + HIGHEST_STEP && !IsTaken(place) &&
	    std::ranges::none_of(survey.level.holes, isBefore))
		gCoverPointManager->AddCoverPoint({survey.Locate(place), direction, flags, -1, nullptr});
}

// The line runs where a man would stand, with the thing to its left. Behind that there must be ground to shoot at.
void OfferPopUps(const Survey &survey, const OutlineEdge &line, float depth)
{
	const KRVECTOR3 facing = -RightOf(line);
	// A line of 150 gets two places, at 37.5 and 112.5; one shorter than 60 still gets one, in its
	// middle.
	const int count = std::max(1, static_cast<int>(Distance(line.from, line.to) / SPACING));
	for (int i = 0; i < count; ++i)
	{
		const KRVECTOR3 place = Lerp(line.from, line.to, (i + 0.5f) / count);
		// From the place it is FROM_WALL to the thing, then its depth, then FROM_WALL again on the
		// far side. A low box set against a house so offers nothing on its open side.
		if (survey.FindGround(place + facing * (depth + 2 * FROM_WALL)))
			Offer(survey, place, facing, COVER_POP_UP);
	}
}

void OfferCorners(const Survey &survey, const OutlineEdge &line)
{
	// With the thing to the left of the line, the man who faces it has line.to at his right hand.
	const KRVECTOR3 facing = -RightOf(line), right = Cross(facing, WORLD_UP);
	for (const bool toTheRight : {false, true})
	{
		const KRVECTOR3 outwards = toTheRight ? right : -right;
		const KRVECTOR3 place =
		    (toTheRight ? line.to : line.from) - outwards * (toTheRight ? FROM_RIGHT_CORNER : FROM_LEFT_CORNER);
		const ObstacleSpace *ground = survey.FindGround(place);
		// The ray starts where he leans to, 20 past the right corner or 28 past the left one, and
		// runs the way he faces.
		if (ground && !ground->RayIntersectsObstacles(place + outwards * LEAN, facing * FIELD_OF_FIRE))
			Offer(survey, place, facing, toTheRight ? COVER_LEAN_RIGHT : COVER_LEAN_LEFT);
	}
}

void OfferAround(const Survey &survey, const Box &box)
{
	const std::vector<KRVECTOR3> footprint = box.GetFootprint();
	const float height = box.size.z * UNITS_PER_METRE;
	for (size_t side = 0; side < footprint.size() && height >= LOWEST; ++side)
	{
		// The next side is as long as the box is deep behind this one.
		const OutlineEdge wall = GetEdge(footprint, side), next = GetEdge(footprint, (side + 1) % footprint.size());
		const KRVECTOR3 out = RightOf(wall) * FROM_WALL;
		const OutlineEdge line = {wall.from * UNITS_PER_METRE + out, wall.to * UNITS_PER_METRE + out};
		if (Distance(line.from, line.to) < NARROWEST)
			continue;
		if (height <= HIGHEST_TO_POP_UP)
			OfferPopUps(survey, line, Distance(next.from, next.to) * UNITS_PER_METRE);
		else
			OfferCorners(survey, line);
	}
}
} // namespace

void PlaceCover(const Survey &survey)
{
	// These skip the tests of Offer; a found place nearer than 2 * CLEARANCE to one of them gives
	// way.
	for (const Spot &spot : survey.level.ways.covers)
		gCoverPointManager->AddCoverPoint(
		    {survey.Settle(spot.position, spot.line, "the cover point"), GetFacing(spot.yaw), spot.flags, -1, nullptr});
	for (int scene = 0; scene < std::ssize(survey.level.scenes); ++scene)
		for (const Box &box : ListStandingBoxes(survey.level, scene))
			OfferAround(survey, box);
}

} // namespace levels
