#pragma once

#include "game/ai/navigation/Outline.h"

#include <array>

// The edges of a floor's outlines, sorted into a uniform grid: a line is tested only against those that it comes near.
class OutlineIndex
{
public:
	OutlineIndex() = default;
	explicit OutlineIndex(std::vector<OutlineEdge> edges); // each with the free ground to its right

	bool IsCrossedBy(KRVECTOR3 a, KRVECTOR3 b) const;
	const std::vector<OutlineEdge> &GetEdges() const { return m_aEdges; }

private:
	template <class Visit>
	bool FindCellAlong(KRVECTOR3 a, KRVECTOR3 b, Visit visit) const;

	std::vector<OutlineEdge> m_aEdges;
	std::vector<std::vector<OutlineEdge>> m_aCells; // row by row
	KRVECTOR3 m_vOrigin;
	float m_fCellsPerUnit = 0;
	int m_nColumns = 0, m_nRows = 0;
};

// What can be seen from one place. It holds a depth buffer of one line, all around the eye: most of a map lies behind
// some near wall, and is ruled out without a line being followed.
class Horizon
{
public:
	Horizon(const OutlineIndex &index, KRVECTOR3 eye);
	bool Sees(KRVECTOR3 point) const; // exactly when the line to it crosses no edge

private:
	static constexpr int SECTORS = 256;
	float GetSector(KRVECTOR3 point) const;

	const OutlineIndex &m_Index;
	KRVECTOR3 m_vEye;
	std::array<float, SECTORS> m_afHiddenBeyond; // squared distances
};
