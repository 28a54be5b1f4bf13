#pragma once

#include "engine/foundation/KRTypes.h"

#include <cstdint>
#include <span>

// One bone of one figure. Each refresh of an animating mesh writes the matrix anew; whoever wants it otherwise (a rag
// doll, a wheel, a reaching arm) changes it afterwards, and skin, hit box and attachments follow.
struct SimpleBone
{
	KRMATRIX matrix;     // in the model's axes
	KRMATRIX rest;       // the same, before any animation
	int32_t parent = -1; // always a lower number; -1 for none

	// An extra turn on top of the animation, about the model's axes or the bone's own
	KRQUATERNION blendRotation;
	float blendPercent = 0; // 0..1
	bool blendIsLocal = false;
};

// Bends a limb of three bones, each the parent of the next, until the last one stands at the goal or points at one out
// of reach; with `orient` it takes the goal's axes too. The goal is in the world. What hangs on the limb follows.
void ComputeIK3Bone(std::span<SimpleBone> bones, const KRMATRIX &world, int32_t root, int32_t joint, int32_t end,
                    const KRMATRIX &goal, bool orient);
