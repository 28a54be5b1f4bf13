/*
 * Runs the whole program inside a test and plays its user. Game starts the app and drives it
 * through Frame, which feeds one controller sample and then runs the main loop once; waiting,
 * pressing and pointing are built on that and share one pointer position. NewPlayer gives the
 * program a save folder of its own for as long as the test lasts.
 */
#include "tests/GameFixture.h"

#include "engine/files/KRAssetManager.h"
#include "engine/files/KRURLIndex.h"
#include "engine/script/Commander.h"
#include "engine/settings/KRPreferences.h"
#include "engine/ui/UIStateManager.h"
#include "platform/console/console.h"
#include "platform/console/kpad.h"
#include "tests/TestFolders.h"

#include <cstdlib>

// As the base of Game this runs before the member app is constructed, so the app already finds the
// cleared preferences and the chosen start page.
FreshStart::FreshStart(uint32_t startPage)
{
	ConsoleDropDrawing(true);
	KPADReset();
	gPreferences = {};
	HalvecsStartScreen::m_dwState = startPage;
}

Game::Game(uint32_t startPage) : FreshStart(startPage)
{
	EXPECT_EQ(app.InitApp(""), 0);
	Wait(startPage == HalvecsStartScreen::SERVICES ? 100 : 0);
	if (app.GetAppMode() != eHALVECS_SP_MANAGE_DOSSIER)
		return;
	// Reached only if the program has stopped at the dossier page; it is sent on to the main menu
	// and given time to arrive.
	app.RequestMode(eHALVECS_MAIN_MENU);
	Wait(50);
}

// Every frame is fed, or it would read the mouse of an earlier test.
void Game::Frame(uint32_t pressed, uint32_t released, bool fromKeys)
{
	KPADFeed(0, {{.held = pressed,
	              .pressed = pressed,
	              .released = released,
	              .fromKeys = fromKeys,
	              .x = m_fPointerX,
	              .y = m_fPointerY}});
	app.MainLoop();
}

void Game::Wait(int64_t milliseconds)
{
	// A long step skips 84 and leaves 16 to the frame. Counting 16 for each frame, Wait(250) takes
	// two long steps to 200, then four plain frames, and ends at 264.
	constexpr int64_t STEP = 100, FRAME = 16;
	const int64_t until = ConsoleClock::Now() + milliseconds;
	do
	{
		if (until - ConsoleClock::Now() > STEP)
			ConsoleClock::Advance(STEP - FRAME);
		Frame();
	} while (ConsoleClock::Now() < until);
}

void Game::Press(uint32_t button, bool fromKeys)
{
	// Press and release go into separate frames, so that the program sees the button held in
	// between.
	Frame(button, 0, fromKeys);
	Frame(0, button, fromKeys);
	Wait(50);
}

void Game::Point(const char *name, float across)
{
	const auto *field = dynamic_cast<Field *>(gCommander->FindCommandHandler(name));
	ASSERT_TRUE(field && field->IsShown()) << name;
	const KRVIEWPORT &place = field->GetViewport();
	// Turns pixels into the pointer's range of -1 to 1: on a display 640 wide, pixel 160 becomes
	// -0.5 and pixel 320 becomes 0.
	const auto toPointer = [](float pixels, uint32_t whole) { return 2 * pixels / static_cast<float>(whole) - 1; };
	m_fPointerX =
	    toPointer(static_cast<float>(place.x) + across * static_cast<float>(place.width), app.GetDisplayWidth());
	m_fPointerY =
	    toPointer(static_cast<float>(place.y) + 0.5f * static_cast<float>(place.height), app.GetDisplayHeight());
	m_fPointerX += 0.02f; // also whoever is there already moves his hand
	Frame();
	m_fPointerX -= 0.02f;
	Frame();
}

void Game::Click(const char *name, float across)
{
	Point(name, across);
	Press(KPADA, false);
}

void Game::Run(const std::string &line)
{
	gCommander->ParseCommandLine(line.c_str());
	Frame();
}

std::string Game::GetPage() const
{
	// A current UI state wins over the screen; with neither, the answer is empty.
	if (const auto *state = GetUIStateManager()->GetCurrentState())
		return state->name;
	return app.GetCurrentScreen() ? app.GetCurrentScreen()->GetFieldName() : "";
}

void Game::PutAsset(const char *kind, const char *name, std::string_view bytes)
{
	const KRURL locator(name, bytes.data(), static_cast<uint32_t>(bytes.size()), nullptr);
	KRURLIndex *library = new KRURLIndex("test");
	library->ProvideVolume(kind, "")->AddURL(&locator);
	gAssetManager->AddInputLibrary(library, -1); // before the disc's
	library->Release();
}

// Both variables must be set by now, as a std::string cannot be made from a null pointer.
NewPlayer::NewPlayer()
    : m_sDisc(getenv("HALVECS_DISC")), m_sEarlierSave(getenv("HALVECS_SAVE")), m_Save(MakeTemporaryFolder())
{
	UseFolders(m_sDisc, m_Save);
}

NewPlayer::~NewPlayer()
{
	// The earlier folder is put back before the temporary one is deleted, so the program is not
	// left pointing at a folder that has gone.
	UseFolders(m_sDisc, m_sEarlierSave);
	std::filesystem::remove_all(m_Save);
}
