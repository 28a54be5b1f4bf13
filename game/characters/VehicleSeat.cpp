#include "game/characters/VehicleSeat.h"

#include "engine/foundation/KRMath.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/characters/TeamMembers.h"
#include "game/tactics/Tactic.h"
#include "game/vehicles/GroundVehicleNode.h"

#include <algorithm>

namespace
{
constexpr float HIGHEST_STEP_TO_GUN = 50;
constexpr float HATCH_DEPTH = 44;
constexpr float BEHIND_SEAT = 45;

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

GroundVehicleNode *VehicleSeat::GetMyVehicle() const
{
	Node *carrier = m_Man.GetCarrier();
	while (carrier && !carrier->IsNodeOfType(NODECLASS_GROUND_VEHICLE))
		carrier = carrier->GetCarrier();
	return static_cast<GroundVehicleNode *>(carrier);
}

const VehicleMount *VehicleSeat::GetMyMount() const
{
	const GroundVehicleNode *vehicle = GetMyVehicle();
	return vehicle ? vehicle->GetMount(m_nVehicleSeat) : nullptr;
}

bool VehicleSeat::CanGetBehindGun(const GroundVehicleNode &vehicle) const
{
	return vehicle.IsUsable() && std::abs(vehicle.GetPos().z - m_Man.GetPos().z) < HIGHEST_STEP_TO_GUN &&
	       vehicle.CanMountGun(m_Man);
}

// ---- Getting on and off

void VehicleSeat::TakeControlOfGroundVehicle(const char *name, int32_t seat)
{
	GroundVehicleNode *vehicle = name ? FindHandler<GroundVehicleNode>(name) : nullptr;
	if (!vehicle || vehicle->IsDestroyed() || m_Man.RidesOn(*vehicle) || !m_Man.IsConscious() || m_Man.m_pLadder ||
	    m_Man.m_pLadderPending)
		return;
	const SkinnedCharacterNode *gunner = vehicle->GetFirstGunner(); // one who is still on his way here has no claim
	if (gunner && gunner->RidesOn(*vehicle) && gunner->IsConscious())
		return;
	const int32_t reserved = vehicle->FindSeatOf(m_Man);
	seat = reserved != GroundVehicleNode::NO_SEAT ? reserved : seat == GroundVehicleNode::NO_SEAT ? 0 : seat;
	if (!vehicle->GetMount(seat))
		return;

	if (m_Man.GetCarrier())
		m_Man.DetachFrom();
	m_Man.GetArms().LeaveForMountedGun();
	m_Man.GetOptics().Zoom(false);
	m_Man.GetOptics().ForgetSuspendedZoom();
	m_Man.GetControls().StopSprinting();
	SitUpStraight();

	vehicle->TakeControl(&m_Man, seat);
	m_Man.EnterMouseLookMode();
	m_Man.GetArms().TakeMountedGun();
}

void VehicleSeat::SitUpStraight()
{
	Facing &facing = m_Man.GetFacing();
	facing.Straighten();
	facing.m_fHeadYaw = facing.m_fHeadPitch = facing.m_fHeadRoll = facing.m_fPitch = 0;
	if (SkinnedMultiMesh *mesh = m_Man.GetSkinnedMesh())
		TurnSpine(*mesh, 0, 0);
}

// Where he got on, unless another vehicle has come to stand there.
KRVECTOR3 VehicleSeat::FindExit(const GroundVehicleNode &vehicle)
{
	KRVECTOR3 exit = TransformPoint(vehicle.GetSeatOffset(), vehicle.GetTransform());
	vehicle.GetScene()->ForEachNode(
	    [&](const Node &node)
	    {
		    if (const GroundVehicleNode *other = GroundVehicleNode::From(&node); other && other != &vehicle)
			    other->PushPointOutsidePathingBox(&exit);
	    });
	return exit;
}

// He goes on looking the way that the gun did.
void VehicleSeat::Leave(bool placeAtExit)
{
	GroundVehicleNode *vehicle = GetMyVehicle();
	if (!vehicle)
		return;
	const KRVECTOR3 exit = m_Man.GetPlaceOnFoot();
	const float yaw = GetYaw(m_Man.GetLookDirection()) + 90; // at a yaw of 0 he faces -Y
	const VehicleMount *mount = GetMyMount();
	const bool isInHatch = mount && (mount->nType == MOUNT_TURRET || mount->nType == MOUNT_TANK);
	SitUpStraight();
	vehicle->RemoveGunner(m_Man);
	vehicle->RemoveDriver(m_Man);
	if (const int32_t seat = std::exchange(m_nVehicleSeat, GroundVehicleNode::NO_SEAT);
	    seat != GroundVehicleNode::NO_SEAT)
		vehicle->TakeControl(nullptr, seat);
	m_Man.CharacterBody::DetachFrom();

	if (m_Man.GetCameraType() != CAMERA_DEATH)
		m_Man.SetCameraType(m_Man.GetAI() ? CAMERA_THIRD_PERSON : CAMERA_FIRST_PERSON);
	if (placeAtExit)
		m_Man.Drop(RotationZ(Radians(yaw)) * Translation(exit));
	else if (isInHatch) // with his legs caught in the hull, his body would stay standing
		m_Man.Move(WORLD_UP * HATCH_DEPTH);
	else if (vehicle->IsNest()) // he falls off it, or the next gunner would sit in his body
		m_Man.Move(-vehicle->GetTransform().GetRow(0) * BEHIND_SEAT);
	if (m_Man.IsConscious())
		m_Man.SetNewAnimState(STATE_IDLE, 0);
}

// ---- Who is sent to a gun

bool VehicleSeat::CanBeSummoned(const GroundVehicleNode *vehicle) const
{
	if (m_Man.IsPlayer() || !m_Man.GetTeam() || m_Man.IsLedByPlayer() || m_Man.GetTeam()->IsOn(SIDE_CIVILIAN) ||
	    !CanTakeOrders(m_Man) || !m_Man.IsVisible() || m_Man.GetCarrier())
		return false;
	const CharacterIdentity &identity = m_Man.GetIdentity();
	if (identity.HasHvtNumber() || identity.m_bHvtType5 || identity.m_bHvtType6 ||
	    Tactic::Has(GetTacticOf(m_Man), TRAIT_TOO_BUSY_FOR_GUN))
		return false;
	return !vehicle || gObstacleManager->SpaceReachableFromSpace(GetSpaceOf(m_Man), GetSpaceOf(*vehicle), false);
}

// ---- At the gun

void VehicleSeat::AimGun(KRVECTOR3 point)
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
void VehicleSeat::FollowGun()
{
	const VehicleMount *mount = GetMyMount();
	SkinnedMultiMesh *mesh = m_Man.GetSkinnedMesh();
	if (!mount || !mesh || mount->nType == MOUNT_TURRET)
		return;
	const float yaw = mount->yaw.fAngle;
	Facing &facing = m_Man.GetFacing();
	facing.m_fHeadPitch = mount->nType == MOUNT_TECHNICAL
	                          ? -HEAD_PITCH_SHARE_ON_TRUCK * GetMyVehicle()->GetGunPitch(m_nVehicleSeat)
	                          : -HEAD_PITCH_SHARE * mount->pitch.fAngle;
	if (mount->nType != MOUNT_GENERIC && mount->nType != MOUNT_MG_NEST)
		return; // his seat turns with the gun

	const float leaning = mount->nType == MOUNT_MG_NEST ? LEAN_SHARE_IN_NEST : LEAN_SHARE;
	TurnSpine(*mesh, -leaning * yaw, (1 - leaning) * yaw);
	facing.m_fHeadYaw = HEAD_YAW_SHARE * yaw;
	facing.m_fHeadRoll = HEAD_ROLL_SHARE * yaw;
}

// After it is posed and put on its seat: inverse kinematics keep his hands on the grips, and on a truck his feet on
// its bed while his hips lag behind the swing.
void VehicleSeat::HoldOnToGun()
{
	const VehicleMount *mount = GetMyMount();
	SkinnedMultiMesh *mesh = m_Man.GetSkinnedMesh();
	if (!mount || !mesh || mount->nType == MOUNT_TURRET)
		return;
	const GroundVehicleNode &vehicle = *GetMyVehicle();
	const int32_t seat = m_nVehicleSeat;
	const auto reach = [this, mesh](int32_t limb, const std::optional<KRMATRIX> &goal)
	{
		if (goal)
			ComputeIK3Bone(mesh->EditBones(), m_Man.GetTransform(), limb, limb + 1, limb + 2, *goal, true);
	};

	if (mount->nType == MOUNT_TECHNICAL)
	{
		constexpr float WIDEST_SWAY = 8;
		const float sway = std::clamp(Wrap180(mount->yaw.fAngle - mount->yaw.fSmoothed), -WIDEST_SWAY, WIDEST_SWAY);
		const float stoop = std::clamp(STOOP_PER_DEGREE * mount->pitch.fSmoothed, DEEPEST_STOOP, HIGHEST_STRETCH);
		m_Man.SetPos(TransformPoint({sway, 0, stoop}, m_Man.GetTransform()), false);
		reach(BONE_L_THIGH, vehicle.GetLFootAttachMat(seat));
		reach(BONE_R_THIGH, vehicle.GetRFootAttachMat(seat));
	}
	reach(BONE_L_ARM, vehicle.GetLHandAttachMat(seat));
	reach(BONE_R_ARM, vehicle.GetRHandAttachMat(seat));
}
