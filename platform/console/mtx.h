#pragma once

// Matrices as the graphics take them: column vectors stand to their right, so a point is M × v.
// The engine's own KRMATRIX is the transpose.

struct MTX34
{
	float m[3][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};
};

struct MTX44
{
	float m[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
};

struct MTXVec
{
	float x = 0, y = 0, z = 0;
};

MTX34 PSMTXConcat(const MTX34 &left, const MTX34 &right); // applies the right one first
MTX34 PSMTXInverse(const MTX34 &matrix);                  // the identity when there is none
MTX34 PSMTXTranspose(const MTX34 &matrix);                // of the 3 × 3 part; the last column becomes 0

// Distances from the eye. Depth runs from -1 at the near plane to 0 at the far one.
MTX44 C_MTXOrtho(float top, float bottom, float left, float right, float near, float far);
