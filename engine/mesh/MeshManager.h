#pragma once

#include "engine/script/Manager.h"

// The meshes in use, shared by name.
class MeshManager : public Manager
{
public:
	void Cleanup() override {}
};
