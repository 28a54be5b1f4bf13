#include "game/screens/hud/OrderIconNode.h"

#include "engine/render/materials/BaseMaterial.h"
#include "game/flow/campaign/GameData.h"

OrderIconNode::OrderIconNode()
{
	m_nClassMask |= NODECLASS_ORDER_ICON;
	SetSphereIntersectFlags(0);
}

void OrderIconNode::RenderGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time)
{
	if (gGameData->IsMapOver())
		return;
	SpriteNode::RenderGeometry(camera, pass | KRRENDER_NODEPTHTEST, time);
	SpriteNode::RenderGeometry(camera, pass, time);
}
