#pragma once

#include "engine/collision/Collision.h"
#include "engine/foundation/KRBoundingBox.h"
#include "engine/foundation/KRTime.h"
#include "engine/mesh/MeshRef.h"
#include "engine/render/materials/MaterialRef.h"

#include <memory>
#include <vector>

class KRVertexBuffer;
class OBBTree;

// One use of a mesh, with materials and switches of its own.
struct MeshInstance
{
	struct Material
	{
		MaterialRef material;
		bool bVisible = true; // for this instance alone: others may share the material
	};

	// Nothing happens, and the answer is false, for a number that the mesh does not have.
	bool SetMaterialVisible(int32_t slot, bool visible);
	// At the renderer's world transform. Other vertices may stand in for the mesh's own.
	void Render(uint32_t pass, KRAbsoluteTime time, KRVertexBuffer *vertices = nullptr) const;

	MeshRef pMesh;
	std::vector<Material> materials; // one for each subset of the mesh
	bool bVisible = true;
	bool bShadowCaster = true;
};

// A model made of meshes in numbered places, such as a door and its handle. A copy shares the meshes, and has its own
// materials and switches. Instances and materials count from 0; a number that is not in use is ignored.
class MultiMesh
{
public:
	static constexpr int32_t MOST_INSTANCES = 32;

	MultiMesh() = default;
	virtual ~MultiMesh() = default;
	virtual std::unique_ptr<MultiMesh> Duplicate() const;

	// Replaces the instance, with the materials that the file names. False, with nothing changed, when it is missing.
	virtual bool LoadMesh(const char *name, int32_t instance = 0);
	// Asked for by the mesh's own name, a material that the disc does not have leaves the file's choice as it is.
	bool LoadMaterial(int32_t slot, const char *name, int32_t instance = 0);
	void SetMeshinstanceVisible(int32_t instance, bool visible);
	void SetMeshinstanceShadowCaster(int32_t instance, bool casts);

	int32_t GetNumInstances() const { return int32_t(m_Instances.size()); } // with the empty places below the last
	MeshInstance *GetMeshInstance(int32_t instance);                        // null for none
	Mesh *GetMesh(int32_t instance) const;                                  // null for none

	// Draws at this matrix, which becomes the renderer's world transform.
	virtual void Render(const KRMATRIX &world, uint32_t pass, KRAbsoluteTime time);

	// Its shape, in its own axes
	KRBoundingBox GetBounds() const; // around all instances
	float GetBoundingRadius() const; // around the origin
	OBBTree *GetOBBTree() const;     // of instance 0; null without one
	// Sweeps against that tree.
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersects(const Sweep &sweep, const KRMATRIX &world) const;

private:
	std::vector<MeshInstance> m_Instances;
};
