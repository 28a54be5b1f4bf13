/*
 * Reads texels with positions clamped to the picture, and averages blocks of two by two texels
 * into a picture of half the size.
 */
#include "disc/maker/pictures/Picture.h"

#include <algorithm>

const KRCOLORVALUE &Picture::Get(int x, int y) const
{
	return m_aTexels[std::clamp(y, 0, m_nHeight - 1) * m_nWidth + std::clamp(x, 0, m_nWidth - 1)];
}

Picture Picture::GetHalfSize() const
{
	// A side of 1 stays 1, and Get then reads its texel twice; an odd side loses its last row or
	// column, so 5 becomes 2.
	Picture half(std::max(1, m_nWidth / 2), std::max(1, m_nHeight / 2));
	for (int y = 0; y < half.m_nHeight; ++y)
	{
		for (int x = 0; x < half.m_nWidth; ++x)
		{
			// Colours count by their alpha: the hidden colour of clear texels must not bleed into an outline.
			KRCOLORVALUE sum, plain;
			for (int i = 0; i < 4; ++i)
			{
				const KRCOLORVALUE &texel = Get(2 * x + i % 2, 2 * y + i / 2);
				sum.r += texel.r * texel.a;
				sum.g += texel.g * texel.a;
				sum.b += texel.b * texel.a;
				sum.a += texel.a;
				plain.r += texel.r / 4;
				plain.g += texel.g / 4;
				plain.b += texel.b / 4;
			}
			// A wholly clear block takes the plain average, as its alpha sum of 0 cannot be a
			// divisor.
			half.At(x, y) = sum.a > 0 ? KRCOLORVALUE{sum.r / sum.a, sum.g / sum.a, sum.b / sum.a, sum.a / 4} : plain;
		}
	}
	return half;
}
