#include "game/screens/menus/MainMenu.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/script/Commander.h"
#include "engine/script/Words.h"
#include "game/flow/HalvecsApp.h"
#include "game/flow/campaign/Dossier.h"
#include "game/flow/campaign/GameData.h"
#include "game/screens/LoadListField.h"
#include "game/screens/Widgets.h"
#include "platform/wii/InputManager.h"

namespace
{
constexpr ListUse FOR_PORTFOLIO = {"portfolio", "load", "generic_load", "mm_load_game"};
}

MainMenu::MainMenu(Field *parent, const char *name) : ListScreen(parent, name, "") {}

MainMenu::~MainMenu()
{
	if (gInputManager)
		gInputManager->UnloadBindings("mainmenu");
}

int32_t MainMenu::Init()
{
	gAudioManager->MenuEnableMusic(true);
	gCommander->RunRSRCFile("txt", "newmainmenu-wii");
	gInputManager->LoadBindings("mainmenu");
	if (auto *version = FindWidget<TextField>(*this, "mmversion"))
		version->SetText("1,0,0,0", false);
	return 1;
}

void MainMenu::EnableButtons(bool enable)
{
	EnableWidgets(*this, {"splayer", "mplayer", "mdossier", "tutorial", "scrapbook", "options", "quitbutton"}, enable);
}

void MainMenu::OpenPortfolio()
{
	if (!GetList())
		return;
	const int32_t slot = GetList()->GetChoice();
	if (!gHalvecsApp->CheckSavedGame(slot) || !gGameData->SetScenario(gDossier->GetProfileName(), slot))
		return;
	gDossier->SetGameSlot(slot);
	gGameData->InitNewGame(CAMPAIGN_NAME);
	gDossier->LoadGame();
	CloseList();
	Queue("app.portfolio()"); // in place of the first screen of a new game
}

// There is nowhere to go back to.
int32_t MainMenu::FieldMenu(int32_t action, int32_t value)
{
	return action == MENU_BACK ? 1 : ListScreen::FieldMenu(action, value);
}

int32_t MainMenu::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<MainMenu> WORDS[] = {
	    {"portfolio", ANY, [](auto &menu, Arguments) { menu.OpenGameList(FOR_PORTFOLIO); }},
	    {"load", ANY, [](auto &menu, Arguments) { menu.OpenPortfolio(); }},
	    {"cancel", ANY, [](auto &menu, Arguments) { menu.CloseList(); }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return ListScreen::HandleCommand(word, arguments, count, result);
}
