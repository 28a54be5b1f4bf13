/*
 * Lets the player step through a list of entries, with the label showing the selected one. Menu
 * actions and clicks go through Step, which asks GetNeighbour where to go and hands over to
 * Select. Select shows the entry, queues its line and tells the parent; ShowByKey changes the
 * display alone. The selection is -1 until the first entry is added.
 */
#include "engine/ui/CycleField.h"

#include "engine/script/Variable.h"
#include "engine/script/Words.h"
#include "engine/settings/KRLanguageStrings.h"
#include "engine/ui/FieldManager.h"
#include "engine/ui/ImageArray.h"
#include "engine/ui/TextField.h"

#include <algorithm>

namespace
{
// In the order of the sheet's cells.
enum CycleCell : int32_t
{
	CYCLE_REST,
	CYCLE_SELECTED,
	CYCLE_LEFT,
	CYCLE_RIGHT
};
constexpr float ARROW = 28; // pixels of a 1024 x 768 screen
} // namespace

CycleField::CycleField() : m_pLabel(new TextField)
{
	m_pLabel->SetFormat(TEXT_CENTER);
	m_pLabel->SetFieldParent(this);
}

CycleField::~CycleField() = default;

int32_t CycleField::Init()
{
	m_pSheet = std::make_unique<ImageArray>("cycle");
	AddToMenu();
	return m_pLabel->Init();
}

void CycleField::AddEntry(const char *key, const char *label, const char *line)
{
	// The key must not be null, for it becomes a std::string. The label is translated once, here,
	// and is later passed on as plain text.
	m_Entries.push_back({key, Translate(label), line ? line : ""});
	if (m_nSelected >= 0)
		return;
	// The first entry is shown at once, but its line is not queued, since nobody has chosen it.
	m_nSelected = 0;
	m_pLabel->SetText(m_Entries[0].label.c_str(), false);
}

void CycleField::Select(int32_t index, bool force)
{
	// Show comes last because it changes the selection. It also refuses an index outside the list,
	// so the access below stays within it.
	if ((index == m_nSelected && !force) || !Show(index))
		return;
	Queue(m_Entries[index].line);
	TellParent("cycle");
}

void CycleField::SelectByKey(const char *key)
{
	Select(Find(key), false);
}

void CycleField::ShowByKey(const char *key)
{
	Show(Find(key));
}

int32_t CycleField::Find(const char *key) const
{
	// Letter case counts here, and the first of equal keys is found. The -1 for an unknown key
	// needs no test in the callers, as Show refuses it.
	const auto found = std::ranges::find(m_Entries, key, &Entry::key);
	return found == m_Entries.end() ? -1 : static_cast<int32_t>(found - m_Entries.begin());
}

bool CycleField::Show(int32_t index)
{
	if (index < 0 || index >= std::ssize(m_Entries))
		return false;
	m_nSelected = index;
	m_pLabel->SetText(m_Entries[index].label.c_str(), false);
	return true;
}

int32_t CycleField::GetNeighbour(int32_t step) const
{
	const int32_t count = static_cast<int32_t>(m_Entries.size());
	// Of two entries, 0 leads to 1 and 1 to 0 for either step. Of three, 2 + 1 = 3 is behind the
	// end and gives -1, and 0 - 1 is negative by itself. An empty list gives a negative result
	// too, so callers test for less than 0.
	const int32_t neighbour = count == 2 ? 1 - m_nSelected : m_nSelected + step;
	return neighbour < count ? neighbour : -1;
}

void CycleField::Step(int32_t step)
{
	const int32_t neighbour = GetNeighbour(step);
	if (neighbour < 0)
		return;
	// Only a step that leads somewhere is heard.
	PlayMenuSound("mn_fx_4click");
	Select(neighbour, false);
}

int32_t CycleField::FieldRedraw()
{
	if (m_pSheet)
	{
		UseViewport();
		const float width = ScaledPixelsToFieldWidth1024x768(ARROW) * FieldManager::GetWideScreenFactor();
		const float height = ScaledPixelsToFieldHeight1024x768(ARROW);
		const float top = (1 - height) / 2;
		const uint32_t colour = IsSelected() ? Look::ACCENT : Look::QUIET_TEXT;
		m_pSheet->DrawFrame(IsSelected() ? CYCLE_SELECTED : CYCLE_REST, {0, 0, 1, 1}, GetViewport());
		// An arrow is missing where a step would lead nowhere, so a pair of entries has both.
		if (GetNeighbour(-1) >= 0)
			m_pSheet->DrawImage(CYCLE_LEFT, {top, 0, top + height, width}, colour);
		if (GetNeighbour(1) >= 0)
			m_pSheet->DrawImage(CYCLE_RIGHT, {top, 1 - width, top + height, 1}, colour);
	}
	m_pLabel->SetTextColor(IsFieldEnabled() ? Look::TEXT : Look::DISABLED_TEXT);
	return Field::FieldRedraw();
}

int32_t CycleField::FieldMenu(int32_t action, int32_t value)
{
	switch (action)
	{
	case MENU_LEFT:
		Step(-1);
		return 1;
	case MENU_RIGHT:
	case MENU_ACCEPT:
	case MENU_ACCEPT_TOO:
		// Accept goes forwards like the right arrow. At the end of a longer row nothing changes,
		// yet the action counts as handled.
		Step(1);
		return 1;
	}
	return Field::FieldMenu(action, value);
}

int32_t CycleField::FieldMouse(uint32_t code, uint32_t held, uint32_t, float x, float, float)
{
	if (!IsClick(code, held))
		return 0;
	// Each half of the field counts as its arrow, not just the picture.
	Step(GlobalToLocalWidth(x) < 0.5f ? -1 : 1);
	return 1;
}

int32_t CycleField::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<CycleField> WORDS[] = {
	    {"entry",
	     {2, 3, PASS_ON},
	     [](auto &cycle, Arguments in)
	     { cycle.AddEntry(in.Text(0).c_str(), in.Text(1).c_str(), in.Has(2) ? in.Text(2).c_str() : nullptr); }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return Field::HandleCommand(word, arguments, count, result);
}
