/*
 * Turns each description into the files of a level. MakeLevel leads: the text gets its facts
 * numbered and is read, faces are built from it and packed onto pages, and these same faces and
 * pages then go to the light maps, the zones and the collision, so all of them must agree on the
 * pages' order. Slow results are cached under fingerprints of their inputs. Mistakes are checked
 * between the stages, and packing comes near the end because it gathers the files that the earlier
 * steps have added to the disc's folder.
 */
#include "disc/maker/DiscMaker.h"

#include "disc/maker/Fingerprint.h"
#include "disc/maker/Library.h"
#include "disc/maker/levels/Baker.h"
#include "disc/maker/levels/Building.h"
#include "disc/maker/levels/Editor.h"
#include "disc/maker/levels/Facts.h"
#include "disc/maker/levels/Land.h"
#include "disc/maker/levels/Reading.h"
#include "disc/maker/levels/Scenario.h"
#include "disc/maker/levels/Skies.h"
#include "disc/maker/levels/Surfaces.h"
#include "disc/maker/levels/Zones.h"
#include "disc/maker/pictures/Patterns.h"
#include "disc/maker/pictures/TextureFile.h"
#include "disc/maker/shapes/ShapeLibrary.h"
#include "engine/files/KRResourceFile.h"
#include "engine/files/KRURL.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/scene/level/KRZone.h"

#include <algorithm>
#include <cstdlib>
#include <set>

// From a description to the files of a level: faces, their light, the scenes that they are drawn and struck in, and
// last the scenario.

namespace levels
{
namespace
{
// What the slow work's results depend on, besides the level
constexpr const char *LIGHT_SOURCES[] = {
    "disc/maker/levels/Atlas.cpp",       "disc/maker/levels/Baker.cpp",   "disc/maker/levels/Building.cpp",
    "disc/maker/levels/Faces.cpp",       "disc/maker/levels/Land.cpp",    "disc/maker/levels/Level.cpp",
    "disc/maker/levels/Polygons.cpp",    "disc/maker/levels/Samples.cpp", "disc/maker/pictures/Patterns.cpp",
    "engine/collision/TriangleTree.cpp", "engine/foundation/KRMath.cpp"};
// Added on top of the light's sources, because the cached pictures include the light maps. Code
// that changes how a picture looks has to be listed in one of the two, or old results go on being
// used.
constexpr const char *PICTURE_SOURCES[] = {"disc/maker/levels/MakeLevels.cpp", "disc/maker/levels/Skies.cpp",
                                           "disc/maker/levels/Surfaces.cpp", "disc/maker/levels/Zones.cpp",
                                           "disc/maker/pictures"};

// The fingerprint comes by value, so the caller's own is left as it was and can be extended in
// more than one way.
template <size_t COUNT>
Fingerprint WithSources(Fingerprint inputs, const DiscWriter &disc, const char *const (&sources)[COUNT])
{
	for (const char *source : sources)
		inputs.AddFiles(disc.GetSource(source));
	return inputs;
}

// Returns where the next page's texels begin.
const char *WriteLightMap(DiscWriter &disc, const std::string &name, const Page &page, const char *texel)
{
	// Three bytes make a texel. The cast is needed because char may be signed, and bright values
	// would then come out below 0. Inside the braces the calls run from left to right, which keeps
	// red, green and blue in order.
	const auto channel = [&] { return static_cast<uint8_t>(*texel++) / 255.0f; };
	Picture picture(page.width, page.height);
	for (KRCOLORVALUE &colour : picture)
		colour = {channel(), channel(), channel(), 1};
	WriteTexture(disc, name, std::move(picture), TexelFormat::RGBA8, MipLevels::One);
	return texel;
}

// The pages' texels lie one behind the other with nothing between them, so the pages must come in
// the order in which they were baked. A page of 256 by 128 takes 98304 bytes, and the next one
// begins right after.
void WriteLightMaps(DiscWriter &disc, const Level &level, const std::vector<Page> &pages, const std::string &texels)
{
	const char *texel = texels.data();
	for (size_t page = 0; page < pages.size(); ++page)
		texel = WriteLightMap(disc, GetLightMapName(level, page), pages[page], texel);
}

// Whether the power feeds what glows here: a window, or a bulb. Lanterns and fires have a light of their own beside
// them, and beyond the level's walls other places begin.
bool GlowsOnMains(const Level &level, const Face &face)
{
	constexpr float BESIDE = 2.5f; // metres
	const Room *grounds = level.FindOpenRoom();
	// The height is replaced by that of the room's floor, so only the place on the plan decides,
	// and a window high above the ground still counts.
	if (!grounds || !grounds->box.Contains({face.origin.x, face.origin.y, grounds->box.low.z}, 0.1f))
		return false;
	const Lamp *own = nullptr;
	// Starting from the limit leaves out lamps that are farther away. With a lantern at 1 m and a
	// bulb on the mains at 2 m, the lantern is the face's own, and the face stays lit.
	float nearest = BESIDE;
	for (const Lamp &lamp : level.lamps)
		if (const float distance = Distance(lamp.position, face.origin); lamp.scene == face.scene && distance < nearest)
		{
			nearest = distance;
			own = &lamp;
		}
	// A glow without a lamp of its scene close by is taken to hang on the mains.
	return !own || own->mains;
}

// The first scene's light once more, without what the mains feed. A script can give a scene only one light map for all
// its zones.
void WriteDarkLightMap(DiscWriter &disc, Level &level, std::deque<Face> faces, const std::vector<Page> &pages,
                       Quality quality)
{
	const auto first = std::ranges::find_if(level.lamps, &Lamp::mains);
	if (first == level.lamps.end())
		return;
	// Exactly one page may belong to the first scene, since a single dark picture has to stand in
	// for all of its light. Below, that page is taken to be the first in the list.
	if (std::ranges::count(pages, 0, &Page::scene) != 1)
		return level.Blame(first->line, "the first scene is too large for lamps on the mains");

	// The faces are this function's own copy, so giving up the glow here does not touch the scenes
	// that are written later.
	for (Face &face : faces)
	{
		if (face.role == Face::Role::Glow && GlowsOnMains(level, face))
			face.role = Face::Role::Thread;
	}
	Level dark = level;
	std::erase_if(dark.lamps, [](const Lamp &lamp) { return lamp.mains; });
	Fingerprint light;
	DescribeLight(dark, faces, quality, light);
	const std::string name = level.name + "_dark";
	const auto bake = [&] { return BakeLight(dark, faces, pages, quality); };
	// The bake covers all pages, but only the first is written. Its bytes need to last no longer
	// than this statement, as WriteLightMap has read them by the time it returns.
	WriteLightMap(disc, name, pages[0], disc.Cached(name, WithSources(light, disc, LIGHT_SOURCES), bake).data());
}

// One picture over the whole ground says where sand lies on the paving.
void WriteDrift(DiscWriter &disc, const Level &level)
{
	// Many floors may share a paving, and its material is to be written once.
	std::set<std::string> materials;
	for (const Floor &floor : level.floors)
	{
		const Surface &paving = *floor.finish.surface;
		if (floor.drift && materials.insert(GetDriftMaterial(level, paving)).second)
			disc.Write("mtl", GetDriftMaterial(level, paving),
			           "Material 1\nTwoTexOverlay\ndiffusemap1 0 " + paving.GetLook().GetMaterial() +
			               "\ndiffusemap2 1 " + level.name + "_sand\n");
	}
	if (materials.empty() || !level.FindOpenRoom())
		return;

	constexpr float TEXEL = 0.09f;
	const Box &room = level.FindOpenRoom()->box;
	const GroundPaint ground(level);
	// A room 40 m wide gets 444 texels. Above some 92 m the count stays at 1024 and the texels
	// grow larger instead; a very small room still gets 8.
	const auto count = [](float metres) { return std::clamp(static_cast<int>(metres / TEXEL), 8, 1024); };
	const auto paint = [&](float u, float v)
	{
		const KRVECTOR3 place = room.ToWorld({u * room.size.x, v * room.size.y, 0});
		const float grain = 0.95f + 0.04f * Blobs(place.x, place.y, 0.5f, 2, 501);
		// The grey is the sand's grain, about 0.91 to 0.99, and the alpha says how much of it
		// covers the paving. One grey and one alpha are all that the IA8 format has to hold.
		return KRCOLORVALUE{grain, grain, grain, ground.GetDrift(place)};
	};
	WriteTexture(disc, level.name + "_sand", Picture::Paint(count(room.size.x), count(room.size.y), paint),
	             TexelFormat::IA8, MipLevels::One);
}

void WritePictures(DiscWriter &disc, const Level &level, const std::deque<Face> &faces, const std::vector<Page> &pages,
                   Quality quality)
{
	Fingerprint light;
	DescribeLight(level, faces, quality, light);
	light = WithSources(light, disc, LIGHT_SOURCES);

	// Built on the light's fingerprint: a change of the light makes all pictures anew, while a
	// change of the clouds alone repaints them and finds the baked light still in the cache.
	Fingerprint pictures = WithSources(light, disc, PICTURE_SOURCES);
	const Weather &weather = level.weather;
	// What the painting below reads from the level must go in here or be in the light's
	// fingerprint already, or a change to it would not show.
	pictures.Add(std::array{weather.horizon, weather.middle, weather.zenith, weather.cloud, weather.fog});
	pictures.Add(std::array{weather.cover, weather.turn, weather.fogEnd, static_cast<float>(weather.stars)});
	for (const Floor &floor : level.floors)
		pictures.Add(floor.finish.surface->GetMaterial());

	const auto bake = [&] { return BakeLight(level, faces, pages, quality); };
	disc.CachedFiles(level.name + "-pictures", pictures,
	                 [&]
	                 {
		                 // The light is asked for only inside this callback, so nothing is baked
		                 // while the pictures themselves are still good.
		                 WriteLightMaps(disc, level, pages, disc.Cached(level.name + "-light", light, bake));
		                 WriteDrift(disc, level);
		                 if (level.FindOpenRoom())
			                 WriteSkyPictures(disc, level);
	                 });
}

void WriteScene(DiscWriter &disc, KRSceneContainer &scene)
{
	const std::string path = disc.GetPath("scc", scene.GetResourceName());
	const KRURL locator(path.c_str());
	KRResourceFile file(&locator, "wb");
	const bool written = scene.Write(&file);
	// Close stands first in the condition, so the file is closed even if writing has failed, and a
	// failure on closing counts too.
	if (!file.Close() || !written)
		GiveUp(path, "cannot be written");
}

void AddPortals(KRSceneContainer &container, const Level &level, int scene)
{
	for (size_t i = 0; i < level.holes.size(); ++i)
	{
		const Hole &hole = level.holes[i];
		const int side = hole.scenes[1] == scene;
		// Passes over holes that do not touch this scene, and those with the same scene on both
		// sides. With scenes 0 and 2, scene 2 has side 1 and gets a portal, scene 0 has side 0 and
		// gets the other of the pair, and scene 1 gets none.
		if (hole.scenes[side] != scene || hole.scenes[1 - side] == scene)
			continue;
		std::array<KRVECTOR3, 4> corners;
		// The corners are given about the hole's middle, and the matrix below carries them to
		// their place. Both are in game units, while the level is in metres.
		std::ranges::transform(GetPortal(hole, side), corners.begin(),
		                       [&](KRVECTOR3 corner) { return (corner - hole.box.GetMiddle()) * UNITS_PER_METRE; });
		// The number is the hole's place in the level's list, not a count of this scene's portals,
		// so both portals of a pair carry the same one.
		container.AddPortal((level.GetSceneName(scene) + "_hole" + std::to_string(i)).c_str(), corners,
		                    Translation(hole.box.GetMiddle() * UNITS_PER_METRE));
	}
}

void WriteScenes(DiscWriter &disc, const Level &level, const std::deque<Face> &faces, const std::vector<Page> &pages)
{
	const Editor editor(disc);
	for (int scene = 0; scene < std::ssize(level.scenes); ++scene)
	{
		KRSceneContainer container(level.GetSceneName(scene).c_str());
		// Each page becomes a zone of its own in the scene it belongs to. Collision is not divided
		// in this way: there is one file for the whole scene.
		for (size_t page = 0; page < pages.size(); ++page)
			if (pages[page].scene == scene)
				container.AddZone(MakeZone(level, faces, pages, page));
		AddPortals(container, level, scene);
		WriteScene(disc, container);
		disc.Write("obb", level.GetSceneName(scene), MakeCollision(faces, scene));
	}
	if (!level.FindOpenRoom())
		return;
	KRSceneContainer sky(GetSkyName(level).c_str());
	sky.AddZone(MakeSkyZone(level));
	WriteScene(disc, sky);
}

// The level's own files and the surfaces of all, in one that is read at a stretch. The camera's round has the same name
// in every level, so it lies only in the data that stay loaded with this one.
void PackLevel(DiscWriter &disc, const Level &level, const std::vector<std::filesystem::path> &earlier)
{
	std::vector<DataRecord> records;
	// New files are those missing from the list that MakeLevel took before it wrote the pictures.
	// The binary search needs that list to be sorted. Files named "level_" go in even if they were
	// there before, as several levels may use them.
	for (const std::filesystem::path &file : ListFiles(disc.GetFolder()))
		if (file.filename().string().starts_with("level_") || !std::ranges::binary_search(earlier, file))
			records.push_back({file.filename(), ReadBytes(disc.GetFolder() / file)});
	WriteDataIndex(disc, level.name, records);
	// A round needs at least two keys; with fewer there is no camera data.
	if (level.flight.size() > 1)
		WriteDataIndex(disc, level.name + "Resident",
		               {{"camera.sqb", MakeFlight(level)}, {"camera.seq", ListFlightCommands(level)}});
}

// The map's description. Its scripts, which lie on the disc as they were written, get the numbers of its facts too.
std::string ReadDescription(DiscWriter &disc, const std::string &name, const std::string &file)
{
	// The description stays first in the list, which the loop and the return below rely on. All
	// texts are numbered in one go, so that a name means the same fact in the description and in
	// the scripts.
	std::vector<MapText> texts = {{file, ReadBytes(disc.GetSource(file))}};
	for (const std::filesystem::path &script : ListFiles(disc.GetSource("disc/assets/spt")))
		if (script.string().starts_with(name + "_"))
			texts.push_back({"disc/assets/spt" / script, ReadBytes(disc.GetSource("disc/assets/spt" / script))});
	StopAtMistake(NumberFacts(texts));
	for (size_t i = 1; i < texts.size(); ++i)
	{
		const std::string script = std::filesystem::path(texts[i].file).stem();
		// The script already lies on the disc with its names unnumbered; that copy makes way for
		// the new text.
		std::filesystem::remove(disc.GetFolder() / disc.GetPath("spt", script));
		disc.Write("spt", script, texts[i].text);
	}
	return texts[0].text;
}

// Every map's scripts have numbers by now. A name that is left stands in one that all maps share, and means nothing.
void CheckSharedScripts(const DiscWriter &disc)
{
	const std::filesystem::path folder = "disc/assets/spt";
	for (const std::filesystem::path &script : ListFiles(disc.GetSource(folder)))
	{
		// Read from the disc and not from the source, because the numbered scripts are there. The
		// numbered result is dropped, and only a mistake matters.
		std::vector<MapText> texts = {{folder / script, ReadBytes(disc.GetFolder() / "spt" / script)}};
		StopAtMistake(NumberFacts(texts));
	}
}

void MakeLevel(DiscWriter &disc, const ShapeLibrary &shapes, const std::string &name, Quality quality)
{
	const std::string file = "disc/levels/" + name + ".txt";
	Level level = ReadLevel(name, file, ReadDescription(disc, name, file), shapes);
	StopAtMistake(level.mistake);
	std::deque<Face> faces = BuildFaces(level, shapes);
	StopAtMistake(shapes.GetMistake());
	const std::vector<Page> pages = PackAtlas(level, faces, quality);

	// Taken after the scripts were written and before the first picture, so PackLevel counts the
	// pictures, scenes and scenario as this level's, but not the scripts.
	const std::vector<std::filesystem::path> earlier = ListFiles(disc.GetFolder());
	WritePictures(disc, level, faces, pages, quality);
	WriteDarkLightMap(disc, level, faces, pages, quality);
	WriteScenes(disc, level, faces, pages);
	WriteScenario(disc, level);
	// Checked again because the work since the first check can blame the level too, as
	// WriteDarkLightMap does for a first scene that is too large.
	StopAtMistake(level.mistake);
	PackLevel(disc, level, earlier);
	// A start script that is there already is kept. Otherwise a level with a player's spawner gets
	// the one for playing, and a level without gets a fixed view.
	if (std::filesystem::exists(disc.GetFolder() / disc.GetPath("txt", name)))
		return; // it has a start script of its own
	disc.Write("txt", name,
	           std::string(level.FindPlayer() ? "aim.refreshes(120)\n" : "gcamera.settransform(viewpoint)\n"));
}
} // namespace
} // namespace levels

// PackLevel takes up the surfaces' files as they lie on the disc by then, so this has to run
// before MakeLevels.
void MakeSurfaces(DiscWriter &disc)
{
	levels::WriteSurfaces(disc);
}

void MakeLevels(DiscWriter &disc)
{
	using levels::Quality;
	const std::unique_ptr<ShapeLibrary> shapes = levels::ReadProps(disc.GetSource(""));
	StopAtMistake(shapes->GetMistake());
	// Texts in folders below this one are not levels and are passed over. For the draft it is
	// enough that the variable is set, whatever its value.
	for (const std::filesystem::path &file : ListTexts(disc.GetSource("disc/levels")))
		if (!file.has_parent_path())
			levels::MakeLevel(disc, *shapes, file.stem(),
			                  std::getenv("HALVECS_DRAFT") ? Quality::Draft : Quality::Final);
	// Has to wait for the last level, since until then some maps' scripts still hold names instead
	// of numbers.
	levels::CheckSharedScripts(disc);
}
