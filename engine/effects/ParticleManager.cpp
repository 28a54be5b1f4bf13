/*
 * Turns the particle groups that were listed for a view into triangles facing the camera, and
 * draws them in few calls. The manager walks its list once for each layer and hands the groups to
 * a batch, which gathers corners, colours and indices in vectors until the material changes or a
 * limit is reached. Only then are they uploaded and drawn. Begin has to come before the first Add,
 * and a last Flush after the final one, or the particles gathered last would be left over.
 */
#include "engine/effects/ParticleManager.h"

#include "engine/effects/ParticleGroup.h"
#include "engine/foundation/KRMath.h"
#include "engine/mesh/Mesh.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/geometry/IndexBuffer.h"
#include "engine/render/geometry/VertexBuffer.h"
#include "engine/render/materials/MaterialManager.h"
#include "engine/render/materials/ParticleMaterial.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/settings/KRPreferences.h"

#include <algorithm>

ParticleManager *gParticleManager = nullptr;

// Gathers particles of one material as triangles in the world, with their colours in the vertices.
class ParticleBatch
{
public:
	void Begin(uint32_t pass, KRAbsoluteTime time);
	void Add(const ParticleGroup &group);
	void Flush();

private:
	// Indices are 16 bits wide and count from the start of the batch, so the vertex limit keeps
	// them in range.
	static constexpr uint32_t MOST_VERTICES = 8192, MOST_INDICES = 65535;

	void AddParticle(const ParticleLook &look, const Particle &particle, KRVECTOR3 up);
	template <class Element>
	void Upload(KRVertexBufferStreamType stream, std::vector<Element> &elements);

	KRVertexBuffer m_Vertices{{{KRSTREAM_POSITION, sizeof(KRVECTOR3)},
	                           {KRSTREAM_COLOR, sizeof(uint32_t)},
	                           {KRSTREAM_TEXCOORD0, sizeof(KRVECTOR2)}},
	                          MOST_VERTICES};
	KRIndexBuffer m_Indices;
	std::vector<KRVECTOR3> m_Positions;
	std::vector<uint32_t> m_Colors;
	std::vector<KRVECTOR2> m_TexCoords;
	BaseMaterial *m_pMaterial = nullptr; // of what has been gathered
	uint32_t m_dwPass = 0;
	KRAbsoluteTime m_tNow;
};

void ParticleBatch::Begin(uint32_t pass, KRAbsoluteTime time)
{
	m_dwPass = pass | KRRENDER_VERTEXCOLORS | KRRENDER_UNATTENUATED;
	m_tNow = time;
	// AddParticle has already moved the corners into the world, so no further transform may apply
	// to them.
	gKRRenderer->SetTransformIdentity(KRTRANSFORM_WORLD);
	gKRRenderer->SetCurrentMaterialColor({1, 1, 1, 1});
}

void ParticleBatch::Add(const ParticleGroup &group)
{
	BaseMaterial *material = gMaterialManager->SetMaterial(group.look.material.Get());
	if (!material || !group.look.pMesh)
		return;
	// This must run before m_pMaterial changes, because Flush draws what has been gathered with
	// the old material.
	if (material != m_pMaterial)
		Flush();
	m_pMaterial = material;

	const auto *own = dynamic_cast<const ParticleMaterial *>(material);
	const bool liesAlongItsWay = own && own->FollowsVelocity();
	const KRVECTOR3 view = gCamera->GetViewVector();
	// The double cross product leaves the part of the velocity that lies across the view,
	// reversed. With the view along (0, 1, 0), a velocity of (3, 4, 0) gives an up vector of (-1,
	// 0, 0).
	for (const Particle &particle : group.particles)
		AddParticle(group.look, particle,
		            liesAlongItsWay ? Normalized(Cross(Cross(particle.vVelocity, view), view))
		                            : gCamera->GetUpVector());
}

void ParticleBatch::AddParticle(const ParticleLook &look, const Particle &particle, KRVECTOR3 up)
{
	const std::span<const KRVECTOR3> corners = look.pMesh->GetPositions();
	const std::span<const KRVECTOR2> points = look.pMesh->GetTexCoords();
	const std::span<const uint16_t> indices = look.pMesh->GetIndices(0);
	const std::optional<ParticleInterval> now = look.At(particle.fAge);
	if (!now || corners.size() > MOST_VERTICES)
		return;
	// Flushing before anything of this particle is added keeps its corners and indices in the same
	// batch.
	if (m_Positions.size() + corners.size() > MOST_VERTICES ||
	    m_Indices.m_Indices.size() + indices.size() > MOST_INDICES)
		Flush();

	// The indices go in before the corners, as the number of corners so far is their base: index 2
	// of a second quad becomes 6.
	for (const uint16_t index : indices)
		m_Indices.m_Indices.push_back(static_cast<uint16_t>(m_Positions.size() + index));
	const KRVECTOR3 back = -gCamera->GetViewVector();
	const KRMATRIX world = MatrixFromRows(Cross(up, back) * now->fScale, up * now->fScale, back, particle.vPosition);
	const auto [red, green, blue, alpha] = now->color;
	const float distance = Distance(particle.vPosition, gCamera->GetPos());
	// Opacity falls with the square of the distance: at 50 of 100 units a quarter is left. A range
	// of 0 never fades.
	const float shown = look.fFadesWithin > distance ? Square(distance / look.fFadesWithin) : 1;
	m_Colors.insert(m_Colors.end(), corners.size(), BaseMaterial::ToColorWord({red, green, blue, alpha * shown}));
	for (size_t i = 0; i < corners.size(); ++i)
	{
		m_Positions.push_back(TransformPoint(corners[i], world));
		m_TexCoords.push_back(look.GetTexCoord(points[i], particle.fAge));
	}
}

template <class Element>
void ParticleBatch::Upload(KRVertexBufferStreamType stream, std::vector<Element> &elements)
{
	std::ranges::copy(elements,
	                  static_cast<Element *>(m_Vertices.Lock(stream, 0, static_cast<uint32_t>(elements.size()))));
	m_Vertices.Unlock(stream);
	elements.clear();
}

void ParticleBatch::Flush()
{
	if (m_Positions.empty())
		return;
	Upload(KRSTREAM_POSITION, m_Positions);
	Upload(KRSTREAM_COLOR, m_Colors);
	Upload(KRSTREAM_TEXCOORD0, m_TexCoords);
	// The uploads have emptied the vertex vectors by now, so the indices below are cleared even
	// when the pass is refused; otherwise they would point into the next batch.
	if (m_pMaterial->SetupPass(m_dwPass, 0, m_tNow) >= 0)
	{
		m_Vertices.Push();
		m_Indices.Push();
		gKRRenderer->SetVertexColors(true);
		gKRRenderer->DrawIndexedPrimitive(KRPRIMITIVETYPE_TRIANGLELIST, 0,
		                                  static_cast<uint32_t>(m_Indices.m_Indices.size() / 3));
		gKRRenderer->SetVertexColors(false);
	}
	m_Indices.m_Indices.clear();
}

ParticleManager::ParticleManager() : m_pBatch(std::make_unique<ParticleBatch>())
{
	const int32_t detail = gPreferences.GetPref(PREF_VIDEO, PREF_VIDEO_PARTICLES);
	m_bEnabled = detail != 0;
	m_bHalfDetail = detail == 1;
	gParticleManager = this;
}

ParticleManager::~ParticleManager()
{
	gParticleManager = nullptr;
}

void ParticleManager::AddParticleGroupToRenderList(const ParticleGroup &group)
{
	m_RenderList.emplace_back(&group);
}

void ParticleManager::RenderParticleGroups(uint32_t pass, KRAbsoluteTime time)
{
	constexpr uint8_t LAYERS = 10;
	// Both bits must be set. Other passes return here and leave the list for the particle pass.
	if ((pass & PARTICLE_PASS) != PARTICLE_PASS)
		return;
	m_pBatch->Begin(pass, time);
	for (uint8_t layer = 0; layer < LAYERS; ++layer)
		for (const Handle<const ParticleGroup> &group : m_RenderList)
			if (group && group.Get()->look.nLayer == layer)
				m_pBatch->Add(*group.Get());
	m_pBatch->Flush();
	m_RenderList.clear();
}
