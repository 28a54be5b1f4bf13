/*
 * Builds small scenes around a lever, a door, a sprite and a tree, drives them by script commands
 * and setters, and checks them by sweeps, noted events and single pixels of the picture. The
 * TestScene comes first in a test, since nodes, sweeps and drawing go through it. The snapshot and
 * the time manager are global state that the tests set by hand.
 */
#include "engine/files/SnapshotStream.h"
#include "engine/mesh/nodes/ActionNode.h"
#include "engine/mesh/nodes/DoorNode.h"
#include "engine/mesh/nodes/SpriteNode.h"
#include "engine/mesh/nodes/TreeNode.h"
#include "engine/render/VertexShaderManager.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/scene/tests/Witness.h"
#include "engine/script/TimeManager.h"
#include "platform/console/gx.h"
#include "tests/TestScene.h"

namespace
{
// A sphere of radius 1 goes from y = -200 to y = 200 along x = 0 at height 50, so whatever is to
// be hit must reach that line.
Node *FindHit(uint32_t mask)
{
	const auto hit = TestScene::GetScene().SphereIntersectsNode({{0, -200, 50}, {0, 400, 0}, 1, mask});
	return hit ? hit->node : nullptr;
}
} // namespace

TEST(ActionNode, IsUsedOnceUntilARestartTakesThatBack)
{
	TestScene scene;
	Witness &user = scene.Add<Witness>("user");
	ActionNode &lever = scene.Add<ActionNode>("lever");
	EXPECT_FALSE(lever.IsVisible());
	scene.Command("lever.loadmesh(crate); lever.loadmesh(barrel, 1); lever.setevent(\"pulled()\")");
	EXPECT_TRUE(lever.IsVisible());
	// 1 means that mesh 0 alone shows, 2 that mesh 1 alone does, and 3 would be both.
	const auto getLook = [](const ActionNode &node)
	{ return node.GetMeshInstance(0)->bVisible + 2 * node.GetMeshInstance(1)->bVisible; };
	EXPECT_EQ(getLook(lever), 1);
	{
		// The block ends this file's life before the same name is opened for reading below.
		KRFile file("before", "wb");
		gSnapshot.pWriting = &file;
		lever.SnapshotSave(false);
	}
	gSnapshot = {};

	scene.Command("lever.action(user); lever.action(user); lever.duplicate(spare)");
	scene.Step();
	EXPECT_EQ(user.Take(), "pulled;");
	EXPECT_EQ(getLook(lever), 2);
	EXPECT_EQ(getLook(*FindHandler<ActionNode>("spare")), 1);

	KRFile file("before", "rb");
	gSnapshot.pReading = &file;
	lever.SnapshotRestart();
	gSnapshot = {};
	EXPECT_FALSE(lever.IsUsed());
	EXPECT_EQ(getLook(lever), 1);
}

TEST(DoorNode, TakesNoHarmAndNamesItsDoorwayAsWhatWasHit)
{
	TestScene scene;
	DoorNode &door = scene.Add<DoorNode>("door", {0, 0, 50});
	Describe(door, "mesh=crate hitpoints=10");
	Node &doorway = scene.Add<BoneNode>("doorway");
	door.SetOwnerNode(&doorway);
	EXPECT_EQ(FindHit(SWEEP_SIGHT), &doorway);
	delete &doorway;
	EXPECT_EQ(FindHit(SWEEP_SHOT), &door);
	scene.Command("door.damage(100000)");
	EXPECT_EQ(door.GetHitPoints(), 10);
}

TEST(SpriteNode, FacesEveryViewAndIsOnlyPicked)
{
	TestScene scene;
	scene.PutAsset("mtl", "flat", "Material 1\nParticleMaterial\ndiffusemap 0 white\n");
	SpriteNode &sprite = scene.Add<SpriteNode>("sprite", {0, 0, 45});
	Describe(sprite, "mesh=mark material=flat tint=255,0,255,255");
	for (const KRVECTOR3 eye : {KRVECTOR3{0, -50, 45}, {40, 30, 20}})
	{
		scene.Look(eye, sprite.GetPos());
		scene.Draw();
		EXPECT_EQ(GXPeekPixel(325, 233), (GXColor{255, 0, 255, 255}));
	}
	EXPECT_EQ(FindHit(SWEEP_PICKABLE), &sprite);
	EXPECT_EQ(FindHit(SWEEP_SHOT), nullptr);
}

TEST(TreeNode, ItsTrunkStopsBodiesButNoShotsAndItsLeavesFollowTheirWaves)
{
	TestScene scene;
	auto &tree = dynamic_cast<TreeNode &>(scene.AddFromScript("tree", "oak", {0, 20, 0}));
	const auto hit = tree.SphereIntersectsNode({{0, -200, 50}, {0, 400, 0}, 1, SWEEP_COLLIDEABLE});
	ASSERT_TRUE(hit && hit->node == &tree);
	EXPECT_NEAR(hit->point.y, 13, 3);
	EXPECT_EQ(FindHit(SWEEP_SHOT), nullptr);

	// Wave 1 is the last value of register 57, one below the first wave's 58. Its angle is 90
	// degrees, or 1.57, plus 45 degrees, or 0.785, times the sine of 0.5 * 2 s, the time past 600
	// s. Wave 4 is beyond the four, 0 to 3, and must disturb nothing.
	scene.Command("oak.setshimmybaseangle(1, 90); oak.setshimmymaxangle(1, 45); oak.setshimmyspeed(1, 0.5); "
	              "oak.setshimmyspeed(4, 9)");
	gTimeManager->SetTime(KRAbsoluteTime(602000));
	tree.SetLeafVSConstants(*gCamera);
	EXPECT_NEAR(gVertexShaderManager->GetVertexShaderConstant(57).w, 1.57f + 0.785f * std::sin(1.0f), 0.001f);

	scene.Command("oak.selfillum(1, 1, 1)"); // the field has no light
	// From the side, at x = 500, leaves that kept their modelled stand would be seen edge-on.
	for (const KRVECTOR3 eye : {KRVECTOR3{0, -500, 180}, {500, 20, 180}})
	{
		scene.Look(eye, {0, 20, 210});
		scene.Draw();
		const GXColor crown = GXPeekPixel(320, 228);
		EXPECT_TRUE(crown.g > crown.r && crown.g > crown.b + 10) << +crown.r << ' ' << +crown.g;
	}
}
