#pragma once

#include "engine/render/materials/BaseMaterial.h"

// Two textures, the second laid over the first where it is opaque.
class TwoTexOverlayMaterial : public BaseMaterial
{
public:
	explicit TwoTexOverlayMaterial(const char *name = nullptr) : BaseMaterial(7, name) {}

	void ListFields(Record &record) override;
	int32_t SetupPass(uint32_t renderFlags, int32_t pass, KRAbsoluteTime now) override;

protected:
	bool ParseChunk(const std::string &key, TextReader &text) override;

private:
	TextureMap m_LowerMap, m_UpperMap;
	KRMaterialShine m_Shine{{1, 1, 1}, 1, 1};
};
