#pragma once

#include "engine/ui/TextField.h"

// One line of text that the player can edit.
class EditTextField : public TextField
{
public:
	EditTextField();
	EditTextField(const char *text, XFont *font, uint32_t colour, int32_t maximumLength, bool active);

	void SetText(const char *text, bool isKey = false) override; // puts the caret at its end
	void SetEditNow();                                           // starts typing into it
	void SetEditActive(bool active);                             // whether it may be edited at all
	void SetSelection(int32_t first, int32_t last);              // in characters; typing replaces them
	// Lets only letters, digits, "_", blanks and characters from 0xC0 up in.
	void SetNameFilter(bool on) { m_bNameFilter = on; }

	int32_t FieldKey(int32_t pressed, int32_t code) override;
	int32_t FieldMenu(int32_t action, int32_t value) override;
	int32_t FieldMouse(uint32_t code, uint32_t held, uint32_t modifiers, float x, float y, float wheel) override;
	void ChangedKeyCapture(bool has) override;
	int32_t FieldRedraw() override;

private:
	int32_t m_nMaximumLength = 63; // characters
	size_t m_nSelectionStart = 0;  // bytes; without a selection both are the caret
	size_t m_nSelectionEnd = 0;
	bool m_bActive = true;
	bool m_bTyping = false;
	bool m_bNameFilter = false;
};
