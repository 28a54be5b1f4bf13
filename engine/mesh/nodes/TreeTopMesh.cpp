/*
 * Splits the crown's mesh into leaves once, then moves each leaf as one piece, on the processor,
 * whenever the crown is drawn. FindLeaves gives each vertex a leaf and each leaf a middle. Render
 * lets PlaceLeaves build one matrix per leaf from the registers that TreeNode::SetLeafVSConstants
 * fills, so that must have run before; it then writes the moved vertices into its own streams and
 * draws the mesh's subsets with them.
 */
#include "engine/mesh/nodes/TreeTopMesh.h"

#include "engine/foundation/KRMath.h"
#include "engine/mesh/Mesh.h"
#include "engine/render/VertexShaderManager.h"

#include <algorithm>
#include <map>
#include <numeric>

namespace
{
constexpr uint32_t WAVES = 4;

// For each vertex, the first of those that hang together with it through triangles or equal positions (union-find).
std::vector<size_t> FindPieces(const Mesh &mesh)
{
	std::vector<size_t> first(mesh.GetPositions().size());
	std::iota(first.begin(), first.end(), 0);
	const auto find = [&](size_t vertex)
	{
		while (first[vertex] != vertex)
			vertex = first[vertex] = first[first[vertex]];
		return vertex;
	};
	const auto join = [&](size_t one, size_t other)
	{
		const size_t a = find(one), b = find(other);
		// The lower index becomes the root; FindLeaves relies on that.
		first[std::max(a, b)] = std::min(a, b);
	};

	std::map<std::array<float, 3>, size_t> places;
	for (size_t i = 0; const KRVECTOR3 &position : mesh.GetPositions())
	{
		// Joins the vertex with the first one at exactly this position, or with itself if there
		// was none.
		join(i, places.try_emplace({position.x, position.y, position.z}, i).first->second);
		++i;
	}
	const std::span<const uint16_t> indices = mesh.GetIndices();
	for (size_t i = 0; i < indices.size(); ++i)
		join(indices[i], indices[i - i % 3]);
	for (size_t i = 0; i < first.size(); ++i)
		first[i] = find(i);
	return first;
}
} // namespace

TreeTopMesh::TreeTopMesh(const MeshRef &mesh)
    : m_pMesh(mesh), m_Vertices({{KRSTREAM_POSITION, sizeof(KRVECTOR3)},
                                 {KRSTREAM_NORMAL, sizeof(KRVECTOR3)},
                                 {KRSTREAM_TEXCOORD0, sizeof(KRVECTOR2)}},
                                static_cast<uint32_t>(mesh->GetPositions().size()))
{
	std::ranges::copy(mesh->GetTexCoords(), static_cast<KRVECTOR2 *>(m_Vertices.Lock(KRSTREAM_TEXCOORD0)));
	m_Vertices.Unlock(KRSTREAM_TEXCOORD0);
	FindLeaves();
}

void TreeTopMesh::FindLeaves()
{
	const std::vector<size_t> pieces = FindPieces(*m_pMesh.Get());
	std::vector<float> counts;
	for (size_t i = 0; i < pieces.size(); ++i)
	{
		// A root is the lowest vertex of its piece, so it is met first, and its leaf number is
		// there when the others look it up.
		if (pieces[i] == i)
		{
			m_Middles.emplace_back();
			counts.emplace_back();
		}
		const auto leaf = static_cast<uint32_t>(pieces[i] == i ? m_Middles.size() - 1 : m_LeafOfVertex[pieces[i]]);
		m_LeafOfVertex.push_back(leaf);
		// A running mean: heights 2, 4 and 9 give 2, then 3, then 5.
		m_Middles[leaf] += (m_pMesh->GetPositions()[i] - m_Middles[leaf]) / ++counts[leaf];
	}
}

// For each leaf, the matrix from around its middle into the tree's own space.
void TreeTopMesh::PlaceLeaves(const KRMATRIX &world)
{
	const VertexShaderManager &registers = *gVertexShaderManager;
	const KRVECTOR4 wind = registers.GetVertexShaderConstant(LEAF_REGISTER_WIND);
	const auto [scale, falloff, minusStart, mostSway] = registers.GetVertexShaderConstant(LEAF_REGISTER_SWAY);
	KRMATRIX billboard;
	registers.GetVertexShaderConstantMatrix3x4Transpose(LEAF_REGISTER_BILLBOARD, &billboard);

	const float size = scale / MODELLED_SCALE;
	const KRMATRIX lyingFlat = MatrixFromRows({size, 0, 0}, {0, 0, -size}, {0, size, 0});
	// The inverse cancels the tree's own rotation, so that the leaves face the camera in the
	// world.
	const KRMATRIX facing = billboard * Inverse(world);
	m_Leaves.clear();
	for (const KRVECTOR3 middle : m_Middles)
	{
		// Leaf 5 takes wave 1, as 5 % 4 is 1.
		const uint32_t wave = LEAF_REGISTER_FIRST_WAVE - m_Leaves.size() % WAVES;
		// With start 200 and falloff 0.0001, a leaf at height 300 sways by 0.0001 * 100 * 100 = 1
		// unit, and one at 200 or below stays still.
		const float sway = std::min(falloff * Square(std::max(middle.z + minusStart, 0.0f)), mostSway);
		m_Leaves.push_back(lyingFlat * RotationZ(registers.GetVertexShaderConstant(wave).w) * facing);
		// Replaces whatever shift the inverse of the world matrix brought in.
		m_Leaves.back().SetPos(middle + KRVECTOR3{wind.x, wind.y, 0} * sway);
	}
}

void TreeTopMesh::Render(const KRMATRIX &world, int32_t material, uint32_t pass, KRAbsoluteTime time)
{
	PlaceLeaves(world);
	const std::span<const KRVECTOR3> corners = m_pMesh->GetPositions(), restNormals = m_pMesh->GetNormals();
	auto *positions = static_cast<KRVECTOR3 *>(m_Vertices.Lock(KRSTREAM_POSITION));
	auto *normals = static_cast<KRVECTOR3 *>(m_Vertices.Lock(KRSTREAM_NORMAL));
	for (size_t i = 0; i < corners.size(); ++i)
	{
		const uint32_t leaf = m_LeafOfVertex[i];
		// Taken from the middle first, so that the leaf turns and scales about it.
		positions[i] = TransformPoint(corners[i] - m_Middles[leaf], m_Leaves[leaf]);
		normals[i] = Normalized(TransformDirection(restNormals[i], m_Leaves[leaf]));
	}
	m_Vertices.Unlock(KRSTREAM_POSITION);
	m_Vertices.Unlock(KRSTREAM_NORMAL);
	for (uint32_t subset = 0; subset < m_pMesh->GetNumSubsets(); ++subset)
		m_pMesh->RenderSubset(subset, material, pass, time, &m_Vertices);
}
