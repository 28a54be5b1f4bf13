#pragma once

#include "engine/files/Asset.h"
#include "engine/foundation/KRTypes.h"

#include <cstdint>
#include <vector>

// An image sheet: a texture and the rectangles of its cells. Its text asset of kind "ima" reads:
//
//     interface 512 256      # the texture, and its size in texels
//     border 12 8            # texels on each side of a cell that DrawFrame does not stretch, and how wide they appear
//                            # on a 1024 x 768 screen
//     0 0 96 48              # a cell: left, top, width, height in texels
//
// Without that asset the texture of the sheet's name is its one cell.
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
	// The same with the cell's border unstretched. The viewport is the current one.
	void DrawFrame(int32_t cell, const KRFLOATRECT &rectangle, const KRVIEWPORT &viewport,
	               uint32_t colour = 0xFFFFFFFF) const;
	int32_t GetCellCount() const { return static_cast<int32_t>(m_Cells.size()); }

private:
	bool Read(); // false, with a line in the log, when something in it is wrong

	Asset m_Text;                     // held for the next one of the same sheet: a page's buttons read it once
	int32_t m_nTexture = -1;          // one counted use
	std::vector<KRFLOATRECT> m_Cells; // fractions of the texture
	KRVECTOR2 m_vBorder;              // fractions of the texture
	float m_fBorderPixels = 0;        // of a 1024 x 768 screen
};
