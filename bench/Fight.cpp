// Two sides fight in a map, and nobody dies, so that their number stays. A frame of 40 soldiers may take 2 ms without
// drawing, and one of 80 little more than twice that. It is measured with the brains' usual turns, and again with each
// of them thinking five times a second.
//
//     SDL_VIDEODRIVER=offscreen SDL_AUDIODRIVER=dummy bench_Fight [map]

#include "bench/WholeGame.h"
#include "engine/foundation/KRMath.h"
#include "engine/foundation/Random.h"
#include "engine/scene/level/Environment.h"
#include "engine/script/TimeManager.h"
#include "game/ai/AIManager.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/places/CoverPointManager.h"
#include "game/characters/CharacterManager.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/weapons/WeaponManager.h"
#include "game/weapons/WeaponNode.h"

namespace
{
// Half a minute of play at 60 frames a second.
constexpr int FRAMES = 1800;
constexpr int ALLIES = 1, ENEMIES = 6, TEAMS_OF_A_SIDE = 4; // the first team of each

// From west to east
std::vector<const CoverPoint *> ListCover()
{
	std::vector<const CoverPoint *> points;
	for (int32_t index = 0; index < gCoverPointManager->GetCapacity(); ++index)
		if (const CoverPoint *point = gCoverPointManager->GetCoverPoint(index))
			points.push_back(point);
	// Places with the same x keep the order of their indices, so the soldiers get the same places
	// in each fight.
	std::ranges::stable_sort(points, {}, [](const CoverPoint *point) { return point->position.x; });
	return points;
}

SkinnedCharacterNode &AddSoldier(int number, const CoverPoint &place, bool enemy)
{
	const std::string name = "soldier" + std::to_string(number);
	SkinnedCharacterNode &soldier =
	    *gCharacterManager->AcquireCharacter(gCharacterManager->RegisterProfile("profile_rifleman"), name.c_str());
	// Odd and even numbers are the two sides, so number / 2 counts within a side. Soldier 11 is
	// the sixth enemy: 5 % 4 is 1, which puts him in team 7.
	soldier.SetTeam((enemy ? ENEMIES : ALLIES) + number / 2 % TEAMS_OF_A_SIDE, 0);
	soldier.SetScene(place.GetScene());
	soldier.Place(RotationZ(Radians(enemy ? -90 : 90)) *
	              Translation(place.position + SkinnedCharacterNode::HIP_ABOVE_FEET));
	soldier.DoInitialBind();
	soldier.RegisterPhysics(OBJECT_CHARACTER);
	soldier.GetWounds().BeAGod(true);

	HalvecsAI &brain = *gAIManager->CreateAIForCharacter(soldier);
	brain.GetMoraleTrait().m_fMinimum = brain.GetDisciplineTrait().m_fMinimum = 0.8f;
	// Every third soldier is aggressive. As the sides alternate, both get their share: 7 each
	// among 40.
	brain.DemandTactic(number % 3 ? TACTIC_CAUTIOUS : TACTIC_AGGRESSIVE);

	WeaponNode *rifle = gWeaponManager->AcquireWeapon("rifle_ak74", ("rifle" + name).c_str(), false);
	rifle->SetScene(soldier.GetScene());
	rifle->SetAIHeld(true);
	soldier.GetArms().SetPrimaryWeapon(rifle);
	soldier.GetArms().EquipAribitaryWeapon(rifle);
	soldier.GetArms().LoadStartingAmmoClips(0, 20, 0, 0, 0, false);
	return soldier;
}

// They begin on either side of the map's middle.
bool Fight(HalvecsApp &app, const std::string &map, int count, bool quickWitted)
{
	LoadWithoutPeople(app, map);
	const std::vector<const CoverPoint *> cover = ListCover();
	// With fewer than two places, half would be 0 below and the remainder by it undefined.
	if (!gEnvironment->IsLevelActive() || cover.size() < 2)
		return false;
	app.MainLoop();
	// Seeded after loading, so that the numbers drawn while loading don't change the fight.
	KRSeedRand(1);
	gCommander->ParseCommandLine(quickWitted ? "aim.refr(10000)" : "aim.refr(40)");
	// To think five times a second, each brain needs a turn every 12 frames. Rounded up, that is 4
	// turns a frame for 40 soldiers and 7 for 80.
	gCommander->ParseCommandLine(("aim.maxr(" + std::to_string(quickWitted ? count / 12 + 1 : 4) + ")").c_str());

	std::vector<const SkinnedCharacterNode *> soldiers;
	for (int number = 0; number < count; ++number)
	{
		// Both sides fill up from the middle outwards. With 100 places, soldiers 0 to 3 get places
		// 49, 50, 48 and 51. When a side outnumbers its half, depth starts again at 0 and places
		// are shared.
		const size_t half = cover.size() / 2, depth = number / 2 % half;
		soldiers.push_back(&AddSoldier(number, *cover[number % 2 ? half + depth : half - 1 - depth], number % 2));
	}

	Series milliseconds;
	int shots = 0;
	for (int frame = 0; frame < FRAMES; ++frame)
	{
		const KRAbsoluteTime before = gTimeManager->GetGameTime();
		// Three frames take 16 + 17 + 17 = 50 ms, which is exactly 60 frames a second in whole
		// milliseconds.
		ConsoleClock::Advance(frame % 3 ? 17 : 16);
		const double start = ReadMilliseconds(CLOCK_THREAD_CPUTIME_ID);
		gTimeManager->UpdateTime();
		gAudioManager->Update();
		// Refresh is called directly instead of MainLoop, and only this thread's processor time is
		// taken.
		app.Refresh(gTimeManager->GetGameTime());
		milliseconds.push_back(ReadMilliseconds(CLOCK_THREAD_CPUTIME_ID) - start);
		// Compares with the time before this frame, so a soldier counts once at most in a frame,
		// even if he fired more often.
		for (const SkinnedCharacterNode *soldier : soldiers)
			shots += soldier->GetLastShotTime() > before;
	}
	// shots * 60 has to come before the division, as 60 / FRAMES would be 0 in whole numbers. 900
	// shots give 30 a second.
	std::printf("%d soldiers, %s: %.2f ms a frame, at most %.2f; %d shots a second\n", count,
	            quickWitted ? "thinking often" : "thinking in their usual turns", milliseconds.GetMean(),
	            milliseconds.GetMost(), shots * 60 / FRAMES);
	return true;
}

bool Measure(HalvecsApp &app, const std::string &map)
{
	// Each fight loads the map afresh, so none inherits soldiers from the one before. The first
	// failure ends the whole measurement.
	for (const bool quickWitted : {false, true})
		for (const int count : {40, 80})
			if (!Fight(app, map, count, quickWitted))
				return false;
	return true;
}
} // namespace

int main(int count, char **arguments)
{
	return MeasureWholeGame(Measure, count > 1 ? arguments[1] : "village", "There is no such map, or it has no cover.");
}
