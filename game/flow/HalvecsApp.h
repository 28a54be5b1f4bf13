#pragma once

#include "engine/app/BaseApp.h"
#include "game/flow/AppMode.h"

#include <memory>
#include <string>

class BaseField;
class Dossier;
class HomeMenuManager;

// The game's application object. It is always in one mode (a menu, a movie, play ...) and shows that mode's screen.
// Anybody may request another mode; the change comes with the next frame, which is not drawn.
class HalvecsApp : public BaseApp
{
public:
	HalvecsApp();
	~HalvecsApp() override;

	int32_t InitApp(const char *commandText) override;
	int32_t InitGameManagers(); // from the start screen, when the player has seen it; 0
	void CleanManagers() override;
	void Refresh(const KRAbsoluteTime &now) override;

	HALVECS_APP_MODE GetAppMode() const { return m_nMode; }
	HALVECS_APP_MODE GetPendingMode() const { return m_nPendingMode; }
	int32_t GetMode() const override { return m_nMode; }
	void RequestMode(int32_t mode) override { m_nPendingMode = static_cast<HALVECS_APP_MODE>(mode); }

	// Screens
	BaseField *GetBaseField() const;                                  // the backdrop behind the menus, or null
	Field *GetCurrentScreen() const { return m_CurrentScreen.Get(); } // of the mode, or null
	void ShowGuiScreen(bool show);                                    // the current one

	void SetScenario(const char *name) { m_sSceneName.assign(name, 0, 63); }
	const std::string &GetSceneName() const { return m_sSceneName; }

	// How large a texture of a category ("Characters", "Buildings", "Props") is wanted, from how large it is.
	void GetDesiredTextureSizes(const char *category, uint32_t &width, uint32_t &height) override;

	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

protected:
	void CreateSoldierManagers() override;
	void UpdateHomeMenu() override;
	virtual void SetAppMode(HALVECS_APP_MODE mode);

private:
	HALVECS_APP_MODE HandleExitAppMode(HALVECS_APP_MODE next); // the mode that is really entered
	void HandleEnterAppMode(HALVECS_APP_MODE previous);
	void EnterPlay(HALVECS_APP_MODE previous);
	void CheckSaveData();
	void ShowBackdrop();
	void ShowScreen(Field *screen); // full size; it replaces the current one
	void GoToMainMenu();
	void OpenOrCloseHomeMenu();
	bool ControllerChanged(bool &lost, bool connected, const char *message); // false when it is ignored
	void SetTextureDetail(const char *category, uint32_t level);

	HALVECS_APP_MODE m_nMode = eHALVECS_STARTING_UP;
	HALVECS_APP_MODE m_nPendingMode = eHALVECS_STARTING_UP;
	Handle<Field> m_BaseField;
	Handle<Field> m_CurrentScreen;
	std::unique_ptr<Dossier> m_pDossier;
	std::unique_ptr<HomeMenuManager> m_pHomeMenuManager;
	std::string m_sSceneName;
	bool m_bSceneFromCommandLine = false; // until the first main menu
	bool m_bSaveDataProblem = false;
	bool m_bRemoteLost = false;
	bool m_bNunchukLost = false;
	uint32_t m_nBuildingDetail = 3; // 0 to 3, like the next two
	uint32_t m_nCharacterDetail = 3;
	uint32_t m_nPropDetail = 3;
};

extern HalvecsApp *gHalvecsApp;
