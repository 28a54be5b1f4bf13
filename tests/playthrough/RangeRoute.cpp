#include "tests/playthrough/Route.h"

#include "game/flow/campaign/GameData.h"
#include "game/weapons/WeaponNode.h"

namespace
{
constexpr int32_t CRATES_BROKEN = 2; // the game variable

bool ClimbTheTower(ScriptedPlayer &he)
{
	he.Hold(Control::Sprint, true);
	MUST(he.WalkTo(12, 5) && he.WalkTo(12.5f, 13));
	he.Hold(Control::Sprint, false);
	he.Tap(Control::Crouch, 1);
	MUST(he.Self().GetStance() == STANCE_CROUCHED);
	he.Tap(Control::Crouch, 1);
	MUST(he.WalkTo(10.1f, 23.2f));
	MUST(he.Climb({9.5f, 23.2f, 1.5f}, Control::Forward));
	MUST(he.WalkTo(7.2f, 23.2f));

	MUST(he.Use({6, 23.2f, 5.8f}) && he.Self().GetCameraType() == CAMERA_OVERHEAD);
	MUST(he.Until(HasPassed(1), 5) && he.Self().GetCameraType() == CAMERA_FIRST_PERSON);
	return true;
}

bool ShootCrate(ScriptedPlayer &he, float x)
{
	const int32_t broken = gGameData->GetGameVariable(CRATES_BROKEN);
	const auto isBroken = [=] { return gGameData->GetGameVariable(CRATES_BROKEN) > broken; };
	for (int shots = 0; shots < 12 && !isBroken() && he.LookAt({x, 23, 0.5f}); ++shots)
		he.Tap(Control::Fire, 0.4f);
	return isBroken();
}

bool BreakTheCrates(ScriptedPlayer &he)
{
	MUST(he.WalkTo(9.25f, 23.2f));
	MUST(he.Climb({9.9f, 23.2f, 5.5f}, Control::Backward));
	MUST(he.WalkTo(17, 12) && he.WalkTo(20, 10.8f) && he.WalkTo(25.5f, 11));
	MUST(he.Self().GetHealth() == FULL_HEALTH);

	he.Tap(Control::Zoom, 0.5f);
	MUST(he.Self().IsZoomed() && ShootCrate(he, 23));
	he.Pause(4.5f); // for the cow
	const WeaponNode &rifle = *he.Self().GetPrimaryWeapon();
	const int32_t left = rifle.GetRoundsInClip();
	he.Tap(Control::Reload, 4);
	MUST(rifle.GetRoundsInClip() > left);
	const int32_t spare = he.Self().GetAmmunition().Get(AMMO_M16);
	MUST(he.WalkTo(26.6f, 9.5f) && he.WalkTo(28, 11));
	MUST(he.Self().GetAmmunition().Get(AMMO_M16) > spare);

	MUST(he.Take(SLOT_SECONDARY) && ShootCrate(he, 27));
	MUST(he.Take(SLOT_FRAG) && he.LookAt({31, 23, 1.5f}));
	he.HoldFor(Control::Fire, 1.2f);
	MUST(he.Until(HasPassed(2), 7));
	return true;
}

bool GoToTheFlag(ScriptedPlayer &he)
{
	MUST(he.Take(SLOT_PRIMARY) && he.Advance({43, 23.5f, 0}, HasPassed(3)));
	return true;
}
} // namespace

const Route RANGE_ROUTE = {"range", {ClimbTheTower, BreakTheCrates, GoToTheFlag}};
