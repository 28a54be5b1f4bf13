/*
 * Hands the state manager a Create function for each options page, under the name of its class.
 * These strings are what state files refer to, so renaming a class must not change its string
 * without changing those files too.
 */
#include "game/screens/FieldRegistry.h"

#include "engine/ui/UIStateManager.h"
#include "game/screens/options/OptionsPages.h"
#include "game/screens/options/OptionsVideo.h"
#include "game/screens/options/SettingsPages.h"

void RegisterFieldGame()
{
	UIStateManager *manager = GetUIStateManager();
	manager->RegisterCreatableField(UIFieldRegister<OptionsController>::Create, "OptionsController");
	manager->RegisterCreatableField(UIFieldRegister<OptionsHud>::Create, "OptionsHud");
	manager->RegisterCreatableField(UIFieldRegister<OptionsMain>::Create, "OptionsMain");
	manager->RegisterCreatableField(UIFieldRegister<OptionsSound>::Create, "OptionsSound");
	manager->RegisterCreatableField(UIFieldRegister<OptionsVideo>::Create, "OptionsVideo");
	manager->RegisterCreatableField(UIFieldRegister<SPControlOptionsField>::Create, "SPControlOptionsField");
}
