#pragma once

#include <cstdint>
#include <utility>

// One use of a material, given back when the holder ends. Without a material manager it holds none.
class MaterialRef
{
public:
	MaterialRef() = default;
	explicit MaterialRef(const char *name); // loads it
	explicit MaterialRef(int32_t handle);   // one more use of a loaded one
	MaterialRef(const MaterialRef &other) : MaterialRef(other.m_nHandle) {}
	MaterialRef &operator=(MaterialRef other)
	{
		std::swap(m_nHandle, other.m_nHandle);
		return *this;
	}
	~MaterialRef();

	int32_t Get() const { return m_nHandle; } // the material manager's handle, -1 for none

private:
	int32_t m_nHandle = -1;
};
