#include "tests/playthrough/Route.h"

#include "game/flow/campaign/GameData.h"
#include "game/weapons/WeaponNode.h"
#include "tests/playthrough/Logbook.h"
#include "tests/playthrough/Onlooker.h"

namespace
{
struct Outing
{
	const Route *route;
	Hands::Kind hands = Hands::KEYS_AND_MOUSE;
	int32_t difficulty = DIFFICULTY_RECRUIT;
};

struct Map : GameTest, testing::WithParamInterface<Outing>, Logbook
{
};
} // namespace

// ROUTE_SEED and ROUTE_DIFFICULTY in the environment try it with other luck, and ROUTE_FILM shows it.
TEST_P(Map, IsPlayedToItsEndSlowly)
{
	ScriptedPlayer he(GetParam().hands);
	FilmIfAsked(he);
	const Onlooker onlooker(he);
	ASSERT_TRUE(he.Enter(GetParam().route->map, GetSetting("ROUTE_SEED", 1),
	                     GetSetting("ROUTE_DIFFICULTY", GetParam().difficulty)));
	EXPECT_TRUE(Follow(he, *GetParam().route));
	EXPECT_EQ(onlooker.faults, std::vector<std::string>());
	EXPECT_EQ(ReadComplaints(), std::vector<std::string>());
}

INSTANTIATE_TEST_SUITE_P(Playthrough, Map,
                         testing::Values(Outing{&RANGE_ROUTE}, Outing{&RANGE_ROUTE, Hands::GAMEPAD},
                                         Outing{&RANGE_ROUTE, Hands::KEYS_AND_MOUSE, DIFFICULTY_SIMULATION},
                                         Outing{&VILLAGE_ROUTE}, Outing{&MILL_ROUTE}, Outing{&PASS_ROUTE},
                                         Outing{&MILL_ROUTE, Hands::KEYS_AND_MOUSE, DIFFICULTY_SIMULATION}),
                         [](const auto &outing)
                         {
	                         return outing.param.route->map +
	                                std::string(outing.param.hands == Hands::GAMEPAD ? "ByGamepad" : "") +
	                                (outing.param.difficulty == DIFFICULTY_SIMULATION ? "OnTheHardestDifficulty" : "");
                         });

TEST_F(GameTest, AGamepadSprintsLiesDownAndFiresEachGunFromHipAndSights)
{
	ScriptedPlayer he(Hands::GAMEPAD);
	ASSERT_TRUE(he.Enter("range"));
	const auto measureSecondOfWalking = [&]
	{
		const KRVECTOR3 start = he.Feet();
		he.HoldFor(Control::Forward, 1);
		he.Pause(0.5f);
		return he.GetDistanceTo(start);
	};
	const float walked = measureSecondOfWalking();
	EXPECT_GT(walked, 1);
	he.Hold(Control::Sprint, true);
	EXPECT_GT(measureSecondOfWalking(), 1.2f * walked);
	he.Hold(Control::Sprint, false);

	he.HoldFor(Control::Crouch, 1.5f);
	he.Pause(1.5f);
	EXPECT_EQ(he.Self().GetStance(), STANCE_PRONE);
	he.Tap(Control::Crouch, 1.5f);
	EXPECT_EQ(he.Self().GetStance(), STANCE_CROUCHED);
	he.Tap(Control::Crouch, 1.5f);

	for (const auto slot : {SLOT_PRIMARY, SLOT_SECONDARY})
	{
		ASSERT_TRUE(he.Take(slot));
		const WeaponNode &gun = *he.Self().GetArms().GetEquippedWeapon();
		const int32_t full = gun.GetRoundsInClip();
		for (const bool zoomed : {false, true})
		{
			EXPECT_EQ(he.Self().GetOptics().IsZoomed(), zoomed);
			he.Tap(Control::Fire, 0.5f);
			he.Tap(Control::Zoom, 0.5f);
		}
		EXPECT_EQ(gun.GetRoundsInClip(), full - 2);
		he.Tap(Control::Reload);
		EXPECT_TRUE(he.Until([&] { return gun.GetRoundsInClip() >= full; }, 5));
		he.Pause(2);
	}
}
