#pragma once

#include "engine/foundation/KRMath.h"
#include "game/ai/navigation/Outline.h"

#include <algorithm>
#include <random>

inline Outline Block(KRVECTOR3 low, KRVECTOR3 high) // a thing
{
	return {low, {high.x, low.y}, high, {low.x, high.y}};
}

inline Outline Around(KRVECTOR3 low, KRVECTOR3 high) // a boundary
{
	return {low, {low.x, high.y}, high, {high.x, low.y}};
}

inline Outline Transformed(Outline outline, const KRMATRIX &matrix)
{
	for (KRVECTOR3 &vertex : outline)
		vertex = TransformPoint(vertex, matrix);
	return outline;
}

inline long CountAround(const std::vector<Outline> &outlines, KRVECTOR3 point)
{
	return std::ranges::count_if(outlines, [&](const Outline &outline) { return IsInsideOutline(outline, point); });
}

// The same on every machine, which the library's distributions are not
class Dice
{
public:
	explicit Dice(uint32_t seed) : m_Generator(seed) {}

	float Between(float low, float high) { return Lerp(low, high, m_Generator() / 4294967296.0f); }
	KRVECTOR3 Within(KRVECTOR3 low, KRVECTOR3 high) { return {Between(low.x, high.x), Between(low.y, high.y)}; }

	Outline TurnedBlock(KRVECTOR3 low, KRVECTOR3 high) // its middle lies between these
	{
		const KRVECTOR3 half = Within({20, 20}, {110, 110});
		const KRMATRIX turn = RotationZ(Between(0, PI));
		return Transformed(Block(-half, half), turn * Translation(Within(low, high)));
	}

private:
	std::mt19937 m_Generator;
};
