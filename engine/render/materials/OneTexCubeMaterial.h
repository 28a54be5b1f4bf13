#pragma once

#include "engine/render/materials/OneTexMaterial.h"

// A material with reflections. They are kept in its file; this machine draws it as a OneTexMaterial.
class OneTexCubeMaterial : public OneTexMaterial
{
public:
	explicit OneTexCubeMaterial(const char *name = nullptr) : OneTexMaterial(6, name) {}

	void ListFields(Record &record) override;

protected:
	bool ParseChunk(const std::string &key, TextReader &text) override;

private:
	TextureMap m_CubeMap;
};
