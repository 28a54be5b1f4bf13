/*
 * Takes the "cubemap" chunk itself and leaves other keys to OneTexMaterial; in the record the cube
 * map follows the parent's fields.
 */
#include "engine/render/materials/OneTexCubeMaterial.h"

#include "engine/files/Record.h"

bool OneTexCubeMaterial::ParseChunk(const std::string &key, TextReader &text)
{
	if (key != "cubemap")
		return OneTexMaterial::ParseChunk(key, text);
	ParseTexMapChunk(text, m_CubeMap, false);
	return true;
}

void OneTexCubeMaterial::ListFields(Record &record)
{
	OneTexMaterial::ListFields(record);
	record(m_CubeMap);
}
