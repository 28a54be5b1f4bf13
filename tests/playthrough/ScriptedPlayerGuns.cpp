#include "tests/playthrough/ScriptedPlayer.h"

#include "game/vehicles/GroundVehicleNode.h"

namespace
{
constexpr KRVECTOR3 UP_TO_HULL = {0, 0, 0.5f}, UP_TO_GUN = {0, 0, 1.4f}; // metres
} // namespace

bool ScriptedPlayer::TakeGun(const char *name)
{
	const Handle<GroundVehicleNode> vehicle = FindHandler<GroundVehicleNode>(name);
	const auto isSeated = [&] { return IsPlaying() && vehicle && Self().GetSeat().GetMyVehicle() == vehicle.Get(); };
	const auto use = [&] { return vehicle && Use(Middle(*vehicle.Get()) + UP_TO_HULL); };
	return isSeated() || (vehicle && Advance(vehicle.Get()->GetMountPosition() / UNITS_PER_METRE) && use() &&
	                      (isSeated() || (use() && isSeated()))); // its last gunner may lie in the way
}

bool ScriptedPlayer::Wreck(const char *name, float seconds)
{
	const auto isWrecked = [&]
	{
		const GroundVehicleNode *vehicle = FindHandler<GroundVehicleNode>(name);
		Hold(Control::Fire, vehicle && TurnTowards(Middle(*vehicle) + UP_TO_GUN, 2));
		return !IsPlaying() || (vehicle && vehicle->IsDestroyed());
	};
	const bool wrecked = Until(isWrecked, seconds);
	Hold(Control::Fire, false);
	return wrecked && IsPlaying();
}

bool ScriptedPlayer::LeaveGun()
{
	Hold(Control::Fire, false);
	if (IsPlaying() && Self().IsInVehicle())
		Tap(Control::Use, 1);
	return IsPlaying() && !Self().IsInVehicle();
}

bool ScriptedPlayer::SendMateToGun(const char *name)
{
	const Handle<GroundVehicleNode> vehicle = FindHandler<GroundVehicleNode>(name);
	const auto isOurs = [&]
	{ return vehicle && vehicle.Get()->IsManned() && vehicle.Get()->GetFirstGunner()->IsInPlayerTeam(); };
	for (int orders = 0; orders < 3 && vehicle && !isOurs() && PointAt(Middle(*vehicle.Get()) + UP_TO_HULL); ++orders)
	{
		Order(RadialMenu::UP);
		HoldOut([&] { return isOurs() || !vehicle || !vehicle.Get()->HasGunner(); }, 15);
	}
	return isOurs();
}
