#pragma once

#include "engine/foundation/KRTypes.h"

#include <cmath>

// The world is Z-up. Matrix builders take radians; yaw and pitch are read back in degrees.
// Degenerate input has a fixed result, given where it matters; nothing here allocates or keeps state.

constexpr float PI = 3.1415927f;
constexpr float UNITS_PER_METRE = 40;
constexpr float GRAVITY = 392.4f; // units a second squared, downwards
constexpr KRVECTOR3 WORLD_UP = {0, 0, 1};

// By value, for formulas

constexpr float Radians(float degrees)
{
	return degrees * (PI / 180);
}
constexpr float Degrees(float radians)
{
	return radians * (180 / PI);
}
float Wrap360(float degrees); // into [0, 360)
float Wrap180(float degrees); // into [-180, 180): Wrap180(to - from) is the shorter turn
constexpr float Square(float value)
{
	return value * value;
}
constexpr float Lerp(float from, float to, float share)
{
	return from + (to - from) * share;
}
constexpr KRCOLORVALUE LerpColor(const KRCOLORVALUE &from, const KRCOLORVALUE &to, float share)
{
	return {Lerp(from.r, to.r, share), Lerp(from.g, to.g, share), Lerp(from.b, to.b, share), Lerp(from.a, to.a, share)};
}
constexpr KRVECTOR3 Lerp(KRVECTOR3 from, KRVECTOR3 to, float share)
{
	return from + (to - from) * share;
}
// Moves by the step at most, and never past the goal.
constexpr float Approach(float from, float to, float step)
{
	return to > from + step ? from + step : to < from - step ? from - step : to;
}

constexpr float Dot(KRVECTOR3 a, KRVECTOR3 b)
{
	return a.x * b.x + a.y * b.y + a.z * b.z;
}
constexpr KRVECTOR3 Cross(KRVECTOR3 a, KRVECTOR3 b)
{
	return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
constexpr float LengthSquared(KRVECTOR3 v)
{
	return Dot(v, v);
}
inline float Length(KRVECTOR3 v)
{
	return std::sqrt(Dot(v, v));
}
constexpr float DistanceSquared(KRVECTOR3 a, KRVECTOR3 b)
{
	return LengthSquared(a - b);
}
inline float Distance(KRVECTOR3 a, KRVECTOR3 b)
{
	return Length(a - b);
}
constexpr KRVECTOR3 Flat(KRVECTOR3 v)
{
	return {v.x, v.y, 0};
} // seen from above
inline KRVECTOR3 Normalized(KRVECTOR3 v) // a zero vector stays as it is
{
	const float length = Length(v);
	return length == 0 ? v : v / length;
}
constexpr KRVECTOR3 Min(KRVECTOR3 a, KRVECTOR3 b) // of each axis
{
	return {a.x < b.x ? a.x : b.x, a.y < b.y ? a.y : b.y, a.z < b.z ? a.z : b.z};
}
constexpr KRVECTOR3 Max(KRVECTOR3 a, KRVECTOR3 b)
{
	return -Min(-a, -b);
}
float GetYaw(KRVECTOR3 direction); // degrees, as Vec3GetYaw
inline KRVECTOR3 YawDirection(float degrees)
{
	return {std::cos(Radians(degrees)), std::sin(Radians(degrees)), 0};
}

constexpr KRVECTOR3 TransformDirection(KRVECTOR3 v, const KRMATRIX &m)
{
	return m.GetRow(0) * v.x + m.GetRow(1) * v.y + m.GetRow(2) * v.z;
}
constexpr KRVECTOR3 TransformPoint(KRVECTOR3 v, const KRMATRIX &m)
{
	return TransformDirection(v, m) + m.GetPos();
}
constexpr KRMATRIX MatrixFromRows(KRVECTOR3 x, KRVECTOR3 y, KRVECTOR3 z, KRVECTOR3 position = {})
{
	return {{{x.x, x.y, x.z, 0}, {y.x, y.y, y.z, 0}, {z.x, z.y, z.z, 0}, {position.x, position.y, position.z, 1}}};
}
constexpr KRMATRIX Translation(KRVECTOR3 position)
{
	return MatrixFromRows({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, position);
}
KRMATRIX RotationX(float radians);
KRMATRIX RotationY(float radians);
KRMATRIX RotationZ(float radians);
KRMATRIX operator*(const KRMATRIX &first, const KRMATRIX &then);
KRMATRIX Inverse(const KRMATRIX &placement); // the identity when there is none

// Vectors. The output may be the input.

float Vec3Normalize(KRVECTOR3 *v); // the length before; a zero vector stays as it is
float Vec3Normalize(KRVECTOR3 *out, KRVECTOR3 in);
float Vec3Distance(KRVECTOR3 a, KRVECTOR3 b);
bool Vec3NearEqual(KRVECTOR3 a, KRVECTOR3 b, float tolerance); // each axis differs by less
bool Vec3NAN(KRVECTOR3 v);
float Vec3Angle(KRVECTOR3 a, KRVECTOR3 b);        // radians in [0, pi]; 0 when one has no length
float Vec2AngleClamp(KRVECTOR2 a, KRVECTOR2 b);   // radians in [-pi, pi), positive counter-clockwise
void Vec3GetYaw(KRVECTOR3 direction, float *yaw); // [0, 360) from +X towards +Y; straight up or down is 270
void Vec3GetPitchYaw(KRVECTOR3 direction, float *pitch, float *yaw); // a unit vector; looking down is positive
void Vec3RotateYawPitchRoll(KRVECTOR3 *v, float yaw, float pitch, float roll); // as MatRotationYawPitchRollRH

// Points are transformed with the translation, normals (directions) without it.

void Vec3Transform(KRVECTOR3 *v, const KRMATRIX *m);
void Vec3Transform(KRVECTOR3 *out, KRVECTOR3 in, const KRMATRIX *m);
void Vec3TransformCoord(KRVECTOR3 *v, const KRMATRIX *m); // and divided by w
void Vec3TransformCoord(KRVECTOR3 *out, KRVECTOR3 in, const KRMATRIX *m);
void Vec3TransformNormal(KRVECTOR3 *v, const KRMATRIX *m);
void Vec3TransformNormal(KRVECTOR3 *out, KRVECTOR3 in, const KRMATRIX *m);
void Vec3TransformNormalTranspose(KRVECTOR3 *v, const KRMATRIX *m); // turns a rotation back
void Vec3TransformNormalTranspose(KRVECTOR3 *out, KRVECTOR3 in, const KRMATRIX *m);
// False when the depth before the division is below the limit: then only out->z is written, with that depth.
bool Vec3PerspTransformCoord(KRVECTOR3 *out, KRVECTOR3 in, const KRMATRIX *m, float nearLimit);

// Planes

void PlaneFromPoints(KRPLANE *out, KRVECTOR3 p1, KRVECTOR3 p2, KRVECTOR3 p3);
void PlaneFromPointNormal(KRPLANE *out, KRVECTOR3 point, KRVECTOR3 normal); // keeps the normal's length
void PlaneNormalize(KRPLANE *plane);
constexpr float SignedDistance(const KRPLANE &plane, KRVECTOR3 point) // in lengths of its normal
{
	return plane.a * point.x + plane.b * point.y + plane.c * point.z + plane.d;
}

// Quaternions

void QuatNormalize(KRQUATERNION *q);
void QuatSlerp(KRQUATERNION *out, const KRQUATERNION *a, const KRQUATERNION *b, float t); // the shorter way
void QuatRotationMatrix(KRQUATERNION *out, const KRMATRIX *m); // reads the matrix; w is not negative
void MatRotationQuaternion(KRMATRIX *out, const KRQUATERNION *q);
void MatPosRotQuaternion(KRMATRIX *out, const KRQUATERNION *q, KRVECTOR3 position);

// Matrices. The output may be an input.

void MatMultiply(KRMATRIX *out, const KRMATRIX *a, const KRMATRIX *b); // applies a first
// Only the rotation part of out changes, except where out is a or b: then its column 4 becomes that of a placement.
void MatMultiply3x3(KRMATRIX *out, const KRMATRIX *a, const KRMATRIX *b);
void MatMultiply3x3T(KRMATRIX *out, const KRMATRIX *a, const KRMATRIX *b); // a times the transpose of b
// For placements. False, with out untouched, when there is no inverse; a projection gives the identity.
bool MatInverse(KRMATRIX *out, const KRMATRIX *in);
void MatTranspose(KRMATRIX *out, const KRMATRIX *in);
void MatTranslate(KRMATRIX *m, float x, float y, float z); // sets the position, keeps the rest
void MatTranslate(KRMATRIX *m, KRVECTOR3 position);

// Rotations: counter-clockwise, seen from the positive end of the axis

void MatRotationX(KRMATRIX *m, float angle);
void MatRotationY(KRMATRIX *m, float angle);
void MatRotationZ(KRMATRIX *m, float angle);
void MatRotationAxis(KRMATRIX *m, KRVECTOR3 axis, float angle);
void MatRotationYawPitchRoll(KRMATRIX *m, float yaw, float pitch, float roll);        // Z, then X, then Y
void MatRotationYawPitchRollRH(KRMATRIX *m, float yaw, float pitch, float roll);      // X, then Y, then Z
void MatRotationYawPitchRollInOrder(KRMATRIX *m, float yaw, float pitch, float roll); // roll X, pitch Y, yaw Z

// Frames around one given unit axis. A zero axis gives the identity.

void MatFromNormal(KRMATRIX *m, KRVECTOR3 normal, KRVECTOR3 position = {}); // the normal is the Z axis
void MatFromXAxis(KRMATRIX *m, KRVECTOR3 axis, KRVECTOR3 position = {});    // mirrored: X x Y is -Z

// Views look along -Z; projections bring the near plane to depth -1 and the far plane to 1.

void MatLookAt(KRMATRIX *m, KRVECTOR3 eye, KRVECTOR3 at, KRVECTOR3 up);
void MatFrustrum(KRMATRIX *m, float left, float right, float bottom, float top, float near, float far);
void MatPerspectiveFOV(KRMATRIX *m, float fovY, float aspect, float near, float far); // full height angle, width/height
void MatToLongLat(const KRMATRIX *m, float *longitude, float *latitude); // radians, the longitude in [0, 2 pi]

// Curves and closest points. Parameters are 0 at the first point and 1 at the second.

// From p1 to p2. A p0 or p3 of exactly -1 says that there is no key on that side; "flatten" stops the curve from
// swinging between two nearly equal keys.
float CardinalSplineInterp1D(float p0, float p1, float p2, float p3, float tension, float t, bool flatten);
// False for a line without length. t and lengthSquared may be null.
bool FindClosestPointOnInfiniteLine(KRVECTOR3 point, KRVECTOR3 lineStart, KRVECTOR3 lineEnd, KRVECTOR3 *out, float *t,
                                    float *lengthSquared);
// t may be null, and keeps its value where an end of the segment is the closest point.
bool FindClosestPointOnLineSegment(KRVECTOR3 point, KRVECTOR3 segStart, KRVECTOR3 segEnd, KRVECTOR3 *out, float *t);
// Seen from above. Segments that only share an end do not cross. out, tA and tB may be null.
bool SegmentIntersectsSegment(KRVECTOR3 a0, KRVECTOR3 a1, KRVECTOR3 b0, KRVECTOR3 b1, KRVECTOR3 *out, float *tA,
                              float *tB, bool);

// The turns at a limb's root and joint that bring its end to the target, or stretch it towards one out of reach.
void ComputeRotationOffsets(KRVECTOR3 root, KRVECTOR3 joint, KRVECTOR3 end, KRVECTOR3 target, KRMATRIX &rootRotation,
                            KRMATRIX &jointRotation);
