#pragma once

#include "engine/render/materials/BaseMaterial.h"

// Characters cast no shadow volumes on this machine: files may name the class, and it never draws.
class ShadowVolumeMaterial : public BaseMaterial
{
public:
	explicit ShadowVolumeMaterial(const char *name = nullptr) : BaseMaterial(10, name) {}

	int32_t SetupPass(uint32_t, int32_t, KRAbsoluteTime) override { return -1; }
};
