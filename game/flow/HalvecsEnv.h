#pragma once

#include "engine/scene/Environment.h"

// The game's world: in which order its managers move on each frame.
class HalvecsEnv : public Environment
{
public:
	void Refresh(const KRAbsoluteTime &now) override;
};
