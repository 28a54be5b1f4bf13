#include "game/screens/story/LevelBriefing.h"

#include "engine/foundation/KRScan.h"
#include "engine/settings/KRLanguageStrings.h"
#include "game/screens/Widgets.h"
#include "game/screens/story/Briefing.h"
#include "platform/wii/WiimoteDevice.h"

#include <algorithm>

namespace
{
constexpr uint32_t CLEAR_WHITE = 0xFFFFFF00;
constexpr Place PICTURE = {550, 102, 374, 286}; // the upper one

Place GetPicturePlace()
{
	return PICTURE.KeepShape(PICTURE.left + PICTURE.width);
}

// On a wide screen the words get the room that the pictures do not need.
Place Widen(Place words)
{
	words.width += GetPicturePlace().left - PICTURE.left;
	return words;
}
} // namespace

LevelBriefing::LevelBriefing(Field *parent, const char *name) : StoryScreen(parent, name) {}

LevelBriefing::~LevelBriefing()
{
	if (gWiimoteDevice)
		gWiimoteDevice->m_bCentreLock = false;
}

void LevelBriefing::Init(const std::string &level, bool debrief)
{
	static constexpr uint32_t BLINK_MILLISECONDS = 20;
	LoadImage(GetBackdropPicture());
	AddPicture(*this, "textbackground", "white", Widen({32, 102, 504, 584}))->SetColor(0x000000C0);
	LoadBriefingData(level, debrief);
	m_pSkipHint = AddText(*this, Translate("skip_movie_wii"), {0, 698, 1024, 50}, 20, TEXT_CENTER, CLEAR_WHITE);
	gWiimoteDevice->m_bCentreLock = true;
	SetFieldIdle(BLINK_MILLISECONDS, true);
}

void LevelBriefing::LoadBriefingData(const std::string &level, bool debrief)
{
	const Briefing briefing(level, debrief);
	AddText(*this, briefing.title, {48, 32, 900, 48}, 20, TEXT_LEFT);
	briefing.AddBullets(*this, Widen({48, 116, 472, 0}));
	Place place = GetPicturePlace();
	for (size_t i = 0; i < briefing.graphics.size(); ++i, place.top = 400)
		AddPicture(*this, StrFormat("graphicframe%zu", i + 1), briefing.graphics[i], place);
}

int32_t LevelBriefing::FieldIdle()
{
	static constexpr float STEP = 3.5f, OPAQUE = 255;
	m_fBlinkAlpha = std::clamp(m_fBlinkAlpha + (m_bBlinkRising ? STEP : -STEP), 0.0f, OPAQUE);
	if (m_fBlinkAlpha == 0 || m_fBlinkAlpha == OPAQUE)
		m_bBlinkRising = m_fBlinkAlpha == 0;
	m_pSkipHint->SetTextColor(CLEAR_WHITE | static_cast<uint32_t>(m_fBlinkAlpha));
	return 0;
}

// From here the only way leads forward.
int32_t LevelBriefing::FieldMenu(int32_t action, int32_t value)
{
	return action == MENU_BACK ? 1 : StoryScreen::FieldMenu(action, value);
}
