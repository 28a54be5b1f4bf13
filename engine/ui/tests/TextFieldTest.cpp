#include "engine/ui/TextField.h"

#include "engine/render/KRRenderer.h"
#include "engine/ui/tests/ScreenFixture.h"
#include "platform/console/gx.h"

#include <algorithm>

namespace
{
struct TextTest : ScreenTest
{
	// How far the drawn text keeps from each edge of its field, in pixels
	KRVIEWPORT GetMargins(Field &field)
	{
		gKRRenderer->SetViewport(fields.GetRootField()->GetViewport());
		gKRRenderer->Clear(true, false);
		fields.ProcessFieldRedraw(&field);
		const KRVIEWPORT &place = field.GetViewport();
		KRVIEWPORT margins = {place.width, place.height, place.width, place.height};
		for (int32_t y = 0; y < place.height; ++y)
			for (int32_t x = 0; x < place.width; ++x)
				if (GXPeekPixel(place.x + x, place.y + y).g > 100)
				{
					margins.x = std::min(margins.x, x);
					margins.y = std::min(margins.y, y);
					margins.width = std::min(margins.width, place.width - 1 - x);
					margins.height = std::min(margins.height, place.height - 1 - y);
				}
		return margins;
	}
};
} // namespace

TEST_F(TextTest, TextsAlignAndWrapInTheirField)
{
	auto &text = Add<TextField>("text", {0.2f, 0.2f, 0.4f, 0.4f}); // 128 pixels wide
	const char *words = "several words that need more than one line";
	const struct
	{
		const char *text;
		uint32_t format;
		bool left, right, top; // the edges it touches
	} cases[] = {
	    {"mmm", TEXT_LEFT, true, false, false},
	    {"mmm", TEXT_RIGHT, false, true, false},
	    {"mmm", TEXT_CENTER, false, false, false},
	    {"mmm ", TEXT_LINES | TEXT_RIGHT, false, true, true}, // the blank at the end does not count
	    {words, TEXT_CENTER, true, true, false},              // it runs out at the right
	    {words, TEXT_LINES | TEXT_LEFT, true, false, true},
	};
	for (const auto &expected : cases)
	{
		SCOPED_TRACE(expected.text + std::to_string(expected.format));
		text.SetText(expected.text, false);
		text.SetFormat(expected.format);
		const KRVIEWPORT margins = GetMargins(text);
		EXPECT_EQ(margins.x <= 2, expected.left) << margins.x;
		EXPECT_EQ(margins.width <= 2, expected.right) << margins.width;
		EXPECT_EQ(margins.y < 10, expected.top) << margins.y;
		if (expected.format == TEXT_CENTER && !expected.left)
		{
			EXPECT_NEAR(margins.x, margins.width, 2);
		}
	}

	text.SetFormat(TEXT_CENTER);
	const int32_t lines = text.CalcLineBreaks(128, 0, 1, 1);
	EXPECT_GT(lines, 2);
	const KRVIEWPORT margins = GetMargins(text);
	EXPECT_NEAR(margins.x, margins.width, 3);
	EXPECT_NEAR(margins.y, margins.height, 6); // the block stands in the middle
	const int32_t height = text.GetViewport().height - margins.y - margins.height;
	EXPECT_GT(height, (lines - 1) * text.GetLineHeight(0, 1, 1));
	EXPECT_LT(height, lines * text.GetLineHeight(0, 1, 1));
}
