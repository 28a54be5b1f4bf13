#include "game/characters/player/Optics.h"

#include "engine/foundation/KRMath.h"
#include "game/ai/squads/Team.h"
#include "game/characters/CharacterManager.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/flow/HalvecsViewPort.h"
#include "game/weapons/WeaponNode.h"
#include "game/weapons/ZoomManager.h"
#include "platform/wii/WiimoteDevice.h"

#include <span>

namespace
{
constexpr int32_t SQUAD_SLOTS = 4;
constexpr float UNZOOMED_FOV = 60; // degrees

// Of the goggles on the head bone
constexpr KRVECTOR3 GOGGLES_OFFSET = {5.6f, 6.9f, 0}, GOGGLES_ANGLES = {180, 10, 90};

// The fields of view of his weapon's scope; none without one
std::span<const float> GetScopeLevels(const WeaponNode *weapon)
{
	const ZoomData *scope = weapon ? gZoomManager->GetZoomData(weapon->GetMode().nZoomType) : nullptr;
	return scope ? scope->levels : std::span<const float>();
}
} // namespace

Optics::Optics(SkinnedCharacterNode &man) : m_Man(man) {}

Optics::~Optics() = default;

// ---- Zoom

void Optics::Zoom(bool on)
{
	HalvecsViewPort *view = HalvecsViewPort::FindFollowing(&m_Man);
	if (!view || m_Man.GetAnimState().IsClimbing())
		return;

	WeaponNode *weapon = m_Man.GetArms().GetEquippedWeapon();
	if (on && weapon && (weapon->HasSights() || weapon->GetMode().nZoomType != FireModeData::NONE) &&
	    m_Man.GetAnimState().CanZoom())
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
		m_bRezoomPending = false;
		m_bZoomed = true;
	}
	else if (!on && IsZoomed())
	{
		view->Zoom(false);
		if (weapon)
			weapon->Sight(false);
		m_bZoomed = false;
	}
	gWiimoteDevice->AdjustForZoom(IsZoomed() ? view->GetCurrentZoomLevel() : -1);
}

// What he has aimed at becomes the middle of the sights.
void Optics::TurnToReticle(const HalvecsViewPort &view)
{
	const KRVECTOR2 reticle = view.GetReticlePos();
	m_Man.TurnBy(-Degrees((2 * reticle.x - 1) * std::tan(view.GetFOVX() / 2)),
	             Degrees((1 - 2 * reticle.y) * std::tan(view.GetFOVY() / 2)));
}

void Optics::ChangeZoomLevel(int32_t delta)
{
	HalvecsViewPort *view = HalvecsViewPort::FindFollowing(&m_Man);
	if (!view || !IsZoomed() || m_Man.GetAnimState().IsClimbing())
		return;
	view->ChangeZoomLevel(delta > 0 ? delta : -1);
	gWiimoteDevice->AdjustForZoom(view->GetCurrentZoomLevel());
}

void Optics::InputZoom(bool on)
{
	if (!m_Man.GetAnimState().IsSprinting())
		Zoom(on);
}

void Optics::InputZoomIn()
{
	if (!m_Man.GetAnimState().IsSprinting())
		ChangeZoomLevel(1);
}

void Optics::InputZoomCancel()
{
	if (!IsZoomed())
		return;
	for (size_t level = 1; level < ZoomManager::MOST_LEVELS; ++level)
		ChangeZoomLevel(-1);
	InputZoom(false);
}

// Sights go up and down. A scope goes through its levels, and then down.
void Optics::InputZoomCycle()
{
	const HalvecsViewPort *view = HalvecsViewPort::FindFollowing(&m_Man);
	if (!view || m_Man.GetAnimState().IsSprinting())
		return;
	const WeaponNode *weapon = m_Man.GetArms().GetEquippedWeapon();
	const bool hasSights = weapon && weapon->HasSights();
	if (hasSights ? !weapon->IsSighted() : !IsZoomed())
		Zoom(true);
	else if (!hasSights && view->GetCurrentZoomLevel() + 1 < std::ssize(GetScopeLevels(weapon)))
		ChangeZoomLevel(1);
	else
		InputZoomCancel();
}

float Optics::GetLookScale() const
{
	const WeaponNode *weapon = m_Man.GetArms().GetEquippedWeapon();
	const HalvecsViewPort *view = HalvecsViewPort::FindFollowing(&m_Man);
	if (!IsZoomed() || !weapon || weapon->IsSighted() || !view)
		return 1;
	const std::span<const float> levels = GetScopeLevels(weapon);
	const size_t level = view->GetCurrentZoomLevel();
	return level < levels.size() ? levels[level] / UNZOOMED_FOV : 1;
}

void Optics::SuspendZoom()
{
	m_bRezoomPending = IsZoomed() || m_bRezoomDue;
	m_bRezoomDue = false;
	if (IsZoomed())
		Zoom(false);
}

void Optics::ResumeZoom()
{
	m_bRezoomDue = std::exchange(m_bRezoomPending, false) && m_Man.GetArms().GetEquippedWeapon()->HasAmmo();
}

// An event comes before its animation has ended, and until then he cannot aim.
void Optics::RefreshRezoom()
{
	if (!m_Man.GetAnimState().IsTransitioning() && std::exchange(m_bRezoomDue, false))
		Zoom(true);
}

// ---- Night vision

void Optics::SetNightVision(bool available)
{
	m_bHasNightVision = available;
	if (!available)
		return;
	if (!m_pNightVisionGoggles)
		m_pNightVisionGoggles = gCharacterManager->AcquireNightVisionGoggles();
	m_nNightVisionZoom = gZoomManager->RegisterZoomType("scopenv");
}

void Optics::InputToggleNightVision()
{
	HalvecsViewPort *view = HalvecsViewPort::FindFollowing(&m_Man);
	if (const WeaponNode *weapon = m_Man.GetArms().GetEquippedWeapon();
	    view && IsZoomed() && weapon && !weapon->IsSighted())
	{
		for (int32_t level = view->GetCurrentZoomLevel(); level > 0; --level) // goggles do not fit behind a scope
			ChangeZoomLevel(-1);
		InputZoom(false);
	}

	m_bNightVisionOn = !IsNightVisionOn();
	if (IsNightVisionOn() && m_Man.GetCameraType() == CAMERA_FIRST_PERSON && !m_Man.GetAI() && m_Man.IsInPlayerTeam())
		for (int32_t slot = 0; slot < SQUAD_SLOTS; ++slot)
			if (SkinnedCharacterNode *mate = m_Man.GetTeam()->GetMember(slot);
			    mate && !mate->GetOptics().IsNightVisionOn())
				mate->GetOptics().InputToggleNightVision();
	if (view && m_bHasNightVision)
	{
		view->SetNightVisionZoomType(m_nNightVisionZoom); // he may have got the goggles before the view
		view->ToggleNightvision(IsNightVisionOn());
	}
}

void Optics::RenderGoggles(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time)
{
	if (!m_pNightVisionGoggles || !IsNightVisionOn())
		return;
	m_pNightVisionGoggles->SetTransform(Node::RotationFromDegrees(GOGGLES_ANGLES) * Translation(GOGGLES_OFFSET) *
	                                    m_Man.GetBoneWorldMat(m_Man.GetHeadBone()));
	m_pNightVisionGoggles->Transform();
	m_pNightVisionGoggles->RenderGeometry(camera, pass, time);
}
