#pragma once

namespace levels
{

class Survey;
struct Door;
struct Level;

// Adds the door's node to the level: in the middle of its hole, opening inwards.
void HangDoor(Level &level, const Door &door);

// Puts every doorway into the graph, and gives it the take-down points of its lines, or else those that it has room
// for.
void ConnectDoors(const Survey &survey);

} // namespace levels
