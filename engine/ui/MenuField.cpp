#include "engine/ui/MenuField.h"

#include "engine/ui/UIStateManager.h"

int32_t MenuField::FieldMenu(int32_t action, int32_t value)
{
	switch (action)
	{
	case MENU_ACCEPT:
	case MENU_ACCEPT_TOO:
		Queue("app.advance()");
		return 1;
	case MENU_BACK:
		PlayMenuSound("mn_fx_1backupclick");
		// The application knows no way back from its options: only their own pages do.
		Queue(GetUIStateManager()->IsUIStateOpen() ? "uimngr.signal(back)" : "app.back()");
		return 1;
	}
	return Field::FieldMenu(action, value);
}
