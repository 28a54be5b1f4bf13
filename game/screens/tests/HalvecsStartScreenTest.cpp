#include "engine/ui/FieldManager.h"
#include "platform/console/tests/TestInput.h"
#include "tests/GameFixture.h"

#include <vector>

TEST_F(GameTest, TheStartScreenWaitsOrIsSkipped)
{
	enum Input
	{
		NONE,
		KEY,
		ACCEPT,
		CLICK
	};
	struct Step
	{
		int64_t wait; // milliseconds, before the input
		Input input;
		uint32_t page; // afterwards
	};
	using Start = HalvecsStartScreen;
	const struct
	{
		const char *name;
		std::vector<Step> steps;
	} cases[] = {
	    {"left alone",
	     {{5300, NONE, Start::STRAP_A},
	      {500, NONE, Start::STRAP_B},
	      {5000, NONE, Start::STRAP_A},
	      {9500, NONE, Start::STRAP_B},
	      {1300, NONE, Start::LEGAL},
	      {5000, NONE, Start::FIRST_LOGO},
	      {5000, NONE, Start::SECOND_LOGO}}},
	    {"keys skip pages",
	     {{100, KEY, Start::LEGAL},
	      {0, KEY, Start::FIRST_LOGO},
	      {0, KEY, Start::SECOND_LOGO},
	      {300, NONE, Start::SECOND_LOGO}}},
	    {"an early click is nothing, a later one fades out",
	     {{300, CLICK, Start::STRAP_A},
	      {800, CLICK, Start::STRAP_A},
	      {600, CLICK, Start::STRAP_A},
	      {700, NONE, Start::LEGAL},
	      {0, CLICK, Start::FIRST_LOGO}}},
	    {"accepting turns the page", {{1000, ACCEPT, Start::STRAP_B}, {200, ACCEPT, Start::STRAP_A}}},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.name);
		Game game(Start::BEFORE_ALL);
		for (const Step &step : c.steps)
		{
			game.Wait(step.wait);
			Field *screen = game.app.GetCurrentScreen();
			if (step.input == KEY)
			{
				PushText("x");
				game.Wait(20); // a key is heard in the frame after
			}
			else if (step.input == ACCEPT)
				screen->FieldMenu(MENU_ACCEPT, 1);
			else if (step.input == CLICK)
				gFieldManager->ProcessFieldMouse(0, SELECT_HELD, 0, 0.5f, 0.5f, 0);
			EXPECT_EQ(Start::m_dwState, step.page) << "step " << &step - c.steps.data();
		}
	}
}
