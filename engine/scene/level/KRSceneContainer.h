#pragma once

#include "engine/collision/Collision.h"
#include "engine/files/KRResource.h"
#include "engine/foundation/Handle.h"
#include "engine/foundation/KRBoundingBox.h"
#include "engine/foundation/KRLinkList.h"
#include "engine/foundation/KRTime.h"
#include "engine/render/LightEnvironment.h"
#include "engine/scene/NodeClass.h"
#include "engine/scene/level/Hook.h"
#include "engine/scene/level/KRVisibility.h"

#include <array>
#include <memory>
#include <vector>

class BaseCameraNode;
class Chunks;
class GeometryDecal;
class KRStringList;
class KRZone;
class Mesh;
class Node;
class OBBTree;
class PortalNode;
class WalkingSpace;
struct ShockWaveInfo;
enum GEOMETRYDECAL_MODE : int32_t;

// The colours and masks that a scene is drawn with.
struct SceneLook
{
	using MaterialMask = std::array<uint32_t, 14>; // by type of material; one with all the cleared flags is not drawn

	SceneLook();
	void ShowGlows(bool show);                  // those of lamps and the shafts of their light
	void SetLighting(bool on, KRVECTOR4 color); // the switch of a room: glows, the lights' colour and the note

	KRVECTOR4 vNodeAmbient, vZoneAmbient;
	KRVECTOR4 vLightMapAttenuation{0, 1, 0, 0};
	KRVECTOR4 vAttenuationColor{1, 1, 1, 1};
	MaterialMask zoneMask, nodeMask;
	bool bFogEnabled = true;
	bool bLightingOn = true; // only the game reads it
};

// The caller's room for the answer to a search, which only appends.
struct NodeList
{
	Node **items = nullptr;
	int32_t capacity = 0;
	int32_t count = 0;
};

// One scene of a level, such as a street or a room: static geometry, the portals to its neighbours, terrain to collide
// with, and the nodes that are in it. The static part is an asset of kind "scc"; the rest comes from the scenario.
class KRSceneContainer : public KRResource, public Mortal
{
public:
	static constexpr uint32_t CHUNK_SCENE = 0x10001; // its section of a scenario
	static constexpr uint32_t DECAL_LISTS = 2;
	static constexpr float NO_TERRAIN = -1e9f; // the height where there is none

	explicit KRSceneContainer(const char *name = nullptr);
	~KRSceneContainer() override; // deletes the nodes, but for those that another owns

	// Files: KRSceneContainerFiles.cpp
	// A damaged scene keeps what was whole, says so in the log and answers false.
	bool Read(KRResourceFile *file) override;
	bool Write(KRResourceFile *file) override;
	bool ReadAsset(const char *name);           // false only when there is none
	virtual void LoadScenario(KRFile &section); // what follows the name, to the end of the file
	// The whole section. With a list of names, only a scene that stands in it is written.
	virtual void SaveScenario(KRFile &file, const KRStringList *names = nullptr);

	// What it is made of: KRSceneContainer.cpp
	void AddZone(std::unique_ptr<KRZone> zone);
	void AddTerrain(std::unique_ptr<OBBTree> tree);
	// The corners are in the portal's own space, around its origin, and the matrix places it in the scene. Seen from
	// inside this scene the corners run clockwise: the face's normal points out of it.
	PortalNode &AddPortal(const char *name, const std::array<KRVECTOR3, 4> &corners, const KRMATRIX &matrix);
	void FixPortals(); // links each to its opposite face
	const std::vector<std::unique_ptr<KRZone>> &GetZones() const { return m_Zones; }
	const std::vector<std::unique_ptr<OBBTree>> &GetTerrain() const { return m_Terrain; }
	const std::vector<PortalNode *> &GetPortals() const { return m_Portals; }
	const KRBoundingBox &GetBounds() const { return m_Bounds; } // in the scene's own space
	bool IsWithinBounds(KRVECTOR3 point) const;

	// Its place in the level
	void SetMatrix(const KRMATRIX &matrix, bool moveNodes);
	const KRMATRIX &GetMatrix() const { return m_Matrix; }
	const KRMATRIX &GetInverseMatrix() const { return m_InverseMatrix; }

	// Its nodes. They come and go by their own SetScene, which alone calls the first two.
	void AddNode(Node &node) { m_Nodes.Append(&node); }
	void RemoveNode(Node &node);
	const KRLinkList<Node> &GetNodes() const { return m_Nodes; }
	void OperateOnAll(KRLinkListFunctor<Node> &functor) { m_Nodes.OperateOnAll(functor); }
	template <class Visit>
	void ForEachNode(Visit visit); // which may delete any node, or move it to another scene
	void AdjustVisibilityDistances(float distance);

	// Marks on the terrain; the oldest of a full list goes
	void AddGeometryDecal(Mesh *mesh, int32_t material, GEOMETRYDECAL_MODE mode, const KRMATRIX &matrix, uint32_t list);
	void RemoveDecals();
	size_t CountDecals(uint32_t list) const { return m_Decals.at(list).size(); }

	// The AI's floors
	void AssociateObstacleSpaces(); // those that the scenario has named
	bool LoadObstacleRSRC(const char *mesh);
	const std::vector<WalkingSpace *> &GetObstacleSpaces() const { return m_ObstacleSpaces; }

	// The frame
	void Refresh(KRAbsoluteTime now);
	void SetRefreshCallback(KRCallback *callback) { m_RefreshHook.Set(callback); } // null for none
	void SetVisibilityBuildCallback(KRCallback *callback) { m_VisibilityBuildHook.Set(callback); }

	// A view: KRSceneContainerDrawing.cpp
	void PrepareVisibility(KRAbsoluteTime time) { m_VisibilityBuildHook.Run(time); }
	void BuildVisibility(float key);
	void RenderTerrain(uint32_t pass, KRAbsoluteTime time); // as far as it hides what lies behind it
	void Render(uint32_t pass, KRAbsoluteTime time);        // all the rest, when every scene's terrain has been drawn
	static void RenderNode(Node &node, BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time);
	void RenderFirstPerson(BaseCameraNode &camera, KRAbsoluteTime time);
	// Draws all of it once, so that no later frame has to wait for a texture or a shader. Materials have other shaders
	// with a lamp in view, and again others in the flash of a shot.
	void RenderEverything(const KRVisibilityClipper &view, KRAbsoluteTime time, bool lit);
	virtual void SetDetail(float) {}
	KRVisibilityClipper &GetClipper() { return m_Clipper; } // as the last view that reached the scene left it
	const KRVisibilityClipper &GetClipper() const { return m_Clipper; }
	const std::vector<Node *> &GetVisibleNodes() const { return m_VisibleNodes; }
	KRLightEnv &GetLights() { return m_Lights; }
	// The light at a point near a portal, blended with that behind it. False, with nothing written, farther away.
	bool CalculatePortalBoundaryPointLight(KRVECTOR3 point, const PortalNode *portal, KRVECTOR3 *position,
	                                       KRCOLORVALUE *colour, float *range);

	// Questions: KRSceneContainerQueries.cpp
	Node *GetNode(const char *name) const; // ignoring case; null when there is none
	// With a depth of 0 the neighbours are searched too.
	void BuildNodeListInSphere(KRVECTOR3 centre, float radius, NodeList *list, NodeClassMask include,
	                           NodeClassMask exclude, int32_t depth, bool matchAny, bool destructibleOnly);
	// Sweeps within this scene. The level's go on behind a portal.
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsNode(const Sweep &sweep, NodeClassMask leaveOut = 0);
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsTerrain(const Sweep &sweep);
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsAnything(const Sweep &sweep);
	KRSceneContainer *FollowThroughPortal(KRVECTOR3 start, KRVECTOR3 move); // where a short way from here ends
	bool GetTerrainHeight(KRVECTOR3 point, float *height);                  // from a little above the point downwards
	bool OBBTreeIntersectsTerrain(const OBBTree &tree, const KRMATRIX &matrix);
	WalkingSpace *GetObstacleSpace(KRVECTOR3 point) const;              // the floor that one stands on there, or null
	int32_t GetObstacleSpaceID(KRVECTOR3 point) const;                  // or -1
	bool ApplyShockWave(const ShockWaveInfo &wave, uint32_t depth = 0); // false when it does not reach the scene

	SceneLook m_Look;

protected:
	bool IsListed(const KRStringList *names) const; // also when there is no list
	bool m_bBehindEverything = false;               // drawn at the far end of the depth buffer, whatever its size

private:
	friend class PortalNode;
	friend class WalkingSpace;

	bool ReadZones(KRResourceFile *file);
	bool ReadPortals(KRResourceFile *file);
	void LoadTerrain(const std::string &name);
	void ListChunks(Chunks &chunks);
	void LoadNode(KRFile &record, bool fromScript);
	Node *CreateNodeOfClass(const char *className, const char *name);

	void ChooseNodes();
	void UseScene();
	void UseLook();
	void RenderZones(uint32_t pass, KRAbsoluteTime time);
	void UseNodeLook();
	void RenderNodes(uint32_t pass, KRAbsoluteTime time);
	void RenderDecals(uint32_t pass, KRAbsoluteTime time);
	std::vector<KRSceneContainer *> GetNeighbours() const; // each once

	std::vector<std::unique_ptr<KRZone>> m_Zones;
	std::vector<std::unique_ptr<OBBTree>> m_Terrain;
	KRLinkList<Node> m_Nodes;            // ours, unless they say that another owns them
	std::vector<PortalNode *> m_Portals; // among the nodes
	std::array<std::vector<std::unique_ptr<GeometryDecal>>, DECAL_LISTS> m_Decals; // the oldest first
	std::vector<WalkingSpace *> m_ObstacleSpaces;
	std::vector<uint32_t> m_PendingSpaces; // ids from the scenario, until their owner has loaded them
	KRMATRIX m_Matrix, m_InverseMatrix;
	KRBoundingBox m_Bounds;
	KRVECTOR4 m_vStoredZoneAmbient; // as the scenario gave it, so that saving loses no bit
	Hook m_RefreshHook, m_VisibilityBuildHook;

	// Of the last view
	KRVisibilityClipper m_Clipper;
	KRLightEnv m_Lights;
	std::vector<Node *> m_VisibleNodes; // in the order of drawing; null where one has left since
};

template <class Visit>
void KRSceneContainer::ForEachNode(Visit visit)
{
	for (KRLinkListIterator<Node> walk(&m_Nodes, m_Nodes.GetFirstItem()); walk.GetObject(); walk.GetNext())
		visit(*walk.GetObject());
}
