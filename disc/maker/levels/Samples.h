#pragma once

#include "disc/maker/levels/Faces.h"

namespace levels
{

// Light on a grid over a face's rectangle, whose outer samples lie on the edges.
class Samples
{
public:
	Samples() = default;
	Samples(const Face &face, int columns, int rows);

	int CountColumns() const { return m_nColumns; }
	int CountRows() const { return m_nRows; }
	KRVECTOR2 GetStep() const { return m_vStep; }
	KRVECTOR2 GetPlace(int column, int row) const { return {column * m_vStep.x, row * m_vStep.y}; }

	// None for a sample that is buried in something, where no light says anything about the face
	void Set(int column, int row, const std::optional<KRVECTOR3> &light);
	KRVECTOR3 Get(int column, int row) const { return m_Light[row * m_nColumns + column]; }
	KRVECTOR3 GetNearest(KRVECTOR2 place) const;
	KRVECTOR3 GetBetween(KRVECTOR2 place) const; // bilinear

	void FillBuried(KRVECTOR3 otherwise); // from their neighbours
	void Blur();

private:
	int m_nColumns = 0, m_nRows = 0;
	KRVECTOR2 m_vStep;
	std::vector<KRVECTOR3> m_Light;
	std::vector<uint8_t> m_Known;
};

} // namespace levels
