#pragma once

// How steady a brain is in one respect, morale or discipline, from 0 to 1. It is the sum of his nature, of what the
// mission has done to him, and of what has just happened, which wears off.
class PsycheModelTrait
{
public:
	PsycheModelTrait();

	float GetValue() const { return m_fValue; }
	float Update(float seconds); // the new value

	// The stronger he is, the less of the amount counts.
	void AddPermanentModifier(float amount) { Add(m_fPermanentModifier, amount); }
	void AddMissionModifier(float amount) { Add(m_fMissionModifier, amount); }
	void AddTemporaryModifier(float amount) { Add(m_fTemporaryModifier, amount); }
	void CarryOver(float value); // from the last map or a save: he starts there, and recovers

	// From his profile. They count from the next Update on.
	float m_fPermanentModifier = 0.75f;
	float m_fStrength = 0.5f; // 1 makes him immune
	float m_fMinimum = 0, m_fMaximum = 1;

private:
	void Add(float &modifier, float amount);

	float m_fValue = 0;
	float m_fMissionModifier = 0;
	float m_fTemporaryModifier = 0;
	float m_fRecoveryRate = 0; // a second
};
