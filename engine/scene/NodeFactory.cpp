/*
 * Keeps a table from class names to creating functions, which registration fills and creation by
 * name reads.
 */
#include "engine/scene/NodeFactory.h"

#include "engine/scene/Node.h"

#include <map>
#include <string>

namespace
{
std::map<std::string, CreateNodeFunction, std::less<>> &NodeClasses()
{
	// Built on the first call, so that a registration during static initialization finds it ready.
	static std::map<std::string, CreateNodeFunction, std::less<>> classes;
	return classes;
}
} // namespace

void RegisterNodeClass(const char *name, CreateNodeFunction create)
{
	NodeClasses()[name] = create;
}

Node *CreateRegisteredNode(const char *name)
{
	const auto found = NodeClasses().find(name);
	Node *node = found == NodeClasses().end() ? nullptr : found->second();
	if (node)
		node->SetClassName(name);
	return node;
}
