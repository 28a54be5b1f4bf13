#pragma once

#include "engine/ui/ButtonField.h"

// A button with a check mark that each press turns over.
class CheckBox : public ButtonField
{
public:
	void SetChecked(bool checked) { m_bChecked = checked; }
	bool IsChecked() const { return m_bChecked; }

private:
	bool m_bChecked = false;
};
