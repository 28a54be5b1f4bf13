#include "game/flow/GameNodeClasses.h"

#include "engine/scene/NodeFactory.h"
#include "game/ai/places/DoorwayNode.h"
#include "game/ai/squads/Spawner.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/flow/campaign/CheckpointNode.h"
#include "game/screens/hud/OrderIconNode.h"
#include "game/vehicles/GroundVehicleNode.h"
#include "game/vehicles/roads/RoadMarkers.h"
#include "game/vehicles/strikes/HeloNode.h"
#include "game/vehicles/strikes/TargetNode.h"
#include "game/weapons/WeaponKinds.h"

void RegisterGameNodeClasses()
{
	RegisterNodeClass<SkinnedCharacterNode>("character");
	RegisterNodeClass<CheckpointNode>("checkpoint");
	RegisterNodeClass<DoorwayNode>("doorway");
	RegisterNodeClass<Spawner>("spawner");
	RegisterNodeClass<OrderIconNode>("ordericon");
	RegisterWeaponNodeClasses();
	RegisterGroundVehicleClasses();

	RegisterNodeClass<TargetNode>("target");
	RegisterNodeClass<AircraftNode>("a10");
	RegisterNodeClass<AircraftNode>("harrier");
	RegisterNodeClass("cobra",
	                  []() -> Node * {
		                  return new HeloNode({2, 3, false});
	                  });
	RegisterNodeClass("ch_46",
	                  []() -> Node * {
		                  return new HeloNode({2, 1, true});
	                  });

	RegisterNodeClass<CoverNode>("cover");
	RegisterNodeClass<InfoNode>("info");
	RegisterNodeClass<IntersectionNode>("intersection");
	RegisterNodeClass<ObstacleLinkNode>("obstaclelink");
	RegisterNodeClass<PathNode>("path");
	RegisterNodeClass<RoadNode>("roadpoint");
	RegisterNodeClass<TakeDownNode>("takedown");
}
