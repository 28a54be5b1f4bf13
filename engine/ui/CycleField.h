#pragma once

#include "engine/ui/Field.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class ImageArray;
class TextField;

// Shows one of several labelled entries between two arrows. A new choice queues the entry's line and
// "parent.cycle(name)".
class CycleField : public Field
{
public:
	CycleField();
	~CycleField() override;

	int32_t Init() override; // for layouts: the usual look, and a place in the page's menu ring
	void AddEntry(const char *key, const char *label, const char *line); // the label is a language key
	void Select(int32_t index, bool force); // with force also what is selected already queues its lines
	void SelectByKey(const char *key);
	void ShowByKey(const char *key);                    // queues nothing: for a page that shows what it has been told
	int32_t GetSelected() const { return m_nSelected; } // -1 without entries

	int32_t FieldRedraw() override;
	int32_t FieldMenu(int32_t action, int32_t value) override;
	int32_t FieldMouse(uint32_t code, uint32_t held, uint32_t modifiers, float x, float y, float wheel) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	struct Entry
	{
		std::string key, label, line;
	};

	int32_t Find(const char *key) const; // -1 for none
	bool Show(int32_t index);            // false for no entry
	// Two entries are a switch, and turn into each other either way. A longer row has ends: one press too many must not
	// lead from the easiest to the hardest.
	int32_t GetNeighbour(int32_t step) const; // -1 behind an end
	void Step(int32_t step);

	std::unique_ptr<ImageArray> m_pSheet; // cells: at rest, selected, arrow to the left, arrow to the right
	TextField *m_pLabel;                  // a child
	std::vector<Entry> m_Entries;
	int32_t m_nSelected = -1;
};
