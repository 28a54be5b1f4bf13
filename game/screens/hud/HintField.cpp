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
	gKRRenderer->SetViewport(view->GetViewport()); // the plate reaches beyond the words
	m_Buttons.DrawFrame(HUD_PLATE,
	                    {at.top - view->PixelsToFieldHeight(MARGIN), at.left - view->PixelsToFieldWidth(MARGIN),
	                     at.top + view->PixelsToFieldHeight(height + MARGIN),
	                     at.left + view->PixelsToFieldWidth(width + MARGIN)},
	                    view->GetViewport());
	return TextField::FieldRedraw();
}
