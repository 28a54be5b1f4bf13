#pragma once

#include "game/ai/places/PathManager.h"
#include "game/tactics/Tactic.h"

// He walks along way points ("pth1" to "pth4"). The link by which he comes to a point says at what gait, how long he
// waits there, and whether he takes up another tactic then.
class TacticFollowPath : public Tactic
{
public:
	TacticFollowPath(HalvecsAI &ai, TacticCode pathType) : Tactic(ai), m_nPathType(pathType) {}

	uint32_t GetType() const override { return m_nPathType; }
	std::string GetString() const override { return "FollowPath"; }
	void Init(KRAbsoluteTime now) override;
	void DecideTactic(KRAbsoluteTime now) override;
	void Refresh(KRAbsoluteTime now) override;
	void ArrivedAtDestination(KRAbsoluteTime now) override;

private:
	void GoToNextPoint();
	PathManager::Step ChooseNextPoint(int32_t current);
	PathManager::Step StepBackAndForth(int32_t current);
	PathManager::Step JumpAhead(int32_t current) const;
	void SetGait(uint32_t mode);

	const TacticCode m_nPathType;
	uint32_t m_dwReaction = TACTIC_DEFENSIVE; // to a threat
	int32_t m_nStartPoint = NO_POINT;
	int32_t m_nPointCount = 0; // one more than there are
	PathBranch m_Arrival;      // at the point that he walks to
	KRVECTOR3 m_vWaitFacing;
	KRAbsoluteTime m_tWaitUntil;
	bool m_bWaiting = false;
	bool m_bGoingBack = false;
};
