#pragma once

#include "engine/foundation/KRTime.h"
#include "engine/foundation/KRTypes.h"
#include "engine/mesh/MeshRef.h"
#include "engine/render/geometry/VertexBuffer.h"

#include <vector>

// The vertex-shader registers through which a tree tells its crown how to stand.
enum LeafRegister : uint32_t
{
	LEAF_REGISTER_SERIES = 46,
	LEAF_REGISTER_WIND = 55,       // its direction
	LEAF_REGISTER_FIRST_WAVE = 58, // the four angles are the last values of this one and of the three before it
	LEAF_REGISTER_SWAY = 59,       // leaf scale, falloff, minus the height at which it starts, maximum
	LEAF_REGISTER_CORNERS = 60,
	LEAF_REGISTER_BILLBOARD = 64
};

// A tree's crown. Each loose piece of its mesh is a leaf, modelled as seen from -Y; for each view they are turned about
// their middles to face the camera, and pushed by the wind the more the higher they hang.
class TreeTopMesh
{
public:
	static constexpr float MODELLED_SCALE = 80; // the leaf scale at which leaves have the size of the mesh

	explicit TreeTopMesh(const MeshRef &mesh);

	void Render(const KRMATRIX &world, int32_t material, uint32_t pass, KRAbsoluteTime time);

private:
	void FindLeaves();
	void PlaceLeaves(const KRMATRIX &world);

	MeshRef m_pMesh;
	KRVertexBuffer m_Vertices;
	std::vector<uint32_t> m_LeafOfVertex;
	std::vector<KRVECTOR3> m_Middles; // of the leaves
	std::vector<KRMATRIX> m_Leaves;   // as last placed
};
