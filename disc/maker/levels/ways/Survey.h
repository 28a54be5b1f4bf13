#pragma once

#include "disc/maker/levels/Level.h"
#include "game/ai/places/PointTable.h"

class ObstacleSpace;

namespace levels
{

// A level whose scenes stand in the environment and have their obstacle spaces: where the AI's points are put. Places
// are in game units here.
class Survey
{
public:
	explicit Survey(Level &built) : level(built) {}

	KRSceneContainer &GetScene(int scene) const;
	PlacedPoint Locate(KRVECTOR3 place) const;       // with its scene
	ObstacleSpace *FindGround(KRVECTOR3 feet) const; // null where nobody can stand
	// A place of the description. One that is off the ground is blamed on its line.
	PlacedPoint Settle(KRVECTOR3 metres, int line, const std::string &what) const;

	Level &level;
};

} // namespace levels
