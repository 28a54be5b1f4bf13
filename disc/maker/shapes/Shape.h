#pragma once

#include "engine/foundation/KRTypes.h"

#include <string_view>
#include <vector>

struct Clause;

// What a description of a shape comes to: centimetres, x to its right, y forward, z up. The names and clauses belong to
// the library that built it.

struct ShapeCorner
{
	KRVECTOR3 position, normal;
	KRVECTOR2 uv;           // only a card's corners have one
	std::string_view bones; // "calf", or "thigh+calf" for half of each; empty for none
	bool left = false;      // of bones that come in pairs, it follows the left one
};

// Convex, counter-clockwise from its front, and flat to about a centimetre: a fan from the first corner covers it.
struct ShapeFace
{
	KRVECTOR3 GetNormal() const;

	std::vector<ShapeCorner> corners;
	std::string_view colourName;
	size_t colour = 0;   // its place in the palette
	size_t material = 0; // its place in the shape's materials
	const Clause *source = nullptr;
};

constexpr std::string_view PALETTE_MATERIAL = "palette";

struct Shape
{
	std::vector<ShapeFace> faces;
	std::vector<std::string_view> materials = {PALETTE_MATERIAL}; // one for each "material" line, and the first
};
