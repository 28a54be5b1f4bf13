/*
 * Checks an index file, which is a name and a table of contents with the data behind them, plain
 * or packed. WriteIndex builds the bytes and ReadIndex makes an index of them, which then
 * registers its assets with the asset manager or shares its meshes with the mesh manager. The
 * tests make that manager before they use the index.
 */
#include "engine/files/KRBDI.h"

#include "engine/files/KRAssetManager.h"
#include "engine/files/KRFile.h"
#include "engine/files/KRTypedIO.h"
#include "engine/mesh/MeshManager.h"
#include "tests/Damage.h"
#include "tests/TestFolders.h"

#include <gtest/gtest.h>
#include <memory>

namespace
{
std::string WriteIndex(const TestFolders &folders, bool packed, uint32_t stretch = 0)
{
	const std::string data = "a texta mesh", stored = packed ? Pack(data) : data;
	KRTOC contents;
	// The data is two parts of 6 bytes, "a text" at 0 and "a mesh" at 6, and both quads point at
	// the second. A stretch of 1 makes the first quad end at 13, past the 12 bytes there are.
	contents.m_Records = {{"txt/hint.txt", 0, 6, 0}, {"quad.msb", 6, 6 + stretch, 0}, {"quad_FF.msb", 6, 6, 0}};
	const uint32_t storedSize = static_cast<uint32_t>(stored.size());
	const uint32_t sizes[] = {static_cast<uint32_t>(data.size()), packed ? storedSize : 0};

	KRFile file("level.bdi", "wb");
	EXPECT_TRUE(WriteKRString(&file, "level") && contents.Write(&file));
	WriteUInt32(&file, sizes, 2);
	WriteBuffer(&file, stored.data(), storedSize);
	EXPECT_TRUE(file.Close());
	return folders.ReadSaved("data/level.bdi");
}

std::unique_ptr<KRBDI> ReadIndex(const std::string &bytes)
{
	KRFile file;
	file.Open(bytes.data(), static_cast<uint32_t>(bytes.size()), "rb", "level.bdi");
	// The file is gone once this returns, so the index has to have read what it needs.
	return std::make_unique<KRBDI>(&file);
}
} // namespace

TEST(KRBDI, ItsAssetsAreFoundWhileItLives)
{
	TestFolders folders;
	KRAssetManager assets("AssetManager", "libs.txt");
	for (const bool packed : {false, true})
	{
		auto index = ReadIndex(WriteIndex(folders, packed));
		ASSERT_TRUE(index->Register(-2));
		const void *text = assets.AcquireAsset("txt", "hint");
		const void *mesh = assets.AcquireAsset("msb", "Quad");
		// Drops the index while two of its assets are in use. New searches fail from here on, but
		// the blocks already lent out stay until they are released.
		index.reset();
		EXPECT_FALSE(assets.AssetExists("msb", "quad"));
		// In the data "a mesh" follows the text at once, so the zero byte found here shows that
		// the asset has a block of its own.
		EXPECT_STREQ(static_cast<const char *>(text), "a text");
		EXPECT_STREQ(static_cast<const char *>(mesh), "a mesh");
		EXPECT_TRUE(assets.ReleaseAsset(text));
		EXPECT_TRUE(assets.ReleaseAsset(mesh));
	}
	EXPECT_FALSE(ReadIndex(WriteIndex(folders, false, 1))->Register(-2)); // a record that reaches past the data
}

TEST(KRBDI, KeepsMeshesUntilAllAreReleased)
{
	TestFolders folders;
	MeshManager meshes(500); // it needs no file for this one
	const auto index = ReadIndex(WriteIndex(folders, true));
	uint32_t record = 0;
	while (index->BinaryDataShareRecord(record))
		++record;
	EXPECT_EQ(record, 3u);
	EXPECT_EQ(meshes.CountMeshes(), 1u); // nor was there an attempt at the "_FF" variant, without an asset manager
	KRBDI::BinaryDataReleaseAllShares();
	KRBDI::BinaryDataReleaseAllShares();
	EXPECT_EQ(meshes.CountMeshes(), 0u);
}

TEST(KRBDI, SurvivesDamage)
{
	TestFolders folders;
	KRAssetManager assets("AssetManager", "libs.txt");
	for (const bool packed : {false, true})
	{
		ExpectSurvivesDamage(WriteIndex(folders, packed),
		                     [&assets](const std::string &bytes)
		                     {
			                     const auto index = ReadIndex(bytes);
			                     index->Register(-2);
			                     assets.ReleaseAsset(assets.AcquireAsset("msb", "quad"));
		                     });
	}
}
