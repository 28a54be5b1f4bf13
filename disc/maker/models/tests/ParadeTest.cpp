/*
 * Runs the parade scenario in a test scene and checks that it loads without complaint, that the
 * runner carries his rifle in his hand, and that loose objects settle at their expected heights.
 */
#include "engine/mesh/MeshNode.h"
#include "engine/mesh/SkinnedMeshNode.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "tests/TestScene.h"

TEST(Parade, FiguresPlayTheirRoundsWithWeaponsInHandAndLooseThingsComeToRest)
{
	constexpr int32_t RIGHT_HAND = 16, WALK_BACK = 34;
	TestScene game(TestScene::EMPTY);
	testing::internal::CaptureStderr();
	const int32_t result = gEnvironment->LoadScenario("parade");
	game.Command("commander.runtext(parade)");
	game.Run(4);
	// Taken before the load's result is asserted, so that the capture has ended if the test stops
	// there.
	EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
	ASSERT_EQ(result, 0);

	const auto *runner = FindHandler<SkinnedMeshNode>("runner");
	const auto *rifle = FindHandler<MeshNode>("runnerweapon");
	ASSERT_TRUE(runner && rifle);
	EXPECT_EQ(runner->GetSkinnedMesh()->GetLowerBodyCurrentAnimSlot(), WALK_BACK);
	EXPECT_LT(Distance(rifle->GetPos(), runner->GetBoneWorldMat(RIGHT_HAND).GetPos()), 0.01f);

	const std::pair<const char *, float> HEIGHTS[] = {{"crate1", 0.4f}, {"crate2", 1.2f}, {"barrel1", 0.44f}};
	for (const auto &[name, metres] : HEIGHTS)
	{
		const auto *loose = FindHandler<MeshNode>(name);
		ASSERT_TRUE(loose) << name;
		EXPECT_NEAR(loose->GetPos().z / UNITS_PER_METRE, metres, 0.02f) << name;
	}
}
