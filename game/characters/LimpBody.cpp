#include "game/characters/LimpBody.h"

#include "engine/foundation/KRMath.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "engine/physics/PhysicsManager.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/weapons/WeaponNode.h"

bool LimpBody::RagDoll(bool active)
{
	SkinnedMultiMesh *mesh = m_Man.GetSkinnedMesh();
	if (m_Man.GetWounds().IsAGod() || !mesh)
		return false;
	if (!HasRagDoll())
		m_nRagDoll = gPhysicsManager->RegisterRagDoll(m_Man.GetPhysicsSlot(), mesh->GetBones(), active);
	if (!gPhysicsManager->SetRagDollActive(m_nRagDoll, active) || !active)
		return false;

	// The fall's animation would end with "dead", and stop the doll in mid-air.
	m_Man.SetNewAnimState(STATE_DEAD);
	m_Man.RefreshAnimState();
	for (const bool upper : {true, false})
		mesh->SetAnimationSlot(0, m_Man.GetNodeTime(), 0, upper);
	m_bRagDollActive = true;
	return true;
}

bool LimpBody::IsMoving() const
{
	return gPhysicsManager->GetConstrainedBodyActive(m_nRagDoll);
}

void LimpBody::Follow()
{
	if (!IsMoving())
		return;
	m_Man.SetPos(gPhysicsManager->GetConstrainedBodyRootPos(m_nRagDoll));
	gPhysicsManager->UpdateConstrainedBones(m_nRagDoll, m_Man.GetSkinnedMesh()->EditBones(), m_Man.GetTransform());
}

void LimpBody::Push(KRVECTOR3 force, int32_t bone)
{
	if (!gPhysicsManager->SetRagDollActive(m_nRagDoll, true))
		return;
	if (bone == Attachment::NO_BONE)
		gPhysicsManager->AddForceToConstrainedBody(m_nRagDoll, force);
	else
		gPhysicsManager->AddForceToBone(force, m_Man, bone);
}

RigidBodyState *LimpBody::GetRigidBody(int32_t part) const
{
	return gPhysicsManager->GetConstrainedBodyRB(m_nRagDoll, part);
}

KRVECTOR3 LimpBody::CalcRagdollForce(const ShockWaveInfo &blast, float distance)
{
	static constexpr float OUTWARDS = 7300, UPWARDS = 14500;
	if (distance >= blast.fRange)
		return {};
	const float strength = Square(1 - distance / blast.fRange) * blast.fForce;
	return (Flat(blast.vDirection) * OUTWARDS + WORLD_UP * UPWARDS) * strength;
}

void LimpBody::DoneDying()
{
	if (WeaponNode *weapon = m_Man.GetArms().GetEquippedWeapon())
		weapon->CeaseFire();
	if (SkinnedMultiMesh *mesh = m_Man.GetSkinnedMesh())
		mesh->SetAnimating(false);
	m_Man.UnregisterPhysics(); // and with that his doll
	ForgetRagDoll();
}

void LimpBody::ForgetRagDoll()
{
	m_nRagDoll = BoneNode::NO_SLOT;
}

void LimpBody::GetUp()
{
	gPhysicsManager->UnregisterRagDoll(m_Man.GetPhysicsSlot(), BoneNode::NO_SLOT);
	ForgetRagDoll();
	m_bRagDollActive = false;
	if (SkinnedMultiMesh *mesh = m_Man.GetSkinnedMesh())
		mesh->SetAnimating(true);
}
