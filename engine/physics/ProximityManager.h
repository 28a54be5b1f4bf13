#pragma once

#include "engine/script/Manager.h"

// Trigger volumes, sight and hearing ("prox").
class ProximityManager : public Manager
{
public:
	ProximityManager() { RegisterAs("prox"); }
	void Cleanup() override {}
	uint32_t GetCommandHandlerType() const override { return FourCC("Trig"); }
};
