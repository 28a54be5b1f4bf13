/*
 * Turns presses, drags and menu steps into a whole number and draws the bar that shows it.
 * Positions are fractions of the bar's length, worked out from the viewport at each call;
 * GetThumbStart and MoveTo(x, y) are inverses, so a change to one needs the other. The player's
 * moves end in MoveTo(value), which clamps, stores and sends the messages, while SetScrollValue,
 * SetScrollMax and the word "range" send none. A drag begins in FieldMouse, goes on in FieldMotion
 * and ends in LetGo.
 */
#include "engine/ui/ScrollBar.h"

#include "engine/foundation/Numbers.h"
#include "engine/script/Words.h"
#include "engine/ui/FieldManager.h"
#include "engine/ui/ImageArray.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{
constexpr int32_t LARGEST = 1 << 29; // either way, so that the length of a range and a step beyond it fit
constexpr int32_t MENU_STEPS = 20;   // from one end of a wide range to the other

constexpr float MOST_THICKNESS = 32; // pixels of a 1024 x 768 screen; a larger field only takes more clicks

// Cells of the base: the whole bar, over it the bar up to the thumb, and the same when selected. A thumb may have a
// second cell for "selected".
enum BaseCell : int32_t
{
	BASE_EMPTY,
	BASE_FILLED,
	BASE_FILLED_SELECTED
};

std::unique_ptr<ImageArray> LoadPart(const char *sheet)
{
	return sheet && *sheet ? std::make_unique<ImageArray>(sheet) : nullptr;
}
} // namespace

// The maximum is raised to the minimum before the value is clamped, because std::clamp needs
// ordered bounds. This relies on the order in which the members are declared.
ScrollBar::ScrollBar(Field *parent, int32_t minimum, int32_t maximum, int32_t value, bool horizontal)
    : m_nMinimum(minimum), m_nMaximum(std::max(minimum, maximum)), m_nValue(std::clamp(value, minimum, m_nMaximum)),
      m_bHorizontal(horizontal)
{
	SetFieldParent(parent);
}

ScrollBar::ScrollBar() = default;

ScrollBar::~ScrollBar() = default;

int32_t ScrollBar::Init()
{
	InitScrollBar("slider", "", "", "sliderthumb", 0, nullptr);
	AddToMenu();
	return 1;
}

void ScrollBar::InitScrollBar(const char *base, const char *less, const char *more, const char *thumb, int32_t,
                              const char *line)
{
	m_pBase = LoadPart(base);
	m_pLess = LoadPart(less);
	m_pMore = LoadPart(more);
	m_pThumb = LoadPart(thumb);
	m_sLine = line ? line : "";
}

int32_t ScrollBar::SetScrollValue(int32_t value)
{
	if (value == m_nValue || value < m_nMinimum || value > m_nMaximum)
		return 0;
	m_nValue = value;
	return 1;
}

void ScrollBar::SetScrollMax(int32_t maximum)
{
	m_nMaximum = std::max(maximum, m_nMinimum);
	m_nValue = std::min(m_nValue, m_nMaximum);
}

void ScrollBar::MoveTo(int32_t value)
{
	// A step past the end lands on the end: 98 + 5 in 0..100 gives 100. A further step changes
	// nothing and so sends nothing.
	if (!SetScrollValue(std::clamp(value, m_nMinimum, m_nMaximum)))
		return;
	TellParent("scroll");
	Queue(m_sLine);
}

// To where the thumb's middle lies under the pointer
void ScrollBar::MoveTo(float x, float y)
{
	const float place = m_bHorizontal ? GlobalToLocalWidth(x) : GlobalToLocalHeight(y);
	// With ends and thumb of 0.1 the travel is 0.7, and a pointer at 0.5 gives (0.5 - 0.1 - 0.05)
	// / 0.7 = 0.5, the middle of the range.
	const float travel = 1 - 2 * GetEndLength() - GetThumbLength();
	if (travel <= 0)
		return;
	const float part = std::clamp((place - GetEndLength() - GetThumbLength() / 2) / travel, 0.0f, 1.0f);
	MoveTo(m_nMinimum + ToSInt32(std::round(part * static_cast<float>(m_nMaximum - m_nMinimum))));
}

float ScrollBar::GetEndLength() const
{
	return m_pLess ? GetThumbLength() : 0;
}

// Buttons and thumb are as long as the bar is thick.
float ScrollBar::GetThumbLength() const
{
	const float length = m_bHorizontal ? GetSize().x : GetSize().y;
	// A bar of 200 x 20 gets a thumb of 0.1. The limit of 0.3 leaves a tenth of the bar to travel
	// when both buttons and the thumb reach it.
	return length > 0 ? std::min(GetThickness() / length, 0.3f) : 0;
}

float ScrollBar::GetThickness() const
{
	return std::min(m_bHorizontal ? GetSize().y : GetSize().x, MOST_THICKNESS);
}

KRVECTOR2 ScrollBar::GetSize() const
{
	// Dividing by the wide screen factor makes the pixels square: 480 x 270 on a 1920 x 1080
	// display with a factor of 0.75 gives about 341 x 192, the same shape.
	return {static_cast<float>(GetViewport().width) / FieldManager::GetDisplayWidth() * 1024 /
	            FieldManager::GetWideScreenFactor(),
	        static_cast<float>(GetViewport().height) / FieldManager::GetDisplayHeight() * 768};
}

float ScrollBar::GetThumbStart() const
{
	// A range of one value would divide by zero below.
	if (m_nMaximum <= m_nMinimum)
		return GetEndLength();
	const float part = static_cast<float>(m_nValue - m_nMinimum) / static_cast<float>(m_nMaximum - m_nMinimum);
	return GetEndLength() + part * (1 - 2 * GetEndLength() - GetThumbLength());
}

KRFLOATRECT ScrollBar::GetPart(float from, float to) const
{
	const float across = m_bHorizontal ? GetSize().y : GetSize().x;
	// The drawn strip is centred across the field: one 64 thick shows 32, with a margin of 0.25 on
	// either side.
	const float margin = across > 0 ? (1 - GetThickness() / across) / 2 : 0;
	return m_bHorizontal ? KRFLOATRECT{margin, from, 1 - margin, to} : KRFLOATRECT{from, margin, to, 1 - margin};
}

int32_t ScrollBar::FieldRedraw()
{
	const float end = GetEndLength();
	const float thumb = GetThumbStart();
	const auto draw = [&](const std::unique_ptr<ImageArray> &part, int32_t cell, float from, float to)
	{
		if (part)
			part->DrawFrame(cell, GetPart(from, to), GetViewport());
	};

	UseViewport();
	draw(m_pBase, BASE_EMPTY, end, 1 - end);
	// Drawn over the empty bar and ending at the middle of the thumb, which is drawn after it.
	draw(m_pBase, IsSelected() ? BASE_FILLED_SELECTED : BASE_FILLED, end, thumb + GetThumbLength() / 2);
	draw(m_pLess, 0, 0, end);
	draw(m_pMore, 0, 1 - end, 1);
	// The condition serves as the cell number: 1 for a selected thumb with a second cell, else 0.
	draw(m_pThumb, m_pThumb && m_pThumb->GetCellCount() > 1 && IsSelected(), thumb, thumb + GetThumbLength());
	return Field::FieldRedraw();
}

int32_t ScrollBar::FieldMenu(int32_t action, int32_t value)
{
	const int32_t less = m_bHorizontal ? MENU_LEFT : MENU_UP;
	const int32_t more = m_bHorizontal ? MENU_RIGHT : MENU_DOWN;
	if (action != less && action != more)
		return Field::FieldMenu(action, value);
	// A range of 0..100 moves by 5; 0..10 would give 0 and moves by 1 instead.
	const int32_t step = std::max((m_nMaximum - m_nMinimum) / MENU_STEPS, 1);
	MoveTo(action == less ? m_nValue - step : m_nValue + step);
	return 1;
}

int32_t ScrollBar::FieldMotion(uint32_t held, float x, float y, float wheel)
{
	if (!m_bDragging)
		return Field::FieldMotion(held, x, y, wheel);
	if (!(held & SELECT_HELD)) // released while a message box had the pointer
		return LetGo();
	MoveTo(x, y);
	return 1;
}

int32_t ScrollBar::FieldMouse(uint32_t code, uint32_t held, uint32_t, float x, float y, float)
{
	if (code != 0)
		return 0;
	if (!(held & SELECT_HELD))
		return LetGo();
	const float place = m_bHorizontal ? GlobalToLocalWidth(x) : GlobalToLocalHeight(y);
	if (place < GetEndLength())
		MoveTo(m_nValue - 1);
	else if (place >= 1 - GetEndLength())
		MoveTo(m_nValue + 1);
	else
	{
		m_bDragging = true;
		gFieldManager->SetMouseCapture(this);
		MoveTo(x, y);
	}
	return 1;
}

int32_t ScrollBar::LetGo()
{
	gFieldManager->ReleaseMouseCapture(this);
	// Returns the old state while clearing it, so a second release answers 0.
	return std::exchange(m_bDragging, false);
}

int32_t ScrollBar::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<ScrollBar> WORDS[] = {
	    {"range", Exactly(3, PASS_ON),
	     [](auto &bar, Arguments in)
	     {
		     bar.m_nMinimum = std::clamp(in.Integer(0), -LARGEST, LARGEST);
		     // Each bound limits what follows, so a range given as 50, 10, 30 becomes 50..50 with
		     // the value 50.
		     bar.m_nMaximum = std::clamp(in.Integer(1), bar.m_nMinimum, LARGEST);
		     bar.m_nValue = std::clamp(in.Integer(2), bar.m_nMinimum, bar.m_nMaximum);
	     }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return Field::HandleCommand(word, arguments, count, result);
}
