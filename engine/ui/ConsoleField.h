#pragma once

#include "engine/script/Commander.h"
#include "engine/ui/Field.h"

#include <cstdint>
#include <deque>
#include <string>

class EditTextField;

// The script console on the screen: a line to type commands into, and above it what was typed before. A click on an
// old line brings it back, and so do the arrows.
class ConsoleField : public Field, public ConsoleScreen
{
public:
	ConsoleField(Field *parent, const KRFLOATRECT &bounds);
	~ConsoleField() override;

	void SetFieldVisible(bool visible) override;
	int32_t FieldIdle() override; // the first one runs the default bindings and the start script
	int32_t FieldKey(int32_t pressed, int32_t code) override;
	int32_t FieldMenu(int32_t action, int32_t value) override;
	int32_t FieldMouse(uint32_t code, uint32_t held, uint32_t modifiers, float x, float y, float wheel) override;
	int32_t FieldRedraw() override;

	// The Commander's words
	std::string GetEntry() const override;
	void SetEntry(const char *text) override;
	void SetTextColor(uint32_t colour) override;
	void SetBackgroundColor(uint32_t colour) override { m_nBackgroundColour = colour; }
	void SetBackgroundTexture(const char *name) override;
	void ClearLines() override { m_Lines.clear(); }

private:
	void AcquireBackground();
	void ReleaseBackground();

	XFont *m_pFont;                  // one counted use, or null
	EditTextField *m_pEntry;         // a child
	std::deque<std::string> m_Lines; // the newest last
	int32_t m_nRecalled = 0;         // how many lines back the entry has gone
	float m_fLineHeight;
	uint32_t m_nTextColour = 0xFFFFFFFF;
	uint32_t m_nBackgroundColour = 0x00000080;
	std::string m_sBackground = "console";
	int32_t m_nBackground = -1; // texture; one counted use while the console shows
	bool m_bCursorWasShown = false;
};
