#pragma once

#include "game/ai/navigation/ObstacleManager.h"

// The stored form of the navigation world: the chunks of the manager, within them those of each space, within those the
// chunks of each obstacle. Nodes name each other by space, obstacle and index; the names are resolved when all is read.
class NavigationFile
{
public:
	explicit NavigationFile(ObstacleManager &manager) : m_Manager(manager) {}

	void Save(KRFile &file, const KRStringList *scenes);
	[[nodiscard]] bool LoadGraph(KRFile &file); // false when it is damaged: then the manager holds any part of it
	void LoadLinks(KRFile &file);

private:
	struct NodeName
	{
		void ListFields(Record &record) { record(index, obstacle, space, kind); }

		int32_t index = -1; // none
		uint16_t obstacle = 0, space = 0, kind = ASTAR_NODE | ASTAR_PORTAL;
	};
	struct Reference
	{
		AStarNode *from;
		NodeName to;
		bool isPartner;
	};
	struct Counts
	{
		uint32_t corners = 0, portals = 0, vertices = 0;
	};

	void ListSlots(Chunks &chunks, int32_t &highestSlot);
	void ListSpace(Chunks &chunks, ObstacleSpace &space);
	void ListObstacle(Chunks &chunks, Obstacle &obstacle, Counts &counts);
	void ListNode(Record &record, AStarNode &node);
	void ListPortalNode(Record &record, PortalAStarNode &node);
	NodeName GetName(const AStarNode &node) const;
	KRVECTOR3 GetStoredPosition(const AStarNode &node) const;

	void SaveSpace(KRFile &file, ObstacleSpace &space);
	bool LoadSpace(KRFile &file);
	bool LoadObstacle(KRFile &file, ObstacleSpace &space);
	bool PostLoadSetupPointers();

	ObstacleManager &m_Manager;
	std::vector<Reference> m_aReferences; // read, and not yet resolved
	int32_t m_nStoredSpaces = 0;
};
