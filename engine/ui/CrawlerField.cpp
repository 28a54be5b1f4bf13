/*
 * Moves one line of text leftwards across the field and starts it again at the right edge once it
 * has left. BuildCrawler joins language strings into that line, and StartCrawl sets the clock and
 * the idle calls going. FieldIdle then advances the position by the time that has passed and drops
 * characters that are out of sight, so that FieldRedraw draws from the first one still showing.
 */
#include "engine/ui/CrawlerField.h"

#include "engine/foundation/KRScan.h"
#include "engine/foundation/Random.h"
#include "engine/render/fonts/XFont.h"
#include "engine/script/Words.h"
#include "engine/settings/KRLanguageStrings.h"
#include "platform/console/os.h"

#include <algorithm>
#include <cstring>
#include <numeric>
#include <utility>
#include <vector>

namespace
{
constexpr size_t MAX_TEXT = 1000;
constexpr int32_t DEFAULT_LINES = 15;
constexpr int32_t DEFAULT_CHOICE = 3;
constexpr float SPEED = 60; // pixels a second
} // namespace

void CrawlerField::SetText(const char *text, bool isKey)
{
	TextField::SetText(text, isKey);
	// The old offset could lie behind the end of a shorter text, so it goes back to 0 with each
	// new one.
	m_nFirst = 0;
	m_fLeft = static_cast<float>(GetViewport().width);
}

void CrawlerField::BuildCrawler(const char *key)
{
	std::string text;
	const auto add = [&](const char *name)
	{
		const char *line = FindLanguageString(name);
		// The 4 is for the dots and the space. At 990 bytes a line of 7 would make 1001 and is
		// left out, but it still counts as found, so the numbering goes on and a shorter line may
		// fit.
		if (line && text.size() + strlen(line) + 4 <= MAX_TEXT)
			text += std::string(line) + "... ";
		return line != nullptr;
	};

	if (key && *key)
	{
		for (int32_t i = 0; add(StrFormat("crawler_%s_%d", key, i)); ++i)
		{
		}
	}
	else
	{
		std::vector<int32_t> left(DEFAULT_LINES);
		std::iota(left.begin(), left.end(), 1);
		for (int32_t i = 0; i < DEFAULT_CHOICE; ++i)
		{
			const auto drawn = left.begin() + KRRand() % static_cast<int32_t>(left.size());
			add(StrFormat("crawler_%d", *drawn));
			// A drawn number leaves the list, so no line comes twice. One that the language lacks
			// is passed over and not drawn again.
			left.erase(drawn);
		}
	}
	SetText(text.c_str(), false);
}

void CrawlerField::StartCrawl()
{
	// Without this the first idle would count all the time since the last move as one step, and
	// the text would jump.
	m_tMoved = OSGetTime();
	m_fLeft = static_cast<float>(GetViewport().width);
	SetFieldIdle(0, true); // a slower idle makes the text jerk
}

int32_t CrawlerField::FieldIdle()
{
	const int64_t now = OSGetTime();
	// 50 milliseconds move it by 60 * 50 / 1000 = 3 pixels, whatever the frame rate.
	m_fLeft -= SPEED * static_cast<float>(now - std::exchange(m_tMoved, now)) / 1000;

	const std::string &text = GetText();
	while (m_nFirst < text.size())
	{
		uint32_t code;
		// At least one byte is taken, or a character of no length would keep the loop here for
		// ever.
		const size_t next = m_nFirst + std::max(XFont::GetNextCharacter(text.c_str() + m_nFirst, &code), 1u);
		const float width = static_cast<float>(MeasureText(m_nFirst, next));
		if (m_fLeft + width > 0)
			return 0;
		// Adding the width keeps the rest in its place. At -12 a character 10 wide is gone and the
		// next one starts at -2.
		m_fLeft += width;
		m_nFirst = next;
	}
	m_nFirst = 0;
	m_fLeft = static_cast<float>(GetViewport().width);
	return 0;
}

int32_t CrawlerField::FieldRedraw()
{
	const KRVIEWPORT &viewport = GetViewport();
	// The sizes are divisors below.
	if (!GetFont() || viewport.width <= 0 || viewport.height <= 0)
		return 1;
	UseViewport(); // which also cuts off what stands outside
	const float height = static_cast<float>(GetFont()->GetScaledFontHeight()) / static_cast<float>(viewport.height);
	const KRFLOATRECT place = {std::max(0.0f, (1 - height) / 2), m_fLeft / static_cast<float>(viewport.width), 1, 1};
	GetFont()->DrawText(GetText().c_str() + m_nFirst, static_cast<int32_t>(GetText().size() - m_nFirst), place,
	                    XFONT_LEFT | XFONT_SINGLE_LINE, GetTextColor());
	return Field::FieldRedraw();
}

int32_t CrawlerField::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<CrawlerField> WORDS[] = {
	    {"settext", Exactly(1, REFUSE),
	     [](auto &crawler, Arguments in) // a layout's crawler needs nobody to start it
	     {
		     // This text is a language key, unlike the joined text from BuildCrawler, which is
		     // already translated.
		     crawler.SetText(in.Text(0).c_str(), true);
		     crawler.StartCrawl();
	     }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return TextField::HandleCommand(word, arguments, count, result);
}
