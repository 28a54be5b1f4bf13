#pragma once

#include "disc/maker/levels/Level.h"

class DiscWriter;

namespace levels
{

// Loads the level's scenes from the disc being made, as the game would, places lights and nodes in them, and saves the
// scenario. A node that cannot be made as its line says is the level's mistake.
void WriteScenario(DiscWriter &disc, Level &level);

void AddNode(Level &level, const NodeLine &line); // to its scene in the environment

std::string MakeFlight(const Level &level);         // the bytes of the clip "camera"
std::string ListFlightCommands(const Level &level); // and the text of its "seq"

} // namespace levels
