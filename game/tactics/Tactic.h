#pragma once

#include "engine/foundation/Handle.h"
#include "engine/foundation/KRTime.h"
#include "engine/foundation/KRTypes.h"
#include "game/tactics/TacticCode.h"

#include <memory>
#include <string>
#include <vector>

class HalvecsAI;
class SkinnedCharacterNode;
class Team;
struct AITarget;
struct CoverPoint;

// What a brain's soldier is doing now. At each think the brain asks it which tactic it wants next, then lets it act; a
// tactic never switches by itself. This base does nothing of its own ("none"), and holds what all share: obeying
// orders, the control of fire, and the use of cover.
class Tactic
{
public:
	// Ready to run, with the brain's order bits set that the code stands for. Null for a code that names none.
	static std::unique_ptr<Tactic> Create(uint32_t code, HalvecsAI &ai, KRAbsoluteTime now);

	explicit Tactic(HalvecsAI &ai);
	Tactic(const Tactic &) = delete;
	Tactic &operator=(const Tactic &) = delete;
	virtual ~Tactic() = default;

	// For the brain
	virtual uint32_t GetType() const { return TACTIC_NONE; }
	virtual std::string GetString() const { return "Doing Nothing"; } // for whoever looks for faults
	virtual void Init(KRAbsoluteTime now);
	virtual void DecideTactic(KRAbsoluteTime now); // writes the brain's wanted code
	virtual void Refresh(KRAbsoluteTime now);
	virtual void ArrivedAtDestination(KRAbsoluteTime now);
	virtual void LeaveTactic(uint32_t) {}                     // with the next one's code, before that is made
	virtual uint32_t WillAcceptOrders(uint32_t) { return 0; } // the new order word; 2 and more refuse it
	virtual float AssessThreat(const AITarget &) const { return 0; }
	virtual void UnselectCover(); // the character is giving up his cover point

	KRAbsoluteTime GetTimeInTactic() const;
	bool IsInCover() const { return m_bInCover; }
	bool IsPoppedOut() const { return m_bPoppedOut; }
	bool IsAtOverwatch() const { return m_bAtOverwatch; }
	bool IsGoingToOverwatch() const { return m_bGoingToOverwatch; }
	bool LooksIndependently() const { return m_bIndependentLook; } // of where he walks
	void SetPreferredTargetDir(const KRVECTOR3 *direction);        // null for none

	// Fire control (TacticFire.cpp)
	virtual void AttackIfPossible(KRAbsoluteTime now);
	virtual bool DecideToLowerGun(KRAbsoluteTime now); // true when it is to be down
	virtual bool DecideToThrowGrenade(KRAbsoluteTime) { return false; }
	virtual void ReloadIfNeededAndNoTarget(KRAbsoluteTime now);

	// Cover (TacticCover.cpp)
	bool PopIntoCover(); // whether it acted, as the next
	bool PopOutOfCover();

protected:
	HalvecsAI &m_AI;
	SkinnedCharacterNode &m_Character; // who outlives his brain

	KRAbsoluteTime m_tStart;
	KRAbsoluteTime m_tAttackNotBefore;
	KRVECTOR3 m_vPreferredTargetDir;
	float m_fPreferredTargetArc = 180; // degrees
	bool m_bUsePreferredTargetDir = false;
	bool m_bIndependentLook = true;

	bool m_bInCover = false; // he has arrived at his cover point
	bool m_bPoppedOut = false;
	bool m_bAtOverwatch = false;
	bool m_bGoingToOverwatch = false;
	bool m_bFaceCoverDir = false; // he must turn to it before he can lean
};
