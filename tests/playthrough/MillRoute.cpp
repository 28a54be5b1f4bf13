#include "tests/playthrough/Route.h"

#include "game/flow/campaign/GameData.h"

#include <algorithm>
#include <string_view>

namespace
{
constexpr float SILO_TOP = 7, CELLAR = -2.9f;

bool WearGoggles(ScriptedPlayer &he, bool wanted)
{
	if (he.IsPlaying() && he.Self().GetOptics().IsNightVisionOn() != wanted)
		he.Tap(Control::NightVision, 0.5f);
	return he.IsPlaying() && he.Self().GetOptics().IsNightVisionOn() == wanted;
}

bool StopTheGenerator(ScriptedPlayer &he)
{
	MUST(he.Advance({13.4f, 19, 0}) && he.Rest() && he.Advance({14, 26, 0}) && he.Rest());
	MUST(he.Advance({17.6f, 34, 0.1f})); // past the ammunition
	MUST(he.Advance({19.6f, 34.5f, 0.1f}) && he.Use({19.6f, 35.6f, 1.45f}));
	MUST(he.HoldOut(HasPassed(1), 5));
	return true;
}

bool GoDownTheHatch(ScriptedPlayer &he)
{
	return he.WalkTo(66.9f, 29.6f) && he.Climb({66.9f, 30.4f, -0.7f}, Control::Backward);
}

bool ComeUpTheHatch(ScriptedPlayer &he)
{
	const auto isDown = [&] { return he.IsPlaying() && he.Feet().z < -1; };
	for (int tries = 0; tries < 4 && isDown(); ++tries) // a mate may be coming down
		if (he.Advance({66.9f, 30, CELLAR}) && !he.Climb({66.9f, 30.6f, CELLAR + 1.5f}, Control::Forward))
			he.Pause(4);
	return he.IsPlaying() && !isDown();
}

// He leaves the silo to our sniper, and then goes up to see for himself.
bool ClearTheYard(ScriptedPlayer &he)
{
	MUST(WearGoggles(he, true) && he.Advance({19.6f, 27.4f, 0}) && he.Rest());
	for (float x = 19.6f; x < 30 && !he.Find("msniper2") && he.PointAt({x, 23, 0}); x += 3) // past his men
		he.Order(RadialMenu::UP);
	MUST(he.Find("msniper2"));
	const auto isArchClear = [&] // on the hardest difficulty two wait behind it, whom only the sniper sees
	{
		return std::ranges::none_of(he.GetPeople(SIDE_ENEMY), [](const auto *enemy)
		                            { return std::string_view(enemy->GetName()).starts_with("corner"); });
	};
	he.HoldOut(isArchClear, 40);
	MUST(he.Advance({28, 15.4f, 0}) && he.Rest() && he.Advance({35, 13, 0}));
	MUST(he.Rest() && he.Advance({45, 17, 0}));
	he.HoldOut(he.AreAllBeaten, 25);

	MUST(he.Advance({40.6f, 29, 0}) && he.Rest() && he.Climb({41.7f, 29, 1.5f}, Control::Forward));
	MUST(he.Advance({43.6f, 28.6f, SILO_TOP}) && he.Rest());
	MUST(he.WalkTo(41.95f, 29) && he.Climb({41.3f, 29, SILO_TOP + 0.5f}, Control::Backward));
	MUST(he.Comb({{52, 22.4f, 0}, {56, 12, 0}, {71, 18, 0}, {74, 28, 0}, {50, 34, 0}}, HasPassed(2)));
	return true;
}

bool TakeOrlisAlive(ScriptedPlayer &he)
{
	MUST(WearGoggles(he, false) && he.Advance({54.9f, 24.6f, 0}) && he.Rest());
	MUST(he.Open("milldoor", {56.15f, 24.6f, 1.3f}) && he.Advance({59, 23.4f, 0.1f}) && he.Rest());
	MUST(he.Advance({66.9f, 28.6f, 0.1f}) && he.Rest());
	he.HoldOut(he.AreAllBeaten, 15); // one comes from the loft
	he.Tap(Control::OpenOrHoldFire);
	MUST(GoDownTheHatch(he));
	MUST(he.Advance({62.4f, 23.6f, CELLAR}));
	MUST(he.MakeGiveUp("orlis"));
	MUST(he.Secure("orlis"));
	return true;
}

bool LeaveByTheBackGate(ScriptedPlayer &he)
{
	MUST(ComeUpTheHatch(he));
	MUST(he.Advance({65.2f, 21.4f, 0.1f}) && he.Open("millbackdoor", {65.2f, 20.15f, 1.3f}));
	MUST(he.Advance({70, 14, 0}) && he.Advance({74.6f, 13, 0}, HasPassed(4)));
	he.HoldOut(HasPassed(4), 60); // the gate calls the corpsman, if anybody is down
	return true;
}
} // namespace

const Route MILL_ROUTE = {"mill", {StopTheGenerator, ClearTheYard, TakeOrlisAlive, LeaveByTheBackGate}};
