#include "game/flow/HalvecsViewPort.h"

#include "engine/foundation/KRMath.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/LightEnvironment.h"
#include "engine/render/VertexShaderManager.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/script/TimeManager.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/screens/hud/ZoomSights.h"
#include "game/weapons/WeaponNode.h"

#include <algorithm>

namespace
{
constexpr float SIGHTING_SECONDS = 0.2f;
} // namespace

void HalvecsViewPort::Zoom(bool on)
{
	m_bZoomed = on;
	ShowZoomSights();
}

void HalvecsViewPort::ToggleNightvision(bool on)
{
	m_bNightVision = on;
	ShowZoomSights();
}

// Of the scope, or else of the goggles
void HalvecsViewPort::ShowZoomSights()
{
	if (!m_pZoomSights)
		return;
	if (m_bNightVision && !m_bZoomed)
		m_pZoomSights->SetZoomType(m_nNightVisionZoom);
	m_pZoomSights->SetFieldVisible(m_bZoomed || HasNightVision());
}

void HalvecsViewPort::SetZoomType(int32_t type)
{
	if (m_pZoomSights)
		m_pZoomSights->SetZoomType(type);
}

void HalvecsViewPort::ChangeZoomLevel(int32_t step)
{
	if (m_pZoomSights && m_bZoomed)
		m_pZoomSights->ChangeZoomLevel(step);
	ZoomUpdate();
}

int32_t HalvecsViewPort::GetCurrentZoomLevel() const
{
	return m_pZoomSights && m_bZoomed ? m_pZoomSights->GetZoomLevel() : 0;
}

void HalvecsViewPort::ZoomUpdate()
{
	if (!GetCamera() || GetCamera()->GetCameraType() == CAMERA_DEATH)
		return;
	const SkinnedCharacterNode *character = GetFocusCharacter();
	WeaponNode *weapon = character ? character->GetArms().GetEquippedWeapon() : nullptr;
	const bool hasSightsBeforeEye = weapon && weapon->IsSighted() && ShowsItem(HUD_WEAPON);
	ShowReticles(!m_bZoomed && !hasSightsBeforeEye);
	if (m_bZoomed && m_pZoomSights)
		return SetFOVX(m_pZoomSights->GetFOV());
	if (!weapon || !weapon->HasSights())
		return SetFOVY(m_fDefaultFOV);

	// The view narrows while the sights come up to the eye.
	const KRAbsoluteTime elapsed = gTimeManager->GetGameTime() - weapon->GetSightChangeTime();
	const float done = std::clamp(elapsed / KRAbsoluteTime::FromSeconds(SIGHTING_SECONDS), 0.0f, 1.0f);
	SetFOVY(Lerp(m_fDefaultFOV, weapon->GetSightedFPFOV(), weapon->IsSighted() ? done : 1 - done));
	weapon->UpdateFPOffset(SIGHTING_SECONDS);
}

void HalvecsViewPort::PushLensEffects(KRLightEnv &lights)
{
	static constexpr uint32_t FOG_COLOUR = 2, FIRST_LIGHT_COLOUR = 26, LIGHT_FACTORS = 43, AMBIENT = 44;
	static constexpr float LIGHT_GAIN = 8, DARKEST = 0.001f;
	VertexShaderManager &constants = *gVertexShaderManager;
	const KRVECTOR4 &colour = gKRRenderer->GetCurrentAttenuationColor();
	const KRVECTOR3 scale = Max({colour.x, colour.y, colour.z}, {DARKEST, DARKEST, DARKEST});

	const KRHardwareLightEnv &lamps = lights.GetStaticLights();
	for (uint32_t i = 0; i < (lamps.GetActiveNode() ? 1 : lamps.GetLights().size()); ++i)
	{
		const KRVECTOR4 light = constants.GetVertexShaderConstant(FIRST_LIGHT_COLOUR + i);
		constants.SetVertexShaderConstant4Floats(FIRST_LIGHT_COLOUR + i, 0, light.y * LIGHT_GAIN / scale.y, 0, light.w);
	}
	const KRVECTOR4 ambient = constants.GetVertexShaderConstant(AMBIENT);
	constants.SetVertexShaderConstant4Floats(FOG_COLOUR, 0, 0.5f, 0, 1);
	constants.SetVertexShaderConstant4Floats(AMBIENT, ambient.x / scale.x, ambient.y / scale.y, ambient.z / scale.z,
	                                         ambient.w);
	constants.SetVertexShaderConstant4Floats(LIGHT_FACTORS, 1, 1, 1, 100);
}

void HalvecsViewPort::RenderFirstPersonGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time)
{
	if (CharacterBody *character = CharacterBody::From(GetFocusNode()); character && ShowsItem(HUD_WEAPON))
		character->RenderFirstPersonGeometry(camera, pass, time);
}
