#pragma once

#include "platform/console/gx.h"

#include <cstdint>

// An indexed draw that was recorded once, to be called with whatever state is then in force.
struct KRDisplayList
{
	GXDisplayList commands;
	uint32_t size = 0; // in bytes; 0 while nothing is recorded
};
