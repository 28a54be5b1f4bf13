#include "game/flow/HalvecsApp.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/foundation/KRText.h"
#include "engine/physics/ProximityManager.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/materials/MaterialManager.h"
#include "engine/render/textures/TextureManager.h"
#include "engine/script/Commander.h"
#include "engine/script/TimeManager.h"
#include "engine/script/Variable.h"
#include "engine/ui/PopupMessageField.h"
#include "engine/ui/TextField.h"
#include "engine/ui/UIStateManager.h"
#include "game/ai/AIManager.h"
#include "game/ai/CoverPointManager.h"
#include "game/ai/InfoPointManager.h"
#include "game/ai/ObstacleManager.h"
#include "game/ai/PathManager.h"
#include "game/characters/CharacterManager.h"
#include "game/flow/Dossier.h"
#include "game/flow/HalvecsEnv.h"
#include "game/screens/BaseField.h"
#include "game/screens/FieldRegistry.h"
#include "game/screens/HalvecsStartScreen.h"
#include "game/screens/MainMenu.h"
#include "game/vehicles/RoadManager.h"
#include "game/weapons/AmmoManager.h"
#include "game/weapons/WeaponManager.h"
#include "game/weapons/ZoomManager.h"
#include "platform/console/nand.h"
#include "platform/wii/ErrorScreens.h"
#include "platform/wii/HomeMenuManager.h"
#include "platform/wii/SaveLoadSystem.h"
#include "platform/wii/VeltraneEngine.h"
#include "platform/wii/VibrationSystem.h"
#include "platform/wii/WiimoteDevice.h"

#include <cstring>
#include <strings.h>

HalvecsApp *gHalvecsApp = nullptr;

HalvecsApp::HalvecsApp()
{
	gHalvecsApp = this;
}

HalvecsApp::~HalvecsApp()
{
	GetUIStateManager()->CleanUp();
	if (m_pEnvironment)
		m_pEnvironment->DumpEnvironment(); // now, for its nodes give back what they hold to the game and its managers
	gHalvecsApp = nullptr;
}

int32_t HalvecsApp::InitApp(const char *commandText)
{
	const std::string text = LowerCase({commandText, strnlen(commandText, 255)});
	static constexpr char LOAD_SCENE[] = "loadscene ";
	if (const size_t found = text.find(LOAD_SCENE); found != std::string::npos)
	{
		SetScenario(text.c_str() + found + std::strlen(LOAD_SCENE));
		m_bSceneFromCommandLine = true;
	}

	if (const int32_t result = BaseApp::InitApp(commandText))
		return result;
	if (IsQuitting())
		return -1;
	RegisterFieldGame();
	m_pEnvironment = std::make_unique<HalvecsEnv>();
	m_pHomeMenuManager = std::make_unique<HomeMenuManager>();
	m_nPendingMode = eHALVECS_START_SCREEN;
	return 0;
}

void HalvecsApp::CreateSoldierManagers()
{
	m_pCharacterManager = std::make_unique<CharacterManager>();
	m_pWeaponManager = std::make_unique<WeaponManager>();
}

int32_t HalvecsApp::InitGameManagers()
{
	if (m_pDossier)
		return 0; // the start screen was shown again
	gMaterialManager->AcquireDefaultMaterials();
	if (!IsQuitting())
	{
		m_pDossier = std::make_unique<Dossier>();
		m_pAIManager = std::make_unique<AIManager>();
		m_pAmmoManager = std::make_unique<AmmoManager>();
		m_pCoverPointManager = std::make_unique<CoverPointManager>();
		m_pInfoPointManager = std::make_unique<InfoPointManager>();
		m_pProximityManager = std::make_unique<ProximityManager>();
		m_pObstacleManager = std::make_unique<ObstacleManager>();
		m_pPathManager = std::make_unique<PathManager>();
		m_pRoadManager = std::make_unique<RoadManager>();
		m_pZoomManager = std::make_unique<ZoomManager>();
	}
	CheckSaveData();
	return 0;
}

// On the very first start the save files do not exist yet; they are made while a message is on the screen.
void HalvecsApp::CheckSaveData()
{
	static constexpr uint32_t NOT_ENOUGH_SPACE = 1 | 4, TOO_MANY_FILES = 2 | 8;
	if (gSaveLoadSystem->VerifySaveDataBanner() == NAND_RESULT_NOEXISTS)
	{
		uint32_t problems = 0;
		NANDCheckResult(NANDCheck(94, 16, &problems));
		if (problems & (NOT_ENOUGH_SPACE | TOO_MANY_FILES))
		{
			PopupMessageField *message = ShowMessage(problems & NOT_ENOUGH_SPACE ? "wii_nand_02" : "wii_nand_03", true,
			                                         true, "app.wiidatamanage()");
			message->SetSingleButton(true);
			message->GetTextField()->SetSpaceLines(true);
			message->SetYesText("btn_a_okay", true);
			m_bSaveDataProblem = true;
			return;
		}
		ShowMessage("wii_nand_09", true, false);
		ForceUpdate();
		if (gSaveLoadSystem->InitProfileFiles())
			gSaveLoadSystem->CreateSaveDataBanner(); // the last one: it says that all the others are there
		SetPopupMessage(nullptr);
	}
	if (gSaveLoadSystem->VerifySaveDataBanner())
		ShowMessage("wii_nand_07", true, true, "app.mainmenu()", "app.wiidatamanage()");
}

void HalvecsApp::CleanManagers()
{
	for (Manager *manager : std::initializer_list<Manager *>{
	         m_pAIManager.get(), m_pCoverPointManager.get(), m_pInfoPointManager.get(), m_pObstacleManager.get(),
	         m_pProximityManager.get(), m_pPathManager.get(), m_pRoadManager.get(), m_pZoomManager.get()})
		if (manager)
			manager->Cleanup();
	BaseApp::CleanManagers();
}

void HalvecsApp::Refresh(const KRAbsoluteTime &now)
{
	gWiimoteDevice->UpdateRumble();
	while (DVDReadAsyncCheckForError())
	{
	}
	if (m_nMode == eHALVECS_LOADING)
		m_nPendingMode = eHALVECS_PLAY;
	const HALVECS_APP_MODE previous = m_nMode;
	if (m_nPendingMode != m_nMode)
		SetAppMode(m_nPendingMode);
	SetRenderFlag(m_nMode == previous); // not drawn while it changes, but while play waits for the end of a pause
	const HALVECS_APP_MODE pending = m_nPendingMode;
	BaseApp::Refresh(now);
	if (m_nPendingMode != pending)
		SetRenderFlag(false); // a page that asked for the change is gone already
}

void HalvecsApp::SetAppMode(HALVECS_APP_MODE mode)
{
	if (mode == m_nMode)
		return;
	GetConsole()->SetFieldVisible(false);
	if (GetUIStateManager()->IsUIStateOpen())
		GetUIStateManager()->CloseUIState();
	const HALVECS_APP_MODE entered = HandleExitAppMode(mode);
	const HALVECS_APP_MODE previous = m_nMode;
	m_nMode = entered;
	HandleEnterAppMode(previous);
	if (previous == eHALVECS_HOME_MENU)
		m_pHomeMenuManager->RestoreScreen();
}

HALVECS_APP_MODE HalvecsApp::HandleExitAppMode(HALVECS_APP_MODE next)
{
	switch (m_nMode)
	{
	case eHALVECS_STARTING_UP:
	case eHALVECS_EDITOR:
	case eHALVECS_LEVEL_ADVANCE:
	case eHALVECS_OPTIONS:
		break;
	case eHALVECS_HOME_MENU:
		if (m_bNunchukLost && !GetPopupMessage())
			ShowMessage("wii_cont_01", true, false)->SetDismissedByPointer(false);
		break;
	case eHALVECS_START_SCREEN:
		CloseField(m_CurrentScreen);
		gWiimoteDevice->m_bPastStartScreen = true;
		break;
	case eHALVECS_PLAY:
		if (next == eHALVECS_HOME_MENU)
			break;
		gWiimoteDevice->EnableRumble(false);
		gWiimoteDevice->ShowCursor(true);
		break;
	default:
		CloseField(m_CurrentScreen);
	}
	return next;
}

// Modes whose screens do not exist yet are entered without one; nothing in the menus leads to them.
void HalvecsApp::HandleEnterAppMode(HALVECS_APP_MODE previous)
{
	switch (m_nMode)
	{
	case eHALVECS_START_SCREEN:
		gWiimoteDevice->ShowCursor(false);
		ShowScreen(new HalvecsStartScreen(m_pRootField));
		break;
	case eHALVECS_PLAY:
		EnterPlay(previous);
		break;
	case eHALVECS_MAIN_MENU:
		gWiimoteDevice->ShowCursor(true);
		SetSplitScreenMode(false);
		CloseField(m_CurrentScreen);
		ShowBackdrop();
		ShowScreen(new MainMenu(GetBaseField(), "mainmenu"));
		GetBaseField()->UpdateDossierName();
		GetBaseField()->SetScreenName("", true);
		GetBaseField()->ShowCrawler2();
		gAudioManager->MenuEnableMusic(true);
		break;
	case eHALVECS_OPTIONS:
		if (previous == eHALVECS_HOME_MENU)
			previous = eHALVECS_MAIN_MENU;
		ShowBackdrop();
		if (!GetUIStateManager()->RunUIState("optionsUI-wii", previous))
			m_nPendingMode = previous; // a broken page file must not lock the player in
		GetBaseField()->ShowCrawler2();
		break;
	default:
		break;
	}
}

void HalvecsApp::EnterPlay(HALVECS_APP_MODE previous)
{
	SetClearColor(0, 0, 0, 0);
	if (GetBaseField())
		GetBaseField()->SetFieldVisible(false);
	gWiimoteDevice->EnableRumble(true);
	gKRRenderer->SetAllCurrentStates(0);
	gTextureManager->ResetTexturesSet();
	if (previous != eHALVECS_HOME_MENU && previous != eHALVECS_PAUSE_MENU)
	{
		if (IsPaused())
		{
			m_nMode = eHALVECS_PLAY_WAIT; // play is still asked for, and begins when the pause ends
			return;
		}
		gTimeManager->SetMapTime(KRMilliTime());
	}
	HoldWorld(false);
	gpVibration->Pause(false);
	SetPauseFlag(false);
	gWiimoteDevice->ShowCursor(false);
}

BaseField *HalvecsApp::GetBaseField() const
{
	return static_cast<BaseField *>(m_BaseField.Get());
}

void HalvecsApp::ShowBackdrop()
{
	if (GetBaseField())
	{
		GetBaseField()->SetFieldVisible(true);
		return;
	}
	auto *backdrop = new BaseField(m_pRootField, "basefield");
	m_BaseField = Handle<Field>(backdrop);
	backdrop->ResizeField(0, 0, 1, 1);
	backdrop->Init();
}

void HalvecsApp::ShowScreen(Field *screen)
{
	CloseField(m_CurrentScreen);
	m_CurrentScreen = Handle<Field>(screen);
	screen->ResizeField(0, 0, 1, 1);
	screen->Init();
}

void HalvecsApp::ShowGuiScreen(bool show)
{
	if (m_CurrentScreen.Get())
		m_CurrentScreen.Get()->SetFieldVisible(show);
}

void HalvecsApp::UpdateHomeMenu()
{
	if (m_nMode != eHALVECS_HOME_MENU && !m_pHomeMenuManager->IsLoaded())
		return;
	SetRenderFlag(false);
	m_pHomeMenuManager->Update();
}

void HalvecsApp::GetDesiredTextureSizes(const char *category, uint32_t &width, uint32_t &height)
{
	uint32_t detail = 3;
	if (!strcasecmp(category, "Characters"))
		detail = m_nCharacterDetail;
	else if (!strcasecmp(category, "Buildings"))
		detail = m_nBuildingDetail;
	else if (!strcasecmp(category, "Props"))
		detail = m_nPropDetail;

	const auto shrink = [&](uint32_t above, uint32_t divisor)
	{
		if (width <= above || height <= above)
			return false;
		width /= divisor;
		height /= divisor;
		return true;
	};
	if (detail == 0 && shrink(512, 8))
		return;
	if (detail <= 1)
		shrink(256, 4);
	else if (detail == 2)
		shrink(128, 2);
}

void HalvecsApp::SetTextureDetail(const char *category, uint32_t level)
{
	const bool all = std::string_view(category) == "all";
	if (all || FourCC(category) == FourCC("buil"))
		m_nBuildingDetail = level;
	if (all || FourCC(category) == FourCC("char"))
		m_nCharacterDetail = level;
	if (all || FourCC(category) == FourCC("prop"))
		m_nPropDetail = level;
}

int32_t HalvecsApp::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	const std::string_view whole = word;
	switch (FourCC(word))
	{
	case FourCC("grap"):
		if (whole == "graphicslevel" && count == 2)
			SetTextureDetail(arguments[0]->ConvertToText().c_str(), arguments[1]->GetUInt32());
		return 0;
	case FourCC("home"):
		OpenOrCloseHomeMenu();
		return 0;
	case FourCC("main"):
		if (whole != "mainmenu")
			break;
		GoToMainMenu();
		return 0;
	case FourCC("ncon"):
	case FourCC("wcon"):
		if (count != 1)
			return 1;
		if (FourCC(word) == FourCC("ncon"))
			ControllerChanged(m_bNunchukLost, arguments[0]->GetBoolean(), "wii_cont_01");
		else if (ControllerChanged(m_bRemoteLost, arguments[0]->GetBoolean(), "wii_cont_10") && !m_bRemoteLost)
			m_bNunchukLost = false; // it comes back with the remote
		return 0;
	case FourCC("opti"):
		if (count)
			return 0;
		m_nPendingMode = eHALVECS_OPTIONS;
		break;
	case FourCC("setm"):
		if (count == 1 && GetModeFromStr(arguments[0]->ConvertToText().c_str(), &m_nPendingMode))
			return 0;
		break;
	case FourCC("wiid"):
		if (whole == "wiidatamanage")
			Quit(); // the save folder is the player's own to tidy up
		return 0;
	}
	return BaseApp::HandleCommand(word, arguments, count, result);
}

void HalvecsApp::GoToMainMenu()
{
	if (IsPaused())
		SetPauseFlag(false);
	m_nPendingMode = eHALVECS_MAIN_MENU;
	if (!m_bSceneFromCommandLine)
		return;
	m_bSceneFromCommandLine = false;
	gCommander->AddEvent(("app.loadscene(" + m_sSceneName + ")").c_str(), 1000);
}

void HalvecsApp::OpenOrCloseHomeMenu()
{
	if (IsPaused())
		gpVibration->StopAll();
	GetConsole()->SetFieldVisible(false);
	if (m_nMode == eHALVECS_PLAY)
		SetPauseFlag(true);
	if (m_nMode == eHALVECS_LEVEL_PROLOGUE)
		m_nPendingMode = eHALVECS_LEVEL_BRIEFING;
	if (m_nMode != eHALVECS_LOADING)
		m_pHomeMenuManager->ReInit(m_nPendingMode);
}

bool HalvecsApp::ControllerChanged(bool &lost, bool connected, const char *message)
{
	const bool changed = lost == connected;
	if (!changed || m_bSaveDataProblem)
		return false;
	lost = !connected;
	if (connected)
		SetPopupMessage(nullptr);
	else if (m_nMode != eHALVECS_HOME_MENU)
		ShowMessage(message, true, false)->SetDismissedByPointer(false);
	return true;
}
