/*
 * Runs the start sequence as a state machine, in which SetState() puts up a page, starts the movie
 * or launches the game. FieldIdle() counts a page's ticks and watches for the film's end.
 * FieldRedraw() runs the fades, and the end of the fade-out itself moves on to the legal page.
 * Input can cut the waiting short, with stricter rules for clicks on the strap pages.
 */
#include "game/screens/HalvecsStartScreen.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/RenderUtility.h"
#include "engine/script/Commander.h"
#include "engine/script/TimeManager.h"
#include "engine/settings/KRPreferences.h"
#include "engine/ui/FieldManager.h"
#include "engine/ui/MovieField.h"
#include "game/flow/HalvecsApp.h"
#include "game/screens/Widgets.h"
#include "platform/console/sc.h"
#include "platform/wii/VeltraneEngine.h"

#include <algorithm>
#include <string>

// Init() of a further start screen continues from here: after DONE, GetNextPage() yields SERVICES,
// so the game starts without pages.
uint32_t HalvecsStartScreen::m_dwState = BEFORE_ALL;

namespace
{
constexpr uint32_t TICK = 100; // milliseconds
constexpr int32_t PAGE_TICKS = 50;
constexpr float FADE_MILLISECONDS = 500;

int64_t Now()
{
	return gTimeManager->GetSystemTime().GetValue();
}

std::string InLanguage(const char *picture)
{
	static constexpr const char *LANGUAGES[] = {"German", "French", "Spanish", "Italian", "Dutch"};
	// The console's codes 2 to 6 run from German to Dutch: code 3 picks index 1 and gives
	// "strapA_French". Other codes fall back to English.
	const uint32_t language = SCGetLanguage();
	return std::string(picture) + (language >= 2 && language <= 6 ? LANGUAGES[language - 2] : "English");
}
} // namespace

HalvecsStartScreen::HalvecsStartScreen(Field *parent) : ImageField(parent, "loadingscreen"), m_tFadeStart(Now()) {}

HalvecsStartScreen::~HalvecsStartScreen()
{
	gKRRenderer->SetClearColor(0, 0, 0, 0);
}

int32_t HalvecsStartScreen::Init()
{
	SetFieldIdle(TICK, true);
	// The limit lies just above 4/3. At 16:9, 0.75 of the width gives 1.778 * 0.75 = 1.333, with
	// an eighth of the screen free on either side.
	if (gVeltraneEngine->GetDisplayAspect() > 1.334f)
		ResizeField(0.125f, 0, 0.75f, 1); // the pages are 4:3
	gVeltraneEngine->SetBrightness(1);
	gFieldManager->SetKeyCapture(this);
	gFieldManager->SetMouseCapture(this);
	m_pMovie = new MovieField;
	m_pMovie->SetFieldParent(this);
	m_pMovie->SetFieldVisible(false);
	AdvanceState();
	return 1;
}

void HalvecsStartScreen::SetState(uint32_t state)
{
	// Stored before the switch: PlayOpeningMovie() may call AdvanceState() from inside it, which
	// must already see MOVIE to reach SERVICES.
	m_dwState = state;
	switch (state)
	{
	case STRAP_A:
		m_tFadeStart = Now();
		ShowPage(InLanguage("strapA_").c_str(), false);
		break;
	case STRAP_B:
		ShowPage(InLanguage("strapB_").c_str(), true);
		break;
	case LEGAL:
		ShowPage("legal_screen_wii", true);
		break;
	case FIRST_LOGO:
		ShowPage("veltrane_logo", true);
		break;
	case SECOND_LOGO:
		ShowPage("yurtel_logo", true);
		break;
	case MOVIE:
		PlayOpeningMovie();
		break;
	case SERVICES:
		m_dwState = DONE;
		StartGame();
		break;
	}
}

void HalvecsStartScreen::ShowPage(const char *picture, bool accept)
{
	LoadImage(picture);
	m_nTicksLeft = PAGE_TICKS;
	m_bMayAccept = accept;
}

void HalvecsStartScreen::PlayOpeningMovie()
{
	if (!m_pMovie->Init("OpeningMovie", true))
	{
		AdvanceState();
		return;
	}
	ResizeField(0, 0, 1, 1); // unlike the pages it is wide
	PlaceFilm(*m_pMovie);
	m_pMovie->Play();
	m_pMovie->SetFieldVisible(true);
	m_bMoviePlaying = true;
	m_bMayAccept = true;
}

void HalvecsStartScreen::EndMovie()
{
	if (!m_bMoviePlaying)
		return;
	m_bMoviePlaying = false;
	m_pMovie->ReleaseMovie();
	m_pMovie->SetFieldVisible(false);
}

void HalvecsStartScreen::StartGame()
{
	// A key pressed after DONE leads here again through SERVICES; the flag stops this screen from
	// starting the managers twice.
	if (m_bGameStarted)
		return;
	m_bGameStarted = true;
	gAudioManager->MainStartup();
	gHalvecsApp->InitGameManagers();
	gAudioManager->MenuEnableMusic(true);
	gCommander->AddEvent("app.mainmenu()");
	gVeltraneEngine->SetBrightnessFromPref(gPreferences.GetPref(PREF_VIDEO, PREF_VIDEO_BRIGHTNESS));
	gPreferences.ApplyVideoPrefs();
}

void HalvecsStartScreen::AdvanceState()
{
	// Without input the strap pages run A, B, A, B at 50 ticks each, which uses up the 200 strap
	// ticks, and the end of the last one starts the fade-out. FieldIdle() calls again on each tick
	// of that fade; without the m_bFadingOut test the start time would move along and the fade
	// would never end.
	if (m_dwState >= LEGAL)
		SetState(GetNextPage());
	else if (m_nStrapTicksLeft >= 1) // the two strap pages take turns until their time has run out
		SetState(m_dwState == STRAP_A ? STRAP_B : STRAP_A);
	else if (!m_bFadingOut)
	{
		m_tFadeStart = Now();
		m_bFadingOut = true;
	}
}

int32_t HalvecsStartScreen::FieldIdle()
{
	if (m_bMoviePlaying)
	{
		if (m_pMovie->IsOver())
		{
			EndMovie();
			AdvanceState();
		}
		return 0;
	}
	if (m_dwState < MOVIE)
	{
		--m_nStrapTicksLeft;
		if (--m_nTicksLeft <= 0)
		{
			AdvanceState();
			return 0;
		}
	}
	m_bMayAccept = true;
	return 0;
}

int32_t HalvecsStartScreen::FieldRedraw()
{
	// Before anything is drawn: the bars beside the page must fade with it.
	if (m_bFadingIn)
		FadeIn();
	else if (m_bFadingOut)
		FadeOut();

	ClearPicture();
	if (m_bMoviePlaying)
		return Field::FieldRedraw();
	if (m_dwState == DONE)
		return 1;
	ImageField::FieldRedraw();
	if (m_bFadingIn || m_bFadingOut)
		gRenderUtility->DrawScreenSpaceDarkeningPolygon(m_fFadeLevel, m_fFadeLevel, m_fFadeLevel, 1);
	return 1;
}

// The level follows the clock, not the frames: 250 milliseconds in, it is 0.5. The page's ticks
// start afresh at the end, so the fade doesn't shorten its 5 seconds.
void HalvecsStartScreen::FadeIn()
{
	const float faded = static_cast<float>(Now() - m_tFadeStart) / FADE_MILLISECONDS;
	m_fFadeLevel = std::clamp(faded, 0.0f, 1.0f);
	if (faded <= 1)
		return;
	m_bFadingIn = false;
	m_nTicksLeft = PAGE_TICKS;
	if (!m_tClickAllowed)
		m_tClickAllowed = Now() + 1000;
}

void HalvecsStartScreen::FadeOut()
{
	const float faded = static_cast<float>(Now() - m_tFadeStart) / FADE_MILLISECONDS;
	m_fFadeLevel = std::clamp(1 - faded, 0.0f, 1.0f);
	if (faded <= 1)
		return;
	m_bFadingOut = false;
	SetState(GetNextPage());
}

// On a wide screen the pages leave bars at the sides, which match them.
void HalvecsStartScreen::ClearPicture() const
{
	const auto grey = static_cast<uint8_t>(m_fFadeLevel * 255);
	if (m_dwState < LEGAL)
		gKRRenderer->SetClearColor(255, grey, grey, grey);
	else if (m_dwState == FIRST_LOGO)
		gKRRenderer->SetClearColor(255, 0, 75, 142);
	else if (m_dwState == SECOND_LOGO)
		gKRRenderer->SetClearColor(255, 255, 255, 255);
	else
		gKRRenderer->SetClearColor(255, 0, 0, 0);
	// The bars lie outside this field's viewport, so the clear uses the application's; the field's
	// own is put back for the drawing that follows.
	const KRVIEWPORT own = gKRRenderer->GetViewport();
	gKRRenderer->SetViewport(gHalvecsApp->GetViewport());
	gKRRenderer->Clear(true, false);
	gKRRenderer->SetViewport(own);
}

// The strap pages count as one.
uint32_t HalvecsStartScreen::GetNextPage()
{
	return m_dwState < LEGAL ? LEGAL : m_dwState < SERVICES ? m_dwState + 1 : SERVICES;
}

void HalvecsStartScreen::SkipPage()
{
	// A fade-out left running would call SetState() once more at its end and pass over a further
	// page.
	m_bFadingIn = m_bFadingOut = false;
	EndMovie();
	SetState(GetNextPage());
}

int32_t HalvecsStartScreen::FieldKey(int32_t pressed, int32_t)
{
	if (pressed)
		SkipPage();
	return 1;
}

int32_t HalvecsStartScreen::FieldMenu(int32_t action, int32_t value)
{
	if (!IsAccept(action))
		return ImageField::FieldMenu(action, value);
	if (!m_bMayAccept)
		return 1;
	EndMovie();
	AdvanceState();
	return 1;
}

int32_t HalvecsStartScreen::FieldMouse(uint32_t, uint32_t held, uint32_t, float, float, float)
{
	if (!(held & ~POINTER_INSIDE))
		return 1;
	if (m_dwState > STRAP_B)
		SkipPage();
	else if (!m_bFadingIn && Now() >= m_tClickAllowed)
	{
		// With no strap ticks left, AdvanceState() chooses the fade-out instead of the other strap
		// page.
		m_nStrapTicksLeft = 0;
		AdvanceState();
	}
	return 1; // also when it came too early: nobody else shall take it for an answer
}
