/*
 * Stores the matrices of two bones as shader constants, reads the second one back and compares it
 * with the same product worked out by the maths functions.
 */
#include "engine/render/VertexShaderManager.h"

#include "engine/files/KRTypedIO.h"
#include "engine/foundation/KRMath.h"

#include <gtest/gtest.h>

TEST(VertexShaderManager, GivesTheSkinsBonesBack)
{
	KRMATRIX skeleton[3], expected, found;
	MatRotationZ(&skeleton[2], 1);
	MatTranslate(&skeleton[2], 1, 2, 3);
	HardwareBoneInfo infos[2];
	// Unlike its own index 1, so mixing up the two numberings would show.
	infos[1].bone = 2;
	MatTranslate(&infos[1].offset, 4, 5, 6);

	VertexShaderManager constants;
	constants.SetVertexShaderBoneConstants(infos, skeleton, 2);
	constants.GetVertexShaderConstantMatrix3x4Transpose(48, &found); // the second bone's place
	MatMultiply(&expected, &infos[1].offset, &skeleton[2]);
	for (int i = 0; i < 16; ++i)
		EXPECT_FLOAT_EQ(found.m[i / 4][i % 4], expected.m[i / 4][i % 4]) << i;
}
