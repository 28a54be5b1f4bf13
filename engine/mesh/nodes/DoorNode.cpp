/*
 * Makes a door leaf that sweeps can hit but that names its owner as the node hit.
 */
#include "engine/mesh/nodes/DoorNode.h"

namespace
{
constexpr float LEAF_RADIUS = 50;
constexpr uint32_t MORE_THAN_ANY_HIT = 999999999;
} // namespace

DoorNode::DoorNode()
{
	m_nClassMask |= NODECLASS_DOOR;
	SetBSRadius(LEAF_RADIUS);
	SetDamageThreshold(MORE_THAN_ANY_HIT);
	SetSphereIntersectFlags(SWEEP_SHOOTABLE | SWEEP_COLLIDEABLE | SWEEP_SIGHT);
}

std::optional<TRIANGLE_COLLISION_DATA> DoorNode::SphereIntersectsNode(const Sweep &sweep)
{
	auto contact = MeshNode::SphereIntersectsNode(sweep);
	// Without an owner the contact keeps the node that MeshNode gave it.
	if (contact && m_pOwner)
		contact->node = m_pOwner.Get();
	return contact;
}
