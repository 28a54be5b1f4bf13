#include "disc/maker/DiscMaker.h"
#include "disc/maker/menus/TrainingGround.h"
#include "disc/maker/pictures/Patterns.h"
#include "disc/maker/pictures/Shapes.h"
#include "disc/maker/pictures/TextureFile.h"

namespace
{
constexpr KRCOLORVALUE PANEL{0.085f, 0.11f, 0.12f, 0.94f}, RIM{0.45f, 0.51f, 0.48f, 1};
constexpr int WIDTH = 448, HEIGHT = 336; // of a map's picture

Picture PaintPanel(int width, int height)
{
	const float halfWidth = static_cast<float>(width) / 2, halfHeight = static_cast<float>(height) / 2;
	const auto paint = [&](float u, float v)
	{
		const float x = (2 * u - 1) * halfWidth, y = (2 * v - 1) * halfHeight;
		return Outlined(PANEL, RIM, 2, RoundedBox(x, y, halfWidth - 1, halfHeight - 1, 8));
	};
	return Picture::Paint(width, height, paint);
}

// With the pale groove in which the dark bar runs
Picture PaintHintPanel()
{
	Picture panel = PaintPanel(704, 204);
	Draw(panel, 110, 180, 594, 203, LIGHT,
	     [](float x, float y) { return RoundedBox(x - 351.5f, y - 191.4f, 239, 9, 3); });
	return panel;
}

// A map at a glance, cut from coloured paper: the sky, ridges behind each other, and what stands before them.
class Poster
{
public:
	Poster(const KRCOLORVALUE &zenith, const KRCOLORVALUE &horizon)
	    : m_Picture(
	          Picture::Paint(WIDTH, HEIGHT, [&](float, float v) { return Mix(zenith, horizon, Step(0, 0.65f, v)); }))
	{
	}
	explicit Poster(const Picture &picture) : m_Picture(picture) {}

	template <class Shape>
	void Add(const KRCOLORVALUE &colour, const Shape &shape)
	{
		Draw(m_Picture, 0, 0, WIDTH, HEIGHT, colour, shape);
	}
	void Ridge(const KRCOLORVALUE &colour, float top, float roughness, uint32_t seed)
	{
		Add(colour, [&](float x, float y) { return top + roughness * Clouds(x / WIDTH, 0.5f, 3, 3, seed) - y; });
	}
	void Disc(const KRCOLORVALUE &colour, float atX, float atY, float radius)
	{
		Add(colour, [&](float x, float y) { return std::hypot(x - atX, y - atY) - radius; });
	}
	void Box(const KRCOLORVALUE &colour, float left, float top, float width, float height)
	{
		Add(colour, [&](float x, float y)
		    { return RoundedBox(x - left - width / 2, y - top - height / 2, width / 2, height / 2, 0); });
	}
	// A triangle with its tip on top
	void Gable(const KRCOLORVALUE &colour, float middle, float foot, float halfWidth, float height)
	{
		Add(colour, [&](float x, float y)
		    { return std::max(y - foot, foot - y - height * (1 - std::abs(x - middle) / halfWidth)); });
	}
	void House(const KRCOLORVALUE &wall, const KRCOLORVALUE &roof, const KRCOLORVALUE &pane, float left, float foot,
	           float width, float height)
	{
		Box(wall, left, foot - height, width, height);
		Box(Shade(wall, 0.78f), left, foot - height, width, 6);
		Gable(roof, left + width / 2, foot - height + 1, width / 2 + 7, 0.34f * width);
		for (float y = foot - height + 14; y + 26 < foot; y += 34)
			for (float x = left + 11; x + 18 < left + width; x += 25)
				Box(pane, x, y, 10, 15);
	}

	void Write(DiscWriter &disc, std::initializer_list<const char *> names)
	{
		Add(RIM, [](float x, float y)
		    { return -RoundedBox(x - WIDTH / 2, y - HEIGHT / 2, WIDTH / 2 - 2, HEIGHT / 2 - 2, 0); });
		for (const char *name : names)
			WriteTexture(disc, name, m_Picture, TexelFormat::RGBA8, MipLevels::One);
	}

private:
	Picture m_Picture;
};

Poster PaintRange()
{
	const View view = {WIDTH, HEIGHT, 4.0f / 3, 0.25f, 0.6f, 0.55f};
	Picture picture = PaintTrainingGround(view);
	DrawFlag(picture, view, 0, 1);
	return Poster(picture);
}

Poster PaintVillage()
{
	constexpr KRCOLORVALUE TILES{0.66f, 0.33f, 0.22f, 1}, PANE{0.18f, 0.24f, 0.30f, 1};
	Poster noon({0.30f, 0.52f, 0.72f, 1}, {0.86f, 0.88f, 0.84f, 1});
	noon.Ridge({0.62f, 0.70f, 0.72f, 1}, 150, 60, 3);
	noon.Ridge({0.52f, 0.60f, 0.48f, 1}, 205, 35, 4);
	noon.Ridge({0.80f, 0.71f, 0.55f, 1}, 262, 4, 5);
	noon.House({0.93f, 0.89f, 0.80f, 1}, TILES, PANE, 203, 268, 34, 150);
	noon.House({0.86f, 0.76f, 0.58f, 1}, TILES, PANE, 122, 274, 82, 62);
	noon.House({0.78f, 0.82f, 0.80f, 1}, TILES, PANE, 250, 278, 82, 84);
	noon.House({0.94f, 0.84f, 0.72f, 1}, TILES, PANE, 14, 300, 107, 118);
	noon.House({0.90f, 0.74f, 0.60f, 1}, TILES, PANE, 338, 306, 107, 92);
	return noon;
}

Poster PaintMill()
{
	constexpr KRCOLORVALUE WALL{0.13f, 0.17f, 0.27f, 1}, ROOF{0.07f, 0.09f, 0.16f, 1}, LAMP{1, 0.80f, 0.38f, 1};
	Poster night({0.03f, 0.06f, 0.16f, 1}, {0.20f, 0.32f, 0.50f, 1});
	for (int star = 0; star < 40; ++star)
		night.Disc({0.8f, 0.86f, 1, 0.7f}, WIDTH * Chance(star, 0, 7), 150 * Chance(star, 1, 7), 0.8f);
	night.Disc({0.86f, 0.91f, 1, 1}, 360, 66, 24);
	night.Ridge({0.14f, 0.22f, 0.37f, 1}, 190, 55, 8);
	night.Ridge({0.05f, 0.08f, 0.14f, 1}, 280, 6, 9);
	night.Box(WALL, 84, 126, 48, 166);
	night.Gable(ROOF, 108, 127, 30, 22);
	night.House(WALL, ROOF, LAMP, 176, 296, 132, 126);
	night.House(WALL, ROOF, ROOF, 310, 296, 82, 50);
	return night;
}

Poster PaintPass()
{
	Poster evening({0.30f, 0.22f, 0.38f, 1}, {1, 0.62f, 0.34f, 1});
	evening.Disc({1, 0.88f, 0.60f, 1}, 236, 168, 28);
	evening.Ridge({0.74f, 0.40f, 0.34f, 1}, 186, 50, 12);
	evening.Gable({0.48f, 0.26f, 0.30f, 1}, 70, 290, 200, 210);
	evening.Gable({0.38f, 0.21f, 0.27f, 1}, 410, 290, 190, 230);
	evening.Ridge({0.19f, 0.12f, 0.18f, 1}, 268, 16, 13);
	evening.Gable({0.62f, 0.40f, 0.32f, 1}, 238, HEIGHT, 64, 68);
	for (const float x : {36.0f, 66.0f, 104.0f, 352.0f, 392.0f, 420.0f})
		evening.Gable({0.10f, 0.07f, 0.12f, 1}, x, 310, 15, 60 + 30 * Chance(static_cast<int>(x), 0, 14));
	return evening;
}
} // namespace

void MakeLoadingPictures(DiscWriter &disc)
{
	WriteTexture(disc, "loading_backdrop", PaintHintPanel(), TexelFormat::RGBA8, MipLevels::One);
	WriteTexture(disc, "DialogWithButtons", PaintPanel(820, 536), TexelFormat::RGBA8, MipLevels::One);
	PaintRange().Write(disc, {"hint_range", "PreviewEKA"});
	PaintVillage().Write(disc, {"hint_village", "PreviewEKB"});
	PaintMill().Write(disc, {"hint_mill"});
	PaintPass().Write(disc, {"hint_pass", "PreviewEKC"});
}
