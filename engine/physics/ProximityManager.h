#pragma once

#include "engine/collision/Collision.h"
#include "engine/foundation/Handle.h"
#include "engine/foundation/KRTime.h"
#include "engine/foundation/KRTypes.h"
#include "engine/scene/TriggerBy.h"
#include "engine/script/Manager.h"

#include <array>
#include <vector>

class BoneNode;
class CharacterBody;
class Node;

// Knows who is near what ("prox"). Volumes stand around their owners; while a mover that passes a volume's filter is
// inside, "owner.proximity(mover)" is queued: in the frame in which he enters, and again after each interval.
class ProximityManager : public Manager
{
public:
	static constexpr int32_t NO_INDEX = -1;

	ProximityManager();
	~ProximityManager() override;

	void Refresh(KRAbsoluteTime now); // once a frame, after all have moved; nothing while it is not active
	void SetActive(bool active) { m_bActive = active; }
	void Cleanup() override; // forgets movers and volumes, and is not active
	uint32_t GetCommandHandlerType() const override { return FourCC("Trig"); }

	// Movers. One that dies is forgotten by itself.
	int32_t RegisterMover(BoneNode *mover); // its index, the same when it is registered already
	void UnregisterMoverIndex(int32_t index);
	void UnregisterMoverNode(const BoneNode *mover);

	// Volumes: upright, and relative to the owner's position. The index, or NO_INDEX when all 128 are taken.
	[[nodiscard]] int32_t RegisterProximityCylinder(Node *owner, float radius, float bottom, float top,
	                                                uint32_t filter);
	[[nodiscard]] int32_t RegisterProximityBox(Node *owner, KRVECTOR3 halfSize, uint32_t filter);
	void UnregisterProximityIndex(int32_t index);
	void SetProximityChance(int32_t index, float percent);   // of each report; 100 at first
	void SetProximityDelay(int32_t index, float seconds);    // of a visit's first report; 0 at first
	void SetProximityInterval(int32_t index, float seconds); // between reports; 1 at first
	bool CheckProximity(int32_t index, const Node &node, float margin = 0) const; // whether it is inside

	// The senses of the characters among the movers, who are told by Perceive (ProximityManagerSenses.cpp)
	// With full sight he looks at that part of each enemy in the cone; without, he only keeps up with those he knows.
	void GetCharactersInCone(CharacterBody &viewer, float fovDegrees, float distance, bool fullSight,
	                         SightPoint part) const;
	bool IsFriendInLineOfFire(const CharacterBody &shooter, float reach) const; // along his view; anybody but an enemy
	// They learn of the character who is the source, rides on it or owns it. It may be null.
	void NotifyAIAboutSound(KRVECTOR3 position, float least, float radius, Node *source) const;

private:
	// A mover's stay in a volume.
	struct Visit
	{
		Handle<BoneNode> pMover;
		KRAbsoluteTime tNextReport;
		bool bReported = false;
	};
	struct Volume
	{
		bool Contains(KRVECTOR3 point, float margin) const;
		bool Admits(const BoneNode &mover) const;

		Handle<Node> pOwner; // null while the place is free
		bool bRound = false;
		KRVECTOR3 vLow, vHigh; // from the owner; a cylinder's radius is vHigh.x
		uint32_t dwFilter = 0;
		float fChance = 100, fDelay = 0, fInterval = 1;
		std::vector<Visit> visits;
	};

	int32_t Register(Node *owner, bool round, KRVECTOR3 low, KRVECTOR3 high, uint32_t filter);
	bool IsTaken(int32_t index) const;
	void Watch(Volume &volume, KRAbsoluteTime now);
	static void Report(const Volume &volume, Visit &visit, KRAbsoluteTime now);

	std::vector<Handle<BoneNode>> m_Movers;
	std::array<Volume, 128> m_aVolumes;
	bool m_bActive = false;
};

extern ProximityManager *gProximityManager; // null until the game has made its managers
