#include "engine/ui/MenuField.h"

#include "engine/ui/UIStateManager.h"

int32_t MenuField::FieldMenu(int32_t action, int32_t value)
{
	// The application knows no way back from its options: only their own pages do.
	const char *back = GetUIStateManager()->IsUIStateOpen() ? "uimngr.signal(back)" : "app.back()";
	return LeavePage(action, back) || Field::FieldMenu(action, value);
}
