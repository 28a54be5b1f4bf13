#pragma once

#include "engine/collision/Collision.h"
#include "engine/collision/RigidBodyState.h"
#include "engine/foundation/KRTime.h"
#include "engine/script/Manager.h"

#include <memory>
#include <span>

class BoneNode;
class CharacterBody;
class Node;
struct HitReport;
struct SimpleBone;
enum ObjectType : int32_t;

// Bodies in motion and what they hit ("phys"): bullets, characters, rigid bodies, static objects and rag dolls.
//
// Each kind has a pool, and a node knows its slot there; -1 is none. Every call with a slot that is not in use does
// nothing. A node leaves its pool before it dies, and before its collision tree does.
// Hits are reported through HandleCollision after everything has moved, so a handler may do what it likes.
class PhysicsManager : public Manager
{
public:
	PhysicsManager();
	~PhysicsManager() override;

	// Once a frame, and between two levels (PhysicsManager.cpp)
	void Refresh(KRAbsoluteTime now);
	void Cleanup() override;
	void SetPaused(bool paused) { m_bPaused = paused; }
	bool IsPaused() const { return m_bPaused; }
	uint32_t GetCommandHandlerType() const override { return FourCC("Phys"); }

	// Any kind (PhysicsManager.cpp)
	void SetTransform(int32_t slot, ObjectType type, const KRMATRIX &world);
	void SetPosition(int32_t slot, ObjectType type, KRVECTOR3 position);
	// A body sleeps or wakes; the other kinds stop taking part, as an open door does.
	void SetActive(ObjectType type, int32_t slot, bool active);
	bool GetActive(ObjectType type, int32_t slot) const; // false for a body at rest
	void SetLinearVelocity(ObjectType type, int32_t slot, KRVECTOR3 velocity);
	KRVECTOR3 GetLinearVelocity(ObjectType type, int32_t slot) const; // in a hit: the one it arrived with
	void SetDeleteTime(ObjectType type, int32_t slot, float seconds); // from now; negative for never
	// The first never touches the second: a shot leaves the shooter's body. Each ignores one other at most.
	void SetIgnoreAABB(ObjectType type, int32_t slot, ObjectType otherType, int32_t otherSlot);

	// Sweeps (PhysicsManager.cpp)
	std::optional<TRIANGLE_COLLISION_DATA> RayIntersectsObject(const Sweep &sweep, ObjectType type, int32_t slot) const;
	std::optional<TRIANGLE_COLLISION_DATA> RayIntersectsStaticObject(const Sweep &sweep) const;
	// A quick test of whether it can be hit at all
	bool RayIntersectsObjectAABB(const Sweep &sweep, ObjectType type, int32_t slot) const;

	// Bullets (PhysicsManagerBullets.cpp)
	[[nodiscard]] int32_t RegisterBullet(BoneNode &node);
	void UnregisterBullet(int32_t slot);
	void SetBulletAsTracer(int32_t slot);
	void SetMaxShotStressRange(float range) { m_fMaxShotStressRange = range; } // within which a passing one frightens
	void ClearCharacterFromBullets(const Node &character);

	// Characters (PhysicsManagerCharacters.cpp)
	[[nodiscard]] int32_t RegisterCharacter(CharacterBody &character);
	void UnregisterCharacter(int32_t slot); // his rag doll ends with it
	// Moves his node by this much at most, sliding along what is in the way. The height is his own business.
	void MoveCharacter(int32_t slot, KRVECTOR3 move);

	// Rigid bodies and static objects (PhysicsManagerBodies.cpp)
	[[nodiscard]] int32_t RegisterRigidBody(BoneNode &node); // refused without a physics description
	void UnregisterRigidBody(int32_t slot);
	[[nodiscard]] int32_t RegisterStaticObject(BoneNode &node); // its collision tree, wherever the node is put
	void UnregisterStaticObject(int32_t slot);
	void SetAngularVelocity(int32_t slot, KRVECTOR3 velocity); // radians a second about the world's axes
	void ZeroLinearVelocity(int32_t slot);
	void ZeroAngularVelocity(int32_t slot);
	void SetAppliedForce(int32_t slot, KRVECTOR3 force); // acts for a sixtieth of a second, whatever the frame rate
	void SetMass(int32_t slot, float mass);
	void SetRadius(int32_t slot, float radius);
	void SetDamping(int32_t slot, float damping);
	void SetRayCaster(int32_t slot, bool on);
	void SetBodyAsShot(int32_t slot); // a rocket: it passes the unseen walls that keep people and grenades in a level
	void AddBoundingVolume(int32_t slot, KRVECTOR3 center, float radius);
	void UpdateInertiaTensorsFromNode(int32_t slot);
	RigidBodyState *GetRigidBody(int32_t slot); // null for none
	void ClearCharacterFromRigidBodies(const Node &character);

	// Rag dolls (PhysicsManagerRagDolls.cpp). One that has come to rest is reported through DoneDying.
	// In the pose that the character has now; -1 for one without hit boxes.
	[[nodiscard]] int32_t RegisterRagDoll(int32_t characterSlot, std::span<const SimpleBone> bones, bool active);
	void UnregisterRagDoll(int32_t characterSlot, int32_t doll); // with -1: whichever he has
	// A skinned node that is no character falls too, and then lies as it fell.
	void RegisterRagDollHardCode(BoneNode &node);
	bool SetRagDollActive(int32_t doll, bool active); // false when there is no such doll
	bool GetConstrainedBodyActive(int32_t doll) const;
	KRVECTOR3 GetConstrainedBodyRootPos(int32_t doll) const;
	RigidBodyState *GetConstrainedBodyRB(int32_t doll, int32_t part); // null for none
	// Poses the bones of a figure that stands at this matrix.
	void UpdateConstrainedBones(int32_t doll, std::span<SimpleBone> bones, const KRMATRIX &world) const;
	void AddForceToConstrainedBody(int32_t doll, KRVECTOR3 force); // for each kilogram
	void AddForceToBone(KRVECTOR3 force, const Node &character, int32_t bone);

private:
	struct Level; // all that ends with a level

	void ResolveRayCastCollision(const HitReport &report);
	void RefreshRagDolls(float seconds);
	void DeleteExpired(float seconds);

	std::unique_ptr<Level> m_pLevel;
	float m_fMaxShotStressRange = 200;
	bool m_bPaused = false;
};

extern PhysicsManager *gPhysicsManager; // while there is one
