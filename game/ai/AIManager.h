#pragma once

#include "engine/foundation/KRTime.h"
#include "engine/foundation/KRTypes.h"
#include "engine/script/Manager.h"
#include "game/ai/AITuning.h"

#include <array>
#include <memory>
#include <string_view>

class GroundVehicleNode;
class HalvecsAI;
class KRSceneContainer;
class Node;
class SkinnedCharacterNode;

// Owns every brain ("aim"). In each frame all of them walk and those of the player's team think; the others take turns
// at thinking. What happens in a battle reaches them through here.
class AIManager : public Manager
{
public:
	static constexpr int32_t MAX_BRAINS = 200;

	// ---- Brains and their turns (AIManager.cpp)
	AIManager();
	~AIManager() override;
	void Cleanup() override;
	void Refresh(KRAbsoluteTime now); // once a frame, after the physics
	void SetActive(bool active) { m_bActive = active; }
	bool IsActive() const { return m_bActive; }

	HalvecsAI *CreateAIForCharacter(SkinnedCharacterNode &character); // his own if he has one; null when all are taken
	bool RemoveAI(const HalvecsAI *brain);                            // false for null
	int32_t GetNumBrains() const;
	void RemoveNodeFromTargetLists(const Node *node);
	static bool IsFighting(const SkinnedCharacterNode &character); // against the squad, and neither beaten nor running
	bool GetAllCheckpointAICleared(uint32_t checkpoint) const;
	void PathAIAroundVehicle(const GroundVehicleNode &vehicle); // from its frame: their map does not know of it

	uint32_t GetCommandHandlerType() const override { return FourCC("AIma"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
	int32_t GetConsoleVariable(const char *name, Variable *variable) override;

	// ---- What the disc says of them
	const AITuning &GetTuning() const { return m_Tuning; }
	float GetHearWeaponFireDistance() const { return m_Tuning.m_fHearWeaponFireDistance; }
	const Affecter *FindAffecter(const char *name) const; // by its first four letters; null when there is none

	// ---- Events (AIManagerReactions.cpp)
	// Nothing when either is null.
	void ReactToShot(SkinnedCharacterNode *shooter, SkinnedCharacterNode *victim, int32_t healthBefore,
	                 int32_t healthAfter);
	void ReactToArtillery(KRVECTOR3 position, float radius, bool airStrike, bool friendly);
	void ReactToLightsOut(const KRSceneContainer *scene);
	void ReactToDefeatedAI(const SkinnedCharacterNode &victim);
	std::vector<HalvecsAI *> GetOtherSidesWithin(KRVECTOR3 position, float radius) const;     // than the player's
	int32_t ComplyAIInRadius(SkinnedCharacterNode &source, KRVECTOR3 position, float radius); // how many did

private:
	static constexpr std::array<std::string_view, 5> CONSOLE_VALUES = {"sprf", "sprfaverage", "cputime", "rfaips",
	                                                                   "totalai"};

	std::vector<HalvecsAI *> GetBrainsInPlay() const; // of those who are conscious and visible
	int32_t EarnThinks(float seconds);
	bool RefreshBrain(HalvecsAI &brain, KRAbsoluteTime now, bool hasTurn);

	AITuning m_Tuning;
	std::array<std::unique_ptr<HalvecsAI>, MAX_BRAINS> m_aBrains;
	int32_t m_nSlots = 0; // one past the highest in use
	bool m_bActive = true;

	// The turns
	int32_t m_nThinkRate = 40; // a second, for all together
	int32_t m_nThinksPerFrame = 4;
	int32_t m_nCursor = 0;
	float m_fThinkCredit = 0; // seconds
	KRAbsoluteTime m_tLastRefresh;

	std::array<float, CONSOLE_VALUES.size()> m_afConsoleValues{}; // only the console reads or writes them
};

extern AIManager *gAIManager;
