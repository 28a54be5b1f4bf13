#include "engine/scene/level/Sky.h"

#include "engine/files/Chunks.h"
#include "engine/files/KRTypedIO.h"
#include "engine/foundation/KRMath.h"
#include "engine/render/geometry/Renderable.h"
#include "engine/render/materials/BaseMaterial.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/scene/level/KRZone.h"

namespace
{
constexpr uint32_t LAYER_RECORD = 0x1D0000; // no chunk: the layer's number and its period follow without a size
}

// Keeps the sky around the camera.
class Sky::VisibilityBuild : public KRCallback
{
public:
	explicit VisibilityBuild(Sky &sky) : m_Sky(sky) {}

	void Execute(KRAbsoluteTime) override
	{
		if (!gCamera)
			return;
		KRMATRIX matrix = m_Sky.GetMatrix();
		matrix.SetPos(gCamera->GetPos());
		m_Sky.SetMatrix(matrix, false);
	}

private:
	Sky &m_Sky;
};

// Turns one layer.
class Sky::RenderableRefresh : public KRCallback
{
public:
	RenderableRefresh(KRRenderable &layer, float period) : m_Layer(layer), m_fPeriod(period) {}

	void Execute(KRAbsoluteTime now) override
	{
		if (m_fPeriod != 0)
			m_Layer.m_Local = RotationZ(2 * PI * float(now.Mod(std::abs(m_fPeriod)).GetValue()) / 1000 / m_fPeriod);
	}

private:
	KRRenderable &m_Layer;
	const float m_fPeriod;
};

Sky::Sky(const char *name) : KRSceneContainer(name)
{
	ReadAsset(name);
	m_Look.vNodeAmbient = m_Look.vZoneAmbient = {1, 1, 1, 1};
	m_Look.bFogEnabled = false; // at its distance it would be nothing but fog
	m_bBehindEverything = true;

	KRCallback *follow = new VisibilityBuild(*this);
	SetVisibilityBuildCallback(follow);
	follow->Release();
}

void Sky::SetRotationScale(uint32_t layer, float period)
{
	if (layer >= m_Periods.size())
		return;
	m_Periods[layer] = period;
	for (const auto &zone : GetZones())
		if (layer < zone->GetRenderables().size())
		{
			KRRenderable &renderable = *zone->GetRenderables()[layer];
			KRCallback *turn = new RenderableRefresh(renderable, period);
			renderable.SetRefreshCallback(turn);
			turn->Release();
		}
}

void Sky::SetDetail(float detail)
{
	const BaseMaterial *first = nullptr;
	for (const auto &zone : GetZones())
		for (const auto &renderable : zone->GetRenderables())
			for (BaseMaterial *material : renderable->GetMaterials())
			{
				first = first ? first : material;
				material->SetFlag(KRMATERIAL_VISIBLE, detail >= 1 || material == first);
			}
}

void Sky::LoadScenario(KRFile &section)
{
	for (Record record = Record::Loading(section);;)
	{
		uint32_t kind = 0, layer = 0;
		float period = 0;
		record(kind, layer, period);
		if (record.HasFailed() || kind != LAYER_RECORD)
			return;
		SetRotationScale(layer, period);
	}
}

void Sky::SaveScenario(KRFile &file, const KRStringList *names)
{
	if (!IsListed(names))
		return;
	const ChunkWriter section(file, CHUNK_SKY);
	WriteString(&file, GetResourceName().c_str(), STORED_NAME_SIZE);
	for (uint32_t layer = 0; layer < m_Periods.size(); ++layer)
		if (m_Periods[layer] != 0)
			Record::Saving(file)(uint32_t(LAYER_RECORD), layer, m_Periods[layer]);
}
