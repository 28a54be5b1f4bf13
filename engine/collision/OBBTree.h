#pragma once

#include "engine/collision/Collision.h"
#include "engine/collision/TriangleTree.h"
#include "engine/foundation/Handle.h"

// The triangles of a scene's terrain or of a mesh, as sweeps meet them: from the front only.
//
// Questions are asked and answered in the world, with the matrix that places the tree there. It may scale, alike on all
// axes.
class OBBTree : public Mortal
{
public:
	// In a file, triangles of this material stop bodies and let shots and looks pass: the unseen fence of a map.
	static constexpr const char *BARRIER = "barrier";

	OBBTree() = default;
	explicit OBBTree(std::span<const CollisionTriangle> triangles) : m_Triangles(triangles) {}
	~OBBTree(); // gives back the materials of a file
	OBBTree(const OBBTree &) = delete;
	OBBTree &operator=(const OBBTree &) = delete;

	// An asset of kind "obb". One that is missing or damaged leaves the tree empty.
	bool LoadOBBTree(const char *name);

	// The first contact of a sweep, with its material. A sphere that touches at the start is free to move away.
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsOBBTree(const Sweep &sweep, const KRMATRIX &world) const;
	// A sphere at rest: the nearest contact, and the count of all.
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsOBBTree_Contact(KRVECTOR3 center, float radius,
	                                                                       const KRMATRIX &world, uint32_t mask) const;
	// Whether a triangle of this tree cuts one of the other.
	bool DebugTestIntersect(const OBBTree &other, const KRMATRIX &otherWorld, const KRMATRIX &world) const;

	const TriangleTree &GetTriangleTree() const { return m_Triangles; }

private:
	void Clear();

	TriangleTree m_Triangles;
	std::vector<int32_t> m_aMaterials; // one use each
};
