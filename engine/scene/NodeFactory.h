#pragma once

class Node;

// Levels and scripts create nodes by the name of their class. Every class family adds its own names while the program
// starts, so that nobody has to know all of them.
using CreateNodeFunction = Node *(*)();

void RegisterNodeClass(const char *name, CreateNodeFunction create);
template <class Class>
void RegisterNodeClass(const char *name)
{
	RegisterNodeClass(name, []() -> Node * { return new Class; });
}

Node *CreateRegisteredNode(const char *name); // the caller's; null for a name that nobody has added
