/*
 * Makes the panels and map pictures for loading screens and dialogs. Panels are painted from
 * shapes, while maps are read from JPEG files, checked for size, framed and written under one or
 * more names. All are written with a single mip level.
 */
#include "disc/maker/DiscMaker.h"
#include "disc/maker/pictures/Shapes.h"
#include "disc/maker/pictures/TextureFile.h"

#include <stb/stb_image.h>

#include <memory>

namespace
{
constexpr KRCOLORVALUE MAP_PANEL{0.085f, 0.11f, 0.12f, 0.94f}, MAP_RIM{0.45f, 0.51f, 0.48f, 1},
    GROOVE{0.46f, 0.52f, 0.58f, 1};
constexpr int MAP_WIDTH = 448, MAP_HEIGHT = 336; // of a map's picture

Picture PaintPanel(int width, int height)
{
	const float halfWidth = static_cast<float>(width) / 2, halfHeight = static_cast<float>(height) / 2;
	const auto paint = [&](float u, float v)
	{
		// Texels from the panel's middle; the box stops 1 short of the edge so that its rim can
		// fade.
		const float x = (2 * u - 1) * halfWidth, y = (2 * v - 1) * halfHeight;
		return Outlined(MAP_PANEL, MAP_RIM, 2, RoundedBox(x, y, halfWidth - 1, halfHeight - 1, 8));
	};
	return Picture::Paint(width, height, paint);
}

// With the groove in which the dark bar runs
Picture PaintHintPanel()
{
	Picture panel = PaintPanel(704, 204);
	// The groove spans 112.5 to 590.5 across and 182.4 to 200.4 down, so the painted area leaves a
	// little room for its soft edge.
	Draw(panel, 110, 180, 594, 203, GROOVE,
	     [](float x, float y) { return RoundedBox(x - 351.5f, y - 191.4f, 239, 9, 3); });
	return panel;
}

// Maps were photographed in the game.
Picture ReadPhoto(const DiscWriter &disc, const char *map)
{
	const std::filesystem::path file = disc.GetSource(std::string("disc/pictures/") + map + ".jpg");
	int width, height, channels;
	// Asks for three channels whatever the file holds, which the steps of 3 below rely on. The
	// pointer frees the texels on every way out.
	const std::unique_ptr<stbi_uc, decltype(&stbi_image_free)> texels(
	    stbi_load(file.c_str(), &width, &height, &channels, 3), stbi_image_free);
	if (!texels || width != MAP_WIDTH || height != MAP_HEIGHT)
		GiveUp(file, "is no picture of 448 x 336");
	Picture picture(width, height);
	for (const stbi_uc *channel = texels.get(); KRCOLORVALUE & texel : picture)
	{
		texel = {float(channel[0]) / 255, float(channel[1]) / 255, float(channel[2]) / 255, 1};
		channel += 3;
	}
	return picture;
}

void WritePhoto(DiscWriter &disc, const char *map, std::initializer_list<const char *> names)
{
	Picture picture = ReadPhoto(disc, map);
	// The minus turns the box inside out: what lies outside it is filled, a frame 2 texels wide
	// along the edge.
	Draw(picture, 0, 0, MAP_WIDTH, MAP_HEIGHT, MAP_RIM,
	     [](float x, float y)
	     { return -RoundedBox(x - MAP_WIDTH / 2, y - MAP_HEIGHT / 2, MAP_WIDTH / 2 - 2, MAP_HEIGHT / 2 - 2, 0); });
	for (const char *name : names)
		WriteTexture(disc, name, picture, TexelFormat::RGBA8, MipLevels::One);
}
} // namespace

void MakeLoadingPictures(DiscWriter &disc)
{
	WriteTexture(disc, "loading_backdrop", PaintHintPanel(), TexelFormat::RGBA8, MipLevels::One);
	WriteTexture(disc, "DialogWithButtons", PaintPanel(820, 536), TexelFormat::RGBA8, MipLevels::One);
	WritePhoto(disc, "range", {"hint_range", "PreviewEKA"});
	WritePhoto(disc, "village", {"hint_village", "PreviewEKB"});
	WritePhoto(disc, "mill", {"hint_mill"});
	WritePhoto(disc, "pass", {"hint_pass", "PreviewEKC"});
}
