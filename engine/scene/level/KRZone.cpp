#include "engine/scene/level/KRZone.h"

#include "engine/files/KRResourceFile.h"
#include "engine/files/KRTypedIO.h"
#include "engine/foundation/KRMath.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/RenderUtility.h"
#include "engine/render/geometry/Renderable.h"
#include "engine/render/materials/BaseMaterial.h"
#include "engine/render/materials/MaterialManager.h"
#include "engine/render/textures/TextureManager.h"
#include "engine/scene/level/KRVisibility.h"

#include <algorithm>

namespace
{
constexpr float ZONE_VERSION = 1;
constexpr uint32_t MOST_NAME_BYTES = 1024;
constexpr uint32_t BOUNDS_COLOR = 0xFFFF0020; // of a veil, for solid boxes would hide the level

const bool gZoneMaker = KRResourceFile::AddMaker(KRRESOURCE_ZONE, KRResourceFile::Make<KRZone>);
} // namespace

KRZone::KRZone() : KRResource(KRRESOURCE_ZONE, nullptr) {}

KRZone::~KRZone()
{
	if (gTextureManager)
		gTextureManager->ReleaseTexture(m_nLightMap);
}

bool KRZone::Read(KRResourceFile *file)
{
	float version = 0;
	uint32_t count = 0;
	ReadFloat(file, &version);
	ReadUInt32(file, &count);
	for (uint32_t i = 0; i < count; ++i)
	{
		auto renderable = std::make_unique<KRRenderable>();
		if (!renderable->Read(file))
			return false;
		AddRenderable(std::move(renderable));
	}
	m_Bounds.Read(file);
	ReadCharString(file, &m_sLightMap, MOST_NAME_BYTES);
	if (file->WasCut())
		return false;

	if (!m_sLightMap.empty())
	{
		TakeLightMap(m_sLightMap.c_str());
		if (m_nLightMap == -1)
			TakeLightMap("whitelightmap");
	}
	return true;
}

bool KRZone::Write(KRResourceFile *file)
{
	const auto count = static_cast<uint32_t>(m_Renderables.size());
	WriteFloat(file, &ZONE_VERSION);
	WriteUInt32(file, &count);
	return std::ranges::all_of(m_Renderables, [file](const auto &renderable) { return renderable->Write(file); }) &&
	       m_Bounds.Write(file) && WriteCharString(file, &m_sLightMap, MOST_NAME_BYTES);
}

void KRZone::AddRenderable(std::unique_ptr<KRRenderable> renderable)
{
	if (m_Renderables.empty())
		m_Bounds = renderable->m_Bounds;
	m_Bounds.Merge(&renderable->m_Bounds);
	m_Renderables.push_back(std::move(renderable));
}

void KRZone::SetLightMapTexture(const char *name)
{
	m_sLightMap = name;
	TakeLightMap(name);
}

void KRZone::TakeLightMap(const char *name)
{
	if (!gTextureManager)
		return;
	const int32_t texture = gTextureManager->AcquireTexture(name);
	gTextureManager->ReleaseTexture(m_nLightMap);
	m_nLightMap = texture;
}

void KRZone::Refresh(KRAbsoluteTime time)
{
	for (const auto &renderable : m_Renderables)
		renderable->Refresh(time);
}

void KRZone::BuildVisibility(const KRVisibilityClipper &clipper, const KRMATRIX &matrix, float sort)
{
	m_Visible.clear();
	for (const auto &renderable : m_Renderables)
	{
		const KRMATRIX world = renderable->m_Local * matrix;
		const KRBoundingBox &bounds = renderable->m_Bounds;
		if (!clipper.TestVisibility(bounds, world))
			continue;
		const KRVECTOR3 centre = TransformPoint((bounds.min + bounds.max) / 2, world);
		const Seen seen = {renderable.get(), sort >= 0 ? -TransformPoint(centre, clipper.GetView()).z : 0};
		m_Visible.insert(std::ranges::upper_bound(m_Visible, seen.distance, {}, &Seen::distance), seen);
	}
}

void KRZone::SeeEverything()
{
	m_Visible.clear();
	for (const auto &renderable : m_Renderables)
		m_Visible.push_back({renderable.get(), 0});
}

bool KRZone::Render(uint32_t flags, const KRMATRIX &matrix, KRAbsoluteTime time)
{
	if (!(flags & KRRENDER_MAIN))
		return false;
	// Once, and over what is there already
	if (gKRRenderer->GetWidgetFlags() & KRRenderer::SHOW_BOUNDS && !(flags & KRRENDER_SOLID))
		gRenderUtility->DrawBoundingBox(&matrix, m_Bounds, BOUNDS_COLOR, RenderUtility::VEIL);
	if (m_nLightMap == -1)
		TakeLightMap("nolightmap");

	gMaterialManager->SetLightmap(m_nLightMap);
	for (const Seen &seen : m_Visible)
		seen.renderable->Render(flags | KRRENDER_LIGHTMAP, matrix, time);
	return true;
}
