#pragma once

#include "engine/render/materials/BaseMaterial.h"

// The shapes and lines of the render utility: the renderer's material colour, times the colours of the vertices where
// those are switched on. Depth, culling and blending are the utility's to choose.
class RenderUtilityMaterial : public BaseMaterial
{
public:
	explicit RenderUtilityMaterial(const char *name = nullptr) : BaseMaterial(13, name) {}

	void ListFields(Record &record) override;
	int32_t SetupPass(uint32_t renderFlags, int32_t pass, KRAbsoluteTime now) override;

private:
	TextureMap m_Map; // stored only, like the number
	uint32_t m_dwStored = 0xFFFFFFFF;
};
