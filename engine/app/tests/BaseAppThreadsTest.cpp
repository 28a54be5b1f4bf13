/*
 * Checks that posted libraries stay out of sight until ProcessNotifications, and then arrive in
 * the order of posting.
 */
#include "engine/app/BaseAppThreads.h"

#include "engine/files/KRAssetManager.h"
#include "engine/files/KRURLIndex.h"
#include "tests/TestFolders.h"

#include <gtest/gtest.h>

TEST(BaseAppThreads, LibrariesArriveInTheirOrderWithTheNextFrame)
{
	TestFolders folders;
	KRAssetManager assets("AssetManager", "libs.txt");
	BaseAppThreads queue;
	const auto post = [&queue](const char *name)
	{
		KRURLIndex *library = new KRURLIndex(name);
		library->ProvideVolume("txt", name)->AddStreamElement("hint.txt", true);
		queue.PostLibrary(library);
	};
	post("first/");
	post("second/");
	EXPECT_FALSE(assets.AssetExists("txt", "hint"));
	queue.ProcessNotifications();
	KRURL place;
	EXPECT_TRUE(assets.AssetExists("txt", "hint", &place));
	// Both libraries hold "hint.txt", so the answer shows which one came first.
	EXPECT_EQ(place.name, "first/hint.txt");
	// The queue ends with this library still in it.
	post("never fetched/"); // and not lost either
}
