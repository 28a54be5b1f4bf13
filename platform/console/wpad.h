#pragma once

#include <cstdint>

// The remote's motor: a gamepad that can rumble stands in for the first remote's.
void WPADControlMotor(uint32_t channel, bool on);
