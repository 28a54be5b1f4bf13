#include "engine/collision/Collision.h"
#include "engine/foundation/Random.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/scene/level/PortalNode.h"
#include "engine/scene/level/WalkingSpace.h"
#include "engine/scene/level/tests/Rooms.h"

#include <tuple>

namespace
{
// A ball that sweeps meet, and that counts what happens to it
struct Ball : BoneNode
{
	Ball()
	{
		m_nClassMask |= NODECLASS_TREE; // of the kinds that are drawn, the one that nobody casts
		SetFloating(true);
		SetVisible(true);
		SetBSRadius(15);
	}
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsNode(const Sweep &sweep) override
	{
		return SweepOwnSphere(sweep, GetBSRadius());
	}
	void RenderGeometry(BaseCameraNode *, uint32_t, KRAbsoluteTime) override { ++drawn; }
	void ApplyShockWave(const ShockWaveInfo &) override { ++blasts; }

	int drawn = 0, blasts = 0;
};

std::string ListVisibleScenes()
{
	std::string names;
	for (const KRVisibilityList::Entry &entry : TestScene::GetLevel().GetVisibilityList().GetScenes())
		names += entry.scene->GetResourceName() + ' ';
	return names;
}
} // namespace

TEST(Level, DrawsWhatIsSeenThroughItsPortalsFromTheBackToTheFront)
{
	Rooms rooms;
	const Ball &inLine = rooms.Add<Ball>("inline", {0, 700, 20}, &rooms.second);
	const Ball &inCorner = rooms.Add<Ball>("incorner", {-80, 430, 20}, &rooms.second);
	const Ball &shutIn = rooms.Add<Ball>("shutin", {210, 700, 20}, &rooms.closed);

	rooms.Look({0, 200, 40}, {0, 1200, 40});
	for (int view = 0; view < 2; ++view) // within the same millisecond
	{
		rooms.Draw();
		EXPECT_EQ(ListVisibleScenes(), "third second first ");
		EXPECT_PRED2(LooksLike, GXPeekPixel(320, 228), Rooms::BLUE);
		EXPECT_PRED2(LooksLike, GXPeekPixel(360, 228), Rooms::GREEN);
		EXPECT_PRED2(LooksLike, GXPeekPixel(500, 228), Rooms::RED);
	}
	EXPECT_EQ(inLine.drawn, 2);
	EXPECT_EQ(inCorner.drawn + shutIn.drawn, 0);

	rooms.Look({-80, 350, 40}, {0, 400, 40}); // the two doors are not in line from here
	rooms.Draw();
	EXPECT_EQ(ListVisibleScenes(), "second first ");
	rooms.Look({0, 200, 40}, {0, 0, 40});
	rooms.Draw();
	EXPECT_EQ(ListVisibleScenes(), "first ");
}

// Whatever a ray from the eye meets must lie in a scene that is drawn at that pixel: from anywhere, also from right in
// a doorway, and also when a scene is reached through a narrow opening first and a wide one later.
TEST(Level, LeavesNoHoleAtAnyPortal)
{
	Rooms rooms;
	rooms.AddDoorway(rooms.first, rooms.second, {-25, 400, 0}, {25, 400, 80});
	rooms.first.GetPortals()[0]->SetLocalCorners({{{-2, 0, -2}, {-2, 0, 2}, {2, 0, 2}, {2, 0, -2}}});
	for (PortalNode *portal : rooms.first.GetPortals())
		portal->SetOppositeFace(rooms.second.GetPortals()[0]);
	for (PortalNode *portal : {rooms.second.GetPortals()[0], rooms.second.GetPortals()[2]})
		portal->SetOppositeFace(rooms.first.GetPortals()[1]);
	HalvecsViewPort &view = rooms.GetView();
	KRVisibilityList visible;
	KRSeedRand(1);

	for (int pose = 0; pose < 600; ++pose)
	{
		const float y = pose % 3 == 0 ? 400 : pose % 3 == 1 ? RandomBetween(392, 408) : RandomBetween(50, 1150);
		const KRVECTOR3 eye = {RandomBetween(-20, 20), y, RandomBetween(10, 70)};
		KRSceneContainer *scene = rooms.GetLevel().GetSceneAt(y == 400 ? pose % 2 : uint32_t(y / 400));
		rooms.Look(eye, eye + YawDirection(RandomBetween(0, 360)) + WORLD_UP * RandomBetween(-1, 1), scene);
		visible.Build(rooms.GetLevel(), view, {});
		for (int ray = 0; ray < 200; ++ray)
		{
			const float across = RandomBetween(0.001f, 0.999f), down = RandomBetween(0.001f, 0.999f);
			const KRVECTOR3 way = view.GetVectorFromScreenPoint(across, down).vDirection * 2000;
			const auto hit = gEnvironment->SphereIntersectsTerrain(scene, {eye, way, 0, SWEEP_SHOT});
			ASSERT_TRUE(hit || y == 400) << pose;
			if (!hit || !hit->scene)
				continue; // along the very seam between two walls
			ASSERT_TRUE(visible.Contains(hit->scene)) << pose;
			const KRVIEWPORT region = hit->scene->GetClipper().GetViewport();
			const float x = across * 640 - float(region.x), top = down * 456 - float(region.y);
			ASSERT_TRUE(x >= 0 && x <= float(region.width) && top >= 0 && top <= float(region.height)) << pose;
		}
	}
}

TEST(Level, AScissorEndsWithTheNextViewport)
{
	TestPicture picture;
	picture.m_pRenderer->SetScissor({0, 0, 10, 10});
	picture.m_pRenderer->SetViewport(picture.m_pRenderer->GetViewport()); // also with the same one
	picture.m_pRenderer->SetClearColor(255, 1, 99, 3);
	picture.m_pRenderer->Clear(true, true);
	EXPECT_PRED2(LooksLike, picture.Middle(), (GXColor{1, 99, 3, 255}));
}

TEST(Level, SweepsGoThroughDoorwaysAndMeetWhatIsNearest)
{
	Rooms rooms;
	const KRVECTOR3 start = {0, 200, 40}, move = {0, 2000, 0};
	const auto sweep = [&](uint32_t mask, const Node *ignore = nullptr) {
		return gEnvironment->SphereIntersectsAnything(&rooms.first, {start, move, 2, mask, ignore});
	};

	const auto wall = sweep(SWEEP_SHOT), portal = sweep(SWEEP_PICKABLE);
	ASSERT_TRUE(wall && portal);
	EXPECT_EQ(wall->scene, &rooms.third);
	EXPECT_NEAR(wall->point.y, 1200, 0.01f);
	EXPECT_EQ(portal->node, rooms.first.GetPortals()[0]);
	EXPECT_FALSE(sweep(SWEEP_COLLIDEABLE)) << "an empty doorway stops nobody who has not asked for it";

	const struct
	{
		const char *where;
		float y;
		KRSceneContainer &scene;
	} BODIES[] = {{"before the door", 300, rooms.first},
	              {"behind two doors", 1000, rooms.third},
	              {"reaching out of the next room", 405, rooms.second}};
	for (const auto &body : BODIES)
	{
		Ball &ball = rooms.Add<Ball>("ball", {0, body.y, 40}, &body.scene);
		const auto hit = sweep(SWEEP_SHOT), behind = sweep(SWEEP_SHOT, &ball);
		ASSERT_TRUE(hit && behind) << body.where;
		EXPECT_EQ(hit->node, &ball) << body.where;
		EXPECT_NEAR(start.y + move.y * hit->fraction, body.y - 17, 0.01f) << body.where;
		EXPECT_EQ(behind->node, nullptr) << body.where;
		delete &ball;
	}
}

TEST(Level, TerrainAnswersInTheWorldWhereverItsSceneIsPut)
{
	TestScene scene;
	const Node &node = scene.Add<Ball>("ball", {1, 2, 3});
	scene.GetScene().SetMatrix(RotationZ(1) * Translation({0, 0, 50}), true);
	EXPECT_NEAR(node.GetPos().z, 53, 0.01f);

	float height = 0;
	EXPECT_TRUE(scene.GetScene().GetTerrainHeight({100, 100, 45}, &height));
	EXPECT_NEAR(height, 50, 0.01f);
	EXPECT_FALSE(scene.GetScene().GetTerrainHeight({100, 100, -50}, &height));
	EXPECT_EQ(height, KRSceneContainer::NO_TERRAIN);
}

TEST(Level, NodesChangeSceneOnlyThroughAnOpening)
{
	Rooms rooms;
	Node &node = rooms.Add<Ball>("ball", {0, 390, 40});
	const struct
	{
		KRVECTOR3 to;
		KRSceneContainer &then;
	} STEPS[] = {{{0, 399.999f, 40}, rooms.first}, {{0, 400, 40}, rooms.second}, {{0, 410, 40}, rooms.second},
	             {{0, 390, 40}, rooms.first},      {{60, 390, 40}, rooms.first}, {{60, 410, 40}, rooms.first}};
	for (const auto &step : STEPS)
	{
		node.SetPos(step.to);
		rooms.Step();
		EXPECT_EQ(node.GetScene(), &step.then) << step.to.x << ' ' << step.to.y;
	}
}

TEST(Level, PortalsLinkOnceAndCanBringASceneAlong)
{
	TestScene scene;
	KRSceneContainer &cellar = scene.AddScene("cellar", {-50, 0, 0}, {50, 100, 100});
	const PortalNode::Corners corners = {{{-1, 0, -1}, {1, 0, -1}, {1, 0, 1}, {-1, 0, 1}}};
	PortalNode &out = scene.GetScene().AddPortal("out", corners, RotationZ(PI) * Translation({0, 500.5f, 0}));
	PortalNode &in = cellar.AddPortal("in", corners, {});
	PortalNode &far = scene.GetScene().AddPortal("far", corners, Translation({900, 0, 0}));
	cellar.SetMatrix(Translation({0, 500, 0}), false);

	scene.Command("env.fixportals(); env.fixportals()");
	EXPECT_EQ(out.GetOppositeFace(), &in);
	EXPECT_EQ(in.GetSceneBehind(), &scene.GetScene());
	EXPECT_EQ(far.GetOppositeFace(), nullptr);
	EXPECT_NEAR(in.CalculateDistanceToFace({4, 504, 0}), 5, 0.001f);

	scene.Command("far.linktoportal(in)");
	EXPECT_EQ(far.GetSceneBehind(), &cellar);
	EXPECT_LT(Distance(in.GetPos(), far.GetPos()), 0.01f);
	EXPECT_NEAR(Dot(in.GetFaceNormal(), far.GetFaceNormal()), -1, 0.001f);
	EXPECT_EQ(out.GetOppositeFace(), nullptr);

	scene.Command("env.writesceneinfo()");
	EXPECT_EQ(ReadWholeFile(scene.m_Save / "data/SceneInfo.txt"),
	          "<scenes>\nfield\ncellar\n</scenes>\n<portallinks>\nfield->\t\tout->\t\tNULL\n"
	          "field->\t\tfar->\t\tcellar\ncellar->\t\tin->\t\tfield\n</portallinks>\n");
}

TEST(Level, SearchesAndBlastsReachTheNextSceneOnceAndNoFarther)
{
	Rooms rooms;
	rooms.AddDoorway(rooms.first, rooms.second, {50, 400, 50}, {70, 400, 70});
	const Ball &here = rooms.Add<Ball>("here", {0, 300, 40});
	const Ball &next = rooms.Add<Ball>("next", {0, 500, 40}, &rooms.second);
	const Ball &beyond = rooms.Add<Ball>("beyond", {0, 900, 40}, &rooms.third);

	const auto find = [&](float radius, int32_t room, NodeClassMask exclude)
	{
		std::vector<Node *> nodes(room);
		NodeList list = {nodes.data(), room, 0};
		rooms.first.BuildNodeListInSphere(here.GetPos(), radius, &list, NODECLASS_TREE | NODECLASS_LIGHT, exclude, 0,
		                                  true, false);
		return std::vector<const Node *>(nodes.begin(), nodes.begin() + list.count);
	};
	EXPECT_EQ(find(1000, 8, 0), (std::vector<const Node *>{&here, &next}));
	EXPECT_EQ(find(100, 8, 0), std::vector<const Node *>{&here});
	EXPECT_EQ(find(1000, 1, 0), std::vector<const Node *>{&here});
	EXPECT_TRUE(find(1000, 8, NODECLASS_BONE).empty());

	EXPECT_TRUE(rooms.first.ApplyShockWave({.vOrigin = here.GetPos(), .vDirection = {}, .fRange = 1000}));
	EXPECT_FALSE(rooms.first.ApplyShockWave({.vOrigin = beyond.GetPos(), .vDirection = {}, .fRange = 100}));
	EXPECT_EQ(std::tie(here.blasts, next.blasts, beyond.blasts), std::tuple(1, 1, 0));
}

TEST(Level, APointBelongsToTheFloorThatOneStandsOnThere)
{
	// It holds the points with an x up to its width.
	struct Floor : WalkingSpace
	{
		Floor(int32_t number, float z, float across) : id(number), height(z), width(across)
		{
			SetScene(&TestScene::GetScene());
		}
		int32_t GetID() const override { return id; }
		const char *GetName() const override { return ""; }
		float GetFloorHeight() const override { return height; }
		bool IsInReach(KRVECTOR3 point) const override { return point.x < 500; }
		bool PointInsideSpace(KRVECTOR3 point) const override { return point.x < width; }
		void PlaceObstacles(const KRMATRIX &) override {}
		void Render() const override {}

		int32_t id;
		float height, width;
	};
	TestScene scene;
	const Floor ground(0, 0, 100), landing(1, 50, 200);
	const std::pair<KRVECTOR3, int32_t> POINTS[] = {
	    {{0, 0, 5}, 0}, {{0, 0, 45}, 1}, {{150, 0, 24}, 1}, {{150, 0, 5}, 0}, {{600, 0, 5}, -1}};
	for (const auto &[point, id] : POINTS)
		EXPECT_EQ(scene.GetScene().GetObstacleSpaceID(point), id) << point.x << ' ' << point.z;
}

TEST(Environment, BuildsNodesFromScriptsAndHandsOnWhatItDoesNotKnow)
{
	Rooms rooms;
	rooms.PutAsset("nod", "marker", "env.addnode(bone, \"\")\nenv.pos(1, 2, 3)\n");
	rooms.PutAsset("nod", "nothing", "env.pos(7, 7, 7)\n");
	rooms.Command("env.loadnode(marker, marker1, third); env.addnode(bone, other, ignored, second)");

	const Node *marker = rooms.GetLevel().GetNode("MARKER1");
	ASSERT_TRUE(marker);
	EXPECT_EQ(marker->GetPos(), KRVECTOR3(1, 2, 3));
	EXPECT_EQ(marker->GetScene(), &rooms.third);
	EXPECT_EQ(marker->GetNodeFile(), "marker");
	EXPECT_TRUE(rooms.second.GetNode("other"));
	EXPECT_EQ(gCommander->LoadNode("nothing", "none"), nullptr) << "and not the node that was made before";

	rooms.Command("env.addnode(nosuchclass, none)");
	EXPECT_EQ(gEnvironment->HandleCommand("pos", nullptr, 0, nullptr), 1);
	EXPECT_EQ(gEnvironment->HandleCommand("{", nullptr, 0, nullptr), 0);
}

TEST(Environment, FogAndNightVisionColourThePictureButNotTheHUD)
{
	Rooms rooms;
	rooms.Look({0, 200, 40}, {0, 1200, 40});
	rooms.Command("env.skyfog(0.5); env.skyfogcolor(90, 90, 90); env.skyfogparams(10, 200); env.skyfogparams(5, 5)");
	rooms.Draw();
	EXPECT_PRED2(LooksLike, GXPeekPixel(320, 228), (GXColor{90, 90, 90, 255}));
	EXPECT_FALSE(gKRRenderer->GetFogActive());

	rooms.Look({0, 600, 40}, {100, 600, 40}, &rooms.second);
	rooms.Command("env.skyfog(0); env.setattenuationcolor(0.1, 0.1, 0.1)");
	rooms.Draw();
	EXPECT_PRED2(LooksLike, GXPeekPixel(320, 228), (GXColor{0, 20, 0, 255}));
	rooms.GetView().ToggleNightvision(true);
	rooms.Draw();
	EXPECT_PRED2(LooksLike, GXPeekPixel(320, 228), (GXColor{0, 255, 0, 255}));
}

TEST(Environment, ASceneGoesOnlyWhenItsRefreshIsOverAndTheCameraMovesOut)
{
	struct Saboteur : Ball
	{
		int32_t Refresh(KRAbsoluteTime now) override
		{
			TestScene::Command("env.delocttree(second)");
			return Ball::Refresh(now);
		}
	};
	Rooms rooms;
	rooms.Look({0, 600, 40}, {0, 0, 40}, &rooms.second);
	const Handle<Node> saboteur = &rooms.Add<Saboteur>("saboteur", {}, &rooms.second);
	Ball lent;
	lent.SetFlag(NODE_OWNED_BY_OTHER, true);
	lent.SetScene(&rooms.second);
	rooms.Draw();

	rooms.Run(0.1f);
	EXPECT_FALSE(saboteur);
	EXPECT_EQ(lent.GetScene(), nullptr);
	EXPECT_EQ(gCamera->GetScene(), &rooms.first);
	rooms.Look({0, 200, 40}, {0, 1200, 40});
	rooms.Draw();
	EXPECT_EQ(ListVisibleScenes(), "first ");
}
