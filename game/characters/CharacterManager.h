#pragma once

#include "engine/script/Manager.h"
#include "game/characters/CharacterProfile.h"
#include "game/characters/SkinnedCharacterState.h"

#include <memory>
#include <optional>
#include <vector>

class SkinnedMultiMesh;

// Makes characters from profiles ("cmgr"). Each profile is read once in a level and dresses one template, which is in
// no scene; those who are spawned are its copies. A profile is known by its slot.
class CharacterManager : public Manager
{
public:
	static constexpr int32_t NO_PROFILE = -1;

	CharacterManager();
	~CharacterManager() override;
	void Cleanup() override;

	// The asset's whole name. The player's stands in for a missing one. NO_PROFILE when all 48 slots are taken.
	[[nodiscard]] int32_t RegisterProfile(const char *name);
	CharacterType GetCharacterType(int32_t slot) const;

	// In no scene and without physics: the caller places him. Null when the slot has no template.
	[[nodiscard]] SkinnedCharacterNode *AcquireCharacter(int32_t slot, const char *name);
	void ApplyPsychProfile(SkinnedCharacterNode &character, int32_t slot) const; // to his brain, if he has one
	// Both are null before the first profile, and when the disc lacks them.
	std::unique_ptr<SkinnedMultiMesh> AcquireFirstPersonMesh() const;
	std::unique_ptr<Node> AcquireNightVisionGoggles() const;

	CharacterTuning &GetTuning(); // read when it is first asked for

	uint32_t GetCommandHandlerType() const override { return FourCC("Char"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	struct Slot
	{
		ProfileData profile;
		std::unique_ptr<SkinnedCharacterNode> pTemplate; // null when its script has failed
	};

	const Slot *FindSlot(int32_t slot) const;
	int32_t CreateCharacter(ProfileData profile); // its slot
	void LoadSharedProps();

	std::vector<Slot> m_Slots;
	std::unique_ptr<SkinnedCharacterNode> m_pFirstPersonTemplate; // only holds the arms
	std::unique_ptr<Node> m_pNightVisionTemplate;
	std::optional<CharacterTuning> m_Tuning;
};

extern CharacterManager *gCharacterManager;
