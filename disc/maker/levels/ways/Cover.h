#pragma once

namespace levels
{

class Survey;

// The cover points of the description, then those that the level offers: behind low things, where one pops up, and at
// the corners of tall ones, where one leans out.
void PlaceCover(const Survey &survey);

} // namespace levels
