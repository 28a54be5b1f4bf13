#include "engine/ui/ImageArray.h"

#include "engine/files/KRAssetManager.h"
#include "engine/render/RenderUtility.h"
#include "engine/render/textures/TextureManager.h"
#include "engine/ui/FieldManager.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <sstream>

namespace
{
// Where the parts of a frame begin and end along one side. Two borders that do not fit share the length.
std::array<float, 4> GetCuts(float from, float to, float border)
{
	border = std::min(border, (to - from) / 2);
	return {from, from + border, to - border, to};
}
} // namespace

ImageArray::ImageArray(const char *sheet)
    : m_sName(sheet), m_pText(gAssetManager ? gAssetManager->AcquireAsset("ima", sheet) : nullptr)
{
	if (m_pText)
	{
		if (!Read(static_cast<const char *>(m_pText)))
			m_Cells.clear();
	}
	else if (gTextureManager)
	{
		m_nTexture = gTextureManager->AcquireTexture(sheet);
		m_Cells = {{0, 0, 1, 1}};
	}
}

ImageArray::~ImageArray()
{
	if (gTextureManager && m_nTexture >= 0)
		gTextureManager->ReleaseTexture(m_nTexture);
	if (gAssetManager && m_pText)
		gAssetManager->ReleaseAsset(m_pText);
}

bool ImageArray::Read(const char *text)
{
	std::istringstream lines(text);
	std::string line;
	char texture[64] = "";
	float width = 0, height = 0;
	for (int row = 1; std::getline(lines, line); ++row)
	{
		line.resize(std::min(line.find('#'), line.size()));
		if (line.find_first_not_of(" \t\r") == std::string::npos)
			continue;

		float border, x, y, w, h;
		if (!*texture && sscanf(line.c_str(), "%63s %f %f", texture, &width, &height) == 3 && width > 0 && height > 0)
			continue;
		if (*texture && sscanf(line.c_str(), "border %f %f", &border, &m_fBorderPixels) == 2)
			m_vBorder = {border / width, border / height};
		else if (*texture && sscanf(line.c_str(), "%f %f %f %f", &x, &y, &w, &h) == 4 && x >= 0 && y >= 0 && w > 0 &&
		         h > 0 && x + w <= width && y + h <= height)
			m_Cells.push_back({y / height, x / width, (y + h) / height, (x + w) / width});
		else
		{
			fprintf(stderr, "%s.ima, line %d: \"%s\" is no part of an image sheet\n", m_sName.c_str(), row,
			        line.c_str());
			return false;
		}
	}
	if (gTextureManager && *texture)
		m_nTexture = gTextureManager->AcquireTexture(texture);
	return true;
}

void ImageArray::DrawImage(int32_t cell, const KRFLOATRECT &rectangle, uint32_t colour, const KRMATRIX *matrix) const
{
	if (m_nTexture >= 0 && cell >= 0 && cell < GetCellCount() && gRenderUtility)
		gRenderUtility->DrawScreenSpacePolygon(m_nTexture, &m_Cells[cell], &rectangle, colour, matrix);
}

void ImageArray::DrawFrame(int32_t cell, const KRFLOATRECT &rectangle, const KRVIEWPORT &viewport,
                           uint32_t colour) const
{
	if (m_fBorderPixels <= 0)
		return DrawImage(cell, rectangle, colour);
	if (m_nTexture < 0 || cell < 0 || cell >= GetCellCount() || !gRenderUtility || !viewport.width || !viewport.height)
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
