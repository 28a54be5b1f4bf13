/*
 * Runs the on-screen console: it keeps the lines that were entered, brings them back by arrow or
 * click, and queues commands that make the Commander work on the entry. The Commander reaches back
 * through the ConsoleScreen methods, for which the constructor registers this field and the
 * destructor removes it. Showing the console takes the background texture, the input capture, the
 * cursor and the key bindings, and hiding gives them back. Both ways go through SetFieldVisible,
 * which must stay balanced.
 */
#include "engine/ui/ConsoleField.h"

#include "engine/app/PlatformApp.h"
#include "engine/files/KRStdio.h"
#include "engine/foundation/Numbers.h"
#include "engine/render/RenderUtility.h"
#include "engine/render/fonts/XFont.h"
#include "engine/render/textures/TextureManager.h"
#include "engine/ui/EditTextField.h"
#include "engine/ui/FieldManager.h"
#include "platform/wii/InputManager.h"
#include "platform/wii/MouseDevice.h"

#include <algorithm>

namespace
{
// With the entry below them, 24 lines make 25 rows of 11.2 pixels, which is 280 of the screen's
// 480.
constexpr int32_t MAX_LINES = 24;
constexpr int32_t MAX_ENTRY = 511;   // what the Commander takes as one line
constexpr float LINE_HEIGHT = 11.2f; // pixels of a 640 x 480 screen
} // namespace

ConsoleField::ConsoleField(Field *parent, const KRFLOATRECT &bounds) : m_pFont(gXFontManager->GetXFont("arial", 12))
{
	SetFieldParent(parent);
	// The bounds are set before the line height is worked out, because that height is a share of
	// this field's own.
	ResizeField(bounds.left, bounds.top, bounds.right - bounds.left, bounds.bottom - bounds.top);
	m_fLineHeight = ScaledPixelsToFieldHeight(LINE_HEIGHT);
	m_pEntry = new EditTextField("", m_pFont, m_nTextColour, MAX_ENTRY, true);
	m_pEntry->SetFieldParent(this);
	m_pEntry->ResizeField(0, 1 - m_fLineHeight, 1, m_fLineHeight);
	SetFieldIdle(0, true);
	gCommander->SetScreen(this);
}

ConsoleField::~ConsoleField()
{
	// The Commander must let go of this screen before its parts are released.
	gCommander->SetScreen(nullptr);
	ReleaseBackground();
	if (m_pFont)
		gXFontManager->ReleaseXFont(m_pFont);
}

int32_t ConsoleField::FieldIdle()
{
	if (gInputManager)
		gInputManager->LoadBindings("default");
	const std::string script = std::string(gPlatformApp->GetApplicationName()) + ".txt";
	// The start script is optional: without one, nothing is run.
	if (KRFileExists(script.c_str()))
		gCommander->RunFile(script.c_str(), false);
	return 1;
}

void ConsoleField::SetFieldVisible(bool visible)
{
	// A second show in a row would save the cursor as shown, though the console itself had turned
	// it on, and hiding would then leave it on. It would also take the capture and the bindings
	// twice.
	if (visible == IsFieldVisible())
		return;
	Field::SetFieldVisible(visible);
	if (visible)
	{
		AcquireBackground();
		AddMessageBoxCapture(); // nothing under the console hears of what is typed and clicked here
		m_pEntry->SetEditNow();
	}
	else
	{
		ReleaseBackground();
		RemoveMessageBoxCapture();
		m_pEntry->SetEditActive(false);
	}
	if (!gInputManager)
		return;
	if (visible)
	{
		m_bCursorWasShown = gMouseDevice->ShowCursor(true);
		gInputManager->LoadBindings("commander");
	}
	else
	{
		gMouseDevice->ShowCursor(m_bCursorWasShown);
		gInputManager->UnloadBindings("commander");
	}
}

void ConsoleField::AcquireBackground()
{
	// Letting go first keeps the count at one use when the texture is changed while the console
	// shows.
	ReleaseBackground();
	if (!m_sBackground.empty())
		m_nBackground = gTextureManager->AcquireTexture(m_sBackground.c_str());
}

void ConsoleField::ReleaseBackground()
{
	if (m_nBackground >= 0)
		gTextureManager->ReleaseTexture(m_nBackground);
	m_nBackground = -1;
}

int32_t ConsoleField::FieldKey(int32_t pressed, int32_t code)
{
	if (!pressed)
		return 0;
	if (code == '\t')
		Queue("com.tabk()");
	else if (code == '\r')
	{
		// The line is remembered here, but the entry is left alone, for the queued command still
		// has to read it.
		m_Lines.push_back(GetEntry());
		if (m_Lines.size() > MAX_LINES)
			m_Lines.pop_front();
		m_nRecalled = 0;
		Queue("com.enter()");
	}
	else if (code == KEY_ESCAPE)
		SetFieldVisible(false);
	else
		return 0;
	return 1;
}

int32_t ConsoleField::FieldMenu(int32_t action, int32_t)
{
	if (action == MENU_BACK)
		SetFieldVisible(false);
	if (action != MENU_UP && action != MENU_DOWN)
		return 1;
	const auto lines = static_cast<int32_t>(m_Lines.size());
	// With three lines, the first step up gives 1 and so m_Lines[2], the newest; 3 gives
	// m_Lines[0] and is the limit. Back at 0 the entry is emptied.
	m_nRecalled = std::clamp(m_nRecalled + (action == MENU_UP ? 1 : -1), 0, lines);
	SetEntry(m_nRecalled ? m_Lines[lines - m_nRecalled].c_str() : "");
	return 1;
}

int32_t ConsoleField::FieldMouse(uint32_t code, uint32_t held, uint32_t, float, float y, float)
{
	if (code != 0)
		return 0; // it comes back as a menu action
	if (!(held & SELECT_HELD))
		return 1;
	// With a line height of 0.025, a click at 0.96 of the field's height gives 0.04 / 0.025 = 1.6,
	// so row 1, the newest line.
	const int32_t row = ToSInt32((1 - GlobalToLocalHeight(y)) / m_fLineHeight); // 0 is the entry
	if (row >= 1 && row <= static_cast<int32_t>(m_Lines.size()))
		SetEntry(m_Lines[m_Lines.size() - row].c_str());
	return 1;
}

int32_t ConsoleField::FieldRedraw()
{
	UseViewport();
	if (m_nBackground >= 0)
		gRenderUtility->DrawScreenSpacePolygon(m_nBackground, nullptr, nullptr, m_nBackgroundColour);
	const float left = ScaledPixelsToFieldWidth1024x768(Look::MARGIN);
	// Three lines and the entry need four rows, so the first line starts four line heights above
	// the bottom and the last one ends where the entry begins.
	float top = 1 - m_fLineHeight * static_cast<float>(m_Lines.size() + 1);
	for (const std::string &line : m_Lines)
	{
		if (m_pFont)
			m_pFont->DrawText(line.c_str(), static_cast<int32_t>(line.size()), {top, left, top + m_fLineHeight, 1},
			                  XFONT_LEFT | XFONT_SINGLE_LINE, m_nTextColour);
		top += m_fLineHeight;
	}
	return Field::FieldRedraw();
}

std::string ConsoleField::GetEntry() const
{
	return m_pEntry->GetText();
}

void ConsoleField::SetEntry(const char *text)
{
	m_pEntry->SetText(text);
	m_pEntry->SetEditNow();
}

void ConsoleField::SetTextColor(uint32_t colour)
{
	m_nTextColour = colour;
	m_pEntry->SetTextColor(colour);
}

void ConsoleField::SetBackgroundTexture(const char *name)
{
	m_sBackground = name;
	// While hidden only the name is kept, and the next show acquires the texture.
	if (IsFieldVisible())
		AcquireBackground();
}
