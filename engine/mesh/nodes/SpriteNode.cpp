#include "engine/mesh/nodes/SpriteNode.h"

#include "engine/collision/Collision.h"
#include "engine/scene/cameras/BaseCameraNode.h"

#include <algorithm>

namespace
{
constexpr float LEAST_PICKING_RADIUS = 10;
} // namespace

void SpriteNode::RenderGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time)
{
	if (MultiMesh *mesh = GetMultiMesh())
		mesh->Render(camera->GetBillboard(GetPos()), pass, time);
}

bool SpriteNode::SphereIntersectsNode(KRVECTOR3 start, KRVECTOR3 move, float radius, uint32_t mask)
{
	SetBSRadius(std::max(GetBSRadius(), LEAST_PICKING_RADIUS));
	return mask & SWEEP_PICKABLE && SweepHitsSphere(start, move, radius, GetBSRadius());
}
