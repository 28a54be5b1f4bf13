/*
 * Exercises the asset manager, from the libraries that it searches to the assets that it lends
 * out. The helpers build libraries as a binary file or as objects. A test puts files, a script or
 * a library file on a temporary disc, then makes a manager and asks it by kind and name. That
 * order counts, since the manager is not told of later changes. GetAsset goes through the global
 * gAssetManager, so it needs a living manager.
 */
#include "engine/files/KRAssetManager.h"

#include "engine/files/KRBDI.h"
#include "engine/files/KRCustomResource.h"
#include "engine/files/KRResourceFile.h"
#include "engine/files/KRTypedIO.h"
#include "engine/files/KRURLIndex.h"
#include "engine/foundation/KRString.h"
#include "tests/Damage.h"
#include "tests/TestFolders.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <random>

namespace
{
// The bytes that an asset has now, without keeping it.
std::string GetAsset(const char *kind, const char *name)
{
	uint32_t size = 0;
	const void *asset = gAssetManager->AcquireAsset(kind, name, &size);
	const std::string bytes(static_cast<const char *>(asset), size);
	gAssetManager->ReleaseAsset(asset);
	return bytes;
}

// A library with an element of every type; the bytes of the range are "range".
std::string WriteLibrary(TestFolders &folders)
{
	folders.PutOnDisc("blocks.bin", "...range");
	KRURL range("inside");
	range.type = KRFILE_RANGE;
	// Skips the three dots: bytes 3 to 7 of blocks.bin are "range". The element does not name that
	// file; the head of the library file does.
	range.offset = 3;
	range.size = 5;
	const KRURL memory("memory", "memory's own", 12, nullptr);
	KRURLIndex library("data");
	for (const char *path : {"txt/", "more/"})
	{
		KRURLVolume *volume = new KRURLVolume("txt", path);
		volume->AddStreamElement("txt/start.txt", true);
		volume->AddStreamElement(path, true);
		library.AddVolume(volume);
		// The library has its own reference by now, so the maker gives up the first one.
		volume->Release();
	}
	library.GetVolumes()[1]->AddURL(&memory);
	library.GetVolumes()[1]->AddURL(&range);
	library.ProvideVolume("bin", "")->AddStreamElement("blocks.bin", true); // in the disc's root

	const KRURL locator("library.bin");
	KRResourceFile file(&locator, "wb");
	// The head goes first: type and name of the file that holds the ranges, then the number of
	// libraries in four bytes. The libraries follow it.
	const KRFileType type = KRFILE_RANGE;
	const uint32_t count = 1;
	WriteKRFileType(&file, &type);
	EXPECT_TRUE(WriteKRString(&file, "blocks.bin"));
	WriteUInt32(&file, &count);
	EXPECT_TRUE(library.Write(&file));
	EXPECT_TRUE(file.Close());
	return folders.ReadSaved("data/library.bin");
}

KRURLIndex *MakeLibrary(const char *name, const char *path, std::initializer_list<const char *> files)
{
	KRURLIndex *library = new KRURLIndex(name);
	KRURLVolume *volume = new KRURLVolume("txt", path);
	for (const char *file : files)
		volume->AddStreamElement(file, true);
	library->AddVolume(volume);
	volume->Release();
	return library;
}
} // namespace

TEST(KRAssetManager, ReadsBackWhatALibraryHolds)
{
	TestFolders folders;
	const std::string bytes = WriteLibrary(folders);
	folders.PutOnDisc("data1.bin", bytes);
	folders.PutOnDisc("txt/start.txt", "first volume");
	folders.PutOnDisc("more/start.txt", "second volume");
	KRAssetManager assets("AssetManager", "libs.txt");
	EXPECT_EQ(GetAsset("txt", "start"), "first volume");
	EXPECT_EQ(GetAsset("TXT", "Memory"), "memory's own");
	EXPECT_EQ(GetAsset("txt", "inside"), "range");
	EXPECT_EQ(GetAsset("bin", "blocks"), "...range");
	EXPECT_EQ(assets.AcquireAsset("txt", "missing"), nullptr);

	KRStringList names;
	EXPECT_TRUE(assets.ListAssets("txt", &names));
	EXPECT_TRUE(names.Exists("start", false));
}

TEST(KRAssetManager, TakesAllLibrariesOfAFileOrNone)
{
	TestFolders folders;
	std::string bytes = WriteLibrary(folders);
	// The number of libraries stands right behind the 10 letters of the first "blocks.bin", the
	// one in the head. Raising it to 2 and adding a second copy of the library, taken from behind
	// the four bytes of the number, gives a proper file of two.
	const size_t count = bytes.find("blocks.bin") + 10;
	ASSERT_EQ(bytes[count], 1);
	bytes[count] = 2;
	const std::string library = bytes.substr(count + 4);
	// With its last byte missing, the second library cannot be read, and then the first must not
	// be used either, though it is whole.
	for (const size_t missing : {0, 1})
	{
		folders.PutOnDisc("data1.bin", bytes + library.substr(0, library.size() - missing));
		KRAssetManager assets("AssetManager", "libs.txt");
		EXPECT_EQ(assets.AssetExists("txt", "start"), missing == 0);
	}
}

TEST(KRAssetManager, SurvivesDamagedLibraries)
{
	TestFolders folders;
	ExpectSurvivesDamage(WriteLibrary(folders),
	                     [](const std::string &bytes)
	                     {
		                     KRAssetManager assets("AssetManager", "libs.txt");
		                     const KRURL locator("library", bytes.data(), static_cast<uint32_t>(bytes.size()), nullptr);
		                     KRResourceFile file(&locator, "rb");
		                     if (file.IsValid())
			                     assets.ReadBinaryAssetLibrary(&file, 0, nullptr);
		                     // Uses what was read, if anything. A name that is not found gives
		                     // null, which goes to ReleaseAsset just the same.
		                     for (const char *name : {"start", "memory", "inside"})
			                     assets.ReleaseAsset(assets.AcquireAsset("txt", name));
	                     });
}

TEST(KRAssetManager, SearchesByPriorityAndThenInTheOrderOfAdding)
{
	TestFolders folders;
	KRAssetManager assets("AssetManager", "libs.txt");
	KRURLIndex *first = MakeLibrary("first", "1/", {"rock"});
	KRURLIndex *second = MakeLibrary("second", "2/", {"rock", "tree"});
	KRURLIndex *level = MakeLibrary("level", "3/", {"Rock"});
	const auto find = [&assets](const char *name)
	{
		std::string path;
		assets.ResolveExternalAbsolutePath("txt", name, &path, true);
		return path;
	};
	assets.AddInputLibrary(first, 0);
	assets.AddInputLibrary(second, 0);
	EXPECT_EQ(find("rock"), "1/rock.txt");
	// A lower number is searched earlier, so -2 goes before the two libraries at 0, although it
	// was added last.
	assets.AddInputLibrary(level, -2);
	EXPECT_EQ(find("rock"), "3/Rock.txt");
	EXPECT_EQ(find("TREE"), "2/tree.txt");
	EXPECT_TRUE(assets.RemoveInputLibrary(level));
	EXPECT_FALSE(assets.RemoveInputLibrary(level));
	EXPECT_EQ(find("rock"), "1/rock.txt");
	first->GetVolumes()[0]->AddStreamElement("flower.txt", true); // libraries may grow at any time
	EXPECT_EQ(find("flower"), "1/flower.txt");
	for (KRURLIndex *library : {first, second, level})
		library->Release();
}

// The table against the plain walk through libraries and volumes, with names that meet again and again.
TEST(KRAssetManager, FindsWhatAPlainSearchFinds)
{
	TestFolders folders;
	KRAssetManager assets("AssetManager", "libs.txt");
	std::mt19937 random(1);
	const char *const kinds[] = {"wtx", "WTX", "msb"};
	const char *const names[] = {"a", "A", "b", "rock", "Rock", "rocks"};
	const char *const paths[] = {nullptr, "x/", "y/"};
	std::vector<KRURLIndex *> libraries;
	// 12 libraries of 4 volumes with 3 elements each make 144 elements for 3 kinds and 6 names, so
	// the same pair turns up again and again and the order of search decides.
	for (int i = 0; i < 12; ++i)
	{
		libraries.push_back(new KRURLIndex("library"));
		for (int j = 0; j < 4; ++j)
		{
			KRURLVolume *volume = new KRURLVolume(kinds[random() % 3], paths[random() % 3]);
			for (int k = 0; k < 3; ++k)
			{
				// The random size serves as a mark: it helps to tell which of several elements
				// with the same name was found.
				KRURL url(names[random() % 6], "", 1 + random() % 1000, nullptr);
				url.type = KRFileType(1 + random() % 3);
				volume->m_Elements.Append(url);
			}
			libraries.back()->AddVolume(volume);
			volume->Release();
		}
		assets.AddInputLibrary(libraries.back(), 0);
	}
	int found = 0;
	for (const char *kind : kinds)
		for (const char *name : names)
			for (const uint32_t type : {0, 1, 2, 3})
				for (const bool ignoreCase : {false, true})
				{
					KRURL plain, quick;
					// any_of stops at the first library that has the element. Since the libraries
					// were added in this order with equal priority, plain then holds what the
					// manager has to find.
					const bool exists = std::any_of(
					    libraries.begin(), libraries.end(),
					    [&](KRURLIndex *library)
					    { return library->ResolveElement(kind, name, &plain, KRFileType(type), ignoreCase); });
					EXPECT_EQ(assets.ResolveAsset(kind, name, &quick, KRFileType(type), ignoreCase), exists);
					EXPECT_EQ(quick.name, plain.name);
					EXPECT_EQ(quick.size, plain.size);
					found += exists;
				}
	// Guards against a run in which the two searches agree because they find next to nothing.
	EXPECT_GT(found, 50);
	for (KRURLIndex *library : libraries)
		library->Release();
}

TEST(KRAssetManager, LoadsAnAssetOnceForAllItsUsers)
{
	TestFolders folders;
	folders.PutOnDisc("libs.txt", "texts");
	folders.PutOnDisc("texts/txt/start.txt", "hello");
	folders.PutOnDisc("texts/txt/empty.txt", "");
	KRAssetManager assets("AssetManager", "libs.txt");
	uint32_t size = 0;
	const void *first = assets.AcquireAsset("txt", "start", &size);
	ASSERT_TRUE(first);
	EXPECT_EQ(size, 5u);
	EXPECT_STREQ(static_cast<const char *>(first), "hello"); // a zero byte follows
	EXPECT_EQ(assets.AcquireAsset("txt", "START"), first);
	// Two acquisitions need two releases: the first leaves a user and gives false, the second is
	// the last and gives true, and the third finds nothing to release.
	EXPECT_FALSE(assets.ReleaseAsset(first));
	EXPECT_TRUE(assets.ReleaseAsset(first));
	EXPECT_FALSE(assets.ReleaseAsset(first));

	EXPECT_EQ(assets.AcquireAsset("txt", "empty"), nullptr);
	EXPECT_EQ(KRResource::FindNext(nullptr, KRRESOURCE_CUSTOM, nullptr, false), nullptr);
}

TEST(KRAssetManager, RunsTheLibraryScript)
{
	TestFolders folders;
	// Each file holds its own path, so the text that is found tells which folder won.
	for (const char *file : {"zero/txt/a.txt", "low/txt/a.txt", "five/txt/a.txt", "root/a.txt", "a.txt"})
		folders.PutOnDisc(file, file);
	const struct
	{
		// A priority counts for the folders named after it; those before it have 0. In the second
		// case zero has 0, low -2 and five -5, so five is searched first although it is named
		// last. Key words may be in capitals. A rootlib folder has its files directly inside,
		// without a folder for the kind.
		const char *script;
		const char *found;
	} cases[] = {
	    {"zero low", "zero/txt/a.txt"},
	    {"zero priority -2 low\r\npriority\t-5 five", "five/txt/a.txt"},
	    {"zero priority -1.7 low", "low/txt/a.txt"},
	    {"zero priority 3 low", "zero/txt/a.txt"},    // no such priority
	    {"zero priority low five", "zero/txt/a.txt"}, // no number
	    {"zero PRIORITY -1 outlib low", "low/txt/a.txt"},
	    {"rootlib root zero", "root/a.txt"},
	    {"rootlib root/ zero", "root/a.txt"},
	    {"rootlib / zero", "a.txt"},
	    {"ROOTLIB low", "low/txt/a.txt"}, // a folder that is not there
	};
	for (const auto &test : cases)
	{
		folders.PutOnDisc("libs.txt", test.script);
		KRAssetManager assets("AssetManager", "libs.txt");
		EXPECT_EQ(GetAsset("txt", "a"), test.found) << test.script;
	}
}

TEST(KRAssetManager, WritesNewAssetsIntoTheOutputLibrary)
{
	TestFolders folders;
	folders.PutOnDisc("libs.txt", "outlib /");
	// Gives the library its scn kind; without such a file the new one would be refused, as wtx is
	// below.
	folders.PutOnDisc("scn/old.scn", "old");
	KRAssetManager assets("AssetManager", "libs.txt");
	KRResourceFile *file = assets.OpenOutputFile("scn", "new", nullptr, true);
	ASSERT_TRUE(file);
	file->WriteString("new");
	EXPECT_TRUE(assets.CloseOutputFile(file));
	EXPECT_EQ(GetAsset("scn", "new"), "new");
	EXPECT_EQ(assets.OpenOutputFile("wtx", "new", nullptr, true), nullptr); // the library has no such kind
}

TEST(SampleDisc, HoldsWhatItsLibrarySays)
{
	KRAssetManager assets("AssetManager", "libs.txt");
	EXPECT_EQ(GetAsset("txt", "english"), ReadWholeFile(GetBuildFolder() / "disc/txt/english.txt"));
	const std::unique_ptr<KRResourceFile> file(assets.OpenFile("bdi", "yard", "rb"));
	ASSERT_TRUE(file);
	KRBDI index(file.get());
	EXPECT_FALSE(file->WasCut());
	// The index has to use up the file exactly: no read fell short, and no byte is left over.
	EXPECT_EQ(file->RemainingSize(), 0u);
}
