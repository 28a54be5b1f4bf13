#include "disc/maker/DiscMaker.h"
#include "disc/maker/Lettering.h"
#include "disc/maker/Patterns.h"
#include "disc/maker/Picture.h"
#include "disc/maker/Shapes.h"
#include "disc/maker/TextureFile.h"

#include <cmath>
#include <string>

// What menus carry above their buttons: the banners behind the running news and the title, the badges of rank beside
// the player's name, and the game's own name.

namespace
{
constexpr KRCOLORVALUE CLEAR{0, 0, 0, 0};
constexpr KRCOLORVALUE SLATE{0.07f, 0.095f, 0.105f, 1}, SLATE_LIGHT{0.13f, 0.165f, 0.175f, 1};
constexpr KRCOLORVALUE LIGHT{0.93f, 0.94f, 0.90f, 1}, SAND{0.95f, 0.76f, 0.42f, 1};

// The game's name, cut in two as by a stencil's bridge
void WriteName(const Lettering &bold, Picture &picture, float x, float foot, float size, float spacing)
{
	Picture letters(picture.GetWidth(), picture.GetHeight());
	bold.Write(letters, x, foot, size, LIGHT, "HALVECS", Align::Left, spacing);
	const float middle = foot - 0.27f * size, gap = std::max(0.035f * size, 0.8f);
	for (int row = 0; row < picture.GetHeight(); ++row)
		for (int column = 0; column < picture.GetWidth(); ++column)
		{
			KRCOLORVALUE dot = letters.At(column, row);
			const float below = static_cast<float>(row) + 0.5f - middle;
			dot.a *= Step(gap - 0.7f, gap + 0.7f, std::abs(below));
			if (below > 0)
				dot = {SAND.r, SAND.g, SAND.b, dot.a};
			picture.At(column, row) = Over(picture.At(column, row), dot);
		}
}

// A dark strip for the running text, and below it a lighter one for the title. Twice as fine down as across: it is
// stretched over the whole screen's width.
Picture PaintBanner(float height, float strip)
{
	constexpr int WIDTH = 1024;
	return Picture::Paint(WIDTH, static_cast<int>(height),
	                      [&](float u, float v)
	                      {
		                      const float y = v * height;
		                      KRCOLORVALUE colour = y < strip ? SLATE : SLATE_LIGHT;
		                      colour.a = y < strip ? 1 : 0.9f - 0.9f * Step(0.35f, 1.0f, u);
		                      const float line = std::min(std::abs(y - 1), std::abs(y - strip)) - 1;
		                      return Over(colour, Fill({SAND.r, SAND.g, SAND.b, 0.55f * Step(1.1f, 0.0f, u)}, line));
	                      });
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
		                      KRCOLORVALUE colour = Outlined(SLATE, SAND, 3, RoundedBox(x, y, 30, 30, 8));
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
	const auto write = [&](const char *name, const Picture &picture)
	{ disc.Write("wtx", name, MakeTextureFile(picture, TexelFormat::RGBA8, MipLevels::All)); };

	const Lettering bold(true);
	Picture banner = PaintBanner(100, 60);
	WriteName(bold, banner, 58, 40, 27, 2);
	write("inn_banner2", banner);
	write("news_bar", PaintBanner(159, 60));

	Picture name = Picture::Paint(1024, 256, [](float, float) { return KRCOLORVALUE{LIGHT.r, LIGHT.g, LIGHT.b, 0}; });
	WriteName(bold, name, 16, 190, 184, 14);
	write("halvecs", name);

	static constexpr const char *RANKS[] = {"ranks_pvt", "ranks_pfc", "ranks_lcpl", "ranks_cpl", "ranks_sgt"};
	for (int rank = 0; rank < 5; ++rank)
		write(RANKS[rank], PaintBadge(rank));
}
