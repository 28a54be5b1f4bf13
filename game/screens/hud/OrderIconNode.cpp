#include "game/screens/hud/OrderIconNode.h"

#include "engine/render/materials/BaseMaterial.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "game/flow/campaign/GameData.h"

OrderIconNode::OrderIconNode()
{
	m_nClassMask |= NODECLASS_ORDER_ICON;
	SetSphereIntersectFlags(0);
}

int32_t OrderIconNode::Refresh(KRAbsoluteTime now)
{
	const int32_t result = SpriteNode::Refresh(now);
	if (gCamera && gCamera->GetScene())
		SetScene(gCamera->GetScene());
	return result;
}

void OrderIconNode::RenderGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time)
{
	if (gGameData->IsMapOver())
		return;
	SpriteNode::RenderGeometry(camera, pass | KRRENDER_NODEPTHTEST, time);
	SpriteNode::RenderGeometry(camera, pass, time);
}
