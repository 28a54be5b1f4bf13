#pragma once

#include "engine/mesh/MeshNode.h"

// The leaf of a doorway ("door"). Nothing harms it, and whoever hits it has hit its doorway.
class DoorNode : public MeshNode
{
public:
	DoorNode();

	void SetOwnerNode(Node *doorway) { m_pOwner = doorway; }
	bool SphereIntersectsNode(KRVECTOR3 start, KRVECTOR3 move, float radius, uint32_t mask) override;

private:
	Handle<Node> m_pOwner;
};
