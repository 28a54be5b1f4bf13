/*
 * Builds one template character for each profile and hands out copies of it. RegisterProfile finds
 * or reads a profile, and CreateCharacter loads its node script, dresses the result and stores
 * both under a slot number. That number is what AcquireCharacter needs to copy the template and
 * ApplyPsychProfile to set the copy's nerves. Slots are only appended until Cleanup empties the
 * list, so a number keeps its meaning that long. The first-person arms and the goggles are loaded
 * along with the profiles and copied in the same way.
 */
#include "game/characters/CharacterManager.h"

#include "engine/app/BaseApp.h"
#include "engine/files/Asset.h"
#include "engine/files/TextReader.h"
#include "engine/foundation/Complaint.h"
#include "engine/foundation/KRText.h"
#include "engine/mesh/MeshNode.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "engine/scene/level/Environment.h"
#include "engine/script/Words.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/flow/campaign/Dossier.h"
#include "game/flow/campaign/GameData.h"

#include <algorithm>

CharacterManager *gCharacterManager;

namespace
{
constexpr size_t MOST_PROFILES = 48;
constexpr char PLAYER_PROFILE[] = "profile_player";
constexpr int32_t HVT_TYPE_5 = 5, HVT_TYPE_6 = 6;
constexpr int32_t HARD_DIFFICULTY = 2; // from which on enemies have stronger nerves
constexpr float HARD_NERVES = 0.1f;

// Out of the level's hands. A node of another class stays where its script has put it.
template <class Class>
std::unique_ptr<Class> Withdraw(Node *node)
{
	std::unique_ptr<Class> own(dynamic_cast<Class *>(node));
	if (own)
	{
		// The unique_ptr now owns the node, so the scene and the physics must let go of it.
		own->SetScene(nullptr);
		own->SetFlag(NODE_OWNED_BY_OTHER, true);
		own->UnregisterPhysics();
	}
	return own;
}

// The player wears the face that he has chosen from the roster.
void OverrideBodyParts(ProfileData &profile)
{
	const PlatoonMember *face = gGameData->GetPlatoon().GetMember(gDossier->GetFaceID());
	if (!face)
		return;
	// A member named x with missionMark 3 gives profile_x_3. Only head, legs and torso are taken
	// from it; voice, nerves and accuracy stay those of the player's profile.
	TextReader text(Asset("prf", "profile_" + face->name + "_" + std::to_string(face->missionMark)));
	profile.ReadBodyParts(text);
}

uint32_t GetKind(const ProfileData &profile)
{
	switch (profile.m_nCharacterType)
	{
	case CHARACTER_TYPE_PLAYER:
		return CHARACTER_PLAYER | CHARACTER_SQUAD;
	case CHARACTER_TYPE_HALVEC:
		return CHARACTER_SQUAD;
	case CHARACTER_TYPE_OPFOR:
		return CHARACTER_ENEMY;
	case CHARACTER_TYPE_CIVILIAN:
		// Other civilians get no flag, nor does one whose profile leaves the torso to the node
		// script.
		return profile.m_sTorso.starts_with("female") ? uint32_t{CHARACTER_CIVILIAN} : 0;
	default:
		return 0;
	}
}

void Dress(SkinnedCharacterNode &character, const ProfileData &profile)
{
	for (const auto &[part, name] :
	     {std::pair(PART_HEAD, &profile.m_sHead), {PART_LEGS, &profile.m_sLegs}, {PART_TORSO, &profile.m_sTorso}})
		if (!name->empty())
			character.SetBodyPart(part, name->c_str());
	character.GetArms().SetupWeaponAccuracy(profile.m_afAccuracyMod, profile.m_anWeaponCode);

	CharacterIdentity &identity = character.GetIdentity();
	identity.m_nCharacterFlags = GetKind(profile);
	identity.m_nSurrenderPoints = profile.m_nPoints;
	identity.m_bHvtType5 = profile.m_nHvt == HVT_TYPE_5;
	identity.m_bHvtType6 = profile.m_nHvt == HVT_TYPE_6;
	// Types 5 and 6 set their flags and leave m_nHVT as it was; other values, -1 included, are
	// copied.
	if (!identity.m_bHvtType5 && !identity.m_bHvtType6)
		identity.m_nHVT = profile.m_nHvt;
}

void SetNature(PsycheModelTrait &trait, const ProfileData::PsychStats &stats, bool hardened)
{
	// When hardened, 0.5 becomes 0.6 and 0.95 stops at 1. Otherwise the base is taken as it is,
	// without the cap.
	trait.m_fPermanentModifier = hardened ? std::min(stats.base + HARD_NERVES, 1.0f) : stats.base;
	trait.m_fStrength = stats.strength;
	trait.m_fMinimum = stats.min;
	trait.m_fMaximum = stats.max;
}
} // namespace

CharacterTuning CharacterTuning::Load()
{
	const auto constant = [](const char *name) { return gBaseApp->GetConstantFloat(name); };
	// For the rates a constant of 0 counts as 1; the other values are used as they come, 0
	// included.
	const auto rate = [&](const char *name) { return constant(name) == 0 ? 1 : constant(name); };
	return {.fAccuracyLookSensitivity = rate("acclook"),
	        .fAccuracyInjuryMultiplier = constant("accuracy_injury_multiplier"),
	        .fAccuracyMovementCap = constant("accuracy_movement_cap"),
	        .fAccuracyRecoverAI = rate("aiaccrecover"),
	        .fAccuracyRecoverPlayer = rate("accrecover"),
	        .fAccuracyRecoilAffecter = constant("accuracy_recoil_affecter"),
	        .fAccuracyRecoilInterval = constant("accuracy_recoil_interval"),
	        .fCrouchAccuracyBonus = constant("crouch_accuracy_bonus"),
	        .fSneakAccuracyBonus = constant("sneak_accuracy_bonus"),
	        .fProneAccuracyBonus = constant("prone_accuracy_bonus"),
	        .fSpeakTakeShotDelay = constant("SpeakTakeShotDelay"),
	        .fSpeakYourSisterDelay = constant("SpeakYourSisterDelay"),
	        .fSpeakYourSisterChance = constant("SpeakYourSisterChance"),
	        .fSpeakFlaggingDelay = constant("SpeakFlaggingDelay"),
	        .fComplyRadius = constant("ComplyRadius")};
}

CharacterManager::CharacterManager()
{
	RegisterAs("cmgr");
	gCharacterManager = this;
}

CharacterManager::~CharacterManager()
{
	CharacterManager::Cleanup();
	gCharacterManager = nullptr;
}

// Slot numbers handed out before are void after this. m_Tuning stays, so its constants are not
// read again.
void CharacterManager::Cleanup()
{
	m_pNightVisionTemplate.reset();
	m_pFirstPersonTemplate.reset();
	m_Slots.clear();
}

CharacterTuning &CharacterManager::GetTuning()
{
	return m_Tuning ? *m_Tuning : m_Tuning.emplace(CharacterTuning::Load());
}

// ---- Profiles

int32_t CharacterManager::RegisterProfile(const char *name)
{
	// The search comes before the limit, so a known profile is found even when the slots are full.
	// A slot whose template failed does not match, and asking for its name again takes a new one.
	for (int32_t slot = 0; slot < std::ssize(m_Slots); ++slot)
		if (m_Slots[slot].pTemplate && LowerCase(m_Slots[slot].profile.m_sName) == LowerCase(name))
			return slot;
	if (m_Slots.size() == MOST_PROFILES)
	{
		Complain(name, "is one profile too many");
		return NO_PROFILE;
	}
	const Asset asset("prf", name);
	if (!asset)
	{
		Complain(name, "is no profile");
		// If the player's profile is the missing one, the search must end here, or the function
		// would call itself forever.
		return name == std::string_view(PLAYER_PROFILE) ? NO_PROFILE : RegisterProfile(PLAYER_PROFILE);
	}

	ProfileData profile;
	profile.m_sName = name;
	TextReader text(asset);
	profile.Read(text, gGameData->GetDifficultyModifiers().accuracy);
	if (profile.m_nCharacterType == CHARACTER_TYPE_PLAYER)
		OverrideBodyParts(profile);
	return CreateCharacter(std::move(profile));
}

int32_t CharacterManager::CreateCharacter(ProfileData profile)
{
	// LoadSharedProps makes another node current, so this one is put back before returning. The
	// slot number is the size before the push: the first template is loaded as scn0.
	const Handle<Node> underConstruction = gEnvironment->GetCurrentNode(); // a spawner, whose script may go on
	const auto slot = static_cast<int32_t>(m_Slots.size());
	auto character = Withdraw<SkinnedCharacterNode>(
	    gCommander->LoadNode(profile.GetNodeScript(), ("scn" + std::to_string(slot)).c_str()));
	if (character)
		Dress(*character, profile);
	// Stored even when the script has failed; AcquireCharacter then returns null for the slot.
	// Dress has to run before the profile is moved from.
	m_Slots.push_back({std::move(profile), std::move(character)});
	LoadSharedProps();
	gEnvironment->SetCurrentNode(underConstruction.Get());
	return slot;
}

void CharacterManager::LoadSharedProps()
{
	if (!m_pFirstPersonTemplate && !gBaseApp->IsSplitScreenMode())
	{
		m_pFirstPersonTemplate = std::make_unique<SkinnedCharacterNode>();
		gEnvironment->SetCurrentNode(m_pFirstPersonTemplate.get());
		gCommander->RunRSRCFile("txt", "halvec_fp");
	}
	// Goggles that failed to load are tried again with the next new profile.
	if (!m_pNightVisionTemplate)
		m_pNightVisionTemplate = Withdraw<MeshNode>(gCommander->LoadNode("prop_nvg", "cmgr_nvg"));
}

// The pointer is good only until the next profile is added, since growing the vector may move the
// slots.
const CharacterManager::Slot *CharacterManager::FindSlot(int32_t slot) const
{
	return slot >= 0 && slot < std::ssize(m_Slots) ? &m_Slots[slot] : nullptr;
}

CharacterType CharacterManager::GetCharacterType(int32_t slot) const
{
	return FindSlot(slot) ? FindSlot(slot)->profile.m_nCharacterType : CHARACTER_TYPE_PLAYER;
}

// ---- Copies

SkinnedCharacterNode *CharacterManager::AcquireCharacter(int32_t slot, const char *name)
{
	// NO_PROFILE is -1 and so ends up at slot 0, the first profile registered.
	const Slot *found = FindSlot(std::max(slot, 0));
	SkinnedCharacterNode *character =
	    found && found->pTemplate ? SkinnedCharacterNode::From(found->pTemplate->Duplicate(name, nullptr, nullptr))
	                              : nullptr;
	if (!character)
		return nullptr;
	character->SetVoice(found->profile.m_sVoice.c_str());
	return character;
}

// Call it once the copy has its brain and team: without a brain nothing is set, and without a team
// he is not hardened. The first set of numbers in the profile is morale, the second discipline.
void CharacterManager::ApplyPsychProfile(SkinnedCharacterNode &character, int32_t slot) const
{
	HalvecsAI *brain = character.GetAI();
	const Slot *found = FindSlot(slot);
	if (!brain || !found)
		return;
	const Team *team = character.GetTeam();
	const bool hardened = gGameData->GetDifficulty() >= HARD_DIFFICULTY && team && team->IsHostile(SIDE_PLAYER);
	const auto &[morale, discipline] = found->profile.m_aPsychStats;
	SetNature(brain->GetMoraleTrait(), morale, hardened);
	SetNature(brain->GetDisciplineTrait(), discipline, hardened);
}

std::unique_ptr<SkinnedMultiMesh> CharacterManager::AcquireFirstPersonMesh() const
{
	const SkinnedMultiMesh *arms =
	    m_pFirstPersonTemplate ? m_pFirstPersonTemplate->GetFirstPerson().GetFirstPersonMesh() : nullptr;
	return arms ? std::make_unique<SkinnedMultiMesh>(*arms) : nullptr;
}

std::unique_ptr<Node> CharacterManager::AcquireNightVisionGoggles() const
{
	if (!m_pNightVisionTemplate)
		return nullptr;
	auto goggles = std::make_unique<MeshNode>();
	m_pNightVisionTemplate->Duplicate(nullptr, nullptr, goggles.get());
	return goggles;
}

int32_t CharacterManager::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	// The word dump is accepted without effect; one that is not in the table comes back as
	// NOT_HANDLED.
	static constexpr Word<CharacterManager> WORDS[] = {{"dump", ANY, NO_EFFECT}};
	return RunWord(WORDS, *this, word, {arguments, count, result}).value_or(NOT_HANDLED);
}
