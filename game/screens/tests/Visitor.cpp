#include "game/screens/tests/Visitor.h"

#include "engine/script/TimeManager.h"
#include "engine/ui/CrawlerField.h"
#include "engine/ui/FieldManager.h"
#include "game/flow/campaign/Dossier.h"
#include "game/flow/campaign/GameData.h"
#include "game/screens/LoadingScreen.h"
#include "platform/console/kpad.h"

namespace
{
void Read(const Field &field, std::string &words)
{
	if (!field.IsFieldVisible())
		return;
	if (const auto *text = dynamic_cast<const TextField *>(&field); text && !dynamic_cast<const CrawlerField *>(text))
		words += text->GetText() + "\n";
	for (const Field *child : field.GetFieldChildren())
		Read(*child, words);
}

// The player and a mate take a target alive each, and he earns medals and a promotion; a mate is lost.
void FightALevel()
{
	for (int32_t second = 10; second < 280; second += 15)
	{
		gTimeManager->SetMapTime(KRMilliTime(1000 * second));
		for (int32_t round = 0; round < second * 7 % 60; ++round)
			gGameData->AddRoundFired(round % 3 ? HUMAN_PLAYER : NO_PLAYER);
		if (second == 100)
			gGameData->PostTimeTagEvent(EVENT_MATE_KILLED, gGameData->GetHalvecFromPlatoon(2)->name.c_str(), 2, 0);
	}
	gGameData->PostTimeTagEvent(EVENT_MAP_COMPLETED, "", NO_PLAYER, 0);
	Campaigner::Kill(LEADER, 15);
	gGameData->CaptureHVT(4, HUMAN_PLAYER, "yurko", 1000);
	gGameData->CaptureHVT(1, 3, "orlis", 1000);
	for (const int32_t kind : {MEDAL_PURPLE_HEART, MEDAL_SALVAGE, MEDAL_SALVAGE, MEDAL_UNIT_MERIT, MEDAL_GOLD_CROSS})
		gGameData->AwardMedal(HUMAN_PLAYER, kind, false);
	gGameData->GetPlayerStats(HUMAN_PLAYER).promoted = true;
	gGameData->GetPlatoon().KillHalvecByID(2);
	gGameData->AdvanceMap();
}
} // namespace

std::string ReadScreen()
{
	std::string words;
	Read(*gFieldManager->GetRootField(), words);
	return words;
}

Field *FindOnScreen(const char *name)
{
	Field *field = FindHandler<Field>(name);
	return field && field->IsShown() ? field : nullptr;
}

void VisitEveryScreen(Game &game, const std::function<void(const std::string &name)> &look)
{
	const auto visit = [&](const std::string &name, const std::string &line, int64_t milliseconds = 50)
	{
		game.Run(line);
		for (int64_t waited = 0; waited < milliseconds; waited += 50) // in short waits, which leave out no frame
			game.Wait(50);
		SCOPED_TRACE(name);
		look(name);
	};
	visit("profiles", "app.mainmenu()");
	visit("faces", "dossiermanage.face()");
	visit("keyboard", "facesel.select(facesel_1_2); facesel.edit()");
	visit("mainmenu", "facesel.create()");
	game.Run("app.dossmanage()");
	game.Wait(50);
	visit("profilelist", "dossiermanage.dossload()");
	for (int page = 0; page < 8; ++page)
	{
		game.Run("app.tutorial()");
		game.Wait(50);
		visit("tutorial" + std::to_string(page), "tutorialmain.settutorial(" + std::to_string(page) + ")");
	}
	visit("settings", "app.settings()");
	visit("settingssound", "spsettings.sound()");
	visit("settingsvideo", "spsettings.video()");
	visit("settingscontrols", "spsettings.controls()");
	visit("options", "app.options()");
	for (const std::string page : {"sound", "hud", "video", "controls"})
		visit("options" + page, "uimngr.signal(select_" + page + ")");
	visit("controls2", "spcontroloptionsfield.setscreen(2)");

	visit("gamemenu", "app.single()");
	visit("levels", "spgamemenu.loadmission()");
	visit("lockedlevel", "spmissionloadmenu.selectmission(11)");
	visit("setup", "app.gamenew()");
	visit("quote", "spgamestartup.start()", 1200);
	visit("introduction", "app.advance()");
	visit("team", "app.advance()");
	visit("prologue", "app.advance()");
	visit("briefing", "app.advance()", 1000);

	game.Run("app.advance()");
	game.Wait(100);
	visit("block", "app.block(1, hint_range, 5)");
	visit("pause", "app.pause()");
	visit("objectives", "pausemenu.objectives()");
	visit("pauselist", "pausemenu.load()");
	visit("resumed", "app.pauseresume()");
	for (int32_t reason = 0; reason <= FAIL_KILLED_SURRENDERED; ++reason)
		visit("failure" + std::to_string(reason), "app.failmap(" + std::to_string(reason) + ")");
	visit("question", "app.failrestartask()");
	game.Run("app.failrestart()");
	game.Wait(100);
	FightALevel();
	visit("report", "");
	visit("reportcard", "aareport.right()");
	visit("reportmedal", "aareport.page(-3)");
	visit("reportteam", "aareport.hotclick(teamphoto_4)");
	game.Run("app.timeline()");
	game.Wait(50);
	game.Press(KPADRight);
	visit("timeline", "");
	game.Run("app.back()");
	game.Wait(50);
	visit("reportmenu", "app.pauseaar()");
	game.Run("app.pauseresume()");
	game.Wait(50);
	visit("memorial", "app.advance()");
	visit("briefing2", "app.advance()", 200);

	visit("portfolio", "app.portfolio()");
	visit("missions", "app.portaars()");
	visit("reports", "app.aarm(0)");
	visit("medals", "app.portrewards()");
	game.Run("app.porthvt()");
	game.Wait(50);
	visit("cards", "portfoliohvt.hotclick(hvtface_4)");
	gGameData->LoadMission(0, 2);
	visit("briefing3", "app.setmode(eHALVECS_LEVEL_BRIEFING)");
	visit("ending", "app.setmode(eHALVECS_GAME_COMPLETED)");
	visit("credits", "app.advance()");

	// No frame runs while a map loads, so its screen is put up by itself.
	visit("finished", "app.mainmenu()");
	for (const std::string map : {"range", "village", "mill", "pass"})
	{
		LoadingScreen screen(gFieldManager->GetRootField());
		screen.Init(map);
		visit("loading" + map, "");
	}
}
