/*
 * Exercises what nodes share: carrying one another, deletion, passage between scenes, their own
 * clock, script words, snapshots, dropping under physics and the records of a level. The tests act
 * mostly through script commands, step the scene and then look at positions and links. The last
 * part saves nodes of many classes to bytes, loads these into new nodes and saves again, so that a
 * setting lost on either way shows as a difference.
 */
#include "engine/scene/Node.h"

#include "engine/files/Chunks.h"
#include "engine/files/KRStdio.h"
#include "engine/files/SnapshotStream.h"
#include "engine/foundation/KRMemory.h"
#include "engine/mesh/MeshNode.h"
#include "engine/scene/NodeFactory.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/scene/lights/LightNode.h"
#include "engine/scene/tests/Witness.h"
#include "tests/Damage.h"
#include "tests/TestScene.h"

namespace
{
// The least that a class of its own says
struct Bell : BoneNode
{
	// One list serves both saving and restoring, so its order and types fix the layout: here a
	// single 4-byte number.
	void ListSnapshot(Record &record) override { record(strokes); }

	int32_t strokes = 0;
};
} // namespace

TEST(Node, RidesOnItsCarrierInTheSameFrameWhicheverIsRefreshedFirst)
{
	TestScene scene;
	Node &hat = scene.Add<BoneNode>("hat"), &rider = scene.Add<BoneNode>("rider");
	Node &horse = scene.Add<BoneNode>("horse"), &balloon = scene.Add<BoneNode>("balloon");
	// The nodes were added in the reverse of the order in which they depend on each other: the hat
	// needs the rider's place, and the rider the horse's. The balloon's extra 0 makes it follow
	// the position without the turn.
	scene.Command("hat.attach(rider, 0, 0, 10); rider.attach(horse, 20, 0, 50); balloon.attach(horse, 20, 0, 0, 0)");
	scene.Step();

	const uint16_t refreshes = horse.GetRefreshCount();
	// The quarter turn takes the rider's offset (20, 0, 50) to (0, 20, 50), and with the horse at
	// (100, 0, 0) he is at (100, 20, 50). The hat is 10 higher, at 60. The balloon's (20, 0, 0)
	// gives (100, 20, 0).
	horse.SetTransform(RotationZ(Radians(90)) * Translation({100, 0, 0}));
	scene.Step();
	EXPECT_AT(hat.GetPos(), 100, 20, 60);
	EXPECT_AT(rider.GetTransform().GetRow(0), 0, 1, 0);
	EXPECT_AT(balloon.GetPos(), 100, 20, 0);
	EXPECT_AT(balloon.GetTransform().GetRow(0), 1, 0, 0) << "only its point is carried";
	// Three nodes depend on the horse, directly or through the rider, yet it must be refreshed
	// only once in the step.
	EXPECT_EQ(horse.GetRefreshCount(), refreshes + 1);

	// The hat already hangs from the horse by way of the rider, so the first attachment would
	// close a ring, and the second is a ring of one. Attaching the rider again must not list him
	// twice: he and the balloon make two.
	scene.Command("horse.attach(hat); horse.attach(horse); rider.attach(horse)");
	EXPECT_EQ(horse.GetCarrier(), nullptr) << "a ring is refused";
	EXPECT_EQ(horse.GetAttachments().size(), 2u);
}

TEST(Node, LeavesNoPointerBehind)
{
	TestScene scene;
	BoneNode &cart = scene.Add<BoneNode>("cart", {10, 0, 0}), &load = scene.Add<BoneNode>("load");
	Node &fly = scene.Add<BoneNode>("fly");
	// The cart becomes carrier, originator and focus handler of the load, and has the input focus
	// too, so its deletion has to clear four links. The fly tests the other direction, a carrier's
	// list of what it carries.
	scene.Command("load.attach(cart, 0, 0, 5); fly.attach(load); load.setoriginator(cart); load.focus(cart)");
	scene.Command("app.focus(cart)");
	scene.Step();
	ASSERT_EQ(load.GetOriginatingNode(), &cart);
	ASSERT_EQ(load.GetFocusHandler(), &cart);

	const Handle<Node> gone = &fly;
	scene.Command("cart.delete(); fly.delete()");
	scene.Step();
	EXPECT_FALSE(gone);
	EXPECT_EQ(scene.GetLevel().GetNode("cart"), nullptr);
	EXPECT_EQ(FindHandler<Node>("cart"), nullptr);
	EXPECT_EQ(load.GetCarrier(), nullptr);
	EXPECT_TRUE(load.GetAttachments().empty());
	EXPECT_EQ(load.GetOriginatingNode(), nullptr);
	EXPECT_EQ(load.GetFocusHandler(), nullptr);
	EXPECT_EQ(scene.app.GetInputFocus(), nullptr);
	// The load stays where it was carried last, the cart's 10 in x and its own offset of 5 in z.
	EXPECT_AT(load.GetPos(), 10, 0, 5);
}

TEST(Node, ChangesSceneOnlyByMovingThroughAPortalAndTakesItsLoadAlong)
{
	TestScene scene(TestScene::EMPTY);
	// The two boxes meet at x = 100, where the doorway stands, so x alone tells which scene a
	// place belongs to.
	KRSceneContainer &west = scene.AddScene("west", {-200, -200, 0}, {100, 200, 200});
	KRSceneContainer &east = scene.AddScene("east", {100, -200, 0}, {400, 200, 200});
	scene.AddDoorway(west, east, {100, -50, -10}, {100, 50, 100});
	// The walker belongs to west, but is placed at x = 150, on the east side. Taken as a move from
	// the origin, that would have led through the doorway.
	scene.Command("env.addnode(bone, walker, west); walker.pos(150, 0, 20); env.addnode(bone, pack, east)");
	Node &walker = *FindHandler<Node>("walker"), &pack = *FindHandler<Node>("pack");
	scene.Step();
	EXPECT_EQ(walker.GetScene(), &west) << "its first place is no move from the origin";

	scene.Command("pack.attach(walker); walker.pos(50, 0, 20)");
	// Checked before the step: the pack came from east, and changes scene as soon as it is
	// attached.
	EXPECT_EQ(pack.GetScene(), &west);
	scene.Step();
	EXPECT_EQ(walker.GetScene(), &west) << "against the portal's face";
	// From x = 50 to 150 at y = 0 and z = 20, through the opening and this time with the portal's
	// face.
	walker.Move({100, 0, 0});
	scene.Step();
	EXPECT_EQ(walker.GetScene(), &east);
	EXPECT_EQ(pack.GetScene(), &east);

	walker.Place(Translation({0, 0, 20}));
	scene.Step();
	EXPECT_EQ(walker.GetScene(), &east) << "a jump";
	// This question also corrects the scene of a node that has jumped, so the order of these two
	// lines matters.
	EXPECT_TRUE(walker.IsInsideWorld(100));
	EXPECT_EQ(walker.GetScene(), &west) << "where the ground is";
}

TEST(Node, ItsClockIsScaledPausedAndSparedAStall)
{
	TestScene scene;
	BoneNode node;
	KRAbsoluteTime now = node.GetLastUpdateTime();
	// Advances real time and returns by how much the node's clock moved, or -1 when UpdateNodeTime
	// reports no update.
	const auto pass = [&](int64_t milliseconds)
	{
		const KRScaledTime before = node.GetNodeTime();
		now = now + KRAbsoluteTime(milliseconds);
		return node.UpdateNodeTime(now) ? (node.GetNodeTime() - before).GetValue() : -1;
	};
	EXPECT_EQ(pass(17), 17);
	EXPECT_EQ(pass(0), -1);
	node.SetTimeScale(2);
	// Scaling alone would give 3000; after a stall only 200 gets through.
	EXPECT_EQ(pass(1500), 200);
	node.PauseNode(true);
	EXPECT_EQ(pass(500), -1);
	node.PauseNode(false);
	// 10 milliseconds at the scale of 2. The 500 that went by during the pause are not made up
	// for.
	EXPECT_EQ(pass(10), 20);
	node.SetTimeScale(-1);
	// With a negative scale the clock stands still, and does not run back by 10.
	EXPECT_EQ(pass(10), 0);

	// The count is a uint16_t but starts again before that type overflows: after 65001 refreshes
	// it is back at 1.
	for (int i = 0; i < 65001; ++i)
		node.Refresh(now);
	EXPECT_EQ(node.GetRefreshCount(), 1);
}

TEST(Node, ScriptsPlaceAndCopyIt)
{
	TestScene scene;
	const Node &post = scene.Add<BoneNode>("post");
	scene.Add<BoneNode>("goal", {7, 8, 9});
	// The lines build on each other, as it is the same post throughout. A pos with two arguments
	// and a goto to an unknown node must leave it where the line before put it; move adds (1, 1,
	// 1) to (1, 2, 3), and the turn after it changes no position. In setm the last three numbers
	// are the place.
	const std::pair<const char *, KRVECTOR3> steps[] = {{"post.pos(1, 2, 3)", {1, 2, 3}},
	                                                    {"post.pos(5, 5)", {1, 2, 3}},
	                                                    {"post.move(1, 1, 1); post.rot(90, 0, 0)", {2, 3, 4}},
	                                                    {"post.goto(nobody)", {2, 3, 4}},
	                                                    {"post.goto(goal)", {7, 8, 9}},
	                                                    {"post.pos(goal.z, 0, 0)", {9, 0, 0}},
	                                                    {"post.setm(1,0,0, 0,1,0, 0,0,1, 0,0,1)", {0, 0, 1}}};
	for (const auto &[line, place] : steps)
	{
		scene.Command(line);
		EXPECT_EQ(post.GetPos(), place) << line;
	}

	// The mass is set before the copying, so the twin must have it too. The post is at (0, 0, 1)
	// by now, which puts the twin at z = 1 + 5 = 6.
	scene.Command("post.setphysicsmass(7); post.replicate(3); post.duplicate(twin, 0, 0, 5)");
	ASSERT_NE(FindHandler<BoneNode>("twin"), nullptr);
	EXPECT_AT(FindHandler<BoneNode>("twin")->GetPos(), 0, 0, 6);
	EXPECT_EQ(FindHandler<BoneNode>("twin")->GetPhysicsProperties()->fMass, 7);
	int replicas = 0;
	scene.GetScene().ForEachNode([&](const Node &node) { replicas += node.GetPos() == KRVECTOR3{150, 150, 1}; });
	EXPECT_EQ(replicas, 1);

	// The camera is its manager's, who would never delete a copy.
	EXPECT_FALSE(scene.GetView().GetCamera()->Duplicate("copy", nullptr, nullptr)->OwnedByOtherNode());
}

TEST(Node, IsSavedAsFarAsItsClassListsAnythingAndCopiedAsWhatItIs)
{
	// The factory has to know the class before AddNode can make one by its name.
	RegisterNodeClass<Bell>("bell");
	TestScene scene;
	scene.Add<BoneNode>("post");
	auto &bell = dynamic_cast<Bell &>(*gEnvironment->AddNode("bell", "bell"));
	bell.strokes = 3;
	KRFile file("save", "wb");
	gSnapshot.pWriting = &file;
	// Posts are saved before and after the bell, so a chunk written by either would show up as a
	// wrong first chunk or as a second one.
	scene.Command("post.ssave(); bell.ssave(); post.ssave()");
	gSnapshot.pWriting = nullptr;
	ASSERT_TRUE(file.Close() && file.Open("save", "rb"));

	ChunkReader chunk(file);
	ASSERT_TRUE(chunk.Next() && chunk.GetSize() == STORED_NAME_SIZE + sizeof(bell.strokes));
	// Cleared, so that the 3 can only come from the file.
	bell.strokes = 0;
	// The chunk begins with the node's name, and SnapshotRestart expects to start at the values
	// behind it.
	chunk.GetFile().SetPosition(STORED_NAME_SIZE);
	gSnapshot.pReading = &chunk.GetFile();
	bell.SnapshotRestart();
	gSnapshot.pReading = nullptr;
	EXPECT_EQ(bell.strokes, 3);
	EXPECT_FALSE(chunk.Next()) << "a post keeps nothing";

	scene.Command("bell.duplicate(twin)");
	EXPECT_NE(FindHandler<Bell>("twin"), nullptr);
}

TEST(BoneNode, OnlyAMeshCanBeDroppedAndItLeavesItsCarrier)
{
	TestScene scene;
	BoneNode &hand = scene.Add<BoneNode>("hand", {0, 0, 100});
	MeshNode &stone = scene.Add<MeshNode>("stone");
	scene.Command(
	    "stone.attach(hand); stone.addphysbvol(0, 0, 0, 5); stone.setphysicsdamping(1.5); hand.initphysics()");
	scene.Step();
	EXPECT_EQ(stone.GetPhysicsProperties()->fDamping, 0.2f);
	// The hand has been given physics as well, but as a plain bone it cannot be simulated.
	EXPECT_FALSE(hand.StartPhysicsSimulation());

	ASSERT_TRUE(stone.StartPhysicsSimulation({50, 0, 0}));
	EXPECT_TRUE(hand.GetAttachments().empty());
	// A stone that is already falling is not started again.
	EXPECT_FALSE(stone.StartPhysicsSimulation());
	scene.Run(2);
	// Released at a height of 100, it must have come to rest at about the 5 of its volume, while
	// the push along x has taken it away from the hand.
	EXPECT_NEAR(stone.GetPos().z, 5, 2);
	EXPECT_GT(stone.GetPos().x, 20);
}

namespace
{
// Returns the saved record as bytes. The size that SaveScenario reports is checked too: if it were
// larger than the file, the read would come up short. The file is closed first, so that everything
// is written before it is opened again.
std::string Save(Node &node)
{
	KRFile file("node.bin", "wb");
	const uint32_t size = node.SaveScenario(&file);
	EXPECT_TRUE(file.Close());
	std::string bytes(size, 0);
	EXPECT_EQ(KRFile("node.bin", "rb").Read(bytes.data(), 1, size), size);
	return bytes;
}

// What stands before the first chunk: 8 bytes and two names of fixed length, the second being the
// class name.
constexpr size_t RECORD_HEAD = 8 + 2 * STORED_NAME_SIZE;

std::unique_ptr<Node> Make(const std::string &className)
{
	// Lights are made by a different call of the environment than other nodes; in both cases the
	// caller owns the result.
	const bool isLight = className == "point" || className == "spot" || className == "directional";
	return std::unique_ptr<Node>(isLight ? gEnvironment->AddLight(className.c_str(), "thing")
	                                     : gEnvironment->AddNode(className.c_str(), "thing"));
}

// Takes the chunks without the record's head, so the class has to be given separately.
std::unique_ptr<Node> Load(const std::string &className, const std::string &chunks)
{
	std::unique_ptr<Node> node = Make(className);
	KRFile file;
	file.Open(chunks.data(), static_cast<uint32_t>(chunks.size()), "rb", "node");
	node->LoadScenarioChunks(file);
	return node;
}
} // namespace

TEST(NodeRecord, EveryClassSavesWhatItLoadedAndSurvivesDamage)
{
	TestScene scene;
	// The bone's settings name it as their carrier, so it has to exist before they are applied.
	scene.Add<BoneNode>("cart", {1, 2, 0});
	const std::pair<std::string, const char *> classes[] = {
	    {"bone", "tint=255,127,0,29 carrier=cart"},
	    {"waypoint", "tint=1,2,3,4"},
	    {"trigger",
	     "by=6 shape=1 halfx=3 halfy=4 halfz=5 radius=6 bottom=-1 top=9 chance=50 count=3 delay=0.5 interval=2 "
	     "checkpoint=4 enter=hint(a,8) enterline=0 exit=app.b() remain=c() tag=gate"},
	    {"sfx", "effect=sparks ambient=0 shape=0 radius=30 top=10 count=2"},
	    {"sound", "sound=am_bird volume=29 oneshot=0 play=1 inner=5 outer=60 random=1,2,3 samescene=1 delay=1"},
	    {"point", "diffuse=1,0.5,0,1 range=300 attenuation=1,0,0.5 key=0,0,1,1,1,1,90,1,0,0 key=1,2,0,0,0,0,90,1,0,0"},
	    {"spot", "theta=1 phi=1.2 falloff=2 active=0"},
	    {"directional", "ordinary=0"},
	    {"emitter", "mesh=fx_streak material=fx_spark emit=-1 particles=9 rate=3 velocity=1,2,3 physics=2 opaque=40"},
	    {"action", "mesh=crate"},
	    {"door", "mesh=crate"},
	    {"sprite", "mesh=quad material=fx_glow"},
	    {"target", "kinds=4 script=strike_mortar radius=90"},
	    {"tree", "tint=9,9,9,9"}};
	for (const auto &[className, settings] : classes)
	{
		SCOPED_TRACE(className);
		std::unique_ptr<Node> node = Make(className);
		node->Place(RotationZ(1) * Translation({10, 20, 30}));
		// Saved after placing and before the settings, so any difference from the later record
		// comes from the settings alone.
		const std::string plain = Save(*node);
		Describe(*node, settings);
		const std::string record = Save(*node), chunks = record.substr(RECORD_HEAD);
		EXPECT_NE(record, plain);
		EXPECT_STREQ(&record[8 + STORED_NAME_SIZE], className.c_str());
		// Deleted before Load makes another node with the same name.
		node.reset();

		// A chunk that no class knows: 8 bytes of head, with a size of 2, and 2 of content. The
		// length of 10 is given because the text contains zero bytes. It goes in front, so a
		// loader that did not skip exactly its size would lose the chunks behind it.
		const std::string unknown("\x99\x99\x99\0\2\0\0\0ab", 10);
		EXPECT_EQ(Save(*Load(className, unknown + chunks)), record);
		// Each damaged version is loaded into a new node and refreshed once, so that bad values
		// are also put to use and not just read.
		ExpectSurvivesDamage(chunks,
		                     [&](const std::string &bytes) { Load(className, bytes)->Refresh(KRAbsoluteTime(1)); });
	}
}
