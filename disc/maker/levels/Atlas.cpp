/*
 * Sizes the light map patch of each drawn face, packs the patches into pages and finds a world
 * point's place in a page. Texel counts come first, since the packing sorts by them. Scenes share
 * no page, but patches number their pages through one list. A page grows in height while it is
 * filled, so places can be asked for only after PackAtlas has returned.
 */
#include "disc/maker/levels/Atlas.h"

#include "engine/foundation/KRMath.h"

#include <algorithm>
#include <functional>
#include <utility>

namespace levels
{
namespace
{
constexpr int PAGE_SIDE = 1024;        // the largest texture there is
constexpr float FINEST_TEXEL = 0.125f; // metres
constexpr float PLAIN_COARSENESS = 1.6f, ROCK_COARSENESS = 1.8f;
constexpr float REMOTE_HEIGHT = 3.5f; // metres above the ground
constexpr float GROWTH_METRES = 3;    // beyond the open room, for each of which a texel grows by its own size

float GetTexelSize(const Level &level, const Face &face)
{
	const Room *open = level.FindOpenRoom();
	if (!open || face.scene != open->scene)
		return FINEST_TEXEL;
	const KRVECTOR3 middle = face.ToWorld(face.size * 0.5f);
	const float outside = Length(Max(Flat(open->box.GetGap(middle)), {}));
	// No shadow's edge falls on what is turned from the sun.
	const bool plain = Dot(face.normal, level.weather.toSun) <= 0;
	const bool remote = face.wear == Face::Wear::Roof || face.origin.z - open->box.low.z > REMOTE_HEIGHT;
	const float coarseness =
	    (plain || remote ? PLAIN_COARSENESS : 1) * (face.wear == Face::Wear::Rock ? ROCK_COARSENESS : 1);
	// The first metre outside costs nothing: at 7 m a texel is 1 + 6 / 3 = 3 times as large, 0.375
	// m on a sunlit wall.
	return FINEST_TEXEL * coarseness * (1 + std::max(outside - 1, 0.0f) / GROWTH_METRES);
}

int CountTexels(float length, float texel)
{
	// Rounds to the nearest count of gaps and adds one, as texels sit on both ends: 1 m at 0.125 m
	// gives 8 gaps, 9 texels. At least 2 keep a gap between the ends.
	return std::clamp(static_cast<int>(length / texel + 1.5f), 2, PAGE_SIDE);
}

// On shelves, the tallest first
void PackScene(std::vector<Face::Patch *> patches, int scene, std::vector<Page> &pages)
{
	std::ranges::stable_sort(patches, std::greater(), &Face::Patch::rows);
	// Starting as if a page were full makes the first patch open both a shelf and a page.
	int left = PAGE_SIDE, top = PAGE_SIDE, shelf = 0;
	for (Face::Patch *patch : patches)
	{
		if (left + patch->columns > PAGE_SIDE)
		{
			left = 0;
			top += std::exchange(shelf, patch->rows);
		}
		if (top + shelf > PAGE_SIDE)
		{
			top = 0;
			pages.push_back({scene, PAGE_SIDE, 0});
		}
		patch->page = static_cast<int>(pages.size()) - 1;
		patch->left = left;
		patch->top = top;
		left += patch->columns;
		pages.back().height = top + shelf;
	}
}
} // namespace

std::vector<Page> PackAtlas(const Level &level, std::deque<Face> &faces, Quality quality)
{
	std::vector<std::vector<Face::Patch *>> patches(level.scenes.size());
	for (Face &face : faces)
	{
		if (!face.IsDrawn())
			continue;
		const float texel = GetTexelSize(level, face) * (quality == Quality::Draft ? 2 : 1);
		face.patch.columns = CountTexels(face.size.x, texel);
		face.patch.rows = CountTexels(face.size.y, texel);
		patches[face.scene].push_back(&face.patch);
	}
	std::vector<Page> pages;
	for (size_t scene = 0; scene < patches.size(); ++scene)
		PackScene(patches[scene], static_cast<int>(scene), pages);
	return pages;
}

KRVECTOR2 GetLightMapPlace(const Face &face, const Page &page, KRVECTOR3 point)
{
	const KRVECTOR2 at = face.ToPlane(point);
	const Face::Patch &patch = face.patch;
	// Ends map to the centres of the outer texels, so filtering between them stays inside the
	// patch.
	return {(patch.left + 0.5f + (patch.columns - 1) * std::clamp(at.x / face.size.x, 0.0f, 1.0f)) / page.width,
	        (patch.top + 0.5f + (patch.rows - 1) * std::clamp(at.y / face.size.y, 0.0f, 1.0f)) / page.height};
}

} // namespace levels
