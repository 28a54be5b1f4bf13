#pragma once

class GroundVehicleNode;

// What the squad says about one kind of enemy vehicle.
struct VehicleCallOuts
{
	static const VehicleCallOuts &For(const GroundVehicleNode &vehicle); // all null for a kind of our own

	const char *kind = nullptr;
	const char *sighted = nullptr;
	const char *affecter = nullptr; // what the sight does to their nerves
	const char *targeted = nullptr; // the leader's order
	const char *suppressed = nullptr;
	const char *pinnedBy = nullptr;
	const char *destroyed = nullptr;
};
