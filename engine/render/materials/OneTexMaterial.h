#pragma once

#include "engine/render/materials/BaseMaterial.h"

// The common material of the world: one texture, lit by lamps or by the zone's light map, or glowing like fire.
class OneTexMaterial : public BaseMaterial
{
public:
	explicit OneTexMaterial(const char *name = nullptr) : OneTexMaterial(2, name) {}

	void ListFields(Record &record) override;
	int32_t SetupPass(uint32_t renderFlags, int32_t pass, KRAbsoluteTime now) override;

protected:
	OneTexMaterial(uint32_t type, const char *name) : BaseMaterial(type, name) {}
	bool ParseChunk(const std::string &key, TextReader &text) override;

private:
	TextureMap m_DiffuseMap;
	KRMaterialShine m_Shine;
};
