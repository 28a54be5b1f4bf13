/*
 * A scene node that can have a body in the physics manager. Slot and type together name that body,
 * since each kind of body has its own pool, and they are set and cleared as a pair. The
 * description of the body is made when first needed and kept in the node; its setters store a
 * value there and pass it on if a body is already registered. A node without a body moves by its
 * own velocity instead.
 */
#include "engine/scene/BoneNode.h"

#include "engine/collision/BoundingVolumes.h"
#include "engine/foundation/KRMath.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/scene/level/Environment.h"

#include <algorithm>

namespace
{
constexpr float FIRST_DAMPING = 0.2f;
// Negative, which SetPhysicsDeleteTime refuses, so it cannot be mistaken for a time that was set.
constexpr float NEVER = -1;
} // namespace

BoneNode::BoneNode() : m_vAcceleration{0, 0, -GRAVITY}
{
	m_nClassMask |= NODECLASS_BONE;
}

BoneNode::~BoneNode()
{
	// The parts of derived classes are gone by now, so this class's own version is named outright.
	BoneNode::UnregisterPhysics();
}

Node *BoneNode::Duplicate(const char *name, const KRVECTOR3 *offset, Node *target)
{
	BoneNode *copy = MakeCopy<BoneNode>("bone", name, target);
	if (!copy)
		return nullptr;
	Node::Duplicate(name, offset, copy);
	// The copy gets volumes of its own, or loses those it had when this node has none. The physics
	// description below is replaced only if there is one to copy.
	copy->m_pBoundingVolumes = m_pBoundingVolumes ? std::make_unique<BoundingVolumeList>(*m_pBoundingVolumes) : nullptr;
	if (m_pPhysicsProperties)
		copy->m_pPhysicsProperties = std::make_unique<PhysicsProperties>(*m_pPhysicsProperties);
	copy->m_nCameraType = m_nCameraType;
	// A copy that already has a body keeps its type: another one would make its slot number point
	// into the wrong pool.
	if (!copy->HasPhysics())
		copy->m_nPhysicsType = m_nPhysicsType;
	return copy;
}

Node *BoneNode::AddNodeForCopy(const char *className, const char *name) const
{
	return gEnvironment->AddNode(GetClassName().empty() ? className : GetClassName().c_str(), GetNameForCopy(name),
	                             GetScene());
}

// With movePhysics false the node moves and its body stays where it is.
void BoneNode::SetTransform(const KRMATRIX &world, bool movePhysics)
{
	Node::SetTransform(world);
	if (movePhysics && HasPhysics())
		gPhysicsManager->SetTransform(m_nPhysicsSlot, m_nPhysicsType, world);
}

void BoneNode::SetPos(KRVECTOR3 position, bool movePhysics)
{
	Node::SetPos(position, movePhysics);
	if (movePhysics && HasPhysics())
		gPhysicsManager->SetPosition(m_nPhysicsSlot, m_nPhysicsType, position);
}

void BoneNode::SetTimeScale(float scale)
{
	m_fTimeScale = std::max(scale, 0.0f);
}

void BoneNode::SetCastShadow(bool)
{
	// The argument is ignored; these nodes cast no shadow by this way.
	Node::SetCastShadow(false);
}

void BoneNode::Render(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time)
{
	if (!m_bNotRendered)
		Node::Render(camera, pass, time);
}

void BoneNode::RenderGeometry(BaseCameraNode *, uint32_t, KRAbsoluteTime)
{
	if (m_pBoundingVolumes && gEditor) // in the game, every crate and weapon would lie in a green box
		m_pBoundingVolumes->RenderGeometry(m_World);
}

KRMATRIX BoneNode::GetAttachmentMatrix(int32_t bone) const
{
	// An attachment that names no bone hangs on bone 0.
	return GetBoneWorldMat(bone == Attachment::NO_BONE ? 0 : bone);
}

BoundingVolumeList &BoneNode::EnsureBoundingVolumes()
{
	if (!m_pBoundingVolumes)
		m_pBoundingVolumes = std::make_unique<BoundingVolumeList>();
	return *m_pBoundingVolumes;
}

void BoneNode::TakeDamage(float, uint32_t, KRVECTOR3, const KRVECTOR3 *, int32_t, bool) {}

// ---- Physics

void BoneNode::RegisterPhysics(ObjectType type)
{
	// A second call keeps the first body, even when another type is asked for. Types other than
	// rigid and static do nothing here.
	if (HasPhysics())
		return;
	if (type == OBJECT_RIGID_BODY)
		SetPhysicsSlot(type, gPhysicsManager->RegisterRigidBody(*this));
	else if (type == OBJECT_STATIC)
		SetPhysicsSlot(type, gPhysicsManager->RegisterStaticObject(*this));
}

void BoneNode::UnregisterPhysics()
{
	switch (HasPhysics() ? m_nPhysicsType : OBJECT_NONE)
	{
	case OBJECT_BULLET:
		gPhysicsManager->UnregisterBullet(m_nPhysicsSlot);
		break;
	case OBJECT_CHARACTER:
		gPhysicsManager->UnregisterCharacter(m_nPhysicsSlot);
		break;
	case OBJECT_RIGID_BODY:
		gPhysicsManager->UnregisterRigidBody(m_nPhysicsSlot);
		break;
	case OBJECT_STATIC:
		gPhysicsManager->UnregisterStaticObject(m_nPhysicsSlot);
		break;
	case OBJECT_NONE:
		break;
	}
	// Comes last because the calls above need the slot. Afterwards another call finds no body and
	// does nothing.
	SetPhysicsSlot(OBJECT_NONE, NO_SLOT);
}

void BoneNode::SetPhysicsSlot(ObjectType type, int32_t slot)
{
	// A negative slot means that registering failed. Both fields are then reset, so that -1 with
	// OBJECT_STATIC leaves NO_SLOT and OBJECT_NONE.
	m_nPhysicsSlot = slot < 0 ? NO_SLOT : slot;
	m_nPhysicsType = slot < 0 ? OBJECT_NONE : type;
}

RigidBodyState *BoneNode::GetRigidBody(int32_t)
{
	// The number passed in plays no part: the node has one body, whichever bone is meant.
	return IsRigidBody() ? gPhysicsManager->GetRigidBody(m_nPhysicsSlot) : nullptr;
}

void BoneNode::PrepareForPhysicsSimulation()
{
	m_bFloating = true;
	DetachFrom();
}

bool BoneNode::StartPhysicsSimulation(KRVECTOR3 linearVelocity, KRVECTOR3 angularVelocity)
{
	if (!IsNodeOfType(NODECLASS_MESH))
		return false;
	// This happens before the check for a body, so a mesh that has one is detached and set
	// floating even though the answer is false.
	PrepareForPhysicsSimulation();
	if (HasPhysics())
		return false;
	BoneNode::RegisterPhysics(OBJECT_RIGID_BODY);
	// Velocities can be set only once the body exists. If registering failed, both calls do
	// nothing and the result is false.
	SetLinearVelocity(linearVelocity);
	SetAngularVelocity(angularVelocity);
	return HasPhysics();
}

void BoneNode::SetLinearVelocity(KRVECTOR3 velocity)
{
	if (IsRigidBody())
		gPhysicsManager->SetLinearVelocity(m_nPhysicsType, m_nPhysicsSlot, velocity);
	else if (HasPhysics() && m_nPhysicsType == OBJECT_CHARACTER)
		m_vVelocity = velocity;
}

// Each pool counts its slots by itself: what only rigid bodies have must not go to the body with another kind's number.
void BoneNode::SetAngularVelocity(KRVECTOR3 velocity)
{
	if (IsRigidBody())
		gPhysicsManager->SetAngularVelocity(m_nPhysicsSlot, velocity);
}

void BoneNode::SetAppliedForce(KRVECTOR3 force)
{
	if (IsRigidBody())
		gPhysicsManager->SetAppliedForce(m_nPhysicsSlot, force);
}

// ---- The description of its body

const KRMATRIX *BoneNode::GetInvInertiaTensor() const
{
	return m_pPhysicsProperties ? &m_pPhysicsProperties->invInertiaTensor : nullptr;
}

// Starts the description afresh from the bounding sphere but keeps the collision spheres added so
// far. A radius of 10 gives a mass of 21, and the 1 keeps the mass above zero when the radius is
// 0.
void BoneNode::InitializePhysicsProperties()
{
	auto body = std::make_unique<PhysicsProperties>();
	if (m_pPhysicsProperties)
		body->spheres = m_pPhysicsProperties->spheres;
	body->fMass = 2 * GetBSRadius() + 1;
	body->fDamping = FIRST_DAMPING;
	body->fDeleteTime = NEVER;
	body->fRadius = GetBSRadius();
	m_pPhysicsProperties = std::move(body);
}

PhysicsProperties &BoneNode::EnsurePhysicsProperties()
{
	if (!m_pPhysicsProperties)
		InitializePhysicsProperties();
	return *m_pPhysicsProperties;
}

void BoneNode::AddPhysicsSphere(KRVECTOR3 center, float radius)
{
	PhysicsProperties &body = EnsurePhysicsProperties();
	// Further spheres are dropped without a word once the list is full.
	if (body.spheres.size() == PhysicsProperties::MOST_SPHERES)
		return;
	body.spheres.push_back({center, radius});
	if (IsRigidBody())
		gPhysicsManager->AddBoundingVolume(m_nPhysicsSlot, center, radius);
}

void BoneNode::SetPhysicsDamping(float damping)
{
	// Values outside 0 to 1 are ignored, not clamped, and the old damping stays.
	if (damping < 0 || damping > 1)
		return;
	EnsurePhysicsProperties().fDamping = damping;
	if (IsRigidBody())
		gPhysicsManager->SetDamping(m_nPhysicsSlot, damping);
}

void BoneNode::SetPhysicsDeleteTime(float seconds)
{
	if (seconds < 0)
		return;
	EnsurePhysicsProperties().fDeleteTime = seconds;
	// Unlike the other settings, this one reaches bodies of each kind, so the type goes along with
	// the slot.
	if (HasPhysics())
		gPhysicsManager->SetDeleteTime(m_nPhysicsType, m_nPhysicsSlot, seconds);
}

void BoneNode::SetPhysicsMass(float mass)
{
	if (mass < 0)
		return;
	PhysicsProperties &body = EnsurePhysicsProperties();
	// Needs the old mass as well as the new one, so it must run before fMass is overwritten.
	UpdateMeshInertiaTensors(body.fMass, mass, body.inertiaTensor, body.invInertiaTensor);
	m_fMass = body.fMass = mass;
	if (!IsRigidBody())
		return;
	gPhysicsManager->SetMass(m_nPhysicsSlot, mass);
	// The body takes its tensors from this node, so they have to be up to date by now.
	gPhysicsManager->UpdateInertiaTensorsFromNode(m_nPhysicsSlot);
}

void BoneNode::SetPhysicsRadius(float radius)
{
	if (radius < 0)
		return;
	EnsurePhysicsProperties().fRadius = radius;
	if (IsRigidBody())
		gPhysicsManager->SetRadius(m_nPhysicsSlot, radius);
}

void BoneNode::SetPhysicsRayCaster(bool on)
{
	EnsurePhysicsProperties().bRayCaster = on;
	if (IsRigidBody())
		gPhysicsManager->SetRayCaster(m_nPhysicsSlot, on);
}

// ---- Its own motion

void BoneNode::UpdateVelocity()
{
	// The physics manager moves nodes that have a body; moving them here too would count the
	// motion twice.
	if (HasPhysics())
		return;
	// The velocity changes first and the new one moves the node: from rest, an acceleration of -10
	// over half a second gives a velocity of -5 and a step of -2.5. A floating node, or one
	// without a scene, keeps its velocity.
	if (!m_bFloating && GetScene())
		m_vVelocity += m_vAcceleration * GetFrameSeconds();
	const KRVECTOR3 position = GetPos() + m_vVelocity * GetFrameSeconds();
	SetX(position.x);
	SetY(position.y);
	SetZ(position.z);
}
