/*
 * Paints a level's sky and builds the shapes that show it. WriteSkyPictures writes the textures
 * and materials, and MakeSkyZone makes a dome, two rings of hills and, on a starry night, stars
 * and a moon that use them by name. The two halves must agree on more than the names:
 * GetRowHeight, HIGHEST_PEAK and HALO_SIZE turn a texel into a direction while painting, and a
 * direction into a texture coordinate or a size while building. If one side changes alone, the
 * picture slides on its shape.
 */
#include "disc/maker/levels/Skies.h"

#include "disc/maker/DiscMaker.h"
#include "disc/maker/levels/Land.h"
#include "disc/maker/levels/Zones.h"
#include "disc/maker/pictures/Patterns.h"
#include "disc/maker/pictures/TextureFile.h"
#include "engine/render/geometry/Renderable.h"
#include "engine/scene/level/KRZone.h"

#include <algorithm>

namespace levels
{
namespace
{
constexpr float RADIUS = 100;

// No texture is wide enough to go all round, so the dome's two halves lie above each other. Rows crowd at the horizon.
constexpr int DOME_COLUMNS = 1024, DOME_ROWS = 256;

constexpr struct
{
	float height; // radians
	int peaks;
	float mist; // how much of it is the colour of the air
} RIDGES[] = {{0.31f, 11, 0.60f}, {0.22f, 15, 0.32f}};
constexpr float HIGHEST_PEAK = 0.4f;
constexpr int RIDGE_ROWS = 64;

constexpr float MOON_SIZE = 0.034f, HALO_SIZE = 0.3f; // radians from its middle

KRCOLORVALUE Opaque(KRVECTOR3 colour)
{
	return {colour.x, colour.y, colour.z, 1};
}

// Turn is a share of the full circle, height an angle in radians; the result has length 1.
KRVECTOR3 GetWay(float turn, float height)
{
	return YawDirection(360 * turn) * std::cos(height) + WORLD_UP * std::sin(height);
}

float GetRowHeight(float share)
{
	// Maps 0 to the horizon and 1 to the zenith. Halfway gives 0.2375 of a right angle, so half of
	// the rows cover the lowest 21 degrees.
	return PI / 2 * (0.3f * share + 0.7f * share * share * share);
}

KRVECTOR3 GetAir(const Weather &weather, float height)
{
	// At the horizon the air has the fog's colour, so that land which fades into fog also fades
	// into the sky.
	const KRVECTOR3 mist = weather.fogEnd > 0 ? weather.fog : weather.horizon;
	const KRVECTOR3 low = Lerp(mist, weather.horizon, Step(0.0f, 0.09f, height));
	return Lerp(Lerp(low, weather.middle, Step(0.08f, 0.34f, height)), weather.zenith, Step(0.22f, 0.85f, height));
}

// Long clouds on a level high above; below 0 the sky is clear.
float GetCloudThickness(const Weather &weather, KRVECTOR3 way)
{
	// Dividing by the height projects the way onto a level plane, which crowds the clouds towards
	// the horizon. The 0.14 keeps the divisor from reaching 0 there.
	const KRVECTOR3 above = TransformDirection(way / (way.z + 0.14f), RotationZ(0.3f));
	return Blobs(above.x, above.y / 2.6f, 0.46f, 4, 403) + 0.6f * (weather.cover - 0.62f);
}

KRVECTOR3 PaintDome(const Weather &weather, KRVECTOR3 way)
{
	const float height = std::asin(way.z), toSun = Distance(way, weather.toSun);
	KRVECTOR3 colour = GetAir(weather, height);

	// A cloud's thick parts are in their own shade.
	const float thickness = GetCloudThickness(weather, way);
	const KRVECTOR3 cloud =
	    Lerp(weather.cloud, Lerp(weather.cloud, weather.zenith, 0.3f), Step(0.14f, 0.42f, thickness));
	colour = Lerp(colour, cloud, 0.92f * Step(0.0f, 0.2f, thickness) * Step(0.07f, 0.2f, height));

	if (weather.turn != 0 || weather.sunLight == KRVECTOR3{}) // the light would not turn with it
		return colour;
	const KRVECTOR3 glare = Lerp(weather.cloud, {1, 1, 0.9f}, 0.6f);
	// Step's edges are given from high to low, so the disc is full within 0.03 of the sun and gone
	// at 0.05. The glow around it adds up with the disc, hence the limit of 1.
	return Lerp(colour, glare, std::min(0.9f * std::exp(-3.2f * toSun) + Step(0.05f, 0.03f, toSun), 1.0f));
}

KRCOLORVALUE PaintMoon(float u, float v)
{
	// The card reaches HALO_SIZE from its middle to each edge, so this is about the angle from the
	// moon's middle.
	const float distance = 2 * HALO_SIZE * std::hypot(u - 0.5f, v - 0.5f);
	const float disc = Step(1.04f * MOON_SIZE, 0.96f * MOON_SIZE, distance);
	const float seas = Step(0.0f, 0.2f, Blobs(u, v, 0.04f, 2, 404));
	const KRVECTOR3 colour = Lerp({0.62f, 0.74f, 1}, Lerp({1, 0.98f, 0.9f}, {0.82f, 0.85f, 0.88f}, seas), disc);
	// The halo is gone at HALO_SIZE, and the corners are farther out than that, so the square card
	// does not show.
	return {colour.x, colour.y, colour.z,
	        std::max(disc, 0.62f * std::exp(-11 * distance) * Step(HALO_SIZE, 0.5f * HALO_SIZE, distance))};
}

KRCOLORVALUE PaintStar(float u, float v)
{
	return {0.9f, 0.94f, 1, Step(0.5f, 0.05f, std::hypot(u - 0.5f, v - 0.5f))};
}

void WriteLayer(DiscWriter &disc, const std::string &name, const Picture &picture, const std::string &more = "")
{
	WriteTexture(disc, name, picture, TexelFormat::RGBA8, MipLevels::One);
	WriteMaterial(disc, name, name, "selfillum 1\nnolightmap 1\n" + more);
}

Batch::Vertex MakeVertex(float turn, float height, KRVECTOR2 texture)
{
	const KRVECTOR3 way = GetWay(turn, height);
	return {way * RADIUS, -way, texture, {}, {}};
}

Batch MakeDome(const std::string &material)
{
	constexpr int STEPS = 16, RINGS = 12; // of one half
	constexpr float SKIRT = 0.2f;         // radians below the horizon, where the land may end
	Batch dome;
	for (int half : {0, 1})
	{
		const auto at = [&](int step, int ring)
		{
			// Ring -1 is the skirt: its share is held at 0, so it repeats the colours of the
			// horizon.
			const float along = static_cast<float>(step) / STEPS, up = std::max(static_cast<float>(ring) / RINGS, 0.0f);
			// The coordinates run from the middle of the first texel to the middle of the last, so
			// that filtering does not mix in the other half, which lies right above or below in
			// the texture.
			return MakeVertex((half + along) / 2, ring < 0 ? -SKIRT : GetRowHeight(up),
			                  {(0.5f + along * (DOME_COLUMNS - 1)) / DOME_COLUMNS,
			                   (half * DOME_ROWS + 0.5f + up * (DOME_ROWS - 1)) / (2 * DOME_ROWS)});
		};
		for (int ring = -1; ring < RINGS; ++ring)
		{
			for (int step = 0; step < STEPS; ++step)
			{
				dome.Add(0, material, {at(step + 1, ring), at(step, ring), at(step, ring + 1)});
				dome.Add(0, material, {at(step + 1, ring), at(step, ring + 1), at(step + 1, ring + 1)});
			}
		}
	}
	return dome;
}

Batch MakeRidges(const std::string &material)
{
	constexpr int STEPS = 240;
	Batch ridges;
	for (int i = 0; i < std::ssize(RIDGES); ++i)
	{
		const auto at = [&](int step, bool top)
		{
			// The last step wraps round to 0, so the ring closes without a gap in the hills.
			const float turn = static_cast<float>(step % STEPS) / STEPS;
			const float height =
			    top ? RIDGES[i].height * (0.72f + 0.7f * Clouds(turn, 0.3f, RIDGES[i].peaks, 4, 410 + 9 * i)) : 0;
			const float row = 0.5f + (RIDGE_ROWS - 1) * std::clamp(height / HIGHEST_PEAK, 0.0f, 1.0f);
			// Each ridge has one column of the picture, and its middle is used: 0.25 for the
			// first, 0.75 for the second.
			return MakeVertex(turn, height, {(i + 0.5f) / std::size(RIDGES), row / RIDGE_ROWS});
		};
		for (int step = 0; step < STEPS; ++step)
			ridges.Add(0, material, {at(step + 1, false), at(step, false), at(step, true), at(step + 1, true)});
	}
	return ridges;
}

// A square that faces the middle, with its edges so many radians from its own
std::vector<Batch::Vertex> MakeCard(KRVECTOR3 way, float size)
{
	constexpr float OVERHEAD = 0.9999f;
	// Straight overhead the cross product with WORLD_UP would vanish, so another direction stands
	// in.
	const KRVECTOR3 right = Normalized(Cross(way, std::abs(way.z) > OVERHEAD ? GetFacing(0) : WORLD_UP));
	const KRVECTOR3 down = Cross(way, right);
	const auto at = [&](float u, float v) -> Batch::Vertex {
		return {(way + (right * (u - 0.5f) + down * (v - 0.5f)) * (2 * size)) * RADIUS, -way, {u, v}, {}, {}};
	};
	return {at(0, 1), at(1, 1), at(1, 0), at(0, 0)};
}

// Painted on the dome they would be as large as snowflakes.
void AddStars(Batch &dome, const std::string &material, const Weather &weather)
{
	constexpr int STARS = 900;
	constexpr float LOWEST = 0.2f, HIGHEST = 0.99f, SMALLEST = 0.0012f, LARGEST = 0.0036f;
	for (int star = 0; star < STARS; ++star)
	{
		// The sine of the height is spread evenly, not the height, since equal steps of it cover
		// equal areas of a dome; otherwise stars would crowd at the zenith.
		const KRVECTOR3 way = GetWay(Chance(star, 0, 402), std::asin(Lerp(LOWEST, HIGHEST, Chance(star, 1, 402))));
		// Stars appear only where PaintDome leaves the sky clear. The fifth power keeps most of
		// them small: a chance of 0.5 adds only 3 percent of the range.
		if (GetCloudThickness(weather, way) < 0)
			dome.Add(1, material, MakeCard(way, Lerp(SMALLEST, LARGEST, std::pow(Chance(star, 2, 402), 5.0f))));
	}
}

// A layer of its own, which stays where the light comes from while the stars turn
Batch MakeMoon(const std::string &material, KRVECTOR3 way)
{
	Batch moon;
	moon.Add(0, material, MakeCard(way, HALO_SIZE));
	return moon;
}
} // namespace

std::string GetSkyName(const Level &level)
{
	return level.name + "_sky";
}

void WriteSkyPictures(DiscWriter &disc, const Level &level)
{
	const Weather &weather = level.weather;
	Picture dome(DOME_COLUMNS, 2 * DOME_ROWS);
	ForEach(2 * DOME_ROWS,
	        [&](size_t line)
	        {
		        const int row = static_cast<int>(line), half = row / DOME_ROWS;
		        const float height = GetRowHeight(static_cast<float>(row % DOME_ROWS) / (DOME_ROWS - 1));
		        for (int column = 0; column < DOME_COLUMNS; ++column)
		        {
			        // Both ends are painted: the last column of one half and the first of the
			        // other have the same turn, so the seams match.
			        const float turn = (half + static_cast<float>(column) / (DOME_COLUMNS - 1)) / 2;
			        dome.At(column, row) = Opaque(PaintDome(weather, GetWay(turn, height)));
		        }
	        });
	WriteLayer(disc, GetSkyName(level), dome);

	const auto ridge = [&](float u, float v)
	{
		const auto &which = RIDGES[static_cast<size_t>(u * std::size(RIDGES))];
		const float height = v * HIGHEST_PEAK;
		const KRVECTOR3 rock = Lerp(weather.zenith, weather.horizon, 0.16f);
		// At its foot a ridge has just the colour of the air and hides where it starts; towards
		// its top the mist thins to the ridge's own share.
		const float mist = Lerp(1, which.mist, Step(0.1f * which.height, 0.85f * which.height, height));
		return Opaque(Lerp(rock, GetAir(weather, height / 4), mist));
	};
	WriteLayer(disc, level.name + "_ridges", Picture::Paint(std::size(RIDGES), RIDGE_ROWS, ridge));
	if (!weather.stars)
		return;
	WriteLayer(disc, level.name + "_moon", Picture::Paint(256, 256, PaintMoon), "alphablend 1\n");
	WriteLayer(disc, level.name + "_star", Picture::Paint(8, 8, PaintStar), "alphablend 1\n");
}

std::unique_ptr<KRZone> MakeSkyZone(const Level &level)
{
	auto zone = std::make_unique<KRZone>();
	Batch dome = MakeDome(GetSkyName(level));
	if (level.weather.stars)
		AddStars(dome, level.name + "_star", level.weather);
	zone->AddRenderable(dome.MakeRenderable());
	zone->AddRenderable(MakeRidges(level.name + "_ridges").MakeRenderable());
	// The moon is where the night's light comes from, so toSun serves for it too.
	if (level.weather.stars)
		zone->AddRenderable(MakeMoon(level.name + "_moon", level.weather.toSun).MakeRenderable());
	return zone;
}

} // namespace levels
