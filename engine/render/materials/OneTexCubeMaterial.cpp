#include "engine/render/materials/OneTexCubeMaterial.h"

#include "engine/files/Record.h"

const char *OneTexCubeMaterial::ParseChunk(const std::string &key, const char *value, const char *end)
{
	if (key == "cubemap")
		return ParseTexMapChunk(value, end, m_CubeMap, false);
	return OneTexMaterial::ParseChunk(key, value, end);
}

void OneTexCubeMaterial::ListFields(Record &record)
{
	OneTexMaterial::ListFields(record);
	record(m_CubeMap);
}
