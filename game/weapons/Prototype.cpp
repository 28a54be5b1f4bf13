/*
 * Runs a node script, turns away a node of the wrong class, and cuts a fitting one off from
 * commands and scene.
 */
#include "game/weapons/Prototype.h"

#include "engine/foundation/Complaint.h"
#include "engine/scene/Node.h"
#include "engine/scene/level/Environment.h"

std::unique_ptr<Node> LoadPrototypeNode(const char *script, const char *name, bool (*fits)(Node *node))
{
	const Handle<Node> current = gEnvironment->GetCurrentNode();
	std::unique_ptr<Node> node(gCommander->LoadNode(script, name));
	// Put back before the checks, so that a failed load restores it as well.
	gEnvironment->SetCurrentNode(current.Get());
	if (!node)
		return nullptr;
	if (!fits(node.get()))
	{
		Complain(std::string(script) + ".nod", "makes a node of the wrong class");
		return nullptr;
	}
	gCommander->UnregisterCommandHandler(node.get());
	node->SetScene(nullptr);
	node->SetFlag(NODE_OWNED_BY_OTHER, true);
	return node;
}
