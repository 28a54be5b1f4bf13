#pragma once

#include "engine/ui/ImageField.h"

#include <string>

class MovieField;

// A movie over the whole screen. Its end, a key or a click moves the application on, once.
class FSMovieField : public GameMenuField
{
public:
	FSMovieField(Field *parent, const std::string &movie);

	int32_t Init() override; // a movie that cannot be played is passed over
	int32_t FieldIdle() override;
	int32_t FieldKey(int32_t pressed, int32_t code) override;
	bool TakesTyping() const override { return true; } // any key will do
	int32_t FieldMouse(uint32_t code, uint32_t held, uint32_t modifiers, float x, float y, float wheel) override;
	int32_t FieldMenu(int32_t action, int32_t value) override;

private:
	int32_t AdvanceIf(bool condition, uint32_t delay = 0); // the condition, as an event's result

	const std::string m_sMovie;
	MovieField *m_pMovie; // a child
	bool m_bAdvanced = false;
};
