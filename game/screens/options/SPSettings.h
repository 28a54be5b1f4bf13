#pragma once

#include "engine/foundation/Handle.h"
#include "engine/ui/ImageField.h"

class SettingsPage;

// The settings before a new game. They open one page at a time, and accept or cancel it.
class SPSettings : public ImageField
{
public:
	using ImageField::ImageField;

	int32_t Init() override;
	int32_t FieldMenu(int32_t action, int32_t value) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
	int32_t GetConsoleVariable(const char *name, Variable *variable) override; // "page": the word that opened it

private:
	template <class Page>
	void OpenPage(const char *word); // in place of one that is open
	void ClosePage(bool accept);
	void ShowOwnButtons(bool show);
	void ShowUsualChoices();

	Handle<SettingsPage> m_pPage; // a child, while one is open
	const char *m_sOpeningWord = "";
};
