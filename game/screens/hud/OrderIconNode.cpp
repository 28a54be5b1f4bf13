#include "game/screens/hud/OrderIconNode.h"

#include "engine/render/materials/BaseMaterial.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "game/flow/campaign/GameData.h"

#include <algorithm>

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

// From nearby it looks no larger than from five metres, or it would fill the picture of whoever comes to it.
void OrderIconNode::RenderGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time)
{
	constexpr float FULL_SIZE_FROM = 200;
	MultiMesh *mesh = GetMultiMesh();
	if (!mesh || gGameData->IsMapOver())
		return;
	const float size = std::min(Distance(camera->GetPos(), GetPos()) / FULL_SIZE_FROM, 1.0f);
	const KRMATRIX place = MatrixFromRows({size, 0, 0}, {0, size, 0}, {0, 0, size}) * camera->GetBillboard(GetPos());
	mesh->Render(place, pass | KRRENDER_NODEPTHTEST, time);
	mesh->Render(place, pass, time);
}
