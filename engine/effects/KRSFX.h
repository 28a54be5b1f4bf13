#pragma once

#include "engine/effects/EffectRef.h"
#include "engine/effects/EffectScript.h"

class LightNode;

// The parts of an effect that a start plays. Its mark needs a surface: see StartOnSurface.
enum SFXPart : uint32_t
{
	SFX_SOUNDS = 0x1,
	SFX_LIGHTS = 0x2,
	SFX_EMITTERS = 0x4,
	SFX_SHOCK_WAVE = 0x10,
	SFX_VIBRATION = 0x20,
	SFX_EVERYTHING = 0xFFFFFFFF
};

// All that happens at once when something fires, hits, explodes or burns. Effects are shared by name: hold one in an
// EffectRef. Each start takes the next of its copies of the emitters, so the oldest start gives up its own.
class KRSFX
{
public:
	static KRSFX *Load(const char *name, uint32_t copies); // one use; null without such a script
	void AddRef() { ++m_nUses; }
	void Release(); // the last one ends it

	// The matrix's Z axis is where it points. Its emitters ride on the originator, or on that bone of his.
	void Start(const KRMATRIX &world, KRSceneContainer *scene, bool positional = true, Node *originator = nullptr,
	           int32_t bone = Attachment::NO_BONE, uint32_t parts = SFX_EVERYTHING);
	void StartOnSurface(const TRIANGLE_COLLISION_DATA &contact, KRSceneContainer *scene); // leaves its mark there

	const std::string &GetSFXName() const { return m_sName; }
	const EffectScript &GetScript() const { return m_Script; }
	ShockWaveInfo *GetShockWaveInfo() { return m_Script.shockWave ? &*m_Script.shockWave : nullptr; }
	void SetHighPriority(bool on) { m_Script.bHighPriority = on; }

	static LightNode *FindFreeLight(); // eight are handed out in turn, switched off; null when none can be had
	// Draws a particle and a mark of every loaded effect, so that no first start has to wait for the driver.
	static void WarmUp(KRAbsoluteTime time);
	static void ServeCollisionTable(); // tells it how to load effects, which lie above its layer
	static void Cleanup();             // between levels: forgets effects and lights, which their holders end

private:
	KRSFX(const char *name, TextReader &text, uint32_t copies);
	~KRSFX();

	bool CanPlay(const KRSceneContainer *scene) const;
	void PlayLights(KRVECTOR3 place, KRSceneContainer *scene) const;
	void PlaySounds(KRVECTOR3 place, KRSceneContainer *scene, bool positional, Node *originator) const;
	void PlayEmitters(const KRMATRIX &world, KRSceneContainer *scene, Node *originator, int32_t bone);
	void PlaceDecal(const TRIANGLE_COLLISION_DATA &contact, const KRMATRIX &world) const;
	void ApplyShockWave(const KRMATRIX &world, KRSceneContainer &scene) const;
	void Vibrate(KRVECTOR3 place) const;

	std::string m_sName;
	EffectScript m_Script;
	std::vector<std::vector<EmitterInfo>> m_Copies; // of the script's emitters
	size_t m_nNextTurn = 0;                         // 0 is the script's own
	uint32_t m_nUses = 1;
};
