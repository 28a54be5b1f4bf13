/*
 * Loads the sample disc's soldier, first-person arms and weapons with the engine's own classes and
 * checks what comes out. The table of slots says how each clip should behave, and several tests
 * walk through it. Those about movement go through Play, which steps a fresh copy of the soldier
 * through a clip and leaves the bones' world matrices in m_Bones before it calls the test's own
 * check. Distances are in game units, 0.4 to the centimetre.
 */
#include "engine/foundation/KRMath.h"
#include "engine/mesh/MeshManager.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "engine/mesh/animation/AnimationManager.h"
#include "engine/mesh/animation/Skeleton.h"
#include "engine/render/materials/BaseMaterial.h"
#include "engine/render/materials/MaterialManager.h"
#include "engine/render/tests/RenderAssets.h"
#include "game/weapons/WeaponFamily.h"
#include "game/weapons/WeaponManager.h"

#include <gtest/gtest.h>

#include <algorithm>

// The people and weapons of the disc, played by the game's own classes.

namespace
{
using Slots = std::vector<int32_t>;

// Indices into the soldier's skeleton, by which Play fetches the bones. They must follow the order
// in which the rig lists them.
enum SoldierBone : int32_t
{
	RIGHT_TOE = 5,
	LEFT_TOE = 9,
	RIGHT_HAND = 16,
	LEFT_HAND = 20,
	HEAD = 22,
	NUMBERED_BONES = 24
};

constexpr int64_t FRAME_MS = 16;
constexpr KRVECTOR3 AHEAD = {0, -1, 0};

const Slots GAITS = {1, 2, 3, 4, 9, 33, 34, 35, 36, 37, 38, 39, 40, 41, 43, 44, 45, 46, 307, 335};
const Slots RIFLE_IDLES = {48, 63, 70, 224, 236, 250, 271};

// Every slot that a state plays
const struct
{
	// What stands before the "(" in the commands of the clip's events; empty if the clip must have
	// no events.
	const char *event;
	bool loops;
	// Whether the first-person arms and weapon must have the clip too.
	bool inFirstPerson;
	Slots slots;
} FAMILIES[] = {
    {"", true, true, RIFLE_IDLES},
    {"", true, true, {0, 56, 77, 91, 98, 107, 110, 121, 128, 135, 142, 233, 234, 243, 257, 278, 286, 310, 313}},
    {"", true, false, {10, 42, 47, 204, 205, 207, 214, 215, 218, 219, 222, 230, 231, 232, 334}},
    {"", false, true, {23, 24, 111, 183, 301, 302, 326, 327}},
    {"", false, false, {112, 113, 114, 115, 210, 211, 212, 213, 217, 220, 221, 337}},
    {"", false, true, {50, 57, 64, 71, 78, 92, 225, 237, 251, 272, 109, 122, 129, 136, 143, 244, 258, 279, 285}},
    {"", false, false, {53,  54,  60,  61,  67,  68,  74,  75,  81,  82,  95,  96,  118, 119, 125,
                        126, 132, 133, 139, 140, 146, 228, 229, 241, 242, 247, 248, 254, 255, 261,
                        262, 264, 265, 266, 267, 268, 269, 276, 277, 282, 283, 290, 291}},
    {"foot", true, false, GAITS},
    {"foot", true, false, {26, 27, 28, 29, 208, 209}},
    {"equi", false, true, {49,  55,  62,  69,  76,  90,  97,  162, 223, 235, 249, 270,
                           308, 108, 120, 127, 134, 141, 155, 240, 256, 275, 289}},
    {"uneq", false, true, {52,  59,  66,  73,  80,  94,  102, 227, 239, 253, 274,
                           323, 117, 124, 131, 138, 145, 246, 260, 281, 288}},
    {"swit", false, true, {198, 199, 305, 306}},
    {"relo", false, true, {51, 58, 65, 72, 79, 93, 238, 252, 273, 116, 123, 130, 137, 144, 245, 259, 280}},
    {"partialreload", false, true, {226, 287}},
    {"read", false, true, {99, 314}},
    {"attack", false, true, {100, 320}},
    {"attack", false, false, {216}},
    {"mele", false, true, {263, 284, 292, 293, 294, 295, 296, 297, 298, 299, 300}},
    {"dead", false, false, {192, 328, 329, 330, 331, 332, 333}},
};

// Members are built from top to bottom and destroyed the other way round, so the disc and the
// managers are there before the soldier is loaded and outlast him.
class Figures : public testing::Test
{
protected:
	Figures() { EXPECT_TRUE(m_Unposed.LoadSkinnedMesh("soldier")); }

	// Calls `look(milliseconds)` for every frame of these slots, with a soldier who walks over the plane z = 0.
	template <class Look>
	void Play(int32_t legs, int32_t torso, Look look, float twist = 0, float pitch = 0)
	{
		// A copy, so that nothing is left over from the slot played before and the mesh is loaded
		// just once per test.
		SkinnedMultiMesh soldier = m_Unposed;
		soldier.SetAnimationSlot(legs, KRScaledTime(0), 0, false);
		soldier.SetAnimationSlot(torso, KRScaledTime(0), 0, true);
		soldier.SetUpperBodyTwistAndPitch(twist, pitch, 0);
		KRVECTOR3 walked;
		// The legs' clip sets the duration, in seconds. One of a second gives 63 frames, at 0, 16
		// and so on up to 992 ms.
		for (int64_t time = 0; time <= 1000 * soldier.GetAnimationLength(legs); time += FRAME_MS)
		{
			// Refresh returns how far the clip moves the soldier in this frame. Adding it up
			// carries him through the world, without which a planted foot would seem to slide back
			// under him.
			walked += Flat(soldier.Refresh(KRScaledTime(time)));
			m_Bones.clear();
			for (int32_t bone = 0; bone < NUMBERED_BONES; ++bone)
				m_Bones.push_back(
				    soldier.GetBoneWorldMat(bone, Translation(walked + WORLD_UP * soldier.GetHipHeight())));
			look(time);
		}
	}

	SampleDisc m_Disc;
	TextureManager m_Textures{400, 30};
	MaterialManager m_Materials{400};
	MeshManager m_Meshes{500};
	AnimationManager m_Animations;
	SkinnedMultiMesh m_Unposed;
	std::vector<KRMATRIX> m_Bones;
};
} // namespace

TEST_F(Figures, EverySlotHasItsClipAndItsEventAndTheArmsKeepTime)
{
	SkinnedMultiMesh arms, weapon;
	ASSERT_TRUE(arms.LoadSkinnedMesh("character_fp") && weapon.LoadSkinnedMesh("weapon_fp"));
	for (const auto &[event, loops, inFirstPerson, slots] : FAMILIES)
		for (int32_t slot : slots)
		{
			SCOPED_TRACE(slot);
			const Animation *played = m_Unposed.GetSkeleton()->GetSlot(slot);
			ASSERT_TRUE(played && played->GetLength() > 0);
			EXPECT_EQ(played->bLoop, loops);
			EXPECT_EQ(played->events.empty(), *event == 0);
			// With no "(" in the command, find gives npos and the whole command is compared.
			for (const AnimationEvent &sent : played->events)
				EXPECT_EQ(sent.sCommand.substr(0, sent.sCommand.find('(')), event);

			for (const SkinnedMultiMesh *near : {&arms, &weapon})
			{
				const float seconds = near->GetAnimationLength(slot);
				// A loop may have its own length in first person. A clip that plays once must last
				// exactly as long as the soldier's, or hands and body would finish at different
				// times.
				EXPECT_TRUE(!inFirstPerson || (loops ? seconds > 0 : seconds == played->GetLength()));
			}
		}
	for (int32_t face = 5; face <= 10; ++face)
		EXPECT_NE(m_Unposed.GetFaceAnimationID(face), SkinnedMultiMesh::NONE);
	for (int32_t stance = 1; stance <= 3; ++stance)
		EXPECT_GT(m_Unposed.GetNumWaitIdleGroupsOfStanceType(stance), 0);
}

TEST_F(Figures, PlantedFeetStay)
{
	// In units: the ball of a foot counts as planted up to 1.25 cm above the ground, and may then
	// drift by less than 2.5 cm.
	constexpr float PLANTED_HEIGHT = 0.5f, MOST_SLIDE = 1;
	for (int32_t gait : GAITS)
		for (int32_t toe : {RIGHT_TOE, LEFT_TOE})
		{
			std::optional<KRVECTOR3> planted;
			int framesDown = 0;
			Play(gait, gait,
			     [&](int64_t time)
			     {
				     const KRVECTOR3 ball = m_Bones[toe].GetPos();
				     if (ball.z > PLANTED_HEIGHT)
					     return planted.reset();
				     ++framesDown;
				     // Keeps the place where the foot came down, so that slow drift adds up
				     // instead of being measured from frame to frame. Lifting the foot clears it.
				     planted = planted.value_or(ball);
				     EXPECT_LT(Distance(ball, *planted), MOST_SLIDE) << "slot " << gait << " at " << time;
			     });
			// A foot that stayed in the air would pass the check above without being tested once.
			EXPECT_GE(framesDown, 5) << gait;
		}
}

// With the twist and pitch that a character adds while he moves. An AI sees and shoots along the barrel.
TEST_F(Figures, OnAnyLegsTheBarrelPointsAheadAndTheLeftHandHoldsIt)
{
	const struct
	{
		Slots legs;
		float twist, pitch;
	} WAYS[] = {{{47, 10, 34, 36, 38, 40, 44, 46}, 0, 0}, {{33, 37, 43}, -20, 10}, {{35, 39, 45}, 0, -6}};
	constexpr int32_t RIFLE = 48, LAUNCHER = 56, LAUNCHER_TWIST = 15;
	// The first is a point in the right hand's axes, the second in the left hand's. PALM is
	// WRIST_TO_PALM_CM in units, 6 * 0.4, and the fore-end lies 10 units, or 25 cm, further along
	// the barrel.
	constexpr KRVECTOR3 FORE_END = {12.4f, 0.4f, 1.2f}, PALM = {2.4f, 0, 0};
	for (const auto &way : WAYS)
		for (int32_t legs : way.legs)
			for (int32_t torso : {RIFLE, LAUNCHER})
				Play(
				    legs, torso,
				    [&](int64_t)
				    {
					    const KRMATRIX &gun = m_Bones[RIGHT_HAND];
					    // For unit vectors, a product above cos(2°) means an angle below 2°. A
					    // failed ASSERT leaves just this lambda, so the frames that follow are
					    // still played and checked.
					    ASSERT_GT(Dot(gun.GetRow(0), AHEAD), std::cos(Radians(2))) << legs << " with " << torso;
					    ASSERT_GT(Dot(m_Bones[HEAD].GetRow(1), AHEAD), std::cos(Radians(15)));
					    ASSERT_LT(Distance(TransformPoint(FORE_END, gun), TransformPoint(PALM, m_Bones[LEFT_HAND])),
					              0.3f);
				    },
				    way.twist + (torso == LAUNCHER ? LAUNCHER_TWIST : 0), way.pitch);
}

TEST_F(Figures, NoJointSinksIntoTheGround)
{
	for (const auto &family : FAMILIES)
		for (int32_t slot : family.slots)
		{
			// Pairs compare by height first, so the bone's number comes along with the lowest
			// height. A bone of -1 means that nothing went below the ground.
			std::pair<float, int32_t> lowest = {0, -1};
			Play(slot, slot,
			     [&](int64_t)
			     {
				     for (int32_t bone = 0; bone < NUMBERED_BONES; ++bone)
					     lowest = std::min(lowest, {m_Bones[bone].GetPos().z, bone});
			     });
			EXPECT_GT(lowest.first, -1) << "slot " << slot << ", bone " << lowest.second;
		}
}

// As one does when an elbow or a knee is told to point along its own limb
TEST_F(Figures, NoBoneFlipsOver)
{
	// Per step of FRAME_MS. A bone that flips by half a turn gives a product of -1, far below
	// cos(40°), about 0.77.
	constexpr float MOST_DEGREES_A_FRAME = 40;
	for (const auto &family : FAMILIES)
		for (int32_t slot : family.slots)
		{
			std::vector<KRMATRIX> before;
			Play(slot, slot,
			     [&](int64_t time)
			     {
				     // On the first frame nothing has been stored yet and the loop does not run. Y
				     // is compared because a limb that spins about its own X would leave X
				     // unchanged.
				     for (size_t bone = 0; bone < before.size(); ++bone)
					     EXPECT_GT(Dot(before[bone].GetRow(1), m_Bones[bone].GetRow(1)),
					               std::cos(Radians(MOST_DEGREES_A_FRAME)))
					         << "slot " << slot << ", bone " << bone << " at " << time;
				     before = m_Bones;
			     });
		}
}

TEST_F(Figures, FirstPersonWeaponsHaveTheirFlashesWhereTheGameLooksForThem)
{
	for (uint32_t type = 0; type < WEAPON_TYPES; ++type)
	{
		const std::string name = WeaponManager::GetTypeName(type), mesh = name + "_fp";
		const WeaponFamily &family = GetWeaponFamily(FindWeaponCode(name));
		if (type == NO_WEAPON_TYPE || name.starts_with("grenade"))
			continue;
		// Indices of the materials that should carry KRMATERIAL_FIRE, in ascending order like
		// those found below. The lists must be equal, so a flash too many fails as well as one
		// that is missing or out of place.
		std::vector<int32_t> wanted;
		if (family.flashMaterial != WeaponFamily::NO_FLASH)
			wanted.push_back(family.flashMaterial);
		if (family.code == WEAPON_M203)
			wanted.push_back(family.flashMaterial + 1); // the launcher's

		MultiMesh weapon;
		ASSERT_TRUE(weapon.LoadMesh(mesh.c_str())) << mesh;
		const auto &materials = weapon.GetMeshInstance(0)->materials;
		std::vector<int32_t> found;
		for (size_t i = 0; i < materials.size(); ++i)
			if (gMaterialManager->GetMaterialByIndex(materials[i].material.Get())->HasFlag(KRMATERIAL_FIRE))
				found.push_back(static_cast<int32_t>(i));
		EXPECT_EQ(found, wanted) << mesh;
		// These show what is loaded, too: the end of the belt, and the rocket.
		if (family.code == WEAPON_M249 || family.code == WEAPON_RPG)
		{
			EXPECT_EQ(materials.size(), family.code == WEAPON_M249 ? 15u : 2u) << mesh;
		}
	}
}
