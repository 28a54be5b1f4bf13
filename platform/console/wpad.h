#pragma once

#include <cstdint>

// The motor of remote 0 or 1: that player's gamepad stands in for it, if it can rumble.
void WPADControlMotor(uint32_t channel, bool on);
