/*
 * Runs text files through the game's own readers and compares what these print to stderr. Load
 * picks the reader by kind and keeps nothing of what was read, for only the complaints count. One
 * test feeds it faulty texts from memory and expects one exact line for each; the other walks the
 * disc and expects silence.
 */
#include "engine/files/Asset.h"
#include "engine/files/TextReader.h"
#include "engine/foundation/Complaint.h"
#include "engine/render/materials/MaterialManager.h"
#include "engine/settings/KRConstants.h"
#include "engine/settings/KRLanguageStrings.h"
#include "game/ai/squads/Loadout.h"
#include "game/characters/CharacterProfile.h"
#include "game/screens/LoadingScreen.h"
#include "game/vehicles/VehicleFile.h"
#include "game/weapons/WeaponFile.h"
#include "tests/TestScene.h"

#include <algorithm>
#include <cstring>
#include <filesystem>

namespace
{
constexpr std::string_view KINDS[] = {"wpn", "gnd", "prf", "lod", "mtl", "hnt"};

// The File is a temporary, gone when the call ends. Further arguments go on to its Read, such as
// the 0.0f for ProfileData.
template <class File, class... More>
void ReadText(const char *kind, const char *name, More... more)
{
	TextReader text(Asset(kind, name));
	File().Read(text, more...);
}

void Load(const std::string &kind, const char *name)
{
	// Some readers complete the file name themselves, so the name is cut first: "loadout_test"
	// goes to Loadout::Read as "test", and "test_hints" to LoadingScreen as "test". A kind that
	// matches no branch is taken for a table of keys, where the name "constants" decides between
	// the two readers.
	if (kind == "wpn")
		ReadText<WeaponFile>("wpn", name);
	else if (kind == "gnd")
		ReadText<VehicleFile>("gnd", name);
	else if (kind == "prf")
		ReadText<ProfileData>("prf", name, 0.0f);
	else if (kind == "lod")
		Loadout::Read(std::string(name).substr(std::strlen("loadout_")));
	else if (kind == "mtl")
		gMaterialManager->ReleaseMaterial(gMaterialManager->LoadMaterial(name));
	else if (kind == "hnt")
		LoadingScreen(nullptr).Init(std::string(name, std::strcspn(name, "_")));
	else if (std::string_view(name) == "constants")
		KRConstants().LoadRSRCFile(name, "txt");
	else
		KRLanguageStrings().LoadRSRCFile(name, "txt");
}
} // namespace

// Whoever writes one sees at once what the game would have skipped or taken for 0.
TEST(TextFiles, TellTheirMistakesWithFileAndLine)
{
	const struct
	{
		const char *kind, *name, *text, *mistake;
	} cases[] = {
	    {"wpn", "test", "[mode]\n\nrateoffire fast\n", "test.wpn: line 3: \"fast\" is not a number"},
	    {"wpn", "kicks", "[mode]\nrecoil 0.2 # up\n", "kicks.wpn: line 2: a number is missing"},
	    {"wpn", "bursts", "[mode]\nrofautomatic\n", "bursts.wpn: line 2: \"rofautomatic\" is read as \"rofauto\""},
	    {"wpn", "sees", "[sights]\n", "sees.wpn: line 1: \"[sights]\" is not known here"},
	    {"gnd", "test", "[specs]\nradius fifth_wheel 20\n", "test.gnd: line 2: \"fifth_wheel\" is not known here"},
	    {"lod", "loadout_test", "[weapons]\nriffle rifle_ak74\n",
	     "loadout_test.lod: line 2: \"riffle\" is not known here"},
	    {"lod", "loadout_other", "[weapons]\nrifle rifle_ossel\n",
	     "loadout_other.lod: line 2: there is no weapon \"rifle_ossel\""},
	    {"prf", "test", "[charinfo]\nchartype pirate\n", "test.prf: line 2: \"pirate\" is not known here"},
	    {"prf", "aims", "[accmods]\nak47 0.5\n", "aims.prf: line 2: \"ak47\" is not known here"},
	    {"mtl", "test", "Material 1\nOneTex\ndiffusmap 0 white\n", "test.mtl: line 3: \"diffusmap\" is not known here"},
	    {"mtl", "dull", "Material 1\nOneText\ndiffusemap 0 white\n", "dull.mtl: line 2: \"OneText\" is not known here"},
	    {"hnt", "test_hints", "hint hint_cover\n", "test_hints.hnt: line 1: a hint is the key of a text and a picture"},
	    {"txt", "german", "Key\tText\nmenu_back Zurück\n",
	     "german.txt: line 2: no TAB stands behind \"menu_back Zurück\""},
	    {"txt", "french", "Key\tText\nmenu_bakc\tRetour\n",
	     "french.txt: line 2: there is no English text \"menu_bakc\""},
	    {"txt", "constants", "Name\tValue\nacclook\thigh\n", "constants.txt: line 2: \"high\" is not a number"},
	};
	TestScene scene;
	for (const auto &[kind, name, text, mistake] : cases)
	{
		scene.PutAsset(kind, name, text);
		// What the start of the scene or an earlier case complained about must not affect this
		// case.
		ForgetComplaints();
		testing::internal::CaptureStderr();
		Load(kind, name);
		// The whole output is compared, so a second complaint fails the case as well as a missing
		// one.
		EXPECT_EQ(testing::internal::GetCapturedStderr(), std::string(mistake) + "\n");
	}
}

TEST(TextFiles, OfTheDiscHaveNoMistake)
{
	const TestScene scene;
	int count = 0;
	ForgetComplaints();
	testing::internal::CaptureStderr();
	for (const auto &entry : std::filesystem::recursive_directory_iterator(scene.m_sDisc))
	{
		// The kind is the name of the folder, not the extension: "wpn/test.wpn" gives the name
		// "test" and the kind "wpn".
		const std::string name = entry.path().stem(), kind = entry.path().parent_path().filename();
		const bool isKeyed = name == "constants" || name == "german" || name == "french" || name == "spanish";
		if (name == "platoon" || !(isKeyed || std::ranges::count(KINDS, kind)))
			continue;
		Load(kind, name.c_str());
		++count;
	}
	EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
	// A folder with none of these files would print nothing either, and would pass without this
	// count.
	EXPECT_GT(count, 100);
}
