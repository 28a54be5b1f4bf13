#include "disc/maker/DiscMaker.h"

#include "disc/maker/Fingerprint.h"
#include "platform/console/nand.h"

#include <cstdio>
#include <cstdlib>
#include <vector>

// makedisc <project> <disc>: copies the text assets as they lie, builds the others, and writes the library of them all.

namespace
{
using Sources = std::vector<const char *>; // files and folders of the project, as Fingerprint::AddFiles takes them

struct Recipe
{
	const char *name;
	void (*make)(DiscWriter &disc);
	Sources sources; // while none of them changes, its files come from the cache; without any it is always made
};

const Sources UNDER_ALL = {"disc/maker/DiscMaker.cpp", "engine/foundation", "engine/files"};
const Sources PICTURES = {"disc/maker/pictures"};
const Sources SOUNDS = {"disc/sounds", "disc/maker/sounds", "engine/audio/DSPSound.cpp"};
const Sources MUSIC = {"disc/maker/sounds/Music.cpp", "disc/maker/sounds/Cues.cpp", "disc/maker/sounds/Instruments.cpp",
                       "disc/maker/sounds/Synth.cpp", "engine/audio/DSPSound.cpp"};
const Sources MENUS = {"disc/maker/menus", "disc/maker/pictures", "engine/render/fonts"};
const Sources LOADING = {"disc/maker/menus", "disc/maker/pictures", "disc/pictures"};
const Sources MOVIES = {"disc/maker/menus",
                        "disc/maker/pictures",
                        "disc/maker/sounds/Sounds.cpp",
                        "disc/maker/sounds/Synth.cpp",
                        "disc/maker/sounds/Instruments.cpp",
                        "platform/console/thp.cpp"};
const Sources CAMPAIGN = {"disc/maker/campaign",
                          "disc/maker/pictures",
                          "disc/maker/shapes",
                          "disc/maker/menus/TrainingGround.cpp",
                          "disc/maker/sounds/Instruments.cpp",
                          "disc/maker/sounds/Synth.cpp",
                          "disc/models/figures.txt",
                          "disc/models/palette.txt",
                          "disc/assets/prf",
                          "disc/screens",
                          "game/flow/campaign/Medals.cpp",
                          "platform/console/thp.cpp"};
const Sources EFFECTS = {"disc/maker/effects", "disc/maker/pictures"};
const Sources MODELS = {"disc/models", "disc/maker/models", "disc/maker/shapes", "disc/maker/pictures",
                        "engine/collision/TriangleTree.cpp"};
const Sources HUD = {"disc/maker/hud", "disc/maker/pictures"};
const Sources SURFACES = {"disc/maker/levels/Surfaces.cpp", "disc/maker/pictures"};

// In the order in which they build on each other
const Recipe RECIPES[] = {
    {"textures", MakeTextures, PICTURES},
    {"interface", MakeInterface, MENUS},
    {"fonts", MakeFonts, MENUS},
    {"models", MakeModels, MODELS},
    {"sounds", MakeSounds, SOUNDS},
    {"music", MakeMusic, MUSIC},
    {"startpages", MakeStartPages, MENUS},
    {"backdrop", MakeBackdrop, MENUS},
    {"banners", MakeBanners, MENUS},
    {"hudpreviews", MakeHudPreviews, MENUS},
    {"hud", MakeHud, HUD},
    {"movie", MakeMovie, MOVIES},
    {"loading", MakeLoadingPictures, LOADING},
    {"campaign", MakeCampaignPictures, CAMPAIGN},
    {"films", MakeFilms, CAMPAIGN},
    {"effects", MakeEffects, EFFECTS},
    {"surfaces", MakeSurfaces, SURFACES},
    {"levels", MakeLevels, {}},
    {"library", MakeLibrary, {}},
};

void Make(const Recipe &recipe, DiscWriter &disc)
{
	if (recipe.sources.empty())
		return recipe.make(disc);
	Fingerprint inputs;
	for (const char *source : UNDER_ALL)
		inputs.AddFiles(disc.GetSource(source));
	for (const char *source : recipe.sources)
		inputs.AddFiles(disc.GetSource(source));
	disc.CachedFiles(recipe.name, inputs, [&] { recipe.make(disc); });
}

// The new disc takes the place of what is there: only of an old one, or somebody's files would be lost.
std::filesystem::path ChooseFolder(const char *argument)
{
	std::filesystem::path folder = std::filesystem::absolute(argument).lexically_normal();
	if (!folder.has_filename())
		folder = folder.parent_path(); // "disc/" is "disc"
	std::error_code error;
	const bool isFree = !std::filesystem::exists(folder) || std::filesystem::is_empty(folder, error);
	if (!isFree && !std::filesystem::exists(folder / "data1.bin"))
		GiveUp(folder, "holds something else than a disc");
	return folder;
}

// The engine writes to the save folder only, so the disc grows as the home in a save folder of its own.
std::filesystem::path OpenWorkshop(const std::filesystem::path &workshop)
{
	std::error_code error;
	std::filesystem::remove_all(workshop, error);
	setenv("HALVECS_SAVE", workshop.c_str(), 1);
	if (const std::string problem = NANDInit(); !problem.empty())
		GiveUp(workshop, problem.c_str());
	if (NANDIsForgetful())
		GiveUp(workshop, "the disc cannot be written there");
	return workshop.string() + NANDGetHomeDir();
}
} // namespace

int main(int count, char **arguments)
{
	if (count != 3)
	{
		std::fprintf(stderr, "Usage: makedisc <project> <disc>\n");
		return 1;
	}
	const std::filesystem::path finished = ChooseFolder(arguments[2]);
	const std::filesystem::path workshop = finished.string() + ".new";
	const char *sharedCache = std::getenv("HALVECS_MAKER_CACHE");
	DiscWriter disc(arguments[1], OpenWorkshop(workshop), sharedCache ? sharedCache : finished.string() + ".cache");
	std::error_code error;
	std::filesystem::copy(disc.GetSource("disc/assets"), disc.GetFolder(), std::filesystem::copy_options::recursive,
	                      error);
	if (error)
		GiveUp(arguments[1], error.message().c_str());

	for (const Recipe &recipe : RECIPES)
		Make(recipe, disc);

	std::filesystem::remove_all(finished, error);
	std::filesystem::rename(disc.GetFolder(), finished, error);
	if (error)
		GiveUp(finished, error.message().c_str());
	std::filesystem::remove_all(workshop, error);
	return 0;
}
