#pragma once

#include "game/tactics/Tactic.h"

// Off the roads he keeps near his leader ("clos") or fairly near ("open"): from cover to cover, moving as the leader
// moves, and watching a side of his own.
class TacticFormationClosed : public Tactic
{
public:
	using Tactic::Tactic;

	uint32_t GetType() const override { return m_bOpen ? TACTIC_OPEN_FORMATION : TACTIC_CLOSED_FORMATION; }
	std::string GetString() const override { return m_bOpen ? "Open Formation: " : "Closed Formation: "; }
	HUDState GetHUDState() const override { return m_bOpen ? HUD_STATE_OPEN_FORMATION : HUD_STATE_CLOSED_FORMATION; }
	void Init(KRAbsoluteTime now) override;
	void DecideTactic(KRAbsoluteTime now) override;
	void Refresh(KRAbsoluteTime now) override;
	void ArrivedAtDestination(KRAbsoluteTime now) override;
	bool DecideToLowerGun(KRAbsoluteTime now) override;

	void SetOpen(bool open) { m_bOpen = open; }

private:
	float GetSpacing() const { return m_bOpen ? 250 : 80; }
	int32_t GetPlace() const;
	void CatchUp(const SkinnedCharacterNode &leader);
	CoverPoint *FindBestCoverPoint(const SkinnedCharacterNode &leader) const;
	void CalculateMyArc(const SkinnedCharacterNode &leader);
	void ChangeMoveMode(KRAbsoluteTime now, const SkinnedCharacterNode &leader);

	bool m_bOpen = false;
	KRVECTOR3 m_vArcDirection;
};
