#pragma once

#include "engine/render/materials/BaseMaterial.h"

// What all text is drawn with: a page of glyphs in the text's colour. Its vertices are in clip space.
class XFontMaterial : public BaseMaterial
{
public:
	explicit XFontMaterial(const char *name = nullptr) : BaseMaterial(12, name) {}

	void ListFields(Record &record) override;
	int32_t SetupPass(uint32_t renderFlags, int32_t pass, KRAbsoluteTime now) override;

	void SetTexture(int32_t texture) { m_Map.BorrowTexture(texture); } // stays the font's
	void SetColor(uint32_t color) { m_dwColor = color; }               // 0xRRGGBBAA

private:
	TextureMap m_Map;
	uint32_t m_dwColor = 0xFFFFFFFF;
};
