#pragma once

#include "engine/mesh/nodes/SpriteNode.h"

// A sign in the level that shows through walls ("ordericon") until the map is over. Nothing hits or picks it.
class OrderIconNode : public SpriteNode
{
public:
	OrderIconNode();

	void RenderGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time) override;
};
