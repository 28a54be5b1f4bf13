#pragma once

#include "engine/ui/ImageField.h"

#include <array>
#include <vector>

class ScrollBar;
class TextField;

// A level's time line: who fired how much, through a window of five minutes, with a dot for each event that it has a
// picture or words for.
class TimeTag : public GameMenuField
{
public:
	using GameMenuField::GameMenuField;

	int32_t Init() override;
	void Select(int32_t event); // nothing for -1
	void SelectNext() { Step(1); }
	void SelectPrev() { Step(-1); }

	int32_t FieldRedraw() override;
	int32_t FieldMenu(int32_t action, int32_t value) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
	int32_t GetConsoleVariable(const char *name, Variable *variable) override; // "window", "event"

private:
	static constexpr int32_t WINDOW_MINUTES = 5;

	void BuildInfoTable();
	int32_t GetWindowStart() const; // minutes
	bool MoveWindow(int32_t start); // false at the ends
	void Step(int32_t direction);
	float GetMinutesInWindow(int32_t event) const;

	void WriteMinutes();
	void DrawTimeTags();
	void UpdateIcon();
	void DrawFiringLines() const;

	// Children
	ScrollBar *m_pScrollBar = nullptr;
	ImageField *m_pGraphArea = nullptr;
	ImageField *m_pIcon = nullptr;
	std::vector<ImageField *> m_Dots; // by event
	std::array<TextField *, WINDOW_MINUTES> m_Minutes = {};
	TextField *m_pEventText = nullptr;

	int32_t m_nSelected = -1;
};
