#pragma once

#include "disc/maker/levels/Level.h"

#include <span>

class DiscWriter;
class ShapeLibrary;

namespace levels
{

constexpr const char *PALETTE_FILE = "disc/models/palette.txt";

// What levels are built of. The textures are nearly white: a face's colour is painted into its light map, so that a
// dozen materials serve every level and a street is drawn with few changes of them.
struct Surface
{
	// The rows of the tables of footsteps and impacts, as material files count them
	enum Sound
	{
		SOIL = 1,
		STONE,
		WOOD,
		METAL,
		PLASTER,
		GRAVEL = 7 // the row before is what bullets add on any object
	};

	const char *name;
	const char *colour; // of the palette, where a description names none
	Sound sound;
	float (*shade)(float u, float v); // its texture; null for a plain one
	float size;                       // metres that the texture covers; 0 stretches it over the face

	std::string GetMaterial() const; // what a shot or a foot meets
	const Surface &GetLook() const;  // all plain surfaces are drawn as one
};

const Surface *FindSurface(std::string_view name);
std::optional<KRVECTOR3> FindColour(const ShapeLibrary &shapes, std::string_view name);
// "surface", "surface:colour" or "none"
std::optional<Finish> ParseFinish(const ShapeLibrary &shapes, std::string_view text);
// The same for those that the maker names itself: it gives up on a palette without them.
KRVECTOR3 NeedColour(const ShapeLibrary &shapes, std::string_view name);
Finish NeedFinish(const ShapeLibrary &shapes, std::string_view text);

void WriteSurfaces(DiscWriter &disc); // their textures and materials

} // namespace levels
