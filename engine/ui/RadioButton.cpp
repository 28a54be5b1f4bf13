#include "engine/ui/RadioButton.h"

#include "engine/script/Variable.h"

int32_t RadioButton::Init()
{
	const int32_t result = CheckBox::Init();
	LoadMarks("radiobutton");
	return result;
}

void RadioButton::Press()
{
	if (GetFieldParent())
		for (Field *child : GetFieldParent()->GetFieldChildren())
			if (auto *other = dynamic_cast<RadioButton *>(child); other && other->m_sGroup == m_sGroup)
				other->ClearButton();
	CheckBox::Press(); // turns this one on
}

int32_t RadioButton::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	if (FourCC(word) != FourCC("group") || count != 1)
		return CheckBox::HandleCommand(word, arguments, count, result);
	m_sGroup = arguments[0]->ConvertToText();
	return 0;
}
