#include "engine/ui/ButtonField.h"
#include "engine/ui/CheckBox.h"
#include "engine/ui/CycleField.h"
#include "engine/ui/EditTextField.h"
#include "engine/ui/FieldList.h"
#include "engine/ui/ImageField.h"
#include "engine/ui/MovieField.h"
#include "engine/ui/PopupMessageField.h"
#include "engine/ui/RadioButton.h"
#include "engine/ui/ScrollBar.h"
#include "engine/ui/tests/ScreenFixture.h"

TEST_F(ScreenTest, ScrollBarsFollowThePointerUntilItLetsGo)
{
	auto &bar = Add<ScrollBar>("bar", {0.5f, 0.1f, 0.55f, 0.6f}); // its thumb is 0.036 wide
	Frame();
	EXPECT_EQ(bar.SetScrollValue(50), 1);
	EXPECT_EQ(bar.SetScrollValue(50), 0);
	EXPECT_EQ(bar.SetScrollValue(101), 0);
	EXPECT_EQ(Frame(), ""); // only the player's moves are told

	Point(0.11f, 0.52f);
	fields.ProcessFieldMouse(BUTTON_A, SELECT_HELD, 0, pointerX, pointerY, 0);
	EXPECT_EQ(Frame(), "scroll bar;");
	EXPECT_EQ(bar.GetScrollValue(), 0);
	Point(0.9f, 0.9f); // far beside the bar
	EXPECT_EQ(bar.GetScrollValue(), 100);
	fields.ProcessFieldMouse(BUTTON_A, 0, 0, pointerX, pointerY, 0);
	Point(0.11f, 0.52f);
	EXPECT_EQ(bar.GetScrollValue(), 100);
	EXPECT_FALSE(fields.IsPointerCaptured());

	fields.ProcessFieldMouse(BUTTON_A, SELECT_HELD, 0, pointerX = 0.59f, pointerY, 0);
	EXPECT_TRUE(fields.IsPointerCaptured());
	{
		PopupMessageField box(fields.GetRootField(), nullptr, true);
		fields.ProcessFieldMouse(BUTTON_A, 0, 0, pointerX, pointerY, 0);
	}
	Point(0.11f, 0.52f);
	EXPECT_EQ(bar.GetScrollValue(), 100);
	EXPECT_FALSE(fields.IsPointerCaptured());

	Press(BUTTON_LEFT);
	EXPECT_EQ(bar.GetScrollValue(), 95);
	bar.SetFieldEnabled(false);
	PressAt(0.11f, 0.52f);
	EXPECT_EQ(bar.GetScrollValue(), 95);
}

TEST_F(ScreenTest, ListsSelectAndKeepTheSelectionInSight)
{
	auto &list = Add<FieldList>("list", {0, 0, 0.5f, 0.5f});
	list.CalcListItemsVisible(228.0f / 5);
	list.SetStyle(LIST_FIRST | LIST_SINGLE);
	for (int i = 0; i < 20; ++i)
		list.AddItem(std::to_string(i).c_str(), 0, 1024);
	EXPECT_EQ(list.GetSelected(), 0);
	EXPECT_EQ(Frame(), "litm list 1 0;");

	EXPECT_EQ(PressAt(0.1f, 0.25f), "litm list 1 2;");
	EXPECT_EQ(PressAt(0.1f, 0.25f), ""); // again the same
	EXPECT_EQ(Press(BUTTON_DOWN), "litm list 1 3;");
	list.SetSelectedByName("12");
	EXPECT_EQ(list.GetFirstVisible(), 8);
	list.SetFirstVisible(99);
	list.UpdateTextFields();
	EXPECT_EQ(list.GetFirstVisible(), 15);
	fields.RestPointer(false);
	fields.ProcessFieldMotion(0.1f, 0.25f, 1); // a notch of the wheel
	EXPECT_EQ(list.GetFirstVisible(), 12);
	EXPECT_STREQ(list.GetItemText(20), "");
	list.ClearList();
	EXPECT_EQ(list.GetSelected(), -1);
}

TEST_F(ScreenTest, EntriesTakeWhatMayBeTyped)
{
	auto &entry = Add<EditTextField>("entry", {0, 0, 0.1f, 0.5f}, "", nullptr, 0xFFFFFFFFu, 8);
	EXPECT_EQ(Type("lost"), "");
	EXPECT_EQ(entry.GetText(), "");

	PressAt(0.1f, 0.05f);
	const struct
	{
		const char *typed, *text;
		bool filter;
	} steps[] = {
	    {"a-b", "a-b", false},           {"\b\b", "a", false},
	    {"b-c.d_e f", "abcd_e f", true}, {"g", "abcd_e f", true},                  // full
	    {"\xE9", "abcd_e f", true},      {"\b\b\b\b\xE9t", "abcd\xC3\xA9t", true}, // two bytes for the letter
	    {"\b\b", "abcd", true},
	};
	for (const auto &step : steps)
	{
		entry.SetNameFilter(step.filter);
		Type(step.typed);
		EXPECT_EQ(entry.GetText(), step.text) << step.typed;
	}
	entry.SetSelection(0, 1000);
	Type("z");
	EXPECT_EQ(entry.GetText(), "z");
	EXPECT_TRUE(fields.IsTyping());
	{
		PopupMessageField box(fields.GetRootField(), nullptr, true);
		EXPECT_FALSE(fields.IsTyping()) << "return presses a button of the box";
	}
	Type("\rx"); // return ends it
	EXPECT_EQ(entry.GetText(), "z");
}

TEST_F(ScreenTest, ChoicesTellTheirPage)
{
	auto &cycle = Add<CycleField>("cycle", {0, 0, 0.1f, 0.5f});
	cycle.AddEntry("cyon", "On", "screen.speaker(cyon)");
	cycle.AddEntry("cyof", "Off", "screen.speaker(cyof)");
	EXPECT_EQ(PressAt(0.4f, 0.05f), "speaker cyof;cycle cycle;");
	cycle.SelectByKey("cyof");
	cycle.SelectByKey("none");
	EXPECT_EQ(Frame(), "");
	EXPECT_EQ(Press(BUTTON_RIGHT), "speaker cyon;cycle cycle;"); // a switch turns either way
	cycle.AddEntry("cymo", "Mono", "screen.speaker(cymo)");
	EXPECT_EQ(Press(BUTTON_LEFT), ""); // a longer row has ends
	EXPECT_EQ(Press(BUTTON_RIGHT), "speaker cyof;cycle cycle;");
	EXPECT_EQ(Press(BUTTON_RIGHT), "speaker cymo;cycle cycle;");
	EXPECT_EQ(Press(BUTTON_RIGHT), "");

	auto &yes = Add<RadioButton>("yes", {0.2f, 0, 0.3f, 0.1f});
	auto &no = Add<RadioButton>("no", {0.2f, 0.2f, 0.3f, 0.3f});
	auto &check = Add<CheckBox>("check", {0.2f, 0.4f, 0.3f, 0.5f});
	yes.SetButton();
	check.SetChecked(true);
	PressAt(0.25f, 0.25f);
	EXPECT_TRUE(no.IsChecked() && !yes.IsChecked() && check.IsChecked());

	Add<ImageField>("face_3", {0.5f, 0, 0.6f, 0.1f}).SetHotImage(true);
	EXPECT_EQ(PressAt(0.05f, 0.55f), "hotclick face_3;");
}

// A yes that opens the next message must not have it closed again: the box closes first.
TEST_F(ScreenTest, MessageBoxesAnswerOnce)
{
	Add<ButtonField>("below", {0, 0, 1, 1}).SetMessage("button", "screen.below()");
	const struct
	{
		bool buttons, single;
		uint32_t button;
		const char *heard;
	} cases[] = {
	    {true, false, BUTTON_A, "close;yes;"}, {true, false, BUTTON_B, "close;no;"},
	    {true, true, BUTTON_A, "close;yes;"},  {true, true, BUTTON_B, "cancel;"},
	    {false, false, BUTTON_A, "close;"},    {false, false, BUTTON_B, "cancel;"},
	};
	for (const auto &answer : cases)
	{
		PopupMessageField box(fields.GetRootField(), nullptr, true);
		box.Init("Really?", false, answer.buttons, "screen.yes()", "screen.no()", false, false);
		box.SetSingleButton(answer.single);
		box.SetCloseMessage("screen.close()");
		box.SetCancelMessage("screen.cancel()");
		Frame();
		Point(0.5f, 0.5f);
		EXPECT_EQ(PressAt(0.01f, 0.01f), answer.buttons ? "" : "close;"); // beside the box
		Press(BUTTON_UP);
		EXPECT_EQ(Press(answer.button), answer.heard);
	}
	EXPECT_EQ(PressAt(0.5f, 0.5f), "below;");
}

namespace
{
struct TestPlayer : MoviePlayer
{
	TestPlayer() { ++players; }
	~TestPlayer() override { --players; }
	uint32_t LoadMovie(const char *name, bool) override { return *name != 0; }
	uint32_t Play() override { return 1; }
	void Pause(bool) override {}
	void SetLooping(bool) override {}
	void SetVolume(float, int32_t) override {}
	void Refresh() override { ++frames; }
	void Render() override {}
	void Stop() override {}
	bool HasEnded() const override { return frames > 2; }

	int frames = 0;
	static inline int players = 0;
};
} // namespace

TEST_F(ScreenTest, MovieFieldsShareOnePlayer)
{
	gMakeMoviePlayer = []() -> std::unique_ptr<MoviePlayer> { return std::make_unique<TestPlayer>(); };
	auto &first = Add<MovieField>("first", {0, 0, 1, 1});
	auto &second = Add<MovieField>("second", {0, 0, 1, 1});
	EXPECT_TRUE(first.IsOver());
	EXPECT_TRUE(first.Init("intro", true));
	first.Play();
	Frame();
	EXPECT_FALSE(first.IsOver());
	EXPECT_TRUE(second.Init("logo", true));
	EXPECT_FALSE(first.IsMovieLoaded());
	EXPECT_EQ(TestPlayer::players, 1);
	second.Play();
	for (int frame = 0; frame < 3; ++frame)
		Frame();
	EXPECT_TRUE(second.IsOver());
	EXPECT_FALSE(second.Init("", true));
	EXPECT_EQ(TestPlayer::players, 0);
	gMakeMoviePlayer = nullptr;
}
