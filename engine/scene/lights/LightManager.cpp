/*
 * Keeps a list of lights and draws two things from it: the point lights that a view needs, and the
 * brightness at a given point. AcquireLight makes a light and lists it but leaves ownership to the
 * caller, so the list holds bare pointers. A dying light takes itself off through gLightManager,
 * so the manager has to outlive its lights.
 */
#include "engine/scene/lights/LightManager.h"

#include "engine/foundation/KRMath.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRVisibility.h"
#include "engine/scene/lights/LightNode.h"

#include <algorithm>

LightManager *gLightManager = nullptr;

namespace
{
constexpr float VISIBILITY_MARGIN = 100;   // what stands at the edge of the picture is lit from beyond it
constexpr float LEAST_ATTENUATION = 0.01f; // a point light has none at all at its own place

// The strongest colour channel divided by the attenuation. A red of 0.5 with a linear factor of
// 0.0015 gives 0.5 / 0.15 = 3.33 at distance 100, and 0.5 / 0.01 = 50 at distance 0, where the
// floor prevents a division by zero.
float GetIntensity(const KRLIGHT &light, float distance)
{
	const float attenuation = light.attenuation0 + distance * (light.attenuation1 + distance * light.attenuation2);
	return std::max({light.diffuse.r, light.diffuse.g, light.diffuse.b}) / std::max(attenuation, LEAST_ATTENUATION);
}
} // namespace

LightManager::LightManager(size_t capacity) : m_nCapacity(capacity)
{
	gLightManager = this;
}

LightManager::~LightManager()
{
	gLightManager = nullptr;
}

LightNode *LightManager::AcquireLight(const char *type, const char *name)
{
	// Tested before the allocation, so a full list costs nothing and changes nothing.
	if (m_Lights.size() == m_nCapacity)
		return nullptr;
	LightNode *light = m_Lights.emplace_back(new LightNode);
	for (const KRLIGHTTYPE known : {KRLIGHTTYPE_DIRECTIONAL, KRLIGHTTYPE_POINT, KRLIGHTTYPE_SPOT})
		if (std::string_view(type).find(LightNode::GetTypeName(known)) != std::string_view::npos)
		{
			light->SetType(known);
			light->Init(name, true);
			break;
		}
	return light;
}

void LightManager::ReleaseLight(const LightNode *light)
{
	std::erase(m_Lights, light);
}

void LightManager::RefreshLights(KRLightEnv &sets, const KRVisibilityClipper &clipper,
                                 const KRSceneContainer &scene) const
{
	sets.GetStaticLights().Clear();
	sets.GetEffectLights().Clear();
	for (const LightNode *node : m_Lights)
	{
		const KRLIGHT &light = node->GetLight();
		// The range widens the test because a light outside the picture can still light what is in
		// it.
		if (node->GetScene() != &scene || light.type != KRLIGHTTYPE_POINT || !node->IsActive() ||
		    node->IsAmbientLight() || !clipper.TestVisibility(VISIBILITY_MARGIN + light.range, node->GetTransform()))
			continue;
		if (!std::string_view(node->GetName()).starts_with(EFFECT_LIGHT_PREFIX))
			sets.GetStaticLights().Add(light, clipper.GetEye());
		else if (gEnvironment->WantsDetails())
			sets.GetEffectLights().Add(light, clipper.GetEye());
	}
}

float LightManager::CalculateLightIntensity(KRVECTOR3 point, KRVECTOR3 *averagePosition) const
{
	float intensity = 0, count = 0;
	KRVECTOR3 positions;
	for (const LightNode *node : m_Lights)
	{
		const float distance = Distance(point, node->GetPos());
		if (!node->IsActive() || distance >= node->GetLight().range)
			continue;
		intensity += GetIntensity(node->GetLight(), distance);
		positions += node->GetPos();
		++count;
	}
	// Without a light in reach there is nothing to divide by.
	if (averagePosition)
		*averagePosition = count > 0 ? positions / count : point;
	return intensity;
}
