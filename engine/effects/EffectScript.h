#pragma once

#include "engine/foundation/KRTypes.h"
#include "engine/mesh/MeshRef.h"
#include "engine/render/materials/MaterialRef.h"
#include "engine/scene/Node.h"
#include "engine/scene/lights/LightInterval.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

class EmitterNode;
class TextReader;

// An emitter that waits outside any scene until it is started. A copy has an emitter of its own.
class EmitterInfo
{
public:
	// Reads the lines that follow, up to one that begins with "[" or "{". Weapons' files hold such sections too.
	explicit EmitterInfo(TextReader &text);
	EmitterInfo(const EmitterInfo &other);
	EmitterInfo &operator=(const EmitterInfo &) = delete;
	~EmitterInfo();

	EmitterNode &GetEmitter() const { return *m_pEmitter; }
	int32_t GetEmitNumParticles() const { return m_nQuantity; } // at each start; -1 for no end
	void Start(const KRMATRIX &world,
	           KRSceneContainer *scene) const; // leaves its last carrier; its old particles fly on

private:
	EmitterInfo();

	std::unique_ptr<EmitterNode> m_pEmitter;
	int32_t m_nQuantity = 0;
};

struct LightInfo
{
	LightIntervals aIntervals;
	int32_t nLoopCount = 0;
};

struct SFXSoundInfo
{
	std::string sName;
	float fRangeMin = 0, fRangeMax = 0; // for the AI's ears: the player's go by the sound table
	float fVolume = 1;
	bool bLooping = false;
};

struct VibrationInfo
{
	float GetStrength(float distance) const; // 1 within the least range, 0 beyond the largest

	float fAttackTime = 0, fIntensity = 0, fDecayTime = 0;
	float fMinRange = 500, fMaxRange = 1000;
	uint32_t nMotor = 0;
};

struct DecalInfo
{
	MeshRef pMesh;
	MaterialRef material;
	uint32_t nMode = 0, nList = 0;
};

// What an asset of kind "sfx" says: sections such as "[emitter]", with a key and its values in each line. A key begins
// in the first column, and whatever is no key is passed over. docs/effects.md lists them.
struct EffectScript
{
	void ParseScript(TextReader &text);

	std::vector<EmitterInfo> emitters;
	std::vector<LightInfo> lights;
	std::vector<SFXSoundInfo> sounds;
	std::vector<VibrationInfo> vibrations;
	std::optional<DecalInfo> decal;
	std::optional<ShockWaveInfo> shockWave;
	std::optional<float> soundGroupChance; // with it, one of the sounds plays, and only so often: 0 to 1
	bool bHighPriority = false;            // its sounds play even when players are scarce
};
