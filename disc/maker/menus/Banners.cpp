#include "disc/maker/DiscMaker.h"
#include "disc/maker/pictures/Lettering.h"
#include "disc/maker/pictures/Patterns.h"
#include "disc/maker/pictures/Picture.h"
#include "disc/maker/pictures/Shapes.h"
#include "disc/maker/pictures/TextureFile.h"

#include <cmath>
#include <string>

// What menus carry above their buttons: the banners behind the running news and the title, the badges of rank beside
// the player's name, and the game's own name.

namespace
{
constexpr KRCOLORVALUE DARK_SLATE{0.07f, 0.095f, 0.105f, 1}, DARK_SLATE_LIGHT{0.13f, 0.165f, 0.175f, 1};

// The banners stretch with the screen. Drawn this much narrower, words and signs look right on 4:3 and on wide ones.
constexpr float NARROW = 0.87f;

constexpr int BANNER_WIDTH = 1024;
constexpr float STRIP_TOP = 19, STRIP_BOTTOM = 63;

// A dark strip for the running text, and below it a lighter one for the title, which fades out to the right
Picture PaintBanner(int height)
{
	return Picture::Paint(BANNER_WIDTH, height,
	                      [&](float u, float v)
	                      {
		                      const float y = v * static_cast<float>(height);
		                      KRCOLORVALUE colour = y < STRIP_BOTTOM ? DARK_SLATE : DARK_SLATE_LIGHT;
		                      const bool clear = y < STRIP_TOP || y > static_cast<float>(height) - 3;
		                      colour.a = clear ? 0 : y < STRIP_BOTTOM ? 1 : 0.9f * Step(0.9f, 0.3f, u);
		                      const float line = std::min(std::abs(y - STRIP_TOP), std::abs(y - STRIP_BOTTOM)) - 1;
		                      return Over(colour, Fill({SAND.r, SAND.g, SAND.b, 0.55f}, line));
	                      });
}

// In front of the running text: it is what the camp's radio says.
void DrawRadio(Picture &banner)
{
	constexpr float X = 74, Y = (STRIP_TOP + STRIP_BOTTOM) / 2;
	Draw(banner, X - 20, Y - 20, X + 20, Y + 20, SAND,
	     [&](float x, float y)
	     {
		     const float across = (x - X) / NARROW, distance = std::hypot(across, y - Y);
		     const float wave = std::min(std::abs(distance - 9), std::abs(distance - 15)) - 1.3f;
		     return std::min(distance - 3.5f, std::max(wave, std::abs(y - Y) - 0.8f * std::abs(across)));
	     });
	Lettering(true, NARROW).Write(banner, X + 23, Y + 7, 20, LIGHT, "RADIO", Align::Left, 1.5f);
}

// One lozenge more for each rank
Picture PaintBadge(int rank)
{
	constexpr int SIZE = 64;
	static constexpr struct
	{
		float x, y;
	} PLACES[5][5] = {{{0, 0}},
	                  {{-11, 0}, {11, 0}},
	                  {{-11, 8}, {11, 8}, {0, -8}},
	                  {{0, -16}, {-16, 0}, {16, 0}, {0, 16}},
	                  {{0, -19}, {-19, 0}, {19, 0}, {0, 19}, {0, 0}}};
	return Picture::Paint(SIZE, SIZE,
	                      [&](float u, float v)
	                      {
		                      const float x = (u - 0.5f) * SIZE, y = (v - 0.5f) * SIZE;
		                      KRCOLORVALUE colour = Outlined(DARK_SLATE, SAND, 3, RoundedBox(x, y, 30, 30, 8));
		                      for (int i = 0; i <= rank; ++i)
		                      {
			                      const float lozenge =
			                          std::abs(x - PLACES[rank][i].x) + std::abs(y - PLACES[rank][i].y);
			                      colour = Over(colour, Fill(SAND, lozenge - 8));
		                      }
		                      return colour;
	                      });
}
} // namespace

void MakeBanners(DiscWriter &disc)
{
	Picture banner = PaintBanner(100);
	DrawRadio(banner);
	WriteTexture(disc, "inn_banner2", banner);
	WriteTexture(disc, "news_bar", PaintBanner(159));

	Picture name(1024, 256, {LIGHT.r, LIGHT.g, LIGHT.b, 0});
	WriteGameName(name, 16, 190, 184, 14);
	WriteTexture(disc, "halvecs", name);

	static constexpr const char *RANKS[] = {"ranks_pvt", "ranks_pfc", "ranks_lcpl", "ranks_cpl", "ranks_sgt"};
	for (int rank = 0; rank < 5; ++rank)
		WriteTexture(disc, RANKS[rank], PaintBadge(rank));
}
