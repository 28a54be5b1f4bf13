/*
 * Bends limbs by turning whole branches of bones in the model's axes, relying on parents having
 * lower numbers than their children.
 */
#include "engine/mesh/animation/SimpleBone.h"

#include "engine/foundation/KRMath.h"

#include <algorithm>

namespace
{

bool HangsOn(std::span<const SimpleBone> bones, int32_t bone, int32_t ancestor)
{
	while (bone > ancestor)
		bone = bones[bone].parent;
	return bone == ancestor;
}

// Turns a bone about its own origin, with all that hangs on it.
void Turn(std::span<SimpleBone> bones, int32_t pivot, KRMATRIX rotation)
{
	const KRVECTOR3 origin = bones[pivot].matrix.GetPos();
	// Keeps the pivot in place: what the rotation would move it by is taken back.
	rotation.SetPos(origin - TransformDirection(origin, rotation));
	for (int32_t bone = pivot; bone < int32_t(bones.size()); ++bone)
		if (HangsOn(bones, bone, pivot))
			bones[bone].matrix = bones[bone].matrix * rotation;
}

} // namespace

void ComputeIK3Bone(std::span<SimpleBone> bones, const KRMATRIX &world, int32_t root, int32_t joint, int32_t end,
                    const KRMATRIX &goal, bool orient)
{
	// -1, for no bone, turns into a huge number and ends up here too.
	if (std::max({size_t(root), size_t(joint), size_t(end)}) >= bones.size())
		return;

	const KRMATRIX target = goal * Inverse(world);
	KRMATRIX rootRotation, jointRotation;
	ComputeRotationOffsets(bones[root].matrix.GetPos(), bones[joint].matrix.GetPos(), bones[end].matrix.GetPos(),
	                       target.GetPos(), rootRotation, jointRotation);
	// Both rotations were worked out for the limb as it stood, so the joint turns before the root
	// carries it away.
	Turn(bones, joint, jointRotation);
	Turn(bones, root, rootRotation);
	if (orient)
		Turn(bones, end, Inverse(bones[end].matrix) * target);
}
