#include "game/flow/campaign/Medals.h"

#include "disc/maker/campaign/Campaign.h"
#include "disc/maker/pictures/Patterns.h"

#include <iterator>
#include <utility>

namespace
{
constexpr Colour BRONZE = Rgb(0xC08850), SILVER = Rgb(0xCCD4D8), GOLD = Rgb(0xF0C458);
constexpr uint32_t NAVY = 0x24386C, RED = 0xB83028, WHITE = 0xF0ECE0, GREEN = 0x386C48, PURPLE = 0x68388C,
                   YELLOW = 0xE8B838, TEAL = 0x3894A0, BLACK = 0x282C30;

enum Pendant
{
	CROSS,
	STAR,
	COIN,
	SUN,
	NO_PENDANT
};

struct Medal
{
	Pendant pendant;
	Colour metal;
	const char *sign;
	uint32_t ribbon, stripes;
};

// In the order of their kinds
constexpr Medal MEDALS[] = {
    {CROSS, GOLD, "H", NAVY, WHITE},    {STAR, SILVER, "★", NAVY, RED},      {STAR, BRONZE, "★", RED, NAVY},
    {COIN, GOLD, "♥", PURPLE, WHITE},   {COIN, BRONZE, "V", GREEN, YELLOW},  {COIN, SILVER, "V", GREEN, WHITE},
    {SUN, BRONZE, "✸", BLACK, RED},     {SUN, SILVER, "⚙", BLACK, TEAL},     {COIN, BRONZE, "◎", TEAL, BLACK},
    {COIN, SILVER, "◎", TEAL, WHITE},   {COIN, GOLD, "◎", TEAL, YELLOW},     {SUN, GOLD, "❖", RED, YELLOW},
    {SUN, SILVER, "❖", RED, WHITE},     {SUN, BRONZE, "❖", RED, BLACK},      {CROSS, BRONZE, "I", GREEN, RED},
    {CROSS, BRONZE, "II", GREEN, RED},  {CROSS, BRONZE, "III", GREEN, RED},  {CROSS, SILVER, "I", WHITE, NAVY},
    {CROSS, SILVER, "II", WHITE, NAVY}, {CROSS, SILVER, "III", WHITE, NAVY}, {CROSS, GOLD, "I", YELLOW, RED},
    {CROSS, GOLD, "II", YELLOW, RED},   {CROSS, GOLD, "III", YELLOW, RED},   {COIN, BRONZE, "★", NAVY, YELLOW},
    {COIN, SILVER, "★", NAVY, TEAL},    {COIN, GOLD, "★", NAVY, GREEN},      {SUN, GOLD, "★", PURPLE, YELLOW},
    {STAR, GOLD, "H", TEAL, NAVY},      {NO_PENDANT, GOLD, "", YELLOW, NAVY}};
static_assert(std::size(MEDALS) == MEDAL_KINDS);

void DrawRibbon(Canvas &canvas, const Medal &medal, Area area)
{
	canvas.Box(Rgb(medal.ribbon), area, 2);
	for (const auto &[from, width] : {std::pair{0.1f, 0.08f}, {0.41f, 0.18f}, {0.82f, 0.08f}})
		canvas.Box(Rgb(medal.stripes), {area.left + from * area.width, area.top, width * area.width, area.height});
	for (float y = area.top + 2; y < area.top + area.height; y += 5) // its weave
		canvas.Box(Rgb(0, 0.1f), {area.left, y, area.width, 1.5f});
}

void DrawOutline(Canvas &canvas, Pendant pendant, const Colour &colour, Point at, float radius)
{
	if (pendant == COIN)
		return canvas.Disc(colour, at, 0.9f * radius);
	if (pendant != CROSS)
		return canvas.Star(colour, at, pendant == STAR ? 5 : 14, radius, (pendant == STAR ? 0.5f : 0.76f) * radius);
	const float flare = 0.46f * radius, inner = 0.14f * radius, reach = 0.95f * radius;
	std::vector<Point> corners;
	for (const auto &[x, y] : {std::pair{0.0f, -1.0f}, {1.0f, 0.0f}, {0.0f, 1.0f}, {-1.0f, 0.0f}})
		corners.insert(corners.end(), {{at.x + reach * x + flare * y, at.y + reach * y - flare * x},
		                               {at.x + reach * x - flare * y, at.y + reach * y + flare * x},
		                               {at.x + inner * (x - y), at.y + inner * (y + x)}});
	canvas.Polygon(colour, corners);
}

Canvas PaintMedal(const Medal &medal, MedalLook::Size size)
{
	constexpr float RADIUS = 62, RIBBON = 96;
	Canvas canvas(size.width, size.height, 1.5f);
	if (medal.pendant == NO_PENDANT)
	{
		DrawRibbon(canvas, medal, canvas.GetArea());
		canvas.Outline(medal.metal, canvas.GetArea(), 2, 2.5f);
		return canvas;
	}
	const Point at = {size.width / 2, size.height - RADIUS - 1};
	const Colour dark = Shade(medal.metal, 0.58f);
	const float foot = at.y - RADIUS - 10;
	canvas.Ring(dark, {at.x, foot + 7}, 13, 4);
	DrawRibbon(canvas, medal, {at.x - RIBBON / 2, 6, RIBBON, foot - 6});
	for (const float y : {0.0f, foot - 8})
		canvas.Box(medal.metal, {at.x - RIBBON / 2 - 4, y, RIBBON + 8, 10}, 3);

	DrawOutline(canvas, medal.pendant, dark, at, RADIUS);
	DrawOutline(canvas, medal.pendant, medal.metal, {at.x - 0.8f, at.y - 0.8f}, RADIUS - 5);
	const float field = medal.pendant == CROSS || medal.pendant == STAR ? 23 : 39;
	canvas.Disc(Shade(medal.metal, 0.86f), at, field);
	canvas.Ring(dark, at, field, 2);
	canvas.Text(Shade(medal.metal, 0.42f), medal.sign, at, 1.25f * field);
	return canvas;
}

// A lozenge more for each rank, as on the badges
Canvas PaintPatch(int lozenges)
{
	Canvas patch(179, 245, 1.5f);
	for (const auto &[colour, in] : {std::pair{SAND, 2.0f}, std::pair{Rgb(0x3C4C3C), 9.0f}})
		patch.Polygon(
		    colour, {{in, in}, {179 - in, in}, {179 - in, 190 - in / 2}, {89.5f, 245 - 1.2f * in}, {in, 190 - in / 2}});
	patch.Text(OURS, "HALVECS", {89.5f, 36}, 26);
	const int around = std::min(lozenges, 4);
	for (int i = 0; i < lozenges; ++i)
	{
		const float angle = 6.2832f * static_cast<float>(i) / static_cast<float>(around) + (around == 2 ? 1.5708f : 0);
		const float out = i == around ? 0 : 11 * static_cast<float>(std::max(lozenges, 3));
		patch.Star(SAND, {89.5f + out * std::sin(angle), 134 - out * std::cos(angle)}, 4, 21, 14.8f);
	}
	return patch;
}
} // namespace

void WriteDecorations(DiscWriter &disc)
{
	for (int32_t kind = 0; kind < MEDAL_KINDS; ++kind)
	{
		const MedalLook &look = *GetMedalLook(kind);
		const Canvas large = PaintMedal(MEDALS[kind], look.large);
		large.Write(disc, std::string("medal_lg_") + look.picture);
		Canvas(large.GetPicture().GetHalfSize()).Write(disc, std::string("medal_sm_") + look.picture);
	}
	for (int lozenges = 2; const char *rank : {"pfc", "lance_corporal", "corporal", "sergeant"})
		PaintPatch(lozenges++).Write(disc, std::string("patch_lg_") + rank);
}
