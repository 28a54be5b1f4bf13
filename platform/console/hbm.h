#pragma once

#include <cstdint>

struct KPADStatus;

// The HOME menu's hands: which of its buttons is meant, and when it is pressed. Whoever opens the menu draws it.

enum HBMButton : int32_t
{
	HBMClose = 0,
	HBMLeave = 1, // the game
	HBMReset = 2,
	HBMButtons = 3,
};

struct HBMPlace // fractions of the screen
{
	float left, top, right, bottom;
};

void HBMCreate(const KPADStatus &remote);
int32_t HBMCalc(const KPADStatus &remote); // one frame; below 0 until a button was pressed
int32_t HBMGetSelectBtnNum();
HBMPlace HBMGetPlace(int32_t button);
