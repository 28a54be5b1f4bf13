/*
 * Keeps sets of lights sorted by how near their reach comes to the viewer, and loads them into
 * consecutive hardware slots. Add fills a set after Clear; KRLightEnv::Push then loads the static
 * set, and the effect set from the slot where the static one ended. Slots that the push before lit
 * and this one did not refill are switched off.
 */
#include "engine/render/LightEnvironment.h"

#include "engine/foundation/KRMath.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/materials/BaseMaterial.h"

#include <algorithm>

namespace
{

constexpr size_t MOST_LIGHTS = 7;          // in a set
constexpr uint32_t MOST_LIGHT_SLOTS = 8;   // of the hardware
constexpr uint32_t STATIC_LIGHT_SLOTS = 4; // one more is left to effects

constexpr float DIRECTIONAL_RANGE = 5000;

float DistanceToReach(const KRLIGHT &light, KRVECTOR3 viewer)
{
	// Negative when the viewer stands inside the reach: 100 away with range 150 gives -50, which
	// sorts ahead of 100 away with range 30, which gives 70.
	return Distance(light.position, viewer) - light.range;
}

void LoadLight(uint32_t slot, const KRLIGHT &light)
{
	gKRRenderer->SetLightColor(slot, light.diffuse, false);
	gKRRenderer->SetLightPosition(slot, light.position);
	bool spot = light.type == KRLIGHTTYPE_SPOT;
	gKRRenderer->SetLightCutoff(slot, spot ? Degrees(light.phi) : 90, spot);
	if (light.type != KRLIGHTTYPE_POINT)
		gKRRenderer->SetLightDirection(slot, light.direction);
	gKRRenderer->SetLightRange(slot, light.type == KRLIGHTTYPE_DIRECTIONAL ? DIRECTIONAL_RANGE : light.range);
	gKRRenderer->LightEnable(slot, true);
}

} // namespace

void KRHardwareLightEnv::Add(const KRLIGHT &light, KRVECTOR3 viewer)
{
	auto isNearer = [&viewer](float distance, const KRLIGHT &other)
	{ return distance < DistanceToReach(other, viewer); };
	// The search relies on the list's order, so the viewer must stay the same for all lights added
	// between two clears.
	auto place = std::upper_bound(m_Lights.begin(), m_Lights.end(), DistanceToReach(light, viewer), isNearer);
	m_Lights.insert(place, light);
	if (m_Lights.size() > MOST_LIGHTS)
		m_Lights.pop_back();
}

uint32_t KRHardwareLightEnv::Push(uint32_t firstSlot, uint32_t flags) const
{
	uint32_t slot = firstSlot;
	if (slot >= MOST_LIGHT_SLOTS || !(flags & KRRENDER_MAIN))
		return slot;
	for (const KRLIGHT &light : m_Lights)
	{
		LoadLight(slot++, light);
		// Tested after loading, so a set that starts at slot 4 still gets one light, while one
		// that starts at slot 2 gets two at most.
		if (slot >= STATIC_LIGHT_SLOTS)
			break;
	}
	return slot;
}

const KRLIGHT *KRHardwareLightEnv::CalculateEncompassingLight(KRVECTOR3 point, KRVECTOR3 *direction) const
{
	for (const KRLIGHT &light : m_Lights)
	{
		KRVECTOR3 toLight = light.position - point;
		// The list is in the viewer's order, so the first light that passes need not be the
		// nearest to the point.
		if (Vec3Normalize(&toLight) >= light.range)
			continue;
		if (direction)
			*direction = toLight;
		return &light;
	}
	return nullptr;
}

bool KRLightEnv::Push(bool staticLights, bool effectLights, uint32_t flags)
{
	// The slots belong to the hardware, so what burns there was lit by whichever environment was pushed last.
	static uint32_t lastLit = MOST_LIGHTS;

	uint32_t lit = 0;
	if (staticLights)
		lit = m_Static.Push(lit, flags);
	if (effectLights)
		lit = m_Effects.Push(lit, flags);
	for (uint32_t slot = lit; slot < lastLit; ++slot)
		gKRRenderer->LightEnable(slot, false);
	lastLit = lit;
	return lit > 0;
}
