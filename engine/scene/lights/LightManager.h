#pragma once

#include "engine/foundation/KRTypes.h"
#include "engine/script/Manager.h"

#include <vector>

class KRLightEnv;
class KRSceneContainer;
class KRVisibilityClipper;
class LightNode;

// The list of all lights of the loaded level, from which each view's are chosen.
class LightManager : public Manager
{
public:
	static constexpr char EFFECT_LIGHT_PREFIX[] = "sfxlight"; // of the names of those that effects light for a moment

	explicit LightManager(size_t capacity); // 100 in the game
	~LightManager() override;

	// A new light of the type that the text contains, the caller's to put into a scene. Null when the list is full.
	[[nodiscard]] LightNode *AcquireLight(const char *type, const char *name);
	void ReleaseLight(const LightNode *light); // a light calls it when it dies
	const std::vector<LightNode *> &GetLights() const { return m_Lights; }
	void Cleanup() override { m_Lights.clear(); } // their scenes delete them

	// Fills a scene's two sets with its burning point lights that the view may see.
	void RefreshLights(KRLightEnv &sets, const KRVisibilityClipper &clipper, const KRSceneContainer &scene) const;
	// How much light falls on the point. The average position of the lights that reach it, or the point itself.
	float CalculateLightIntensity(KRVECTOR3 point, KRVECTOR3 *averagePosition = nullptr) const;

private:
	std::vector<LightNode *> m_Lights;
	size_t m_nCapacity;
};

extern LightManager *gLightManager; // null while there is no picture
