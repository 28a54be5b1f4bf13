/*
 * Holds light sampled over a face and remembers which samples are known. Set fills the grid,
 * FillBuried gives the unknown samples a value from those around them, and Blur softens the whole.
 * Blur does not look at what is known, so buried samples must be filled before it, or their black
 * would bleed into the rest.
 */
#include "disc/maker/levels/Samples.h"

#include "engine/foundation/KRMath.h"

#include <algorithm>
#include <utility>

namespace levels
{

// Samples lie on both edges, so there is one step fewer than samples; fewer than two either way
// would divide by zero.
Samples::Samples(const Face &face, int columns, int rows)
    : m_nColumns(columns), m_nRows(rows), m_vStep{face.size.x / (columns - 1), face.size.y / (rows - 1)},
      m_Light(static_cast<size_t>(columns) * rows), m_Known(m_Light.size())
{
}

void Samples::Set(int column, int row, const std::optional<KRVECTOR3> &light)
{
	m_Light[row * m_nColumns + column] = light.value_or(KRVECTOR3{});
	m_Known[row * m_nColumns + column] = light.has_value();
}

KRVECTOR3 Samples::GetNearest(KRVECTOR2 place) const
{
	return Get(std::clamp(static_cast<int>(place.x / m_vStep.x + 0.5f), 0, m_nColumns - 1),
	           std::clamp(static_cast<int>(place.y / m_vStep.y + 0.5f), 0, m_nRows - 1));
}

KRVECTOR3 Samples::GetBetween(KRVECTOR2 place) const
{
	const float x = place.x / m_vStep.x, y = place.y / m_vStep.y;
	// The last cell starts one sample before the end, so that column + 1 exists; on the far edge x
	// - column is then 1.
	const int column = std::clamp(static_cast<int>(x), 0, m_nColumns - 2);
	const int row = std::clamp(static_cast<int>(y), 0, m_nRows - 2);
	return Lerp(Lerp(Get(column, row), Get(column + 1, row), x - column),
	            Lerp(Get(column, row + 1), Get(column + 1, row + 1), x - column), y - row);
}

void Samples::FillBuried(KRVECTOR3 otherwise)
{
	constexpr int REACH = 4; // farther in, nothing shows
	for (int pass = 0; pass < REACH && std::ranges::count(m_Known, 0); ++pass)
	{
		// Reading from a copy lets light advance by one sample a pass, whatever the order of the
		// loop.
		const std::vector<uint8_t> known = m_Known;
		for (int at = 0; at < m_nColumns * m_nRows; ++at)
		{
			if (known[at])
				continue;
			const int column = at % m_nColumns, row = at / m_nColumns;
			KRVECTOR3 sum;
			float count = 0;
			for (int y = std::max(row - 1, 0); y <= std::min(row + 1, m_nRows - 1); ++y)
			{
				for (int x = std::max(column - 1, 0); x <= std::min(column + 1, m_nColumns - 1); ++x)
				{
					sum += Get(x, y) * known[y * m_nColumns + x];
					count += known[y * m_nColumns + x];
				}
			}
			if (count > 0)
				Set(column, row, sum / count);
		}
	}
	for (size_t at = 0; at < m_Light.size(); ++at)
		if (!m_Known[at])
			m_Light[at] = otherwise;
}

void Samples::Blur()
{
	// Along the rows, then along the columns; the ends keep three quarters of their own light.
	for (const auto &[stride, count] : {std::pair(1, m_nColumns), std::pair(m_nColumns, m_nRows)})
	{
		const std::vector<KRVECTOR3> sharp = m_Light;
		for (int at = 0; at < m_nColumns * m_nRows; ++at)
		{
			// With 5 columns, sample 13 is at place 3 along its row and at place 2 along its
			// column.
			const int place = at / stride % count;
			const KRVECTOR3 &before = sharp[place > 0 ? at - stride : at];
			const KRVECTOR3 &behind = sharp[place < count - 1 ? at + stride : at];
			m_Light[at] = sharp[at] * 0.5f + (before + behind) * 0.25f;
		}
	}
}

} // namespace levels
