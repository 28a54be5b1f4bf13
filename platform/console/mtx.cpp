/*
 * Composes, inverts and transposes affine 3 × 4 matrices, whose unstored fourth row counts as 0,
 * 0, 0, 1, and builds an orthographic projection; every result is a new matrix.
 */
#include "platform/console/mtx.h"

namespace
{

float Dot(const MTXVec &a, const MTXVec &b)
{
	return a.x * b.x + a.y * b.y + a.z * b.z;
}

MTXVec Cross(const MTXVec &a, const MTXVec &b)
{
	return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

} // namespace

MTX34 PSMTXConcat(const MTX34 &left, const MTX34 &right)
{
	MTX34 product;
	for (int row = 0; row < 3; row++)
	{
		const float *l = left.m[row];
		for (int column = 0; column < 4; column++)
			product.m[row][column] = l[0] * right.m[0][column] + l[1] * right.m[1][column] + l[2] * right.m[2][column];
		// That implied row has its 1 in this column alone, so only here does the left translation
		// come in.
		product.m[row][3] += l[3];
	}
	return product;
}

MTX34 PSMTXInverse(const MTX34 &matrix)
{
	// The rows of the 3 × 3 inverse's transpose are cross products of the other two rows.
	const auto &m = matrix.m;
	const MTXVec x{m[0][0], m[0][1], m[0][2]}, y{m[1][0], m[1][1], m[1][2]}, z{m[2][0], m[2][1], m[2][2]};
	// The cyclic order matters: a swapped pair would flip the sign of its column.
	const MTXVec columns[3] = {Cross(y, z), Cross(z, x), Cross(x, y)};
	const float determinant = Dot(x, columns[0]);
	if (determinant == 0)
		return {};

	MTX34 inverse;
	const MTXVec position{m[0][3], m[1][3], m[2][3]};
	for (int column = 0; column < 3; column++)
	{
		inverse.m[0][column] = columns[column].x / determinant;
		inverse.m[1][column] = columns[column].y / determinant;
		inverse.m[2][column] = columns[column].z / determinant;
	}
	// Needs the finished 3 × 3 part. Scaling by 2 with an x offset of 6 gives 4 / 8 = 0.5, then
	// -0.5 * 6 = -3.
	for (auto &row : inverse.m)
		row[3] = -Dot({row[0], row[1], row[2]}, position);
	return inverse;
}

MTX34 PSMTXTranspose(const MTX34 &matrix)
{
	MTX34 transpose;
	for (int row = 0; row < 3; row++)
	{
		for (int column = 0; column < 3; column++)
			transpose.m[row][column] = matrix.m[column][row];
	}
	return transpose;
}

MTX44 C_MTXOrtho(float top, float bottom, float left, float right, float near, float far)
{
	// The eye looks along negative z: with near 1 and far 5, z = -1 gives 0.25 - 1.25 = -1. The
	// two bounds of each pair must differ, as their difference is a divisor.
	return {{{2 / (right - left), 0, 0, -(right + left) / (right - left)},
	         {0, 2 / (top - bottom), 0, -(top + bottom) / (top - bottom)},
	         {0, 0, -1 / (far - near), -far / (far - near)},
	         {0, 0, 0, 1}}};
}
