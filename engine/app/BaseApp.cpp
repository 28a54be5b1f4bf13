#include "engine/app/BaseApp.h"

#include "engine/app/BaseAppThreads.h"
#include "engine/app/NodeClasses.h"
#include "engine/audio/KRAudioManager.h"
#include "engine/effects/ParticleManager.h"
#include "engine/files/KRStdio.h"
#include "engine/foundation/Numbers.h"
#include "engine/foundation/Random.h"
#include "engine/mesh/MeshManager.h"
#include "engine/mesh/animation/AnimationManager.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/physics/ProximityManager.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/RenderUtility.h"
#include "engine/render/VertexShaderManager.h"
#include "engine/render/fonts/XFont.h"
#include "engine/render/materials/MaterialCollisionTable.h"
#include "engine/render/materials/MaterialManager.h"
#include "engine/render/textures/TextureManager.h"
#include "engine/scene/Node.h"
#include "engine/scene/NodeFactory.h"
#include "engine/scene/cameras/CameraManager.h"
#include "engine/scene/cameras/ViewPortField.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/lights/LightManager.h"
#include "engine/script/Commander.h"
#include "engine/script/ScriptManager.h"
#include "engine/script/TimeManager.h"
#include "engine/script/Variable.h"
#include "engine/settings/KRConstants.h"
#include "engine/settings/KRLanguageStrings.h"
#include "engine/ui/ConsoleField.h"
#include "engine/ui/FieldManager.h"
#include "engine/ui/PopupMessageField.h"
#include "engine/ui/TextField.h"
#include "engine/ui/UIStateManager.h"
#include "platform/console/console.h"
#include "platform/console/os.h"
#include "platform/wii/HomeMenuManager.h"
#include "platform/wii/InputManager.h"
#include "platform/wii/MouseDevice.h"
#include "platform/wii/VeltraneEngine.h"
#include "platform/wii/VibrationSystem.h"

#include <cstdio>
#include <string_view>

BaseApp *gBaseApp = nullptr;

BaseApp::BaseApp()
{
	gBaseApp = this;
	SetName("app");
}

// The order matters: fields go before the fonts and textures they hold, everything that scripts can address before
// the Commander.
BaseApp::~BaseApp()
{
	SetInputFocus(nullptr); // the bindings go before the nodes do
	m_pAIManager.reset();
	m_pAmmoManager.reset();
	m_pCoverPointManager.reset();
	m_pRoadManager.reset();
	m_pInfoPointManager.reset();
	if (m_pFieldManager)
		m_pFieldManager->ShutDownFields();
	m_pFieldManager.reset();
	m_pCollisionTable.reset();
	m_pObstacleManager.reset();
	m_pPathManager.reset();
	m_pRenderUtility.reset();
	m_pInputManager.reset();
	m_pScriptManager.reset();
	m_pProximityManager.reset();
	m_pZoomManager.reset();
	m_pCameraManager.reset();
	m_pFontManager.reset();
	m_pEnvironment.reset();
	m_pCharacterManager.reset();
	m_pWeaponManager.reset();
	m_pPhysicsManager.reset();
	m_pLightManager.reset();
	m_pParticleManager.reset();
	m_pAnimationManager.reset();
	m_pAudioManager.reset();
	m_pMeshManager.reset();
	m_pMaterialManager.reset();
	m_pVertexShaderManager.reset();
	m_pTextureManager.reset();
	m_pTimeManager.reset();
	m_pLanguageStrings.reset();
	m_pConstants.reset();
	m_pThreads.reset();
	gBaseApp = nullptr;
}

void BaseApp::InitLanguageStrings()
{
	if (m_pLanguageStrings)
		return;
	m_pLanguageStrings = std::make_unique<KRLanguageStrings>();
	if (!m_pLanguageStrings->SetLanguage(KRLanguageStrings::DetermineNativeLanguage()))
		m_pLanguageStrings->SetLanguage(KRLanguageStrings::ENGLISH);
}

int32_t BaseApp::InitApp(const char *commandText)
{
	m_pCommander = std::make_unique<Commander>(); // first, so that everyone can register from his constructor
	const int32_t result = PlatformApp::InitApp(commandText);
	if (result || m_bQuit)
		return result;
	m_pCommander->RegisterCommandHandler(this);

	CreateManagers();
	m_Viewport = {0, 0, static_cast<int32_t>(GetDisplayWidth()), static_cast<int32_t>(GetDisplayHeight()), 0, 1};
	gKRRenderer->BeginStateBlock();
	gKRRenderer->EndStateBlock(&m_nStateBlock);
	gKRRenderer->ApplyStateBlock(m_nStateBlock);
	gKRRenderer->SetAllCurrentStates(0);
	CreateWatchLines();
	m_pTimeManager->SetTime(KRAbsoluteTime());
	return 0;
}

void BaseApp::CreateManagers()
{
	m_pTimeManager = std::make_unique<TimeManager>();
	m_pThreads = std::make_unique<BaseAppThreads>();

	m_pFieldManager = std::make_unique<FieldManager>();
	m_pFieldManager->InitFields({0, 0, 1, 1}, "halvecs", 12);
	m_pRootField = m_pFieldManager->GetRootField();

	m_pConstants = std::make_unique<KRConstants>();
	m_pConstants->LoadRSRCFile("constants", "txt");
	m_pTextureManager = std::make_unique<TextureManager>(400, 30);
	m_pFontManager = std::make_unique<XFontManager>();

	m_pConsole = new ConsoleField(m_pRootField, {0, 0, 0.76f, 1});
	m_pConsole->SetFieldDepth(10);
	m_pConsole->SetFieldVisible(false);

	KRSeedRand(static_cast<uint32_t>(OSGetTime()));
	m_pCommander->RegisterCommandHandler(GetUIStateManager());

	m_pVertexShaderManager = std::make_unique<VertexShaderManager>();
	m_pAudioManager = std::make_unique<KRAudioManager>();
	m_pAudioManager->Initialize();
	m_pAnimationManager = std::make_unique<AnimationManager>();
	m_pCameraManager = std::make_unique<CameraManager>();
	m_pLightManager = std::make_unique<LightManager>(100);
	m_pMaterialManager = std::make_unique<MaterialManager>(400);
	m_pMeshManager = std::make_unique<MeshManager>(500);
	m_pParticleManager = std::make_unique<ParticleManager>();
	m_pRenderUtility = std::make_unique<RenderUtility>();
	m_pScriptManager = std::make_unique<ScriptManager>();
	m_pInputManager = std::make_unique<InputManager>();
	m_pPhysicsManager = std::make_unique<PhysicsManager>();
	RegisterEngineNodeClasses();
	CreateSoldierManagers();
	m_pCollisionTable = std::make_unique<MaterialCollisionTable>();
}

void BaseApp::CreateWatchLines()
{
	XFont *font = m_pFontManager->GetXFont("arial", 12);
	for (size_t i = 0; i < m_WatchLines.size(); ++i)
	{
		m_WatchLines[i] = new TextField("", font, 0xFFFFFFFF, TEXT_LINES | TEXT_LEFT);
		m_WatchLines[i]->SetFieldParent(m_pRootField);
		m_WatchLines[i]->ResizeTextField(0.88f, 0.7625f + 0.025f * static_cast<float>(i), 0.12f, 0.025f);
		m_WatchLines[i]->SetFieldDepth(5);
	}
	m_pFontManager->ReleaseXFont(font);
}

void BaseApp::CleanManagers()
{
	if (m_pCollisionTable)
		m_pCollisionTable->Cleanup();
	for (Manager *manager : std::initializer_list<Manager *>{
	         m_pWeaponManager.get(), m_pCharacterManager.get(), m_pAmmoManager.get(), m_pAnimationManager.get(),
	         m_pLightManager.get(), m_pMeshManager.get(), m_pParticleManager.get(), m_pPhysicsManager.get(),
	         m_pMaterialManager.get(), m_pScriptManager.get()})
		if (manager)
			manager->Cleanup();
}

void BaseApp::MainLoop()
{
	m_pThreads->ProcessNotifications();
	const int64_t started = OSGetTime();
	m_pTimeManager->UpdateTime();
	const KRAbsoluteTime now = m_pTimeManager->GetGameTime();
	m_pAudioManager->Update();
	m_pInputManager->ProcessInput();
	ProcessText();
	for (std::string line = ConsoleNextCommand(); !line.empty(); line = ConsoleNextCommand())
		m_pCommander->AddEvent(line.c_str());
	m_pFieldManager->ProcessFieldIdle();
	m_pFieldManager->ProcessFieldMessages();

	Refresh(now);
	m_fRefreshSeconds = static_cast<float>(OSGetTime() - started) / 1000;
	if (m_bRender)
		Render();
	++m_nPasses;
}

// Text goes to the field that has asked for it. One key shows and hides the script console.
void BaseApp::ProcessText()
{
	ConsoleWriteText(m_pFieldManager->IsTyping());
	for (const char32_t character : ConsoleReadText())
	{
		const auto code = static_cast<int32_t>(character);
		if (character != CONSOLE_KEY)
		{
			m_pFieldManager->ProcessFieldKey(1, code);
			m_pFieldManager->ProcessFieldKey(0, code);
		}
		else if (!gHomeMenuManager || !gHomeMenuManager->IsLoaded())
			m_pConsole->SetFieldVisible(!m_pConsole->IsFieldVisible());
	}
}

void BaseApp::Refresh(const KRAbsoluteTime &now)
{
	if (m_bQuit)
		return;
	if (ToSInt64(1000 * m_fTurnClock) < m_pTimeManager->GetGameTime().GetValue())
		m_fTurnClock += m_fTurnIncrement;
	m_pCommander->Refresh(now);
	if (!m_bPaused)
		m_pEnvironment->Refresh(now);
	TakeStatistics();
}

void BaseApp::TakeStatistics()
{
	const int64_t now = m_pTimeManager->GetSystemTime().GetValue();
	if (m_tNextStatistics >= now)
		return;
	m_tNextStatistics = now + 1000;
	m_fFramesPerSecond = static_cast<float>(m_nFramesRendered);
	m_fPassesPerSecond = static_cast<float>(m_nPasses);
	m_nFramesRendered = m_nPasses = 0;
}

// Shown as soon as it is drawn, and the wait for the next one comes last: the pointer is where the player's hand is.
void BaseApp::Render()
{
	const int64_t started = OSGetTime();
	GetVideoDevice()->BeforeRender();
	gKRRenderer->ApplyStateBlock(m_nStateBlock);
	gKRRenderer->SetViewport(m_Viewport);
	UpdateHomeMenu(); // while it is open it draws in place of the fields, and takes the render flag
	if (m_bRender)
		m_pFieldManager->ProcessFieldRedraw(m_pRootField);
	GetVideoDevice()->DoneRender();
	m_fRenderSeconds = static_cast<float>(OSGetTime() - started) / 1000;
	GetVideoDevice()->SwapBuffers();
	++m_nFramesRendered;
}

void BaseApp::SetPauseFlag(bool pause)
{
	if (pause == m_bPaused)
		return;
	m_bPaused = pause;
	if (pause)
		m_pTimeManager->Stop();
	else
	{
		CloseField(m_PauseMenu);
		m_pTimeManager->Start();
	}
	m_pAudioManager->Pause(pause);
	gpVibration->Pause(pause);
}

// Closed fields may be in the middle of their own event.
void BaseApp::CloseField(const Handle<Field> &field)
{
	if (field.Get())
		field.Get()->DeleteLater();
}

PopupMessageField *BaseApp::ShowMessage(const char *text, bool isKey, bool buttons, const char *yesCommand,
                                        const char *noCommand)
{
	SetPopupMessage(nullptr);
	auto *message = new PopupMessageField(m_pRootField, nullptr, true);
	SetPopupMessage(message);
	message->Init(text, isKey, buttons, yesCommand, noCommand, false, false);
	message->SetFieldDepth(1000);
	message->SetCloseMessage("app.closemessage()");
	const bool onlyYes = yesCommand && *yesCommand && !(noCommand && *noCommand);
	if (!onlyYes)
		message->SetCancelMessage("app.closemessage()");
	return message;
}

void BaseApp::SetPopupMessage(PopupMessageField *message)
{
	CloseField(m_PopupMessage);
	m_PopupMessage = message;
}

PopupMessageField *BaseApp::GetPopupMessage() const
{
	return static_cast<PopupMessageField *>(m_PopupMessage.Get());
}

void BaseApp::SetOutText(const char *text, int32_t line)
{
	if (line >= 0 && line < WATCH_LINES && m_WatchLines[line])
		m_WatchLines[line]->SetText(text, false);
}

void BaseApp::UpdateAllFieldViewports()
{
	m_pFieldManager->UpdateAllFieldViewports();
}

void BaseApp::WriteFrameRate() const
{
	KRFile *file = KRfopen("frame.txt", "a");
	if (!file)
		return;
	KRfprintf(file, "%f\n", static_cast<double>(m_fFramesPerSecond));
	if (KRfclose(file))
		std::fprintf(stderr, "frame.txt: the frame rate was not written\n");
}

void BaseApp::SetInputFocus(Node *focus)
{
	if (m_pInputFocus)
		m_pInputManager->UnloadBindings(m_pInputFocus->GetName());
	if (focus)
		m_pInputManager->LoadBindings(focus->GetName());
	else if (m_pFocusView)
	{
		// The view's come to the top again. It has loaded them itself, and unloads them only once.
		m_pInputManager->UnloadBindings(m_pFocusView->GetName());
		m_pInputManager->LoadBindings(m_pFocusView->GetName());
	}
	m_pInputFocus = focus;
}

const char *BaseApp::GetLanguageString(const char *key)
{
	return m_pLanguageStrings ? m_pLanguageStrings->GetString(key) : nullptr;
}

std::string BaseApp::FillLanguageString(const char *key, const char *text)
{
	std::string filled = Translate(key);
	if (const size_t place = filled.find("%s"); place != std::string::npos)
		filled.replace(place, 2, text);
	return filled;
}

uint32_t BaseApp::GetLanguage() const
{
	return m_pLanguageStrings ? m_pLanguageStrings->GetLanguage() : KRLanguageStrings::ENGLISH;
}

float BaseApp::GetConstantFloat(const char *name) const
{
	return m_pConstants ? m_pConstants->GetFloat(name) : 0;
}

int32_t BaseApp::GetConstantSInt32(const char *name) const
{
	return m_pConstants ? m_pConstants->GetSInt32(name) : 0;
}

Node *BaseApp::CreateNodeOfType(const char *typeName)
{
	return CreateRegisteredNode(typeName);
}

int32_t BaseApp::HandleMenu(int32_t, int32_t item)
{
	if (item == 1)
		Quit();
	return 0;
}

int32_t BaseApp::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *)
{
	const std::string_view whole = word;
	const auto number = [&](int32_t index) { return arguments[index]->GetNumber(); };
	const auto flag = [&](int32_t index) { return arguments[index]->GetBoolean(); };
	const auto colour = [&](int32_t index) { return static_cast<uint8_t>(arguments[index]->GetSInt32()); };

	// These want exactly one argument, the others take what they get.
	switch (FourCC(word))
	{
	case FourCC("ambi"):
	case FourCC("brig"):
	case FourCC("disp"):
	case FourCC("farc"):
	case FourCC("floa"):
	case FourCC("focu"):
	case FourCC("fovx"):
	case FourCC("fovy"):
	case FourCC("hire"):
	case FourCC("near"):
		if (count != 1)
			return 1;
	}

	switch (FourCC(word))
	{
	case FourCC("ambi"):
		gKRRenderer->SetAmbientScale(number(0));
		return 0;
	case FourCC("brig"):
		GetVideoDevice()->SetBrightness(number(0));
		return 0;
	case FourCC("clea"):
		if (whole == "clearcolor" && count == 4)
			SetClearColor(255, colour(1), colour(2), colour(3));
		return whole == "clearcolor" || whole == "clearflags" ? 0 : 1;
	case FourCC("clos"):
		SetPopupMessage(nullptr);
		return 0;
	case FourCC("cons"):
		if (count >= 1)
			m_pConstants->LoadRSRCFile(arguments[0]->ConvertToText().c_str(), "txt");
		return 0;
	case FourCC("disp"):
		gKRRenderer->SetDisplayLists(flag(0));
		return 0;
	case FourCC("floa"):
		m_pCommander->BroadcastCommand(FourCC("Bone"), "floa", arguments, 1);
		return 0;
	case FourCC("focu"):
		SetInputFocus(dynamic_cast<Node *>(m_pCommander->FindCommandHandler(arguments[0]->ConvertToText().c_str())));
		return 0;
	case FourCC("farc"):
		if (m_pFocusView)
			m_pFocusView->SetFarClip(number(0));
		return 0;
	case FourCC("near"):
		if (m_pFocusView)
			m_pFocusView->SetNearClip(number(0));
		return 0;
	case FourCC("fovx"):
		if (m_pFocusView)
			m_pFocusView->SetFOVX(number(0));
		return 0;
	case FourCC("fovy"):
		if (m_pFocusView)
			m_pFocusView->SetFOVY(number(0));
		return 0;
	case FourCC("lang"):
		if (count >= 1)
			m_pLanguageStrings->SetLanguage(arguments[0]->ConvertToText().c_str());
		return 0;
	case FourCC("hire"):
		m_bHighResolutionMeshes = flag(0);
		return 0;
	case FourCC("inve"):
		if (gMouseDevice)
			gMouseDevice->SetInvert(!gMouseDevice->IsInverted());
		return 0;
	case FourCC("paus"):
		SetPauseFlag(count ? flag(0) : !m_bPaused);
		return 0;
	case FourCC("quit"):
		Quit();
		return 0;
	case FourCC("refr"):
		m_pEnvironment->Refresh(KRAbsoluteTime::FromSeconds(m_fTurnClock));
		return 0;
	case FourCC("setp"):
		if (count == 1)
			m_pTimeManager->SetFixedStep(ToUInt32(number(0) * 1000));
		return 0;
	case FourCC("turn"):
		if (count >= 1)
			m_fTurnIncrement = number(0);
		return 0;
	case FourCC("fram"):
		WriteFrameRate();
		return 0;
	// Answered, for scripts use them, but there is nothing here that they could change.
	case FourCC("dere"):
	case FourCC("gamm"):
	case FourCC("full"):
	case FourCC("help"):
	case FourCC("trac"):
	case FourCC("vidm"):
		return 0;
	}
	return 1;
}

int32_t BaseApp::GetConsoleVariable(const char *name, Variable *variable)
{
	const std::string_view wanted = name;
	if (wanted == "focus")
	{
		variable->PointAt("input focus", Variable::Object, m_pInputFocus);
		return 0;
	}

	static float noMemoryFigure = 0; // nobody counts memory on this machine
	static uint32_t noFileFigure = 0;
	const struct
	{
		const char *name;
		Variable::Kind kind;
		void *field;
	} variables[] = {
	    {"fps", Variable::Float, &m_fFramesPerSecond},
	    {"spr", Variable::Float, &m_fRenderSeconds},
	    {"spref", Variable::Float, &m_fRefreshSeconds},
	    {"MB", Variable::Float, &noMemoryFigure},
	    {"DLMM", Variable::UInt32, const_cast<uint32_t *>(gKRRenderer->GetDisplayListBytes())},
	    {"DLMH", Variable::UInt32, const_cast<uint32_t *>(gKRRenderer->GetDisplayListPeak())},
	    {"MEM1", Variable::Float, &noMemoryFigure},
	    {"MEM2", Variable::Float, &noMemoryFigure},
	    {"LOW1", Variable::Float, &noMemoryFigure},
	    {"LOW2", Variable::Float, &noMemoryFigure},
	    {"FSBLOCKS", Variable::UInt32, &noFileFigure},
	    {"INODE", Variable::UInt32, &noFileFigure},
	    {"rps", Variable::Float, &m_fPassesPerSecond},
	    {"renderer", Variable::Text, nullptr},
	};
	for (const auto &candidate : variables)
		if (wanted == candidate.name)
		{
			variable->PointAt(candidate.name, candidate.kind, candidate.field);
			return 0;
		}
	return 1;
}
