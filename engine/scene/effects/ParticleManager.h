#pragma once

#include "engine/script/Manager.h"

// The particles of every emitter.
class ParticleManager : public Manager
{
public:
	void Cleanup() override {}
};
