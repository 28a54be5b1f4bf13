#include "engine/mesh/MeshManager.h"

#include "engine/files/KRBDI.h"
#include "engine/foundation/Complaint.h"
#include "engine/mesh/Mesh.h"
#include "engine/mesh/MeshRef.h"

#include <algorithm>

namespace
{

std::function<void()> KeepMesh(const char *name)
{
	Mesh *mesh = gMeshManager->GetNamedMesh(name);
	if (!mesh)
		return nullptr;
	return [mesh] { gMeshManager->ReleaseMesh(mesh); };
}

// A level keeps the meshes of its data index loaded.
const bool KEPT_BY_LEVELS = KRBDI::AddKeeper("msb", KeepMesh);

} // namespace

MeshManager *gMeshManager = nullptr;

MeshManager::MeshManager(int32_t capacity) : m_nCapacity(capacity)
{
	gMeshManager = this;
}

MeshManager::~MeshManager()
{
	gMeshManager = nullptr;
}

Mesh *MeshManager::GetNamedMesh(const char *name)
{
	for (Entry &entry : m_Entries)
		if (entry.pMesh->GetName() == name)
		{
			++entry.nUses;
			return entry.pMesh.get();
		}

	if (m_Entries.size() == m_nCapacity)
	{
		Complain(std::string(name) + ".msb", "there is no room for more meshes");
		return nullptr;
	}
	auto mesh = std::make_unique<Mesh>();
	if (!mesh->LoadMesh(name))
		return nullptr;
	m_Entries.push_back({std::move(mesh), 1});
	return m_Entries.back().pMesh.get();
}

void MeshManager::ReleaseMesh(Mesh *mesh)
{
	const auto entry = std::ranges::find(m_Entries, mesh, [](const Entry &each) { return each.pMesh.get(); });
	if (entry != m_Entries.end() && --entry->nUses == 0)
		m_Entries.erase(entry);
}

// ---- Holders

MeshRef::MeshRef(const char *name) : m_pMesh(gMeshManager->GetNamedMesh(name)) {}

MeshRef::MeshRef(const Mesh *mesh) : m_pMesh(mesh ? gMeshManager->GetNamedMesh(mesh->GetName().c_str()) : nullptr) {}

MeshRef::~MeshRef()
{
	if (m_pMesh && gMeshManager) // the manager takes what is left with it
		gMeshManager->ReleaseMesh(m_pMesh);
}
