#include "engine/mesh/nodes/DoorNode.h"

#include "engine/collision/Collision.h"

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

bool DoorNode::SphereIntersectsNode(KRVECTOR3 start, KRVECTOR3 move, float radius, uint32_t mask)
{
	if (!MeshNode::SphereIntersectsNode(start, move, radius, mask))
		return false;
	gCollisionData.node = m_pOwner ? m_pOwner.Get() : this;
	return true;
}
