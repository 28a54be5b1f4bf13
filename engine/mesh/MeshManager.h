#pragma once

#include "engine/script/Manager.h"

#include <memory>
#include <vector>

class Mesh;

// The meshes in use, shared by name and counted by use.
class MeshManager : public Manager
{
public:
	explicit MeshManager(int32_t capacity); // 500 in the game
	~MeshManager() override;

	// The mesh with one more use; null when it cannot be loaded or the table is full. Letter case counts.
	[[nodiscard]] Mesh *GetNamedMesh(const char *name);
	void ReleaseMesh(Mesh *mesh); // one that is not ours is ignored
	size_t CountMeshes() const { return m_Entries.size(); }

	void Cleanup() override {} // a mesh goes with its last use, and never under its users

private:
	struct Entry
	{
		std::unique_ptr<Mesh> pMesh;
		int32_t nUses = 0;
	};

	std::vector<Entry> m_Entries;
	size_t m_nCapacity;
};

extern MeshManager *gMeshManager; // while there is one
