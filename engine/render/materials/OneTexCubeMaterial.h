#pragma once

#include "engine/render/materials/OneTexMaterial.h"

// A material with reflections. They are kept in its file; this machine draws it as a OneTexMaterial.
class OneTexCubeMaterial : public OneTexMaterial
{
public:
	explicit OneTexCubeMaterial(const char *name = nullptr) : OneTexMaterial(6, name) {}

	void ListFields(Record &record) override;

protected:
	const char *ParseChunk(const std::string &key, const char *value, const char *end) override;

private:
	TextureMap m_CubeMap;
};
