#pragma once

#include "engine/foundation/KRTime.h"
#include "engine/foundation/KRTypes.h"
#include "engine/script/Manager.h"

#include <memory>

class GroundVehicleNode;
class HalvecsAI;
class KRSceneContainer;
class Node;
class SkinnedCharacterNode;
struct Affecter;
struct AITuning;

// Owns every brain ("aim"). In each frame all of them walk and those of the player's team think; the others take turns
// at thinking. What happens in a battle reaches them through here.
class AIManager : public Manager
{
public:
	static constexpr int32_t MAX_BRAINS = 200;

	// ---- Brains and their turns (AIManager.cpp)
	AIManager();
	~AIManager() override;
	void InitScenario();
	void Cleanup() override;
	void Refresh(KRAbsoluteTime now); // once a frame, after the physics
	void SetActive(bool active) { m_bActive = active; }
	bool IsActive() const { return m_bActive; }

	HalvecsAI *CreateAIForCharacter(SkinnedCharacterNode &character); // his own if he has one; null when all are taken
	bool RemoveAI(const HalvecsAI *brain);                            // false for null
	int32_t GetNumBrains() const;
	void RemoveNodeFromTargetLists(const Node *node);
	bool GetAllCheckpointAICleared(uint32_t checkpoint) const;
	void PathAIAroundVehicle(const GroundVehicleNode &vehicle);

	uint32_t GetCommandHandlerType() const override { return FourCC("AIma"); }

	// ---- What the disc says of them (AITuning.cpp)
	const AITuning &GetTuning() const { return *m_pTuning; }
	float GetHearWeaponFireDistance() const;
	const Affecter *FindAffecter(const char *name) const; // by its first four letters; null when there is none

	// ---- Events (AIManagerReactions.cpp)
	// Nothing when either is null.
	void ReactToShot(SkinnedCharacterNode *shooter, SkinnedCharacterNode *victim, int32_t healthBefore,
	                 int32_t healthAfter);
	void ReactToArtillery(KRVECTOR3 position, float radius, bool airStrike, bool friendly);
	void ReactToLightsOut(const KRSceneContainer *scene);
	void ReactToDefeatedAI(const SkinnedCharacterNode &victim);
	int32_t ComplyAIInRadius(SkinnedCharacterNode &source, KRVECTOR3 position, float radius); // how many did

private:
	std::unique_ptr<AITuning> m_pTuning;
	bool m_bActive = true;
};

extern AIManager *gAIManager;
