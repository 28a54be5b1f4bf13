#pragma once

#include "engine/foundation/KRTypes.h"

#include <array>
#include <cstdint>

struct HardwareBoneInfo;

// 96 registers of four floats through which drawing code shares values of one draw: fog, colours, bone matrices.
// Nothing reaches the graphics hardware; whoever needs a value reads it back.
class VertexShaderManager
{
public:
	VertexShaderManager();
	~VertexShaderManager();

	void SetVertexShaderConstantVector(uint32_t constant, KRVECTOR3 value); // w becomes 1
	void SetVertexShaderConstantVector(uint32_t constant, KRVECTOR4 value);
	void SetVertexShaderConstantVector(uint32_t constant, const KRCOLORVALUE &value);
	void SetVertexShaderConstant4Floats(uint32_t constant, float x, float y, float z, float w);
	KRVECTOR4 GetVertexShaderConstant(uint32_t constant) const { return m_Constants[constant]; }
	// The matrix's columns in four registers, and its first three read back from three.
	void SetVertexShaderConstantMatrixTranspose(uint32_t first, const KRMATRIX &matrix);
	void GetVertexShaderConstantMatrix3x4Transpose(uint32_t first, KRMATRIX *matrix) const;
	void SetVertexShaderSinCosConstants(uint32_t first); // coefficients of a sine and cosine series, three registers
	// Three registers for each of at most 17 bones, from register 45 on. The infos pick from the skeleton's matrices.
	void SetVertexShaderBoneConstants(const HardwareBoneInfo *infos, const KRMATRIX *skeleton, uint32_t count);

private:
	std::array<KRVECTOR4, 96> m_Constants{};
};

extern VertexShaderManager *gVertexShaderManager; // null while there is no picture
