#pragma once

#include "engine/foundation/KRTypes.h"

#include <cstdint>

class GroundVehicleNode;
class SkinnedCharacterNode;
struct VehicleMount;

// A man's place in a vehicle, as its driver or behind one of its guns. The vehicle seats him, turns the gun and fires
// it; he only asks for these, and lets his body follow the gun.
class VehicleSeat
{
public:
	explicit VehicleSeat(SkinnedCharacterNode &man) : m_Man(man) {}

	GroundVehicleNode *GetMyVehicle() const; // the first among his carriers, or null
	const VehicleMount *GetMyMount() const;  // null for a driver too
	int32_t GetVehicleSeat() const { return m_nVehicleSeat; }
	void SetVehicleSeat(int32_t seat) { m_nVehicleSeat = seat; } // for the vehicle that seats him

	// Getting on and off
	bool CanBeSummoned(const GroundVehicleNode *vehicle) const;      // null for any
	bool CanGetBehindGun(const GroundVehicleNode &vehicle) const;    // if it is within his reach
	void TakeControlOfGroundVehicle(const char *name, int32_t seat); // -1: the one kept for him, or else the first
	void Leave(bool placeAtExit);                                    // nothing outside of vehicles
	static KRVECTOR3 FindExit(const GroundVehicleNode &vehicle);     // for whoever got on last

	// At the gun
	void AimGun(KRVECTOR3 point);
	void FollowGun();   // once a frame, before he is posed
	void HoldOnToGun(); // and after it

private:
	void SitUpStraight();

	SkinnedCharacterNode &m_Man;
	int32_t m_nVehicleSeat = -1;
};
