#include "engine/ui/ScrollBar.h"
#include "engine/ui/tests/ScreenFixture.h"

#include <cstring>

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

TEST_F(ScreenTest, ALayoutThatLoopsFillsItsPageAndNoMore)
{
	const std::string log = RunLayout("fm.page(screen)\nuint32 n = 0\nwhile(n < 600) {\n"
	                                  "fm.new(ImageField, dot, 0, 0, 1, 1)\nn = n + 1\n}");
	EXPECT_NE(log.find("full"), std::string::npos) << log;
	EXPECT_EQ(screen.GetFieldChildren().size(), 500u);
}

TEST_F(ScreenTest, ABarOverAllNumbersCanBeMoved)
{
	RunLayout("fm.page(screen)\nfm.new(ScrollBar, bar, 0, 0, 1024, 24)\nfm.range(-2147483648, 2147483647, 0)");
	auto &bar = dynamic_cast<ScrollBar &>(*screen.GetChildByName("bar"));
	bar.FieldMenu(MENU_RIGHT, 0);
	EXPECT_GT(bar.GetScrollValue(), 0);
}

TEST_F(ScreenTest, ASelectionInsideTheHelpEndsWithIt)
{
	Field &inside = Add<Field>("inside", {0, 0, 1, 1});
	Field *help = FindHandler<Field>("messagefield");
	inside.SetFieldParent(help);
	help->SetFieldVisible(true);
	fields.SelectField(&inside); // it has no help text, so the help hides
	EXPECT_FALSE(help->IsFieldVisible());
}
