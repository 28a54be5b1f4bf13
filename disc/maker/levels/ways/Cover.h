#pragma once

namespace levels
{

class Site;

// The cover points of the description, then those that the level offers: behind low things, where one pops up, and at
// the corners of tall ones, where one leans out.
void PlaceCover(const Site &site);

} // namespace levels
