#pragma once

#include "engine/files/GltfFile.h"
#include "engine/foundation/KRBoundingBox.h"
#include "engine/foundation/KRTime.h"
#include "engine/render/geometry/DisplayList.h"
#include "engine/render/materials/MaterialRef.h"

#include <memory>
#include <span>

class KRIndexBuffer;
class KRVertexBuffer;
class OBBTree;

// A mesh's triangles with equal corners made one, for those who walk across it.
struct MeshSurface
{
	static constexpr int32_t BOUNDARY = -1;

	std::vector<KRVECTOR3> positions;
	std::vector<std::array<uint16_t, 3>> triangles;
	std::vector<std::array<int32_t, 3>> neighbours; // the triangle behind the edge from corner k to corner k + 1
};

// A list of triangles from an asset of kind "msb", shared by all who show it. Each primitive of the file is a subset,
// drawn with a material of its own. Nothing reaches the graphics layer before the first draw.
class Mesh
{
public:
	// A unit square around the origin that faces +Z, with the picture's top towards +Y. It needs no file.
	static constexpr const char *QUAD = "quad";

	Mesh();
	~Mesh();
	Mesh(const Mesh &) = delete;
	Mesh &operator=(const Mesh &) = delete;

	[[nodiscard]] bool LoadMesh(const char *name); // once; false, after a complaint, for a missing or damaged file
	const std::string &GetName() const { return m_sName; }

	// Drawing, at the renderer's world transform
	uint32_t GetNumSubsets() const { return uint32_t(m_Subsets.size()); }
	const MaterialRef &GetMaterial(uint32_t subset) const { return m_Subsets[subset].material; } // as the file names it
	void Render(int32_t material, uint32_t pass, KRAbsoluteTime time);                           // all subsets in one
	// With all passes of the material; nothing for a hidden one. Other vertices may stand in for ours.
	void RenderSubset(uint32_t subset, int32_t material, uint32_t pass, KRAbsoluteTime time,
	                  KRVertexBuffer *vertices = nullptr);
	void RenderSubset(uint32_t subset); // with whatever the renderer is set up for

	// Its shape. Every vertex has a position, a normal and a texture coordinate.
	KRVertexBuffer &GetVertexBuffer() const { return *m_pVertices; }
	std::span<const KRVECTOR3> GetPositions() const;
	std::span<const KRVECTOR3> GetNormals() const;
	std::span<const KRVECTOR2> GetTexCoords() const;
	std::span<const uint16_t> GetIndices() const; // three for each triangle
	std::span<const uint16_t> GetIndices(uint32_t subset) const;
	const KRBoundingBox &GetBounds() const { return m_Bounds; }
	KRVECTOR3 GetAABBCenter() const { return (m_Bounds.min + m_Bounds.max) / 2; }
	float GetAABBRadius() const { return m_Bounds.GetRadius(); }
	float GetBoundingRadius() const { return m_fBoundingRadius; } // around its origin
	OBBTree *GetOBBTree();                                        // built at the first question
	MeshSurface BuildSurface() const;

	// Its skin; both are empty for a rigid mesh.
	std::span<const GltfInfluence> GetInfluences() const { return m_Influences; }
	std::span<const GltfJoint> GetJoints() const { return m_Joints; }

private:
	struct Subset
	{
		uint32_t firstIndex = 0, indexCount = 0;
		MaterialRef material;
		KRDisplayList displayList; // recorded at the first draw
	};

	void TakeGeometry(const GltfFile &file);
	void Draw(Subset &subset, KRVertexBuffer &vertices);

	std::string m_sName;
	KRVertexBuffer *m_pVertices = nullptr; // one reference each
	KRIndexBuffer *m_pIndices = nullptr;
	std::vector<Subset> m_Subsets;
	KRBoundingBox m_Bounds;
	float m_fBoundingRadius = 0;
	std::unique_ptr<OBBTree> m_pTree;
	std::vector<GltfInfluence> m_Influences;
	std::vector<GltfJoint> m_Joints;
};
