#pragma once

#include "game/screens/ListScreen.h"

// The profiles: the way to a new one, and lists for loading and deleting. Nobody gets past it without one.
class DossierManageField : public ListScreen
{
public:
	DossierManageField(Field *parent, const char *name);

	int32_t Init() override;
	void EnableButtons(bool enable) override;
	int32_t FieldMenu(int32_t action, int32_t value) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	void CloseList() override;
	void OpenProfileList(const ListUse &use, const char *chosen); // the first one if there is none of that name
	void AddDossiersToList();
	void ShowChosenFace();
	void LoadChosen();
	void AskToDelete(const char *yesLine) const;
	void DeleteChosen();

	ImageField *m_pPhoto = nullptr; // a child
};
