#pragma once

#include "engine/ui/ImageField.h"

#include <vector>

class EditTextField;

// Keys on the screen, for whoever has no real ones. It writes into a text entry of the same page, and can end its
// editing. Real keys go on writing meanwhile.
class KeyboardField : public ImageField
{
public:
	KeyboardField(Field &page, EditTextField &entry);

	int32_t FieldMenu(int32_t action, int32_t value) override;
	int32_t FieldMouse(uint32_t code, uint32_t held, uint32_t modifiers, float x, float y, float wheel) override;

private:
	class Key;

	void Strike(char32_t code);
	void SetCapitals(bool on);

	EditTextField &m_Entry;       // the page's, like this field
	std::vector<Key *> m_Letters; // children
	bool m_bCapitals = true;      // for the next letter
};
