#pragma once

#include "engine/ui/Field.h"

#include <memory>
#include <string>

class ImageArray;

// Picks a whole number from a range. Every move queues "parent.scroll(name)".
class ScrollBar : public Field
{
public:
	ScrollBar();
	ScrollBar(Field *parent, int32_t minimum, int32_t maximum, int32_t value, bool horizontal);
	~ScrollBar() override;

	// Pictures of the bar, its two end buttons and its thumb; empty names leave the end buttons away.
	void InitScrollBar(const char *base, const char *less, const char *more, const char *thumb, int32_t size,
	                   const char *line);
	int32_t SetScrollValue(int32_t value); // 1 only when it changed and lies in the range
	void SetScrollMax(int32_t maximum);
	int32_t GetScrollValue() const { return m_nValue; }
	int32_t GetScrollMax() const { return m_nMaximum; }

	int32_t FieldRedraw() override;
	int32_t FieldMenu(int32_t action, int32_t value) override;
	int32_t FieldMotion(uint32_t held, float x, float y, float wheel) override;
	int32_t FieldMouse(uint32_t code, uint32_t held, uint32_t modifiers, float x, float y, float wheel) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	int32_t m_nMinimum = 0;
	int32_t m_nMaximum = 100;
	int32_t m_nValue = 0;
	bool m_bHorizontal = true;
	bool m_bDragging = false;
	std::string m_sLine; // queued after each move, beside the message to the parent
	std::unique_ptr<ImageArray> m_pBase, m_pLess, m_pMore, m_pThumb;
};
