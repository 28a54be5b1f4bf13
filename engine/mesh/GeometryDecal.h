#pragma once

#include "engine/foundation/KRTime.h"
#include "engine/foundation/KRTypes.h"
#include "engine/mesh/MeshRef.h"
#include "engine/render/materials/MaterialRef.h"

#include <cstddef>
#include <vector>

// As an effect's script gives it. All modes look alike.
enum GEOMETRYDECAL_MODE : int32_t
{
};

// A mark such as a bullet hole: a small mesh that lies just above the struck surface. It takes a use of its own of
// mesh and material.
class GeometryDecal
{
public:
	// The matrix's Z axis is the surface's normal. The mesh is one of the mesh manager's.
	GeometryDecal(Mesh *mesh, int32_t material, GEOMETRYDECAL_MODE mode, const KRMATRIX &matrix);

	const KRMATRIX &GetWorldMatrix() const { return m_Matrix; } // on a node: in that node's axes
	float GetBoundingRadius() const;
	// With the matrix of the node that bears it, if any. True when it drew.
	bool Render(uint32_t pass, KRAbsoluteTime time, const KRMATRIX *bearer = nullptr) const;

private:
	KRMATRIX m_Matrix;
	MeshRef m_pMesh;
	MaterialRef m_Material;
};

// The marks on one node, which move with it.
class NodeDecals
{
public:
	static constexpr size_t MOST = 8;

	// Both matrices are in the world. The oldest of too many goes.
	void Add(Mesh *mesh, int32_t material, GEOMETRYDECAL_MODE mode, const KRMATRIX &matrix, const KRMATRIX &node);
	void Render(uint32_t pass, KRAbsoluteTime time, const KRMATRIX &node) const;
	void Clear() { m_Decals.clear(); }
	size_t Count() const { return m_Decals.size(); }

private:
	std::vector<GeometryDecal> m_Decals; // the oldest first
};
