/*
 * Checks mesh nodes inside a whole scene: how they are saved and loaded, damaged, moved by their
 * clips, copied, shot at and told of events. The fixture puts the puppet's three files in place
 * first, and AddPuppet then loads them into a node that scripts call "puppet". Saved state travels
 * through Capture as bytes, and from there into a new node or back into the same one. Effects of
 * commands and clips are read after the scene has been stepped or run.
 */
#include "engine/mesh/MeshNode.h"

#include "engine/collision/Collision.h"
#include "engine/files/Chunks.h"
#include "engine/files/SnapshotStream.h"
#include "engine/mesh/SkinnedMeshNode.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "engine/mesh/tests/Puppet.h"
#include "engine/script/tests/ScriptFixture.h"
#include "tests/TestScene.h"

namespace
{

// The value takes the same way in as one from a scenario file. A key that the node doesn't list,
// or values that it can't read, fail the test here and not somewhere later.
void Set(Node &node, const char *key, const char *values)
{
	Chunks chunks = Chunks::Setting(key, values);
	node.ListChunks(chunks);
	EXPECT_TRUE(chunks.WasListed() && !chunks.HasFailed()) << key;
}

// The bytes that the work writes.
template <class Work>
std::string Capture(Work work)
{
	// The bytes go through a real file, which is closed and opened again so that its size and
	// contents are those that a reader would find. The name is the same for each call, so a later
	// capture replaces an earlier one.
	KRFile file("captured", "wb");
	work(file);
	EXPECT_TRUE(file.Close() && file.Open("captured", "rb"));
	std::string bytes(file.Size(), 0);
	file.Read(bytes.data(), 1, uint32_t(bytes.size()));
	return bytes;
}

// A new node with the chunks that the first one saves.
template <class Class>
Class &Reload(TestScene &scene, Class &node)
{
	// LoadScenarioChunks begins at the chunks, so the 8 bytes and the two stored names in front of
	// them are skipped. The record is declared before the file that reads from its bytes and so
	// outlives it. The new node is called "loaded", the name that later commands must use; the old
	// node stays until the caller deletes it.
	constexpr size_t HEAD = 8 + 2 * STORED_NAME_SIZE;
	const std::string record = Capture([&](KRFile &file) { node.SaveScenario(&file, "any"); });
	KRFile file;
	file.Open(record.data() + HEAD, uint32_t(record.size() - HEAD), "rb", "record");
	Class &loaded = scene.Add<Class>("loaded");
	loaded.LoadScenarioChunks(file);
	return loaded;
}

// A sweep takes a start and a way to go, not an end, hence the difference. Radius 0 makes it a
// ray, which stops at "to" and hits nothing beyond.
std::optional<TRIANGLE_COLLISION_DATA> Shoot(KRVECTOR3 from, KRVECTOR3 to)
{
	return TestScene::GetScene().SphereIntersectsNode({from, to - from, 0, SWEEP_SHOT});
}

// Notes the words that its animations send, and dies of one.
struct ListeningNode : SkinnedMeshNode
{
	int32_t HandleCommand(const char *word, Variable **, int32_t, Variable *) override
	{
		heard += std::string(word) + ";";
		// The word is noted before the node goes, and after the delete no member may be touched,
		// so the result is a constant.
		if (word == lastWord)
			delete this;
		return 0;
	}
	void AnimHasEnded() override { heard += "ended;"; }

	std::string heard, lastWord;
};

struct MeshNodeTest : testing::Test
{
	MeshNodeTest()
	{
		scene.PutAsset("skm", "puppet", Puppet::MakeSkeleton().Write());
		scene.PutAsset("cob", "puppet", Puppet::COB);
		scene.PutAsset("seq", "puppet", Puppet::SEQ);
	}
	template <class Class>
	Class &AddPuppet(KRVECTOR3 position = {})
	{
		Class &node = scene.Add<Class>("puppet", position);
		EXPECT_TRUE(node.LoadSkinnedMesh("puppet"));
		return node;
	}

	TestScene scene;
};

TEST_F(MeshNodeTest, ACrateBreaksUnderHitsAboveItsThresholdAndComesBackAtARestart)
{
	Recorder script("script");
	MeshNode &made = scene.Add<MeshNode>("made", {0, 100, 16});
	for (const auto &[key, values] : {std::pair{"mesh", "crate"},
	                                  {"hitpoints", "30"},
	                                  {"threshold", "5"},
	                                  {"hit", "script.hit()"},
	                                  {"destroyed", "script.gone()"}})
		Set(made, key, values);
	MeshNode &crate = Reload(scene, made);
	delete &made;
	crate.RegisterPhysics(OBJECT_STATIC);
	// The crate stands at y = 100 and is met at 84, which is half its depth of 32 nearer.
	const auto hit = Shoot({0, 0, 16}, {0, 200, 16});
	ASSERT_TRUE(hit && hit->node == &crate);
	EXPECT_NEAR(hit->point.y, 84, 1);
	const std::string checkpoint = Capture(
	    [&](KRFile &file)
	    {
		    // The global must not keep pointing to this file, which Capture closes and reads back;
		    // the same holds for pReading below.
		    gSnapshot.pWriting = &file;
		    crate.SnapshotSave(false);
		    gSnapshot.pWriting = nullptr;
	    });

	// Four damages must give two hits and a single end. The third number doesn't fit into 32 bits:
	// cut down to them it would be -727379968 and would heal the crate.
	scene.Command("loaded.damage(5); loaded.damage(20); loaded.damage(1000000000000); loaded.damage(20)");
	scene.Step();
	EXPECT_EQ(script.Take(), "hit;hit;gone;");
	EXPECT_FALSE(crate.IsVisible() || crate.HasPhysics() || Shoot({0, 0, 16}, {0, 200, 16}));

	KRFile file;
	file.Open(checkpoint.data(), uint32_t(checkpoint.size()), "rb", "checkpoint");
	gSnapshot.pReading = &file;
	crate.SnapshotRestart();
	gSnapshot.pReading = nullptr;
	EXPECT_EQ(crate.GetHitPoints(), 30);
	EXPECT_TRUE(crate.IsVisible() && crate.HasPhysics() && Shoot({0, 0, 16}, {0, 200, 16}));
}

TEST_F(MeshNodeTest, AMeshHangsWhereItIsPutUntilItIsLetGo)
{
	MeshNode &crate = scene.Add<MeshNode>("crate", {0, 0, 500});
	// The copy is made before the original is let go, so it keeps hanging at x = 100 while the
	// original falls half of GRAVITY in the first second.
	scene.Command("crate.loadmesh(crate); crate.duplicate(other, 100, 0, 0); crate.float(0)");
	scene.Run(1);
	EXPECT_NEAR(crate.GetPos().z, 500 - GRAVITY / 2, 10);
	const auto otherHit = Shoot({100, -100, 500}, {100, 100, 500});
	EXPECT_TRUE(otherHit && otherHit->node == FindHandler<MeshNode>("other"));
}

TEST_F(MeshNodeTest, APropIsPlacedByItsFeetAndWalksUpAStep)
{
	// A step 10 high begins at x = 50. Two seconds at 60 units a second would carry the prop 120
	// units, well onto it, so its feet must end at height 10.
	scene.AddWall({50, -50, 0}, {500, 50, 10});
	SkinnedPropNode &prop = AddPuppet<SkinnedPropNode>();
	MeshNode &rifle = scene.Add<MeshNode>("rifle");
	scene.Command("rifle.attachtobone(puppet, hand); puppet.setrot(90, 0, 0)");
	scene.Run(0.3f);
	EXPECT_EQ(prop.GetSkinnedMesh()->GetLowerBodyCurrentAnimSlot(), Puppet::IDLE);
	EXPECT_LT(Length(prop.GetBoneWorldMat(Puppet::FLOAT).GetPos()), 0.01f);
	EXPECT_LT(Distance(rifle.GetPos(), prop.GetBoneWorldMat(Puppet::HAND).GetPos()), 0.01f);

	scene.Command("puppet.setani(33)");
	scene.Run(2);
	const KRVECTOR3 feet = prop.GetBoneWorldMat(Puppet::FLOAT).GetPos();
	EXPECT_LT(Distance(Flat(feet), prop.GetFacingVector() * 116), 2); // less what the fade has cost
	EXPECT_NEAR(feet.z, 10, 0.5f);
}

TEST_F(MeshNodeTest, ASoldierOfTheSceneryIsSavedCopiedAndHitInTheHead)
{
	SkinnedPropNode &made = scene.Add<SkinnedPropNode>("made");
	// The empty place in the list has to be kept: the legs stay mesh 2 and mesh 1 is none.
	Set(made, "model", "soldier,halvec_torso,,halvec_legs");
	Set(made, "slot", "47");
	SkinnedPropNode &soldier = Reload(scene, made);
	delete &made;
	scene.Run(1);
	const KRVECTOR3 aside{200, 0, 0};
	auto &copy = static_cast<SkinnedPropNode &>(*soldier.Duplicate("copy", &aside, nullptr));
	scene.Run(0.5f);

	EXPECT_TRUE(copy.GetSkinnedMesh()->GetMesh(2) && !copy.GetSkinnedMesh()->GetMesh(1));
	EXPECT_EQ(copy.GetSkinnedMesh()->GetLowerBodyCurrentAnimSlot(), 47);
	const int32_t head = copy.FindBoneIDByPartialName("head");
	// The copy must take over the moment of the clip as well, or its head would differ from the
	// soldier's by more than the shift aside.
	EXPECT_LT(Distance(copy.GetBoneWorldMat(head).GetPos(), soldier.GetBoneWorldMat(head).GetPos() + aside), 0.01f);
	const KRVECTOR3 brow = copy.GetBoneWorldMat(head).GetPos() + KRVECTOR3{0, 0, 6};
	const auto hit = Shoot(brow + KRVECTOR3{0, -100, 0}, brow);
	EXPECT_TRUE(hit && hit->node == &copy && hit->part == head);
}

TEST_F(MeshNodeTest, ALongFrameMovesAFigureNoFartherThanAWallIsThick)
{
	SkinnedMeshNode &runner = AddPuppet<SkinnedMeshNode>();
	runner.PlaySlot(Puppet::RUN);
	// 150 units a second times 30 is 4500, so a step longer than about 3 ms would carry the runner
	// past 14 units if nothing held it back.
	runner.SetTimeScale(30);
	scene.Step();
	const KRVECTOR3 before = runner.GetPos();
	scene.Step();
	EXPECT_NEAR(Length(Flat(runner.GetPos() - before)), 14, 0.01f);
}

TEST_F(MeshNodeTest, ANodeHearsEventsAndTheEndOfAWaitIdleAndMayDieOfThem)
{
	ListeningNode &node = AddPuppet<ListeningNode>();
	SkinnedMultiMesh &mesh = *node.GetSkinnedMesh();
	node.PlaySlot(Puppet::RELOAD);
	scene.Run(1.5f);
	// "relo" is listed at 1.5 s, after the end of this clip of 1 s, and still has to come.
	// Arguments such as those of "half" are not noted here.
	EXPECT_EQ(std::exchange(node.heard, {}), "begin;half;relo;");

	EXPECT_EQ(mesh.GetNumWaitIdleGroupsOfStanceType(2), 1);
	for (bool base : {true, false}) // the group has no transition, so its base is played twice
	{
		// The base is the kick of 0.2 s: after 0.1 s nothing may be heard yet, and after 0.6 s its
		// end exactly once.
		EXPECT_EQ(mesh.SetWaitIdleAnimationSlot(1, base, 0, node.GetNodeTime(), 0, false), 0);
		mesh.SetWaitIdleFlag(true);
		scene.Run(0.1f);
		EXPECT_EQ(node.heard, "");
		scene.Run(0.5f);
		EXPECT_EQ(std::exchange(node.heard, {}), "ended;");
	}

	const Handle<Node> alive(&node);
	node.lastWord = "equi";
	// This slot has no clip, so both its events are due at once. The node dies of the first,
	// "equi", and "late" must not be sent to what is left of it.
	node.PlaySlot(Puppet::NO_CLIP);
	scene.Step();
	EXPECT_FALSE(alive);
}

TEST_F(MeshNodeTest, AWholeObjectFollowsALoneClipAndQueuesItsCommands)
{
	GltfFile flight;
	flight.joints = {{"camera", -1, {}, {}}};
	flight.clips = {{"round", {{0, {{0, 2}, {{0, 0, 100}, {400, 0, 100}}}, {}}}}};
	scene.PutAsset("sqb", "flight", flight.Write());
	scene.PutAsset("seq", "flight", "0 round once 1 script.show(3)");
	Recorder script("script");
	Node &node = scene.Add<BoneNode>("flier");
	AnimationInfo info;
	info.nAnimation = gAnimationManager->AcquireAnimation("flight", nullptr);
	KRMATRIX matrix;

	for (int start : {5000, 9000})
	{
		// The offset makes the clip begin at "start". It covers 400 units in 2 s, so the calls
		// find x = 100 and x = 250, and vOffset holds the 150 between them. The command at 1 s
		// lies between the calls too and runs in the Step; the second round shows that it comes
		// again when the clip starts anew.
		info.tOffset = KRScaledTime(-start);
		gAnimationManager->PlayNodeAnimation(info, matrix, KRScaledTime(start + 500), node);
		gAnimationManager->PlayNodeAnimation(info, matrix, KRScaledTime(start + 1250), node);
		EXPECT_LT(Distance(matrix.GetPos(), {250, 0, 100}), 0.01f);
		EXPECT_LT(Distance(info.vOffset, {150, 0, 0}), 0.01f);
		scene.Step();
		EXPECT_EQ(script.Take(), "show 3;");
	}
}

} // namespace
