#include "disc/maker/levels/ways/Survey.h"

#include "disc/maker/levels/ways/Ground.h"
#include "engine/foundation/KRMath.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/navigation/ObstacleSpace.h"

#include <cstdio>

namespace levels
{

KRSceneContainer &Survey::GetScene(int scene) const
{
	return *gEnvironment->GetLevel().GetScene(level.GetSceneName(scene).c_str());
}

PlacedPoint Survey::Locate(KRVECTOR3 place) const
{
	const int scene = FindSceneAbove(level, place);
	return {scene < 0 ? nullptr : &GetScene(scene), place};
}

ObstacleSpace *Survey::FindGround(KRVECTOR3 feet) const
{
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
		level.Blame(line, what + place + " lies off all walkable ground");
	}
	return Locate(metres * UNITS_PER_METRE);
}

} // namespace levels
