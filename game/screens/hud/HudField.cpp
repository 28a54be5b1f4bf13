#include "game/screens/hud/HudField.h"

#include "engine/render/fonts/XFont.h"
#include "engine/script/Words.h"
#include "engine/ui/FieldManager.h"
#include "game/flow/HalvecsViewPort.h"

#include <utility>

namespace
{
void DropLastCharacter(std::string &text)
{
	while (text.size() > 1 && (text.back() & 0xC0) == 0x80) // not the first byte of a UTF-8 character
		text.pop_back();
	text.pop_back();
}
} // namespace

HudField::HudField(HalvecsViewPort &view, const char *name) : m_View(view)
{
	SetFieldName(name);
	SetFieldParent(&view);
	SetFieldDepth(DEPTH);
}

HudField::~HudField()
{
	gXFontManager->ReleaseXFont(m_pFont);
}

void HudField::SetFont(const char *name, int32_t size)
{
	gXFontManager->ReleaseXFont(std::exchange(m_pFont, gXFontManager->GetXFont(name, size)));
}

void HudField::DrawLabel(std::string text, const KRFLOATRECT &box, uint32_t align, uint32_t colour) const
{
	if (!m_pFont || GetViewport().height <= 0)
		return;
	const float room = (box.right - box.left) * float(GetViewport().width);
	while (!text.empty() && float(m_pFont->GetTextWidth(text.c_str(), int32_t(text.size()), true)) > room)
	{
		DropLastCharacter(text);
		align = XFONT_LEFT;
	}
	const float height = float(m_pFont->GetScaledFontHeight()) / float(GetViewport().height);
	m_pFont->DrawText(text.c_str(), int32_t(text.size()),
	                  {(box.top + box.bottom - height) / 2, box.left, box.bottom, box.right},
	                  align | XFONT_SINGLE_LINE | XFONT_SHADOW, colour);
}

KRFLOATRECT HudField::Box(float left, float top, float width, float height) const
{
	return {ScaledPixelsToFieldHeight(top), ScaledPixelsToFieldWidth(left), ScaledPixelsToFieldHeight(top + height),
	        ScaledPixelsToFieldWidth(left + width)};
}

KRFLOATRECT HudField::KeepShape(KRFLOATRECT box)
{
	const float inset = (box.right - box.left) * (1 - FieldManager::GetWideScreenFactor()) / 2;
	return {box.top, box.left + inset, box.bottom, box.right - inset};
}

int32_t HudField::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<HudField> WORDS[] = {{"help", ANY, NO_EFFECT}};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return Field::HandleCommand(word, arguments, count, result);
}
