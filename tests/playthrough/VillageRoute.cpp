#include "tests/playthrough/Route.h"

namespace
{
bool ClearTheStreet(ScriptedPlayer &he)
{
	MUST(he.Comb({{15.4f, 15.6f, 0}, {25.2f, 20, 0}, {25.2f, 30, 0}, {33, 17, 0}}, HasPassed(1)));
	return true;
}

// One man keeps the gunner's head down from the gate, and the others go round with him.
bool FlankTheSquare(ScriptedPlayer &he)
{
	MUST(he.Advance({34, 18.4f, 0}) && he.LookAt({60.7f, 17.5f, 0.5f}));
	he.Order(Control::Sprint);
	MUST(he.Comb({{25.2f, 30, 0}, {51, 31, 0}, {66.8f, 30, 0}, {66.5f, 20, 0}, {52, 11, 0}, {62.6f, 17.5f, 0}},
	             HasPassed(2)));
	return true;
}

bool IsDown(const char *enemy)
{
	return ScriptedPlayer::Find(enemy) && !ScriptedPlayer::Find(enemy)->IsConscious();
}

// He meets the truck behind the nest's gun, and leaves that to a mate when the men from the farm are due.
bool BeatOffTheRaid(ScriptedPlayer &he)
{
	MUST(he.TakeGun("nest"));
	he.HoldOut([] { return IsDown("trucker"); }, 25);
	MUST(he.LeaveGun() && he.Advance({66, 17.5f, 0}));
	he.SendMateToGun("nest");
	MUST(he.Comb({{66.5f, 24, 0}, {66.5f, 12, 0}, {73, 18, 0}, {76, 29, 0}, {88.8f, 21, 0}, {40, 15, 0}, {73, 18, 0}},
	             HasPassed(3)));
	return true;
}

// He gets his breath back before each door, and has the squad hold its fire before the last.
bool TakeTarvoAlive(ScriptedPlayer &he)
{
	MUST(he.Advance({82.6f, 13.2f, 0}) && he.Rest() && he.Open("inndoor", {82.6f, 11.85f, 1.3f}));
	MUST(he.Advance({83.8f, 6.3f, 0.1f}) && he.Rest());
	he.Tap(Control::OpenOrHoldFire);
	MUST(he.Open("parlourdoor", {83.8f, 5.15f, 1.3f}) && he.Advance({83.4f, 3.6f, 0.1f}));
	MUST(he.MakeGiveUp("tarvo"));
	MUST(he.Secure("tarvo"));
	return true;
}
} // namespace

const Route VILLAGE_ROUTE = {"village", {ClearTheStreet, FlankTheSquare, BeatOffTheRaid, TakeTarvoAlive}};
