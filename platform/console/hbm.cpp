#include "platform/console/hbm.h"
#include "platform/console/kpad.h"

#include <algorithm>

namespace
{

constexpr float WIDTH = 0.36f, HEIGHT = 0.07f, TOP = 0.44f, DISTANCE = 0.1f;

struct Menu
{
	int32_t selected = HBMClose;
	float x = 0, y = 0;      // of the pointer, when it was last moved
	bool hasPointer = false; // it has been, since the menu opened
} menu;

int32_t FindButtonAt(float x, float y)
{
	for (int32_t i = 0; i < HBMButtons; i++)
	{
		const HBMPlace place = HBMGetPlace(i);
		if (x >= place.left && x < place.right && y >= place.top && y < place.bottom)
			return i;
	}
	return -1;
}

// Where the player steps: -1 up, 1 down
int32_t GetStep(const KPADStatus &remote)
{
	return remote.pressed == KPADUp ? -1 : remote.pressed == KPADDown;
}

} // namespace

// A pointer that happens to lie on a button neither selects nor presses it. Until it is moved, a click means what is
// lit.
void HBMCreate(const KPADStatus &remote)
{
	menu = {HBMClose, remote.x, remote.y};
}

HBMPlace HBMGetPlace(int32_t button)
{
	const float top = TOP + DISTANCE * float(button);
	return {(1 - WIDTH) / 2, top, (1 + WIDTH) / 2, top + HEIGHT};
}

int32_t HBMCalc(const KPADStatus &remote)
{
	menu.selected = std::clamp(menu.selected + GetStep(remote), 0, HBMButtons - 1);
	const bool moved = KPADHasMoved(menu.x, menu.y, remote.x, remote.y);
	if (moved)
		menu = {menu.selected, remote.x, remote.y, true};
	const int32_t pointed = FindButtonAt((remote.x + 1) / 2, (remote.y + 1) / 2);
	const bool clicked = menu.hasPointer && remote.pressed == KPADA && !remote.fromKeys;
	if (pointed >= 0 && (clicked || moved))
		menu.selected = pointed;

	if (remote.pressed == KPADB || remote.pressed == KPADHome)
		menu.selected = HBMClose;
	else if (remote.pressed != KPADA || (clicked && pointed < 0))
		return -1;
	return menu.selected;
}

int32_t HBMGetSelectBtnNum()
{
	return menu.selected;
}
