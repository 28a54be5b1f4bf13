#include "tests/playthrough/Route.h"

#include "game/vehicles/GroundVehicleNode.h"

namespace
{
bool ClearTheStreet(ScriptedPlayer &he)
{
	MUST(he.Comb({{15.4f, 15.6f, 0}, {25.2f, 20, 0}, {25.2f, 30, 0}, {33, 17, 0}}, HasPassed(1)));
	return true;
}

// One man keeps the gunner's head down, while he gets off the street and takes the others round by the lane.
bool FlankTheSquare(ScriptedPlayer &he)
{
	he.WalkTo(28.4f, 20.2f); // from beside the houses he does not see the gun
	he.LookAt({60.7f, 17.5f, 0.5f});
	he.Tap(Control::Mate1);
	he.Order(RadialMenu::LEFT);
	he.Tap(Control::AllMates);
	he.WalkTo(25.2f, 21.5f);
	MUST(he.Advance({25.2f, 30, 0}) && he.Rest() && he.Advance({51, 31, 0}) && he.Advance({66.8f, 30, 0}));
	if (he.LookAt({66.8f, 18, 0}))
		he.Order(Control::Sprint); // flank
	MUST(he.Comb({{66.5f, 20, 0}, {52, 11, 0}, {63.6f, 17.5f, 0}, {51, 31, 0}}, HasPassed(2)));
	return true;
}

// He meets the truck behind the nest's gun, and leaves that to a mate when the men from the farm are due.
bool BeatOffTheRaid(ScriptedPlayer &he)
{
	he.Gather();
	MUST(he.Advance({64, 17.5f, 0}) && he.PointAt({67, 20, 0}));
	he.Tap(Control::GoThere); // or one of them takes cover before its muzzle
	MUST(he.TakeGun("nest"));
	const auto isThroughTheGate = [] // which its wreck would block
	{
		const Node *truck = FindHandler<Node>("truck");
		return truck && ScriptedPlayer::Middle(*truck).x > 41;
	};
	he.Until(isThroughTheGate, 22);
	MUST(he.Wreck("truck", 30));
	MUST(he.LeaveGun() && he.Advance({66, 17.5f, 0}));
	he.Gather();
	if (he.SendMateToGun("nest"))
		he.Motivate(*FindHandler<GroundVehicleNode>("nest")->GetFirstGunner());
	he.PointOutEnemy(30);
	MUST(he.Comb({{66.5f, 24, 0},
	              {66.5f, 12, 0},
	              {73, 18, 0},
	              {76, 29, 0},
	              {88.8f, 21, 0},
	              {40, 15, 0},
	              {25.2f, 20, 0},
	              {73, 18, 0}},
	             HasPassed(3)));
	return true;
}

// The squad takes the front room, as he is told. He gets his breath back before each door, and has them hold their fire
// before the last.
bool TakeTarvoAlive(ScriptedPlayer &he)
{
	if (!he.SendSquadIn({82.6f, 15, 0}, {82.6f, 11.85f, 1.3f}))
		he.Gather(); // under fire they do not line up
	he.HoldOut(he.AreAllBeaten, 10);
	MUST(he.Advance({82.6f, 13.2f, 0}) && he.Rest() && he.Open("inndoor", {82.6f, 11.85f, 1.3f}));
	MUST(he.Advance({83.8f, 6.3f, 0.1f}) && he.Rest());
	he.Tap(Control::OpenOrHoldFire);
	MUST(he.Open("parlourdoor", {83.8f, 5.15f, 1.3f}) && he.Advance({83.4f, 3.6f, 0.1f}));
	MUST(he.MakeGiveUp("tarvo"));
	MUST(he.Secure("tarvo"));
	return true;
}

bool HearTheCommanderOut(ScriptedPlayer &he)
{
	MUST(he.Until(HasPassed(5), 60)); // a casualty is fetched first
	return true;
}
} // namespace

const Route VILLAGE_ROUTE = {"village",
                             {ClearTheStreet, FlankTheSquare, BeatOffTheRaid, TakeTarvoAlive, HearTheCommanderOut}};
