#include "game/screens/profiles/KeyboardField.h"

#include "engine/foundation/KRScan.h"
#include "engine/ui/ButtonField.h"
#include "engine/ui/EditTextField.h"
#include "engine/ui/FieldManager.h"
#include "game/screens/Widgets.h"

#include <string_view>

namespace
{
constexpr char32_t SHIFT = 1, ERASE = '\b', DONE = '\r';
constexpr std::u32string_view CHARACTERS = U"ABCDEFGHIJKLMNOPQRSTUVWXYZÄÖÜÉ1234567890";
constexpr size_t COLUMNS = 10;
constexpr float MARGIN = 26, PITCH_ACROSS = 60, PITCH_DOWN = 76, GAP = 6;

Place GetKeyPlace(size_t row, size_t column, size_t columns = 1)
{
	return {MARGIN + PITCH_ACROSS * static_cast<float>(column), MARGIN + PITCH_DOWN * static_cast<float>(row),
	        PITCH_ACROSS * static_cast<float>(columns) - GAP, PITCH_DOWN - GAP};
}

// The small letters of Latin-1 lie as far behind their capitals as those of ASCII.
char32_t ToCase(char32_t capital, bool capitals)
{
	return capital >= 'A' && !capitals ? capital + ('a' - 'A') : capital;
}

std::string Latin1ToUTF8(char32_t code)
{
	if (code < 0x80)
		return {static_cast<char>(code)};
	return {static_cast<char>(0xC0 | code >> 6), static_cast<char>(0x80 | (code & 0x3F))};
}
} // namespace

class KeyboardField::Key : public ButtonField
{
public:
	Key(KeyboardField &keyboard, char32_t code, Place place)
	    : ButtonField(StrFormat("key_%u", code)), m_Keyboard(keyboard), m_nCode(code)
	{
		SetFieldParent(&keyboard);
		MoveTo(*this, place);
		Init();
	}

	void ShowCase(bool capitals) { SetText(Latin1ToUTF8(ToCase(m_nCode, capitals)).c_str(), false); }

	void Press() override
	{
		ButtonField::Press();
		m_Keyboard.Strike(m_nCode);
	}

private:
	KeyboardField &m_Keyboard;
	const char32_t m_nCode;
};

KeyboardField::KeyboardField(Field &page, EditTextField &entry) : ImageField(&page, "keyboardfield"), m_Entry(entry)
{
	static constexpr struct
	{
		char32_t code;
		const char *label;
		size_t column, columns;
	} LAST_ROW[] = {
	    {SHIFT, "key_shift", 0, 2}, {' ', "key_space", 2, 3}, {ERASE, "key_erase", 5, 2}, {DONE, "key_done", 7, 3}};

	MoveTo(*this, {24, 160, 646, 422});
	LoadImage("keyboard_frame");
	for (size_t i = 0; i < CHARACTERS.size(); ++i)
		m_Letters.push_back(new Key(*this, CHARACTERS[i], GetKeyPlace(i / COLUMNS, i % COLUMNS)));
	for (const auto &key : LAST_ROW)
		(new Key(*this, key.code, GetKeyPlace(CHARACTERS.size() / COLUMNS, key.column, key.columns)))
		    ->SetText(key.label, true);
	SetCapitals(true);
	gFieldManager->SetMouseCapture(this);
}

void KeyboardField::SetCapitals(bool on)
{
	m_bCapitals = on;
	for (Key *key : m_Letters)
		key->ShowCase(on);
}

void KeyboardField::Strike(char32_t code)
{
	if (code == SHIFT)
		return SetCapitals(!m_bCapitals);
	m_Entry.FieldKey(1, static_cast<int32_t>(ToCase(code, m_bCapitals)));
	SetCapitals(m_Entry.GetText().empty() || m_Entry.GetText().back() == ' ');
}

int32_t KeyboardField::FieldMenu(int32_t action, int32_t)
{
	if (action == MENU_BACK)
		Strike(DONE);
	return 1;
}

// A click beside it puts it away, and means what lies there.
int32_t KeyboardField::FieldMouse(uint32_t code, uint32_t held, uint32_t modifiers, float x, float y, float wheel)
{
	if (!IsClick(code, held))
		return 0;
	if (held & POINTER_INSIDE)
		return 1;
	Strike(DONE);
	gFieldManager->ReleaseMouseCapture(this);
	gFieldManager->ProcessFieldMouse(code, held, modifiers, x, y, wheel);
	if (gFieldManager->GetKeyCapture() == &m_Entry) // the name again
		gFieldManager->SetMouseCapture(this);
	return 1;
}
