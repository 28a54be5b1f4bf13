/*
 * Lends a menu screen a temporary list and puts the screen back afterwards. OpenList() changes the
 * title, greys the buttons and turns on idling; CloseList() undoes this. FieldIdle() calls
 * CloseList() itself when the handle shows that the list has gone.
 */
#include "game/screens/ListScreen.h"

#include "engine/ui/FieldManager.h"
#include "game/flow/HalvecsApp.h"
#include "game/flow/campaign/Dossier.h"
#include "game/flow/campaign/GameData.h"
#include "game/screens/BaseField.h"
#include "game/screens/LoadListField.h"
#include "game/screens/Widgets.h"

#include <cstring>

ListScreen::ListScreen(Field *parent, const char *name, const char *titleKey)
    : GameMenuField(parent, name), m_sTitleKey(titleKey)
{
}

LoadListField *ListScreen::GetList() const
{
	return m_pList.Get();
}

LoadListField &ListScreen::OpenList(const ListUse &use)
{
	CloseList();
	// Read after CloseList(), which clears m_pOpener and may select the earlier opener again.
	m_pOpener = gFieldManager->GetSelectedField(this);
	// A screen named "x" with the confirm word "load" gives the lines "x.load()" and "x.cancel()".
	const std::string self = std::string(GetName()) + ".";
	m_pList = LoadListField::Open(*this, use.confirmKey, (self + use.confirmWord + "()").c_str(),
	                              (self + "cancel()").c_str());
	m_sOpeningWord = use.openingWord;
	gHalvecsApp->GetBaseField()->SetScreenName(use.titleKey, true);
	EnableButtons(false);
	SetFieldIdle(0, true);
	return *GetList();
}

void ListScreen::OpenGameList(const ListUse &use)
{
	gGameData->AddGamesToList(OpenList(use).GetList());
	if (auto *caption = FindWidget<TextField>(*this, "gamecaption"))
	{
		caption->SetText(FillText("dossier_games", {gDossier->GetProfileName()}).c_str(), false);
		caption->SetFieldVisible(true);
	}
}

void ListScreen::CloseList()
{
	if (LoadListField *list = GetList())
		list->DeleteLater();
	m_sOpeningWord.clear();
	// Also keeps FieldIdle() from closing again on every later tick.
	SetFieldIdle(0, false);
	gHalvecsApp->GetBaseField()->SetScreenName(m_sTitleKey, true);
	ShowWidgets(*this, {"gamecaption"}, false);
	// Must come before the opener is tested, since a button that is still grey might not be
	// selectable.
	EnableButtons(true);
	if (Field *opener = m_pOpener.Get(); opener && opener->IsSelectable())
		gFieldManager->SelectField(opener);
	m_pOpener = nullptr;
}

// A script may have told the list to end itself.
int32_t ListScreen::FieldIdle()
{
	if (!m_pList)
		CloseList();
	return 0;
}

int32_t ListScreen::GetConsoleVariable(const char *name, Variable *variable)
{
	return strcmp(name, "list") ? GameMenuField::GetConsoleVariable(name, variable)
	                            : AnswerText(*variable, m_sOpeningWord);
}
