#include "engine/ui/ConsoleField.h"

#include "engine/ui/tests/ScreenFixture.h"

TEST_F(ScreenTest, TheConsoleRunsWhatIsTypedAndBringsItBack)
{
	auto &console = *new ConsoleField(fields.GetRootField(), {0, 0, 0.76f, 1});
	console.SetFieldVisible(false);
	Frame();
	EXPECT_EQ(Type("screen.lost()\r"), "");

	console.SetFieldVisible(true);
	EXPECT_EQ(Type("scr\t"), "");
	EXPECT_EQ(console.GetEntry(), "screen.");
	EXPECT_EQ(Type("play(1)\r"), "play 1;");
	EXPECT_EQ(console.GetEntry(), "");

	Press(BUTTON_UP);
	EXPECT_EQ(console.GetEntry(), "screen.play(1)");
	Press(BUTTON_LEFT);
	EXPECT_EQ(Type("\x7F, 2)\r"), "play 1 2;") << "behind the caret was a bracket";
	for (int i = 0; i < 3; ++i) // there are only two
		Press(BUTTON_UP);
	EXPECT_EQ(console.GetEntry(), "screen.play(1)");
	Press(BUTTON_DOWN);
	Press(BUTTON_DOWN);
	EXPECT_EQ(console.GetEntry(), "");
	commander.ParseCommandLine("com.clear()");
	Type("screen.play(1)\r");

	const float lineAbove = 0.76f - 1.5f * 11.2f / 480;
	PressAt(0.5f, lineAbove);
	EXPECT_EQ(console.GetEntry(), "screen.play(1)");
	console.SetEntry("");
	PressAt(0.5f, lineAbove - 11.2f / 480); // there is only one
	EXPECT_EQ(console.GetEntry(), "");
	commander.ParseCommandLine("com.clear()");
	PressAt(0.5f, lineAbove);
	EXPECT_EQ(console.GetEntry(), "");

	Press(BUTTON_B);
	EXPECT_FALSE(console.IsFieldVisible());
	EXPECT_EQ(fields.GetKeyCapture(), nullptr);
	delete &console;
}
