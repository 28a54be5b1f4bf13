#pragma once

namespace levels
{

class Survey;

// The description's intersections, and between their mouths its roads, each as the two files of a column.
void LayRoads(const Survey &survey);

} // namespace levels
