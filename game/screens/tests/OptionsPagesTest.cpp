#include "game/screens/options/OptionsPages.h"

#include "engine/ui/UIStateManager.h"
#include "game/flow/campaign/Dossier.h"
#include "tests/GameFixture.h"

TEST_F(GameTest, TheDisplayPageShowsWhatItTurnsOnAndOff)
{
	Game game;
	const auto open = [&]
	{
		game.Run("app.options()");
		game.Wait(100);
		game.Run("uimngr.signal(select_hud)");
		return dynamic_cast<OptionsHud *>(GetUIStateManager()->GetCurrentState()->field.Get());
	};
	OptionsHud *page = open();
	ASSERT_TRUE(page);

	const struct
	{
		const char *line;
		uint32_t items;
	} steps[] = {
	    {"optionshud.seta(5)", 5},
	    {"optionshud.opas(1)", 5},
	    {"optionshud.oprd(cyon)", 13},
	    {"optionshud.opwp(no)", 13},
	    {"optionshud.opwp(cyof)", 12},
	    {"optionshud.default()", HUD_EVERYTHING},
	    {"optionshud.opna(cyof)", HUD_EVERYTHING - HUD_NAMES},
	};
	for (const auto &step : steps)
	{
		SCOPED_TRACE(step.line);
		game.Run(step.line);
		game.Wait(0); // its widgets answer
		EXPECT_EQ(page->GetItems(), step.items);
		uint32_t bit = 1;
		for (const char *preview :
		     {"op_gun", "op_team", "op_player", "op_radar", "op_rifleman", "op_names", "op_hints"})
		{
			EXPECT_EQ(page->GetChildByName(preview)->IsFieldVisible(), (page->GetItems() & bit) != 0) << preview;
			bit *= 2;
		}
	}

	game.Click("radar");
	EXPECT_EQ(page->GetItems(), HUD_EVERYTHING - HUD_NAMES - HUD_RADAR);
	game.Click("back");
	EXPECT_EQ(gDossier->GetHUDItems(), HUD_EVERYTHING);
	open();
	game.Click("weapon");
	game.Click("apply");
	EXPECT_EQ(gDossier->GetHUDItems(), HUD_EVERYTHING - HUD_WEAPON);
}
