/*
 * Adds a two-state mark to a button: each press turns the state over and then does what the button
 * does. Drawing moves the label aside, lets the button draw itself, and puts the mark on top.
 */
#include "engine/ui/CheckBox.h"

#include "engine/ui/FieldManager.h"
#include "engine/ui/ImageArray.h"
#include "engine/ui/TextField.h"

namespace
{
constexpr float MARK_SIZE = 28; // pixels of a 1024 x 768 screen
constexpr float MARK_LEFT = 10;
} // namespace

CheckBox::CheckBox() = default;

CheckBox::~CheckBox() = default;

int32_t CheckBox::Init()
{
	LoadMarks("checkbox");
	return ButtonField::Init();
}

void CheckBox::LoadMarks(const char *sheet)
{
	m_pMarks = std::make_unique<ImageArray>(sheet);
}

void CheckBox::Press()
{
	// The state turns first, so that it is already the new one when the button's line is queued.
	m_bChecked = !m_bChecked;
	ButtonField::Press();
}

int32_t CheckBox::FieldRedraw()
{
	const float left = ScaledPixelsToFieldWidth1024x768(MARK_LEFT);
	const float width = ScaledPixelsToFieldWidth1024x768(MARK_SIZE) * FieldManager::GetWideScreenFactor();
	const float height = ScaledPixelsToFieldHeight1024x768(MARK_SIZE);
	// The button's constructor centred the label. Here it starts behind the mark with equal gaps:
	// 10 + 28 + 10 = 48 pixels at a wide screen factor of 1.
	GetLabel().SetFormat(TEXT_LEFT);
	GetLabel().ResizeField(2 * left + width, 0, 1, 1);

	const int32_t result = ButtonField::FieldRedraw();
	if (m_pMarks)
	{
		UseViewport();
		const float top = (1 - height) / 2;
		// The state serves as the cell number, false for 0 and true for 1.
		m_pMarks->DrawImage(m_bChecked, {top, left, top + height, left + width},
		                    IsFieldEnabled() ? 0xFFFFFFFF : 0xFFFFFF50);
	}
	return result;
}
