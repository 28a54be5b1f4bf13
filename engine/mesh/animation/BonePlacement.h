#pragma once

#include "engine/foundation/KRMath.h"

// Where a bone lies in its parent's axes, and the arithmetic of rotations that poses need. It is all inline: a pose
// calls it some hundred times.
struct BonePlacement
{
	KRQUATERNION rotation;
	KRVECTOR3 position;
};

// Turns by the first, then by the second, as the product of their matrices does.
constexpr KRQUATERNION Then(KRQUATERNION a, KRQUATERNION b)
{
	return {b.w * a.x + b.x * a.w + b.y * a.z - b.z * a.y, b.w * a.y - b.x * a.z + b.y * a.w + b.z * a.x,
	        b.w * a.z + b.x * a.y - b.y * a.x + b.z * a.w, b.w * a.w - b.x * a.x - b.y * a.y - b.z * a.z};
}

constexpr KRQUATERNION Reversed(KRQUATERNION q)
{
	return {-q.x, -q.y, -q.z, q.w};
}

// The normalised straight mix ("nlerp"), the shorter way round. Between neighbouring keys it is as good as a slerp.
inline KRQUATERNION Mix(KRQUATERNION a, KRQUATERNION b, float share)
{
	const float kept = 1 - share;
	const float taken = std::copysign(share, a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w);
	const KRQUATERNION sum = {a.x * kept + b.x * taken, a.y * kept + b.y * taken, a.z * kept + b.z * taken,
	                          a.w * kept + b.w * taken};
	const float scale = 1 / std::sqrt(sum.x * sum.x + sum.y * sum.y + sum.z * sum.z + sum.w * sum.w);
	return {sum.x * scale, sum.y * scale, sum.z * scale, sum.w * scale};
}

inline BonePlacement Mix(const BonePlacement &a, const BonePlacement &b, float share)
{
	return {Mix(a.rotation, b.rotation, share), Lerp(a.position, b.position, share)};
}

inline KRMATRIX ToMatrix(const BonePlacement &placement)
{
	KRMATRIX matrix;
	MatPosRotQuaternion(&matrix, &placement.rotation, placement.position);
	return matrix;
}

// The child, given in the parent's axes, in the axes that the parent is given in.
inline BonePlacement Then(const BonePlacement &child, const BonePlacement &parent)
{
	return {Then(child.rotation, parent.rotation), TransformPoint(child.position, ToMatrix(parent))};
}
