#include "game/ai/navigation/OutlineIndex.h"

#include "engine/foundation/KRMath.h"

#include <algorithm>
#include <cfloat>

namespace
{
constexpr float CELL_MARGIN = 0.01f; // of a cell: a line on the border of two cells belongs to both

// Whatever lies outside the grid, or is no number, counts as its outermost cell.
int ClampToCell(float coordinate, int cells)
{
	return coordinate > 0 ? static_cast<int>(std::min(coordinate, static_cast<float>(cells - 1))) : 0;
}

float FlatDistanceSquared(KRVECTOR3 a, KRVECTOR3 b)
{
	return (a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y);
}
} // namespace

// Visits the cells that a segment touches, row by row from its start, until the answer is true.
template <class Visit>
bool OutlineIndex::FindCellAlong(KRVECTOR3 a, KRVECTOR3 b, Visit visit) const
{
	a = (a - m_vOrigin) * m_fCellsPerUnit;
	b = (b - m_vOrigin) * m_fCellsPerUnit;
	const float low = std::min(a.y, b.y), high = std::max(a.y, b.y);
	const bool level = high - low < CELL_MARGIN;
	const float slope = level ? 0 : (b.x - a.x) / (b.y - a.y);
	const int firstRow = ClampToCell(low - CELL_MARGIN, m_nRows);
	const int lastRow = ClampToCell(high + CELL_MARGIN, m_nRows);
	for (int step = 0; step <= lastRow - firstRow; ++step)
	{
		const int row = a.y < b.y ? firstRow + step : lastRow - step;
		const float x0 = level ? a.x : a.x + (std::max(low, row - CELL_MARGIN) - a.y) * slope;
		const float x1 = level ? b.x : a.x + (std::min(high, row + 1 + CELL_MARGIN) - a.y) * slope;
		const int lastColumn = ClampToCell(std::max(x0, x1) + CELL_MARGIN, m_nColumns);
		for (int column = ClampToCell(std::min(x0, x1) - CELL_MARGIN, m_nColumns); column <= lastColumn; ++column)
			if (visit(row * m_nColumns + column))
				return true;
	}
	return false;
}

OutlineIndex::OutlineIndex(std::vector<OutlineEdge> edges) : m_aEdges(std::move(edges))
{
	if (m_aEdges.empty())
		return;
	KRVECTOR3 high = m_vOrigin = m_aEdges[0].from;
	for (const OutlineEdge &edge : m_aEdges)
	{
		m_vOrigin = {std::min(m_vOrigin.x, edge.from.x), std::min(m_vOrigin.y, edge.from.y), 0};
		high = {std::max(high.x, edge.from.x), std::max(high.y, edge.from.y), 0};
	}

	// About one cell for each edge.
	const KRVECTOR3 size = high - m_vOrigin;
	const int across = static_cast<int>(std::sqrt(m_aEdges.size()));
	m_fCellsPerUnit = across / std::max({size.x, size.y, 1.0f});
	m_nColumns = ClampToCell(size.x * m_fCellsPerUnit, across + 1) + 1;
	m_nRows = ClampToCell(size.y * m_fCellsPerUnit, across + 1) + 1;
	m_aCells.resize(m_nColumns * m_nRows);
	for (const OutlineEdge &edge : m_aEdges)
		FindCellAlong(edge.from, edge.to,
		              [&](int cell)
		              {
			              m_aCells[cell].push_back(edge);
			              return false;
		              });
}

bool OutlineIndex::IsCrossedBy(KRVECTOR3 a, KRVECTOR3 b) const
{
	return !m_aEdges.empty() &&
	       FindCellAlong(a, b,
	                     [&](int cell) {
		                     return std::ranges::any_of(m_aCells[cell], [&](const OutlineEdge &edge)
		                                                { return SegmentsMeet(a, b, edge); });
	                     });
}

// An edge that faces the eye hides, in each sector that it spans whole, all that lies beyond its farther end.
Horizon::Horizon(const OutlineIndex &index, KRVECTOR3 eye) : m_Index(index), m_vEye(eye)
{
	m_afHiddenBeyond.fill(FLT_MAX);
	for (const auto &[from, to] : index.GetEdges())
	{
		if (SideOfLine(eye, from, to) >= 0)
			continue;
		const int first = ClampToCell(GetSector(to), SECTORS);
		const int span = (ClampToCell(GetSector(from), SECTORS) - first) & (SECTORS - 1);
		if (span > SECTORS / 2) // seen end-on, and rounding has swapped its ends
			continue;
		const float depth = std::max(FlatDistanceSquared(eye, from), FlatDistanceSquared(eye, to));
		for (int i = 1; i < span; ++i)
		{
			float &limit = m_afHiddenBeyond[(first + i) & (SECTORS - 1)];
			limit = std::min(limit, depth);
		}
	}
}

bool Horizon::Sees(KRVECTOR3 point) const
{
	return FlatDistanceSquared(m_vEye, point) <= m_afHiddenBeyond[ClampToCell(GetSector(point), SECTORS)] &&
	       !m_Index.IsCrossedBy(m_vEye, point);
}

// A pseudo-angle: it grows counter-clockwise as the true one does, and needs no arc tangent.
float Horizon::GetSector(KRVECTOR3 point) const
{
	const float x = point.x - m_vEye.x, y = point.y - m_vEye.y;
	const float rise = 1 + y / (std::abs(x) + std::abs(y) + FLT_MIN); // 0 straight down, 2 straight up
	return (2 - std::copysign(2 - rise, x)) * (SECTORS / 4);
}
