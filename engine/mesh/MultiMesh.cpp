#include "engine/mesh/MultiMesh.h"

#include "engine/collision/OBBTree.h"
#include "engine/files/KRAssetManager.h"
#include "engine/foundation/KRMath.h"
#include "engine/mesh/Mesh.h"
#include "engine/render/KRRenderer.h"

#include <algorithm>

namespace
{

bool MaterialExists(const char *name)
{
	return gAssetManager->AssetExists("mtl", name) || gAssetManager->AssetExists("mtb", name);
}

// The shared tree knows the materials that the file names; an instance may have put others in their place.
int32_t FindOwnMaterial(const MeshInstance &instance, int32_t shared)
{
	for (uint32_t subset = 0; subset < instance.materials.size(); ++subset)
		if (instance.pMesh->GetMaterial(subset).Get() == shared)
			return instance.materials[subset].material.Get();
	return shared;
}

} // namespace

bool MeshInstance::SetMaterialVisible(int32_t slot, bool visible)
{
	if (size_t(slot) >= materials.size())
		return false;
	materials[slot].bVisible = visible;
	return true;
}

void MeshInstance::Render(uint32_t pass, KRAbsoluteTime time, KRVertexBuffer *vertices) const
{
	for (uint32_t subset = 0; subset < materials.size(); ++subset)
		if (materials[subset].bVisible)
			pMesh->RenderSubset(subset, materials[subset].material.Get(), pass, time, vertices);
}

std::unique_ptr<MultiMesh> MultiMesh::Duplicate() const
{
	return std::make_unique<MultiMesh>(*this);
}

// ---- Instances

bool MultiMesh::LoadMesh(const char *name, int32_t instance)
{
	if (instance < 0 || instance >= MOST_INSTANCES)
		return false;
	MeshInstance loaded;
	loaded.pMesh = MeshRef(name);
	if (!loaded.pMesh)
		return false;
	for (uint32_t subset = 0; subset < loaded.pMesh->GetNumSubsets(); ++subset)
		loaded.materials.push_back({loaded.pMesh->GetMaterial(subset)});

	if (instance >= GetNumInstances())
		m_Instances.resize(instance + 1);
	m_Instances[instance] = loaded;
	return true;
}

bool MultiMesh::LoadMaterial(int32_t slot, const char *name, int32_t instance)
{
	MeshInstance *target = GetMeshInstance(instance);
	if (!target || size_t(slot) >= target->materials.size())
		return false;
	MaterialRef &material = target->materials[slot].material;
	if (material.Get() < 0 || target->pMesh->GetName() != name || MaterialExists(name))
		material = MaterialRef(name);
	return true;
}

void MultiMesh::SetMeshinstanceVisible(int32_t instance, bool visible)
{
	if (MeshInstance *target = GetMeshInstance(instance))
		target->bVisible = visible;
}

void MultiMesh::SetMeshinstanceShadowCaster(int32_t instance, bool casts)
{
	if (MeshInstance *target = GetMeshInstance(instance))
		target->bShadowCaster = casts;
}

MeshInstance *MultiMesh::GetMeshInstance(int32_t instance)
{
	return GetMesh(instance) ? &m_Instances[instance] : nullptr;
}

Mesh *MultiMesh::GetMesh(int32_t instance) const
{
	return size_t(instance) < m_Instances.size() ? m_Instances[instance].pMesh.Get() : nullptr;
}

void MultiMesh::Render(const KRMATRIX &world, uint32_t pass, KRAbsoluteTime time)
{
	if (!gKRRenderer->GetDisplayLists())
		return;
	gKRRenderer->SetTransform(KRTRANSFORM_WORLD, world);
	for (const MeshInstance &instance : m_Instances)
		if (instance.bVisible)
			instance.Render(pass, time);
}

// ---- Its shape

KRBoundingBox MultiMesh::GetBounds() const
{
	std::optional<KRBoundingBox> bounds;
	for (const MeshInstance &instance : m_Instances)
	{
		if (instance.pMesh && bounds)
			bounds->Merge(&instance.pMesh->GetBounds());
		else if (instance.pMesh)
			bounds = instance.pMesh->GetBounds();
	}
	return bounds.value_or(KRBoundingBox());
}

float MultiMesh::GetBoundingRadius() const
{
	float radius = 0;
	for (const MeshInstance &instance : m_Instances)
		if (instance.pMesh)
			radius = std::max(radius, instance.pMesh->GetBoundingRadius());
	return radius;
}

OBBTree *MultiMesh::GetOBBTree() const
{
	return GetMesh(0) ? GetMesh(0)->GetOBBTree() : nullptr;
}

std::optional<TRIANGLE_COLLISION_DATA> MultiMesh::SphereIntersects(const Sweep &sweep, const KRMATRIX &world) const
{
	// The sphere around the mesh spares most sweeps the tree, and most meshes its building.
	const Mesh *mesh = GetMesh(0);
	if (!mesh || !CapsuleIntersectsSphere(sweep, TransformPoint(mesh->GetAABBCenter(), world),
	                                      mesh->GetAABBRadius() * Length(world.GetRow(0))))
		return {};
	auto contact = GetOBBTree()->SphereIntersectsOBBTree(sweep, world);
	if (contact)
		contact->material = FindOwnMaterial(m_Instances[0], contact->material);
	return contact;
}
