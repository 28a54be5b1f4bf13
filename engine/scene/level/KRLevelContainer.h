#pragma once

#include "engine/collision/Collision.h"
#include "engine/files/KRResource.h"
#include "engine/foundation/KRLinkList.h"
#include "engine/scene/level/Hook.h"
#include "engine/scene/level/KRVisibility.h"

#include <functional>
#include <memory>
#include <vector>

class BaseCameraNode;
class Node;
class Sky;

// The loaded level: its scenes, joined by portals, and the skies behind them. All share the world's coordinates. The
// environment has the one object, which each scenario fills anew.
class KRLevelContainer : public KRResource
{
public:
	explicit KRLevelContainer(const char *name = nullptr);
	~KRLevelContainer() override;

	// A level has no file of its own: the scenario and the scenes' files describe it.
	bool Read(KRResourceFile *) override { return false; }
	bool Write(KRResourceFile *) override { return false; }

	// Building and emptying
	// From the "scc" asset of the file's name, or else of its own; null when there is none. It is not yet added.
	static std::unique_ptr<KRSceneContainer> LoadSceneRSRC(const char *name, const char *file = nullptr);
	KRSceneContainer &AddScene(std::unique_ptr<KRSceneContainer> scene);
	Sky &AddSky(std::unique_ptr<Sky> sky);
	void AssociateObstacleSpacesToScenes();
	void FixPortals(); // when all scenes are there: brings their portals into the world and links them
	void RemoveScene(const KRSceneContainer &scene); // or a sky
	void RemoveAllSceneContainers();

	// Finding; names ignore case, and what is not there is null
	const std::vector<std::unique_ptr<KRSceneContainer>> &GetScenes() const { return m_Scenes; }
	const std::vector<std::unique_ptr<Sky>> &GetSkies() const { return m_Skies; }
	KRSceneContainer *GetScene(const char *name) const;
	KRSceneContainer *SearchForScene(const char *name) const; // among the skies too
	KRSceneContainer *GetSceneAt(uint32_t index) const;
	// Of a point that did not come there through the portals: the smallest scene around it, else the largest of all.
	KRSceneContainer *GuessScene(KRVECTOR3 point) const;
	Node *GetNode(const char *name) const;
	void OperateOnAll(KRLinkListFunctor<Node> &functor);

	// Sweeps from a scene on. With the flag for portals they go on in the scene behind each that they pass.
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsAnything(KRSceneContainer *scene, const Sweep &sweep);
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsTerrain(KRSceneContainer *scene, const Sweep &sweep);

	// The frame
	void Refresh(KRAbsoluteTime time);
	bool IsRefreshing() const { return m_bRefreshing; } // then no scene may be removed
	void Render(ViewPortField &view, KRAbsoluteTime time);
	// Unseen, while loading: see the scene's. Whenever it reports how far it is, from 0 to 1, frames may be drawn.
	void RenderEverything(ViewPortField &view, KRAbsoluteTime time, const std::function<void(float)> &report);
	void DisableRendering(bool disable) { m_bRenderingDisabled = disable; }
	const KRVisibilityList &GetVisibilityList() const { return m_VisibilityList; } // of the last view
	void SetRefreshCallback(KRCallback *callback) { m_RefreshHook.Set(callback); }
	void AddRenderCallback(KRCallback &callback) { m_RenderHooks.emplace_back(&callback); }

private:
	void RenderFirstPerson(BaseCameraNode &camera, KRAbsoluteTime time);

	std::vector<std::unique_ptr<KRSceneContainer>> m_Scenes;
	std::vector<std::unique_ptr<Sky>> m_Skies;
	KRVisibilityList m_VisibilityList;
	Hook m_RefreshHook;
	std::vector<Hook> m_RenderHooks;
	bool m_bRenderingDisabled = false;
	bool m_bRefreshing = false;
};

extern const KRVisibilityClipper *gGlobalClipper; // the whole view that is being drawn, else null
