#pragma once

#include "engine/foundation/KRTypes.h"

#include <cstdint>
#include <vector>

enum KRLIGHTTYPE : int32_t
{
	KRLIGHTTYPE_POINT = 1,
	KRLIGHTTYPE_SPOT = 2,
	KRLIGHTTYPE_DIRECTIONAL = 3
};

// What a light shines like. Light nodes keep one each; position and direction are in the world.
struct KRLIGHT
{
	KRLIGHTTYPE type = KRLIGHTTYPE_POINT;
	KRCOLORVALUE diffuse, specular, ambient;
	KRVECTOR3 position, direction;
	float range = 0;
	float falloff = 0;
	float attenuation0 = 0, attenuation1 = 0, attenuation2 = 0;
	float theta = 0, phi = 0; // inner and outer angle of a spot light's cone, in radians
};

// The seven lights that matter most for one view of one scene, nearest first. They are copies: a light may die
// between the choice and the drawing.
class KRHardwareLightEnv
{
public:
	void Clear() { m_Lights.clear(); }
	// Keeps the list sorted and at seven lights: a light counts by how far its reach ends from the viewer.
	void Add(const KRLIGHT &light, KRVECTOR3 viewer);
	const std::vector<KRLIGHT> &GetLights() const { return m_Lights; }

	// Loads the lights into the renderer from a slot on, four at most and at least one, and only in the main pass
	// (flag bit 0). The next free slot.
	uint32_t Push(uint32_t firstSlot, uint32_t flags) const;
	// The first light that reaches the point, or null; the direction, when asked for, leads from the point to it.
	const KRLIGHT *CalculateEncompassingLight(KRVECTOR3 point, KRVECTOR3 *direction = nullptr) const;

	void SetActiveNode(bool active) { m_bActiveNode = active; } // while the scene draws its nodes
	bool GetActiveNode() const { return m_bActiveNode; }

private:
	std::vector<KRLIGHT> m_Lights;
	bool m_bActiveNode = false;
};

// The lights of one scene: those that always stand there, and those that effects light for a moment.
class KRLightEnv
{
public:
	KRHardwareLightEnv &GetStaticLights() { return m_Static; }
	KRHardwareLightEnv &GetEffectLights() { return m_Effects; }

	// Lights what was chosen and switches off what the push before left burning. Whether any light is lit.
	bool Push(bool staticLights, bool effectLights, uint32_t flags);

private:
	KRHardwareLightEnv m_Static, m_Effects;
};
