#pragma once

#include "engine/app/PlatformApp.h"
#include "engine/foundation/Handle.h"
#include "engine/foundation/KRTime.h"
#include "engine/script/CommandHandler.h"

#include <array>
#include <memory>
#include <string>

class AnimationManager;
class BaseAppThreads;
class CameraManager;
class Commander;
class Environment;
class Field;
class FieldManager;
class InputManager;
class KRAudioManager;
class KRConstants;
class KRLanguageStrings;
class LightManager;
class MaterialCollisionTable;
class MaterialManager;
class MeshManager;
class Node;
class ParticleManager;
class PhysicsManager;
class PopupMessageField;
class RenderUtility;
class ScriptManager;
class TextField;
class TextureManager;
class TimeManager;
class VertexShaderManager;
class ViewPortField;
class XFontManager;

// The engine's application object ("app"): it creates, owns and deletes the managers, and one call of MainLoop is one
// frame. The game derives its own from it.
class BaseApp : public PlatformApp, public CommandHandler
{
public:
	BaseApp();
	~BaseApp() override;

	int32_t InitApp(const char *commandText) override;
	void InitLanguageStrings() override;
	virtual void CleanManagers(); // empties the managers between two levels

	// The frame
	void MainLoop() override;
	virtual void Refresh(const KRAbsoluteTime &now);
	void SetPauseFlag(bool pause) override;
	float GetFrameSeconds() const { return m_fFrameSeconds; } // of the game's clock
	bool IsPaused() const { return m_bPaused; }
	// While the world is held, level nodes and the AI stand still; physics and cameras go on.
	void HoldWorld(bool hold) { m_bWorldHeld = hold; }
	bool IsWorldHeld() const { return m_bWorldHeld; }
	void SetRenderFlag(bool render) { m_bRender = render; }
	void UpdateAllFieldViewports() override;

	// The pop-up message box: opening one closes the one that is open. A text that is a key is looked up.
	PopupMessageField *ShowMessage(const char *text, bool isKey, bool buttons, const char *yesCommand = nullptr,
	                               const char *noCommand = nullptr);
	void SetPopupMessage(PopupMessageField *message);                            // null closes the one that is open
	PopupMessageField *GetPopupMessage() const { return m_pPopupMessage.Get(); } // null when none is open
	void SetOutText(const char *text, int32_t line);                             // watch lines 0 to 7

	// What scripts call "focus", usually the player's soldier: its input bindings are loaded, or without a node
	// those of the focus view.
	void SetInputFocus(Node *focus);
	Node *GetInputFocus() const { return m_pInputFocus; }
	// The view that the view commands address
	void SetFocusView(ViewPortField *view);
	ViewPortField *GetFocusView() const { return m_pFocusView.Get(); }
	void SetSplitScreenMode(bool on) { m_bSplitScreen = on; }
	bool IsSplitScreenMode() const { return m_bSplitScreen; }

	// Texts and tuning values
	const char *GetLanguageString(const char *key) override; // null when the language has no such key
	uint32_t GetLanguage() const;
	float GetConstantFloat(const char *name) const; // 0 when missing
	int32_t GetConstantSInt32(const char *name) const;

	virtual int32_t GetMode() const { return 0; } // the game's modes are numbers here
	virtual void RequestMode(int32_t) {}
	virtual Node *CreateNodeOfType(const char *typeName); // null for a name that nobody knows
	virtual void GetDesiredTextureSizes(const char *, uint32_t &, uint32_t &) {}
	virtual void SetLoadProgress(float) {}
	int32_t HandleMenu(int32_t menu, int32_t item);

	// Scripts (BaseAppScript.cpp)
	uint32_t GetCommandHandlerType() const override { return FourCC("App "); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
	int32_t GetConsoleVariable(const char *name, Variable *variable) override;

protected:
	// Ends the level, the fields and the world object. Nodes and screens call on the game's managers when they die, so
	// the game does this first, while all of it still stands.
	void EndWorld();
	virtual std::string GetBindingSet(const Node &focus) const; // usually its name

	std::unique_ptr<Environment> m_pEnvironment;
	Handle<Field> m_pPauseMenu; // the game's, closed when the pause ends

	static void CloseField(Field *field); // null for none
	Field *GetConsole() const { return m_pConsole; }
	virtual void UpdateHomeMenu() {} // within the drawing of a frame, before the fields

private:
	static constexpr int WATCH_LINES = 8;

	void CreateManagers();
	void CreateWatchLines();
	void ProcessText();
	void Render();
	void TakeStatistics();
	void WriteFrameRate() const; // appends it to a file in the save folder

	std::unique_ptr<Commander> m_pCommander;
	std::unique_ptr<TimeManager> m_pTimeManager;
	std::unique_ptr<BaseAppThreads> m_pThreads;
	std::unique_ptr<FieldManager> m_pFieldManager;
	std::unique_ptr<KRConstants> m_pConstants;
	std::unique_ptr<KRLanguageStrings> m_pLanguageStrings;
	std::unique_ptr<TextureManager> m_pTextureManager;
	std::unique_ptr<XFontManager> m_pFontManager;
	std::unique_ptr<VertexShaderManager> m_pVertexShaderManager;
	std::unique_ptr<KRAudioManager> m_pAudioManager;
	std::unique_ptr<AnimationManager> m_pAnimationManager;
	std::unique_ptr<CameraManager> m_pCameraManager;
	std::unique_ptr<LightManager> m_pLightManager;
	std::unique_ptr<MaterialManager> m_pMaterialManager;
	std::unique_ptr<MeshManager> m_pMeshManager;
	std::unique_ptr<ParticleManager> m_pParticleManager;
	std::unique_ptr<RenderUtility> m_pRenderUtility;
	std::unique_ptr<ScriptManager> m_pScriptManager;
	std::unique_ptr<InputManager> m_pInputManager;
	std::unique_ptr<PhysicsManager> m_pPhysicsManager;
	std::unique_ptr<MaterialCollisionTable> m_pCollisionTable;

	Field *m_pConsole = nullptr; // the field tree's, like the next
	std::array<TextField *, WATCH_LINES> m_WatchLines = {};
	Handle<PopupMessageField> m_pPopupMessage;
	Handle<ViewPortField> m_pFocusView;
	Node *m_pInputFocus = nullptr; // a node that dies takes the focus away first
	std::string m_sFocusBindings;  // the set that is loaded for it
	uint32_t m_nStateBlock = 0;

	uint32_t m_nFramesRendered = 0; // in this second, like the next
	uint32_t m_nPasses = 0;
	int64_t m_tNextStatistics = 0;
	float m_fFramesPerSecond = 0; // of the last whole second, like the next
	float m_fPassesPerSecond = 0;
	float m_fRenderSeconds = 0;
	float m_fRefreshSeconds = 0;
	float m_fFrameSeconds = 0;
	float m_fTurnClock = 0; // seconds; only the word "refr" uses it
	float m_fTurnIncrement = 0.0333f;
	bool m_bPaused = false;
	bool m_bWorldHeld = false;
	bool m_bRender = true;
	bool m_bSplitScreen = false;
};

extern BaseApp *gBaseApp;
