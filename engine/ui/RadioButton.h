#pragma once

#include "engine/ui/ButtonField.h"

// One of several buttons of which only one is set: pressing it clears the others beside it.
class RadioButton : public ButtonField
{
public:
	void SetButton() { m_bSet = true; }
	void ClearButton() { m_bSet = false; }
	bool IsSet() const { return m_bSet; }

private:
	bool m_bSet = false;
};
