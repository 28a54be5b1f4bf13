#pragma once

#include "engine/audio/KRAudioManager.h"
#include "engine/foundation/KRTypes.h"

#include <array>
#include <string>
#include <string_view>
#include <vector>

class TextReader;

// One line of a flight. Those that set something are done at once; the others hold the flight until they are.
struct StageInstruction
{
	enum Type : int32_t
	{
		VELOCITY,
		WAIT_DISTANCE, // until it is nearer to the target than the value, or with the flag, farther
		DELTA_VECTOR,
		DELTA_VELOCITY,
		DESIRED_VELOCITY,
		FIRE,
		SOUND_EXIT,
		VECTOR_TO_TARGET, // with the flag, to the left
		WAIT_ORIENTATION,
		WAIT_TIME,
		WAIT_SPEED,
		LEVEL_OFF
	};

	Type nType = VELOCITY;
	float fValue = 0;
	bool bFlag = false;
	KRVECTOR3 vAngles; // roll, pitch and yaw in degrees
	int32_t nLine = -1;
};

struct AttackStage
{
	size_t nCount = 0;
	std::array<StageInstruction, 16> aInstructions;
};

enum Stage : size_t
{
	STAGE_INBOUND,
	STAGE_PATROL,
	STAGE_ATTACK,
	STAGE_FIRE,
	STAGE_COME_AROUND, // only while the gun has rounds left, and then the attack is flown again
	STAGE_VECTOR_OUT,
	STAGE_EXIT,
	STAGES
};

// One pass over the target.
struct AttackRun
{
	static constexpr int32_t MOST_ORDNANCE = 4;

	enum AttackType
	{
		FIRE_AND_FORGET,
		FORWARD_STRAFE, // the gun keeps its direction, so its hits walk on with the aircraft
		BARRAGE         // they scatter around the target
	};
	enum Armament
	{
		UNARMED,
		ORDNANCE,
		WEAPON
	};

	AttackType nAttackType = FIRE_AND_FORGET;
	Armament nArmament = UNARMED;
	std::string sName;          // of the ammunition, or of the weapon's node script and file
	int32_t nOrdnance = 0;      // rounds
	int32_t nRoundsPerPull = 0; // of the weapon's trigger
	std::array<AttackStage, STAGES> aStages;
};

// One aircraft of a strike: where it starts, and what it flies.
struct StrikeAsset
{
	// The lines behind "{asset}". The voice is that of the lines which its flight sends over the radio.
	void Read(TextReader &text, CHARACTER_VOICE_ID voice);
	bool IsArmed() const;

	std::string sType; // its node script
	float fStartDistance = 200, fAltitude = 2000;
	float fStartRotation = 0;       // degrees from the target's X axis
	bool bAbsoluteRotation = false; // from the world's
	std::string sFlybySound;
	bool bFlybyPositional = false;
	std::vector<AttackRun> runs;
};

Stage FindStageByName(std::string_view name); // STAGES for none
