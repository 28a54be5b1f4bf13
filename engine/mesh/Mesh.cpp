/*
 * Turns a glTF file, or a built-in square, into one vertex buffer and one list of 16-bit indices,
 * cut into subsets with a material each. LoadMesh has to succeed before the mesh is drawn or its
 * shape is read, since both use these buffers without a check. Drawing runs from the material's
 * passes to a display list that is recorded on first use. The collision tree and the welded
 * surface come from the same positions and indices; the tree is kept, the surface is built anew
 * for each call.
 */
#include "engine/mesh/Mesh.h"

#include "engine/collision/OBBTree.h"
#include "engine/foundation/Complaint.h"
#include "engine/foundation/KRMath.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/geometry/IndexBuffer.h"
#include "engine/render/geometry/VertexBuffer.h"
#include "engine/render/materials/BaseMaterial.h"
#include "engine/render/materials/MaterialManager.h"

#include <algorithm>
#include <cassert>
#include <map>

namespace
{

// A 16-bit index reaches vertices 0 to 65,535. 0xFFFF indices make 21,845 triangles.
constexpr size_t MOST_VERTICES = 0x10000, MOST_INDICES = 0xFFFF; // of a mesh, and of one draw

// The square has side 1 around the origin, with v running down from its top edge. It brings no
// normals, so AverageNormals works them out; its corners run so that they point along +Z.
GltfFile MakeQuad()
{
	GltfFile file;
	GltfPrimitive &square = file.primitives.emplace_back();
	square.positions = {{-0.5f, -0.5f, 0}, {0.5f, -0.5f, 0}, {0.5f, 0.5f, 0}, {-0.5f, 0.5f, 0}};
	square.uvs = {{0, 1}, {1, 1}, {1, 0}, {0, 0}};
	square.indices = {0, 1, 2, 0, 2, 3};
	return file;
}

size_t CountVertices(const GltfFile &file)
{
	size_t count = 0;
	for (const GltfPrimitive &primitive : file.primitives)
		count += primitive.positions.size();
	return count;
}

// Why it cannot be drawn, or null.
const char *FindFault(const GltfFile &file)
{
	if (file.primitives.empty())
		return "it has no triangles";
	if (CountVertices(file) > MOST_VERTICES)
		return "it has more than 65,536 vertices";
	for (const GltfPrimitive &primitive : file.primitives)
	{
		if (primitive.indices.size() > MOST_INDICES)
			return "a primitive has more than 21,845 triangles";
		// Influences are appended primitive after primitive and have to line up with the vertex
		// numbers, which a primitive without them would shift.
		if (primitive.influences.empty() != file.primitives[0].influences.empty())
			return "only some of its primitives have a skin";
	}
	return nullptr;
}

// Each triangle counts by its area.
std::vector<KRVECTOR3> AverageNormals(const GltfPrimitive &primitive)
{
	const auto &points = primitive.positions;
	std::vector<KRVECTOR3> normals(points.size());
	for (size_t i = 0; i < primitive.indices.size(); i += 3)
	{
		const uint32_t a = primitive.indices[i], b = primitive.indices[i + 1], c = primitive.indices[i + 2];
		// The cross product is as long as twice the triangle's area, so adding it unnormalized
		// does the weighting: right-angled sides of 2 and 3 add a vector of length 6.
		for (uint32_t corner : {a, b, c})
			normals[corner] += Cross(points[b] - points[a], points[c] - points[a]);
	}
	std::ranges::transform(normals, normals.begin(), Normalized);
	return normals;
}

template <class Element>
void Fill(KRVertexBuffer &vertices, KRVertexBufferStreamType type, uint32_t first, const std::vector<Element> &elements)
{
	// Nothing here checks for room; the buffer was made for the vertices of all primitives
	// together.
	std::ranges::copy(elements, static_cast<Element *>(vertices.Lock(type, first)));
	vertices.Unlock(type);
}

template <class Element>
std::span<const Element> GetElements(const KRVertexBuffer &vertices, KRVertexBufferStreamType type)
{
	return {static_cast<const Element *>(vertices.GetStream(type)->GetElements()), vertices.GetNumElements()};
}

} // namespace

Mesh::Mesh() = default;

Mesh::~Mesh()
{
	// A mesh may outlive the renderer, and then there is nobody to give the lists back to.
	if (gKRRenderer)
		for (Subset &subset : m_Subsets)
			gKRRenderer->ReleaseDisplayList(&subset.displayList);
	// Both buffers are made together in TakeGeometry, so one test does for the two.
	if (m_pVertices)
	{
		m_pVertices->Release();
		m_pIndices->Release();
	}
}

// ---- Loading

bool Mesh::LoadMesh(const char *name)
{
	// Loading a second time would lose the old buffers and append to the old subsets.
	assert(!m_pVertices);
	m_sName = name;
	const std::optional<GltfFile> file = m_sName == QUAD ? MakeQuad() : GltfFile::Load("msb", name);
	if (!file)
		return false;
	// This has to come before TakeGeometry, where a vertex number of 65,536 would turn into 0
	// without notice.
	if (const char *fault = FindFault(*file))
		return Complain(m_sName + ".msb", fault);

	TakeGeometry(*file);
	m_Bounds.SetMinMax(GetPositions().data(), uint32_t(GetPositions().size()));
	// The radius is measured from the mesh's origin, not from the middle of its bounds, so a small
	// mesh far from its origin has a large one.
	for (KRVECTOR3 position : GetPositions())
		m_fBoundingRadius = std::max(m_fBoundingRadius, Length(position));
	if (!m_Influences.empty())
		m_Joints = file->joints;
	return true;
}

void Mesh::TakeGeometry(const GltfFile &file)
{
	m_pVertices = new KRVertexBuffer({{KRSTREAM_POSITION, sizeof(KRVECTOR3)},
	                                  {KRSTREAM_NORMAL, sizeof(KRVECTOR3)},
	                                  {KRSTREAM_TEXCOORD0, sizeof(KRVECTOR2)}},
	                                 uint32_t(CountVertices(file)));
	m_pIndices = new KRIndexBuffer;
	std::vector<uint16_t> &indices = m_pIndices->m_Indices;

	// Each primitive counts its vertices from 0. Behind a first one with 4 vertices, index 0 of
	// the second becomes 4.
	uint32_t firstVertex = 0;
	for (const GltfPrimitive &primitive : file.primitives)
	{
		Fill(*m_pVertices, KRSTREAM_POSITION, firstVertex, primitive.positions);
		Fill(*m_pVertices, KRSTREAM_NORMAL, firstVertex,
		     primitive.normals.empty() ? AverageNormals(primitive) : primitive.normals);
		Fill(*m_pVertices, KRSTREAM_TEXCOORD0, firstVertex, primitive.uvs);
		m_Influences.insert(m_Influences.end(), primitive.influences.begin(), primitive.influences.end());

		const MaterialRef material =
		    primitive.material.empty() ? MaterialRef() : MaterialRef(primitive.material.c_str());
		// The subset is noted before its indices are appended, because their count so far is its
		// first index.
		m_Subsets.push_back({uint32_t(indices.size()), uint32_t(primitive.indices.size()), material, {}});
		for (uint32_t index : primitive.indices)
			indices.push_back(uint16_t(firstVertex + index));
		firstVertex += uint32_t(primitive.positions.size());
	}
}

// ---- Drawing

void Mesh::Render(int32_t material, uint32_t pass, KRAbsoluteTime time)
{
	for (uint32_t subset = 0; subset < GetNumSubsets(); ++subset)
		RenderSubset(subset, material, pass, time);
}

void Mesh::RenderSubset(uint32_t subset, int32_t material, uint32_t pass, KRAbsoluteTime time, KRVertexBuffer *vertices)
{
	// Without a material the subset is left out.
	BaseMaterial *look = gMaterialManager->SetMaterial(material);
	if (!look)
		return;
	// SetupPass returns the number to go on with, and a negative one when the material is done, so
	// a subset may be drawn several times in one pass. Other vertices are used with the mesh's own
	// indices and must therefore keep its order and count.
	for (int32_t next = look->SetupPass(pass, 0, time); next >= 0; next = look->SetupPass(pass, next, time))
		Draw(m_Subsets[subset], vertices ? *vertices : *m_pVertices);
}

// Sets no material: the caller has to have set up the look.
void Mesh::RenderSubset(uint32_t subset)
{
	Draw(m_Subsets[subset], *m_pVertices);
}

void Mesh::Draw(Subset &subset, KRVertexBuffer &vertices)
{
	if (!gKRRenderer->GetDisplayLists())
		return;
	// A size of 0 means not recorded yet. If the indices cannot be pushed, it stays 0 and the next
	// draw tries again.
	if (!subset.displayList.size && m_pIndices->Push())
		gKRRenderer->IndexedPrimitiveToDisplayList(&subset.displayList, KRPRIMITIVETYPE_TRIANGLELIST, subset.firstIndex,
		                                           subset.indexCount / 3);
	// The vertices are pushed for each draw and not while recording, so one list serves the mesh's
	// own vertices and a caller's.
	vertices.Push();
	gKRRenderer->CallDisplayList(&subset.displayList);
}

// ---- Its shape

std::span<const KRVECTOR3> Mesh::GetPositions() const
{
	return GetElements<KRVECTOR3>(*m_pVertices, KRSTREAM_POSITION);
}

std::span<const KRVECTOR3> Mesh::GetNormals() const
{
	return GetElements<KRVECTOR3>(*m_pVertices, KRSTREAM_NORMAL);
}

std::span<const KRVECTOR2> Mesh::GetTexCoords() const
{
	return GetElements<KRVECTOR2>(*m_pVertices, KRSTREAM_TEXCOORD0);
}

std::span<const uint16_t> Mesh::GetIndices() const
{
	return m_pIndices->m_Indices;
}

std::span<const uint16_t> Mesh::GetIndices(uint32_t subset) const
{
	return GetIndices().subspan(m_Subsets[subset].firstIndex, m_Subsets[subset].indexCount);
}

// Built when first asked for and owned by the mesh. Each triangle takes its subset's material
// number along.
OBBTree *Mesh::GetOBBTree()
{
	if (m_pTree)
		return m_pTree.get();

	const std::span<const KRVECTOR3> points = GetPositions();
	std::vector<CollisionTriangle> triangles;
	for (uint32_t subset = 0; subset < GetNumSubsets(); ++subset)
	{
		const std::span<const uint16_t> corners = GetIndices(subset);
		for (size_t i = 0; i < corners.size(); i += 3)
			triangles.push_back(
			    {points[corners[i]], points[corners[i + 1]], points[corners[i + 2]], GetMaterial(subset).Get()});
	}
	m_pTree = std::make_unique<OBBTree>(triangles);
	return m_pTree.get();
}

MeshSurface Mesh::BuildSurface() const
{
	MeshSurface surface;
	// Vertices that differ only in normal or texture coordinates share a place here, which joins
	// triangles across such seams. Positions must be exactly equal.
	std::map<std::array<float, 3>, uint16_t> places;
	const auto weld = [&](uint16_t vertex)
	{
		const KRVECTOR3 point = GetPositions()[vertex];
		// The size is taken before the insertion, so a new place gets the index that its point is
		// about to have in surface.positions.
		const auto [place, isNew] = places.try_emplace({point.x, point.y, point.z}, uint16_t(places.size()));
		if (isNew)
			surface.positions.push_back(point);
		return place->second;
	};

	std::map<std::pair<uint16_t, uint16_t>, int32_t> edges; // to the triangle that runs along it in this direction
	const std::span<const uint16_t> indices = GetIndices();
	for (size_t i = 0; i < indices.size(); i += 3)
	{
		const std::array corners = {weld(indices[i]), weld(indices[i + 1]), weld(indices[i + 2])};
		// When two triangles run along an edge in the same direction, the later one replaces the
		// earlier.
		for (size_t k = 0; k < 3; ++k)
			edges[{corners[k], corners[(k + 1) % 3]}] = int32_t(surface.triangles.size());
		surface.triangles.push_back(corners);
	}

	// This needs a second pass, since a neighbour may come later in the list.
	for (const auto &corners : surface.triangles)
	{
		auto &neighbours = surface.neighbours.emplace_back();
		for (size_t k = 0; k < 3; ++k)
		{
			// Neighbours with the same winding run along their common edge in opposite directions.
			// In the square, triangle 0 (0, 1, 2) has the edge 2 to 0, and looking up 0 to 2 finds
			// triangle 1 (0, 2, 3). Its other two edges have no opposite and are boundaries.
			const auto opposite = edges.find({corners[(k + 1) % 3], corners[k]});
			neighbours[k] = opposite == edges.end() ? MeshSurface::BOUNDARY : opposite->second;
		}
	}
	return surface;
}
