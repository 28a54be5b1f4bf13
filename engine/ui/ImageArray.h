#pragma once

#include "engine/foundation/KRTypes.h"

#include <cstdint>
#include <string>
#include <vector>

// An image sheet: one texture and the rectangles of its cells, read from the text asset of kind "ima".
// Without that asset the texture of the same name is the one cell.
class ImageArray
{
public:
	explicit ImageArray(const char *sheet);
	~ImageArray();
	ImageArray(const ImageArray &) = delete;
	ImageArray &operator=(const ImageArray &) = delete;

	// Draws a cell over a part of the current viewport. Nothing for a missing texture or cell.
	void DrawImage(int32_t cell, const KRFLOATRECT &rectangle, uint32_t colour = 0xFFFFFFFF,
	               const KRMATRIX *matrix = nullptr) const;
	// The same over the whole viewport, with the sheet's border unstretched.
	void DrawFrame(int32_t cell, const KRVIEWPORT &viewport, uint32_t colour = 0xFFFFFFFF) const;
	int32_t GetCellCount() const { return static_cast<int32_t>(m_Cells.size()); }

private:
	int32_t m_nTexture = -1;          // one counted use
	std::vector<KRFLOATRECT> m_Cells; // fractions of the texture
	float m_fBorder = 0;              // texels on each side of a cell that DrawFrame does not stretch
};
