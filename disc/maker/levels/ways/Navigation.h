#pragma once

namespace levels
{

struct Level;

// Fills the game's managers of obstacles, cover and info points, paths and roads, from which the scenario is then
// saved. The level's scenes and nodes stand in the environment, their portals are linked, and the editor flag is set. A
// point off the ground and a checkpoint that the squad cannot get to are the level's mistakes.
void BakeNavigation(Level &level);

} // namespace levels
