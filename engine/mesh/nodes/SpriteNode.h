#pragma once

#include "engine/mesh/MeshNode.h"

// A mesh that always faces the camera ("sprite"), whatever its own rotation and scale.
class SpriteNode : public MeshNode
{
public:
	SpriteNode() { m_nClassMask |= NODECLASS_SPRITE; }

	void RenderGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time) override;
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsNode(const Sweep &sweep) override; // only picking
};
