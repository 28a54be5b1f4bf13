#include "game/screens/MainMenu.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/script/Commander.h"
#include "engine/ui/TextField.h"
#include "platform/wii/InputManager.h"

MainMenu::MainMenu(Field *parent, const char *name) : GameMenuField(parent, name) {}

MainMenu::~MainMenu()
{
	if (gInputManager)
		gInputManager->UnloadBindings("mainmenu");
}

int32_t MainMenu::Init()
{
	gAudioManager->MenuEnableMusic(true);
	gCommander->RunRSRCFile("txt", "newmainmenu-wii");
	gInputManager->LoadBindings("mainmenu");
	if (auto *version = dynamic_cast<TextField *>(GetChildByName("mmversion")))
		version->SetText("1,0,0,0", false);
	// Campaigns, profiles and tutorials have no screens yet.
	for (const char *name : {"splayer", "mplayer", "mdossier", "tutorial", "scrapbook"})
		if (Field *button = GetChildByName(name))
			button->SetFieldEnabled(false);
	return 1;
}

// There is nowhere to go back to.
int32_t MainMenu::FieldMenu(int32_t action, int32_t value)
{
	return action == MENU_BACK ? 1 : GameMenuField::FieldMenu(action, value);
}
