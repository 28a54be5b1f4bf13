#pragma once

#include "engine/ui/Field.h"

#include <memory>
#include <string>
#include <vector>

class ImageArray;

// Steps through labelled entries. A new choice queues the entry's line and "parent.cycle(name)".
class CycleField : public Field
{
public:
	CycleField();
	~CycleField() override;

	void AddEntry(const char *key, const char *label, const char *line); // the label is a language key
	int32_t GetEntryCount() const { return static_cast<int32_t>(m_Entries.size()); }
	void Select(int32_t index, bool force); // queues nothing for the entry that is selected, unless forced
	void SelectByKey(const char *key);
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

	std::vector<Entry> m_Entries;
	int32_t m_nSelected = -1;
	std::unique_ptr<ImageArray> m_pSheet;
};
