#include "game/screens/options/SPSettings.h"

#include "engine/script/Commander.h"
#include "engine/script/Words.h"
#include "engine/ui/PopUpField.h"
#include "engine/ui/RadioButton.h"
#include "game/flow/campaign/Campaign.h"
#include "game/flow/campaign/Dossier.h"
#include "game/screens/Widgets.h"
#include "game/screens/options/SettingsPages.h"

#include <cstring>
#include <utility>

int32_t SPSettings::Init()
{
	gCommander->RunRSRCFile("txt", "SPSettings-wii");
	ShowUsualChoices();
	return 1;
}

template <class Page>
void SPSettings::OpenPage(const char *word)
{
	ClosePage(false);
	auto *page = new Page(this);
	m_pPage = page;
	m_sOpeningWord = word;
	page->Init();
	ShowOwnButtons(false);
}

void SPSettings::ClosePage(bool accept)
{
	SettingsPage *page = m_pPage.Get();
	if (!page)
		return;
	if (accept)
		page->UpdateSettings();
	page->DeleteLater();
	ShowOwnButtons(true);
	gCommander->ParseCommandLine("basefield.setscreen(mm_settings)");
}

void SPSettings::ShowOwnButtons(bool show)
{
	ShowWidgets(*this, {"spdefaultopt", "spacceptopt", "spcbackopt"}, show);
}

void SPSettings::ShowUsualChoices()
{
	static constexpr std::pair<const char *, bool> RADIO_BUTTONS[] = {
	    {"sppostyes", true}, {"sppostno", false}, {"sphardyes", false}, {"sphardno", true}};
	for (const auto &[name, set] : RADIO_BUTTONS)
		if (auto *button = FindWidget<RadioButton>(*this, name))
			button->SetChecked(set);
	if (auto *difficulty = FindWidget<PopUpField>(*this, "spdiff"))
		difficulty->SetSelected(DIFFICULTY_HALVEC);
}

int32_t SPSettings::FieldMenu(int32_t action, int32_t value)
{
	return action == MENU_BACK ? LeavePage(action, "app.back()") : ImageField::FieldMenu(action, value);
}

int32_t SPSettings::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<SPSettings> WORDS[] = {
	    {"sound", Exactly(0), [](SPSettings &hub, Arguments) { hub.OpenPage<SPSoundOptionsField>("sound"); }},
	    {"video", Exactly(0), [](SPSettings &hub, Arguments) { hub.OpenPage<SPVideoOptionsField>("video"); }},
	    {"controls", ANY, [](SPSettings &hub, Arguments) { hub.OpenPage<SPControlOptionsField>("controls"); }},
	    {"accept", ANY, [](auto &hub, Arguments) { hub.ClosePage(true); }},
	    {"cancel", ANY, [](auto &hub, Arguments) { hub.ClosePage(false); }},
	    {"reset", ANY,
	     [](auto &hub, Arguments)
	     {
		     hub.ShowUsualChoices();
		     gDossier->SetDefaultConfigKeys();
	     }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return ImageField::HandleCommand(word, arguments, count, result);
}

int32_t SPSettings::GetConsoleVariable(const char *name, Variable *variable)
{
	return strcmp(name, "page") ? ImageField::GetConsoleVariable(name, variable)
	                            : AnswerText(*variable, m_pPage ? m_sOpeningWord : "");
}
