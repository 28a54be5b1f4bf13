/*
 * Makes a choice out of check boxes: Press goes through the parent's children and matches them by
 * group name, and buttons never given a name form one group together.
 */
#include "engine/ui/RadioButton.h"

#include "engine/script/Words.h"

int32_t RadioButton::Init()
{
	const int32_t result = CheckBox::Init();
	LoadMarks("radiobutton");
	return result;
}

void RadioButton::Press()
{
	// This button is cleared along with the others, so CheckBox::Press finds it off even when it
	// was set before.
	if (GetFieldParent())
		for (Field *child : GetFieldParent()->GetFieldChildren())
			if (auto *other = dynamic_cast<RadioButton *>(child); other && other->m_sGroup == m_sGroup)
				other->ClearButton();
	CheckBox::Press(); // turns this one on
}

int32_t RadioButton::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<RadioButton> WORDS[] = {
	    {"group", Exactly(1, PASS_ON), [](auto &button, Arguments in) { button.m_sGroup = in.Text(0); }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return CheckBox::HandleCommand(word, arguments, count, result);
}
