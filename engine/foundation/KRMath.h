#pragma once

#include "engine/foundation/KRTypes.h"

// The world is Z-up. Matrix builders take radians; yaw and pitch are read back in degrees.
// Degenerate input has a fixed result, given where it matters; nothing here allocates or keeps state.

// Vectors. The output may be the input.

float Vec3Normalize(KRVECTOR3 *v); // the length before; a zero vector stays as it is
float Vec3Normalize(KRVECTOR3 *out, const KRVECTOR3 *in);
float Vec3Distance(const KRVECTOR3 *a, const KRVECTOR3 *b);
bool Vec3NearEqual(const KRVECTOR3 *a, const KRVECTOR3 *b, float tolerance); // each axis differs by less
bool Vec3NAN(const KRVECTOR3 *v);
float Vec3Angle(const KRVECTOR3 *a, const KRVECTOR3 *b);      // radians in [0, pi]; 0 when one has no length
float Vec2AngleClamp(const KRVECTOR2 *a, const KRVECTOR2 *b); // radians in [-pi, pi), positive counter-clockwise
void Vec3GetYaw(KRVECTOR3 direction, float *yaw);             // [0, 360) from +X towards +Y; straight up or down is 270
void Vec3GetPitchYaw(KRVECTOR3 direction, float *pitch, float *yaw); // a unit vector; looking down is positive
void Vec3RotateYawPitchRoll(KRVECTOR3 *v, float yaw, float pitch, float roll); // as MatRotationYawPitchRollRH

// Points are transformed with the translation, normals (directions) without it.

void Vec3Transform(KRVECTOR3 *v, const KRMATRIX *m);
void Vec3Transform(KRVECTOR3 *out, const KRVECTOR3 *in, const KRMATRIX *m);
void Vec3TransformCoord(KRVECTOR3 *v, const KRMATRIX *m); // and divided by w
void Vec3TransformCoord(KRVECTOR3 *out, const KRVECTOR3 *in, const KRMATRIX *m);
void Vec3TransformNormal(KRVECTOR3 *v, const KRMATRIX *m);
void Vec3TransformNormal(KRVECTOR3 *out, const KRVECTOR3 *in, const KRMATRIX *m);
void Vec3TransformNormalTranspose(KRVECTOR3 *v, const KRMATRIX *m); // turns a rotation back
void Vec3TransformNormalTranspose(KRVECTOR3 *out, const KRVECTOR3 *in, const KRMATRIX *m);
// False when the depth before the division is below the limit: then only out->z is written, with that depth.
bool Vec3PerspTransformCoord(KRVECTOR3 *out, const KRVECTOR3 *in, const KRMATRIX *m, float nearLimit);

// Planes

void PlaneFromPoints(KRPLANE *out, const KRVECTOR3 *p1, const KRVECTOR3 *p2, const KRVECTOR3 *p3);
void PlaneFromPointNormal(KRPLANE *out, const KRVECTOR3 *point, const KRVECTOR3 *normal); // keeps the normal's length
void PlaneNormalize(KRPLANE *plane);

// Quaternions

void QuatNormalize(KRQUATERNION *q);
void QuatSlerp(KRQUATERNION *out, const KRQUATERNION *a, const KRQUATERNION *b, float t); // the shorter way
void QuatRotationMatrix(KRQUATERNION *out, const KRMATRIX *m); // reads the matrix; w is not negative
void MatRotationQuaternion(KRMATRIX *out, const KRQUATERNION *q);
void MatPosRotQuaternion(KRMATRIX *out, const KRQUATERNION *q, const KRVECTOR3 *position);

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
void MatRotationAxis(KRMATRIX *m, const KRVECTOR3 *axis, float angle);
void MatRotationYawPitchRoll(KRMATRIX *m, float yaw, float pitch, float roll);        // Z, then X, then Y
void MatRotationYawPitchRollRH(KRMATRIX *m, float yaw, float pitch, float roll);      // X, then Y, then Z
void MatRotationYawPitchRollInOrder(KRMATRIX *m, float yaw, float pitch, float roll); // roll X, pitch Y, yaw Z

// Frames around one given unit axis; the position may be null. A zero axis gives the identity.

void MatFromNormal(KRMATRIX *m, const KRVECTOR3 *normal, const KRVECTOR3 *position); // the normal is the Z axis
void MatFromXAxis(KRMATRIX *m, const KRVECTOR3 *axis, const KRVECTOR3 *position);    // mirrored: X x Y is -Z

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
bool FindClosestPointOnInfiniteLine(const KRVECTOR3 *point, const KRVECTOR3 *lineStart, const KRVECTOR3 *lineEnd,
                                    KRVECTOR3 *out, float *t, float *lengthSquared);
// t may be null, and keeps its value where an end of the segment is the closest point.
bool FindClosestPointOnLineSegment(const KRVECTOR3 *point, const KRVECTOR3 *segStart, const KRVECTOR3 *segEnd,
                                   KRVECTOR3 *out, float *t);
// Seen from above. Segments that only share an end do not cross. out, tA and tB may be null.
bool SegmentIntersectsSegment(const KRVECTOR3 *a0, const KRVECTOR3 *a1, const KRVECTOR3 *b0, const KRVECTOR3 *b1,
                              KRVECTOR3 *out, float *tA, float *tB, bool);

// The turns at a limb's root and joint that bring its end to the target, or stretch it towards one out of reach.
void ComputeRotationOffsets(const KRVECTOR3 &root, const KRVECTOR3 &joint, const KRVECTOR3 &end,
                            const KRVECTOR3 &target, KRMATRIX &rootRotation, KRMATRIX &jointRotation);
