#pragma once

#include "engine/ui/Field.h"

#include <array>
#include <string>

class EditTextField;

// The on-screen half of the script console: a line to type commands into, with what was typed above it.
// It hears the words of "com" that need a screen.
class ConsoleField : public Field
{
public:
	ConsoleField(Field *parent, const KRFLOATRECT &bounds);
	~ConsoleField() override;

	void SetFieldVisible(bool visible) override;
	int32_t FieldIdle() override; // the first one runs the default bindings and the start script
	int32_t FieldRedraw() override;
	int32_t FieldMouse(uint32_t code, uint32_t held, uint32_t modifiers, float x, float y, float wheel) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	static constexpr int LINES = 24;

	void Enter();
	void CompleteName();

	XFont *m_pFont = nullptr;               // one counted use
	EditTextField *m_pLine = nullptr;       // a child; null without a display
	std::array<std::string, LINES> m_Lines; // a ring
	int m_nNewest = 0;
	float m_fLineHeight = 0;
	uint32_t m_nTextColour = 0xFFFFFFFF;
	uint32_t m_nBackgroundColour = 0x00000080;
	std::string m_sBackground = "console";
	int32_t m_nBackground = -1; // texture; one counted use
	bool m_bFirstIdle = true;
	bool m_bCursorWasShown = false;
};
