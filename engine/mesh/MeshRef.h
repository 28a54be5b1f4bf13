#pragma once

#include <utility>

class Mesh;

// One use of a shared mesh, given back when the holder ends.
class MeshRef
{
public:
	MeshRef() = default;
	explicit MeshRef(const char *name); // holds none when it cannot be loaded
	explicit MeshRef(const Mesh *mesh); // one more use of the manager's mesh; may be null
	MeshRef(const MeshRef &other) : MeshRef(other.m_pMesh) {}
	MeshRef &operator=(MeshRef other)
	{
		std::swap(m_pMesh, other.m_pMesh);
		return *this;
	}
	~MeshRef();

	Mesh *Get() const { return m_pMesh; }
	Mesh *operator->() const { return m_pMesh; }
	explicit operator bool() const { return m_pMesh != nullptr; }

private:
	Mesh *m_pMesh = nullptr;
};
