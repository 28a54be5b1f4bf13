#pragma once

#include "engine/ui/ButtonField.h"

// A label with a mark before it that each press turns over.
class CheckBox : public ButtonField
{
public:
	CheckBox();
	~CheckBox() override;

	int32_t Init() override;
	void SetChecked(bool checked) { m_bChecked = checked; }
	bool IsChecked() const { return m_bChecked; }
	void Press() override;

	int32_t FieldRedraw() override;

protected:
	void LoadMarks(const char *sheet); // two cells: off, on

private:
	std::unique_ptr<ImageArray> m_pMarks;
	bool m_bChecked = false;
};
