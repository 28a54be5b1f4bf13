#pragma once

#include "engine/ui/Field.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class ImageArray;
class ScrollBar;

// How a list selects
enum ListStyle : uint32_t
{
	LIST_MESSAGE = 1, // choosing the selected item again is told as well
	LIST_FIRST = 2,   // the first item added is selected at once
	LIST_SINGLE = 4,
	LIST_MULTIPLE = 8 // each choice turns its item over
};

// A list of one column. When the selection changes it queues "parent.litm(name, button, index)".
class FieldList : public Field
{
public:
	FieldList();
	FieldList(Field *parent, const char *name, float visibleRows, int32_t capacity, bool, float scrollBarWidth);
	~FieldList() override;

	int32_t Init() override; // for layouts: the usual look, and a place in the page's menu ring
	// With pictures for it the list gets a scroll bar of its own.
	void InitFieldList(XFont *font, bool, const char *base, const char *less, const char *more, const char *thumb,
	                   int32_t, const char *, bool selectable);
	void CalcListItemsVisible(float rowHeight); // pixels of the display
	// Shows the text from one of its characters on, and so many of them. A full list takes no more.
	void AddItem(const char *text, int32_t firstShown, int32_t longest);
	void ClearList();
	int32_t GetItemCount() const { return static_cast<int32_t>(m_Items.size()); }
	const char *GetItemText(int32_t index) const; // empty for a wrong index

	int32_t GetSelected() const;     // the first one; -1 for none
	void SetSelected(int32_t index); // -1 for none
	void SetSelectedByName(const char *text);
	void SetStyle(uint32_t style) { m_nStyle = style; }

	float GetVisibleRows() const { return m_fVisibleRows; }
	int32_t GetFirstVisible() const { return m_nFirstVisible; }
	void SetFirstVisible(int32_t row) { m_nFirstVisible = row; }
	void UpdateTextFields(); // after changes to the first visible row

	int32_t FieldRedraw() override;
	int32_t FieldMenu(int32_t action, int32_t value) override;
	int32_t FieldMotion(uint32_t held, float x, float y, float wheel) override;
	int32_t FieldMouse(uint32_t code, uint32_t held, uint32_t modifiers, float x, float y, float wheel) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	struct Item
	{
		std::string text, shown;
		bool selected = false;
	};

	void Choose(int32_t index);
	void TellChoice(int32_t index) const;
	int32_t GetWholeRows() const; // at least 1

	std::vector<Item> m_Items;
	std::unique_ptr<ImageArray> m_pSheet; // cells: a selected row, the same in focus
	XFont *m_pFont = nullptr;             // one counted use
	ScrollBar *m_pScrollBar = nullptr;    // a child, or null
	float m_fScrollBarWidth = 0.05f;
	float m_fVisibleRows = 1;
	int32_t m_nFirstVisible = 0;
	int32_t m_nCapacity = 400;
	uint32_t m_nStyle = LIST_SINGLE;
	bool m_bSelectable = true;
};
