/*
 * Finds the scene and the obstacle space of a place, and blames the description where nobody could
 * stand. Settle takes metres and converts them; the other methods of Survey take game units. It
 * asks FindGround first and looks for an obstacle to name only when that fails.
 */
#include "disc/maker/levels/ways/Survey.h"

#include "disc/maker/levels/ways/Ground.h"
#include "engine/foundation/KRMath.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/navigation/ObstacleSpace.h"

#include <algorithm>
#include <cstdio>

namespace levels
{
namespace
{
// The line that has put something where a man would stand, or 0
int FindObstacle(const Level &level, KRVECTOR3 feet)
{
	const int scene = FindSceneAbove(level, feet * UNITS_PER_METRE);
	const auto blocks = [&](const Box &box)
	{
		// A box is in the way if it is nearer than the clearance along both axes, higher than a
		// step above the feet and begins below the head. What is low enough to step over does not
		// count.
		const KRVECTOR3 gap = box.GetGap(feet);
		return std::max(gap.x, gap.y) < CLEARANCE / UNITS_PER_METRE && box.GetHigh().z > feet.z + STEP_METRES &&
		       box.low.z < feet.z + HEADROOM_METRES;
	};
	for (const Prop &prop : level.props)
		if (prop.scene == scene && prop.obstacle && blocks(*prop.obstacle))
			return prop.line;
	for (const Solid &solid : level.solids)
		if (solid.scene == scene && std::ranges::any_of(solid.GetObstacles(), blocks))
			return solid.line;
	return 0;
}
} // namespace

KRSceneContainer &Survey::GetScene(int scene) const
{
	// Looked up by name, so the scene must already stand in the environment.
	return *gEnvironment->GetLevel().GetScene(level.GetSceneName(scene).c_str());
}

PlacedPoint Survey::Locate(KRVECTOR3 place) const
{
	const int scene = FindSceneAbove(level, place);
	return {scene < 0 ? nullptr : &GetScene(scene), place};
}

ObstacleSpace *Survey::FindGround(KRVECTOR3 feet) const
{
	// Feet may be as much as a step below the floor of the space, but must be outside its
	// obstacles.
	ObstacleSpace *space = gObstacleManager->GetSpace(Locate(feet).FindSpace());
	return space && feet.z >= space->GetFloorHeight() - HIGHEST_STEP && !space->PointInsideAnyObstacle(feet) ? space
	                                                                                                         : nullptr;
}

PlacedPoint Survey::Settle(KRVECTOR3 metres, int line, const std::string &what) const
{
	if (!FindGround(metres * UNITS_PER_METRE))
	{
		char place[64];
		std::snprintf(place, sizeof(place), " at %.4g %.4g %.4g", metres.x, metres.y, metres.z);
		const int obstacle = FindObstacle(level, metres);
		level.Blame(line, what + place + " lies off all walkable ground" +
		                      (obstacle ? ": what line " + std::to_string(obstacle) + " places is too near" : ""));
	}
	return Locate(metres * UNITS_PER_METRE);
}

} // namespace levels
