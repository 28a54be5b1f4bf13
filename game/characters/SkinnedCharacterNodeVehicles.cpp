#include "game/characters/SkinnedCharacterNode.h"

#include "engine/foundation/KRMath.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/characters/TeamMembers.h"
#include "game/tactics/Tactic.h"
#include "game/vehicles/GroundVehicleNode.h"

#include <algorithm>

// A vehicle seats him, turns its gun and fires it. He only asks for these, and lets his body follow the gun.

namespace
{
constexpr float HIGHEST_STEP_TO_GUN = 50;
constexpr float HATCH_DEPTH = 44;

// The shares of the gun's angles that his head follows, and by which he leans to the side; the rest of the yaw is
// twist.
constexpr float HEAD_PITCH_SHARE = 0.6f, HEAD_PITCH_SHARE_ON_TRUCK = 0.8f, HEAD_YAW_SHARE = 0.3f,
                HEAD_ROLL_SHARE = 0.5f;
constexpr float LEAN_SHARE = 0.5f, LEAN_SHARE_IN_NEST = 0.75f;
// On a truck he stoops to fire upwards.
constexpr float STOOP_PER_DEGREE = 0.6f, DEEPEST_STOOP = -10, HIGHEST_STRETCH = 0.3f;

int32_t GetSpaceOf(const Node &node)
{
	return node.GetScene() ? node.GetScene()->GetObstacleSpaceID(node.GetPos()) : NO_SPACE;
}

// In degrees: he leans to the side to which the grips have swung, and turns after the muzzle.
void TurnSpine(SkinnedMultiMesh &mesh, float lean, float twist)
{
	const KRMATRIX turn = RotationY(Radians(lean)) * RotationZ(Radians(twist));
	KRQUATERNION rotation;
	QuatRotationMatrix(&rotation, &turn);
	mesh.SetBoneBlendQuat(BONE_TWIST, rotation);
	mesh.SetBoneBlendPercent(BONE_TWIST, 1);
}
} // namespace

GroundVehicleNode *SkinnedCharacterNode::GetMyVehicle() const
{
	Node *carrier = GetCarrier();
	while (carrier && !carrier->IsNodeOfType(NODECLASS_GROUND_VEHICLE))
		carrier = carrier->GetCarrier();
	return static_cast<GroundVehicleNode *>(carrier);
}

const VehicleMount *SkinnedCharacterNode::GetMyMount() const
{
	const GroundVehicleNode *vehicle = GetMyVehicle();
	return vehicle ? vehicle->GetMount(m_nVehicleSeat) : nullptr;
}

bool SkinnedCharacterNode::CanGetBehindGun(const GroundVehicleNode &vehicle) const
{
	return vehicle.IsUsable() && std::abs(vehicle.GetPos().z - GetPos().z) < HIGHEST_STEP_TO_GUN &&
	       vehicle.CanMountGun(*this);
}

// ---- Getting on and off

void SkinnedCharacterNode::TakeControlOfGroundVehicle(const char *name, int32_t seat)
{
	GroundVehicleNode *vehicle = name ? FindHandler<GroundVehicleNode>(name) : nullptr;
	if (!vehicle || vehicle->IsDestroyed() || RidesOn(*vehicle) || !IsConscious() || m_pLadder || m_pLadderPending)
		return;
	const SkinnedCharacterNode *gunner = vehicle->GetFirstGunner(); // one who fell on his way here has no claim
	if (gunner && gunner != this && gunner->IsConscious())
		return;
	const int32_t reserved = vehicle->FindSeatOf(*this);
	seat = reserved != GroundVehicleNode::NO_SEAT ? reserved : seat == GroundVehicleNode::NO_SEAT ? 0 : seat;
	if (!vehicle->GetMount(seat))
		return;

	if (GetCarrier())
		DetachFrom();
	m_Arms.LeaveForMountedGun();
	m_Optics.Zoom(false);
	m_Optics.ForgetSuspendedZoom();
	m_Controls.StopSprinting();
	SitUpStraight();

	vehicle->TakeControl(this, seat);
	EnterMouseLookMode();
	m_Arms.TakeMountedGun();
}

void SkinnedCharacterNode::SitUpStraight()
{
	m_Facing.Straighten();
	m_Facing.m_fHeadYaw = m_Facing.m_fHeadPitch = m_Facing.m_fHeadRoll = m_Facing.m_fPitch = 0;
	if (m_pMesh)
		TurnSpine(*m_pMesh, 0, 0);
}

// He goes on looking the way that the gun did.
void SkinnedCharacterNode::LeaveVehicle(GroundVehicleNode &vehicle, bool placeAtExit)
{
	const KRVECTOR3 exit = TransformPoint(vehicle.GetSeatOffset(), vehicle.GetTransform());
	const float yaw = ::GetYaw(GetLookDirection()) + 90; // at a yaw of 0 he faces -Y
	const VehicleMount *mount = GetMyMount();
	const bool isInHatch = mount && (mount->nType == MOUNT_TURRET || mount->nType == MOUNT_TANK);
	SitUpStraight();
	vehicle.RemoveGunner(*this);
	vehicle.RemoveDriver(*this);
	if (const int32_t seat = std::exchange(m_nVehicleSeat, GroundVehicleNode::NO_SEAT);
	    seat != GroundVehicleNode::NO_SEAT)
		vehicle.TakeControl(nullptr, seat);
	CharacterBody::DetachFrom();

	if (GetCameraType() != CAMERA_DEATH)
		SetCameraType(GetAI() ? CAMERA_THIRD_PERSON : CAMERA_FIRST_PERSON);
	if (placeAtExit)
	{
		Place(RotationZ(Radians(yaw)) * Translation(exit));
		m_Contacts.m_bPushPending = false;
		m_Footing.m_bInAir = true;
	}
	else if (isInHatch) // with his legs caught in the hull, his body would stay standing
		Move(WORLD_UP * HATCH_DEPTH);
	if (IsConscious())
		SetNewAnimState(STATE_IDLE, 0);
}

// ---- Who is sent to a gun

bool SkinnedCharacterNode::CanBeSummoned(const GroundVehicleNode *vehicle) const
{
	if (IsPlayer() || !GetTeam() || IsLedByPlayer() || GetTeam()->IsOn(SIDE_CIVILIAN) || !CanTakeOrders(*this) ||
	    !IsVisible() || GetCarrier())
		return false;
	if (m_Identity.HasHvtNumber() || m_Identity.m_bHvtType5 || m_Identity.m_bHvtType6 ||
	    Tactic::Has(GetTacticOf(*this), TRAIT_TOO_BUSY_FOR_GUN))
		return false;
	return !vehicle || gObstacleManager->SpaceReachableFromSpace(GetSpaceOf(*this), GetSpaceOf(*vehicle), false);
}

// ---- At the gun

void SkinnedCharacterNode::AimGun(KRVECTOR3 point)
{
	GroundVehicleNode *vehicle = GetMyVehicle();
	if (!vehicle)
		return;
	const int32_t seat = m_nVehicleSeat;
	float pitch = 0, yaw = 0;
	Vec3GetPitchYaw(Normalized(point - vehicle->GetGunPosition(seat)), &pitch, &yaw);
	vehicle->InputYaw(seat, Wrap180(yaw - vehicle->GetGunYaw(seat)));
	vehicle->InputPitch(seat, pitch - vehicle->GetGunPitch(seat));
}

// Before the mesh is posed
void SkinnedCharacterNode::FollowGun()
{
	const VehicleMount *mount = GetMyMount();
	if (!mount || !m_pMesh || mount->nType == MOUNT_TURRET)
		return;
	const float yaw = mount->yaw.fAngle;
	m_Facing.m_fHeadPitch = mount->nType == MOUNT_TECHNICAL
	                            ? -HEAD_PITCH_SHARE_ON_TRUCK * GetMyVehicle()->GetGunPitch(m_nVehicleSeat)
	                            : -HEAD_PITCH_SHARE * mount->pitch.fAngle;
	if (mount->nType != MOUNT_GENERIC && mount->nType != MOUNT_MG_NEST)
		return; // his seat turns with the gun

	const float leaning = mount->nType == MOUNT_MG_NEST ? LEAN_SHARE_IN_NEST : LEAN_SHARE;
	TurnSpine(*m_pMesh, -leaning * yaw, (1 - leaning) * yaw);
	m_Facing.m_fHeadYaw = HEAD_YAW_SHARE * yaw;
	m_Facing.m_fHeadRoll = HEAD_ROLL_SHARE * yaw;
}

// After it is posed and put on its seat: inverse kinematics keep his hands on the grips, and on a truck his feet on
// its bed while his hips lag behind the swing.
void SkinnedCharacterNode::HoldOnToGun()
{
	const VehicleMount *mount = GetMyMount();
	if (!mount || !m_pMesh || mount->nType == MOUNT_TURRET)
		return;
	const GroundVehicleNode &vehicle = *GetMyVehicle();
	const int32_t seat = m_nVehicleSeat;
	const auto reach = [this](int32_t limb, const std::optional<KRMATRIX> &goal)
	{
		if (goal)
			ComputeIK3Bone(m_pMesh->EditBones(), m_World, limb, limb + 1, limb + 2, *goal, true);
	};

	if (mount->nType == MOUNT_TECHNICAL)
	{
		constexpr float WIDEST_SWAY = 8;
		const float sway = std::clamp(Wrap180(mount->yaw.fAngle - mount->yaw.fSmoothed), -WIDEST_SWAY, WIDEST_SWAY);
		const float stoop = std::clamp(STOOP_PER_DEGREE * mount->pitch.fSmoothed, DEEPEST_STOOP, HIGHEST_STRETCH);
		m_World.SetPos(TransformPoint({sway, 0, stoop}, m_World));
		reach(BONE_L_THIGH, vehicle.GetLFootAttachMat(seat));
		reach(BONE_R_THIGH, vehicle.GetRFootAttachMat(seat));
	}
	reach(BONE_L_ARM, vehicle.GetLHandAttachMat(seat));
	reach(BONE_R_ARM, vehicle.GetRHandAttachMat(seat));
}
