#pragma once

#include "engine/ui/Field.h"

#include <cstdint>
#include <memory>
#include <string>

class ImageArray;

// Picks a whole number from a range. Every move that the player makes queues "parent.scroll(name)".
class ScrollBar : public Field
{
public:
	ScrollBar();
	ScrollBar(Field *parent, int32_t minimum, int32_t maximum, int32_t value, bool horizontal);
	~ScrollBar() override;

	int32_t Init() override; // for layouts: the usual look, and a place in the page's menu ring
	// Sheets of the bar, of the buttons at its ends and of the thumb. Empty names leave the buttons away. The line is
	// queued besides the message to the parent.
	void InitScrollBar(const char *base, const char *less, const char *more, const char *thumb, int32_t,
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
	void MoveTo(int32_t value);
	void MoveTo(float x, float y); // of the screen
	int32_t LetGo();               // 1 when the thumb was held
	KRVECTOR2 GetSize() const;     // in pixels of a 1024 x 768 screen, and square ones
	float GetThickness() const;    // of what is drawn
	float GetEndLength() const;    // of a button, as a part of the bar
	float GetThumbLength() const;
	float GetThumbStart() const;
	KRFLOATRECT GetPart(float from, float to) const; // along the bar

	std::unique_ptr<ImageArray> m_pBase, m_pLess, m_pMore, m_pThumb;
	std::string m_sLine;
	int32_t m_nMinimum = 0;
	int32_t m_nMaximum = 100;
	int32_t m_nValue = 0;
	bool m_bHorizontal = true;
	bool m_bDragging = false;
};
