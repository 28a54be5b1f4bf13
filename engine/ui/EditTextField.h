#pragma once

#include "engine/ui/TextField.h"

#include <cstddef>
#include <cstdint>
#include <memory>

class ImageArray;

// One line of text that the player edits while it has the keys.
class EditTextField : public TextField
{
public:
	EditTextField();
	// An entry that keeps the keys leaves return and escape to its parents; others end their editing with them.
	EditTextField(const char *text, XFont *font, uint32_t colour, int32_t maximumLength, bool keepsKeys = false);
	~EditTextField() override;

	int32_t Init() override;                                     // for layouts, like the other widgets'
	void SetText(const char *text, bool isKey = false) override; // null for empty; puts the caret at its end
	void SetEditNow() { SetEditActive(true); }
	void SetEditActive(bool active);
	void ShowCaret() { m_bCaret = true; }           // also while its page has the keys, and hands it what is written
	void SetSelection(int32_t first, int32_t last); // in characters; typing replaces them
	// Lets only letters, digits, "_", blanks and characters from 0xC0 up in.
	void SetNameFilter(bool on) { m_bNameFilter = on; }

	int32_t FieldKey(int32_t pressed, int32_t code) override;
	bool TakesTyping() const override { return true; }
	void ChangedKeyCapture(bool has) override { m_bEditing = has; }
	int32_t FieldMenu(int32_t action, int32_t value) override;
	int32_t FieldMouse(uint32_t code, uint32_t held, uint32_t modifiers, float x, float y, float wheel) override;
	int32_t FieldRedraw() override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

protected:
	bool LetsPointerThrough() const override { return false; }

private:
	bool Accepts(int32_t code) const;
	void Replace(const std::string &text); // the selection, or nothing at the caret
	size_t GetOffset(int32_t character) const;
	size_t GetOffsetAt(float pixels) const;
	size_t GetPrevious(size_t offset) const;
	size_t GetNext(size_t offset) const;
	float GetScroll() const; // pixels that a long text is moved to the left, so that its caret shows

	std::unique_ptr<ImageArray> m_pSheet; // cells: at rest, selected
	int32_t m_nMaximumLength = 63;        // bytes
	size_t m_nSelectionStart = 0;         // bytes; both are the caret when nothing is selected
	size_t m_nSelectionEnd = 0;
	bool m_bKeepsKeys = false;
	bool m_bNameFilter = false;
	bool m_bEditing = false;
	bool m_bCaret = false;
};
