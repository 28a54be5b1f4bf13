#pragma once

#include "engine/foundation/KRTime.h"
#include "engine/foundation/KRTypes.h"

#include <array>
#include <cstdint>
#include <optional>

// What a character is made of, grouped by who writes it. Angles are degrees and offsets lie in his own frame, unless
// said otherwise; a time of -1 means "none".

enum CharacterFlag : uint32_t
{
	CHARACTER_PLAYER = 0x1,
	CHARACTER_SQUAD = 0x2, // a soldier of the player's side, whose health comes back
	CHARACTER_ENEMY = 0x4,
	CHARACTER_SCREAMS = 0x10,
	CHARACTER_CIVILIAN = 0x8 | CHARACTER_SCREAMS
};

enum ArmorFlag : uint32_t
{
	ARMOR_LIGHT = 0x1,  // takes a quarter off a blast and a hit below the neck
	ARMOR_HEAVY = 0x2,  // halves them
	ARMOR_HELMET = 0x4, // the same for the head
	ARMOR_HEAVY_HELMET = 0x8
};

enum CharacterPart : int32_t
{
	PART_TORSO,
	PART_HEAD,
	PART_LEGS
};

enum Stance : int32_t
{
	STANCE_STANDING = 1, // or sprinting
	STANCE_CROUCHED,
	STANCE_PRONE
};

// The named constants that all characters share
struct CharacterTuning
{
	static CharacterTuning Load();

	float fAccuracyLookSensitivity = 0;
	float fAccuracyInjuryMultiplier = 0;
	float fAccuracyMovementCap = 0;
	float fAccuracyRecoverAI = 0;
	float fAccuracyRecoverPlayer = 0;
	float fAccuracyRecoilAffecter = 0;
	float fAccuracyRecoilInterval = 0;
	float fCrouchAccuracyBonus = 0;
	float fSneakAccuracyBonus = 0;
	float fProneAccuracyBonus = 0;
	float fSpeakTakeShotDelay = 0; // seconds with the reticle on somebody
	float fSpeakYourSisterDelay = 0;
	float fSpeakYourSisterChance = 0;
	float fSpeakFlaggingDelay = 0;
	float fComplyRadius = 0;
};

// Who he is, from his profile and his spawner
struct CharacterIdentity
{
	// The share of the damage that gets through
	float GetBodyArmorFactor() const { return m_nArmor & ARMOR_HEAVY ? 0.5f : m_nArmor & ARMOR_LIGHT ? 0.75f : 1; }
	float GetHelmetFactor() const { return m_nArmor & ARMOR_HEAVY_HELMET ? 0.5f : m_nArmor & ARMOR_HELMET ? 0.75f : 1; }

	bool HasHvtNumber() const { return m_nHVT != -1; }

	uint32_t m_nCharacterFlags = 0;
	uint32_t m_nArmor = 0;
	int32_t m_nPlayerIndex = -1; // on a split screen
	int32_t m_nTeamMember = -1;  // his slot in his team
	int32_t m_nHVT = -1;         // his number as a high-value target
	int32_t m_nSurrenderPoints = 100;
	bool m_bHvtType5 = false;
	bool m_bHvtType6 = false;
	bool m_bPlayerSpawn = false; // made by a spawner of players: he is refreshed while hidden, and never cleared away
};

// ---- Posture

constexpr float FULL_LEAN = 80;

struct Facing
{
	float TurnLegs(float seconds); // the degrees by which the whole man is to turn; his torso turns back
	void Straighten();

	float m_fYaw = 0; // in the world, 0 to 360
	float m_fPitch = 0;
	float m_fYawInput = 0; // asked for, and not yet applied
	float m_fPitchInput = 0;
	float m_fUpperBodyRotation = 0; // against the legs
	float m_fLowerBodyRotation = 0; // where the legs turn to, against the body
	float m_fGaitRotation = 0;      // what his posture last asked of them
	float m_fLowerBodyTurn = 0;     // where they are
	float m_fLowerBodyTurnTime = 0; // seconds left
	float m_fLean = 0;              // to the right, up to FULL_LEAN
	float m_fHeadYaw = 0, m_fHeadPitch = 0, m_fHeadRoll = 0;
};

// Degrees a second
struct TurnRates
{
	enum Rate
	{
		STANDING,
		MOVING,
		UPPER_BODY
	};

	std::array<float, 3> m_afMaxTurn = {140, 720, 90};
};

// ---- Movement

struct CollisionSpheres
{
	float m_fStandingBSphereRadius = 15;
	float m_fCrouchBSphereRadius = 15;
	float m_fProneBSphereRadius = 15;
	float m_fClimbingBSphereRadius = 10;
};

struct Footing
{
	static constexpr float ALWAYS = -1;

	float m_fFloatBoneDrop = 40;      // of the feet below the hip, at the last move
	float m_fFloorTrackTime = ALWAYS; // seconds for which he is still put on the floor while idle
	int32_t m_nFloorMaterial = -1;    // chooses the sound of his steps
	KRVECTOR3 m_vLastPosition;
	KRVECTOR3 m_vVelocity;                  // over the last frame
	std::optional<KRVECTOR3> m_vRestorePos; // where he last had a floor below him
	bool m_bInAir = true;                   // so a new one lands first
};

// ---- What others know of him

struct Visibility
{
	bool m_bTrackable = false; // he is on the radar
	bool m_bReportedToPlayerTeam = false;
	bool m_bHiddenByTakeDown = false;
	int32_t m_nProximityMover = -1;
};
