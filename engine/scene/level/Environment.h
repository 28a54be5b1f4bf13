#pragma once

#include "engine/collision/Collision.h"
#include "engine/foundation/Handle.h"
#include "engine/foundation/KRTime.h"
#include "engine/render/KRRenderer.h"
#include "engine/script/Commander.h"

#include <memory>
#include <optional>
#include <vector>

class Arguments;
class KRBDI;
class KRLevelContainer;
class KRSceneContainer;
class KRStringList;
class LightNode;
class ViewPortField;

// The world object ("env"): it owns the loaded level, makes nodes by the name of their class, and holds what all
// scenes are drawn with. Words that it does not know go to the node made last, which is how node scripts work. The game
// derives its own, which reads and writes scenarios.
class Environment : public CommandHandler, public ScriptWorld
{
public:
	static constexpr uint32_t ALL_SECTIONS = 0xFFFFFFFF;

	Environment();
	~Environment() override;

	// The level
	KRLevelContainer &GetLevel() const { return *m_pLevel; }
	// 0 when it was read, 1 when it cannot be opened.
	virtual int32_t LoadScenario(const char *name, uint32_t sections = ALL_SECTIONS, bool dumpFirst = true);
	// 1 when it was written. With a list of names, only the scenes and skies that stand in it.
	virtual int32_t SaveScenario(const char *name, const KRStringList *names = nullptr,
	                             uint32_t sections = ALL_SECTIONS);
	void DumpEnvironment();                               // unloads it, and empties the managers
	bool IsLevelActive() const { return m_bLevelActive; } // from the end of loading until then
	void SetLevelActive(bool on) { m_bLevelActive = on; }
	void RemoveScene(const char *name); // or a sky
	bool WriteSceneInfo() const;        // scenes and portal links, into "SceneInfo.txt"

	// The frame
	virtual void Refresh(const KRAbsoluteTime &now); // unless the game is paused
	void Render(ViewPortField &view);

	// Nodes, which then belong to their scene. Without a scene they go to the camera's, else to the level's first.
	Node *AddNode(const char *className, const char *name, KRSceneContainer *scene = nullptr); // null for no such class
	LightNode *AddLight(const char *kind, const char *name, KRSceneContainer *scene = nullptr);
	Node *GetCurrentNode() const;
	void SetCurrentNode(Node *node);

	// Sweeps: see the level's
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsAnything(KRSceneContainer *scene, const Sweep &sweep);
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsTerrain(KRSceneContainer *scene, const Sweep &sweep);

	// What all scenes are drawn with
	bool GetFogExists() const { return m_bFogExists; }
	void SetFogExists(bool exists) { m_bFogExists = exists; }
	const KRFOG &GetFog() const { return m_Fog; }
	void SetFogColor(uint32_t color) { m_Fog.color = color; }
	void SetFogDistances(float start, float end); // two equal ones change nothing
	LightNode *GetAmbientLight() const;
	void SetAmbientLight(LightNode *light);
	ViewPortField *GetNightVisionView() const { return m_pNightVisionView; }
	void SetNightVisionView(ViewPortField *view) { m_pNightVisionView = view; } // only while that view is drawn
	bool WantsDetails() const { return m_bDetails; }                            // what only decorates

	// For scripts: EnvironmentScript.cpp
	CommandHandler *GetFocusHandler() override;
	CommandHandler *GetCameraHandler() override;
	void BeginNode(const char *name) override;
	Node *FinishNode(const char *script) override;
	void MoveToScene(Node &node, const char *scene) override;

	uint32_t GetCommandHandlerType() const override { return FourCC("Envi"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

protected:
	std::unique_ptr<KRBDI> m_pResidentData; // assets that stay in memory as long as the level

private:
	void AddNodeFromScript(Arguments in);
	std::string NameOrPending(const std::string &name) const { return name.empty() ? m_sPendingNodeName : name; }
	std::optional<int32_t> RunNodeWord(const char *word, Arguments in);
	void Adopt(Node &node, KRSceneContainer *scene);
	void EmptyLevel();

	std::unique_ptr<KRLevelContainer> m_pLevel;
	Handle<Node> m_pCurrentNode;
	std::vector<Handle<Node>> m_NodesWithoutScene; // made while there was none; ours unless they have found one
	std::string m_sPendingNodeName;                // of the node script that runs
	Handle<LightNode> m_pAmbientLight;
	ViewPortField *m_pNightVisionView = nullptr;
	KRFOG m_Fog;
	bool m_bFogExists = false;
	bool m_bLevelActive = false;
	const bool m_bDetails;
};

extern Environment *gEnvironment;
inline uint32_t gdwFrameCount = 0; // views drawn since the level was loaded
inline bool gEditor = false;       // set by the tools that build levels: markers exist, navigation can be changed
inline bool gNoGui = false;        // set by tools that show nothing: effects and lights rest
