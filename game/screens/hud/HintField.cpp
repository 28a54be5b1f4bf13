#include "game/screens/hud/HintField.h"

#include "engine/render/KRRenderer.h"
#include "engine/render/fonts/XFont.h"
#include "game/screens/hud/HudField.h"

#include <algorithm>

namespace
{
constexpr float LINE_SPACING = 1.333f;
constexpr float MARGIN = 6; // pixels
} // namespace

void HintField::SetText(const char *text, bool isKey)
{
	TextField::SetText(text, isKey);
	m_nLines = CalcLineBreaks(float(GetViewport().width), float(GetViewport().height), 1, LINE_SPACING);
}

int32_t HintField::FieldRedraw()
{
	const Field *view = GetFieldParent();
	if (!GetFont() || GetText().empty())
		return 1;
	const int32_t widest = GetFont()->GetTextWidth(GetText().c_str(), int32_t(GetText().size()), false);
	const float width = float(std::min(widest, GetViewport().width));
	const float height = float(GetFont()->GetScaledFontHeight()) * (1 + GetLineSpacing() * float(m_nLines - 1));
	const KRFLOATRECT &at = GetFieldBounds();
	const float across = view->PixelsToFieldWidth(width), down = view->PixelsToFieldHeight(height);
	// A hint begins in its field's corner, a message stands in the middle.
	const float left = IsParagraph() ? at.left : (at.left + at.right - across) / 2;
	const float top = IsParagraph() ? at.top : std::max(at.top, (at.top + at.bottom - down) / 2);
	const float beside = view->PixelsToFieldWidth(MARGIN), above = view->PixelsToFieldHeight(MARGIN);
	gKRRenderer->SetViewport(view->GetViewport()); // the plate reaches beyond the words
	m_Buttons.DrawFrame(HUD_PLATE, {top - above, left - beside, top + down + above, left + across + beside},
	                    view->GetViewport());
	return TextField::FieldRedraw();
}
