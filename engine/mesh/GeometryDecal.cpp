/*
 * Draws small marks on surfaces, either free in the world or borne by a node. NodeDecals stores
 * each mark in its node's axes and gives the node's current matrix back when drawing, so the marks
 * follow it.
 */
#include "engine/mesh/GeometryDecal.h"

#include "engine/foundation/KRMath.h"
#include "engine/mesh/Mesh.h"
#include "engine/render/KRRenderer.h"

namespace
{

constexpr float LIFT = 0.2f; // above the surface, so that the two do not fight for the depth

} // namespace

GeometryDecal::GeometryDecal(Mesh *mesh, int32_t material, GEOMETRYDECAL_MODE, const KRMATRIX &matrix)
    : m_Matrix(matrix), m_pMesh(mesh), m_Material(material)
{
	// The normal is brought to length 1 first, so a scaled matrix does not change the lift.
	m_Matrix.SetPos(matrix.GetPos() + Normalized(matrix.GetRow(2)) * LIFT);
}

float GeometryDecal::GetBoundingRadius() const
{
	return m_pMesh ? m_pMesh->GetBoundingRadius() : 0;
}

bool GeometryDecal::Render(uint32_t pass, KRAbsoluteTime time, const KRMATRIX *bearer) const
{
	if (!m_pMesh || m_Material.Get() < 0)
		return false;
	gKRRenderer->SetTransform(KRTRANSFORM_WORLD, bearer ? m_Matrix * *bearer : m_Matrix);
	m_pMesh->Render(m_Material.Get(), pass, time);
	return true;
}

void NodeDecals::Add(Mesh *mesh, int32_t material, GEOMETRYDECAL_MODE mode, const KRMATRIX &matrix,
                     const KRMATRIX &node)
{
	// The oldest stands in front, so a ninth mark pushes out the first.
	if (m_Decals.size() == MOST)
		m_Decals.erase(m_Decals.begin());
	// Multiplying by the node's matrix in Render undoes this inverse and puts the mark back in the
	// world.
	m_Decals.emplace_back(mesh, material, mode, matrix * Inverse(node));
}

void NodeDecals::Render(uint32_t pass, KRAbsoluteTime time, const KRMATRIX &node) const
{
	for (const GeometryDecal &decal : m_Decals)
		decal.Render(pass, time, &node);
}
