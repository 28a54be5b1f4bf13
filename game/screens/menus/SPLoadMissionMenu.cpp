#include "game/screens/menus/SPLoadMissionMenu.h"

#include "engine/foundation/KRScan.h"
#include "engine/script/Commander.h"
#include "engine/script/TimeManager.h"
#include "engine/script/Words.h"
#include "engine/settings/KRLanguageStrings.h"
#include "game/flow/HalvecsApp.h"
#include "game/flow/campaign/Dossier.h"
#include "game/flow/campaign/GameData.h"
#include "game/screens/Widgets.h"

#include <iterator>

namespace
{
struct Area
{
	int32_t mission, level;
	const char *preview;

	// One that the campaign does not have would start its first map.
	bool Exists() const { return gGameData->GetTable().HasMap({mission, level}); }
	bool IsLocked() const { return !Exists() || gDossier->IsLevelLocked(mission, level); }
};

constexpr Area AREAS[] = {{0, 0, "PreviewEKA"}, {0, 1, "PreviewEKB"}, {0, 2, "PreviewEKC"}, {1, 0, "PreviewLSA"},
                          {1, 1, "PreviewLSB"}, {1, 2, "PreviewLSC"}, {2, 0, "PreviewAUA"}, {2, 1, "PreviewAUB"},
                          {2, 2, "PreviewAUC"}, {3, 0, "PreviewCTA"}, {3, 1, "PreviewCTB"}, {3, 2, "PreviewLSD"},
                          {4, 0, "PreviewBZA"}, {4, 1, "PreviewBZB"}, {4, 2, "PreviewBZC"}, {4, 3, "PreviewBZD"},
                          {5, 0, "PreviewCTC"}, {5, 1, "PreviewCTD"}, {5, 2, "PreviewGSA"}};

Area GetArea(uint32_t area)
{
	return area < std::size(AREAS) ? AREAS[area] : Area{0, 0, "black"};
}
} // namespace

const char *SPLoadMissionMenu::AreaToImage(uint32_t area)
{
	return GetArea(area).preview;
}

int32_t SPLoadMissionMenu::Init()
{
	gGameData->LoadGameDataMissionFile(CAMPAIGN_NAME);
	gCommander->RunRSRCFile("txt", "sploadmissionmenu-wii");
	ShowArea(0);
	SelectWidget(*this, "next");
	SetFieldMotion(true);
	return 1;
}

void SPLoadMissionMenu::ShowArea(uint32_t number)
{
	static constexpr uint32_t AS_PAINTED = 0xFFFFFFFF, GREYED = 0x808080FF;
	m_nArea = number;
	const Area area = GetArea(number);
	if (auto *preview = FindWidget<ImageField>(*this, "missionimage1"))
	{
		if (!preview->LoadImage(AreaToImage(number)))
			preview->LoadImage("black");
		preview->SetColor(area.IsLocked() ? GREYED : AS_PAINTED);
	}
	if (auto *title = FindWidget<TextField>(*this, "missionname1"))
	{
		const std::string mission = Translate(StrFormat("stats_mission%d", area.mission + 1));
		title->SetText(StrFormat("%s %d", mission.c_str(), area.level + 1), false);
	}
	if (auto *advice = FindWidget<TextField>(*this, "missionadvice"))
		advice->SetText(!area.Exists() ? "mm_level_none" : area.IsLocked() ? "mm_level_locked" : "", true);
	EnableWidgets(*this, {"spmissionload"}, !area.IsLocked());
}

void SPLoadMissionMenu::Step(int32_t step)
{
	static constexpr KRAbsoluteTime PAUSE(2000), AFTER_PAUSE(1000), IN_A_ROW(500);
	const KRAbsoluteTime now = gTimeManager->GetGameTime();
	if (now <= m_tNextStep)
		return;
	if (step > 0 ? m_nArea < std::size(AREAS) - 1 : m_nArea > 0)
		ShowArea(m_nArea + step);
	m_tNextStep = now + (m_tNextStep + PAUSE < now ? AFTER_PAUSE : IN_A_ROW);
}

void SPLoadMissionMenu::LoadArea() const
{
	const Area area = GetArea(m_nArea);
	const std::string line = StrFormat("app.loadmission(%d,%d)", area.mission, area.level);
	if (!area.IsLocked())
		gHalvecsApp->AskForNewGame(line.c_str());
}

int32_t SPLoadMissionMenu::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<SPLoadMissionMenu> WORDS[] = {
	    {"next", ANY, [](auto &menu, Arguments) { menu.HandleNext(); }},
	    {"previous", ANY, [](auto &menu, Arguments) { menu.HandlePrevious(); }},
	    {Whole("selectmission"), Exactly(1, REFUSE), [](auto &menu, Arguments in) { menu.ShowArea(in.Unsigned(0)); }},
	    {Whole("loadmission"), ANY, [](auto &menu, Arguments) { menu.LoadArea(); }},
	};
	return RunWord(WORDS, *this, word, {arguments, count, result}).value_or(NOT_HANDLED);
}

int32_t SPLoadMissionMenu::GetConsoleVariable(const char *name, Variable *variable)
{
	return AnswerNumbers(name, *variable, {{"mission", m_nArea}});
}
