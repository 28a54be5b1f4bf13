#pragma once

#include "engine/mesh/nodes/SpriteNode.h"

// A sign in the level that shows through walls ("ordericon") until the map is over. Nothing hits or picks it.
class OrderIconNode : public SpriteNode
{
public:
	OrderIconNode();

	// It follows the camera from scene to scene: a room behind a shut door is not drawn, and nor is what is in it.
	bool NeedRefresh() const override { return true; }
	int32_t Refresh(KRAbsoluteTime now) override;
	void RenderGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time) override;
};
