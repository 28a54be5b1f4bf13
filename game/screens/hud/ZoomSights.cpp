#include "game/screens/hud/ZoomSights.h"

#include "engine/render/RenderUtility.h"
#include "engine/render/textures/TextureManager.h"
#include "engine/ui/FieldManager.h"
#include "game/weapons/ZoomManager.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr float FOV_WITHOUT_SCOPE = 60;
constexpr uint32_t BLACK = 0x000000FF;
} // namespace

ZoomSights::ZoomSights(HalvecsViewPort &view)
    : HudField(view, "zoomsights"), m_nBarTexture(gTextureManager->AcquireTexture("scrollback"))
{
	SetFieldDepth(0);
}

ZoomSights::~ZoomSights()
{
	if (m_nBarTexture >= 0)
		gTextureManager->ReleaseTexture(m_nBarTexture);
}

const ZoomData *ZoomSights::GetData() const
{
	return gZoomManager->GetZoomData(m_nType);
}

void ZoomSights::SetZoomType(int32_t type)
{
	if (std::exchange(m_nType, type) != type)
		m_nLevel = 0;
}

void ZoomSights::ChangeZoomLevel(int32_t step)
{
	if (const ZoomData *scope = GetData(); scope && !scope->levels.empty())
		m_nLevel = int32_t(std::clamp<int64_t>(int64_t(m_nLevel) + step, 0, std::ssize(scope->levels) - 1));
}

float ZoomSights::GetFOV() const
{
	const ZoomData *scope = GetData();
	return scope && m_nLevel < std::ssize(scope->levels) ? scope->levels[m_nLevel] : FOV_WITHOUT_SCOPE;
}

// The pictures are made for a screen of 4:3. A wider one is black beside them.
template <class Draw>
void ZoomSights::DrawSights(Draw draw) const
{
	const ZoomData *scope = GetData();
	if (!scope || scope->nTexture < 0)
		return;
	UseViewport();
	const KRFLOATRECT picture = KeepShape({0, 0, 1, 1});
	draw(scope->nTexture, picture, ZoomData::COLOR);
	if (picture.left > 0)
		for (const KRFLOATRECT &bar : {KRFLOATRECT{0, 0, 1, picture.left}, KRFLOATRECT{0, picture.right, 1, 1}})
			draw(m_nBarTexture, bar, BLACK);
}

void ZoomSights::CoverWorld() const
{
	if (IsFieldVisible())
		DrawSights([](int32_t texture, const KRFLOATRECT &place, uint32_t colour)
		           { gRenderUtility->CoverScreenSpace(texture, place, colour); });
}

int32_t ZoomSights::FieldRedraw()
{
	DrawSights([](int32_t texture, const KRFLOATRECT &place, uint32_t colour)
	           { gRenderUtility->DrawScreenSpacePolygon(texture, nullptr, &place, colour); });
	return Field::FieldRedraw();
}
