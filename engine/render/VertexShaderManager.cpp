/*
 * Keeps a table of four-float registers in memory that drawing code fills and reads back. The
 * setters all end in SetVertexShaderConstant4Floats, which holds the range check. Matrices are
 * stored column by column, so three registers carry all of a matrix but its fourth column. The
 * global pointer is set while the object lives.
 */
#include "engine/render/VertexShaderManager.h"

#include "engine/files/KRTypedIO.h"
#include "engine/foundation/KRMath.h"

#include <cassert>

namespace
{

// 17 bones of three registers fill 45 to 95, the end of the table: 45 + 3 * 17 = 96.
constexpr uint32_t FIRST_BONE_CONSTANT = 45;
[[maybe_unused]] constexpr uint32_t MOST_BONES = 17;

} // namespace

VertexShaderManager *gVertexShaderManager = nullptr;

VertexShaderManager::VertexShaderManager()
{
	SetVertexShaderConstant4Floats(0, 0, 0.5f, 0.0078125f, 1);
	SetVertexShaderConstant4Floats(1, 1, 2, 256, 0.1f);
	gVertexShaderManager = this;
}

VertexShaderManager::~VertexShaderManager()
{
	gVertexShaderManager = nullptr;
}

void VertexShaderManager::SetVertexShaderConstantVector(uint32_t constant, KRVECTOR3 value)
{
	SetVertexShaderConstant4Floats(constant, value.x, value.y, value.z, 1);
}

void VertexShaderManager::SetVertexShaderConstantVector(uint32_t constant, KRVECTOR4 value)
{
	SetVertexShaderConstant4Floats(constant, value.x, value.y, value.z, value.w);
}

void VertexShaderManager::SetVertexShaderConstantVector(uint32_t constant, const KRCOLORVALUE &value)
{
	SetVertexShaderConstant4Floats(constant, value.r, value.g, value.b, value.a);
}

void VertexShaderManager::SetVertexShaderConstant4Floats(uint32_t constant, float x, float y, float z, float w)
{
	// Registers run from 0 to 95, and a run has to fit as a whole: a full matrix may start at 92
	// at the latest.
	assert(constant < m_Constants.size());
	m_Constants[constant] = {x, y, z, w};
}

void VertexShaderManager::SetVertexShaderConstantMatrixTranspose(uint32_t first, const KRMATRIX &matrix)
{
	for (uint32_t k = 0; k < 4; ++k)
		SetVertexShaderConstant4Floats(first + k, matrix.m[0][k], matrix.m[1][k], matrix.m[2][k], matrix.m[3][k]);
}

void VertexShaderManager::GetVertexShaderConstantMatrix3x4Transpose(uint32_t first, KRMATRIX *matrix) const
{
	*matrix = {};
	// The fourth column is not read back; it keeps what the empty initialiser gives it.
	for (uint32_t k = 0; k < 3; ++k)
	{
		const KRVECTOR4 &column = GetVertexShaderConstant(first + k);
		matrix->m[0][k] = column.x;
		matrix->m[1][k] = column.y;
		matrix->m[2][k] = column.z;
		matrix->m[3][k] = column.w;
	}
}

void VertexShaderManager::SetVertexShaderSinCosConstants(uint32_t first)
{
	SetVertexShaderConstant4Floats(first, 0.25f, 0.5f, 0.75f, 1);
	SetVertexShaderConstant4Floats(first + 1, -24.980804f, 60.14581f, -85.45379f, 64.939354f);
	SetVertexShaderConstant4Floats(first + 2, -19.739208f, 1, -1, 0.15915494f); // the last is 1 / 2π
}

void VertexShaderManager::SetVertexShaderBoneConstants(const HardwareBoneInfo *infos, const KRMATRIX *skeleton,
                                                       uint32_t count)
{
	assert(count <= MOST_BONES);
	for (uint32_t i = 0; i < count; ++i)
	{
		KRMATRIX bone;
		// The info's bone picks the skeleton's matrix, but i alone picks the registers: the third
		// info fills 51, 52 and 53, whichever bone it names.
		MatMultiply(&bone, &infos[i].offset, &skeleton[infos[i].bone]);
		for (uint32_t k = 0; k < 3; ++k)
			SetVertexShaderConstant4Floats(FIRST_BONE_CONSTANT + 3 * i + k, bone.m[0][k], bone.m[1][k], bone.m[2][k],
			                               bone.m[3][k]);
	}
}
