#pragma once

namespace levels
{

class Line;
struct Level;

// The lines that are for the AI
void ReadAvoid(Line &line);
void ReadCover(Line &line);
void ReadDoor(Line &line);
void ReadInfo(Line &line);
void ReadIntersection(Line &line);
void ReadLadder(Line &line);
void ReadPath(Line &line);
void ReadRoad(Line &line);
void ReadTakeDown(Line &line);

// When the holes have been fitted: doors become nodes in them, and the paths that nodes name become numbers.
void FitWays(Level &level);

} // namespace levels
