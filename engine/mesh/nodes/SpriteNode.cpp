/*
 * Draws a mesh through the camera's billboard matrix and lets only picking sweeps hit it, as a
 * sphere.
 */
#include "engine/mesh/nodes/SpriteNode.h"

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

std::optional<TRIANGLE_COLLISION_DATA> SpriteNode::SphereIntersectsNode(const Sweep &sweep)
{
	// A radius of 3 becomes 10 here, so that tiny sprites can still be picked.
	SetBSRadius(std::max(GetBSRadius(), LEAST_PICKING_RADIUS));
	if (!(sweep.mask & SWEEP_PICKABLE))
		return {};
	return SweepOwnSphere(sweep, GetBSRadius());
}
