#pragma once

#include "engine/script/Manager.h"

// The kinds of weapons ("wmgr").
class WeaponManager : public Manager
{
public:
	WeaponManager() { RegisterAs("wmgr"); }
	void Cleanup() override {}
	uint32_t GetCommandHandlerType() const override { return FourCC("wpnM"); }
};
