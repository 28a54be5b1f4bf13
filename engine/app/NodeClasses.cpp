/*
 * Ties each class name used for engine nodes to the C++ class that stands for it, by one call to
 * the node factory per pair. A new engine class needs its line here, under a name of its own.
 */
#include "engine/app/NodeClasses.h"

#include "engine/effects/EmitterNode.h"
#include "engine/effects/SFXNode.h"
#include "engine/mesh/MeshNode.h"
#include "engine/mesh/SkinnedMeshNode.h"
#include "engine/mesh/nodes/ActionNode.h"
#include "engine/mesh/nodes/DoorNode.h"
#include "engine/mesh/nodes/SpriteNode.h"
#include "engine/mesh/nodes/TreeNode.h"
#include "engine/scene/NodeFactory.h"
#include "engine/scene/level/PortalNode.h"
#include "engine/scene/nodes/LadderNode.h"
#include "engine/scene/nodes/SoundNode.h"
#include "engine/scene/nodes/WaypointNode.h"

void RegisterEngineNodeClasses()
{
	// BoneNode has no header of its own in the list above, nor have TriggerNode and
	// SkinnedPropNode; they come in through the others.
	RegisterNodeClass<BoneNode>("bone");
	RegisterNodeClass<PortalNode>("portal");
	RegisterNodeClass<LadderNode>("ladder");
	RegisterNodeClass<SoundNode>("sound");
	RegisterNodeClass<TriggerNode>("trigger");
	RegisterNodeClass<WaypointNode>("waypoint");

	RegisterNodeClass<MeshNode>("mesh");
	RegisterNodeClass<SkinnedMeshNode>("skinnedmesh");
	RegisterNodeClass<SkinnedPropNode>("skinnedprop");
	RegisterNodeClass<ActionNode>("action");
	RegisterNodeClass<DoorNode>("door");
	RegisterNodeClass<SpriteNode>("sprite");
	RegisterNodeClass<TreeNode>("tree");

	RegisterNodeClass<EmitterNode>("emitter");
	RegisterNodeClass<SFXNode>("sfx");
}
