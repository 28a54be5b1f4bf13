#pragma once

#include "engine/ui/ImageField.h"

#include <cstdint>
#include <string>

class ButtonField;
class FieldList;
class ScrollBar;

// A framed list with its scroll bar, and perhaps two buttons: for picking a saved game or a profile, or for lines of
// statistics. While it is up the screen behind it gets no input. It may end itself, so its owner keeps a Handle.
class LoadListField : public ImageField
{
public:
	struct Box // fractions of the load list
	{
		float left, top, width, height;
	};
	struct Layout
	{
		const char *frame;
		Box list, scrollBar;
		int32_t fontSize;
		int32_t rowHeight; // pixels of the display; 0 to follow the font
	};

	// The usual one, in which the player picks something. The buttons queue the two lines; the owner reads the choice
	// and ends the list.
	static LoadListField *Open(Field &parent, const char *confirmKey, const char *confirmLine, const char *cancelLine);

	LoadListField(Field *parent, bool withButtons, bool selectable);
	using Field::Init;
	void Init(const Layout &layout, const char *confirmKey, const char *confirmLine, const char *cancelLine);

	FieldList &GetList() const { return *m_pList; }
	void AddLine(const std::string &text);
	int32_t GetChoice() const;         // -1 for none
	std::string GetChoiceText() const; // empty for none
	void UpdateScrollbar();            // after the list has grown or shrunk
	void ReleaseMouseCapture();

	int32_t FieldMenu(int32_t action, int32_t value) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	void AddButtons(const char *confirmKey, const char *confirmLine, const char *cancelLine);
	int32_t GetWholeRows() const;
	void ScrollTo(int32_t row);
	void TellChoice();

	const bool m_bWithButtons, m_bSelectable;
	// Children; the buttons may be null
	FieldList *m_pList = nullptr;
	ScrollBar *m_pScrollBar = nullptr;
	ButtonField *m_pConfirm = nullptr;
	ButtonField *m_pCancel = nullptr;
	int32_t m_nLastSelected = -1; // that the owner was told of
};
