#pragma once

#include "game/vehicles/strikes/StrikeInfo.h"
#include "game/weapons/WeaponTypes.h"

// A strike by mortars: one round after the other falls on the target, the observer reports, and a script may follow.
// The enemy's has a warning sound in place of the call.
class MortarInfo : public StrikeInfo
{
public:
	explicit MortarInfo(Node *target);

	void LoadScript(const char *name) override;
	void Request(KRAbsoluteTime now) override;
	bool Refresh(KRAbsoluteTime now) override;
	bool FireOrdinance(); // one round; true when none is left

private:
	bool RefreshAttack() override;

	// The script
	int32_t m_nAmmoType = AMMO_NONE;
	int32_t m_nRounds = 0;
	float m_fAltitude = 2000, m_fStartDistance = 200; // from the target, of where the rounds appear
	float m_fRoundDelay = 1;                          // seconds
	std::string m_sPostscript;
	bool m_bEnemy = false;
	int32_t m_nWarningSound = NO_SOUND;

	int32_t m_nRoundsLeft = 0;
	BorrowedSound m_pWarning;
};
