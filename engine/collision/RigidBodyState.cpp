/*
 * Scales both tensors in place and in the 3x3 part only: from 2 to 6 kilograms triples the inertia
 * and cuts its inverse to a third.
 */
#include "engine/collision/RigidBodyState.h"

void UpdateMeshInertiaTensors(float oldMass, float newMass, KRMATRIX &inertia, KRMATRIX &inverseInertia)
{
	const bool known = oldMass > 0 && newMass > 0;
	for (int row = 0; row < 3; ++row)
		for (int column = 0; column < 3; ++column)
		{
			inertia.m[row][column] *= known ? newMass / oldMass : 0;
			inverseInertia.m[row][column] *= known ? oldMass / newMass : 0;
		}
}
