#include "game/screens/FieldRegistry.h"

#include "engine/ui/UIStateManager.h"
#include "game/screens/OptionsPages.h"

void RegisterFieldGame()
{
	UIStateManager *manager = GetUIStateManager();
	manager->RegisterCreatableField(UIFieldRegister<OptionsController>::Create, "OptionsController");
	manager->RegisterCreatableField(UIFieldRegister<OptionsHud>::Create, "OptionsHud");
	manager->RegisterCreatableField(UIFieldRegister<OptionsMain>::Create, "OptionsMain");
	manager->RegisterCreatableField(UIFieldRegister<OptionsSound>::Create, "OptionsSound");
}
