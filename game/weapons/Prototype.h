#pragma once

#include <memory>

class Node;

// Runs a node script for a node that is only ever copied: it lies in no scene and no script can address it. Null
// unless the script makes a node of that class. A node script that is running keeps its own node.
std::unique_ptr<Node> LoadPrototypeNode(const char *script, const char *name, bool (*fits)(Node *node));

template <class Class>
std::unique_ptr<Class> LoadPrototype(const char *script, const char *name)
{
	const auto fits = [](Node *node) { return Class::From(node) != nullptr; };
	return std::unique_ptr<Class>(Class::From(LoadPrototypeNode(script, name, fits).release()));
}
