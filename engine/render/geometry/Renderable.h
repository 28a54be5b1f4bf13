#pragma once

#include "engine/files/KRResource.h"
#include "engine/files/KRStoredEnums.h"
#include "engine/foundation/KRBoundingBox.h"
#include "engine/foundation/KRTime.h"
#include "engine/foundation/KRTypes.h"
#include "engine/render/geometry/DisplayList.h"

#include <cstdint>
#include <string>
#include <vector>

class BaseMaterial;
class KRCallback;
class KRIndexBuffer;
class KRResourceFile;
class KRVertexBuffer;

// The part of a renderable's indices that is drawn with one material.
struct KRRenderableMaterial
{
	std::string material; // its name
	KRPRIMITIVETYPE type = KRPRIMITIVETYPE_TRIANGLELIST;
	uint32_t startIndex = 0, indexCount = 0;
	uint32_t minimumVertex = 0, vertexCount = 0; // stored for machines that draw with them
};

// A piece of static level geometry: vertices, indices, and the materials of its parts.
class KRRenderable : public KRResource
{
public:
	// Takes over the caller's references.
	explicit KRRenderable(KRVertexBuffer *vertices = nullptr, KRIndexBuffer *indices = nullptr);
	~KRRenderable() override;

	bool Read(KRResourceFile *file) override;
	bool Write(KRResourceFile *file) override;

	void AddMaterial(const KRRenderableMaterial &range);
	std::vector<BaseMaterial *> GetMaterials() const; // of its ranges, where they have one
	void SetRefreshCallback(KRCallback *callback);    // takes a reference of its own; null for none
	void Refresh(KRAbsoluteTime time);                // runs the callback
	void Render(uint32_t flags, const KRMATRIX &matrix, KRAbsoluteTime time);

	KRMATRIX m_Local; // applied before the matrix given to Render
	KRBoundingBox m_Bounds;

private:
	struct Part : KRRenderableMaterial
	{
		int32_t handle = -1;       // the material manager's, with one use of ours; -1 is not drawn
		KRDisplayList displayList; // recorded at the first draw
	};

	bool ReadParts(KRResourceFile *file);
	bool FitsVertices(const KRRenderableMaterial &range) const;
	void DrawPart(Part &part, uint32_t flags, KRAbsoluteTime time);
	void Clear();

	KRVertexBuffer *m_pVertices = nullptr; // one reference each
	KRIndexBuffer *m_pIndices = nullptr;
	KRCallback *m_pRefreshCallback = nullptr;
	std::vector<Part> m_Parts;
};
