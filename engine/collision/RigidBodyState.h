#pragma once

#include "engine/foundation/KRTypes.h"

// How hard a body is to move and to turn. What is written here counts from the next step on.
struct RigidBodyState
{
	float mass = 0;                           // kilograms; with 0 it never moves
	KRMATRIX inertia{{}}, inverseInertia{{}}; // all zero: as the shape gives it
};

// Brings both tensors from the old mass to the new one. From or to no mass they become zero.
void UpdateMeshInertiaTensors(float oldMass, float newMass, KRMATRIX &inertia, KRMATRIX &inverseInertia);
