#include "game/screens/tests/Visitor.h"

#include "engine/ui/CrawlerField.h"
#include "engine/ui/FieldManager.h"
#include "platform/console/vi.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

namespace
{
void ExpectTextsToFit(Field &field)
{
	if (!field.IsFieldVisible())
		return;
	if (auto *text = dynamic_cast<TextField *>(&field); text && !dynamic_cast<CrawlerField *>(text))
	{
		const std::string words = text->GetText();
		const KRVIEWPORT &room = field.GetViewport();
		const float spacing = text->GetLineSpacing();
		const int32_t lines = text->CalcLineBreaks(static_cast<float>(room.width), 0, 1, spacing);
		const int32_t height = text->GetLineHeight(0, 1, 1 + spacing * static_cast<float>(lines - 1));
		EXPECT_LE(height, room.height) << words;
		EXPECT_TRUE(text->IsParagraph() || lines <= 1 + std::ranges::count(words, '\n')) << words << " is too wide";
		EXPECT_EQ(words.find('_'), std::string::npos) << words << " is a key without a text";
	}
	for (Field *child : field.GetFieldChildren())
		ExpectTextsToFit(*child);
}

struct EveryScreen : NewPlayer, testing::TestWithParam<const char *>
{
};
} // namespace

// No asset or text is missing, and no text is cut. With HALVECS_SHEET=folder each screen is saved there as a picture.
TEST_P(EveryScreen, FitsItsWordsSlowly)
{
	Game game;
	game.Run(std::string("app.lang(") + GetParam() + ")");
	testing::internal::CaptureStderr();
	VisitEveryScreen(game,
	                 [&](const std::string &name)
	                 {
		                 if (const char *folder = std::getenv("HALVECS_SHEET"))
			                 VISaveNextFrame((std::string(folder) + "/" + GetParam() + "_" + name + ".png").c_str());
		                 game.Wait(0);
		                 ExpectTextsToFit(*gFieldManager->GetRootField());
		                 const std::string log = testing::internal::GetCapturedStderr();
		                 EXPECT_TRUE(log.empty() || name == "block") << log; // what the map lacks is not our matter
		                 testing::internal::CaptureStderr();
	                 });
	EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

INSTANTIATE_TEST_SUITE_P(In, EveryScreen, testing::Values("english", "german", "french", "spanish", "italian"),
                         [](const auto &language) { return std::string(language.param); });

TEST_F(GameTest, EveryScreenComesBackWholeAfterTheHomeMenuSlowly)
{
	// These are passed over, begin anew with other words, or are put away.
	static constexpr std::string_view FLEETING[] = {"prologue", "quote",    "keyboard", "block",
	                                                "resumed",  "question", "loading"};
	Game game;
	VisitEveryScreen(
	    game,
	    [&](const std::string &name)
	    {
		    if (std::ranges::any_of(FLEETING, [&](std::string_view start) { return name.starts_with(start); }))
			    return;
		    const std::string before = ReadScreen();
		    for (const bool open : {true, false})
		    {
			    game.Run("app.home()");
			    game.Wait(100);
			    ASSERT_EQ(game.app.GetAppMode() == eHALVECS_HOME_MENU, open);
		    }
		    EXPECT_EQ(ReadScreen(), before);
	    });
}
