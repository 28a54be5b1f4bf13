#include "game/screens/story/LevelQuote.h"

#include "engine/files/KRAssetManager.h"
#include "engine/foundation/KRScan.h"
#include "engine/foundation/Random.h"
#include "engine/script/TimeManager.h"
#include "engine/settings/KRLanguageStrings.h"
#include "game/screens/Widgets.h"

#include <algorithm>

namespace
{
constexpr int32_t QUOTES = 14;
constexpr uint32_t TICK_MILLISECONDS = 15;
constexpr int32_t FADE_STEP = 4, OPAQUE = 255;
constexpr KRMilliTime HOLD(3000);
} // namespace

LevelQuote::LevelQuote(Field *parent, const char *name) : StoryScreen(parent, name)
{
	LoadImage("black");
}

int32_t LevelQuote::Init()
{
	const std::string quote = StrFormat("%d_qte", KRRand() % QUOTES);
	if (!gAssetManager->AssetExists("wtx", quote.c_str()))
	{
		Advance();
		return 1;
	}
	const char *words = FindLanguageString(quote.c_str());
	m_pPicture = AddPicture(*this, "quoteimage", quote, WHOLE_SCREEN.KeepShape());
	m_pWords = AddText(*this, words ? words : "", {112, 520, 800, 190}, 22, CENTRED_PARAGRAPH);
	m_pWords->SetSpaceLines(true);
	SetOpacity(0);
	SetFieldIdle(TICK_MILLISECONDS, true);
	return 1;
}

void LevelQuote::SetOpacity(int32_t alpha)
{
	m_nAlpha = std::clamp(alpha, 0, OPAQUE);
	m_pPicture->SetAlpha(m_nAlpha);
	m_pWords->SetTextColor((CREAM_TEXT & ~0xFFu) | static_cast<uint32_t>(m_nAlpha));
}

int32_t LevelQuote::FieldIdle()
{
	const KRMilliTime now = gTimeManager->GetMapTime();
	if (!m_tHoldEnd)
	{
		SetOpacity(m_nAlpha + FADE_STEP);
		if (m_nAlpha == OPAQUE)
			m_tHoldEnd = now + HOLD;
	}
	else if (now >= *m_tHoldEnd)
	{
		SetOpacity(m_nAlpha - FADE_STEP);
		if (m_nAlpha == 0)
			Advance();
	}
	return 0;
}

void LevelQuote::Skip()
{
	m_tHoldEnd = gTimeManager->GetMapTime();
	m_nAlpha = 0;
}
