#pragma once

#include "game/screens/hud/HudField.h"

struct ZoomData;

// The picture of a scope or of the goggles over the whole view ("zoomsights"), and the level of its zoom.
class ZoomSights : public HudField
{
public:
	explicit ZoomSights(HalvecsViewPort &view);
	~ZoomSights() override;

	void SetZoomType(int32_t type); // of the zoom manager; another one begins at its weakest level
	void ChangeZoomLevel(int32_t step);
	int32_t GetZoomLevel() const { return m_nLevel; }
	float GetFOV() const; // horizontal, in degrees

	void CoverWorld() const; // before it is drawn: half of it or more lies behind the black around the lens
	int32_t FieldRedraw() override;

private:
	template <class Draw>
	void DrawSights(Draw draw) const; // with each part's texture, place and colour
	const ZoomData *GetData() const;  // or null

	int32_t m_nType = -1;
	int32_t m_nLevel = 0;
	const int32_t m_nBarTexture; // one counted use
};
