#pragma once

#include <array>
#include <cstdint>
#include <vector>

// How an event moves a brain's morale and discipline.
struct Affecter
{
	struct Amounts
	{
		float fPermanent = 0;
		float fTemporary = 0; // wears off
	};

	Amounts morale, discipline;
	uint32_t dwCode = 0; // the first four letters of its name
};

// The named constants and the affecters that all brains share. Times are seconds.
struct AITuning
{
	// The base, and a share of the variance by chance
	struct Duration
	{
		float Draw() const;

		float fBase = 0, fVariance = 0;
	};
	struct Temper
	{
		float fDiscipline = 0, fMorale = 0;
	};
	enum Range
	{
		SHORT_RANGE,
		OPTIMUM_RANGE,
		LONG_RANGE
	};
	using ChanceByRange = std::array<float, 3>;

	void LoadConstants();
	void LoadAffecters(); // none without their file

	// Senses
	float m_fSurityDecayRate = 0;
	float m_fSightDistance = 0, m_fSightFOV = 0, m_fSightInterval = 0;
	float m_fHearWeaponFireDistance = 0, m_fDeafHearWeaponFireDistance = 0;

	// The trigger
	float m_fChooseROFDelay = 0;
	float m_fROFSniperDelay = 0;
	Duration m_SingleLongDelay, m_SingleShortDelay, m_AutomaticBurstDelay;
	Duration m_AKBurstLength, m_249ShortBurstLength, m_249LongBurstLength;
	Duration m_50CalShortBurstLength, m_50CalLongBurstLength;
	ChanceByRange m_afAK74SingleChance{}, m_afAK74BurstChance{}, m_afM16BurstChance{};
	float m_fAK74IntermittentChance = 0, m_fM16IntermittentChance = 0;

	// Nerves
	float m_fMaxShotStressRange = 0;
	float m_fReticleOverShotStress = 0; // a second
	float m_fMotivateLength = 0, m_fComplyLength = 0;
	float m_fMinPinnedInterval = 0;
	float m_fTakingFireDelay = 0;
	std::vector<Affecter> m_aAffecters;

	// Face and breath
	Temper m_FaceAggression, m_FaceSnarl, m_FaceFear, m_AfraidBreathing;
	float m_fFaceGrimaceHitTime = 0;
	int32_t m_dwHealthToCough = 0, m_dwHealthToHack = 0;
};
