#pragma once

#include "engine/scene/Node.h"

#include <memory>

class BoundingVolumeList;
class OBBTree;
struct RigidBodyState;

// The kind of camera that a view asks for while a node is its focus.
enum CameraType : int32_t
{
	CAMERA_ANIMATED = 1,
	CAMERA_FIRST_PERSON = 2,
	CAMERA_FREE_ALTERNATE = 3,
	CAMERA_MOUSE_LOOK = 4,
	CAMERA_THIRD_PERSON = 6,
	CAMERA_OVERHEAD = 7,
	CAMERA_DEATH = 9,
	CAMERA_FREE = 10
};

// The physics manager's pools.
enum ObjectType : int32_t
{
	OBJECT_BULLET = 0,
	OBJECT_CHARACTER = 1,
	OBJECT_RIGID_BODY = 2,
	OBJECT_STATIC = 3,
	OBJECT_NONE = 4
};

// What the physics manager reads when the node becomes a rigid body.
struct PhysicsProperties
{
	static constexpr size_t MOST_SPHERES = 25;
	struct Sphere
	{
		KRVECTOR3 vCenter; // in the node's axes
		float fRadius = 0;
	};

	std::vector<Sphere> spheres;
	KRMATRIX inertiaTensor{{}}, invInertiaTensor{{}};
	float fMass = 0;
	float fDamping = 0;
	float fDeleteTime = 0; // seconds, -1 for never
	float fRadius = 0;
	bool bRayCaster = false;
};

// A node that can take part in the physics, or fall by itself, and that a view can follow. Base of nearly all nodes.
class BoneNode : public Node
{
public:
	static constexpr int32_t NO_SLOT = -1;

	BoneNode();
	~BoneNode() override; // leaves the physics

	Node *Duplicate(const char *name, const KRVECTOR3 *offset, Node *target) override;
	void SetTransform(const KRMATRIX &world, bool movePhysics = true) override;
	void SetPos(KRVECTOR3 position, bool movePhysics = true) override;
	void SetTimeScale(float scale) override; // 0 too
	void SetCastShadow(bool casts) override; // never does
	void Render(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time) override;
	void RenderGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time) override; // the bounding volumes
	bool IsNotRendered() const { return m_bNotRendered; }
	void SetNotRendered(bool notRendered) { m_bNotRendered = notRendered; }

	// Its shape, for classes that have one
	virtual KRVECTOR3 GetAABBCenter() const { return {}; } // in its own axes
	virtual float GetAABBRadius() const { return 0; }
	virtual OBBTree *GetOBBTree() { return nullptr; }
	virtual KRMATRIX GetBoneWorldMat(int32_t) const { return m_World; }
	KRMATRIX GetAttachmentMatrix(int32_t bone) const override;
	BoundingVolumeList *GetBoundingVolumes() const { return m_pBoundingVolumes.get(); } // null without any
	BoundingVolumeList &EnsureBoundingVolumes();

	// The direction may be null; the part is a hit box, -1 for none.
	virtual void TakeDamage(float amount, uint32_t kind, KRVECTOR3 point, const KRVECTOR3 *direction, int32_t part,
	                        bool flag);

	virtual uint32_t GetTriggerKind() const { return 0; } // as a mover: its bit of TriggerBy

	// Physics
	virtual void RegisterPhysics(ObjectType type); // rigid bodies and static objects; nothing while it has a slot
	virtual void UnregisterPhysics();
	// For classes that register in a pool by themselves; a negative slot means that it failed.
	void SetPhysicsSlot(ObjectType type, int32_t slot);
	bool HasPhysics() const { return m_nPhysicsSlot != NO_SLOT; }
	bool IsRigidBody() const { return HasPhysics() && m_nPhysicsType == OBJECT_RIGID_BODY; }
	int32_t GetPhysicsSlot() const { return m_nPhysicsSlot; }
	ObjectType GetPhysicsType() const { return m_nPhysicsType; }
	virtual RigidBodyState *GetRigidBody(int32_t part);
	virtual void PrepareForPhysicsSimulation();
	// Lets a mesh node fall from where it is. False for other nodes, and when it is or cannot be registered.
	bool StartPhysicsSimulation(KRVECTOR3 linearVelocity = {}, KRVECTOR3 angularVelocity = {});
	void SetLinearVelocity(KRVECTOR3 velocity); // of a rigid body or a character
	void SetAngularVelocity(KRVECTOR3 velocity);
	void SetAppliedForce(KRVECTOR3 force);

	// The description of its body. The setters make one where there is none, and tell a registered body.
	PhysicsProperties *GetPhysicsProperties() const { return m_pPhysicsProperties.get(); } // null without one
	const KRMATRIX *GetInvInertiaTensor() const;
	void InitializePhysicsProperties(); // from the bounding radius; the spheres stay
	void AddPhysicsSphere(KRVECTOR3 center, float radius);
	void SetPhysicsDamping(float damping);
	void SetPhysicsDeleteTime(float seconds);
	void SetPhysicsMass(float mass);
	void SetPhysicsRadius(float radius);
	void SetPhysicsRayCaster(bool on);

	// Its own motion, while the physics does not move it
	virtual void UpdateVelocity();
	KRVECTOR3 GetVelocity() const { return m_vVelocity; }
	void SetVelocity(KRVECTOR3 velocity) { m_vVelocity = velocity; }
	void AddVelocity(KRVECTOR3 change) { m_vVelocity += change; }
	KRVECTOR3 GetAcceleration() const { return m_vAcceleration; }
	void SetAcceleration(KRVECTOR3 acceleration) { m_vAcceleration = acceleration; }
	bool IsFloating() const { return m_bFloating; } // the acceleration does not act
	void SetFloating(bool floating) { m_bFloating = floating; }

	// Views
	CameraType GetCameraType() const { return m_nCameraType; }
	void SetCameraType(CameraType type) { m_nCameraType = type; }
	CommandHandler *GetFocusHandler() const { return m_pFocusHandler.Get(); }
	void SetFocusHandler(CommandHandler *handler) { m_pFocusHandler = handler; }
	virtual void UponFocus() {}
	virtual void UponUnFocus() {}

	// Scripts (BoneNodeScript.cpp)
	uint32_t GetCommandHandlerType() const override { return FourCC("Bone"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

protected:
	// For Duplicate: the target, or else a new node of our class. The name is for one that was not made by its class's.
	// Null when that cannot be had.
	template <class Copy>
	Copy *MakeCopy(const char *className, const char *name, Node *target) const
	{
		return dynamic_cast<Copy *>(target ? target : AddNodeForCopy(className, name));
	}

	KRVECTOR3 m_vVelocity;     // units a second
	KRVECTOR3 m_vAcceleration; // gravity at first

private:
	Node *AddNodeForCopy(const char *className, const char *name) const;
	PhysicsProperties &EnsurePhysicsProperties();

	std::unique_ptr<BoundingVolumeList> m_pBoundingVolumes;
	std::unique_ptr<PhysicsProperties> m_pPhysicsProperties;
	int32_t m_nPhysicsSlot = NO_SLOT;
	ObjectType m_nPhysicsType = OBJECT_NONE;
	CameraType m_nCameraType = CAMERA_FREE;
	Handle<CommandHandler> m_pFocusHandler;
	bool m_bFloating = false;
	bool m_bNotRendered = false;
};
