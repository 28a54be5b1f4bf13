#include "engine/ui/ImageArray.h"

#include "engine/files/TextReader.h"
#include "engine/render/RenderUtility.h"
#include "engine/render/textures/TextureManager.h"
#include "engine/ui/FieldManager.h"

#include <algorithm>
#include <array>

namespace
{
// Where the parts of a frame begin and end along one side. Two borders that do not fit share the length.
std::array<float, 4> GetCuts(float from, float to, float border)
{
	border = std::min(border, (to - from) / 2);
	return {from, from + border, to - border, to};
}
} // namespace

ImageArray::ImageArray(const char *sheet) : m_Text("ima", sheet)
{
	if (!m_Text)
	{
		m_nTexture = gTextureManager->AcquireTexture(sheet);
		m_Cells = {{0, 0, 1, 1}};
	}
	else if (!Read())
		m_Cells.clear();
}

ImageArray::~ImageArray()
{
	if (m_nTexture >= 0)
		gTextureManager->ReleaseTexture(m_nTexture);
}

bool ImageArray::Read()
{
	TextReader text(m_Text);
	if (!text.NextLine())
		return true;
	const std::string texture(text.Word());
	const float width = text.Number(), height = text.Number();
	if (width <= 0 || height <= 0)
		return text.Complain("an image sheet begins with its texture, width and height");

	while (!text.HasComplained() && text.NextLine())
	{
		if (text.TakeWord("border"))
		{
			const float border = text.Number();
			m_vBorder = {border / width, border / height};
			m_fBorderPixels = text.Number();
			continue;
		}
		const float x = text.Number(), y = text.Number(), w = text.Number(), h = text.Number();
		if (x < 0 || y < 0 || w <= 0 || h <= 0 || x + w > width || y + h > height)
			return text.Complain("the cell does not lie in the texture");
		m_Cells.push_back({y / height, x / width, (y + h) / height, (x + w) / width});
	}
	if (text.HasComplained())
		return false;
	m_nTexture = gTextureManager->AcquireTexture(texture.c_str());
	return true;
}

void ImageArray::DrawImage(int32_t cell, const KRFLOATRECT &rectangle, uint32_t colour, const KRMATRIX *matrix) const
{
	if (m_nTexture >= 0 && cell >= 0 && cell < GetCellCount())
		gRenderUtility->DrawScreenSpacePolygon(m_nTexture, &m_Cells[cell], &rectangle, colour, matrix);
}

void ImageArray::DrawFrame(int32_t cell, const KRFLOATRECT &rectangle, const KRVIEWPORT &viewport,
                           uint32_t colour) const
{
	if (m_fBorderPixels <= 0)
		return DrawImage(cell, rectangle, colour);
	if (m_nTexture < 0 || cell < 0 || cell >= GetCellCount() || !viewport.width || !viewport.height)
		return;

	const float across = m_fBorderPixels / 1024 * FieldManager::GetDisplayWidth() * FieldManager::GetWideScreenFactor();
	const float down = m_fBorderPixels / 768 * FieldManager::GetDisplayHeight();
	const KRFLOATRECT &from = m_Cells[cell];
	const auto x = GetCuts(rectangle.left, rectangle.right, across / static_cast<float>(viewport.width));
	const auto y = GetCuts(rectangle.top, rectangle.bottom, down / static_cast<float>(viewport.height));
	const auto u = GetCuts(from.left, from.right, m_vBorder.x);
	const auto v = GetCuts(from.top, from.bottom, m_vBorder.y);
	for (size_t row = 0; row < 3; ++row)
		for (size_t column = 0; column < 3; ++column)
		{
			const KRFLOATRECT part = {y[row], x[column], y[row + 1], x[column + 1]};
			const KRFLOATRECT picture = {v[row], u[column], v[row + 1], u[column + 1]};
			if (part.right > part.left && part.bottom > part.top)
				gRenderUtility->DrawScreenSpacePolygon(m_nTexture, &picture, &part, colour);
		}
}
