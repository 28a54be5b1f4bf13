#include "game/characters/SkinnedCharacterNode.h"

#include "engine/foundation/KRMath.h"
#include "game/ai/squads/Team.h"
#include "game/characters/CharacterManager.h"
#include "game/flow/HalvecsApp.h"
#include "game/flow/HalvecsViewPort.h"
#include "game/weapons/WeaponNode.h"
#include "game/weapons/ZoomManager.h"
#include "platform/wii/WiimoteDevice.h"

namespace
{
constexpr int32_t SQUAD_SLOTS = 4;
} // namespace

void SkinnedCharacterNode::Zoom(bool on)
{
	HalvecsViewPort *view = gHalvecsApp->FindViewPort(this);
	if (!view || m_AnimState.IsClimbing())
		return;

	WeaponNode *weapon = GetEquippedWeapon();
	if (on && weapon && (weapon->HasSights() || weapon->GetMode().nZoomType != FireModeData::NONE) &&
	    m_AnimState.CanZoom())
	{
		if (weapon->HasSights())
			weapon->Sight(true);
		else
		{
			if (IsNightVisionOn())
				InputToggleNightVision();
			view->SetZoomType(weapon->GetMode().nZoomType);
			view->Zoom(true);
		}
		TurnToReticle(*view);
		m_Optics.m_bRezoomPending = false;
		m_Optics.m_bZoomed = true;
	}
	else if (!on && IsZoomed())
	{
		view->Zoom(false);
		if (weapon)
			weapon->Sight(false);
		m_Optics.m_bZoomed = false;
	}
	gWiimoteDevice->AdjustForZoom(IsZoomed() ? view->GetCurrentZoomLevel() : -1);
}

// What he has aimed at becomes the middle of the sights.
void SkinnedCharacterNode::TurnToReticle(const HalvecsViewPort &view)
{
	const KRVECTOR2 reticle = view.GetReticlePos();
	m_Facing.m_fYawInput -= Degrees((2 * reticle.x - 1) * std::tan(view.GetFOVX() / 2));
	m_Facing.m_fPitchInput += Degrees((1 - 2 * reticle.y) * std::tan(view.GetFOVY() / 2));
}

void SkinnedCharacterNode::ChangeZoomLevel(int32_t delta)
{
	HalvecsViewPort *view = gHalvecsApp->FindViewPort(this);
	if (!view || !IsZoomed() || m_AnimState.IsClimbing())
		return;
	view->ChangeZoomLevel(delta > 0 ? delta : -1);
	gWiimoteDevice->AdjustForZoom(view->GetCurrentZoomLevel());
}

void SkinnedCharacterNode::InputToggleNightVision()
{
	HalvecsViewPort *view = gHalvecsApp->FindViewPort(this);
	if (const WeaponNode *weapon = GetEquippedWeapon(); view && IsZoomed() && weapon && !weapon->IsSighted())
	{
		for (int32_t level = view->GetCurrentZoomLevel(); level > 0; --level) // goggles do not fit behind a scope
			ChangeZoomLevel(-1);
		if (!m_AnimState.IsSprinting())
			Zoom(false);
	}

	m_Optics.m_bNightVisionOn = !IsNightVisionOn();
	if (IsNightVisionOn() && GetCameraType() == CAMERA_FIRST_PERSON && !m_pAI && IsInPlayerTeam())
		for (int32_t slot = 0; slot < SQUAD_SLOTS; ++slot)
			if (SkinnedCharacterNode *mate = GetTeam()->GetMember(slot); mate && !mate->IsNightVisionOn())
				mate->InputToggleNightVision();
	if (view && m_Optics.m_bHasNightVision)
	{
		view->SetNightVisionZoomType(m_Optics.m_nNightVisionZoom); // he may have got the goggles before the view
		view->ToggleNightvision(IsNightVisionOn());
	}
}

void SkinnedCharacterNode::SetNightVision(bool available)
{
	m_Optics.m_bHasNightVision = available;
	if (!available)
		return;
	if (!m_pNightVisionGoggles)
		m_pNightVisionGoggles = gCharacterManager->AcquireNightVisionGoggles();
	m_Optics.m_nNightVisionZoom = gZoomManager->RegisterZoomType("scopenv");
}
