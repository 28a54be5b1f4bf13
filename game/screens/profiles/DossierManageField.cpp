#include "game/screens/profiles/DossierManageField.h"

#include "engine/script/Commander.h"
#include "engine/script/Words.h"
#include "engine/ui/FieldList.h"
#include "game/flow/HalvecsApp.h"
#include "game/flow/campaign/Dossier.h"
#include "game/screens/BaseField.h"
#include "game/screens/LoadListField.h"
#include "game/screens/Photos.h"
#include "game/screens/Widgets.h"
#include "platform/wii/SaveLoadSystem.h"

namespace
{
constexpr ListUse TO_LOAD = {"dossload", "loaddoss", "generic_load", "mm_load_profile"};
constexpr ListUse TO_DELETE = {"dossdelete", "askdeletedoss", "generic_delete", "mm_delete_profile"};

int32_t CountProfiles()
{
	return gSaveLoadSystem->GetNumberUnusedProfiles();
}

void GoBack(DossierManageField &, Arguments)
{
	if (gDossier->IsLoaded())
		gCommander->AddEvent("app.back()");
	else
		gHalvecsApp->ShowNotice("dossier_need_profile");
}

void GoToFaces(DossierManageField &, Arguments)
{
	if (CountProfiles() < SaveLoadSystem::PROFILES)
		gCommander->AddEvent("app.face()");
	else
		gHalvecsApp->ShowNotice("err_max_saves");
}

// The message of a lost controller is opened anew, so that it stays on top of a list.
void RenewControllerMessage()
{
	if (!gHalvecsApp->IsNunchukLost())
		return;
	gCommander->AddEvent("app.ncon(1)");
	gCommander->AddEvent("app.ncon(0)");
}
} // namespace

DossierManageField::DossierManageField(Field *parent, const char *name) : ListScreen(parent, name, "mm_manage_profile")
{
}

int32_t DossierManageField::Init()
{
	gCommander->RunRSRCFile("txt", "DossierManageField-wii");
	m_pPhoto = AddPicture(*this, "dlbigphoto", "", Place{776, 320, 171, 240}.KeepShape());
	CloseList();
	return 1;
}

void DossierManageField::EnableButtons(bool enable)
{
	EnableWidgets(*this, {"dmdossnew", "dmback"}, enable);
	EnableWidgets(*this, {"dmdossload", "dmdossdelete"}, enable && CountProfiles() > 0);
}

void DossierManageField::CloseList()
{
	ListScreen::CloseList();
	m_pPhoto->SetFieldVisible(false);
	ShowWidgets(*this, {"dmback"}, gDossier->IsLoaded());
}

void DossierManageField::OpenProfileList(const ListUse &use, const char *chosen)
{
	OpenList(use);
	AddDossiersToList();
	GetList()->GetList().SetSelectedByName(chosen);
	ShowChosenFace();
}

void DossierManageField::AddDossiersToList()
{
	for (int32_t slot = 0; slot < SaveLoadSystem::PROFILES; ++slot)
		if (gSaveLoadSystem->ProfileIsUsed(slot))
			GetList()->AddLine(gSaveLoadSystem->ProfileNameFromIndex(slot));
}

void DossierManageField::ShowChosenFace()
{
	const int32_t face = GetList() ? Dossier::GetDossierFileFaceID(GetList()->GetChoiceText().c_str()) : -1;
	m_pPhoto->SetFieldVisible(face >= 0);
	if (face >= 0)
		m_pPhoto->LoadImage(GetPhoto(PHOTO_LARGE, face).c_str());
}

void DossierManageField::LoadChosen()
{
	if (!GetList() || !gDossier->LoadDossier(GetList()->GetChoiceText().c_str()))
		return;
	if (!gDossier->SetCurrentDossier())
		gHalvecsApp->PostNotice("err_save_failed");
	CloseList();
	Queue("app.dossreload()");
	Queue("app.sing(1)");
}

void DossierManageField::AskToDelete(const char *yesLine) const
{
	if (GetList())
		gHalvecsApp->AskBeforeLoss("dossier_delete_ask", GetList()->GetChoiceText(), yesLine, "msg_a_yes_wii",
		                           "msg_b_no_wii", "dossiermanage.cancel()");
}

void DossierManageField::DeleteChosen()
{
	if (!GetList() || !gDossier->DeleteDossier(GetList()->GetChoiceText().c_str()))
		return;
	gHalvecsApp->GetBaseField()->UpdateDossierName();
	CloseList();
	SelectWidget(*this, "dmdossnew"); // and not the button that would delete the next one
}

int32_t DossierManageField::FieldMenu(int32_t action, int32_t value)
{
	return action == MENU_BACK ? LeavePage(action, "dossiermanage.back()") : ListScreen::FieldMenu(action, value);
}

int32_t DossierManageField::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<DossierManageField> WORDS[] = {
	    {Whole("dossload"), ANY,
	     [](auto &screen, Arguments) { screen.OpenProfileList(TO_LOAD, gDossier->GetProfileName()); }},
	    {Whole("dossdelete"), ANY, [](auto &screen, Arguments) { screen.OpenProfileList(TO_DELETE, ""); }},
	    {"dossnew", ANY, NO_EFFECT},
	    {"litm", ANY, [](auto &screen, Arguments) { screen.ShowChosenFace(); }},
	    {Whole("loaddoss"), ANY, [](auto &screen, Arguments) { screen.LoadChosen(); }},
	    {Whole("askdeletedoss"), ANY,
	     [](auto &screen, Arguments) { screen.AskToDelete("dossiermanage.deletedoss()"); }},
	    {"askdelete", ANY, [](auto &screen, Arguments) { screen.AskToDelete("dossiermanage.deletegame()"); }},
	    {Whole("deletedoss"), ANY, [](auto &screen, Arguments) { screen.DeleteChosen(); }},
	    {"deletegame", ANY, [](auto &screen, Arguments) { screen.CloseList(); }},
	    {"load", ANY, [](auto &screen, Arguments) { screen.CloseList(); }},
	    {"cancel", ANY, [](auto &screen, Arguments) { screen.CloseList(); }},
	    {"face", ANY, CALL<GoToFaces>},
	    {"back", ANY, CALL<GoBack>},
	};
	if (FourCC(word) == FourCC("doss"))
		RenewControllerMessage();
	return RunWord(WORDS, *this, word, {arguments, count, result}).value_or(NOT_HANDLED);
}
