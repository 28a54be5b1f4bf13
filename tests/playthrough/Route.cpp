/*
 * Takes the scripted player through a map leg by leg. Follow picks the leg by the game's
 * checkpoint, WalkLeg plays it and waits for the checkpoint to pass, and a lost map is restarted
 * and the leg tried again. WalkLeg and Stumble leave the latest reason in lastStumble, which
 * GiveUp puts into the failure.
 */
#include "tests/playthrough/Route.h"

#include "engine/foundation/KRScan.h"
#include "engine/settings/KRLanguageStrings.h"
#include "game/flow/campaign/GameData.h"
#include "game/screens/tests/Visitor.h"
#include "tests/playthrough/Logbook.h"

namespace
{
constexpr int MOST_RESTARTS = 3;

std::string lastStumble;

bool WalkLeg(ScriptedPlayer &he, Route::Leg leg, const ScriptedPlayer::Condition &passed)
{
	lastStumble = "his part is done, but the checkpoint stays";
	if (leg(he) && !he.HoldOut(passed, 10))
	{
		// Somebody who slipped away may hold it up, or a fallen mate.
		if (he.IsPlaying() && !he.AreAllBeaten())
			he.Comb({he.Feet()}, passed);
		he.CallCorpsmanForCasualty();
	}
	he.LetGo();
	// HoldOut answers false as soon as he is not playing, even if that is because the map was
	// left; so the condition itself is asked once more.
	he.HoldOut(passed, 20);
	return passed();
}

testing::AssertionResult GiveUp(ScriptedPlayer &he, uint32_t checkpoint)
{
	const std::string picture = Logbook::GetFile(".png");
	testing::AssertionResult failure = testing::AssertionFailure();
	failure << he.app.GetSceneName() << ", checkpoint " << checkpoint << ": " << lastStumble << "\nSee " << picture;
	he.Photograph(picture);
	return failure;
}
} // namespace

testing::AssertionResult Follow(ScriptedPlayer &he, const Route &route, uint32_t until)
{
	if (!he.IsPlaying() || gGameData->GetCurrentMap().name != route.map)
		return testing::AssertionFailure() << "He is not in " << route.map;
	const CampaignPosition map = gGameData->GetPosition();
	const auto isInMap = [&] { return he.app.GetAppMode() == eHALVECS_PLAY && gGameData->GetPosition() == map; };
	while (isInMap() && gGameData->GetCheckpoint() < until)
	{
		const uint32_t checkpoint = gGameData->GetCheckpoint();
		// Checkpoints count from 1: with four legs, checkpoint 4 uses legs[3], and 5 has no leg,
		// only a wait for the map to end.
		if (checkpoint > route.legs.size()) // the squad gathers for the report
			return he.Until(std::not_fn(isInMap), 10) ? testing::AssertionSuccess() : GiveUp(he, checkpoint);
		// restarts is 0 on the first try, so it is the fourth lost try that gives up.
		for (int restarts = 0; !WalkLeg(he, route.legs[checkpoint - 1], HasPassed(checkpoint)); ++restarts)
			if (!gGameData->HasMapFailed() || restarts == MOST_RESTARTS || !he.Restart())
				return GiveUp(he, checkpoint);
	}
	if (!isInMap())
		he.Step(); // into the next mode
	return testing::AssertionSuccess();
}

ScriptedPlayer::Condition HasPassed(uint32_t checkpoint)
{
	return [checkpoint, map = gGameData->GetPosition()]
	{
		return gHalvecsApp->GetAppMode() != eHALVECS_PLAY || gGameData->GetPosition() != map ||
		       gGameData->GetCheckpoint() > checkpoint;
	};
}

ScriptedPlayer::Condition IsTold(const char *hint)
{
	// The key is kept as a pointer, so it must outlive the condition, as a literal does.
	return [=] { return ReadScreen().find(Translate(hint)) != std::string::npos; };
}

bool Stumble(const char *step, const char *file, int line)
{
	lastStumble = StrFormat("%s:%d: %s", file, line, step);
	// A lost map is asked for first, since IsPlaying is false then, too. Feet needs the local
	// player, whom IsPlaying has checked.
	if (gGameData->HasMapFailed())
		lastStumble += ", for the map is lost";
	else if (ScriptedPlayer::IsPlaying())
	{
		const KRVECTOR3 place = ScriptedPlayer::Feet();
		lastStumble += StrFormat(", at %.1f %.1f %.1f", place.x, place.y, place.z);
	}
	Logbook::Note(lastStumble);
	return false;
}
