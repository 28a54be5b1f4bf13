/*
 * Builds the engine's managers at start-up, runs the frames and takes everything down again.
 * InitApp makes the Commander, lets the platform start and then makes the rest. From there
 * MainLoop moves the clock, passes input and console lines on to the fields and the Commander, and
 * lets Refresh and then Render act on the outcome. These methods use the managers without testing
 * them, so they may run only after InitApp has come to its end. Refresh also needs m_pEnvironment
 * to be set, unless the game is paused.
 */
#include "engine/app/BaseApp.h"

#include "engine/app/BaseAppThreads.h"
#include "engine/app/NodeClasses.h"
#include "engine/audio/KRAudioManager.h"
#include "engine/effects/KRSFX.h"
#include "engine/effects/ParticleManager.h"
#include "engine/foundation/Numbers.h"
#include "engine/foundation/Random.h"
#include "engine/mesh/MeshManager.h"
#include "engine/mesh/animation/AnimationManager.h"
#include "engine/physics/PhysicsManager.h"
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
#include "platform/wii/VeltraneEngine.h"
#include "platform/wii/VibrationSystem.h"

#include <utility>

BaseApp *gBaseApp = nullptr;

BaseApp::BaseApp()
{
	gBaseApp = this;
	// Scripts address the object by this name, as in the "app.closemessage()" that ShowMessage
	// gives to its box.
	SetName("app");
}

// The order matters: fields go before the fonts and textures they hold, everything that scripts can address before
// the Commander.
BaseApp::~BaseApp()
{
	// A derived class may have called this already: bindings, root field and environment are then
	// empty, and the second call finds nothing to end.
	EndWorld();
	m_pFieldManager.reset();
	m_pCollisionTable.reset();
	m_pRenderUtility.reset();
	m_pInputManager.reset();
	m_pScriptManager.reset();
	m_pCameraManager.reset();
	m_pFontManager.reset();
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
	// The Commander still stands here. It is a member that goes after this body, when the managers
	// above are gone.
	gBaseApp = nullptr;
}

void BaseApp::EndWorld()
{
	// The view goes first: with one still set, SetInputFocus(nullptr) would load that view's
	// bindings instead of only unloading the old ones.
	SetFocusView(nullptr);
	SetInputFocus(nullptr); // the bindings go before the nodes do
	if (m_pEnvironment)
		m_pEnvironment->DumpEnvironment();
	// The pointer is cleared before the fields shut down, so a repeated call skips them. The
	// environment object itself is released only after the fields.
	if (std::exchange(m_pRootField, nullptr))
		m_pFieldManager->ShutDownFields();
	m_pEnvironment.reset();
}

void BaseApp::InitLanguageStrings()
{
	if (m_pLanguageStrings)
		return;
	m_pLanguageStrings = std::make_unique<KRLanguageStrings>();
	// English is the fallback when the console's own language cannot be set.
	if (!m_pLanguageStrings->SetLanguage(KRLanguageStrings::DetermineNativeLanguage()))
		m_pLanguageStrings->SetLanguage(KRLanguageStrings::ENGLISH);
}

int32_t BaseApp::InitApp(const char *commandText)
{
	m_pCommander = std::make_unique<Commander>(); // first, so that everyone can register from his constructor
	const int32_t result = PlatformApp::InitApp(commandText);
	// A quit during the platform's start can return 0 here with no managers made, so 0 alone does
	// not mean that frames may run.
	if (result || m_bQuit)
		return result;
	m_pCommander->RegisterCommandHandler(this);

	CreateManagers();
	m_Viewport = {0, 0, static_cast<int32_t>(GetDisplayWidth()), static_cast<int32_t>(GetDisplayHeight()), 0, 1};
	// Render applies this block again at the start of each drawing.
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
	// Borrowed from the field manager. It has to be there before the console and the watch lines,
	// which hang from it.
	m_pRootField = m_pFieldManager->GetRootField();

	m_pConstants = std::make_unique<KRConstants>();
	m_pConstants->LoadRSRCFile("constants", "txt");
	m_pTextureManager = std::make_unique<TextureManager>(400, 30);
	m_pFontManager = std::make_unique<XFontManager>();

	// The field tree owns it. It covers the width from 0 to 0.76 and so leaves the watch lines,
	// which begin at 0.88, uncovered.
	m_pConsole = new ConsoleField(m_pRootField, {0, 0, 0.76f, 1});
	m_pConsole->SetFieldDepth(10);
	m_pConsole->SetFieldVisible(false);

	// The cast keeps the low 32 bits of the clock, the part that changes fastest, so runs begin
	// with different seeds.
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
	// CreateNodeOfType finds classes by name in this registry, so it is filled before any level
	// can ask for a node.
	RegisterEngineNodeClasses();
	m_pCollisionTable = std::make_unique<MaterialCollisionTable>();
	KRSFX::ServeCollisionTable();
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
	// Gives back what GetXFont handed out; the text fields hold the font themselves.
	m_pFontManager->ReleaseXFont(font);
}

// Works on the managers in place, so pointers to them stay good. Materials come after the meshes
// and particles, as in the destructor. Textures, fonts and sounds are not emptied here.
void BaseApp::CleanManagers()
{
	m_pCollisionTable->Cleanup();
	KRSFX::Cleanup();
	m_pAnimationManager->Cleanup();
	m_pLightManager->Cleanup();
	m_pMeshManager->Cleanup();
	m_pParticleManager->Cleanup();
	m_pPhysicsManager->Cleanup();
	m_pMaterialManager->Cleanup();
	m_pScriptManager->Cleanup();
}

void BaseApp::MainLoop()
{
	m_pThreads->ProcessNotifications();
	const int64_t started = OSGetTime();
	const KRAbsoluteTime before = m_pTimeManager->GetGameTime();
	m_pTimeManager->UpdateTime();
	const KRAbsoluteTime now = m_pTimeManager->GetGameTime();
	// Game time counts in milliseconds: a step of 33 gives 0.033 seconds.
	m_fFrameSeconds = (now - before) / KRAbsoluteTime(1000);
	m_pAudioManager->Update();
	m_pInputManager->ProcessInput();
	ProcessText();
	// The lines are queued before Refresh gives the Commander its turn, so they can take effect in
	// this same frame. An empty string ends the loop.
	for (std::string line = ConsoleNextCommand(); !line.empty(); line = ConsoleNextCommand())
		m_pCommander->AddEvent(line.c_str());
	m_pFieldManager->ProcessFieldIdle();
	m_pFieldManager->ProcessFieldMessages();

	Refresh(now);
	// Covers audio, input, fields and Refresh, but not the notifications, which came before the
	// clock was read.
	m_fRefreshSeconds = static_cast<float>(OSGetTime() - started) / 1000;
	if (m_bRender)
		Render();
	// Counted even when nothing is drawn, so passes per second can exceed frames per second.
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
	// Moves at most one step per frame. At game time 10 the clock goes from 0 to 0.0333; at 20 it
	// waits, since 33 is not below 20; at 40 it goes to 0.0666. After a long frame it catches up
	// one step at a time.
	if (ToSInt64(1000 * m_fTurnClock) < m_pTimeManager->GetGameTime().GetValue())
		m_fTurnClock += m_fTurnIncrement;
	// Runs during a pause too, or no script could end it. The flag is tested afterwards, so a
	// pause set by a script holds the world in this very frame.
	m_pCommander->Refresh(now);
	if (!m_bPaused)
		m_pEnvironment->Refresh(now);
	TakeStatistics();
}

void BaseApp::TakeStatistics()
{
	const int64_t now = m_pTimeManager->GetSystemTime().GetValue();
	// System time is used, so the figures go on during a pause. After a count at 5000 the next
	// comes at the first call past 6000, and the counts are taken as they are, not divided by the
	// exact time.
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
	// Taken before the swap, so waiting for the display does not count as render time.
	m_fRenderSeconds = static_cast<float>(OSGetTime() - started) / 1000;
	GetVideoDevice()->SwapBuffers();
	++m_nFramesRendered;
}

void BaseApp::SetPauseFlag(bool pause)
{
	// Keeps Stop and Start in pairs: pausing twice still needs only one call to resume.
	if (pause == m_bPaused)
		return;
	m_bPaused = pause;
	if (pause)
		m_pTimeManager->Stop();
	else
	{
		CloseField(m_pPauseMenu.Get());
		m_pTimeManager->Start();
	}
	m_pAudioManager->Pause(pause);
	gpVibration->Pause(pause);
}

// Closed fields may be in the middle of their own event.
void BaseApp::CloseField(Field *field)
{
	if (field)
		field->DeleteLater();
}

PopupMessageField *BaseApp::ShowMessage(const char *text, bool isKey, bool buttons, const char *yesCommand,
                                        const char *noCommand)
{
	SetPopupMessage(nullptr);
	auto *message = new PopupMessageField(m_pRootField, nullptr, true);
	// The earlier box is gone from the handle by now, so this only stores the new one. Its close
	// message later comes back through HandleCommand and ends in SetPopupMessage(nullptr).
	SetPopupMessage(message);
	message->Init(text, isKey, buttons, yesCommand, noCommand, false, false);
	message->SetFieldDepth(1000);
	message->SetCloseMessage("app.closemessage()");
	// An empty command counts as none. With a yes command alone the box gets no cancel message;
	// with both, with neither or with only a no command, cancelling closes it.
	const bool onlyYes = yesCommand && *yesCommand && !(noCommand && *noCommand);
	if (!onlyYes)
		message->SetCancelMessage("app.closemessage()");
	return message;
}

void BaseApp::SetPopupMessage(PopupMessageField *message)
{
	// Do not pass the box that is already open: it would be marked for deletion and still be kept
	// as the current one.
	CloseField(GetPopupMessage());
	m_pPopupMessage = message;
}

void BaseApp::SetOutText(const char *text, int32_t line)
{
	// Other line numbers are ignored, as are calls made before the watch lines exist.
	if (line >= 0 && line < WATCH_LINES && m_WatchLines[line])
		m_WatchLines[line]->SetText(text, false);
}

void BaseApp::UpdateAllFieldViewports()
{
	m_pFieldManager->UpdateAllFieldViewports();
}

void BaseApp::SetFocusView(ViewPortField *view)
{
	// Bindings do not follow by themselves; they are chosen anew at the next SetInputFocus.
	m_pFocusView = view;
}

std::string BaseApp::GetBindingSet(const Node &focus) const
{
	return focus.GetName();
}

void BaseApp::SetInputFocus(Node *focus)
{
	// Stored before the comparison below, because two nodes can share one binding set and the
	// focus must still move.
	m_pInputFocus = focus;
	// A node decides first, then the focus view; with neither the name is empty, and the old set
	// is unloaded without a new one.
	const std::string set = focus ? GetBindingSet(*focus) : m_pFocusView ? GetFocusView()->GetName() : "";
	if (set == m_sFocusBindings)
		return;
	if (!m_sFocusBindings.empty())
		m_pInputManager->UnloadBindings(m_sFocusBindings.c_str());
	if (!set.empty())
		m_pInputManager->LoadBindings(set.c_str());
	m_sFocusBindings = set;
}

const char *BaseApp::GetLanguageString(const char *key)
{
	// Null as well until InitLanguageStrings has run; GetLanguage answers English in that time.
	return m_pLanguageStrings ? m_pLanguageStrings->GetString(key) : nullptr;
}

uint32_t BaseApp::GetLanguage() const
{
	return m_pLanguageStrings ? m_pLanguageStrings->GetLanguage() : KRLanguageStrings::ENGLISH;
}

float BaseApp::GetConstantFloat(const char *name) const
{
	// Before the constants exist the answer is 0 too, so callers cannot tell that from a real 0.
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
	// The menu number is ignored, and the result is 0 for each item.
	if (item == 1)
		Quit();
	return 0;
}
