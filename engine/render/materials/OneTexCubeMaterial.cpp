#include "engine/render/materials/OneTexCubeMaterial.h"

const char *OneTexCubeMaterial::ParseChunk(const std::string &key, const char *value, const char *end)
{
	if (key == "cubemap")
		return ParseTexMapChunk(value, end, m_CubeMap, false);
	return OneTexMaterial::ParseChunk(key, value, end);
}

uint32_t OneTexCubeMaterial::Read(KRFile *file)
{
	return OneTexMaterial::Read(file) && m_CubeMap.Read(file);
}

uint32_t OneTexCubeMaterial::Write(KRFile *file) const
{
	return OneTexMaterial::Write(file) && m_CubeMap.Write(file);
}
