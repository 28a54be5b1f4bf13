#include "game/screens/reports/PortfolioMenus.h"

#include "engine/foundation/KRScan.h"
#include "engine/script/Commander.h"
#include "engine/settings/KRLanguageStrings.h"
#include "engine/ui/ButtonField.h"
#include "game/flow/campaign/GameData.h"
#include "game/screens/Widgets.h"

#include <vector>

namespace
{
// A button for each label, which gives its index to a word of the application, and the way back below them
void AddChoices(Field &page, const std::vector<std::string> &labels, const char *word, int32_t lastOpen)
{
	Place place = {668, 224, 260, 48};
	for (int32_t index = 0; index < std::ssize(labels); ++index, place.top += 56)
	{
		const std::string name = StrFormat("%s_%d", word, index);
		AddButton(page, name.c_str(), labels[index], StrFormat("app.%s(%d)", word, index), place)
		    ->EnableButton(index <= lastOpen);
	}
	AddButton(page, "back", Translate("menu_back"), "app.back()", place);
}
} // namespace

int32_t PortfolioMenu::Init()
{
	gCommander->RunRSRCFile("txt", "PortfolioMenu");
	const bool hasContent = gGameData->GetProgress().levelFinished;
	EnableWidgets(*this, {"portphotos", "portaars", "portrewards"}, hasContent);
	ShowWidgets(*this, {"portempty", "portemptypanel"}, !hasContent);
	return 1;
}

int32_t PortfolioAARMissionMenu::Init()
{
	gCommander->RunRSRCFile("txt", "PortfolioAARMissionMenu");
	std::vector<std::string> labels;
	while (labels.size() < gGameData->GetTable().missions.size())
		labels.push_back(Translate(StrFormat("port_mission%zu", labels.size() + 1)));
	const CampaignProgress &progress = gGameData->GetProgress();
	AddChoices(*this, labels, "aarm", progress.furthestMission - (progress.lastFinishedLevel == -1));
	return 1;
}

PortfolioAARLevelMenu::PortfolioAARLevelMenu(Field *parent, const char *name, int32_t mission)
    : GameMenuField(parent, name), m_nMission(mission)
{
}

int32_t PortfolioAARLevelMenu::Init()
{
	gCommander->RunRSRCFile("txt", "PortfolioAARLevelMenu");
	std::vector<std::string> labels;
	while (labels.size() < gGameData->GetTable().GetMission(m_nMission).levels.size())
		labels.push_back(FillText("port_aar_level", {std::to_string(labels.size() + 1)}));
	const CampaignProgress &progress = gGameData->GetProgress();
	AddChoices(*this, labels, "aarl",
	           m_nMission == progress.furthestMission ? progress.lastFinishedLevel : MOST_LEVELS);
	return 1;
}
