#pragma once

#include "engine/ui/Field.h"

#include <string>
#include <vector>

class ScrollBar;

// How a list selects
enum ListStyle : uint32_t
{
	LIST_MESSAGE = 1,
	LIST_FIRST = 2, // the first item added is selected at once
	LIST_SINGLE = 4,
	LIST_MULTIPLE = 8
};

// A list of one column. When the selection changes it queues "parent.litm(name, button, index)".
class FieldList : public Field
{
public:
	FieldList();
	FieldList(Field *parent, const char *name, float visibleRows, int32_t capacity, bool, float scrollBarWidth);
	~FieldList() override;

	// With scroll-bar pictures the list gets a scroll bar of its own.
	void InitFieldList(XFont *font, bool, const char *base, const char *less, const char *more, const char *thumb,
	                   int32_t, const char *, bool selectable);
	void CalcListItemsVisible(float rowHeight); // pixels of the display
	// The part of the text that is shown begins at a character and has a greatest length. A full list takes no more.
	void AddItem(const char *text, int32_t firstCharacter, int32_t longest);
	void ClearList();
	int32_t GetItemCount() const { return static_cast<int32_t>(m_Items.size()); }
	void GetItemText(char *buffer, int32_t index) const; // 1,024 bytes at most; empty for a wrong index
	const char *GetItemText(int32_t index) const;

	int32_t GetSelected() const; // -1 for none
	void SetSelected(int32_t index);
	void SetSelectedByName(const char *text);
	void SetSelectable(bool on) { m_bSelectable = on; }
	void SetStyle(uint32_t style) { m_nStyle = style; }

	float GetVisibleRows() const { return m_fVisibleRows; }
	int32_t GetFirstVisible() const { return m_nFirstVisible; }
	void SetFirstVisible(int32_t row);
	void UpdateTextFields(); // after changes to the first visible row

	int32_t FieldRedraw() override;
	int32_t FieldMenu(int32_t action, int32_t value) override;
	int32_t FieldMouse(uint32_t code, uint32_t held, uint32_t modifiers, float x, float y, float wheel) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	struct Item
	{
		std::string text;
		std::string shown;
		bool selected = false;
	};

	std::vector<Item> m_Items;
	XFont *m_pFont = nullptr;          // one counted use
	ScrollBar *m_pScrollBar = nullptr; // a child, or null
	float m_fVisibleRows = 1;
	int32_t m_nFirstVisible = 0;
	int32_t m_nCapacity = 400;
	uint32_t m_nStyle = LIST_SINGLE;
	bool m_bSelectable = true;
};
