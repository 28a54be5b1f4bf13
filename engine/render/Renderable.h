#pragma once

#include "engine/files/KRResource.h"
#include "engine/files/KRStoredEnums.h"
#include "engine/foundation/KRBoundingBox.h"
#include "engine/foundation/KRTime.h"
#include "engine/foundation/KRTypes.h"
#include "engine/render/DisplayList.h"

#include <cstdint>
#include <list>
#include <memory>
#include <string>
#include <vector>

class BaseMaterial;
class KRCallback;
class KRIndexBuffer;
class KRResourceFile;
class KRVertexBuffer;

// The part of a renderable's indices that is drawn with one material.
class KRRenderableMaterial
{
public:
	KRRenderableMaterial(const char *material, KRPRIMITIVETYPE type, uint32_t startIndex, uint32_t indexCount,
	                     uint32_t minimumIndex, uint32_t vertexCount);
	KRRenderableMaterial() = default;
	~KRRenderableMaterial(); // gives the material back
	KRRenderableMaterial(const KRRenderableMaterial &) = delete;
	KRRenderableMaterial &operator=(const KRRenderableMaterial &) = delete;

	uint32_t Read(KRResourceFile *file); // 1 when it was read whole, whether or not the material can be had
	uint32_t Write(KRResourceFile *file) const;

	BaseMaterial *GetMaterial() const; // null when it cannot be loaded: the range is not drawn

	KRPRIMITIVETYPE m_Type = KRPRIMITIVETYPE(4);
	uint32_t m_dwStartIndex = 0, m_dwIndexCount = 0, m_dwMinimumIndex = 0, m_dwVertexCount = 0;

private:
	std::string m_sMaterial;
	int32_t m_nMaterial = -1; // the manager's handle, one use is ours
};

// A piece of static level geometry: one vertex buffer, one index buffer, and the materials of its parts.
class KRRenderable : public KRResource
{
public:
	KRRenderable();                              // to be filled by a tool and written
	explicit KRRenderable(KRResourceFile *file); // draws nothing when the file is damaged
	~KRRenderable() override;

	uint32_t Read(KRResourceFile *file) override; // 1 when it was read whole
	uint32_t Write(KRResourceFile *file) override;

	void Refresh(const KRAbsoluteTime &time); // runs the callback
	uint32_t Render(uint32_t flags, const KRMATRIX &matrix, const KRAbsoluteTime &time);

	void SetLocalMatrix(const KRMATRIX &matrix) { m_Local = matrix; }
	void SetBounds(const KRBoundingBox &bounds) { m_Bounds = bounds; }
	const KRBoundingBox &GetBounds() const { return m_Bounds; }
	void SetVertexBuffer(KRVertexBuffer *vertices); // takes a reference of its own
	void SetIndexBuffer(KRIndexBuffer *indices);    // likewise
	void SetRefreshCallback(KRCallback *callback);  // likewise
	void AddMaterial(std::unique_ptr<KRRenderableMaterial> material) { m_Materials.push_back(std::move(material)); }

	static uint32_t PrimitivesFromIndexCount(KRPRIMITIVETYPE type, uint32_t indexCount);

private:
	KRMATRIX m_Local; // applied before the matrix given to Render
	KRBoundingBox m_Bounds;
	KRVertexBuffer *m_pVertices = nullptr; // one reference each is ours
	KRIndexBuffer *m_pIndices = nullptr;
	KRCallback *m_pRefreshCallback = nullptr;
	std::vector<std::unique_ptr<KRRenderableMaterial>> m_Materials;
	std::vector<KRDisplayList> m_DisplayLists; // one for each material once read from a file
};
