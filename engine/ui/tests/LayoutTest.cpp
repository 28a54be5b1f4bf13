#include "engine/ui/ScrollBar.h"
#include "engine/ui/tests/ScreenFixture.h"

TEST_F(ScreenTest, ABrokenLayoutNamesItsLineAndGoesOn)
{
	const char *lines[] = {
	    "fm.new(Buton, play, 0, 0, 10, 10)",
	    "fm.new(ButtonField, play)",
	    "fm.page(nowhere)",
	    "fm.look(nofont, 12)",
	    "fm.load(nopicture)",
	    "fm.colour(1, 2)",
	    "fm.nonsense(1)",
	};
	for (const char *line : lines)
	{
		const std::string log =
		    RunLayout(std::string("# a page\nfm.page(screen)\nfm.new(") + (strstr(line, "load") ? "Image" : "Text") +
		              "Field, title, 0, 0, 10, 10)\n" + line +
		              "\nfm.page(screen)\nfm.new(ScrollBar, bar, 512, 384, 256, 24)\nfm.range(2, 5, 4)\n");
		EXPECT_NE(log.find(", line 4"), std::string::npos) << line << ": " << log;
		auto *bar = dynamic_cast<ScrollBar *>(screen.GetChildByName("bar"));
		ASSERT_TRUE(bar) << line;
		EXPECT_EQ(bar->GetScrollValue(), 4);
		EXPECT_EQ(bar->GetFieldBounds().left, 0.5f);
		while (screen.GetFieldFirstChild())
			delete screen.GetFieldFirstChild();
	}
}

// A script that forgets to name its page must not put its widgets on the last one's.
TEST_F(ScreenTest, EachLayoutNamesItsPage)
{
	RunLayout("fm.page(screen)");
	EXPECT_NE(RunLayout("fm.new(ButtonField, play, 0, 0, 10, 10)"), "");
	EXPECT_EQ(screen.GetFieldFirstChild(), nullptr);
}
