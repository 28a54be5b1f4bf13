/*
 * Checks the posing of a skinned figure against the puppet's formula: clips on legs and torso,
 * fades, aiming, recoil, faces, arms that reach, skins, root motion, events and damaged files. The
 * usual course is to set a slot at a time, call Refresh for a later time and compare bones, since
 * a pose changes with Refresh and not with the setters. Times are given by hand in milliseconds,
 * so nothing depends on a clock. The event tests drive a Pose directly and empty its queue into a
 * Recorder; the file tests replace one asset at a time and load afresh.
 */
#include "engine/mesh/SkinnedMultiMesh.h"

#include "engine/collision/Collision.h"
#include "engine/foundation/Complaint.h"
#include "engine/mesh/Mesh.h"
#include "engine/mesh/Skin.h"
#include "engine/mesh/tests/Puppet.h"
#include "engine/render/geometry/VertexBuffer.h"
#include "engine/script/tests/ScriptFixture.h"
#include "tests/Damage.h"

#include <algorithm>

using namespace Puppet;

namespace
{

constexpr bool LOWER = false, UPPER = true;

KRScaledTime At(int milliseconds)
{
	return KRScaledTime(milliseconds);
}

// The greatest of the distances between the axes and between the positions, the latter divided by
// 10. A limit of 1e-3 thus allows 0.01 units or about a thousandth of a radian.
float GetDifference(const KRMATRIX &a, const KRMATRIX &b)
{
	float difference = Distance(a.GetPos(), b.GetPos()) / 10; // a limb's length
	for (int row = 0; row < 3; ++row)
		difference = std::max(difference, Distance(a.GetRow(row), b.GetRow(row)));
	return difference;
}

KRMATRIX WithoutPosition(KRMATRIX matrix)
{
	matrix.SetPos({});
	return matrix;
}

struct SkinnedMultiMeshTest : testing::Test
{
	SkinnedMultiMeshTest() { EXPECT_TRUE(mesh.LoadSkinnedMesh("puppet")); }

	void PlayWhole(int32_t slot, int milliseconds = 0, float blend = 0)
	{
		for (bool upper : {LOWER, UPPER})
			EXPECT_EQ(mesh.SetAnimationSlot(slot, At(milliseconds), blend, upper), 0);
	}
	// Bones are kept in the model's axes as local * parent, so the parent's inverse on the right
	// leaves the local part. The bone must have a parent.
	KRMATRIX GetLocal(int32_t bone) const
	{
		return mesh.GetBoneNodeLocalMat(bone) * Inverse(mesh.GetBoneNodeLocalMat(mesh.GetBoneByID(bone)->parent));
	}
	// The name must be exactly that of a joint of MakeSkeleton, for what is found is used without
	// a check.
	static KRMATRIX GetLocal(const char *clip, const char *joint, float seconds)
	{
		static const std::vector<GltfJoint> JOINTS = MakeSkeleton().joints;
		return GetMovement(clip, *std::ranges::find(JOINTS, joint, &GltfJoint::name), seconds);
	}

	// The assets must stand before the mesh: its files and managers have to be there when the
	// constructor loads it, and must outlive it.
	ModelAssets assets;
	SkinnedMultiMesh mesh;
};

// ---- Poses

TEST_F(SkinnedMultiMeshTest, PosesLegsAndTorsoFromTwoClipsAsTheSlowWayDoes)
{
	mesh.SetAnimationSlot(WALK, At(100), 0, LOWER);
	mesh.SetAnimationSlot(RELOAD, At(300), 0, UPPER, 0.1f);
	for (int now : {300, 417, 1050, 1190, 2777})
	{
		mesh.Refresh(At(now));
		// The walk began at 100. The reload was set at 300 but 0.1 s into the clip, so it counts
		// from 200, and being played once it stays at 1 s: at 1190 it is at 0.99, at 2777 at its
		// end.
		const float legs = float(now - 100) / 1000, torso = std::min(float(now - 200) / 1000, 1.0f);
		const KRMATRIX hip = GetLocal("walk", "Rig.Bip01_Pelvis", legs);
		// The hip's height is taken out of the pose, so the pelvis lies at height 0 and the ground
		// bone as far below it as the hip was high.
		const KRMATRIX pelvis = hip * Translation({0, 0, -hip.GetPos().z});
		KRMATRIX hand;
		// From the hand up to the spine. "twist" is no bone, but its movement must still be found
		// in the chest.
		for (const char *joint : {"hand", "forearm", "arm", "chest", "twist", "spine"})
			hand = hand * GetLocal("reload", joint, torso);

		EXPECT_LT(GetDifference(mesh.GetBoneNodeLocalMat(THIGH), GetLocal("walk", "thigh", legs) * pelvis), 0.01f)
		    << now;
		EXPECT_LT(GetDifference(mesh.GetBoneNodeLocalMat(HAND), hand * pelvis), 0.02f) << now;
		EXPECT_LT(GetDifference(mesh.GetBoneNodeLocalMat(FLOAT), Translation({0, 0, -hip.GetPos().z})), 0.01f) << now;
	}
}

TEST_F(SkinnedMultiMeshTest, FadesFromWhatItShowedWithoutAJump)
{
	PlayWhole(IDLE, 0, 0.2f); // the first is there at once
	mesh.Refresh(At(100));
	const KRMATRIX old = GetLocal("idle", "arm", 0.1f);
	EXPECT_LT(GetDifference(GetLocal(ARM), old), 1e-3f);

	mesh.SetAnimationSlot(RELOAD, At(100), 0.4f, UPPER);
	mesh.Refresh(At(200));
	const KRMATRIX wanted = GetLocal("reload", "arm", 0.1f);
	KRQUATERNION from, to, between;
	QuatRotationMatrix(&from, &old);
	QuatRotationMatrix(&to, &wanted);
	// 100 ms of a fade of 400 ms are over, hence 0.25. The fade starts from the pose last shown,
	// the idle at 0.1 s, and not from an idle that runs on; the legs, which have no fade, are at
	// 0.2 s.
	QuatSlerp(&between, &from, &to, 0.25f);
	EXPECT_LT(GetDifference(GetLocal(ARM), ToMatrix({between, old.GetPos()})), 2e-3f);
	EXPECT_LT(GetDifference(GetLocal(THIGH), GetLocal("idle", "thigh", 0.2f)), 1e-3f);

	// A fade that breaks into another has to start from the mixture on show. With no time gone by
	// nothing may move, and after its 0.1 s the kick is there whole.
	const KRMATRIX midway = GetLocal(ARM);
	mesh.SetAnimationSlot(KICK, At(200), 0.1f, UPPER);
	mesh.Refresh(At(200));
	EXPECT_LT(GetDifference(GetLocal(ARM), midway), 1e-4f);
	mesh.Refresh(At(300));
	EXPECT_LT(GetDifference(GetLocal(ARM), GetLocal("kick", "arm", 0.1f)), 1e-3f);
}

TEST_F(SkinnedMultiMeshTest, ALoopThatIsSetAgainRunsOnAndTheOtherHalfJoinsIt)
{
	mesh.SetAnimationSlot(WALK, At(0), 0, LOWER);
	mesh.Refresh(At(300));
	// The legs play this loop already and must not start again, and the torso takes over their
	// time: both are at 0.4 s, not at 0.1. Only the explicit restart below sets the torso back.
	PlayWhole(WALK, 300);
	mesh.Refresh(At(400));
	EXPECT_LT(GetDifference(GetLocal(THIGH), GetLocal("walk", "thigh", 0.4f)), 1e-3f);
	EXPECT_LT(GetDifference(GetLocal(ARM), GetLocal("walk", "arm", 0.4f)), 1e-3f);

	mesh.RestartCurrentAnimationSlot(WALK, UPPER, At(400));
	mesh.Refresh(At(500));
	EXPECT_LT(GetDifference(GetLocal(ARM), GetLocal("walk", "arm", 0.1f)), 1e-3f);
}

TEST_F(SkinnedMultiMeshTest, TurnsChestAndHeadByExactlyTheAnglesOfTheAim)
{
	PlayWhole(IDLE);
	mesh.Refresh(At(100));
	// A copy without the aim, at the same moment of the same clip, so that the clip drops out of
	// the comparison.
	const SkinnedMultiMesh straight(mesh);
	mesh.SetUpperBodyTwistAndPitch(90, 30, 0);
	mesh.SetHeadYawPitchRoll(-20, 0, 10);
	mesh.Refresh(At(100));

	const auto getTurn = [&](int32_t bone)
	{ return WithoutPosition(Inverse(straight.GetBoneNodeLocalMat(bone)) * mesh.GetBoneNodeLocalMat(bone)); };
	// The figure looks along -Y. The pitch lifts that to (0, -0.866, 0.5), and the turn about Z
	// then brings it to (0.866, 0, 0.5). The order matters: turned first, it would be tilted about
	// the wrong axis.
	const KRMATRIX aim = RotationX(Radians(-30)) * RotationZ(Radians(90));
	EXPECT_LT(Distance(TransformDirection({0, -1, 0}, getTurn(HAND)), {0.866f, 0, 0.5f}), 1e-3f); // left and up
	EXPECT_LT(GetDifference(getTurn(CHEST), aim), 1e-4f);
	// The head's own roll and yaw come first and are then carried along by the aim of the chest.
	EXPECT_LT(GetDifference(getTurn(HEAD), RotationY(Radians(10)) * RotationZ(Radians(-20)) * aim), 1e-4f);
	EXPECT_LT(GetDifference(getTurn(THIGH), {}), 1e-5f);
}

TEST_F(SkinnedMultiMeshTest, BlendsATurnIntoABoneAboutTheModelsAxesOrItsOwn)
{
	constexpr float HALF = 0.70710678f;
	mesh.SetBoneBlendQuat(SPINE, {0, 0, HALF, HALF});
	mesh.SetBoneBlendPercent(SPINE, 1);
	// Both quaternions are quarter turns, about Z and about Y. The arm's counts by half, so the
	// gun turns by 45 degrees.
	mesh.SetBoneBlendQuat(ARM, {0, HALF, 0, HALF});
	mesh.SetBoneBlendPercent(ARM, 0.5f);
	mesh.SetBoneBlendPercent(BONES, 1); // ignored
	const KRMATRIX turret = RotationZ(Radians(90)), gun = RotationY(Radians(45));

	mesh.Refresh(At(0));
	// Matrices act from left to right: about the model's axes the gun's turn comes after the
	// turret's, about the bone's own axes before it.
	EXPECT_LT(GetDifference(WithoutPosition(mesh.GetBoneNodeLocalMat(HAND)), turret * gun), 1e-4f);
	mesh.SetBoneBlendRotIsLocal(ARM, true);
	mesh.Refresh(At(0));
	EXPECT_LT(GetDifference(WithoutPosition(mesh.GetBoneNodeLocalMat(HAND)), gun * turret), 1e-4f);
}

TEST_F(SkinnedMultiMeshTest, AddsTheRecoilToWhateverTheTorsoPlays)
{
	PlayWhole(WALK);
	// At a pitch of 60 the second slot must be chosen. The first has no clip and the third is no
	// slot, so a wrong choice would add no recoil.
	mesh.SetFireAnimations(NO_CLIP, KICK, -1);
	mesh.SetUpperBodyTwistAndPitch(0, 60, 0);
	mesh.Fire(At(200));
	mesh.Refresh(At(300));
	// The recoil is what the kick has changed since its own first moment, put in front of the
	// walk's pose. The slot of the torso stays that of the walk, and 0.3 s after the shot the kick
	// of 0.2 s has left no trace.
	const KRMATRIX kick = WithoutPosition(GetLocal("kick", "hand", 0.1f) * Inverse(GetLocal("kick", "hand", 0)));
	EXPECT_LT(GetDifference(GetLocal(HAND), kick * GetLocal("walk", "hand", 0.3f)), 1e-3f);
	EXPECT_LT(GetDifference(GetLocal(THIGH), GetLocal("walk", "thigh", 0.3f)), 1e-3f);
	EXPECT_EQ(mesh.GetUpperBodyCurrentAnimSlot(), WALK);

	mesh.Refresh(At(500));
	EXPECT_LT(GetDifference(GetLocal(HAND), GetLocal("walk", "hand", 0.5f)), 1e-3f);
}

TEST_F(SkinnedMultiMeshTest, AFaceMovesItsOwnBonesAndRelaxes)
{
	PlayWhole(WALK);
	for (int now : {0, 100, 200})
	{
		// The same face is set again in each frame and must run on: had it begun anew, the jaw
		// would still be at 0 s.
		mesh.SetFaceAnimationSlot(5, At(now));
		mesh.Refresh(At(now));
	}
	EXPECT_LT(GetDifference(GetLocal(JAW), GetLocal("idle", "jaw", 0.2f)), 1e-3f);
	EXPECT_LT(GetDifference(GetLocal(HEAD), GetLocal("walk", "head", 0.2f)), 1e-3f);

	mesh.ClearFacialExpression(At(200));
	mesh.Refresh(At(400));
	// Relaxed, the jaw is back at its offset in the skeleton, without a turn.
	EXPECT_LT(GetDifference(GetLocal(JAW), Translation({0, -2, 0})), 1e-4f);
}

TEST_F(SkinnedMultiMeshTest, AnArmReachesItsGoalOrPointsAtIt)
{
	const KRMATRIX world = RotationZ(1) * Translation({100, 200, 35});
	const KRVECTOR3 shoulder = mesh.GetBoneWorldPos(ARM, world);
	const KRMATRIX head = mesh.GetBoneNodeLocalMat(HEAD),
	               near = RotationX(2) * Translation(shoulder + KRVECTOR3{5, -9, 3});
	ComputeIK3Bone(mesh.EditBones(), world, ARM, FOREARM, HAND, near, true);
	EXPECT_LT(GetDifference(mesh.GetBoneWorldMat(HAND, world), near), 1e-3f);
	EXPECT_LT(Distance(GetLocal(HAND).GetPos(), {0, -2, -10}), 1e-3f); // nothing is torn
	EXPECT_EQ(GetDifference(mesh.GetBoneNodeLocalMat(HEAD), head), 0);

	ComputeIK3Bone(mesh.EditBones(), world, ARM, FOREARM, HAND, Translation(shoulder + KRVECTOR3{500, 0, 0}), false);
	EXPECT_LT(Distance(mesh.GetBoneWorldPos(HAND, world), shoulder + KRVECTOR3{2 * std::sqrt(104.0f), 0, 0}), 0.05f);
}

TEST_F(SkinnedMultiMeshTest, ACopyHasAPoseAndHitBoxesOfItsOwn)
{
	SkinnedMultiMesh copy(mesh);
	copy.SetUpperBodyTwistAndPitch(0, -90, 0);
	copy.Refresh(At(0));
	const auto shootAtHeadHeight = [](const SkinnedMultiMesh &figure)
	{
		// The head bone is 25 above the hip and its box is centred 3 higher, hence 28. Bent down
		// by 90 degrees the copy's head has left that height, while the original's box must not
		// have moved.
		const auto hit = figure.GetCharacterOBB()->RayIntersectsChOBB({}, {{50, 0, 28}, {-100, 0, 0}});
		return hit ? hit->part : -1;
	};
	EXPECT_EQ(shootAtHeadHeight(mesh), HEAD);
	EXPECT_EQ(shootAtHeadHeight(copy), -1);
}

TEST_F(SkinnedMultiMeshTest, SkinsByTheNamesOfItsJointsAndOnceForEachPose)
{
	const MeshRef sleeve("sleeve");
	Skin skin(*sleeve.Get(), *mesh.GetSkeleton());
	const auto getVertex = [&](uint32_t poseNumber, size_t vertex) {
		return static_cast<const KRVECTOR3 *>(
		    skin.Bend(mesh.GetBones(), poseNumber).GetStream(0)->GetElements())[vertex];
	};
	EXPECT_LT(Distance(getVertex(1, 0), {-9, -1, -2}), 1e-3f); // the hip is the origin

	PlayWhole(WALK);
	mesh.Refresh(At(300));
	// The bones have moved, but the number of the pose is still 1, so the vertices made for it are
	// handed out again. Only a new number makes the skin bend anew.
	EXPECT_LT(Distance(getVertex(1, 0), {-9, -1, -2}), 1e-3f);
	const KRMATRIX hand = mesh.GetBoneNodeLocalMat(HAND), head = mesh.GetBoneNodeLocalMat(HEAD);
	EXPECT_LT(Distance(getVertex(2, 0), TransformPoint({-1, -1, 0}, hand)), 1e-3f);
	// Vertex 6 is the right half's third corner, which hangs half on the hand and half on the
	// head. Its place at rest is given once in the axes of each: 1, 1, 0 from the hand is -7, 1,
	// -27 from the head.
	EXPECT_LT(
	    Distance(getVertex(2, 6), Lerp(TransformPoint({1, 1, 0}, hand), TransformPoint({-7, 1, -27}, head), 0.5f)),
	    1e-3f);
}

TEST_F(SkinnedMultiMeshTest, SteadyPosingAllocatesNothing)
{
	ASSERT_TRUE(mesh.LoadMesh("sleeve"));
	mesh.SetFireAnimations(KICK, KICK, KICK);
	const auto play = [this]
	{
		for (int now = 0; now < 3000; now += 16)
		{
			// Legs and torso take turns by frame, and the clip changes every half second, so that
			// fades begin, run and break into each other while allocations are counted.
			mesh.SetAnimationSlot(now / 500 % 2 ? WALK : RUN, At(now), 0.15f, now % 32 == 0);
			mesh.SetUpperBodyTwistAndPitch(float(now % 40), 10, 0);
			// Rounded down to 400 ms, so many frames in a row name the same moment of firing.
			mesh.Fire(At(now / 400 * 400));
			mesh.Refresh(At(now));
		}
	};
	// Skinning would make the vertices of its own: whoever is not drawn has none.
	EXPECT_EQ(CountAllocations(play), 0u);
}

// ---- Root motion

TEST_F(SkinnedMultiMeshTest, MovesAtTheSpeedOfItsLegsWithoutAStallBetweenClips)
{
	PlayWhole(WALK);
	// Refresh returns the way since the last one: 2.5 s at 60 units a second towards -Y.
	EXPECT_NEAR(mesh.Refresh(At(2500)).y, -150, 1e-3f);

	mesh.SetAnimationSlot(RUN, At(2520), 0.1f, LOWER);
	// The 20 ms before the change still belong to the walk. After 50 ms of the fade of 100 ms the
	// speed is half of each, (60 + 150) / 2 = 105, and at its end that of the run.
	EXPECT_NEAR(mesh.Refresh(At(2520)).y, -60 * 0.02f, 1e-3f);
	EXPECT_NEAR(mesh.Refresh(At(2570)).y, -105 * 0.05f, 1e-3f);
	EXPECT_NEAR(mesh.Refresh(At(2670)).y, -150 * 0.1f, 1e-3f);

	mesh.SetAnimationSlot(LADDER, At(2670), 0, LOWER);
	// The ladder climbs 40 units a second, and the clock goes back by 1.5 s.
	EXPECT_NEAR(mesh.Refresh(At(1170)).z, -60, 1e-3f); // down, for the clock runs backwards
	mesh.SetAnimating(false);
	EXPECT_EQ(mesh.Refresh(At(5000)), KRVECTOR3{});
}

// ---- Events

struct AnimationEventTest : SkinnedMultiMeshTest
{
	void Play(BodyPart part, int32_t slot, int now, float start = 0)
	{
		pose.Play(part, pose.GetSkeleton().GetSlot(slot), At(now), 0.15f, start, &events);
	}
	std::string Run(int now)
	{
		// Refresh only queues what has come due. The events run afterwards, in the order of the
		// queue, and taking them out leaves it empty for the next frame.
		pose.Refresh(At(now), &events);
		while (!events.IsEmpty())
			RunAnimationEvent(events.TakeFirst(), listener);
		return listener.Take();
	}

	Commander commander;
	Recorder listener{"listener"};
	Pose pose{gAnimationManager->AcquireSkeleton("puppet")};
	PendingEvents events;
};

TEST_F(AnimationEventTest, ArriveOnceWhereverTheFramesFall)
{
	for (int frame : {1, 17, 250, 1000, 3000})
	{
		// The idle goes between because a loop that is set again would run on from the round
		// before. Both halves then play the walk, and still each of its steps may be heard once
		// only.
		Play(BODY_LOWER, IDLE, 0);
		Play(BODY_UPPER, IDLE, 0);
		Play(BODY_LOWER, WALK, 0);
		Play(BODY_UPPER, WALK, 0);
		std::string heard;
		for (int now = 0; now < 3000; now += frame)
			heard += Run(now);
		EXPECT_EQ(heard + Run(3000), "foot 1;foot 2;foot 1;foot 2;foot 1;foot 2;") << frame;
	}
}

TEST_F(AnimationEventTest, ArriveBackwardsToo)
{
	Play(BODY_LOWER, WALK, 0);
	EXPECT_EQ(Run(250), "foot 1;");
	// Backwards from 250 the clock passes -250, which is 0.75 s of the loop and so foot 2, and
	// then -750, which is foot 1. The step at 250 itself was heard already and isn't repeated.
	EXPECT_EQ(Run(-800), "foot 2;foot 1;");
	Play(BODY_LOWER, LADDER, -800);
	// This event sits at the start of the loop, so it is due at once, then at -1800 and at -2800.
	// At -1799 the first of these is still 1 ms away.
	EXPECT_EQ(Run(-800), "rung;");
	EXPECT_EQ(Run(-1799), "");
	EXPECT_EQ(Run(-2800), "rung;rung;");
}

TEST_F(AnimationEventTest, TheLastOneIsNotLostWhenAStateEndsTheClipFirst)
{
	Play(BODY_LOWER, RELOAD, 0);
	Play(BODY_UPPER, RELOAD, 0);
	EXPECT_EQ(Run(0), "begin;");
	EXPECT_EQ(Run(990), "half 2 rifle;");
	// The clip ended at 1000, between two frames, and is replaced at 1006 before a Refresh could
	// notice. Its last event must come all the same, and only once for both halves.
	Play(BODY_UPPER, IDLE, 1006);
	EXPECT_EQ(Run(1006), "relo;");
	EXPECT_EQ(Run(5000), "");
}

TEST_F(AnimationEventTest, AnInterruptedClipSendsTheRestWhenItIsResumed)
{
	Play(BODY_UPPER, RELOAD, 0);
	EXPECT_EQ(Run(490), "begin;");
	Play(BODY_UPPER, KICK, 506);
	// The reload was broken off at 0.506 s, before its end, so even "half" at 0.5 is held back.
	// Resumed at 0.49 s, both of the later events lie ahead, and "begin" isn't sent again.
	EXPECT_EQ(Run(1200), "");
	Play(BODY_UPPER, RELOAD, 1200, 0.49f);
	EXPECT_EQ(Run(2000), "half 2 rifle;relo;");
}

TEST_F(AnimationEventTest, AMissingClipIsPlayedAtOnce)
{
	Play(BODY_LOWER, NO_CLIP, 0);
	Play(BODY_UPPER, NO_CLIP, 0);
	// Without a clip there is no time to spread the events over: they come together, ordered by
	// their times 0.35 and 0.9 and not as the text lists them.
	EXPECT_EQ(Run(0), "equi;late;");
	EXPECT_EQ(Run(1000), "");

	// A slot without a clip and one without a line are both accepted and remembered, with length
	// 0. Only a number outside the slots, such as SLOTS itself, is refused with 1.
	for (int32_t slot : {NO_CLIP, NO_LINE})
	{
		PlayWhole(slot);
		EXPECT_EQ(mesh.GetLowerBodyCurrentAnimSlot(), slot);
		EXPECT_EQ(mesh.GetAnimationLength(slot), 0);
	}
	EXPECT_EQ(mesh.SetAnimationSlot(Skeleton::SLOTS, At(0), 0, UPPER), 1);
}

// ---- Files

TEST_F(SkinnedMultiMeshTest, FindsBonesSlotsAndClipsByTheirNames)
{
	// What stands before the dot and the case of letters don't count, but the rest must be the
	// whole name. The partial search would fit "forearm" too and gives the lower bone.
	EXPECT_EQ(mesh.FindBoneIDByName("Soldier.BIP01_pelvis"), PELVIS);
	EXPECT_EQ(mesh.FindBoneIDByName("pelvis"), -1);
	EXPECT_EQ(mesh.FindBoneIDByPartialName("arm"), ARM);

	// Two slots share the clip "walk", and each is remembered as itself.
	mesh.SetAnimationSlot(LADDER, At(0), 0, LOWER);
	// An animation taken from the other half carries its slot with it, while asking for the clip
	// by name gives the walk, the first of the two slots that use it.
	EXPECT_EQ(mesh.SetAnimation(mesh.GetLowerBodyCurrentAnim(), At(0), 0, UPPER), 0);
	EXPECT_EQ(mesh.GetUpperBodyCurrentAnimSlot(), LADDER);
	EXPECT_EQ(mesh.SetAnimation(gAnimationManager->AcquireAnimation("walk", &mesh), At(0), 0, UPPER), 0);
	EXPECT_EQ(mesh.GetUpperBodyCurrentAnimSlot(), WALK);
}

TEST(Skeleton, TakesAClipFromAFileOfItsOwn)
{
	GltfFile salute;
	salute.joints = {{"hand", -1, {}, {}}};
	salute.clips = {{"any", {{0, {{0, 2}, {{0, 0, 0}, {0, 0, -8}}}, {}}}}};
	RenderAssets assets;
	PutModels(assets);
	assets.Put("sqb", "salute", salute.Write());
	assets.Start();
	AnimationManager animations;
	SkinnedMultiMesh mesh;
	ASSERT_TRUE(mesh.LoadSkinnedMesh("puppet"));

	const int32_t animation = animations.AcquireAnimation("salute", &mesh);
	EXPECT_EQ(animations.AcquireAnimation("salute", &mesh), animation);
	// The mesh still uses its skeleton and the clip, so the cleanup must leave both alive and the
	// number valid.
	animations.Cleanup(); // the mesh lives on
	animations.SetLoop(animation, false);
	EXPECT_EQ(animations.GetAnimationLength(animation), 2);
	for (bool upper : {LOWER, UPPER})
		mesh.SetAnimation(animation, At(0), 0, upper);
	mesh.Refresh(At(2500));
	// At 2.5 s a clip of 2 s that doesn't loop holds its last key, 8 below the forearm. The other
	// bones have no track and stay at rest, which is why the offset is true in the model's axes
	// and the hip is at 35.
	EXPECT_LT(Distance(mesh.GetBoneWorldPos(HAND, {}), mesh.GetBoneWorldPos(FOREARM, {}) + KRVECTOR3{0, 0, -8}), 1e-4f);
	EXPECT_NEAR(mesh.GetHipHeight(), 35, 1e-4f);
}

TEST(Skeleton, RefusesLyingTextsWithOneLine)
{
	const struct
	{
		const char *kind, *text;
	} cases[] = {
	    {"cob", ""},
	    {"cob", "bone 1 thigh legs"},
	    {"cob", "bone 0 tail legs"},
	    {"cob", "bone 0 thigh"},
	    {"cob", "bone 0 thigh legs 1 2 3 0"},
	    {"cob", "bone 0 thigh legs -1 2 3 0 0 0"},
	    {"cob", "bone 0 thigh legs bend 2"},
	    {"cob", "bone 0 float ground"},
	    {"cob", "bone 0 thigh legs\nbone 1 thigh legs"},
	    {"cob", "bone 0 hand legs\nbone 1 arm legs"},
	    {"cob", "begin\nbone 0 thigh legs\n"},
	    {"seq", "begin\n0 idle loop\n"},
	    {"seq", "338 idle loop"},
	    {"seq", "0 idle loop\n0 walk loop"},
	    {"seq", "0 idle"},
	    {"seq", "0 idle loop move 0 1e30 0"},
	    {"seq", "0 idle loop 0.5"},
	    {"seq", "0 idle loop 0.5 foot(0."},
	    {"seq", "0 idle loop foot"},
	    {"seq", "face 11 idle"},
	    {"seq", "idle 4 base idle"},
	    {"seq", "idle 1 transition idle"},
	};
	ModelAssets assets;
	for (const auto &[kind, text] : cases)
	{
		// The good bone list is put back in each round, the slot list never. The "cob" cases must
		// therefore stay in front of the "seq" ones, or they would meet a slot list that is wrong
		// as well.
		assets.Overwrite("cob", "puppet", COB);
		assets.Overwrite(kind, "puppet", std::string("# lies\n") + text);
		// Files already loaded and complaints already made have to be forgotten, or a round would
		// neither read its text nor print its line.
		assets.animations.Cleanup();
		ForgetComplaints();
		testing::internal::CaptureStderr();
		EXPECT_FALSE(SkinnedMultiMesh().LoadSkinnedMesh("puppet")) << text;
		const std::string log = testing::internal::GetCapturedStderr();
		EXPECT_TRUE(log.starts_with(std::string("puppet.") + kind) && std::ranges::count(log, '\n') == 1)
		    << text << log;
	}
}

TEST(Skeleton, SurvivesDamage)
{
	GltfFile small; // for each of its bytes is tried
	small.joints = {{"hip", -1, {0, 0, 40}, {}}, {"head", 0, {}, {}}};
	small.clips = {{"walk", {{0, {{0, 0.1f}, {{}, {1, 2, 3}}}, {{0}, {{}}}}}}};
	const std::pair<const char *, std::string> files[] = {
	    {"skm", small.Write()},
	    {"cob", "bone 0 hip legs 5 5 5 0 0 1\nbone 1 head torso bend 1 head 1\nbone 2 float ground"},
	    {"seq", "33 walk loop move 0 -60 0 0.05 foot(1)\nface 5 walk\nidle 1 base walk transition walk"}};
	ModelAssets assets;
	for (const auto &[kind, good] : files)
		assets.Overwrite(kind, "puppet", good);
	// If the undamaged files didn't load, the damage below would prove nothing.
	ASSERT_TRUE(SkinnedMultiMesh().LoadSkinnedMesh("puppet"));

	for (const auto &[kind, good] : files)
	{
		const auto load = [&](const std::string &bytes)
		{
			assets.Overwrite(kind, "puppet", bytes);
			assets.animations.Cleanup();
			SkinnedMultiMesh mesh;
			// Damage may leave a file that still loads, so the walk is played as well, to 70 ms
			// and thus past its event at 50 ms.
			if (mesh.LoadSkinnedMesh("puppet") && mesh.SetAnimationSlot(WALK, At(0), 0, LOWER) == 0)
				mesh.Refresh(At(70));
		};
		ExpectSurvivesDamage(good, load);
		// The good file returns before the next kind has its turn, so that one file at a time is
		// damaged.
		assets.Overwrite(kind, "puppet", good);
	}
}

} // namespace
