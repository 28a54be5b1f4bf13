#include "game/ai/places/DoorwayNode.h"
#include "game/ai/squads/Spawner.h"
#include "game/flow/campaign/Dossier.h"
#include "game/flow/campaign/GameData.h"
#include "game/weapons/WeaponNode.h"
#include "platform/console/kpad.h"
#include "tests/ScriptedPlayer.h"

namespace
{
constexpr int32_t TARVO = 0;

class Village : public GameTest, public ScriptedPlayer
{
protected:
	void SetUp() override
	{
		gDossier->InitDossier(); // without a profile no checkpoint is saved
		gDossier->SetProfileName("Tester");
		ASSERT_TRUE(gDossier->SaveDossier());
		ASSERT_TRUE(Enter("village"));
	}

	// Goes round the places until the checkpoint is passed. A lost map is taken up again, as a person would.
	bool Pass(uint32_t checkpoint, std::initializer_list<KRVECTOR3> places)
	{
		const auto passed = [=] { return gGameData->GetCheckpoint() > checkpoint; };
		for (int round = 0; round < 4 && !passed(); ++round)
		{
			for (const KRVECTOR3 place : places)
				if (Advance(place, passed))
					HoldOut(passed, 5);
			if (gGameData->HasMapFailed())
				Restart();
		}
		return passed();
	}

	bool ClearStreet() { return Pass(1, {{15.4f, 15.6f, 0}, {25.2f, 20, 0}, {25.2f, 30, 0}, {33, 17, 0}}); }
	bool FlankSquare()
	{
		return Pass(2, {{25.2f, 30, 0}, {51, 31, 0}, {66.8f, 30, 0}, {66.5f, 20, 0}, {52, 11, 0}, {62.6f, 17.5f, 0}});
	}
	bool BeatOffRaid() { return Pass(3, {{66.5f, 24, 0}, {66.5f, 12, 0}, {73, 18, 0}, {76, 29, 0}, {88.8f, 21, 0}}); }

	// He gets his breath back before each door, and has the squad hold its fire before the last.
	bool EnterParlour()
	{
		const auto rest = [this] { return HoldOut([] { return Self().GetHealth() == FULL_HEALTH; }, 30); };
		if (!(Advance({82.6f, 13.2f, 0}) && rest() && Open("inndoor", {82.6f, 11.85f, 1.3f}) &&
		      Advance({83.8f, 6.3f, 0.1f}) && rest()))
			return false;
		Tap(SDL_SCANCODE_H);
		return Open("parlourdoor", {83.8f, 5.15f, 1.3f}) && Advance({83.4f, 3.6f, 0.1f});
	}

	bool MakeTarvoGiveUp()
	{
		const Handle<SkinnedCharacterNode> tarvo = Find("tarvo");
		const auto givesUp = [&] { return tarvo && tarvo.Get()->GetAnimState().IsSurrendering(); };
		for (int shouts = 0; shouts < 5 && tarvo && !givesUp() && !gGameData->HasMapFailed(); ++shouts)
		{
			LookAt(tarvo.Get()->GetPos() / UNITS_PER_METRE);
			ShoutToGiveUp();
			HoldOut(givesUp, 3);
		}
		return givesUp();
	}

	void Restart()
	{
		ASSERT_TRUE(Until([] { return FindHandler<Field>("failrestart") != nullptr; }, 10));
		Click("failrestart");
		Press(KPADUp); // "yes"
		Press(KPADA);
		Pause(0.2f);
		ASSERT_FALSE(gGameData->HasMapFailed());
	}

	bool Open(const char *name, KRVECTOR3 middle)
	{
		const DoorwayNode &door = *FindHandler<DoorwayNode>(name);
		if (door.IsShut())
			Use(middle);
		return !door.IsShut();
	}

	static SkinnedCharacterNode *Find(const char *name) { return FindHandler<SkinnedCharacterNode>(name); }
	static float GetGroundDistance(KRVECTOR3 a, KRVECTOR3 b) { return Length(Flat(a - b)); }
};
} // namespace

TEST_F(Village, IsFreedAndTarvoTakenAliveSlowly)
{
	ASSERT_TRUE(ClearStreet());
	ASSERT_TRUE(FlankSquare());
	ASSERT_TRUE(BeatOffRaid());
	EXPECT_TRUE(GetPeople(SIDE_CIVILIAN).empty()) << "they have all found shelter";

	for (const SkinnedCharacterNode *mate : app.GetLocalTeam().GetMembers())
		EXPECT_TRUE(HoldOut([&] { return GetGroundDistance(Feet(*mate), Feet()) < 10; }, 10)) << mate->GetName();

	for (int attempts = 1; !(EnterParlour() && MakeTarvoGiveUp()); ++attempts)
	{
		ASSERT_TRUE(gGameData->HasMapFailed() && attempts < 4);
		Restart();
	}
	const SkinnedCharacterNode &tarvo = *Find("tarvo");
	EXPECT_EQ(app.GetAppMode(), eHALVECS_PLAY) << "he is not secured yet";
	ASSERT_TRUE(Advance(Feet(tarvo), [&] { return GetGroundDistance(Feet(tarvo), Feet()) < 1.4f; }));
	ASSERT_TRUE(Use(tarvo.GetPos() / UNITS_PER_METRE));
	ASSERT_TRUE(Until([] { return gGameData->IsHVTEliminated(TARVO); }, 5));
	EXPECT_TRUE(HoldOut([&] { return app.GetAppMode() != eHALVECS_PLAY; }, 30));
	EXPECT_EQ(gGameData->GetPosition().map, 1);
}

TEST_F(Village, WhoStandsInTheSquareFallsAndBeginsItAgainSlowly)
{
	ASSERT_TRUE(ClearStreet());
	std::vector<std::pair<std::string, KRVECTOR3>> squad;
	for (const SkinnedCharacterNode *member : app.GetLocalTeam().GetMembers())
		squad.emplace_back(member->GetName(), Feet(*member));
	const int32_t rounds = Self().GetPrimaryWeapon()->GetRoundsInClip();

	Tap(SDL_SCANCODE_T); // the squad stays behind, and holds its fire
	Tap(SDL_SCANCODE_H);
	ASSERT_TRUE(WalkTo(28, 17.5f));
	ASSERT_TRUE(WalkTo(39, 17.3f)) << "he has time to think again";
	WalkTo(54, 17.3f);
	ClickMouse(SDL_BUTTON_LEFT, 0.05f, 0);
	ASSERT_TRUE(Until([] { return gGameData->HasMapFailed(); }, 60));
	EXPECT_EQ(Self().GetCameraType(), CAMERA_DEATH);

	Restart();
	EXPECT_EQ(gGameData->GetCheckpoint(), 2u);
	EXPECT_EQ(Self().GetCameraType(), CAMERA_FIRST_PERSON);
	EXPECT_EQ(Self().GetPrimaryWeapon()->GetRoundsInClip(), rounds);
	for (const auto &[name, place] : squad)
	{
		ASSERT_TRUE(Find(name.c_str())) << name;
		EXPECT_LT(GetGroundDistance(Feet(*Find(name.c_str())), place), 2.5f) << name;
	}
	const std::vector<SkinnedCharacterNode *> enemies = GetPeople(SIDE_ENEMY);
	EXPECT_EQ(enemies.size(), 5u);
	for (const SkinnedCharacterNode *enemy : enemies)
	{
		EXPECT_EQ(enemy->GetSpawner()->GetCheckpoint(), 2u) << enemy->GetName();
		EXPECT_LT(GetGroundDistance(enemy->GetPos(), enemy->GetSpawner()->GetPos()), 2 * UNITS_PER_METRE);
	}
}
