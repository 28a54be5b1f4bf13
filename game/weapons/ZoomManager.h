#pragma once

#include "engine/script/Manager.h"

// The kinds of sights that weapons look through.
class ZoomManager : public Manager
{
public:
	void Cleanup() override {}
};
