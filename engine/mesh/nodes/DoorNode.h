#pragma once

#include "engine/mesh/MeshNode.h"

// The leaf of a doorway ("door"). Nothing harms it, and whoever hits it has hit its doorway.
class DoorNode : public MeshNode
{
public:
	DoorNode();

	void SetOwnerNode(Node *doorway) { m_pOwner = doorway; }
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsNode(const Sweep &sweep) override;

private:
	Handle<Node> m_pOwner;
};
