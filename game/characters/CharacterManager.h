#pragma once

#include "engine/script/Manager.h"

// Profiles of soldiers, enemies and civilians ("cmgr").
class CharacterManager : public Manager
{
public:
	CharacterManager() { RegisterAs("cmgr"); }
	void Cleanup() override {}
	uint32_t GetCommandHandlerType() const override { return FourCC("Char"); }
};
