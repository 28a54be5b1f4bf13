#include "engine/ui/UIStateManager.h"

#include "engine/foundation/Complaint.h"
#include "engine/ui/tests/ScreenFixture.h"
#include "tests/Damage.h"

namespace
{
const std::string PAGES = R"(<ui start="main" parent="screen">
	<state name="main" class="MenuField" layout="mainlayout"/>
	<state name="sound" class="MenuField">
		<on event="next" goto="main"/>
	</state>
	<state name="video" class="Field"/>
	<on event="sound" goto="sound"/>
	<on event="next" goto="video"/>
	<on event="back" goto="main"/>
</ui>
)";

std::string Replace(std::string text, const std::string &what, const std::string &with)
{
	return text.replace(text.find(what), what.size(), with);
}

struct StateTest : ScreenTest
{
	StateTest() { commander.RegisterCommandHandler(GetUIStateManager()); }
	~StateTest() override { GetUIStateManager()->CleanUp(); }

	std::string GetPage() const
	{
		const auto *state = GetUIStateManager()->GetCurrentState();
		return state ? state->name : "";
	}
};
} // namespace

TEST_F(StateTest, SignalsLeadFromPageToPageAndOut)
{
	PutAsset("xml", "pages", PAGES);
	PutAsset("txt", "mainlayout",
	         "fm.page(main)\nfm.new(ButtonField, play, 0, 0, 10, 10)\n"
	         "fm.new(ButtonField, more, 0, 20, 10, 10)\nfm.post(\"uimngr.signal(sound)\")\n");
	ASSERT_TRUE(GetUIStateManager()->RunUIState("pages", 18));
	EXPECT_TRUE(GetUIStateManager()->GetCurrentState()->field.Get()->GetChildByName("play"));

	const struct
	{
		const char *event, *page;
	} steps[] = {{"sound", "sound"}, {"next", "main"},   {"next", "video"},   {"back", "main"},
	             {"sound", "sound"}, {"sound", "sound"}, {"nothing", "sound"}};
	for (const auto &step : steps)
	{
		commander.ParseCommandLine((std::string("uimngr.signal(") + step.event + ")").c_str());
		EXPECT_EQ(GetPage(), step.page) << step.event;
		EXPECT_TRUE(commander.FindCommandHandler(step.page));
	}

	Frame();
	Press(BUTTON_B); // the gamepad's way back
	EXPECT_EQ(GetPage(), "main");
	EXPECT_EQ(application.requested, -1);

	Press(BUTTON_DOWN);
	Press(BUTTON_A);
	EXPECT_EQ(GetPage(), "sound");
	Press(BUTTON_B);
	EXPECT_EQ(fields.GetSelectedField()->GetFieldName(), std::string("more")) << "where the player left off";
	Press(BUTTON_B);
	EXPECT_EQ(GetPage(), "");
	EXPECT_EQ(application.requested, 18);
	Frame();
	EXPECT_EQ(screen.GetFieldFirstChild(), nullptr);
}

TEST_F(StateTest, ABrokenStateFileNamesItsLineAndOpensNothing)
{
	std::string deep = "<ui start=\"main\">\n<!-- </a></a> --><a b='/>'>";
	for (int i = 0; i < 100000; ++i)
		deep += "<a>";
	const struct
	{
		std::string text, place;
	} files[] = {
	    {Replace(PAGES, "start=\"main\"", "start=\"man\""), "line 1"},
	    {Replace(PAGES, "parent=\"screen\"", "parent=\"nobody\""), "line 1"},
	    {Replace(PAGES, "class=\"MenuField\" layout", "class=\"MenField\" layout"), "line 2"},
	    {Replace(PAGES, "name=\"sound\"", "name=\"main\""), "line 3"},
	    {Replace(PAGES, "goto=\"main\"", "goto=\"man\""), "line 4"},
	    {Replace(PAGES, "\"/>\n\t<on event=\"sound\"", "\">\n\t<on event=\"sound\""), "line"}, // never closed
	    {Replace(PAGES, "event=\"next\" goto=\"video\"", "evnt=\"next\" goto=\"video\""), "line 8"},
	    {Replace(PAGES, "<on event=\"next\" goto=\"video\"/>", "<off/>"), "line 8"},
	    {"<ui start=\"main\">\n\t<on event=\"back\" goto=\"main\"/>", "line 2"}, // cut off
	    {deep, "line 2"},
	};
	for (const auto &file : files)
	{
		PutAsset("xml", "pages", file.text);
		ForgetComplaints();
		testing::internal::CaptureStderr();
		EXPECT_FALSE(GetUIStateManager()->RunUIState("pages", 18));
		const std::string log = testing::internal::GetCapturedStderr();
		EXPECT_NE(log.find("pages.xml: " + file.place), std::string::npos) << log;
		EXPECT_FALSE(GetUIStateManager()->IsUIStateOpen());
	}
}
