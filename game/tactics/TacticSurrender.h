#pragma once

#include "game/tactics/Tactic.h"

// He drops his weapon and raises his hands ("surr"). Every other one only feigns, and after a while draws a pistol; one
// who means it takes up a weapon again when his nerve is back and nobody is near.
class TacticSurrender : public Tactic
{
public:
	using Tactic::Tactic;

	uint32_t GetType() const override { return TACTIC_SURRENDER; }
	std::string GetString() const override { return m_bFake ? "Surrender: FAKE: " : "Surrender: Real: "; }
	void Init(KRAbsoluteTime now) override;
	void DecideTactic(KRAbsoluteTime now) override;
	void Refresh(KRAbsoluteTime now) override;

	void Restrain();
	bool IsRestrained() const { return m_bRestrained; }

private:
	void GiveUp();
	void DecideWhetherToFeign(KRAbsoluteTime now);
	bool HasNerveAgain() const;
	bool TakeUpWeapon();

	KRAbsoluteTime m_tCharge;     // of one who feigns
	bool m_bTeammateNear = false; // who still fights: before his eyes he only cowers
	bool m_bDecided = false;
	bool m_bFake = false;
	bool m_bRestrained = false;
};
