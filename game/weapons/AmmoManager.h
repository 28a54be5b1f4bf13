#pragma once

#include "engine/script/Manager.h"

// The kinds of ammunition.
class AmmoManager : public Manager
{
public:
	void Cleanup() override {}
};
