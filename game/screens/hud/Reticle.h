#pragma once

#include "engine/ui/ImageArray.h"
#include "game/screens/hud/HudField.h"

class SkinnedCharacterNode;

// The cross at a remote's pointer. It also tells its player when his weapon wants something.
class Reticle : public HudField
{
public:
	Reticle(HalvecsViewPort &view, bool second) : HudField(view, nullptr), m_bSecond(second) {}

	void SetColour(uint32_t colour) { m_nColour = colour; }
	uint32_t GetColour() const { return m_nColour; }
	KRVECTOR2 GetCentre() const { return m_vCentre; } // where it was drawn last, in fractions of this field

	int32_t FieldRedraw() override;

private:
	void PostNotice(const SkinnedCharacterNode &shooter) const;
	void DrawCross() const;

	const bool m_bSecond; // the second remote's, which has only the two level strokes
	ImageArray m_Sheet{"reticle"};
	uint32_t m_nColour = WHITE;
	KRVECTOR2 m_vCentre{0.5f, 0.5f};
};
