#include "game/weapons/WeaponNode.h"

#include "engine/foundation/KRMath.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/scene/cameras/CameraManager.h"
#include "engine/scene/cameras/ViewPortField.h"
#include "engine/scene/level/Environment.h"
#include "engine/script/TimeManager.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/weapons/WeaponFamily.h"

#include <algorithm>

namespace
{
// Materials of the first-person models
constexpr int32_t ROCKET_MATERIAL = 1;
constexpr int32_t FIRST_BELT_MATERIAL = 3, BELT_ROUNDS = 12;

constexpr int32_t NO_MODEL = 1; // what the animations answer

bool IsSeenThroughEyesOf(const SkinnedCharacterNode &character)
{
	return gCamera && gCamera->GetCameraType() == CAMERA_FIRST_PERSON && gCameraManager->FindView(&character);
}
} // namespace

// ---- Muzzle flashes

void WeaponNode::SetMuzzleFlashVisible(bool on)
{
	if (GetMultiMesh() && !IsFor(WeaponRole::ROCKETEER))
		GetMultiMesh()->SetMeshinstanceVisible(GetMode().nThirdPersonFlash, on);
}

void WeaponNode::ForceFPMuzzleFlash(bool on)
{
	m_Flash.bVisible = on;
	const int32_t material = GetWeaponFamily(GetWeaponCode()).flashMaterial;
	if (material == WeaponFamily::NO_FLASH)
		return;
	const bool hasLauncher = GetWeaponCode() == WEAPON_M203;
	ShowFPMaterial(material, on && !(hasLauncher && m_nMode == 1));
	if (hasLauncher)
		ShowFPMaterial(material + 1, on && m_nMode == 1);
}

void WeaponNode::FPMtlVisi(int32_t material, bool on)
{
	ShowFPMaterial(material, on);
	m_Flash.bVisible = on;
}

void WeaponNode::ShowFlash()
{
	if (m_Flash.bToggles)
	{
		m_Flash.bVisible = !m_Flash.bVisible;
		return SetMuzzleFlashVisible(m_Flash.bVisible);
	}
	if (m_Flash.bVisible)
		return;
	if (m_pFPMesh)
		m_pFPMesh->SetMeshinstanceVisible(GetMode().nFirstPersonFlash, true);
	SetMuzzleFlashVisible(true);
	m_Flash.bVisible = true;
	m_Flash.tHide.reset();
}

// Of both modes, for the mode may have changed since the shot.
void WeaponNode::HideFlashInstances()
{
	for (const FireModeData &mode : m_File.aModes)
	{
		if (GetMultiMesh())
			GetMultiMesh()->SetMeshinstanceVisible(mode.nThirdPersonFlash, false);
		if (m_pFPMesh)
			m_pFPMesh->SetMeshinstanceVisible(mode.nFirstPersonFlash, false);
	}
}

void WeaponNode::HideFlash()
{
	HideFlashInstances();
	ForceFPMuzzleFlash(false);
}

void WeaponNode::RefreshFlash(KRAbsoluteTime now)
{
	if (!m_Flash.bVisible || m_Flash.bToggles)
		return;
	if (!m_Flash.tHide)
		m_Flash.tHide = now + KRAbsoluteTime::FromSeconds(m_Flash.fSeconds);
	if (now >= *m_Flash.tHide)
		HideFlash();
}

// ---- The first-person model

SkinnedMultiMesh *WeaponNode::GetFPSkinnedMesh() const
{
	return dynamic_cast<SkinnedMultiMesh *>(m_pFPMesh.get());
}

bool WeaponNode::CreateFirstPersonSKMesh()
{
	if (GetFPSkinnedMesh())
		return false;
	m_pFPMesh = std::make_unique<SkinnedMultiMesh>();
	return true;
}

void WeaponNode::TakeFPMesh(const WeaponNode &prototype)
{
	m_pFPMesh = prototype.m_pFPMesh ? prototype.m_pFPMesh->Duplicate() : nullptr;
	HideFlash();
	ShowLoad(GetRoundsInClip());
}

void WeaponNode::ShowFPMaterial(int32_t material, bool on)
{
	if (MeshInstance *model = GetFPSkinnedMesh() ? m_pFPMesh->GetMeshInstance(0) : nullptr)
		model->SetMaterialVisible(material, on);
}

// What can be seen of the ammunition: the rocket in its tube, and the end of a belt.
void WeaponNode::ShowLoad(int32_t rounds)
{
	if (IsFor(WeaponRole::ROCKETEER))
		ShowFPMaterial(ROCKET_MATERIAL, rounds > 0);
	else if (IsNodeOfType(NODECLASS_SAW_RIFLE))
		for (int32_t round = 0; round < BELT_ROUNDS; ++round)
			ShowFPMaterial(FIRST_BELT_MATERIAL + round, round < rounds);
}

// Whoever carries it starts its animations, by his own clock.
KRScaledTime WeaponNode::GetAnimationTime() const
{
	return GetCarrier() ? GetCarrier()->GetNodeTime() : GetNodeTime();
}

int32_t WeaponNode::SetFirstPersonAnimationSlot(int32_t slot, KRScaledTime time, float blend)
{
	SkinnedMultiMesh *model = GetFPSkinnedMesh();
	return model ? model->SetAnimationSlot(slot, time, blend, false) : NO_MODEL;
}

int32_t WeaponNode::RestartFirstPersonAnimationSlot(int32_t slot, KRScaledTime time, float start)
{
	SkinnedMultiMesh *model = GetFPSkinnedMesh();
	return model ? model->RestartCurrentAnimationSlot(slot, false, time, start) : NO_MODEL;
}

int32_t WeaponNode::SetFirstPersonFFAnimationSlot(int32_t slot, KRScaledTime time, float blend, float start)
{
	SkinnedMultiMesh *model = GetFPSkinnedMesh();
	return model ? model->SetFFAnimationSlot(slot, time, blend, start, false) : NO_MODEL;
}

// ---- Sights

void WeaponNode::Sight(bool on)
{
	if (on != m_bSighted)
		m_tSightChange = gTimeManager->GetGameTime();
	if (HasSights())
		m_bSighted = on;
}

void WeaponNode::UpdateFPOffset(float blendSeconds)
{
	const KRAbsoluteTime elapsed = gTimeManager->GetGameTime() - m_tSightChange;
	const auto blend = KRAbsoluteTime::FromSeconds(blendSeconds);
	const float done = elapsed < blend ? std::max(elapsed / blend, 0.0f) : 1;
	const float raised = m_bSighted ? done : 1 - done;

	const SightInfo &sights = m_File.sights;
	const KRVECTOR3 angles = Lerp(sights.hip.vRotation, sights.sighted.vRotation, raised);
	MatRotationYawPitchRoll(&m_FPMatrix, angles.x, angles.y, angles.z);
	m_FPMatrix.SetPos(Lerp(sights.hip.vOffset, sights.sighted.vOffset, raised));
}

void WeaponNode::SetFirstPersonRotation(float yaw, float pitch, float roll)
{
	(m_bSighted ? m_File.sights.sighted : m_File.sights.hip).vRotation = {yaw, pitch, roll};
}

// ---- Drawing

void WeaponNode::SetVisible(bool visible, bool)
{
	MeshNode::SetVisible(visible, true);
	const Node *carrier = GetCarrier();
	if (!visible || !carrier)
		return;
	SetScene(carrier->GetScene());
	Place(GetAttachOffset() * carrier->GetAttachmentMatrix(carrier->FindAttachment(this)->nBone));
	ShowLoad(GetRoundsInClip()); // a reload may have been broken off
}

void WeaponNode::Render(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time)
{
	// The level is drawn once unseen: with the flash, the first shot need not wait for the driver.
	if (gdwFrameCount == 0)
	{
		SetMuzzleFlashVisible(true);
		RenderThirdPersonGeometry(camera, pass, time);
		SetMuzzleFlashVisible(false);
	}
	else if (const SkinnedCharacterNode *character = GetCharacter(); !character || !IsSeenThroughEyesOf(*character))
		RenderThirdPersonGeometry(camera, pass, time);
}

void WeaponNode::RenderThirdPersonGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time)
{
	const KRVECTOR3 position = GetPos();
	if (const SkinnedCharacterNode *character = GetCharacter())
		m_World.SetPos(position + character->GetRenderOffset());
	MeshNode::Render(camera, pass, time);
	m_World.SetPos(position);
}

bool WeaponNode::RenderFirstPersonGeometry(const KRMATRIX &hand, BaseCameraNode *, uint32_t pass, bool zoomed,
                                           KRAbsoluteTime time)
{
	if (!m_pFPMesh)
		return false;
	if (const SkinnedCharacterNode *character = SkinnedCharacterNode::From(GetCarrier()))
	{
		if (character->GetArms().ShowsMuzzleFlash())
			ForceFPMuzzleFlash(true);
		else
			HideFlash();
	}
	SkinnedMultiMesh *skinned = GetFPSkinnedMesh();
	if (skinned)
		skinned->Refresh(GetAnimationTime());
	if (!zoomed || (skinned && HasSights())) // a scope fills the view
		m_pFPMesh->Render(hand, pass, time);
	return true;
}
