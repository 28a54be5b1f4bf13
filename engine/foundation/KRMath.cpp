/*
 * Vector, plane, quaternion and matrix arithmetic, with curves, closest points and a two-bone limb
 * solver built on it. Vectors are rows that stand left of the matrix: rows 0 to 2 say where the
 * axes go, row 3 holds the position, and in a product the left matrix acts first. Yaw and pitch
 * taken from a direction are in degrees, as are the wrapping functions; the other angles are
 * radians. Vector inputs come by value and matrix results are finished before they are stored, so
 * an output may also be an input.
 */
#include "engine/foundation/KRMath.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float DEGREES = 57.2957763671875f; // in a radian; the stored data was made with this value
constexpr float TINY = 1e-6f;

// In floats, nearly parallel vectors would leave only rounding errors: a knee that is almost straight would bend
// sideways.
KRVECTOR3 PreciseCross(KRVECTOR3 a, KRVECTOR3 b)
{
	// Widening one side is enough to make each product a double, and a double holds the product of
	// two floats exactly.
	const double x = a.x, y = a.y, z = a.z;
	return {static_cast<float>(y * b.z - z * b.y), static_cast<float>(z * b.x - x * b.z),
	        static_cast<float>(x * b.y - y * b.x)};
}

// Rounding may put the cosine of parallel vectors just past 1, where there is no angle.
float SafeAcos(float cosine)
{
	return std::acos(std::clamp(cosine, -1.0f, 1.0f));
}

// The axis about which one vector turns towards another: any one across them when they lie on one line.
KRVECTOR3 TurningAxis(KRVECTOR3 from, KRVECTOR3 to)
{
	const KRVECTOR3 axis = PreciseCross(from, to);
	if (axis != KRVECTOR3())
		return axis;
	// The helper axis must not be parallel to the vector: (2, 0, 0) is crossed with z, (0, 0, 2)
	// with x. The result is not of unit length; MatRotationAxis sees to that.
	return PreciseCross(from, std::fabs(from.x) > std::fabs(from.z) ? KRVECTOR3{0, 0, 1} : KRVECTOR3{1, 0, 0});
}
} // namespace

float Wrap360(float degrees)
{
	// Rounding down, not towards zero, brings negative angles up: -90 gives -90 + 360 = 270.
	const float wrapped = degrees - 360 * std::floor(degrees / 360);
	// NaN fails both comparisons and gives 0 as well.
	return wrapped >= 0 && wrapped < 360 ? wrapped : 0; // a hair below 0 rounds to a whole turn
}

float Wrap180(float degrees)
{
	// An angle that is in range already is returned untouched, without rounding. The upper end is
	// outside: 180 becomes -180, and 270 becomes -90.
	return degrees >= -180 && degrees < 180 ? degrees : Wrap360(degrees + 180) - 180;
}

float GetYaw(KRVECTOR3 direction)
{
	float yaw;
	Vec3GetYaw(direction, &yaw);
	return yaw;
}

KRMATRIX RotationX(float radians)
{
	KRMATRIX rotation;
	MatRotationX(&rotation, radians);
	return rotation;
}

KRMATRIX RotationY(float radians)
{
	KRMATRIX rotation;
	MatRotationY(&rotation, radians);
	return rotation;
}

KRMATRIX RotationZ(float radians)
{
	KRMATRIX rotation;
	MatRotationZ(&rotation, radians);
	return rotation;
}

KRMATRIX operator*(const KRMATRIX &first, const KRMATRIX &then)
{
	KRMATRIX both;
	MatMultiply(&both, &first, &then);
	return both;
}

KRMATRIX Inverse(const KRMATRIX &placement)
{
	// For a singular placement MatInverse leaves its output alone, so the result is then no
	// inverse but what stands here.
	KRMATRIX inverse;
	MatInverse(&inverse, &placement);
	return inverse;
}

float Vec3Normalize(KRVECTOR3 *v)
{
	return Vec3Normalize(v, *v);
}

float Vec3Normalize(KRVECTOR3 *out, KRVECTOR3 in)
{
	// A zero vector is handed on as it is, and the returned length of 0 tells the caller so.
	const float length = Length(in);
	*out = length == 0 ? in : KRVECTOR3{in.x / length, in.y / length, in.z / length};
	return length;
}

float Vec3Distance(KRVECTOR3 a, KRVECTOR3 b)
{
	return Length(a - b);
}

bool Vec3NearEqual(KRVECTOR3 a, KRVECTOR3 b, float tolerance)
{
	// Each axis is compared for itself, and strictly: a tolerance of 0 refuses even equal vectors.
	return std::fabs(a.x - b.x) < tolerance && std::fabs(a.y - b.y) < tolerance && std::fabs(a.z - b.z) < tolerance;
}

bool Vec3NAN(KRVECTOR3 v)
{
	return std::isnan(v.x) || std::isnan(v.y) || std::isnan(v.z);
}

float Vec3Angle(KRVECTOR3 a, KRVECTOR3 b)
{
	const float lengths = std::sqrt(Dot(a, a) * Dot(b, b));
	return lengths < TINY ? 0 : SafeAcos(Dot(a, b) / lengths);
}

float Vec2AngleClamp(KRVECTOR2 a, KRVECTOR2 b)
{
	const float lengths = std::sqrt(a.x * a.x + a.y * a.y) * std::sqrt(b.x * b.x + b.y * b.y);
	if (lengths < TINY)
		return 0;
	const float angle = SafeAcos((a.x * b.x + a.y * b.y) / lengths);
	// Positive when b lies on the side to which x turns towards y: from (1, 0) to (0, 1) is +PI /
	// 2. Opposite vectors have no side and give -PI.
	return a.x * b.y - a.y * b.x > 0 ? angle : -angle;
}

void Vec3GetYaw(KRVECTOR3 direction, float *yaw)
{
	// The arc tangent covers only half a turn, so a negative x adds the other half: (-1, 1) gives
	// -45 + 180 = 135. Without an x the answer is 90 or 270, and the zero vector falls to 270.
	if (direction.x > 0 || direction.x < 0)
		*yaw = std::atan(direction.y / direction.x) * DEGREES + (direction.x < 0 ? 180.0f : 0.0f);
	else
		*yaw = direction.y > 0 ? 90.0f : 270.0f;
	*yaw = Wrap360(*yaw);
}

// The direction must be of unit length, since its z is taken as the sine of the height. Looking up
// is a negative pitch: z = 1 gives -90.
void Vec3GetPitchYaw(KRVECTOR3 direction, float *pitch, float *yaw)
{
	*pitch = -std::asin(std::clamp(direction.z, -1.0f, 1.0f)) * DEGREES;
	Vec3GetYaw(direction, yaw);
}

void Vec3RotateYawPitchRoll(KRVECTOR3 *v, float yaw, float pitch, float roll)
{
	KRMATRIX rotation;
	MatRotationYawPitchRollRH(&rotation, yaw, pitch, roll);
	Vec3TransformNormal(v, &rotation);
}

void Vec3Transform(KRVECTOR3 *v, const KRMATRIX *m)
{
	Vec3Transform(v, *v, m);
}

void Vec3Transform(KRVECTOR3 *out, KRVECTOR3 in, const KRMATRIX *m)
{
	// Turn and scale first, then add the position from row 3.
	Vec3TransformNormal(out, in, m);
	*out = *out + KRVECTOR3{m->m[3][0], m->m[3][1], m->m[3][2]};
}

void Vec3TransformCoord(KRVECTOR3 *v, const KRMATRIX *m)
{
	Vec3TransformCoord(v, *v, m);
}

void Vec3TransformCoord(KRVECTOR3 *out, KRVECTOR3 in, const KRMATRIX *m)
{
	const float w = in.x * m->m[0][3] + in.y * m->m[1][3] + in.z * m->m[2][3] + m->m[3][3];
	Vec3Transform(out, in, m);
	// With a last column of 0, 0, 0, 1, as in a plain placement, w is 1 and the division is
	// spared.
	if (w != 1)
		*out = {out->x / w, out->y / w, out->z / w};
}

void Vec3TransformNormal(KRVECTOR3 *v, const KRMATRIX *m)
{
	Vec3TransformNormal(v, *v, m);
}

// For directions: row 3 is left out, so moving the matrix changes nothing. Any scale in the matrix
// stays in the result.
void Vec3TransformNormal(KRVECTOR3 *out, KRVECTOR3 in, const KRMATRIX *m)
{
	*out = {in.x * m->m[0][0] + in.y * m->m[1][0] + in.z * m->m[2][0],
	        in.x * m->m[0][1] + in.y * m->m[1][1] + in.z * m->m[2][1],
	        in.x * m->m[0][2] + in.y * m->m[1][2] + in.z * m->m[2][2]};
}

void Vec3TransformNormalTranspose(KRVECTOR3 *v, const KRMATRIX *m)
{
	Vec3TransformNormalTranspose(v, *v, m);
}

// Takes the dot product with each row instead of each column. For a pure rotation this is the
// inverse, so it brings a direction back from where Vec3TransformNormal put it.
void Vec3TransformNormalTranspose(KRVECTOR3 *out, KRVECTOR3 in, const KRMATRIX *m)
{
	*out = {in.x * m->m[0][0] + in.y * m->m[0][1] + in.z * m->m[0][2],
	        in.x * m->m[1][0] + in.y * m->m[1][1] + in.z * m->m[1][2],
	        in.x * m->m[2][0] + in.y * m->m[2][1] + in.z * m->m[2][2]};
}

bool Vec3PerspTransformCoord(KRVECTOR3 *out, KRVECTOR3 in, const KRMATRIX *m, float nearLimit)
{
	KRVECTOR3 point;
	Vec3Transform(&point, in, m);
	// Compared before the division by w, and written so that NaN is refused too. On refusal only z
	// is stored; x and y keep what the caller had there.
	if (!(point.z >= nearLimit))
	{
		out->z = point.z;
		return false;
	}
	const float w = in.x * m->m[0][3] + in.y * m->m[1][3] + in.z * m->m[2][3] + m->m[3][3];
	*out = point * (1 / w);
	return true;
}

void PlaneFromPoints(KRPLANE *out, KRVECTOR3 p1, KRVECTOR3 p2, KRVECTOR3 p3)
{
	// The normal points to the side from which the points run anticlockwise: (0, 0, 0), (1, 0, 0),
	// (0, 1, 0) give +z.
	PlaneFromPointNormal(out, p1, Normalized(PreciseCross(p1 - p2, p1 - p3)));
}

// The last member makes a * x + b * y + c * z + d zero on the plane. With a unit normal the sum is
// the signed distance, positive on the side of the normal.
void PlaneFromPointNormal(KRPLANE *out, KRVECTOR3 point, KRVECTOR3 normal)
{
	*out = {normal.x, normal.y, normal.z, -Dot(normal, point)};
}

void PlaneNormalize(KRPLANE *plane)
{
	// The distance is scaled along with the normal, or the plane would move: (0, 0, 2, -6) becomes
	// (0, 0, 1, -3). A plane without a normal becomes all zeros.
	const float squared = plane->a * plane->a + plane->b * plane->b + plane->c * plane->c;
	const float factor = squared == 0 ? 0 : 1 / std::sqrt(squared);
	*plane = {plane->a * factor, plane->b * factor, plane->c * factor, plane->d * factor};
}

void QuatNormalize(KRQUATERNION *q)
{
	// The quaternion must not be zero, for there is nothing to divide by then.
	const float length = std::sqrt(q->x * q->x + q->y * q->y + q->z * q->z + q->w * q->w);
	*q = {q->x / length, q->y / length, q->z / length, q->w / length};
}

void QuatSlerp(KRQUATERNION *out, const KRQUATERNION *a, const KRQUATERNION *b, float t)
{
	const float cosine = a->x * b->x + a->y * b->y + a->z * b->z + a->w * b->w;
	float weightA = 1 - t;
	float weightB = t;
	if (1 - std::fabs(cosine) > TINY) // else the two are nearly the same, and a straight line will do
	{
		// The limit above also keeps the sine from being 0 here. Both quaternions must be of unit
		// length. At a right angle and t = 0.5 each weight is sin 45° / sin 90°, about 0.707.
		const float angle = std::acos(std::fabs(cosine));
		weightA = std::sin(weightA * angle) / std::sin(angle);
		weightB = std::sin(weightB * angle) / std::sin(angle);
	}
	if (cosine < 0) // -b is the same rotation, and nearer
		weightB = -weightB;
	*out = {weightA * a->x + weightB * b->x, weightA * a->y + weightB * b->y, weightA * a->z + weightB * b->z,
	        weightA * a->w + weightB * b->w};
}

void QuatRotationMatrix(KRQUATERNION *out, const KRMATRIX *m)
{
	const auto &r = m->m;
	// For a rotation this is 4 * w * w, so a trace above 1 means that w is larger than a half.
	const float trace = 1 + r[0][0] + r[1][1] + r[2][2];
	// One of the four members is found by a root and divides the others, so it must not be a small one.
	if (trace > 1)
	{
		// s is four times w, and the differences across the diagonal are four times w times
		// another member. The identity has trace 4, s = 4 and w = 1.
		const float s = 2 * std::sqrt(trace);
		*out = {(r[1][2] - r[2][1]) / s, (r[2][0] - r[0][2]) / s, (r[0][1] - r[1][0]) / s, s / 4};
	}
	else if (r[0][0] >= r[1][1] && r[0][0] >= r[2][2])
	{
		// Here w is at most a half, so the largest of the other three is at least a half, and the
		// greatest diagonal element tells which it is. That keeps s at 2 or more. A half turn
		// about x has the diagonal 1, -1, -1, which gives s = 4 and x = 1.
		const float s = 2 * std::sqrt(1 + r[0][0] - r[1][1] - r[2][2]);
		*out = {s / 4, (r[0][1] + r[1][0]) / s, (r[0][2] + r[2][0]) / s, (r[1][2] - r[2][1]) / s};
	}
	else if (r[1][1] >= r[2][2])
	{
		const float s = 2 * std::sqrt(1 + r[1][1] - r[0][0] - r[2][2]);
		*out = {(r[0][1] + r[1][0]) / s, s / 4, (r[1][2] + r[2][1]) / s, (r[2][0] - r[0][2]) / s};
	}
	else
	{
		const float s = 2 * std::sqrt(1 + r[2][2] - r[0][0] - r[1][1]);
		*out = {(r[0][2] + r[2][0]) / s, (r[1][2] + r[2][1]) / s, s / 4, (r[0][1] - r[1][0]) / s};
	}
	// Both signs mean the same rotation; the one with w not below 0 is chosen.
	if (out->w < 0)
		*out = {-out->x, -out->y, -out->z, -out->w};
}

void MatRotationQuaternion(KRMATRIX *out, const KRQUATERNION *q)
{
	MatPosRotQuaternion(out, q, {});
}

void MatPosRotQuaternion(KRMATRIX *out, const KRQUATERNION *q, KRVECTOR3 position)
{
	// The quaternion must be of unit length, or the matrix is no pure rotation. With z and w both
	// 0.7071, row 0 is (0, 1, 0): a quarter turn from x towards y.
	const auto [x, y, z, w] = *q;
	*out = MatrixFromRows({1 - 2 * (y * y + z * z), 2 * (x * y + z * w), 2 * (x * z - y * w)},
	                      {2 * (x * y - z * w), 1 - 2 * (x * x + z * z), 2 * (y * z + x * w)},
	                      {2 * (x * z + y * w), 2 * (y * z - x * w), 1 - 2 * (x * x + y * y)}, position);
}

void MatMultiply(KRMATRIX *out, const KRMATRIX *a, const KRMATRIX *b)
{
	// Built aside, because a or b may be the output, and its old elements are needed until the
	// last row.
	KRMATRIX product;
	for (int row = 0; row < 4; ++row)
	{
		const float *left = a->m[row];
		for (int column = 0; column < 4; ++column)
			product.m[row][column] = left[0] * b->m[0][column] + left[1] * b->m[1][column] + left[2] * b->m[2][column] +
			                         left[3] * b->m[3][column];
	}
	*out = product;
}

void MatMultiply3x3(KRMATRIX *out, const KRMATRIX *a, const KRMATRIX *b)
{
	// Only the upper 3x3 part is computed. Row 3 and the last column stay what they were in the
	// output, except that an output which is also a factor gets zeros in the first three places of
	// that column.
	KRMATRIX product = *out;
	if (out == a || out == b)
		product.m[0][3] = product.m[1][3] = product.m[2][3] = 0;
	for (int row = 0; row < 3; ++row)
		for (int column = 0; column < 3; ++column)
			product.m[row][column] =
			    a->m[row][0] * b->m[0][column] + a->m[row][1] * b->m[1][column] + a->m[row][2] * b->m[2][column];
	*out = product;
}

void MatMultiply3x3T(KRMATRIX *out, const KRMATRIX *a, const KRMATRIX *b)
{
	// Multiplies by the transpose of b, which takes a pure rotation b back out of a. Everything
	// outside the 3x3 part stays as it was in the output.
	KRMATRIX product = *out;
	for (int row = 0; row < 3; ++row)
		for (int column = 0; column < 3; ++column)
			product.m[row][column] =
			    a->m[row][0] * b->m[column][0] + a->m[row][1] * b->m[column][1] + a->m[row][2] * b->m[column][2];
	*out = product;
}

bool MatInverse(KRMATRIX *out, const KRMATRIX *in)
{
	const float tolerance = 0.001f;
	const auto &m = in->m;
	// Only a matrix whose last column is nearly 0, 0, 0, 1 is inverted. Any other, such as a
	// projection, yields the default matrix and still returns true; false is kept for a singular
	// one, and leaves the output untouched.
	const bool isPlacement = std::fabs(m[0][3]) <= tolerance && std::fabs(m[1][3]) <= tolerance &&
	                         std::fabs(m[2][3]) <= tolerance && std::fabs(m[3][3] - 1) <= tolerance;
	if (!isPlacement)
	{
		*out = KRMATRIX();
		return true;
	}

	const KRVECTOR3 x{m[0][0], m[0][1], m[0][2]};
	const KRVECTOR3 y{m[1][0], m[1][1], m[1][2]};
	const KRVECTOR3 z{m[2][0], m[2][1], m[2][2]};
	const KRVECTOR3 position{m[3][0], m[3][1], m[3][2]};
	const float determinant = Dot(x, PreciseCross(y, z));
	if (determinant == 0)
		return false;

	// The columns of the inverse.
	const float factor = 1 / determinant;
	// Each column is across two of the rows and has a dot product of 1 with the third, which is
	// what an inverse needs. A matrix that scales by 2 and stands at x = 6 gets a = (0.5, 0, 0),
	// and its inverse stands at -3.
	const KRVECTOR3 a = PreciseCross(y, z) * factor;
	const KRVECTOR3 b = PreciseCross(z, x) * factor;
	const KRVECTOR3 c = PreciseCross(x, y) * factor;
	*out = MatrixFromRows({a.x, b.x, c.x}, {a.y, b.y, c.y}, {a.z, b.z, c.z},
	                      {-Dot(position, a), -Dot(position, b), -Dot(position, c)});
	return true;
}

void MatTranspose(KRMATRIX *out, const KRMATRIX *in)
{
	KRMATRIX transposed;
	for (int row = 0; row < 4; ++row)
		for (int column = 0; column < 4; ++column)
			transposed.m[row][column] = in->m[column][row];
	*out = transposed;
}

void MatTranslate(KRMATRIX *m, float x, float y, float z)
{
	// Replaces the position and does not add to it; the axes stay.
	m->m[3][0] = x;
	m->m[3][1] = y;
	m->m[3][2] = z;
}

void MatTranslate(KRMATRIX *m, KRVECTOR3 position)
{
	MatTranslate(m, position.x, position.y, position.z);
}

// A positive angle turns y towards z here, z towards x in MatRotationY, and x towards y in
// MatRotationZ.
void MatRotationX(KRMATRIX *m, float angle)
{
	const float c = std::cos(angle);
	const float s = std::sin(angle);
	*m = MatrixFromRows({1, 0, 0}, {0, c, s}, {0, -s, c}, {});
}

void MatRotationY(KRMATRIX *m, float angle)
{
	const float c = std::cos(angle);
	const float s = std::sin(angle);
	*m = MatrixFromRows({c, 0, -s}, {0, 1, 0}, {s, 0, c}, {});
}

void MatRotationZ(KRMATRIX *m, float angle)
{
	const float c = std::cos(angle);
	const float s = std::sin(angle);
	*m = MatrixFromRows({c, s, 0}, {-s, c, 0}, {0, 0, 1}, {});
}

void MatRotationAxis(KRMATRIX *m, KRVECTOR3 axis, float angle)
{
	// The axis may have any length but zero. Around z this gives the same matrix as MatRotationZ.
	const auto [x, y, z] = Normalized(axis);
	const float c = std::cos(angle);
	const float s = std::sin(angle);
	const float t = 1 - c;
	*m = MatrixFromRows({t * x * x + c, t * x * y + s * z, t * x * z - s * y},
	                    {t * x * y - s * z, t * y * y + c, t * y * z + s * x},
	                    {t * x * z + s * y, t * y * z - s * x, t * z * z + c}, {});
}

// The same as RotationZ(yaw) * RotationX(pitch) * RotationY(roll), so yaw acts first.
// MatRotationYawPitchRollRH has the same axes in another order, and the two agree only in special
// cases, such as a single turn.
void MatRotationYawPitchRoll(KRMATRIX *m, float yaw, float pitch, float roll)
{
	const float cy = std::cos(yaw), sy = std::sin(yaw);
	const float cp = std::cos(pitch), sp = std::sin(pitch);
	const float cr = std::cos(roll), sr = std::sin(roll);
	*m = MatrixFromRows({cr * cy + sr * sp * sy, cp * sy, -sr * cy + cr * sp * sy},
	                    {-cr * sy + sr * sp * cy, cp * cy, sr * sy + cr * sp * cy}, {sr * cp, -sp, cr * cp}, {});
}

// The same as RotationX(pitch) * RotationY(roll) * RotationZ(yaw): yaw acts last.
void MatRotationYawPitchRollRH(KRMATRIX *m, float yaw, float pitch, float roll)
{
	const float cy = std::cos(yaw), sy = std::sin(yaw);
	const float cp = std::cos(pitch), sp = std::sin(pitch);
	const float cr = std::cos(roll), sr = std::sin(roll);
	*m = MatrixFromRows({cy * cr, sy * cr, -sr}, {cy * sr * sp - sy * cp, sy * sr * sp + cy * cp, cr * sp},
	                    {cy * sr * cp + sy * sp, sy * sr * cp - cy * sp, cr * cp}, {});
}

// Row 0 is the direction for which Vec3GetPitchYaw finds this pitch and yaw, as long as the pitch
// stays within a quarter turn.
void MatRotationYawPitchRollInOrder(KRMATRIX *m, float yaw, float pitch, float roll)
{
	MatRotationYawPitchRollRH(m, yaw, roll, pitch); // the same turns, with pitch and roll about each other's axis
}

void MatFromNormal(KRMATRIX *m, KRVECTOR3 normal, KRVECTOR3 position)
{
	*m = KRMATRIX();
	// Without a normal the position is not used either.
	if (normal == KRVECTOR3())
		return;
	// The reference must not be nearly parallel to the normal, or their cross product is too short
	// to give a direction. The normal goes into row 2 as it is, so it should be of unit length.
	// Normal +z takes y as its reference and leaves the axes unturned.
	const KRVECTOR3 reference = std::fabs(normal.z) > 0.7f ? KRVECTOR3{0, 1, 0} : KRVECTOR3{0, 0, 1};
	const KRVECTOR3 x = Normalized(PreciseCross(reference, normal));
	const KRVECTOR3 y = Normalized(PreciseCross(normal, x));
	*m = MatrixFromRows(x, y, normal, position);
}

void MatFromXAxis(KRMATRIX *m, KRVECTOR3 axis, KRVECTOR3 position)
{
	*m = KRMATRIX();
	if (axis == KRVECTOR3())
		return;
	// Chosen as in MatFromNormal, but to avoid x. The axis (1, 0, 0) gives y = (0, 1, 0) and z =
	// (0, 0, -1).
	const KRVECTOR3 reference = std::fabs(axis.x) > 0.7f ? KRVECTOR3{0, 1, 0} : KRVECTOR3{-1, 0, 0};
	const KRVECTOR3 z = Normalized(PreciseCross(reference, axis));
	const KRVECTOR3 y = Normalized(PreciseCross(axis, z));
	*m = MatrixFromRows(axis, y, z, position);
}

void MatLookAt(KRMATRIX *m, KRVECTOR3 eye, KRVECTOR3 at, KRVECTOR3 up)
{
	// The camera looks along its negative z. Its axes go into the columns, not the rows, as this
	// matrix leads from the world to the camera: an eye at z = 5 that looks at the origin sees it
	// at z = -5. The eye must not stand on the target, nor may up lie along the view.
	const KRVECTOR3 z = Normalized(eye - at);
	const KRVECTOR3 x = Normalized(PreciseCross(up, z));
	const KRVECTOR3 y = PreciseCross(z, x);
	*m = MatrixFromRows({x.x, y.x, z.x}, {x.y, y.y, z.y}, {x.z, y.z, z.z}, {-Dot(x, eye), -Dot(y, eye), -Dot(z, eye)});
}

// The four sides are measured on the near plane. The -1 makes w the distance in front of the
// camera, and after the division depth runs from -1 to 1: with near 1 and far 3, z = -1 gives (2 -
// 3) / 1 = -1 and z = -3 gives (6 - 3) / 3 = 1.
void MatFrustrum(KRMATRIX *m, float left, float right, float bottom, float top, float near, float far)
{
	const float width = right - left;
	const float height = top - bottom;
	const float depth = far - near;
	*m = {{{2 * near / width, 0, 0, 0},
	       {0, 2 * near / height, 0, 0},
	       {(right + left) / width, (top + bottom) / height, -(far + near) / depth, -1},
	       {0, 0, -2 * near * far / depth, 0}}};
}

void MatPerspectiveFOV(KRMATRIX *m, float fovY, float aspect, float near, float far)
{
	// A view of 90 degrees has scale 1. Depth is treated as in MatFrustrum.
	const float scale = 1 / std::tan(fovY / 2);
	const float depth = far - near;
	*m = {{{scale / aspect, 0, 0, 0},
	       {0, scale, 0, 0},
	       {0, 0, -(far + near) / depth, -1},
	       {0, 0, -2 * near * far / depth, 0}}};
}

void MatToLongLat(const KRMATRIX *m, float *longitude, float *latitude)
{
	if (!m || !longitude || !latitude)
		return;
	const float cosine = m->m[0][0];
	const float sine = m->m[1][0];
	// The arc cosine covers only half a turn, so a negative sine adds PI: cosine 0 and sine -1
	// give PI + PI / 2. RotationZ by a quarter turn has just these values, so longitude runs
	// against that angle.
	if (cosine == 0 && sine == 0)
		*longitude = 0;
	else
		*longitude = sine >= 0 ? SafeAcos(cosine) : PI + SafeAcos(-cosine);
	*latitude = -std::asin(std::clamp(m->m[1][2], -1.0f, 1.0f));
}

float CardinalSplineInterp1D(float p0, float p1, float p2, float p3, float tension, float t, bool flatten)
{
	// A neighbour of -1 means that there is none; the slope is then the plain step from p1 to p2,
	// without the tension.
	float tangent1 = p0 == -1 ? p2 - p1 : tension * (p2 - p0);
	float tangent2 = p3 == -1 ? p2 - p1 : tension * (p3 - p1);
	// Between nearly equal values the slopes would make the curve swing out past both; without
	// them it stays between the two.
	if (flatten && std::fabs(p2 - p1) < 0.5f)
		tangent1 = tangent2 = 0;
	const float t2 = t * t;
	const float t3 = t2 * t;
	// At t = 0 only p1 is left, at t = 1 only p2. For 0, 10, 20, 30 with tension 0.5 both slopes
	// are 10 and cancel out in the middle, which gives 15.
	return p1 * (2 * t3 - 3 * t2 + 1) + p2 * (3 * t2 - 2 * t3) + tangent1 * (t3 - 2 * t2 + t) + tangent2 * (t3 - t2);
}

bool FindClosestPointOnInfiniteLine(KRVECTOR3 point, KRVECTOR3 lineStart, KRVECTOR3 lineEnd, KRVECTOR3 *out, float *t,
                                    float *lengthSquared)
{
	const KRVECTOR3 line = lineEnd - lineStart;
	const float squared = Dot(line, line);
	// When both ends coincide, t and lengthSquared are not written.
	if (squared == 0)
	{
		*out = lineStart;
		return false;
	}
	// A fraction of the line from start to end, below 0 or above 1 outside it. The squared length
	// given out below is that of the line, not the distance to the point.
	const float where = Dot(point - lineStart, line) / squared;
	*out = lineStart + line * where;
	if (t)
		*t = where;
	if (lengthSquared)
		*lengthSquared = squared;
	return true;
}

bool FindClosestPointOnLineSegment(KRVECTOR3 point, KRVECTOR3 segStart, KRVECTOR3 segEnd, KRVECTOR3 *out, float *t)
{
	const KRVECTOR3 segment = segEnd - segStart;
	const float squared = Dot(segment, segment);
	const float along = Dot(point - segStart, segment);
	// Comparing before dividing keeps a segment of no length out of the division. On a segment
	// from x = 0 to 4, a point at x = 6 has along = 24 against 16, so the end is nearest. At
	// either end t is not written, so it keeps the caller's value.
	if (std::sqrt(squared) <= TINY || along <= 0)
		*out = segStart;
	else if (along > squared)
		*out = segEnd;
	else
	{
		*out = segStart + segment * (along / squared);
		if (t)
			*t = along / squared;
	}
	return true;
}

bool SegmentIntersectsSegment(KRVECTOR3 a0, KRVECTOR3 a1, KRVECTOR3 b0, KRVECTOR3 b1, KRVECTOR3 *out, float *tA,
                              float *tB, bool)
{
	// Everything here happens in the xy plane: z is ignored, and the point found has z = 0.
	const auto cross = [](KRVECTOR3 u, KRVECTOR3 v) { return u.x * v.y - u.y * v.x; };
	const KRVECTOR3 a = a1 - a0;
	const KRVECTOR3 b = b1 - b0;
	const KRVECTOR3 between = a0 - b0;
	const float denominator = cross(a, b);
	if (std::fabs(denominator) < TINY)
		return false;

	// Crossing both sides with b leaves only the fraction on a, and crossing with a the one on b.
	// From (0, 0) to (4, 0) against (1, -1) to (1, 1), the denominator is 8 and the fractions are
	// 2 / 8 and 4 / 8. tA is written even when the answer is false.
	const float onA = cross(b, between) / denominator;
	if (tA)
		*tA = onA;
	if (onA < 0 || onA > 1)
		return false;
	const float onB = cross(a, between) / denominator;
	if (tB)
		*tB = onB;
	if (onB < 0 || onB > 1)
		return false;
	// Segments that only meet end to end do not count as crossing; an end that touches the inside
	// of the other does.
	if ((onA == 0 || onA == 1) && (onB == 0 || onB == 1))
		return false;

	if (out)
		*out = {a0.x + onA * a.x, a0.y + onA * a.y, 0};
	return true;
}

void ComputeRotationOffsets(KRVECTOR3 root, KRVECTOR3 joint, KRVECTOR3 end, KRVECTOR3 target, KRMATRIX &rootRotation,
                            KRMATRIX &jointRotation)
{
	const KRVECTOR3 upper = joint - root;
	const KRVECTOR3 lower = end - joint;
	const KRVECTOR3 goal = target - root;
	const float upperLength = Length(upper);
	const float lowerLength = Length(lower);
	const float distance = Length(goal);

	// Bend the joint until the end is as far from the root as the target (law of cosines) ...
	const float bend = Vec3Angle(upper, lower);
	// A target out of reach gives a cosine below -1, which SafeAcos turns into a straight limb;
	// one too near gives a folded limb.
	const float product = 2 * upperLength * lowerLength;
	const float wantedInnerAngle =
	    product < TINY
	        ? 0
	        : SafeAcos((upperLength * upperLength + lowerLength * lowerLength - distance * distance) / product);
	// The bones now enclose PI - bend, so this is what must be added to the bend. A straight limb
	// with bones of 1 and a target at the square root of 2 wants an inner angle of 90 degrees, and
	// turns 180 - 0 - 90 = 90.
	MatRotationAxis(&jointRotation, TurningAxis(upper, lower), PI - bend - wantedInnerAngle);

	// ... then swing the whole limb onto it.
	KRVECTOR3 bentLower = lower;
	Vec3TransformNormal(&bentLower, &jointRotation);
	const KRVECTOR3 reached = upper + bentLower;
	// The axis runs from the goal to the reached point, hence the negative angle. This turn is
	// measured on the limb after its joint was bent, so the joint's rotation has to be applied
	// first.
	MatRotationAxis(&rootRotation, TurningAxis(goal, reached), -Vec3Angle(reached, goal));
}
