#pragma once

#include "engine/ui/Field.h"

#include <memory>
#include <string>

class ButtonField;
class ImageArray;
class TextField;

// The message box: a text with two buttons, one or none. While it is open nothing else gets input.
class PopupMessageField : public Field
{
public:
	PopupMessageField(Field *parent, const char *name, bool modal);
	~PopupMessageField() override;

	using Field::Init;
	// A button with an empty line only closes the box.
	int32_t Init(const char *text, bool isKey, bool buttons, const char *yesLine, const char *noLine, bool, bool);
	void SetYesText(const char *label, bool isKey);
	void SetNoText(const char *label, bool isKey);
	void SetSingleButton(bool single);                                          // leaves only the yes button
	void SelectNo();                                                            // where a "yes" too many costs much
	void SetCloseMessage(const char *line) { m_sCloseLine = line ? line : ""; } // queued after every answer
	// Queued when the player backs out of a box that has no "no".
	void SetCancelMessage(const char *line) { m_sCancelLine = line ? line : ""; }
	void SetDismissedByPointer(bool on) { m_bDismissedByPointer = on; } // a box without buttons, by any press
	TextField *GetTextField() const { return m_pText; }

	int32_t FieldRedraw() override;
	int32_t FieldKey(int32_t, int32_t) override { return 1; }
	int32_t FieldMenu(int32_t action, int32_t value) override;
	int32_t FieldMouse(uint32_t code, uint32_t held, uint32_t modifiers, float x, float y, float wheel) override;

private:
	void Answer(const std::string &line);
	void PlaceChildren();

	std::unique_ptr<ImageArray> m_pPanel;
	TextField *m_pText;            // children, like the next two
	ButtonField *m_pYes = nullptr; // null without buttons
	ButtonField *m_pNo = nullptr;
	std::string m_sYesLine, m_sNoLine, m_sCloseLine, m_sCancelLine;
	bool m_bDismissedByPointer = true;
};
