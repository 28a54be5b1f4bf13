#include "engine/scene/level/KRLevelContainer.h"

#include "engine/app/BaseApp.h"
#include "engine/effects/KRSFX.h"
#include "engine/effects/ParticleManager.h"
#include "engine/files/KRResourceFile.h"
#include "engine/foundation/KRText.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/RenderUtility.h"
#include "engine/render/VertexShaderManager.h"
#include "engine/render/materials/BaseMaterial.h"
#include "engine/render/materials/MaterialManager.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/scene/cameras/ViewPortField.h"
#include "engine/scene/level/PortalNode.h"
#include "engine/scene/level/Sky.h"

#include <algorithm>
#include <cassert>
#include <utility>

const KRVisibilityClipper *gGlobalClipper = nullptr;

namespace
{
constexpr uint32_t EYE_CONSTANT = 8, VIEW_CONSTANT = 9; // of the vertex shader

const bool gLevelMaker = KRResourceFile::AddMaker(KRRESOURCE_LEVELCONTAINER, KRResourceFile::Make<KRLevelContainer>);

// The scenes that a sweep has passed through, each once
struct Passage
{
	void Add(KRSceneContainer *scene)
	{
		if (!std::count(scenes.begin(), scenes.begin() + count, scene))
			scenes[count++] = scene;
	}

	static constexpr size_t MOST_PORTALS = 64; // also ends a sweep between two that lie in each other

	std::array<KRSceneContainer *, MOST_PORTALS> scenes;
	size_t count = 0;
};

// Behind a portal only what lies beyond it counts. A portal that leads nowhere is the contact.
std::optional<TRIANGLE_COLLISION_DATA> SweepTerrain(KRSceneContainer *scene, Sweep sweep, Passage &passage)
{
	std::optional<TRIANGLE_COLLISION_DATA> contact;
	for (size_t i = 0; scene && i < Passage::MOST_PORTALS; ++i)
	{
		passage.Add(scene);
		contact = scene->SphereIntersectsTerrain(sweep);
		if (!contact)
			break;
		const auto *portal = static_cast<const PortalNode *>(contact->node); // no other node answers here
		scene = portal ? portal->GetSceneBehind() : nullptr;
		sweep.minFraction = contact->fraction;
	}
	return contact;
}

template <class Scenes>
KRSceneContainer *FindByName(const Scenes &scenes, const char *name)
{
	for (const auto &scene : scenes)
		if (!StringCompare(scene->GetResourceName().c_str(), name, true))
			return scene.get();
	return nullptr;
}

// The scene dies only when the list is in order again, for its nodes may look for others as they go.
template <class Scenes>
bool RemoveFrom(Scenes &scenes, const KRSceneContainer &scene)
{
	const auto place = std::ranges::find_if(scenes, [&scene](const auto &held) { return held.get() == &scene; });
	if (place == scenes.end())
		return false;
	const auto dying = std::move(*place);
	scenes.erase(place);
	return true;
}

void RestoreView(const KRVisibilityClipper &master)
{
	gKRRenderer->SetViewport(master.GetMasterViewport());
	gKRRenderer->SetTransform(KRTRANSFORM_WORLD, {});
	gKRRenderer->SetTransform(KRTRANSFORM_PROJECTION, master.GetProjection());
	gKRRenderer->SetTransform(KRTRANSFORM_VIEW, master.GetView());
}

// What is drawn over the world must not get the look of its last scene.
void EndView(const KRVisibilityClipper &master)
{
	RestoreView(master);
	gKRRenderer->SetActiveLightEnv(nullptr);
	gKRRenderer->SetCurrentAttenuationColor({1, 1, 1, 1});
	gKRRenderer->LoadCurrentMaterialMask(nullptr);
	gKRRenderer->SetFogActive(false);
	gKRRenderer->SetLOD(1);
	gMaterialManager->SetLightmap(-1);
	gGlobalClipper = nullptr;
}
} // namespace

KRLevelContainer::KRLevelContainer(const char *name) : KRResource(KRRESOURCE_LEVELCONTAINER, name) {}

KRLevelContainer::~KRLevelContainer()
{
	RemoveAllSceneContainers();
}

// ---- Building and emptying

std::unique_ptr<KRSceneContainer> KRLevelContainer::LoadSceneRSRC(const char *name, const char *file)
{
	auto scene = std::make_unique<KRSceneContainer>(name);
	return scene->ReadAsset(file ? file : name) ? std::move(scene) : nullptr;
}

KRSceneContainer &KRLevelContainer::AddScene(std::unique_ptr<KRSceneContainer> scene)
{
	return *m_Scenes.emplace_back(std::move(scene));
}

Sky &KRLevelContainer::AddSky(std::unique_ptr<Sky> sky)
{
	return *m_Skies.emplace_back(std::move(sky));
}

void KRLevelContainer::AssociateObstacleSpacesToScenes()
{
	for (const auto &scene : m_Scenes)
		scene->AssociateObstacleSpaces();
}

void KRLevelContainer::FixPortals()
{
	for (const auto &scene : m_Scenes)
		for (PortalNode *portal : scene->GetPortals())
			portal->PlaceInWorld();
	for (const auto &scene : m_Scenes)
		scene->FixPortals();
}

void KRLevelContainer::RemoveScene(const KRSceneContainer &scene)
{
	assert(!m_bRefreshing);
	m_VisibilityList.Clear();
	if (!RemoveFrom(m_Scenes, scene))
		RemoveFrom(m_Skies, scene);
}

void KRLevelContainer::RemoveAllSceneContainers()
{
	while (!m_Scenes.empty())
		RemoveScene(*m_Scenes.front());
	while (!m_Skies.empty())
		RemoveScene(*m_Skies.front());
}

// ---- Finding

KRSceneContainer *KRLevelContainer::GetScene(const char *name) const
{
	return FindByName(m_Scenes, name);
}

KRSceneContainer *KRLevelContainer::SearchForScene(const char *name) const
{
	KRSceneContainer *scene = GetScene(name);
	return scene ? scene : FindByName(m_Skies, name);
}

KRSceneContainer *KRLevelContainer::GetSceneAt(uint32_t index) const
{
	return index < m_Scenes.size() ? m_Scenes[index].get() : nullptr;
}

KRSceneContainer *KRLevelContainer::GuessScene(KRVECTOR3 point) const
{
	const auto rank = [point](const auto &scene)
	{
		const float size = scene->GetBounds().GetRadius();
		return scene->IsWithinBounds(point) ? std::pair(0, size) : std::pair(1, -size);
	};
	return m_Scenes.empty() ? nullptr : std::ranges::min_element(m_Scenes, {}, rank)->get();
}

Node *KRLevelContainer::GetNode(const char *name) const
{
	for (const auto &scene : m_Scenes)
		if (Node *node = scene->GetNode(name))
			return node;
	return nullptr;
}

void KRLevelContainer::OperateOnAll(KRLinkListFunctor<Node> &functor)
{
	for (const auto &scene : m_Scenes)
		scene->OperateOnAll(functor);
}

// ---- Sweeps

std::optional<TRIANGLE_COLLISION_DATA> KRLevelContainer::SphereIntersectsTerrain(KRSceneContainer *scene,
                                                                                 const Sweep &sweep)
{
	Passage passage;
	return SweepTerrain(scene, sweep, passage);
}

// The terrain says through which scenes the way leads. Their nodes are then asked about all of it, not only about their
// scene's share: somebody who stands in a doorway reaches into both.
std::optional<TRIANGLE_COLLISION_DATA> KRLevelContainer::SphereIntersectsAnything(KRSceneContainer *scene,
                                                                                  const Sweep &sweep)
{
	if (scene && !(sweep.mask & SWEEP_PORTALS))
		return scene->SphereIntersectsAnything(sweep);

	Passage passage;
	const std::optional<TRIANGLE_COLLISION_DATA> terrain = SweepTerrain(scene, sweep, passage);
	std::optional<TRIANGLE_COLLISION_DATA> nearest;
	for (size_t i = 0; i < passage.count; ++i)
		KeepNearest(nearest, passage.scenes[i]->SphereIntersectsNode(sweep, NODECLASS_PORTAL));
	KeepNearest(nearest, terrain); // last, for a node wins a tie
	return nearest;
}

// ---- The frame

void KRLevelContainer::Refresh(KRAbsoluteTime time)
{
	if (std::exchange(m_bRefreshing, true))
		return; // asked for by a node's script
	m_RefreshHook.Run(time);
	for (const auto &scene : m_Scenes)
		scene->Refresh(time);
	for (const auto &sky : m_Skies)
		sky->Refresh(time);
	m_bRefreshing = false;
}

void KRLevelContainer::Render(ViewPortField &view, KRAbsoluteTime time)
{
	if (m_bRenderingDisabled)
		return;
	BaseCameraNode &camera = *view.GetCamera();
	const KRVisibilityClipper &master = m_VisibilityList.GetMasterClipper();
	gGlobalClipper = &master;
	m_VisibilityList.Build(*this, view, time);
	gVertexShaderManager->SetVertexShaderConstantVector(EYE_CONSTANT, camera.GetEyePosition());
	gVertexShaderManager->SetVertexShaderConstantVector(VIEW_CONSTANT, camera.GetViewVector());

	m_VisibilityList.Render(KRRENDER_MAIN, time);
	RestoreView(master);
	gKRRenderer->SetActiveLightEnv(nullptr);
	gParticleManager->RenderParticleGroups(ParticleManager::PARTICLE_PASS, time);
	RenderFirstPerson(camera, time);
	EndView(master);
	for (const Hook &hook : m_RenderHooks)
		hook.Run(time);
}

void KRLevelContainer::RenderFirstPerson(BaseCameraNode &camera, KRAbsoluteTime time)
{
	const bool drawsItself = camera.GetCameraType() == CAMERA_FIRST_PERSON || camera.GetCameraType() == CAMERA_DEATH;
	if (drawsItself && !gBaseApp->IsSplitScreenMode() && m_VisibilityList.Contains(camera.GetScene()))
		camera.GetScene()->RenderFirstPerson(camera, time);
}

void KRLevelContainer::RenderEverything(ViewPortField &view, KRAbsoluteTime time,
                                        const std::function<void(float)> &report)
{
	std::vector<std::pair<KRSceneContainer *, size_t>> scenes; // with what each costs, roughly
	size_t cost = 0, done = 0;
	const auto list = [&](KRSceneContainer &scene)
	{
		size_t nodes = 1;
		scene.ForEachNode([&](Node &) { ++nodes; });
		scenes.emplace_back(&scene, nodes);
		cost += 2 * nodes;
	};
	for (const auto &sky : m_Skies)
		list(*sky);
	for (const auto &scene : m_Scenes)
		list(*scene);

	KRVisibilityClipper master;
	master.CloneMasterView(view);
	for (const bool lit : {false, true})
		for (const auto &[scene, nodes] : scenes)
		{
			gGlobalClipper = &master;
			scene->RenderEverything(master, time, lit);
			EndView(master);
			done += nodes;
			report(static_cast<float>(done) / static_cast<float>(cost));
		}
	gGlobalClipper = &master;
	KRSFX::WarmUp(time);
	gRenderUtility->CoverScreenSpace(-1, {0, 0, 1, 1}, 0); // as the first look through a scope will
	EndView(master);
}
