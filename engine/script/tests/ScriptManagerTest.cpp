#include "engine/script/ScriptManager.h"

#include "engine/files/KRAssetManager.h"
#include "tests/TestFolders.h"

#include <gtest/gtest.h>

TEST(ScriptManager, HoldsWhatItsListsName)
{
	TestFolders folders;
	folders.PutOnDisc("libs.txt", "scripts");
	folders.PutOnDisc("scripts/spt/intro.spt", "door.open()");
	folders.PutOnDisc("scripts/txt/last_one.txt", "door.close()");
	folders.PutOnDisc("scripts/txt/scripts.txt", "intro.spt\r\n"
	                                             "intro.sp\n"
	                                             "nobody.spt\n" +
	                                                 std::string(128, 'a') + ".spt\n" + " last_one .txt and more");
	KRAssetManager assets("AssetManager", "libs.txt");
	const void *intro = assets.AcquireAsset("spt", "intro");

	ScriptManager manager;
	EXPECT_EQ(manager.PreloadScripts("nobody"), 0);
	EXPECT_EQ(manager.PreloadScripts("scripts"), 2);
	EXPECT_EQ(manager.PreloadScripts("scripts"), 2);
	manager.Cleanup();
	EXPECT_TRUE(assets.ReleaseAsset(intro)); // nobody else holds it any more
}
