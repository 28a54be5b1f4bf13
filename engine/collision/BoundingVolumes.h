#pragma once

#include "engine/foundation/KRTypes.h"

#include <variant>
#include <vector>

// Simple shapes that a script gives a node, in the node's own space.

struct BoxBVol
{
	KRVECTOR3 GetWorldCenter(const KRMATRIX &world) const;

	KRMATRIX placement;
	KRVECTOR3 halfSize;
};

struct SphereBVol
{
	KRVECTOR3 center;
	float radius = 0;
};

// A plain value: a duplicate is a copy, and nothing is kept of where the shapes are in the world.
class BoundingVolumeList
{
public:
	using Volume = std::variant<BoxBVol, SphereBVol>;

	void AddToTail(const Volume &volume) { m_aVolumes.push_back(volume); }
	const std::vector<Volume> &GetVolumes() const { return m_aVolumes; }
	const BoxBVol *GetFirstBox() const; // null when there is none

	void RenderGeometry(const KRMATRIX &world) const; // as see-through shapes, for whoever looks for a fault

private:
	std::vector<Volume> m_aVolumes;
};
