/*
 * Loads, stores and draws geometry whose parts share one vertex and one index buffer. Reading
 * takes the bounds, both buffers and then the ranges, which are checked against the buffers before
 * their materials are loaded. Render sets the world matrix and goes through the parts; each
 * records its display list when first drawn and calls it once for each pass of its material. Clear
 * gives back what the parts and buffers hold, for the destructor as well as for a new or failed
 * read.
 */
#include "engine/render/geometry/Renderable.h"

#include "engine/files/KRResourceFile.h"
#include "engine/files/KRTypedIO.h"
#include "engine/foundation/KRMath.h"
#include "engine/foundation/KRUnknown.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/RenderUtility.h"
#include "engine/render/geometry/IndexBuffer.h"
#include "engine/render/geometry/VertexBuffer.h"
#include "engine/render/materials/BaseMaterial.h"
#include "engine/render/materials/MaterialManager.h"

#include <algorithm>
#include <utility>

namespace
{

constexpr uint32_t SMALLEST_RANGE = 28; // bytes of a stored range without a name

constexpr uint32_t BOUNDS_COLOR = 0xFFFFFF20; // of a veil, for solid boxes would hide the level

const bool gRenderableMaker = KRResourceFile::AddMaker(KRRESOURCE_RENDERABLE, KRResourceFile::Make<KRRenderable>);

bool ListRange(Record record, KRRenderableMaterial &range)
{
	record(Version(), CharString(range.material), Renumbered<KRXPPRIMITIVETYPE>(range.type), range.startIndex,
	       range.indexCount, range.minimumVertex, range.vertexCount);
	return !record.HasFailed();
}

} // namespace

KRRenderable::KRRenderable(KRVertexBuffer *vertices, KRIndexBuffer *indices)
    : KRResource(KRRESOURCE_RENDERABLE, nullptr), m_pVertices(vertices), m_pIndices(indices)
{
}

KRRenderable::~KRRenderable()
{
	// Clear leaves the callback alone, so that it outlasts another Read; here it has to go
	// separately.
	SetRefreshCallback(nullptr);
	Clear();
}

// The renderer or the material manager may already be gone, hence the checks. The buffer pointers
// become null as they are released, so a second call finds nothing to release.
void KRRenderable::Clear()
{
	for (Part &part : m_Parts)
	{
		if (gKRRenderer)
			gKRRenderer->ReleaseDisplayList(&part.displayList);
		if (gMaterialManager)
			gMaterialManager->ReleaseMaterial(part.handle);
	}
	m_Parts.clear();
	if (m_pVertices)
		std::exchange(m_pVertices, nullptr)->Release();
	if (m_pIndices)
		std::exchange(m_pIndices, nullptr)->Release();
}

bool KRRenderable::Read(KRResourceFile *file)
{
	Clear();
	float version = 0;
	ReadFloat(file, &version);
	m_pVertices = new KRVertexBuffer;
	m_pIndices = new KRIndexBuffer;
	if (m_Bounds.Read(file) && m_pVertices->ReadEmbedded(file) && m_pIndices->Read(file) && ReadParts(file))
		return true;
	// Parts read before the failure hold materials by now; this returns them and leaves the
	// renderable empty.
	Clear();
	return false;
}

bool KRRenderable::ReadParts(KRResourceFile *file)
{
	uint32_t count = 0;
	if (!ReadCount(file, &count, SMALLEST_RANGE))
		return false;
	for (uint32_t i = 0; i < count; ++i)
	{
		KRRenderableMaterial range;
		if (!ListRange(Record::Loading(*file), range) || !FitsVertices(range))
			return false;
		AddMaterial(range);
	}
	return true;
}

// Each index of the range must name a vertex that has a position. Without a position stream the
// limit is 0, so only an empty range passes.
bool KRRenderable::FitsVertices(const KRRenderableMaterial &range) const
{
	const std::vector<uint16_t> &indices = m_pIndices->m_Indices;
	// Added in 64 bits: in 32, a start of 0xFFFFFFFF and a count of 2 would wrap to 1 and seem to
	// fit.
	if (uint64_t(range.startIndex) + range.indexCount > indices.size())
		return false;
	auto first = indices.begin() + range.startIndex;
	const KRVertexStream *positions = m_pVertices->GetStream(KRSTREAM_POSITION);
	uint32_t vertices = positions ? positions->GetNumElements() : 0;
	return std::all_of(first, first + range.indexCount, [vertices](uint16_t index) { return index < vertices; });
}

// Both buffers must be there. Of a part only the stored range is written; its handle and display
// list are made anew after loading.
bool KRRenderable::Write(KRResourceFile *file)
{
	float version = 1;
	uint32_t count = uint32_t(m_Parts.size());
	WriteFloat(file, &version);
	bool written = m_Bounds.Write(file) && m_pVertices->Write(file) && m_pIndices->Write(file) &&
	               WriteUInt32(file, &count) == sizeof(count);
	for (Part &part : m_Parts)
		written = written && ListRange(Record::Saving(*file), part);
	return written;
}

void KRRenderable::AddMaterial(const KRRenderableMaterial &range)
{
	int32_t handle = gMaterialManager->LoadMaterial(range.material.c_str());
	m_Parts.push_back({range, handle, {}});
}

std::vector<BaseMaterial *> KRRenderable::GetMaterials() const
{
	std::vector<BaseMaterial *> materials;
	for (const Part &part : m_Parts)
		if (BaseMaterial *material = gMaterialManager->GetMaterialByIndex(part.handle))
			materials.push_back(material);
	return materials;
}

void KRRenderable::SetRefreshCallback(KRCallback *callback)
{
	// The new reference is taken before the old one is released; otherwise setting the same
	// callback again could destroy it in between.
	if (callback)
		callback->AddRef();
	if (m_pRefreshCallback)
		m_pRefreshCallback->Release();
	m_pRefreshCallback = callback;
}

void KRRenderable::Refresh(KRAbsoluteTime time)
{
	if (m_pRefreshCallback)
		m_pRefreshCallback->Execute(time);
}

void KRRenderable::Render(uint32_t flags, const KRMATRIX &matrix, KRAbsoluteTime time)
{
	if (!m_pVertices || !gKRRenderer->GetDisplayLists())
		return;

	KRMATRIX world;
	MatMultiply(&world, &m_Local, &matrix);
	gKRRenderer->SetTransform(KRTRANSFORM_WORLD, world);
	for (Part &part : m_Parts)
		DrawPart(part, flags, time);
	// When solid and blended parts are drawn in separate calls, the veil comes with the blended
	// ones, and so only once.
	if (flags & KRRENDER_MAIN && !(flags & KRRENDER_SOLID) && gKRRenderer->GetWidgetFlags() & KRRenderer::SHOW_BOUNDS)
		gRenderUtility->DrawBoundingBox(&world, m_Bounds, BOUNDS_COLOR, RenderUtility::VEIL);
}

void KRRenderable::DrawPart(Part &part, uint32_t flags, KRAbsoluteTime time)
{
	BaseMaterial *material = gMaterialManager->GetMaterialByIndex(part.handle);
	// A call for solid parts skips blended materials and the other way round; with neither flag
	// set, both kinds are drawn.
	if (!material || !part.indexCount || flags & (material->IsBlended() ? KRRENDER_SOLID : KRRENDER_BLENDED))
		return;
	// The indices are needed for the recording only. A strip of 4 indices is recorded as 2
	// triangles, and so is a list of 6.
	if (!part.displayList.size && m_pIndices->Push())
		gKRRenderer->IndexedPrimitiveToDisplayList(&part.displayList, part.type, part.startIndex,
		                                           KRRenderer::PrimitivesFromIndexCount(part.type, part.indexCount));
	// The material returns the pass to go on with, or a negative number at the end. The list
	// brings no state of its own, so material and vertices are set before each call.
	for (int32_t pass = material->SetupPass(flags, 0, time); pass >= 0; pass = material->SetupPass(flags, pass, time))
	{
		m_pVertices->Push();
		gKRRenderer->CallDisplayList(&part.displayList);
	}
}
