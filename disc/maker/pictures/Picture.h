#pragma once

#include "engine/foundation/KRTypes.h"

#include <cstddef>
#include <vector>

// A picture while the disc maker works on it. Rows run from the top, channels lie in 0..1.
class Picture
{
public:
	explicit Picture(int width = 0, int height = 0, const KRCOLORVALUE &colour = {})
	    : m_nWidth(width), m_nHeight(height), m_aTexels(static_cast<size_t>(width) * height, colour)
	{
	}

	// Asks for the colour of each texel's centre, u and v running from 0 to 1 from the top left corner.
	template <typename Painter>
	static Picture Paint(int width, int height, const Painter &painter)
	{
		Picture picture(width, height);
		for (int y = 0; y < height; ++y)
			for (int x = 0; x < width; ++x)
				picture.At(x, y) = painter((x + 0.5f) / width, (y + 0.5f) / height);
		return picture;
	}

	int GetWidth() const { return m_nWidth; }
	int GetHeight() const { return m_nHeight; }
	KRCOLORVALUE &At(int x, int y) { return m_aTexels[y * m_nWidth + x]; }
	// Positions outside answer with the nearest texel.
	const KRCOLORVALUE &Get(int x, int y) const;
	// For what is done to every texel, wherever it is
	auto begin() { return m_aTexels.begin(); }
	auto end() { return m_aTexels.end(); }
	auto begin() const { return m_aTexels.begin(); }
	auto end() const { return m_aTexels.end(); }

	Picture GetHalfSize() const;

private:
	int m_nWidth, m_nHeight;
	std::vector<KRCOLORVALUE> m_aTexels;
};
