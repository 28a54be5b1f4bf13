#pragma once

#include "engine/ui/CheckBox.h"

// One of several buttons of which only one is set: pressing it clears the others of its group on the same page.
class RadioButton : public CheckBox
{
public:
	int32_t Init() override;
	void SetButton() { SetChecked(true); }
	void ClearButton() { SetChecked(false); }
	void Press() override;

	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	std::string m_sGroup;
};
