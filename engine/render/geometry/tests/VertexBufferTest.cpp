/*
 * Checks that a vertex buffer comes back from stored bytes with the right streams, first with the
 * streams held in its own file and then with a stream shared through a package. Each test builds
 * its bytes, loads them, looks at the streams, and hands the same bytes to ExpectSurvivesDamage
 * with TryLoad as the loader.
 */
#include "engine/render/geometry/VertexBuffer.h"

#include "engine/files/KRTypedIO.h"
#include "engine/files/tests/ResourceBytes.h"
#include "tests/Damage.h"

#include <cstring>
#include <gtest/gtest.h>

namespace
{

void TryLoad(const std::string &bytes, KRResource::Type type)
{
	// A refused load is no failure here. What does load has to be released, or every round would
	// leave a resource behind.
	if (KRResource *resource = LoadResource<KRResource>(bytes, type))
		resource->Release();
}

// A buffer that names its streams' places in the package in place of holding them.
struct SharingBuffer : KRResource
{
	SharingBuffer() : KRResource(KRRESOURCE_VERTEXBUFFER, nullptr) {}
	bool Write(KRResourceFile *file) override
	{
		const float version = 2;
		uint32_t rows[15][3] = {};
		// The third number of a row is the size of one element. Two rows have one, so two places
		// follow the table.
		rows[KRSTREAM_POSITION][2] = rows[KRSTREAM_NORMAL][2] = sizeof(KRVECTOR3);
		const uint32_t places[] = {0, 1}; // a stream, and what is none
		return WriteFloat(file, &version) && WriteUInt32(file, rows[0], 45) && WriteUInt32(file, places, 2);
	}
};

} // namespace

TEST(VertexBuffer, ReadsWhatFilesHold)
{
	const uint32_t floatOne = 0x3F800000, floatTwo = 0x40000000;
	std::vector<uint32_t> words(1 + 15 * 3); // version, and a row for each type of stream
	words[0] = floatOne;
	words[1 + KRSTREAM_POSITION * 3 + 2] = 12;
	words[1 + KRSTREAM_COLOR * 3 + 2] = 4;
	words[1 + KRSTREAM_NORMAL * 3 + 2] = 4;
	// Version 1, two elements, 12 bytes each; the positions {1, 2, 0} and {0, 0, 2} begin after
	// six words.
	words.insert(words.end(), {floatOne, 2, 0, 12, 0, 0, floatOne, floatTwo, 0, 0, 0, floatTwo});
	words.insert(words.end(), {floatOne, 2, 0, 4, 0, 0, 0xFF8000FF, 0x11223344});
	words.insert(words.end(), {floatOne, 2, 0, 4, 0, 0, 0x40C00100, 0x00004000}); // x in the highest byte
	const std::string stored(reinterpret_cast<const char *>(words.data()), words.size() * 4);

	TestFolders folders;
	KRVertexBuffer *buffer = LoadResource<KRVertexBuffer>(stored, KRRESOURCE_VERTEXBUFFER);
	ASSERT_EQ(buffer->GetNumElements(), 2u);
	const auto *positions = static_cast<const KRVECTOR3 *>(buffer->GetStream(KRSTREAM_POSITION)->GetElements());
	EXPECT_EQ(positions[0], (KRVECTOR3{1, 2, 0}));
	EXPECT_EQ(positions[1], (KRVECTOR3{0, 0, 2}));
	EXPECT_EQ(static_cast<const uint32_t *>(buffer->GetStream(KRSTREAM_COLOR)->GetElements())[0], 0xFF8000FF);
	// Compared byte by byte: 0x40C00100 has to lie in memory as 40 C0 01 00, x first, while the
	// colour above is compared as a whole word.
	EXPECT_EQ(std::memcmp(buffer->GetStream(KRSTREAM_NORMAL)->GetElements(), "\x40\xC0\x01\0\0\0\x40\0", 8), 0);
	EXPECT_TRUE(SaveResource(folders, *buffer) == stored);
	buffer->Release();

	ExpectSurvivesDamage(stored, [](const std::string &bytes) { TryLoad(bytes, KRRESOURCE_VERTEXBUFFER); });
}

TEST(VertexBuffer, SharesStreamsOfItsPackage)
{
	TestFolders folders;
	KRResourcePackage written("geometry");
	// The order counts: SharingBuffer names place 0, this stream, and place 1, which is the buffer
	// itself and so no stream.
	written.Add(new KRVertexStream(3, sizeof(KRVECTOR3)));
	written.Add(new SharingBuffer);
	const std::string stored = SaveResource(folders, written);

	KRResourcePackage *package = LoadResource<KRResourcePackage>(stored, KRRESOURCE_PACKAGE);
	const KRVertexBuffer *buffer = static_cast<KRVertexBuffer *>(package->GetElement(1));
	EXPECT_EQ(buffer->GetStream(KRSTREAM_POSITION), package->GetElement(0));
	EXPECT_EQ(buffer->GetStream(KRSTREAM_NORMAL), nullptr);
	package->Release();

	ExpectSurvivesDamage(stored, [](const std::string &bytes) { TryLoad(bytes, KRRESOURCE_PACKAGE); });
}
