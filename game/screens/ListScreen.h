#pragma once

#include "engine/foundation/Handle.h"
#include "engine/ui/ImageField.h"

#include <string>

class LoadListField;

// What a list is put up for
struct ListUse
{
	const char *openingWord; // words of the screen, like the next
	const char *confirmWord;
	const char *confirmKey; // keys of the language, like the next
	const char *titleKey;
};

// A menu on the backdrop that can put up a list of saved games or profiles. Meanwhile its own buttons are grey.
class ListScreen : public GameMenuField
{
public:
	virtual void EnableButtons(bool enable) = 0;

	int32_t FieldIdle() override;
	int32_t GetConsoleVariable(const char *name, Variable *variable) override; // "list": the word that opened it

protected:
	ListScreen(Field *parent, const char *name, const char *titleKey);

	LoadListField &OpenList(const ListUse &use); // its cancel button says "cancel" to the screen
	void OpenGameList(const ListUse &use);       // of the profile, whose name the layout's "gamecaption" shows
	virtual void CloseList();
	LoadListField *GetList() const; // null while none is open

private:
	const char *m_sTitleKey; // while no list is open
	Handle<LoadListField> m_pList;
	Handle<Field> m_pOpener; // the button that is selected again when the list has gone
	std::string m_sOpeningWord;
};
