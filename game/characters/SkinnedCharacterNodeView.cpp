#include "game/characters/SkinnedCharacterNode.h"

#include "engine/foundation/KRMath.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "engine/scene/cameras/PlayerCameras.h"
#include "engine/scene/level/Environment.h"
#include "engine/settings/KRLanguageStrings.h"
#include "game/ai/squads/LookedAt.h"
#include "game/flow/HalvecsApp.h"
#include "game/flow/HalvecsViewPort.h"
#include "game/vehicles/GroundVehicleNode.h"
#include "game/weapons/WeaponNode.h"

namespace
{
constexpr float MOUSE_LOOK_HEIGHT = 80;
constexpr float LOOK_DISTANCE = 9'999'999;
constexpr float TILT_SPEED = 1, TILT_RETURN_SPEED = 0.25f; // radians a second

// The arms' origin, from the eye
constexpr float ARMS_AHEAD = 6, ARMS_BELOW = 30;

constexpr float FASTEST_BOB = 40; // units a second: after getting up, his hip is still on its way

// Of the goggles on the head bone
constexpr KRVECTOR3 GOGGLES_OFFSET = {5.6f, 6.9f, 0}, GOGGLES_ANGLES = {180, 10, 90};

// The arms face -Y like any figure, and an eye looks along +Y.
KRMATRIX FacingAlong(KRVECTOR3 look, const KRMATRIX &eye, KRVECTOR3 origin)
{
	const KRVECTOR3 up = Normalized(Cross(eye.GetRow(0), look));
	return MatrixFromRows(Cross(up, look), -look, up, origin);
}

KRMATRIX GetHandMatrix(const WeaponNode *weapon) // which brings its sights to the eye
{
	return weapon ? weapon->GetFirstPersonMatrix() : KRMATRIX{};
}
} // namespace

// ---- Views that follow him

void SkinnedCharacterNode::UponUnFocus()
{
	SetCameraType(CAMERA_THIRD_PERSON);
	m_View.m_bFocused = false;
}

void SkinnedCharacterNode::ShowGameMessage(const char *key, uint32_t priority) const
{
	constexpr float MESSAGE_SECONDS = 3;
	if (HalvecsViewPort *view = IsPlayer() ? gHalvecsApp->FindViewPort(this) : nullptr)
		view->SetGameMessageText(Translate(key).c_str(), MESSAGE_SECONDS, priority);
}

void SkinnedCharacterNode::SetMyGameHintText(const char *text, float seconds) const
{
	if (HalvecsViewPort *view = gHalvecsApp->FindViewPort(this))
		view->SetGameHintText(text, seconds);
}

// ---- His eyes

void DamageTilt::Refresh(float seconds)
{
	const float speed = m_fDamageTiltTarget > 0 ? TILT_SPEED : TILT_RETURN_SPEED;
	m_fDamageTiltAngle = Approach(m_fDamageTiltAngle, m_fDamageTiltTarget, speed * seconds);
	if (m_fDamageTiltAngle == m_fDamageTiltTarget)
		m_fDamageTiltTarget = 0;
}

void SkinnedCharacterNode::RefreshView()
{
	m_Tilt.Refresh(GetFrameSeconds());
	CalculateFirstPersonPosition();
	CalculateFirstPersonMatrix();
	if (m_pFirstPersonMesh && GetCameraType() == CAMERA_FIRST_PERSON)
		m_pFirstPersonMesh->Refresh(GetNodeTime());
}

void SkinnedCharacterNode::CalculateFirstPersonPosition()
{
	const KRVECTOR3 way = GetPos() - std::exchange(m_Footing.m_vLastPosition, GetPos());
	const bool hasWalked = GetRefreshCount() > 1 && GetFrameSeconds() > 0; // and was not just put there
	m_Footing.m_vVelocity = hasWalked ? way / GetFrameSeconds() : KRVECTOR3{};

	const KRVECTOR3 feet = GetFloatBoneWorldPos();
	const bool bobs = GetStance() == STANCE_STANDING && !m_AnimState.IsRisingFromProne();
	const float drift = bobs ? (GetPos() - feet - m_View.m_vFloatBoneRestOffset).z : 0;
	m_View.m_vFloatBoneDrift.z = Approach(m_View.m_vFloatBoneDrift.z, drift, FASTEST_BOB * GetFrameSeconds());
	m_View.m_vFirstPersonCameraPos = feet + TransformDirection(GetEyeOffset(), m_World);
	m_View.m_vFirstPersonCameraOffset = m_View.m_vFirstPersonCameraPos - GetPos();
}

// From his feet, in his own frame. Standing, the eye follows the hip's bob.
KRVECTOR3 SkinnedCharacterNode::GetEyeOffset() const
{
	const FirstPersonView &view = m_View;
	const AnimStateCharacter &state = m_AnimState;
	const KRVECTOR3 standing = view.m_vStandEyeOffset, crouched = view.m_vCrouchEyeOffset,
	                prone = view.m_vProneEyeOffset;
	const float done = state.GetLBElapsedPercent();
	if (state.IsGoingProne())
		return Lerp(state.StartedFromCrouch() ? crouched : standing, prone, done);
	if (state.IsRisingFromProne())
		return Lerp(prone, state.IsCrouched() ? crouched : standing, done);
	if (state.HasAction(ACTION_CROUCHING_DOWN))
		return Lerp(standing, crouched, done);
	if (state.HasAction(ACTION_STANDING_UP))
		return Lerp(crouched, standing, done);

	const float lean = m_Facing.m_fLean / FULL_LEAN;
	if (state.IsCrouched() && !state.IsSprinting())
		return Lerp(crouched, lean > 0 ? view.m_vCrouchLeanRightOffset : view.m_vCrouchLeanLeftOffset, std::abs(lean));
	if (state.IsProne())
		return prone;
	if (lean != 0)
		return Lerp(standing, lean > 0 ? view.m_vStandLeanRightOffset : view.m_vStandLeanLeftOffset, std::abs(lean));
	return standing + view.m_vFloatBoneDrift * view.m_fCameraBoneFollow;
}

KRMATRIX SkinnedCharacterNode::CalculateFirstPersonMatrix()
{
	KRVECTOR3 ahead = YawDirection(GetYaw() + m_Facing.m_fUpperBodyRotation - 90); // at a yaw of 0 he faces -Y
	KRVECTOR3 look = ahead * std::cos(Radians(GetPitch())) + WORLD_UP * std::sin(Radians(GetPitch()));
	if (GetMyMount()) // his seat turns him, so he sees what he can shoot at only by looking along the gun
	{
		look = GetMouseLookViewVector();
		ahead = Normalized(Flat(look));
	}
	const KRVECTOR3 right = Cross(ahead, WORLD_UP);
	KRMATRIX tilt;
	MatRotationAxis(&tilt, &m_Tilt.m_vDamageTiltAxis, m_Tilt.m_fDamageTiltAngle);
	return m_View.m_matFirstPerson = MatrixFromRows(right, look, Cross(right, look)) * tilt;
}

KRVECTOR3 SkinnedCharacterNode::GetMouseLookCameraPos() const
{
	if (const GroundVehicleNode *vehicle = GetMyVehicle())
		return vehicle->GetCamAttachPoint(m_nVehicleSeat);
	return GetFloatBoneWorldPos() + WORLD_UP * MOUSE_LOOK_HEIGHT;
}

KRVECTOR3 SkinnedCharacterNode::GetMouseLookViewVector() const
{
	const GroundVehicleNode *vehicle = GetMyVehicle();
	return vehicle ? vehicle->GetAimVector(m_nVehicleSeat) : GetLookDirection();
}

std::optional<LookedAt> SkinnedCharacterNode::GetLookAtPoint() const
{
	const bool firstPerson = GetCameraType() == CAMERA_FIRST_PERSON;
	if (!firstPerson && GetCameraType() != CAMERA_MOUSE_LOOK)
		return {};
	const KRVECTOR3 eye = firstPerson ? GetFirstPersonCameraPos() : GetMouseLookCameraPos();
	const KRVECTOR3 look = firstPerson ? GetLookDirection() : GetMouseLookViewVector();
	const IgnoreInSweeps himself(this);
	if (!gEnvironment->SphereIntersectsAnything(GetScene(), eye, look * LOOK_DISTANCE, 0, SWEEP_SHOT))
		return {};
	Node *node = gCollisionData.node;
	return LookedAt{CharacterBody::From(node) ? node->GetPos() : gCollisionData.point,
	                node ? node->GetScene() : gCollisionData.scene, node, gCollisionData.normal};
}

// ---- His arms

bool SkinnedCharacterNode::LoadFirstPersonSKM(const char *sleeves)
{
	auto arms = std::make_unique<SkinnedMultiMesh>();
	if (!arms->LoadSkinnedMesh("character_fp"))
		return false;
	const std::string parts[] = {std::string(sleeves) + "_fp_l", std::string(sleeves) + "_fp_r", "hand_fp_l",
	                             "hand_fp_r"};
	for (int32_t part = 0; part < std::ssize(parts); ++part)
	{
		if (!arms->LoadMesh(parts[part].c_str(), part))
			return false;
		arms->LoadMaterial(0, parts[part].c_str(), part);
	}
	SetFirstPersonMesh(std::move(arms));
	return true;
}

bool SkinnedCharacterNode::LoadFirstPersonSKMFile(const char *file)
{
	auto arms = std::make_unique<SkinnedMultiMesh>();
	const bool loaded = arms->LoadSkinnedMesh(file);
	SetFirstPersonMesh(loaded ? std::move(arms) : nullptr);
	return loaded;
}

void SkinnedCharacterNode::SetFirstPersonMesh(std::unique_ptr<SkinnedMultiMesh> arms)
{
	m_View.m_nFirstPersonAttachBone = arms ? arms->FindBoneIDByPartialName("rhand_attach") : SkinnedMultiMesh::NONE;
	m_pFirstPersonMesh = std::move(arms);
}

// For what rides on their bones
KRMATRIX SkinnedCharacterNode::GetArmsRoot() const
{
	const KRMATRIX &eye = m_View.m_matFirstPerson;
	const KRVECTOR3 origin = GetPos() + m_View.m_vFirstPersonCameraOffset - eye.GetRow(2) * m_View.m_fCameraZOffset +
	                         m_View.m_vFloatBoneDrift * m_View.m_fFirstPersonBob;
	return GetHandMatrix(GetEquippedWeapon()) * FacingAlong(GetLookDirection(), eye, origin);
}

// They point at the reticle.
KRMATRIX SkinnedCharacterNode::GetDrawnArmsRoot(const KRMATRIX &eye) const
{
	KRVECTOR3 aim = eye.GetRow(1);
	if (const HalvecsViewPort *view = gHalvecsApp->FindViewPort(this); view && !gBaseApp->IsPaused())
		aim = view->GetVectorFromScreenPoint(view->GetReticlePos().x, view->GetReticlePos().y).vDirection;
	return GetHandMatrix(GetWeaponInHand()) *
	       FacingAlong(aim, eye, eye.GetPos() + eye.GetRow(1) * ARMS_AHEAD - eye.GetRow(2) * ARMS_BELOW);
}

bool SkinnedCharacterNode::RenderFirstPersonGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time)
{
	if (!m_pFirstPersonMesh || m_AnimState.IsClimbing() || gBaseApp->IsSplitScreenMode() ||
	    gHalvecsApp->IsActiveSquadmate(this))
		return false;

	const KRMATRIX root = GetDrawnArmsRoot(camera->GetTransform());
	if (!IsZoomed() || (GetEquippedWeapon() && GetEquippedWeapon()->HasSights()))
		m_pFirstPersonMesh->Render(root, pass, time);
	if (WeaponNode *weapon = GetWeaponInHand())
	{
		m_View.m_matFirstPersonAttach = m_pFirstPersonMesh->GetBoneWorldMat(m_View.m_nFirstPersonAttachBone, root);
		weapon->RenderFirstPersonGeometry(m_View.m_matFirstPersonAttach, camera, pass, IsZoomed(), time);
	}
	return true;
}

// ---- As others see him

void SkinnedCharacterNode::Render(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time)
{
	if (IsNotRendered())
		return;
	ShowMuzzleFlash();
	if (gBaseApp->IsSplitScreenMode())
		UpdateAimParallaxTwistAndPitch();

	// Neither the physics nor the portals are to take this for a move.
	const KRVECTOR3 place = GetPos();
	m_World.SetPos(place + m_vProneRenderOffset);
	CharacterBody::Render(camera, pass, time);
	m_World.SetPos(place);
}

// It is counted in frames that are drawn, so that none is missed.
void SkinnedCharacterNode::ShowMuzzleFlash()
{
	const bool flashes = m_Attack.m_nMuzzleFlashFrames > 0;
	m_Attack.m_nMuzzleFlashFrames -= flashes;
	if (WeaponNode *weapon = GetEquippedWeapon())
		weapon->SetMuzzleFlashVisible(flashes);
	else if (const VehicleMount *mount = GetMyMount(); mount && mount->pGunWeapon && flashes && HasTriggerDown())
		mount->pGunWeapon.Get()->SetMuzzleFlashVisible(true); // a mounted gun puts it out by itself
}

bool SkinnedCharacterNode::IsSeenFromInside() const
{
	const auto *camera = dynamic_cast<const FirstPersonCameraNode *>(gCamera);
	return GetCameraType() == CAMERA_FIRST_PERSON && camera && camera->GetCharacter() == this;
}

void SkinnedCharacterNode::RenderGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time)
{
	if (IsSeenFromInside() || gHalvecsApp->IsActiveSquadmate(this))
		return;
	CharacterBody::RenderGeometry(camera, pass, time);
	if (m_pNightVisionGoggles && IsNightVisionOn())
	{
		m_pNightVisionGoggles->SetTransform(RotationFromDegrees(GOGGLES_ANGLES) * Translation(GOGGLES_OFFSET) *
		                                    GetBoneWorldMat(GetHeadBone()));
		m_pNightVisionGoggles->Transform();
		m_pNightVisionGoggles->RenderGeometry(camera, pass, time);
	}
}
