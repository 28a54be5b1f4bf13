#pragma once

#include "engine/render/materials/BaseMaterial.h"

// Pictures and plain quads that lie on the screen, where no camera looks. Their vertices are in clip space.
class ScreenspaceMaterial : public BaseMaterial
{
public:
	explicit ScreenspaceMaterial(const char *name = nullptr) : BaseMaterial(9, name) {}

	void ListFields(Record &record) override;
	// Without a texture, the quad multiplies the picture by the renderer's material colour.
	int32_t SetupPass(uint32_t renderFlags, int32_t pass, KRAbsoluteTime now) override;

	void SetTexture(int32_t texture, bool repeats = false); // stays the caller's; -1 for none
	void SetBrightening(bool on) { m_bBrightens = on; }     // without a texture, that product counts twice
	void SetCovering(bool on) { m_bCovers = on; }           // where it hides the picture, only its depth is drawn

private:
	TextureMap m_Map;
	bool m_bBrightens = false, m_bCovers = false;
	uint32_t m_dwScreenPolygon = 0; // 1 when the map's transform applies; only files set it
};
