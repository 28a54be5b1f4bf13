#pragma once

#include "engine/mesh/MultiMesh.h"
#include "game/vehicles/EngineSound.h"
#include "game/vehicles/VehicleDynamics.h"
#include "game/vehicles/VehicleMount.h"

#include <vector>

class TextReader;

// A vehicle as its asset of kind "gnd" describes it (docs/vehicles.md).
struct VehicleFile
{
	static constexpr size_t MOST_MOUNTS = 3;
	static constexpr size_t TURRET_SECTORS = 18;

	void Read(TextReader &text);

	int32_t nHealth = 800;
	int32_t nArmour = 0; // is taken off every hit
	int32_t nAppearancePoints = 0, nDestructionPoints = 0;
	MultiMesh deadMesh, shadowMesh; // empty for none

	VehicleDynamics dynamics;
	std::array<std::string, MOST_WHEELS> asWheelBones;
	float fArrivalDistance = 200;
	float fTurnRate = 90; // of the steering, in degrees a second
	EngineSound::Sounds sounds;

	std::vector<VehicleMount> aMounts;
	std::string sTurretBone;
	std::array<float, TURRET_SECTORS> afMinTurretPitch = {}; // degrees upwards, all around from straight ahead
};
