#include "game/screens/story/Briefing.h"

#include "engine/files/Asset.h"
#include "engine/files/TextReader.h"
#include "engine/foundation/KRScan.h"
#include "engine/settings/KRLanguageStrings.h"
#include "engine/ui/FieldManager.h"
#include "game/screens/Widgets.h"

#include <algorithm>

Briefing::Briefing(const std::string &level, bool debrief) : title(Translate(StrFormat("brf_%s_title", level.c_str())))
{
	static constexpr int32_t MOST_BULLETS = 6;
	static constexpr size_t MOST_GRAPHICS = 2;
	Asset asset("brf", debrief ? level + "_debrief" : level);
	if (!asset && !debrief)
		asset = Asset("brf", "default");

	int32_t count = 0;
	for (TextReader text(asset); text.NextLine();)
	{
		const std::string_view key = text.Word();
		if (key.starts_with("bullets"))
			count = std::min(text.Integer(), MOST_BULLETS);
		else if (!key.starts_with("graphic"))
			text.Reject(key);
		else if (graphics.size() < MOST_GRAPHICS)
			graphics.emplace_back(text.Word());
	}
	for (int32_t bullet = 0; bullet < count; ++bullet)
		bullets.push_back(Translate(StrFormat("brf_%s_%d", level.c_str(), bullet)));
}

void Briefing::AddBullets(Field &parent, Place place) const
{
	static constexpr int32_t SIZE = 16;
	static constexpr float SPACING = 1.2f, GAP = 16;
	for (const std::string &bullet : bullets)
	{
		TextField *text = AddText(parent, bullet, place, SIZE, PARAGRAPH);
		const int32_t lines = text->CalcLineBreaks(static_cast<float>(text->GetViewport().width), 0, 1, SPACING);
		const float pixels = SPACING * static_cast<float>(lines * text->GetLineHeight(0, 1, 1));
		place.height = pixels * WHOLE_SCREEN.height / FieldManager::GetDisplayHeight();
		MoveTo(*text, place);
		place.top += place.height + GAP;
	}
}
