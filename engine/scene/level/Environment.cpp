/*
 * Keeps the loaded level from its making to its end, and with it the nodes, fog and ambient light.
 * Each frame Refresh moves the world on, and Render then draws it once for each view that asks.
 * New nodes pass through Adopt, which finds them a scene or notes them down as homeless.
 * DumpEnvironment and the destructor both empty the level through EmptyLevel, but only the dump
 * also silences the sound and cleans the managers.
 */
#include "engine/scene/level/Environment.h"

#include "engine/app/BaseApp.h"
#include "engine/audio/DSPCache.h"
#include "engine/audio/KRAudioManager.h"
#include "engine/files/KRBDI.h"
#include "engine/files/KRFile.h"
#include "engine/foundation/Complaint.h"
#include "engine/render/materials/MaterialManager.h"
#include "engine/scene/NodeFactory.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/scene/cameras/CameraManager.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/scene/level/PortalNode.h"
#include "engine/scene/lights/LightManager.h"
#include "engine/scene/lights/LightNode.h"
#include "engine/script/TimeManager.h"
#include "engine/settings/KRPreferences.h"
#include "platform/wii/VibrationSystem.h"

#include <utility>

Environment *gEnvironment = nullptr;

namespace
{
// Audio manager and sample cache may be absent, the vibration system may not. Sounds stop before
// the cache is flushed, so that none is left playing from it.
void SilenceLevel()
{
	if (gAudioManager)
	{
		gAudioManager->StopAllSounds(!gAudioManager->IsMenuMusicEnabled());
		gAudioManager->SetEnvironment(0);
		gAudioManager->SetReverb(0);
		gAudioManager->ResetVolumeScalar();
	}
	if (gDSPCache)
		gDSPCache->Flush();
	gpVibration->StopAll();
}
} // namespace

Environment::Environment()
    : m_pLevel(std::make_unique<KRLevelContainer>()), m_bDetails(gPreferences.GetPref(PREF_VIDEO, PREF_VIDEO_DETAILS))
{
	if (gKRRenderer)
		gKRRenderer->ClearProjectionViewMatrix();
	RegisterAs("env");
	gCommander->SetWorld(this);
	gEnvironment = this;
}

// The application has dumped the level by now, while its managers still stood. A tool has none to empty.
Environment::~Environment()
{
	// Comes before the global pointer is cleared, so nodes that are destroyed here can still reach
	// the environment.
	EmptyLevel();
	gEnvironment = nullptr;
	if (gCommander)
		gCommander->SetWorld(nullptr);
}

// ---- The level

int32_t Environment::LoadScenario(const char *, uint32_t, bool dumpFirst)
{
	if (dumpFirst)
		DumpEnvironment();
	// Holds even when the old level was not dumped: the level counts as inactive until
	// SetLevelActive turns it on again. Nothing is read here; that is left to a derived class.
	m_bLevelActive = false;
	return 0;
}

int32_t Environment::SaveScenario(const char *, const KRStringList *, uint32_t)
{
	return 1;
}

void Environment::DumpEnvironment()
{
	m_bLevelActive = false;
	m_bFogExists = false;
	SilenceLevel();
	EmptyLevel();
	// Cleaned last, when the nodes that could still use the managers are gone.
	if (gBaseApp)
		gBaseApp->CleanManagers();
}

void Environment::EmptyLevel()
{
	m_pCurrentNode = nullptr;
	m_pLevel->RemoveAllSceneContainers();
	// The list is emptied before the loop, so a node's destructor cannot disturb the walk. Handles
	// that have gone null are passed over, and a node with an owner is left to that owner.
	for (const Handle<Node> &node : std::exchange(m_NodesWithoutScene, {}))
		if (node && !node.Get()->OwnedByOtherNode())
			delete node.Get();
	// Assets are let go only after the nodes that may point into them.
	m_pResidentData.reset();
	KRBDI::BinaryDataReleaseAllShares();
}

void Environment::RemoveScene(const char *name)
{
	const KRSceneContainer *scene = m_pLevel->SearchForScene(name);
	if (!scene)
		return;
	// Has to be found out before the removal, because afterwards the scene can no longer be
	// compared with the camera's.
	const bool heldCamera = gCamera && gCamera->GetScene() == scene;
	m_pLevel->RemoveScene(*scene);
	// The camera moves to the first scene left. If none is left, it is not moved.
	if (KRSceneContainer *first = m_pLevel->GetSceneAt(0); first && heldCamera)
		gCamera->JumpTo(first->GetMatrix(), first);
}

bool Environment::WriteSceneInfo() const
{
	std::string scenes, links;
	for (const auto &scene : m_pLevel->GetScenes())
	{
		scenes += scene->GetResourceName() + '\n';
		// A portal "door" from "hall" to "yard" gives a line with these three names, parted by
		// arrows and tabs. One that leads nowhere ends in NULL.
		for (const PortalNode *portal : scene->GetPortals())
			links += scene->GetResourceName() + "->\t\t" + portal->GetStoredName() + "->\t\t" +
			         (portal->GetSceneBehind() ? portal->GetSceneBehind()->GetResourceName() : "NULL") + '\n';
	}
	KRFile file("SceneInfo.txt", "w");
	file.WriteString(("<scenes>\n" + scenes + "</scenes>\n<portallinks>\n" + links + "</portallinks>\n").c_str());
	// Closing counts as part of writing, so a failure that shows only then is reported too.
	return (file.IsValid() && file.Close()) || Complain("SceneInfo.txt", "was not written");
}

// ---- The frame

void Environment::Refresh(const KRAbsoluteTime &now)
{
	gMaterialManager->Refresh(now);
	m_pLevel->Refresh(now);
	// Cameras come after the level, so they follow nodes to where this frame has put them.
	gCameraManager->Refresh(now);
}

void Environment::Render(ViewPortField &view)
{
	++gdwFrameCount;
	// By the system's clock, so that textures go on moving behind the pause menu.
	m_pLevel->Render(view, KRAbsoluteTime(gTimeManager->GetSystemTime().GetValue()));
}

// ---- Nodes

Node *Environment::AddNode(const char *className, const char *name, KRSceneContainer *scene)
{
	// Without an application, as in a tool, only the registered classes can be made.
	Node *node = gBaseApp ? gBaseApp->CreateNodeOfType(className) : CreateRegisteredNode(className);
	if (!node)
		return nullptr;
	node->Init(name, true);
	Adopt(*node, scene);
	return node;
}

LightNode *Environment::AddLight(const char *kind, const char *name, KRSceneContainer *scene)
{
	LightNode *light = gLightManager ? gLightManager->AcquireLight(kind, name) : nullptr;
	if (light)
		Adopt(*light, scene);
	return light;
}

// A given scene comes first, then the camera's, then the first of the level. If there is none at
// all, the node goes on the list that EmptyLevel clears, since no scene would delete it.
void Environment::Adopt(Node &node, KRSceneContainer *scene)
{
	if (!scene)
		scene = gCamera && gCamera->GetScene() ? gCamera->GetScene() : m_pLevel->GetSceneAt(0);
	node.SetScene(scene);
	if (!scene)
		m_NodesWithoutScene.emplace_back(&node);
}

Node *Environment::GetCurrentNode() const
{
	return m_pCurrentNode.Get();
}

void Environment::SetCurrentNode(Node *node)
{
	m_pCurrentNode = node;
}

std::optional<TRIANGLE_COLLISION_DATA> Environment::SphereIntersectsAnything(KRSceneContainer *scene,
                                                                             const Sweep &sweep)
{
	return m_pLevel->SphereIntersectsAnything(scene, sweep);
}

std::optional<TRIANGLE_COLLISION_DATA> Environment::SphereIntersectsTerrain(KRSceneContainer *scene, const Sweep &sweep)
{
	return m_pLevel->SphereIntersectsTerrain(scene, sweep);
}

// ---- What all scenes are drawn with

void Environment::SetFogDistances(float start, float end)
{
	// Equal distances would leave a fog range without length, so the earlier pair stays.
	if (start == end)
		return;
	m_Fog.start = start;
	m_Fog.end = end;
}

LightNode *Environment::GetAmbientLight() const
{
	return m_pAmbientLight.Get();
}

void Environment::SetAmbientLight(LightNode *light)
{
	m_pAmbientLight = light;
}
