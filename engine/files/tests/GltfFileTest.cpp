/*
 * Checks that binary glTF files are written, read and refused as they should be. MakeArm builds a
 * small skinned and animated figure, which is written and read back. MakeFile puts together raw
 * bytes with text parts that a test can replace, so that a case differs from a good file in one
 * point. These show how axes and units are converted, and fill a table of broken files that must
 * each be refused with one line.
 */
#include "engine/files/GltfFile.h"

#include "engine/foundation/KRMath.h"
#include "tests/Damage.h"
#include "tests/TestFolders.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace
{

// Sine and cosine of 45 degrees, so the quaternion {0, 0, HALF, HALF} turns by 90 degrees about z.
constexpr float HALF = 0.70710678f;

// Two roots, as a figure with its ground bone has.
GltfFile MakeArm()
{
	GltfFile file;
	// The shoulder's quarter turn about z carries the elbow's offset {10, 0, 0} over to y, which
	// puts the elbow at {0, 10, 40}.
	file.joints = {
	    {"shoulder", -1, {0, 0, 40}, {0, 0, HALF, HALF}}, {"elbow", 0, {10, 0, 0}, {}}, {"float", -1, {}, {}}};
	file.primitives = {{"sleeve",
	                    {{0, 0, 40}, {0, 10, 40}, {0, 20, 50}},
	                    {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
	                    {{0, 0}, {0.5f, 0}, {0.25f, 1}},
	                    {0xFF000080, 0x00FF00FF, 0x102030FF},
	                    {{}, {{0, 1}, {0.25f, 0.75f}}, {{2}, {1}}},
	                    {0, 1, 2}}};
	file.clips = {{"wave", {{1, {{0, 1}, {{10, 0, 0}, {10, 5, 0}}}, {{0.5f}, {{0, HALF, 0, HALF}}}}}}};
	return file;
}

// A file as another program might write it. Accessor 0 is a triangle with a corner on each axis, a metre out.
std::string MakeFile(const std::string &members, const std::string &buffer = R"({"byteLength":36})",
                     const std::string &accessor = R"("count":3)", const std::string &primitive = "")
{
	std::string json = R"({"asset":{"version":"2.0"},"buffers":[)" + buffer +
	                   R"(],"bufferViews":[{"buffer":0,"byteLength":36}],)"
	                   R"("accessors":[{"bufferView":0,"componentType":5126,"type":"VEC3",)" +
	                   accessor + R"(}],"meshes":[{"primitives":[{"attributes":{"POSITION":0})" + primitive + "}]}]," +
	                   members + "}";
	// A chunk of a binary glTF file has to end on a multiple of four bytes, and JSON is filled up
	// with blanks: 201 bytes become 204.
	json.resize((json.size() + 3) / 4 * 4, ' ');
	const float corners[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
	const auto word = [](size_t n) { return std::string{char(n), char(n >> 8), char(n >> 16), char(n >> 24)}; };
	// 28 is the file's head of 12 bytes and two chunk heads of 8; 36 is nine floats. The length
	// given with "BIN\0" keeps the zero, which would be lost without it.
	return "glTF" + word(2) + word(28 + json.size() + 36) + word(json.size()) + "JSON" + json + word(36) +
	       std::string("BIN\0", 4) + std::string(reinterpret_cast<const char *>(corners), 36);
}

const std::string ONE_NODE = R"("nodes":[{"mesh":0}])";

std::string Repeat(const std::string &item, int times)
{
	// The item stands here once already, so times has to be at least 1; with 3, two more follow
	// behind commas.
	std::string list = item;
	while (--times)
		list += "," + item;
	return list;
}

void ExpectPlace(KRVECTOR3 a, KRVECTOR3 b)
{
	EXPECT_LT(Vec3Distance(a, b), 1e-4f) << a.x << " " << a.y << " " << a.z;
}

TEST(GltfFile, ReadsWhatItWrote)
{
	const GltfFile written = MakeArm();
	const auto read = GltfFile::Read("arm", written.Write());
	ASSERT_TRUE(read);

	ASSERT_EQ(read->primitives.size(), 1u);
	const GltfPrimitive &primitive = read->primitives[0], &original = written.primitives[0];
	EXPECT_EQ(primitive.material, "sleeve");
	EXPECT_EQ(primitive.positions, original.positions);
	EXPECT_EQ(primitive.normals, original.normals);
	EXPECT_EQ(primitive.uvs[2].x, 0.25f);
	EXPECT_EQ(primitive.colors, original.colors);
	EXPECT_EQ(primitive.indices, original.indices);
	EXPECT_EQ(primitive.influences[1].joints, original.influences[1].joints);
	EXPECT_EQ(primitive.influences[1].weights, original.influences[1].weights);

	ASSERT_EQ(read->joints.size(), 3u);
	EXPECT_EQ(read->joints[1].parent, 0);
	EXPECT_EQ(read->joints[2].parent, -1);
	EXPECT_NEAR(read->joints[0].rotation.z, HALF, 1e-6f);
	KRVECTOR3 beyondElbow{0, 12, 40};
	// The point lies 2 beyond the elbow, which is at {0, 10, 40}, along y. The inverse bind matrix
	// takes away the elbow's place and its quarter turn, which leaves 2 along the elbow's own x.
	Vec3Transform(&beyondElbow, &read->joints[1].inverseBind);
	ExpectPlace(beyondElbow, {2, 0, 0});

	ASSERT_EQ(read->clips.size(), 1u);
	const GltfTrack &track = read->clips[0].tracks.at(0);
	EXPECT_EQ(track.joint, 1);
	EXPECT_EQ(track.positions.values, written.clips[0].tracks[0].positions.values);
	EXPECT_EQ(track.rotations.times, std::vector{0.5f});
	EXPECT_NEAR(track.rotations.values.at(0).y, HALF, 1e-6f);
}

TEST(GltfFile, BringsAModellersMetresAndNodesIntoTheGamesAxes)
{
	const auto plain = GltfFile::Read("plain", MakeFile(ONE_NODE));
	ASSERT_TRUE(plain);
	// One metre becomes 40 units; y, which points up in glTF, becomes z, and z becomes -y.
	EXPECT_EQ(plain->primitives.at(0).positions, (std::vector<KRVECTOR3>{{40, 0, 0}, {0, 0, 40}, {0, -40, 0}}));

	const auto mirrored = GltfFile::Read(
	    "mirrored", MakeFile(R"("nodes":[{"mesh":0,"scale":[-1,2,1]},{"children":[0],"translation":[0,1,0]}])"));
	ASSERT_TRUE(mirrored);
	// Node 1 is the parent of node 0. Corner {1, 0, 0} is scaled to {-1, 0, 0}, moved to {-1, 1,
	// 0} and converted to {-40, 0, 40}. A single negative scale mirrors the triangle, so two of
	// its indices change places below to keep the same side in front.
	ExpectPlace(mirrored->primitives.at(0).positions[0], {-40, 0, 40});
	ExpectPlace(mirrored->primitives.at(0).positions[1], {0, 0, 120});
	EXPECT_EQ(mirrored->primitives.at(0).indices, (std::vector<uint32_t>{0, 2, 1}));
}

TEST(GltfFile, RefusesALyingFileWithOneLine)
{
	TestFolders folders;
	folders.PutOnDisc("secret.bin", std::string(36, 0));
	// A real file with just the 36 bytes asked for, so that the refusal cannot come from a missing
	// or short one.
	const std::string secret = (folders.m_Root / "disc/secret.bin").string();
	const struct
	{
		const char *name;
		std::string bytes;
	} cases[] = {
	    {"cut", MakeFile(ONE_NODE).substr(0, 100)},
	    {"another file", MakeFile(ONE_NODE, R"({"byteLength":36,"uri":")" + secret + "\"}")},
	    {"empty buffer", MakeFile(ONE_NODE, R"({"byteLength":0})")},
	    {"long accessor", MakeFile(ONE_NODE, R"({"byteLength":36})", R"("count":6)")},
	    {"wrapping offset",
	     MakeFile(ONE_NODE, R"({"byteLength":36})", R"("count":3,"byteOffset":18446744073709551604)")},
	    {"two corners", MakeFile(ONE_NODE, R"({"byteLength":36})", R"("count":2)")},
	    {"missing mesh", MakeFile(R"("nodes":[{"mesh":1}])")},
	    {"ring", MakeFile(R"("nodes":[{"children":[1]},{"children":[0]}])")},
	    {"far node", MakeFile(R"("nodes":[{"mesh":0,"translation":[1e30,0,0]}])")},
	    {"tiny node", MakeFile(R"("nodes":[{"name":"a","scale":[1e-13,1e-13,1e-13]}])")},
	    {"many buffers", MakeFile(ONE_NODE, Repeat(R"({"byteLength":36})", 100))},
	    {"buffers in disguise",
	     MakeFile(ONE_NODE + R"(,"\u0062uffers":[)" + Repeat(R"({"byteLength":36})", 100) + "]")},
	    {"one name many times", MakeFile(R"("nodes":[)" + Repeat(R"({"mesh":0})", 500) + R"(],"materials":[{"name":")" +
	                                         std::string(5000, 'a') + "\"}]",
	                                     R"({"byteLength":36})", R"("count":3)", R"(,"material":0)")},
	    {"no weights", MakeFile(R"("nodes":[{"mesh":0,"skin":0},{"name":"a"}],"skins":[{"joints":[1]}])")},
	    {"deep", MakeFile(ONE_NODE + R"(,"extras":)" + std::string(100000, '[') + std::string(100000, ']'))},
	};
	for (const auto &[name, bytes] : cases)
	{
		testing::internal::CaptureStderr();
		EXPECT_FALSE(GltfFile::Read(name, bytes)) << name;
		const std::string log = testing::internal::GetCapturedStderr();
		EXPECT_EQ(std::ranges::count(log, '\n'), 1) << name;
		EXPECT_NE(log.find(name), std::string::npos) << log;
	}
}

TEST(GltfFile, SurvivesDamage)
{
	ExpectSurvivesDamage(MakeArm().Write(), [](const std::string &bytes) { GltfFile::Read("damaged", bytes); });
}

} // namespace
