#include "game/flow/GameNodeClasses.h"

#include "engine/scene/NodeFactory.h"
#include "game/ai/places/DoorwayNode.h"
#include "game/flow/campaign/CheckpointNode.h"
#include "game/vehicles/roads/RoadMarkers.h"

void RegisterGameNodeClasses()
{
	RegisterNodeClass<CheckpointNode>("checkpoint");
	RegisterNodeClass<DoorwayNode>("doorway");

	RegisterNodeClass<CoverNode>("cover");
	RegisterNodeClass<InfoNode>("info");
	RegisterNodeClass<IntersectionNode>("intersection");
	RegisterNodeClass<ObstacleLinkNode>("obstaclelink");
	RegisterNodeClass<PathNode>("path");
	RegisterNodeClass<RoadNode>("roadpoint");
	RegisterNodeClass<TakeDownNode>("takedown");
}
