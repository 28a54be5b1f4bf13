#include "game/flow/HalvecsApp.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/script/Commander.h"
#include "engine/settings/KRLanguageStrings.h"
#include "engine/ui/PopupMessageField.h"
#include "engine/ui/UIStateManager.h"
#include "game/flow/campaign/Dossier.h"
#include "game/flow/campaign/GameData.h"
#include "game/screens/BaseField.h"
#include "game/screens/FSMovieField.h"
#include "game/screens/HalvecsStartScreen.h"
#include "game/screens/menus/MainMenu.h"
#include "game/screens/menus/SPGameMenu.h"
#include "game/screens/menus/SPGameStartup.h"
#include "game/screens/menus/SPLoadMissionMenu.h"
#include "game/screens/menus/TutorialMenu.h"
#include "game/screens/options/SPSettings.h"
#include "game/screens/profiles/DossierManageField.h"
#include "game/screens/profiles/FaceSelection.h"
#include "game/screens/reports/AfterActionReport.h"
#include "game/screens/reports/PortfolioHVT.h"
#include "game/screens/reports/PortfolioMenus.h"
#include "game/screens/reports/PortfolioRewardsMenu.h"
#include "game/screens/reports/TimeTag.h"
#include "game/screens/story/LevelBriefing.h"
#include "game/screens/story/LevelQuote.h"
#include "game/screens/story/MissionPrologue.h"
#include "game/screens/story/TeamScreens.h"
#include "platform/wii/HomeMenuManager.h"
#include "platform/wii/VeltraneEngine.h"
#include "platform/wii/WiimoteDevice.h"

#include <span>
#include <utility>

namespace
{
struct Step
{
	HALVECS_APP_MODE from, to;
};

// Where "app.advance()" leads
constexpr Step FORWARD[] = {
    {eHALVECS_SP_FACE_ENTRY, eHALVECS_MAIN_MENU},    {eHALVECS_SP_SETTINGS, eHALVECS_SP_GAME_STARTUP},
    {eHALVECS_LEVEL_QUOTE, eHALVECS_TUTORIAL_INTRO}, {eHALVECS_TUTORIAL_INTRO, eHALVECS_TEAM_INTRO},
    {eHALVECS_TEAM_INTRO, eHALVECS_LEVEL_PROLOGUE},  {eHALVECS_LEVEL_PROLOGUE, eHALVECS_LEVEL_BRIEFING},
    {eHALVECS_LEVEL_BRIEFING, eHALVECS_LOADING},     {eHALVECS_TUTORIAL_MOVIE, eHALVECS_LOADING},
    {eHALVECS_MEMORIAL, eHALVECS_LEVEL_ADVANCE},     {eHALVECS_GAME_COMPLETED, eHALVECS_CREDITS},
    {eHALVECS_CREDITS, eHALVECS_MAIN_MENU}};

// Where "app.back()" leads
constexpr Step BACKWARD[] = {{eHALVECS_BONUS, eHALVECS_MAIN_MENU},
                             {eHALVECS_TUTORIAL_MENU, eHALVECS_MAIN_MENU},
                             {eHALVECS_MULTIPLAYER_MENU, eHALVECS_MAIN_MENU},
                             {eHALVECS_MULTIPLAYER_MENU_ALT, eHALVECS_MAIN_MENU},
                             {eHALVECS_MULTIPLAYER_SPLIT_SCREEN, eHALVECS_MULTIPLAYER_MENU},
                             {eHALVECS_SP_MANAGE_DOSSIER, eHALVECS_MAIN_MENU},
                             {eHALVECS_SP_FACE_ENTRY, eHALVECS_SP_MANAGE_DOSSIER},
                             {eHALVECS_SP_GAME_MENU, eHALVECS_MAIN_MENU},
                             {eHALVECS_SP_LOAD_MISSION, eHALVECS_SP_GAME_MENU},
                             {eHALVECS_SP_GAME_STARTUP, eHALVECS_SP_GAME_MENU},
                             {eHALVECS_SP_SETTINGS, eHALVECS_SP_GAME_STARTUP},
                             {eHALVECS_TEAM_INTRO, eHALVECS_MAIN_MENU},
                             {eHALVECS_LEVEL_PROLOGUE, eHALVECS_MAIN_MENU},
                             {eHALVECS_LEVEL_BRIEFING, eHALVECS_LEVEL_PROLOGUE},
                             {eHALVECS_PLAY, eHALVECS_MAIN_MENU},
                             {eHALVECS_MEMORIAL, eHALVECS_AFTER_ACTION},
                             {eHALVECS_TIME_TAG, eHALVECS_AFTER_ACTION},
                             {eHALVECS_PORTFOLIO, eHALVECS_MAIN_MENU},
                             {eHALVECS_PORTFOLIO_HVT, eHALVECS_PORTFOLIO},
                             {eHALVECS_PORTFOLIO_REWARDS, eHALVECS_PORTFOLIO},
                             {eHALVECS_PORTFOLIO_MISSIONS, eHALVECS_PORTFOLIO},
                             {eHALVECS_PORTFOLIO_LEVELS, eHALVECS_PORTFOLIO_MISSIONS}};

void TakeStep(HalvecsApp &app, std::span<const Step> steps)
{
	for (const Step &step : steps)
		if (step.from == app.GetAppMode())
			app.RequestMode(step.to);
}
} // namespace

// ---- Changing

void HalvecsApp::SetAppMode(HALVECS_APP_MODE mode)
{
	if (mode == m_nMode)
		return;
	if (mode != eHALVECS_START_SCREEN && mode != eHALVECS_HOME_MENU)
		InitGameManagers(); // a script may have skipped the start screen
	GetConsole()->SetFieldVisible(false);
	if (GetUIStateManager()->IsUIStateOpen())
		GetUIStateManager()->CloseUIState();
	const HALVECS_APP_MODE previous = std::exchange(m_nMode, HandleExitAppMode(mode));
	HandleEnterAppMode(previous);
	if (previous == eHALVECS_HOME_MENU)
		m_pHomeMenuManager->RestoreScreen();
}

HALVECS_APP_MODE HalvecsApp::HandleExitAppMode(HALVECS_APP_MODE next)
{
	switch (m_nMode)
	{
	case eHALVECS_HOME_MENU:
		return LeaveHomeMenu(next);
	case eHALVECS_PAUSE_MENU:
		return LeavePauseMenu(next);
	case eHALVECS_LOADING:
		LeaveLoading(next);
		break;
	case eHALVECS_PLAY:
		LeavePlay(next);
		break;
	case eHALVECS_START_SCREEN:
		gWiimoteDevice->m_bPastStartScreen = true;
		break;
	default:
		break;
	}
	DeleteCurrentScreen();
	return next;
}

// Play does not go on without its controller.
HALVECS_APP_MODE HalvecsApp::LeaveHomeMenu(HALVECS_APP_MODE next)
{
	if ((m_bRemoteLost || m_bNunchukLost) && next == eHALVECS_PLAY && !m_pFailDialog)
	{
		SetPauseFlag(true);
		next = m_nPendingMode = eHALVECS_PAUSE_MENU;
	}
	if (m_bNunchukLost && !GetPopupMessage())
		ShowMessage("wii_cont_01", true, false)->SetDismissedByPointer(false);
	return next;
}

// The modes of games with several players, of the editor and of the bonus have no screen.
void HalvecsApp::HandleEnterAppMode(HALVECS_APP_MODE previous)
{
	switch (m_nMode)
	{
	case eHALVECS_LOADING:
		return EnterLoading();
	case eHALVECS_PLAY:
		return EnterPlay(previous);
	case eHALVECS_PAUSE_MENU:
		return EnterPauseMenu(previous);
	case eHALVECS_OPTIONS:
		return EnterOptions(previous);
	case eHALVECS_LEVEL_ADVANCE:
		return gGameData->AdvanceLevel();
	case eHALVECS_MISSION_ADVANCE:
		return gGameData->AdvanceMission();
	default: // each of these knows its own
		EnterFrontEndMode();
		EnterStoryMode();
		EnterPortfolioMode();
	}
}

// ---- Before a game

void HalvecsApp::EnterFrontEndMode()
{
	switch (m_nMode)
	{
	case eHALVECS_START_SCREEN:
		gWiimoteDevice->ShowCursor(false);
		ShowScreen(new HalvecsStartScreen(m_pRootField));
		break;
	case eHALVECS_MAIN_MENU:
		EnterMainMenu();
		break;
	case eHALVECS_SP_MANAGE_DOSSIER:
		ShowMenuBackdrop("mm_manage_profile");
		ShowScreen(new DossierManageField(GetBaseField(), "dossiermanage"));
		break;
	case eHALVECS_SP_FACE_ENTRY:
		ShowMenuBackdrop("mm_look_like");
		ShowScreen(new FaceSelection(GetBaseField(), "facesel"));
		break;
	case eHALVECS_SP_GAME_MENU:
		ShowMenuBackdrop("mm_spgamemenu");
		ShowScreen(new SPGameMenu(GetBaseField(), "spgamemenu", std::exchange(m_bSideEntry, false)));
		break;
	case eHALVECS_SP_LOAD_MISSION:
		ShowMenuBackdrop("mm_sploadmissionmenu");
		ShowScreen(new SPLoadMissionMenu(GetBaseField(), "spmissionloadmenu"));
		m_bSideEntry = false;
		break;
	case eHALVECS_SP_GAME_STARTUP:
		ShowMenuBackdrop("mm_new_game");
		ShowScreen(new SPGameStartup(GetBaseField(), "spgamestartup"));
		break;
	case eHALVECS_SP_SETTINGS:
		ShowMenuBackdrop("mm_settings");
		ShowScreen(new SPSettings(GetBaseField(), "spsettings"));
		break;
	case eHALVECS_TUTORIAL_MENU:
		ShowBackdrop().ShowBackgroundOnly();
		ShowScreen(new TutorialMenu(m_pRootField, "tutorialmain"));
		break;
	default:
		break;
	}
}

void HalvecsApp::EnterMainMenu()
{
	if (m_pViewPort)
		EmptyLevel(); // the pause was left by a side door, such as its options
	m_nReturnMode = eHALVECS_PAUSE_MENU;
	SetSplitScreenMode(false);
	ShowMenuBackdrop("");
	ShowScreen(new MainMenu(GetBaseField(), "mainmenu"));
	gAudioManager->MenuEnableMusic(true);
	m_pDossier->ReleaseDossierBindings();
	m_bContinuing = m_bSideEntry = false; // what was begun and backed out of must not colour the next game
}

void HalvecsApp::EnterOptions(HALVECS_APP_MODE previous)
{
	if (previous == eHALVECS_HOME_MENU)
		previous = m_nReturnMode == eHALVECS_PAUSE_MENU ? eHALVECS_MAIN_MENU : eHALVECS_PAUSE_MENU;
	ShowBackdrop();
	if (!GetUIStateManager()->RunUIState("optionsUI-wii", previous))
		m_nPendingMode = previous; // a broken page file must not lock the player in
	GetBaseField()->ShowCrawler2();
}

// ---- Between the maps

void HalvecsApp::EnterStoryMode()
{
	switch (m_nMode)
	{
	case eHALVECS_LEVEL_QUOTE:
		HideBackdrop();
		ShowScreen(new LevelQuote(m_pRootField, "quotefield"));
		gVeltraneEngine->SetCursorVisible(false);
		break;
	case eHALVECS_TUTORIAL_INTRO:
		ShowMovie(TranslateWith("localize_format", "Intro_Tutorial"));
		break;
	case eHALVECS_TEAM_INTRO:
		HideBackdrop();
		ShowScreen(new TeamIntro(m_pRootField, "teamintro"));
		break;
	case eHALVECS_LEVEL_PROLOGUE:
		gAudioManager->MenuEnableMusic(false);
		ShowBackdrop().SetScreenName("", true);
		GetBaseField()->ShowNews();
		PlaceScreen(new MissionPrologue(GetBaseField(), "missionprologue"))
		    .Init(gGameData->GetCurrentMissionName(false), gGameData->GetCurrentLevel().name, false);
		break;
	case eHALVECS_LEVEL_BRIEFING:
		HideBackdrop();
		PlaceScreen(new LevelBriefing(m_pRootField, "levelbriefing")).Init(gGameData->GetCurrentLevel().name, false);
		gVeltraneEngine->SetCursorVisible(false);
		break;
	case eHALVECS_TUTORIAL_MOVIE:
		ShowMovie(GetTutorialMovie());
		gWiimoteDevice->ShowCursor(false);
		break;
	case eHALVECS_AFTER_ACTION:
		EnterAfterActionReport();
		break;
	case eHALVECS_TIME_TAG:
		ShowMenuBackdrop("mm_timeline");
		ShowScreen(new TimeTag(GetBaseField(), "timetag"));
		break;
	case eHALVECS_MEMORIAL:
		ShowBackdrop().ShowBackgroundOnly();
		ShowScreen(new TeamMemorial(GetBaseField(), "teammemorial"));
		break;
	case eHALVECS_GAME_COMPLETED:
		ShowMovie(Translate("gui_movie_end_game_news"));
		gWiimoteDevice->ShowCursor(false);
		break;
	case eHALVECS_CREDITS:
		ShowMovie(Translate("gui_movie_closing_credits") + "_eu");
		gWiimoteDevice->ShowCursor(false);
		break;
	default:
		break;
	}
}

void HalvecsApp::EnterAfterActionReport()
{
	EmptyLevel();
	gWiimoteDevice->ShowCursor(true);
	ShowBackdrop().ShowBackgroundOnly();
	const int32_t mission = m_bSideEntry ? m_nReportMission : -1, level = m_bSideEntry ? m_nReportLevel : -1;
	PlaceScreen(new AfterActionReport(GetBaseField(), "aareport", mission, level)).Init(m_bSideEntry);
}

void HalvecsApp::EnterPortfolioMode()
{
	switch (m_nMode)
	{
	case eHALVECS_PORTFOLIO:
		ShowMenuBackdrop("");
		GetBaseField()->SetScreenName(TranslateWith("profile_portfolio", m_pDossier->GetProfileName()).c_str(), false);
		ShowScreen(new PortfolioMenu(m_pRootField, "portfolio"));
		break;
	case eHALVECS_PORTFOLIO_MISSIONS:
		ShowMenuBackdrop("mm_portfolio_missions");
		ShowScreen(new PortfolioAARMissionMenu(m_pRootField, "portfoliomission"));
		break;
	case eHALVECS_PORTFOLIO_LEVELS:
		ShowMenuBackdrop("mm_portfolio_levels");
		ShowScreen(new PortfolioAARLevelMenu(m_pRootField, "portfoliolevel", m_nReportMission));
		break;
	case eHALVECS_PORTFOLIO_HVT:
		ShowMenuBackdrop("mm_portfolio_hvt");
		ShowScreen(new PortfolioHVT(m_pRootField, "portfoliohvt"));
		break;
	case eHALVECS_PORTFOLIO_REWARDS:
		ShowMenuBackdrop("mm_portfolio_rewards");
		PlaceScreen(new PortfolioRewardsMenu(m_pRootField, "portfoliorewards")).Init(HUMAN_PLAYER);
		break;
	default:
		break;
	}
}

// ---- Screens never choose the next mode: they say "advance" or "back".

void HalvecsApp::Advance()
{
	TakeStep(*this, FORWARD);
	switch (m_nMode)
	{
	case eHALVECS_SP_SETTINGS:
		if (m_pDossier->IsLoaded())
			m_pDossier->SaveDossier();
		break;
	case eHALVECS_SP_GAME_STARTUP:
		BeginNewGame();
		break;
	case eHALVECS_LEVEL_QUOTE:
		m_bQuoteFirst = false;
		break;
	case eHALVECS_TUTORIAL_INTRO:
		gGameData->ClearSquadChange();
		break;
	case eHALVECS_AFTER_ACTION:
		AdvanceFromReport();
		break;
	default:
		break;
	}
}

void HalvecsApp::BeginNewGame()
{
	gGameData->InitNewGame(CAMPAIGN_NAME);
	gAudioManager->MenuEnableMusic(false);
	if (const auto *choices = dynamic_cast<SPGameStartup *>(GetCurrentScreen()))
	{
		gGameData->SetDifficulty(choices->GetDifficulty());
		gGameData->SetHardcore(choices->GetHardcore());
	}
}

void HalvecsApp::AdvanceFromReport()
{
	if (m_bSideEntry)
		m_nPendingMode = eHALVECS_PORTFOLIO_LEVELS;
	else if (gGameData->DeathsOnLevel())
		m_nPendingMode = eHALVECS_MEMORIAL;
	else
	{
		m_nPendingMode = eHALVECS_LEVEL_ADVANCE;
		m_pDossier->SaveDossier();
	}
}

void HalvecsApp::Back()
{
	if (m_nMode == eHALVECS_PAUSE_MENU)
		m_nPendingMode = m_nReturnMode;
	else if (m_nMode == eHALVECS_LEVEL_BRIEFING && gGameData->GetPlaying() == Playing::Outside)
		m_nPendingMode = eHALVECS_MAIN_MENU;
	else
		TakeStep(*this, BACKWARD);
}

void HalvecsApp::GoToMainMenu()
{
	static constexpr uint32_t MENU_MILLISECONDS = 1000; // before the command line's scene
	InitGameManagers();
	SetPauseFlag(false);
	if (!m_pDossier->IsLoaded())
		m_pDossier->LoadCurrentDossier();
	m_nPendingMode = m_pDossier->IsLoaded() ? eHALVECS_MAIN_MENU : eHALVECS_SP_MANAGE_DOSSIER;
	if (std::exchange(m_bSceneFromCommandLine, false))
		gCommander->AddEvent(("app.loadscene(" + m_sSceneName + ")").c_str(), MENU_MILLISECONDS);
}

// ---- Screens

BaseField &HalvecsApp::ShowBackdrop()
{
	if (BaseField *backdrop = GetBaseField())
	{
		backdrop->SetFieldVisible(true);
		return *backdrop;
	}
	auto *backdrop = new BaseField(m_pRootField, "basefield");
	m_pBaseField = backdrop;
	backdrop->ResizeField(0, 0, 1, 1);
	backdrop->Init();
	return *backdrop;
}

void HalvecsApp::ShowMenuBackdrop(const char *titleKey)
{
	gWiimoteDevice->ShowCursor(true);
	BaseField &backdrop = ShowBackdrop();
	backdrop.UpdateDossierName();
	backdrop.SetScreenName(titleKey, true);
	backdrop.ShowCrawler2();
}

void HalvecsApp::HideBackdrop()
{
	if (BaseField *backdrop = GetBaseField())
		backdrop->SetFieldVisible(false);
}

void HalvecsApp::ShowMovie(const std::string &name)
{
	HideBackdrop();
	ShowScreen(new FSMovieField(m_pRootField, name));
}

void HalvecsApp::SetCurrentScreen(Field &screen)
{
	DeleteCurrentScreen();
	m_pCurrentScreen = &screen;
	screen.ResizeField(0, 0, 1, 1);
}

void HalvecsApp::ShowScreen(Field *screen)
{
	PlaceScreen(screen).Init();
}

void HalvecsApp::DeleteCurrentScreen()
{
	CloseField(GetCurrentScreen());
}

void HalvecsApp::ShowGuiScreen(bool show)
{
	if (Field *screen = GetCurrentScreen())
		screen->SetFieldVisible(show);
}
