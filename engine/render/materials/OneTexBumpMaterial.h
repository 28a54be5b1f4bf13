#pragma once

#include "engine/render/materials/BaseMaterial.h"

// A material with a relief, which only binary files bring. No lamp shapes it on this machine: the relief's picture is
// drawn as it is, and where the zone has a light map the texture lies over it.
class OneTexBumpMaterial : public BaseMaterial
{
public:
	explicit OneTexBumpMaterial(const char *name = nullptr) : OneTexBumpMaterial(3, name) {}

	void ListFields(Record &record) override;
	int32_t SetupPass(uint32_t renderFlags, int32_t pass, KRAbsoluteTime now) override;

protected:
	OneTexBumpMaterial(uint32_t type, const char *name) : BaseMaterial(type, name) {}

private:
	TextureMap m_DiffuseMap, m_BumpMap;
	KRMaterialShine m_Shine{{1, 1, 1}, 1, 1};
};

// With a map of highlights, kept and not drawn.
class OneTexBumpGlossMaterial : public OneTexBumpMaterial
{
public:
	explicit OneTexBumpGlossMaterial(const char *name = nullptr) : OneTexBumpMaterial(4, name) {}

	void ListFields(Record &record) override;

private:
	TextureMap m_SpecularMap;
};

// With a map for lighting every pixel, kept and not drawn.
class OneTexBumpGlossPerpixMaterial : public OneTexBumpMaterial
{
public:
	explicit OneTexBumpGlossPerpixMaterial(const char *name = nullptr) : OneTexBumpMaterial(5, name) {}

	void ListFields(Record &record) override;
	int32_t SetupPass(uint32_t renderFlags, int32_t pass, KRAbsoluteTime now) override;

private:
	TextureMap m_PerPixelMap;
};
