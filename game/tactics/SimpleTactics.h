#pragma once

#include "game/tactics/Tactic.h"

// He runs straight at his enemy, firing ("char").
class TacticCharge : public Tactic
{
public:
	using Tactic::Tactic;

	uint32_t GetType() const override { return TACTIC_CHARGE; }
	std::string GetString() const override { return "Charging"; }
	void Init(KRAbsoluteTime now) override;
	void DecideTactic(KRAbsoluteTime) override { ReactToGrenade(); }
	void Refresh(KRAbsoluteTime now) override;
	void ArrivedAtDestination(KRAbsoluteTime) override {}

private:
	KRAbsoluteTime m_tNextPlan = UNSET;
};

// He fights from where he stands, and not even a grenade moves him ("stay").
class TacticStayPut : public Tactic
{
public:
	using Tactic::Tactic;

	uint32_t GetType() const override { return TACTIC_STAY_PUT; }
	std::string GetString() const override { return "Staying Put"; }
	void Init(KRAbsoluteTime now) override;
	void DecideTactic(KRAbsoluteTime) override {}
	void Refresh(KRAbsoluteTime now) override;
	void ArrivedAtDestination(KRAbsoluteTime) override {}

private:
	KRVECTOR3 m_vStartFacing;
};

// He strolls about and minds nobody ("wand").
class TacticWander : public Tactic
{
public:
	using Tactic::Tactic;

	uint32_t GetType() const override { return TACTIC_WANDER; }
	std::string GetString() const override { return "Wandering"; }
	void Refresh(KRAbsoluteTime now) override;
	void ArrivedAtDestination(KRAbsoluteTime) override { m_tNextStroll = UNSET; }

private:
	KRAbsoluteTime m_tNextStroll = UNSET;
};

// He sneaks from one search point to the next and looks about at each, until he finds somebody ("sear").
class TacticSearch : public Tactic
{
public:
	using Tactic::Tactic;

	uint32_t GetType() const override { return TACTIC_SEARCH; }
	std::string GetString() const override { return "Searching"; }
	void Init(KRAbsoluteTime now) override;
	void DecideTactic(KRAbsoluteTime now) override;
	void Refresh(KRAbsoluteTime now) override;
	void ArrivedAtDestination(KRAbsoluteTime now) override;

private:
	bool GoToFreePoint();

	InfoPoint *m_pSearchPoint = nullptr;
	KRAbsoluteTime m_tNextSearch = UNSET;
};
