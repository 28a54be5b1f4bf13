#pragma once

#include "game/ai/navigation/AStarNode.h"

class ObstacleSpace;

// One A* search over the visibility graph. Start and destination are no nodes of it, and a line of sight from either is
// the dearest thing to find out. So it is followed only when it matters: from the start when that first step would be
// the best on the open list, to the destination when a node is taken from it.
class PathSearch
{
public:
	struct Request
	{
		ObstacleSpace &from, &to;
		KRVECTOR3 start, destination; // at height 0
		uint32_t flags = 0;
		KRVECTOR3 flankPoint;
		bool nearestCornerOnly = false;
	};

	// The last node of the way, whose parents lead back to the first; null when there is no way. The ends are on free
	// ground.
	AStarNode *RunAStar(const Request &request);

private:
	struct FirstStep
	{
		float estimate; // of the way over it, if the start sees it
		AStarNode *node;
	};

	bool MayEndWith(const AStarNode &node, KRVECTOR3 end, const AStarNode *nearestCorner) const;
	void ListFirstSteps();
	void OpenNodesVisibleToStart();
	bool IsGoal(const AStarNode &node) const;
	void Expand(AStarNode &node);
	void UpdateAStarNode(AStarNode *from, AStarNode &to, float step);
	float GetFlankingFactor(KRVECTOR3 from, KRVECTOR3 to) const;

	const Request *m_pRequest = nullptr;      // while it runs
	bool m_bTaut = false;                     // the shortest way is wanted, which only follows tangents
	const AStarNode *m_pLastCorner = nullptr; // the only one that may end the path, where there is such a rule
	float m_fTriedUpTo = 0, m_fSlack = 0;     // the estimate of first steps, and the next ellipse's detour

	// Kept from search to search, so that none allocates
	AStarNodePriorityQueue m_OpenList;
	std::vector<FirstStep> m_aFirstSteps; // not yet tried
};
