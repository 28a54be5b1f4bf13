#pragma once

#include "engine/render/materials/BaseMaterial.h"

// Geometry without a texture: lit, or shining by itself, in its own colour.
class NotexMaterial : public BaseMaterial
{
public:
	explicit NotexMaterial(const char *name = nullptr) : BaseMaterial(1, name) {}

	void ListFields(Record &record) override;
	int32_t SetupPass(uint32_t renderFlags, int32_t pass, KRAbsoluteTime now) override;

protected:
	bool ParseChunk(const std::string &key, TextReader &text) override;

private:
	KRVECTOR3 m_vDiffuse; // stored only
	KRMaterialShine m_Shine;
};
