#pragma once

namespace levels
{

class Site;

// The description's intersections, and between their mouths its roads, each as the two files of a column.
void LayRoads(const Site &site);

} // namespace levels
