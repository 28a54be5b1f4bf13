/*
 * Steps small scenes, steers the cameras by script commands or by the player's camera type, and
 * compares where they end up and what they see with figures worked out beforehand. Each test
 * builds its own scene and reads the result mostly through gCamera, which changes when the view
 * gets another camera. A change of focus or camera type therefore needs a step before gCamera is
 * looked at.
 */
#include "engine/scene/cameras/AnimatedCameraNode.h"
#include "engine/scene/cameras/CameraManager.h"
#include "engine/scene/cameras/DeathCameraNode.h"
#include "engine/scene/cameras/PlayerCameras.h"
#include "engine/scene/level/tests/Rooms.h"
#include "tests/PlainCharacter.h"

#include <algorithm>
#include <set>

namespace
{
// Position and camera type are set before the focus, and the step gives the manager its chance to
// hand over the camera, so that gCamera is the asked one on return.
PlainCharacter &AddPlayer(TestScene &scene, KRVECTOR3 feet, CameraType type)
{
	auto &player = scene.Add<PlainCharacter>("player");
	player.StandAt(feet);
	player.SetCameraType(type);
	scene.GetView().SetFocusNode(&player);
	scene.Step();
	return player;
}
} // namespace

TEST(FreeCamera, FliesWhereItIsSteeredAndFindsItsScene)
{
	Rooms rooms;
	rooms.Look({0, 300, 40}, {0, 1200, 40});
	rooms.Command("gcamera.faster(); gcamera.immf(1)");
	rooms.Run(1);
	// One second takes it from y 300 to y 500, which is 200 units a second; the sideways flight
	// below covers the same distance along x.
	EXPECT_LT(Distance(gCamera->GetPos(), {0, 500, 40}), 0.1f);
	EXPECT_EQ(gCamera->GetScene(), &rooms.second);

	rooms.Command("gcamera.immf(0); gcamera.immr(1)");
	rooms.Run(1);
	EXPECT_LT(Distance(gCamera->GetPos(), {200, 500, 40}), 0.1f);
	EXPECT_EQ(gCamera->GetScene(), &rooms.closed) << "through the wall";

	// After move(0) the camera must not rise although immu(1) asks for it. The pitch is expected
	// to stop at straight down. 157.08 is a hundred times a quarter turn in radians, and the up
	// vector ends along x, a quarter turn from the first heading along y.
	rooms.Command("gcamera.immr(0); gcamera.move(0); gcamera.immu(1); gcamera.impi(500); gcamera.imya(157.08)");
	rooms.Run(0.1f);
	EXPECT_NEAR(gCamera->GetPos().z, 40, 0.01f);
	EXPECT_LT(Distance(gCamera->GetViewVector(), -WORLD_UP), 0.01f);
	EXPECT_LT(Distance(gCamera->GetUpVector(), {1, 0, 0}), 0.01f) << "it does not tip over";
}

TEST(Camera, AShakeSwingsBackAndDiesDown)
{
	TestScene scene;
	// The wave starts at the camera itself, so distance takes nothing from it. The minimum below
	// zero proves the swing to the other side, and after 240 steps hardly anything may be left.
	gCamera->ApplyShockWave({.vOrigin = gCamera->GetPos(), .vDirection = {}, .fForce = 30, .fRange = 100});
	float least = 0, most = 0;
	for (int frame = 0; frame < 240; ++frame)
	{
		scene.Step();
		least = std::min(least, gCamera->GetShakeAngles().x);
		most = std::max(most, gCamera->GetShakeAngles().x);
	}
	EXPECT_EQ(most, 0.5f);
	EXPECT_LT(least, 0);
	EXPECT_LT(Length(gCamera->GetShakeAngles()), 0.001f);
}

TEST(CameraManager, AViewHasTheCameraThatItsFocusAsksForAndOutlivesTheLevel)
{
	Rooms rooms;
	// Set once, on the camera from before the player came; each camera that takes over in the loop
	// must have the same speed.
	gCamera->SetSpeed(250);
	PlainCharacter &player = AddPlayer(rooms, {0, 200, 0}, CAMERA_FIRST_PERSON);
	// First person comes last because the position check after the loop needs that camera.
	for (const CameraType type : {CAMERA_THIRD_PERSON, CAMERA_OVERHEAD, CAMERA_MOUSE_LOOK, CAMERA_FIRST_PERSON})
	{
		player.SetCameraType(type);
		rooms.Step();
		EXPECT_EQ(gCamera->GetCameraType(), type);
		EXPECT_EQ(gCamera, rooms.GetView().GetCamera());
		EXPECT_EQ(gCamera->GetSpeed(), 250);
	}
	EXPECT_EQ(gCamera->GetPos(), player.GetFirstPersonCameraPos());

	player.StandAt({210, 600, 0});
	player.SetScene(&rooms.closed);
	rooms.Step();
	EXPECT_EQ(gCamera->GetScene(), &rooms.closed) << "also when nobody tells it";

	player.SetCameraType(CAMERA_FREE);
	rooms.Step();
	// The dump takes the player away, and the focus with it, but the view must keep this very
	// camera and still be able to draw.
	const Handle<BaseCameraNode> free = gCamera;
	rooms.Step();
	gEnvironment->DumpEnvironment();
	rooms.Step();
	rooms.Draw();
	EXPECT_EQ(rooms.GetView().GetFocusNode(), nullptr);
	EXPECT_EQ(gCamera, free.Get());
}

TEST(ThirdPersonCamera, IsTowedWithinItsLimitsAndStopsAtWalls)
{
	TestScene scene;
	PlainCharacter &player = AddPlayer(scene, {}, CAMERA_THIRD_PERSON);
	const KRVECTOR3 target = player.GetFloatBoneWorldPos() + WORLD_UP * 30;
	// Puts the camera at an offset from the target, lets one step correct it, and returns the
	// offset that is left.
	const auto from = [&](KRVECTOR3 offset)
	{
		gCamera->Place(Translation(target + offset));
		scene.Step();
		return gCamera->GetPos() - target;
	};
	// From about 504 away it is pulled in to 300 with its height of 60 kept, which leaves
	// sqrt(90000 - 3600), about 294, along y. The next offset is 200 long already; its height is
	// cut from 120 to 100 and the length kept, so x grows from 160 to about 173.
	EXPECT_LT(Distance(from({0, 500, 60}), {0, std::sqrt(300.0f * 300 - 60 * 60), 60}), 0.1f);
	EXPECT_LT(Distance(from({160, 0, 120}), {std::sqrt(200.0f * 200 - 100 * 100), 0, 100}), 0.1f);
	EXPECT_LT(Distance(gCamera->GetViewVector(), Normalized(target - gCamera->GetPos())), 0.001f);

	scene.AddWall({-500, 100, 0}, {500, 110, 500});
	// Adding target.y turns the offset back into a world position: 10.25 short of the wall's near
	// face at 100.
	EXPECT_NEAR(from({0, 60, 60}).y + target.y, 89.75f, 0.1f);
	scene.Command("gcamera.min(20); gcamera.max(40)"); // less than its least height
	// The offset is about 117 long, and the greatest distance of 40 must win over the least
	// height.
	EXPECT_NEAR(Length(from({-100, 0, 60})), 40, 0.1f);
}

TEST(OverheadCamera, HangsOverItsFocusBetweenTwoHeights)
{
	TestScene scene;
	const PlainCharacter &player = AddPlayer(scene, {30, 40, 0}, CAMERA_OVERHEAD);
	const auto after = [&](const char *line, float seconds)
	{
		scene.Command(line);
		scene.Run(seconds);
		return gCamera->GetPos() - player.GetPos();
	};
	// immb(1) still holds during the second line, so the camera goes on from 250 up to the new
	// maximum of 300. The third line reverses it, and it must come to rest at 150.
	EXPECT_LT(Distance(after("gcamera.immb(1)", 1), {0, 0, 250}), 1);
	EXPECT_LT(Distance(after("gcamera.max(300)", 1), {0, 0, 300}), 0.1f);
	EXPECT_LT(Distance(after("gcamera.immb(0); gcamera.immf(1)", 2), {0, 0, 150}), 0.1f);
	EXPECT_LT(gCamera->GetViewVector().z, -0.99f);
}

TEST(Camera, ItsFrustumHoldsWhatIsSeenAndALittleBehindTheEye)
{
	TestScene scene;
	scene.Look({0, 0, 60}, {0, 100, 60});
	scene.Draw();
	// One point for each plane, in the order of GetPlanes: above, left, below, right, behind the
	// eye and beyond the far clip of 50000. The view runs along y, so x points to the right.
	const KRVECTOR3 outside[] = {{0, 100, 300},  {-300, 100, 60}, {0, 100, -200},
	                             {300, 100, 60}, {0, -6, 60},     {0, 1e5f, 60}};
	for (size_t i = 0; const KRPLANE &plane : gCamera->GetPlanes())
	{
		EXPECT_GT(SignedDistance(plane, {0, 100, 60}), 0) << i;
		EXPECT_LT(SignedDistance(plane, outside[i]), 0) << i;
		++i;
	}
	// The near plane lies behind the eye: 6 units back is outside, 3 units back still inside.
	EXPECT_GT(SignedDistance(gCamera->GetPlanes()[4], {0, -3, 60}), 0);
}

TEST(DeathCamera, LooksDownThenAtTheKillerThenFadesAndGivesTheLensBack)
{
	Rooms rooms;
	auto &player = rooms.Add<BoneNode>("player", {0, 200, 10});
	player.SetCameraType(CAMERA_DEATH);
	rooms.GetView().SetFocusNode(&player);
	rooms.Step();
	Node &killer = rooms.Add<BoneNode>("killer", player.GetPos() + KRVECTOR3{0, 700, 0});
	const float before = rooms.GetView().GetFOVX();
	static_cast<DeathCameraNode *>(gCamera)->ShowDeath(player, &killer);
	rooms.Run(0.5f);
	EXPECT_NEAR(gCamera->GetPos().z, 115, 0.1f) << "under the ceiling";
	EXPECT_LT(gCamera->GetViewVector().z, -0.9f);

	// The camera is still looking down at this moment. It must turn along y, to where the killer
	// stood, without the node.
	delete &killer;
	rooms.Run(1);
	rooms.Draw();
	EXPECT_GT(gCamera->GetViewVector().y, 0.99f);
	EXPECT_NEAR(Degrees(rooms.GetView().GetFOVX()), 11.4f, 0.1f);
	EXPECT_PRED2(LooksLike, GXPeekPixel(320, 228), Rooms::BLUE);
	rooms.Run(1.1f);
	rooms.Draw();
	// The same pixel that showed the blue wall is now nearly dark.
	EXPECT_LT(GXPeekPixel(320, 228).b, 50);

	// Without the player the view loses its focus, and the horizontal angle from before the death
	// must return.
	delete &player;
	rooms.Step();
	EXPECT_NEAR(rooms.GetView().GetFOVX(), before, 0.001f);
}

TEST(AnimatedCamera, MakesItsRoundThroughTheVillageAndWritesDownTheFrames)
{
	TestScene scene(TestScene::EMPTY);
	ASSERT_EQ(gEnvironment->LoadScenario("village"), 0);
	// Drops what loading may have queued, so that only the commands below act on the view.
	gCommander->ClearEventQueue();
	scene.Command("mainview.acam()");
	scene.Step();
	const auto *camera = dynamic_cast<AnimatedCameraNode *>(gCamera);
	ASSERT_TRUE(camera);

	scene.Command("gcamera.benchmark(\"../round\")");
	std::set<const KRSceneContainer *> visited;
	while (camera->IsPlaying())
	{
		scene.Step();
		visited.insert(camera->GetScene());
		float ground = 0;
		// The terrain is asked of the scene that the camera claims to be in. Had it flown through
		// a portal without changing scene, there would be no ground below it there.
		ASSERT_TRUE(camera->GetScene()->GetTerrainHeight(camera->GetPos(), &ground)) << "it has missed a portal";
	}
	EXPECT_GT(visited.size(), 1u) << "it looks into a house";
	EXPECT_EQ(camera->GetScene(), &scene.GetScene());
	const std::string results = ReadWholeFile(scene.m_Save / "data/round.txt");
	ASSERT_TRUE(results.starts_with("Benchmark Results\n\tTime = "));
	// The 6 skips the text "fps = ", and stof stops by itself after the number.
	EXPECT_NEAR(std::stof(results.substr(results.find("fps = ") + 6)), 60, 0.1f);
}
