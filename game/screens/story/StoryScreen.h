#pragma once

#include "engine/ui/ImageField.h"

// A screen on the way to a level, which is only looked at. Any key, a click or accepting moves on, once.
class StoryScreen : public GameMenuField
{
public:
	int32_t FieldKey(int32_t pressed, int32_t code) override;
	bool TakesTyping() const override { return true; } // any key will do
	int32_t FieldMouse(uint32_t code, uint32_t held, uint32_t modifiers, float x, float y, float wheel) override;
	int32_t FieldMenu(int32_t action, int32_t value) override;

protected:
	StoryScreen(Field *parent, const char *name);

	virtual void Skip() { Advance(); } // the player has seen enough
	void Advance();

	bool m_bEscapeLoads = true; // it passes over all that is left before the level

private:
	bool m_bAdvanced = false;
};
