#include "tests/TestScene.h"

#include "disc/maker/levels/Scenario.h"
#include "engine/collision/Collision.h"
#include "engine/foundation/Complaint.h"
#include "engine/scene/level/PortalNode.h"
#include "tests/EditorScene.h"

namespace
{
TEST(Maps, LoadWithoutAComplaintAndTheirPortalsComeInPairs)
{
	TestScene game(TestScene::EMPTY);
	for (const char *map : {"yard", "range", "village", "mill", "pass"})
	{
		testing::internal::CaptureStderr();
		const int32_t result = gEnvironment->LoadScenario(map);
		EXPECT_EQ(testing::internal::GetCapturedStderr(), "") << map;
		ASSERT_EQ(result, 0) << map;
		for (const auto &scene : game.GetLevel().GetScenes())
		{
			EXPECT_FALSE(scene->GetPortals().empty()) << scene->GetResourceName();
			for (const PortalNode *portal : scene->GetPortals())
			{
				const PortalNode *opposite = portal->GetOppositeFace();
				ASSERT_TRUE(opposite) << portal->GetStoredName();
				EXPECT_EQ(opposite->GetOppositeFace(), portal) << portal->GetStoredName();
				EXPECT_LT(Dot(portal->GetFaceNormal(), opposite->GetFaceNormal()), -0.999f) << portal->GetStoredName();
			}
		}
	}
}

TEST(Maps, ShotsPassThroughTheYardsWindowAndHatch)
{
	TestScene game(TestScene::EMPTY);
	ASSERT_EQ(gEnvironment->LoadScenario("yard"), 0);
	const auto shoot = [&](const char *scene, KRVECTOR3 from, KRVECTOR3 move)
	{
		const bool hit = gEnvironment->SphereIntersectsAnything(game.GetLevel().GetScene(scene), from * UNITS_PER_METRE,
		                                                        move * UNITS_PER_METRE, 0, SWEEP_SHOT);
		return hit ? gCollisionData.point / UNITS_PER_METRE : KRVECTOR3{};
	};
	EXPECT_LT(Distance(shoot("yard", {3.4f, 5, 1.8f}, {0, 20, 0}), {3.4f, 18.7f, 1.8f}), 0.01f);
	EXPECT_LT(Distance(shoot("yard_house", {2.2f, 18, 2}, {0, 0, -9}), {2.2f, 18, -2.9f}), 0.01f);
}

TEST(Maps, ASpawnerThatWouldBringTheWrongManIsAMistake)
{
	EditorScene game;
	game.PutAsset("prf", "profile_nameless", "[charinfo]\n[psychstats]\n");
	game.PutAsset("prf", "profile_nerveless", "[charinfo]\nchartype opfor\n");
	const struct
	{
		const char *profile, *loadout, *mistake;
	} cases[] = {{"bandit", "bandit", ""},
	             {"bandit", "bow", ":0: there is no loadout \"bow\""},
	             {"nobody", "bandit", ":0: there is no profile \"nobody\""},
	             {"nameless", "bandit", ":0: the profile \"nameless\" lacks \"chartype\""},
	             {"nerveless", "bandit", ":0: the profile \"nerveless\" lacks \"[psychstats]\""}};
	for (const auto &[profile, loadout, mistake] : cases)
	{
		levels::Level level;
		levels::AddNode(level, {.className = "spawner",
		                        .name = std::string(profile) + loadout,
		                        .settings = {{"profile", profile}, {"loadout", loadout}}});
		EXPECT_EQ(level.mistake, mistake);
	}
}
} // namespace
