#include "game/screens/menus/SPGameMenu.h"

#include "engine/script/Commander.h"
#include "engine/script/Words.h"
#include "engine/ui/ButtonField.h"
#include "game/flow/HalvecsApp.h"
#include "game/flow/campaign/Dossier.h"
#include "game/flow/campaign/GameData.h"
#include "game/screens/LoadListField.h"
#include "game/screens/Widgets.h"
#include "platform/wii/SaveLoadSystem.h"

namespace
{
constexpr ListUse TO_DELETE = {"gamedelete", "delete", "generic_delete", "mm_delete_game"};
constexpr ListUse TO_LOAD = {"gameload", "load", "generic_load", "mm_load_game"};
} // namespace

SPGameMenu::SPGameMenu(Field *parent, const char *name, bool fromProfiles)
    : ListScreen(parent, name, "mm_spgamemenu"), m_bFromProfiles(fromProfiles)
{
}

int32_t SPGameMenu::Init()
{
	gGameData->LoadGameDataMissionFile(CAMPAIGN_NAME);
	gCommander->RunRSRCFile("txt", "spgamemenu-wii");
	if (auto *back = FindWidget<ButtonField>(*this, "spgameback"); back && m_bFromProfiles)
		back->SetText("mm_mainmenu", true);
	CloseList();
	return 1;
}

void SPGameMenu::EnableButtons(bool enable)
{
	const bool canResume =
	    gSaveLoadSystem->HasStartedGameForProfile(gDossier->GetProfileName()) && !gDossier->IsCampaignCompleted();
	EnableWidgets(*this, {"spgamenew", "spgamemission", "spgamedelete", "spgameback"}, enable);
	EnableWidgets(*this, {"spgameload"}, enable && canResume);
}

void SPGameMenu::Resume()
{
	gDossier->SetGameSlot(0);
	gGameData->DeleteSceneSnapshot();
	if (gHalvecsApp->CheckSavedGame(0) && gGameData->SetScenario(gDossier->GetProfileName(), 0))
		gHalvecsApp->ResumeSavedGame();
}

void SPGameMenu::AskToDelete()
{
	if (!GetList())
		return;
	if (gGameData->GetSaveStatus(gDossier->GetProfileName(), GetList()->GetChoice()) == SaveStatus::Empty)
		gHalvecsApp->ShowNotice("err_slot_empty");
	else
		gHalvecsApp->AskBeforeLoss("dossier_delete_game_ask", gDossier->GetProfileName(), "spgamemenu.deletego()",
		                           "generic_delete", "menu_cancel", "spgamemenu.deletecanc()");
}

void SPGameMenu::Delete()
{
	if (!GetList())
		return;
	if (!gGameData->DeleteGame(gDossier->GetProfileName(), GetList()->GetChoice()))
		gHalvecsApp->ShowNotice("err_save_failed");
	CloseList();
}

int32_t SPGameMenu::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<SPGameMenu> WORDS[] = {
	    {Whole("gameresume"), ANY, [](auto &, Arguments) { Resume(); }},
	    {Whole("gameload"), ANY, [](auto &menu, Arguments) { menu.OpenGameList(TO_LOAD); }},
	    {Whole("gamedelete"), ANY, [](auto &menu, Arguments) { menu.OpenGameList(TO_DELETE); }},
	    {Whole("delete"), ANY, [](auto &menu, Arguments) { menu.AskToDelete(); }},
	    {Whole("deletego"), ANY, [](auto &menu, Arguments) { menu.Delete(); }},
	    {Whole("loadmission"), ANY, [](auto &, Arguments) { gHalvecsApp->RequestMode(eHALVECS_SP_LOAD_MISSION); }},
	    {"cancel", ANY, [](auto &menu, Arguments) { menu.CloseList(); }},
	};
	return RunWord(WORDS, *this, word, {arguments, count, result}).value_or(HANDLED);
}
