#pragma once

#include "engine/collision/BoundingVolumes.h"

#include <cstddef>
#include <cstdint>
#include <vector>

// What nodes and the physics manager tell each other.

// The manager's pools.
enum ObjectType : int32_t
{
	OBJECT_BULLET,
	OBJECT_CHARACTER,
	OBJECT_RIGID_BODY,
	OBJECT_STATIC,
	OBJECT_NONE
};

// The answers of Node::HandleCollision.
enum CollisionResponse : int32_t
{
	COLLISION_BOUNCE = 0,
	COLLISION_KEEP = 2,   // the projectile stays where it hit
	COLLISION_IGNORE = 4, // nothing more is to be done
	COLLISION_SOLID = 5,
	COLLISION_REMOVE = 6,  // the projectile is spent
	COLLISION_RAG_DOLL = 7 // push the rag doll too
};

// How hard a body is to move and to turn. What is written here counts from the next step on.
struct RigidBodyState
{
	float mass = 0;
	KRMATRIX inertia{{}}, inverseInertia{{}}; // all zero: as the shape gives it
};

// What a node says of itself as a rigid body; read when it is registered.
struct PhysicsProperties
{
	static constexpr size_t MAX_SPHERES = 25;

	std::vector<SphereBVol> spheres; // the body is their hull
	KRMATRIX inertia{{}}, inverseInertia{{}};
	float mass = 0;         // kilograms; with 0 it never moves
	float damping = 0;      // the share of its speed that it loses in a second
	float deleteTime = -1;  // seconds until the node is deleted, -1 for never
	float radius = 0;       // of a body without any other shape
	bool rayCaster = false; // a live grenade: those near it are warned
};

// Brings both tensors from the old mass to the new one. From or to no mass they become zero.
void UpdateMeshInertiaTensors(float oldMass, float newMass, KRMATRIX &inertia, KRMATRIX &inverseInertia);
