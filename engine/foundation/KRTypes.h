#pragma once

#include <cstdint>

// The plain values that everything shares. Functions on them are in KRMath.h.

struct KRVECTOR2
{
	float x = 0, y = 0;

	constexpr KRVECTOR2 operator+(KRVECTOR2 other) const { return {x + other.x, y + other.y}; }
	constexpr KRVECTOR2 operator-(KRVECTOR2 other) const { return {x - other.x, y - other.y}; }
	constexpr KRVECTOR2 operator*(float factor) const { return {x * factor, y * factor}; }
	bool operator==(const KRVECTOR2 &other) const = default;
};

struct KRVECTOR3
{
	float x = 0, y = 0, z = 0;

	constexpr KRVECTOR3 operator+(KRVECTOR3 other) const { return {x + other.x, y + other.y, z + other.z}; }
	constexpr KRVECTOR3 operator-(KRVECTOR3 other) const { return {x - other.x, y - other.y, z - other.z}; }
	constexpr KRVECTOR3 operator*(float factor) const { return {x * factor, y * factor, z * factor}; }
	constexpr KRVECTOR3 operator/(float divisor) const { return {x / divisor, y / divisor, z / divisor}; }
	constexpr KRVECTOR3 operator-() const { return {-x, -y, -z}; }
	constexpr KRVECTOR3 &operator+=(KRVECTOR3 other) { return *this = *this + other; }
	constexpr KRVECTOR3 &operator-=(KRVECTOR3 other) { return *this = *this - other; }
	constexpr KRVECTOR3 &operator*=(float factor) { return *this = *this * factor; }
	constexpr KRVECTOR3 &operator/=(float divisor) { return *this = *this / divisor; }
	friend constexpr KRVECTOR3 operator*(float factor, KRVECTOR3 v) { return v * factor; }
	bool operator==(const KRVECTOR3 &other) const = default;
};

struct KRVECTOR4
{
	float x = 0, y = 0, z = 0, w = 0;

	bool operator==(const KRVECTOR4 &other) const = default;
};

struct KRQUATERNION
{
	float x = 0, y = 0, z = 0, w = 1;
};

// The points p with a p.x + b p.y + c p.z + d = 0.
struct KRPLANE
{
	float a = 0, b = 0, c = 0, d = 0;
};

// Row vectors stand to its left: a point is transformed as v × M, and A × B applies A first.
// Rows 0 to 2 are an object's axes in the world, row 3 is its position.
struct KRMATRIX
{
	float m[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

	constexpr KRVECTOR3 GetRow(int row) const { return {m[row][0], m[row][1], m[row][2]}; }
	constexpr KRVECTOR3 GetPos() const { return GetRow(3); }
	constexpr void SetRow(int row, KRVECTOR3 v)
	{
		m[row][0] = v.x;
		m[row][1] = v.y;
		m[row][2] = v.z;
	}
	constexpr void SetPos(KRVECTOR3 position) { SetRow(3, position); }
};

struct KRFLOATRECT
{
	float top = 0, left = 0, bottom = 0, right = 0;
};

// Each channel in 0..1.
struct KRCOLORVALUE
{
	float r = 0, g = 0, b = 0, a = 0;
};

// Pixels of the 640 x 456 display, with the depth range.
struct KRVIEWPORT
{
	int32_t x = 0, y = 0, width = 0, height = 0;
	float minZ = 0, maxZ = 1;

	bool operator==(const KRVIEWPORT &other) const = default;
};
