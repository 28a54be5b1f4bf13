/*
 * A ref keeps a handle only where it holds a use of the material, so the destructor gives back no
 * more than was taken.
 */
#include "engine/render/materials/MaterialRef.h"

#include "engine/render/materials/MaterialManager.h"

MaterialRef::MaterialRef(const char *name) : m_nHandle(gMaterialManager ? gMaterialManager->LoadMaterial(name) : -1) {}

MaterialRef::MaterialRef(int32_t handle)
{
	// A handle without a material leaves the ref at -1.
	if (gMaterialManager && gMaterialManager->AddRefMaterialByIndex(handle))
		m_nHandle = handle;
}

MaterialRef::~MaterialRef()
{
	if (gMaterialManager)
		gMaterialManager->ReleaseMaterial(m_nHandle);
}
