#pragma once

#include "engine/collision/Collision.h"
#include "engine/foundation/Handle.h"
#include "engine/foundation/KRTime.h"
#include "engine/foundation/KRTypes.h"
#include "engine/scene/NodeClass.h"
#include "engine/script/CommandHandler.h"

#include <string>
#include <vector>

class Arguments;
class BaseCameraNode;
class Chunks;
class KRFile;
class KRSceneContainer;
class Mesh;
class Node;
class Record;
enum GEOMETRYDECAL_MODE : int32_t;

enum NodeFlag : uint32_t
{
	NODE_FOLLOWS_CARRIER_ROTATION = 0x1,
	NODE_ANSWERS_SWEEPS = 0x2, // without it the scene does not ask SphereIntersectsNode
	NODE_CASTS_SHADOW = 0x4,
	NODE_DELETION_PENDING = 0x8,
	NODE_REFRESH_REQUESTED = 0x20,
	NODE_MOVED = 0x40, // since the last refresh
	NODE_PAUSED = 0x80,
	NODE_STAYS_IN_CAMERA_SCENE = 0x100,
	NODE_HAS_ATTACH_DELTA = 0x200,
	NODE_VISIBLE = 0x400,
	NODE_OWNED_BY_OTHER = 0x800, // a scene that drops the node does not delete it
	NODE_SHADOW_INTERSECTS_CAMERA = 0x1000
};

// What Refresh answers.
constexpr int32_t REFRESH_DONE = 0;
constexpr int32_t REFRESH_DELETE_ME = 2;

// A node's record in a scenario: its name, then its script or its class (64 bytes each), then its chunks.
constexpr uint32_t CHUNK_NODE_FROM_SCRIPT = 0x20004;
constexpr uint32_t CHUNK_NODE_FROM_CLASS = 0x20005;
constexpr uint32_t STORED_NAME_SIZE = 64;

// What a struck node and a projectile tell the physics about their collision.
enum CollisionResponse : int32_t
{
	RESPONSE_BOUNCE = 0,
	RESPONSE_PROJECTILE_STAYS = 2,
	RESPONSE_NOTHING_MORE = 4,
	RESPONSE_SOLID = 5,
	RESPONSE_REMOVE_PROJECTILE = 6,
	RESPONSE_PUSH_RAG_DOLL = 7
};

// A blast, as the nodes in its range are told of it.
struct ShockWaveInfo
{
	KRVECTOR3 vOrigin, vDirection;
	float fForce = 0, fPanic = 0, fRange = 0;
};

// A carrier's note of one node that rides on it.
struct Attachment
{
	static constexpr int32_t NO_BONE = -1;

	Node *pNode = nullptr; // takes this note away when it leaves or dies
	int32_t nBone = NO_BONE;
};

// Root of every object that is placed in a scene: a placement, a clock of its own, and the means to ride on another
// node. Its scene owns it and refreshes it only while it moves or asks to be. The order of making is construction,
// Init, SetScene, then chunks or script words.
class Node : public CommandHandler
{
public:
	Node();
	~Node() override; // leaves carrier and scene, drops what it carries, gives the input focus back

	virtual void Init(const char *name, bool registerName);
	// A copy under the name (null: ours), moved by the offset (may be null). A class makes the target itself when
	// there is none, and hands it to its base. Null when no copy can be made.
	virtual Node *Duplicate(const char *name, const KRVECTOR3 *offset, Node *target);

	// What it is
	bool IsNodeOfType(NodeClassMask mask) const { return (m_nClassMask & mask) == mask; }
	NodeClassMask GetClassMask() const { return m_nClassMask; }
	const std::string &GetNodeFile() const { return m_sNodeFile; } // the script that made it, or empty
	void SetNodeFile(const char *script) { m_sNodeFile = script ? script : ""; }
	const std::string &GetClassName() const { return m_sClassName; } // as the factory knows it, or empty
	void SetClassName(const char *name) { m_sClassName = name; }
	Node *GetOriginatingNode() const { return m_pOriginator.Get(); } // who made, fired or owns it
	void SetOriginatingNode(Node *node) { m_pOriginator = node; }

	// Flags
	bool HasFlag(NodeFlag flag) const { return m_dwFlags & flag; }
	void SetFlag(NodeFlag flag, bool on) { m_dwFlags = on ? m_dwFlags | flag : m_dwFlags & ~flag; }
	bool IsVisible() const { return HasFlag(NODE_VISIBLE); }
	bool IsDeletionPending() const { return HasFlag(NODE_DELETION_PENDING); }
	bool OwnedByOtherNode() const { return HasFlag(NODE_OWNED_BY_OTHER); }
	bool GetShadowIntersectsCamera() const { return HasFlag(NODE_SHADOW_INTERSECTS_CAMERA); }
	void RequestRefresh() { SetFlag(NODE_REFRESH_REQUESTED, true); } // good for one refresh, so ask after the base's
	void MarkForDeletion();                                          // the scene deletes it at its next refresh
	void SetMovedFlag(bool moved);                                   // setting it marks all that it carries
	virtual void SetVisible(bool visible, bool withCarried = true);
	virtual void SetCastShadow(bool casts);

	// Placement
	static KRMATRIX RotationFromDegrees(KRVECTOR3 angles); // yaw, pitch and roll as scripts give them
	const KRMATRIX &GetTransform() const { return m_World; }
	const KRMATRIX &GetOldMatrix() const { return m_OldWorld; } // as of the last refresh
	KRVECTOR3 GetPos() const { return m_World.GetPos(); }
	virtual KRVECTOR3 GetFacingVector() const { return {}; }
	virtual void SetTransform(const KRMATRIX &world, bool movePhysics = true);
	virtual void SetPos(KRVECTOR3 position, bool movePhysics = true);
	void Move(KRVECTOR3 offset);
	void SetX(float x) { SetCoordinate(0, x); } // these three do not tell the physics
	void SetY(float y) { SetCoordinate(1, y); }
	void SetZ(float z) { SetCoordinate(2, z); }
	void Place(const KRMATRIX &world);              // a jump: it crosses no portal on the way
	void ResetOldMatrix() { m_OldWorld = m_World; } // makes a jump of the moves since the last refresh
	float GetBSRadius() const { return m_fBSRadius; }
	void SetBSRadius(float radius) { m_fBSRadius = radius; }
	virtual bool InRadius(KRVECTOR3 point, float radius) const;

	// Scene
	KRSceneContainer *GetScene() const { return m_pScene; }
	virtual void SetScene(KRSceneContainer *scene); // with all that it carries; null for none
	virtual void CheckPortalCrossing();
	bool IsInsideWorld(float maxHeight); // whether there is ground below; may move it to the scene that has it

	// Riding on another node. Angles are yaw, pitch and roll in degrees; without "orient" only the offset point is
	// carried. A null carrier detaches, and one that this node carries itself is refused.
	virtual void Attach(Node *carrier, KRVECTOR3 offset = {}, bool orient = true, KRVECTOR3 angles = {});
	virtual void AttachToBone(Node *carrier, int32_t bone, KRVECTOR3 offset = {}, bool orient = true,
	                          KRVECTOR3 angles = {});
	virtual void DetachFrom();
	void RemoveAllAttachments();
	void SetAttachDeltaMat(const KRMATRIX *delta); // between the offset and the carrier; null for none
	Node *GetCarrier() const { return m_pCarrier; }
	const KRMATRIX &GetAttachOffset() const { return m_AttachOffset; }
	const std::vector<Attachment> &GetAttachments() const { return m_Attachments; }
	const Attachment *FindAttachment(const Node *carried) const;
	virtual int32_t FindBoneIDByName(const char *) const { return Attachment::NO_BONE; }
	virtual KRMATRIX GetAttachmentMatrix(int32_t) const { return m_World; } // what a node on that bone rides on

	// Once a frame, from the scene: NeedRefresh, then UpdateNodeTime, then Refresh
	virtual bool NeedRefresh() const { return m_dwFlags & (NODE_MOVED | NODE_REFRESH_REQUESTED); }
	bool UpdateNodeTime(KRAbsoluteTime now); // false while paused, and when it has had that time
	virtual int32_t Refresh(KRAbsoluteTime now);
	void UpdateOldMatrix();
	void RefreshAttachedNodes(KRAbsoluteTime now); // places THIS node on its carrier

	// Its clock
	KRScaledTime GetNodeTime() const { return m_tNode; }
	KRAbsoluteTime GetLastUpdateTime() const { return m_tLastUpdate; }
	float GetFrameSeconds() const { return m_fFrameSeconds; } // of the last step, before the time scale
	float GetTimeScale() const { return m_fTimeScale; }
	virtual void SetTimeScale(float scale); // only above 0
	virtual void PauseNode(bool pause, bool withCarried = true);
	uint16_t GetRefreshCount() const { return m_nRefreshCount; } // 0 only before the first
	void ResetRefreshCount() { m_nRefreshCount = 0; }

	// Drawing. The time is the system's, which drives the materials.
	virtual void Render(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time);
	virtual void Transform(); // hands the renderer its world matrix
	virtual void RenderGeometry(BaseCameraNode *, uint32_t, KRAbsoluteTime) {}
	// The light that reaches it; false, and zeros, for none.
	virtual bool CalculateAveragePointLight(KRVECTOR3 *position, KRCOLORVALUE *color, float *range);
	const KRCOLORVALUE &GetMaterialColor() const { return m_MaterialColor; }
	void SetMaterialColor(const KRCOLORVALUE &color) { m_MaterialColor = color; }
	float GetDetailFactor() const { return m_fDetail; } // 0..1, from the scene by the camera's distance
	void SetDetailFactor(float detail) { m_fDetail = detail; }
	uint32_t GetLastRenderedFrame() const { return m_dwLastRenderedFrame; }

	// Being hit. A class answers a sweep only when the mask shares a bit with its sphere-intersect flags.
	virtual std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsNode(const Sweep &sweep);
	uint32_t GetSphereIntersectFlags() const { return m_dwSphereIntersectFlags; }
	void SetSphereIntersectFlags(uint32_t flags) { m_dwSphereIntersectFlags = flags; }
	// The other is null for terrain. The contact tells of the one that was struck, to both.
	virtual CollisionResponse HandleCollision(Node *other, const TRIANGLE_COLLISION_DATA &contact, float *impulse);
	virtual void ApplyShockWave(const ShockWaveInfo &) {}
	virtual void ApplyExplosionForce(const ShockWaveInfo &, float) {} // with its distance from the blast
	virtual void AddGeometryDecal(Mesh *, int32_t, GEOMETRYDECAL_MODE, const KRMATRIX &) {} // for those that bear marks
	float GetMass() const { return m_fMass; }
	virtual void ReportArrival(Node *) {} // somebody has reached the place that this node sent him to

	// The level editor
	virtual bool ClickedOnSubItem(KRVECTOR3, KRVECTOR3) { return false; }
	virtual void SubItemDrag(KRVECTOR3, KRVECTOR3) {}
	virtual void Stretch(KRVECTOR3) {}
	virtual void HandleEditorDeletion() {}

	// Its record in a scenario (NodeRecord.cpp). A class lists its fields in ListChunks, after its base's.
	// The bytes written: none for a node without script and class name. A null class name means its own.
	virtual uint32_t SaveScenario(KRFile *file, const char *className = nullptr);
	void LoadScenarioChunks(KRFile &record); // all from the position on; then FinishLoading
	virtual void ListChunks(Chunks &chunks);
	virtual void FinishLoading() {} // checks what the chunks brought, and makes what follows from it

	// Checkpoints. A class that keeps anything lists it in ListSnapshot; one that keeps nothing leaves no trace in a
	// save.
	void SnapshotSave(bool withHeader) override;
	void SnapshotRestart() override;
	virtual void ListSnapshot(Record &) {}

	// Scripts (NodeScript.cpp)
	uint32_t GetCommandHandlerType() const override { return FourCC("Node"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
	int32_t GetConsoleVariable(const char *name, Variable *variable) override;

protected:
	const char *GetNameForCopy(const char *wish) const { return wish && *wish ? wish : GetName(); }
	// For SphereIntersectsNode: names this node as what was hit.
	std::optional<TRIANGLE_COLLISION_DATA> AsHit(std::optional<TRIANGLE_COLLISION_DATA> contact);
	std::optional<TRIANGLE_COLLISION_DATA> SweepOwnSphere(const Sweep &sweep, float ownRadius); // around the position

	NodeClassMask m_nClassMask = NODECLASS_NODE; // each constructor adds its bit
	KRMATRIX m_World;
	float m_fMass = 0;
	float m_fTimeScale = 1;

private:
	void SetCoordinate(int axis, float value);
	void ListPlacement(Chunks &chunks);
	void ListColor(Chunks &chunks);
	void ListCarrier(Chunks &chunks);
	bool Mount(Node *carrier, int32_t bone, KRVECTOR3 offset, bool orient, KRVECTOR3 angles);
	template <class Visit>
	void ForEachCarried(Visit visit);
	bool Carries(const Node &node) const; // directly or not

	KRSceneContainer *m_pScene = nullptr;
	KRMATRIX m_OldWorld;
	float m_fBSRadius = 0.1f;
	uint32_t m_dwFlags = NODE_FOLLOWS_CARRIER_ROTATION | NODE_ANSWERS_SWEEPS | NODE_REFRESH_REQUESTED | NODE_MOVED;
	uint32_t m_dwSphereIntersectFlags = 1;

	Node *m_pCarrier = nullptr; // which clears this when it dies
	std::vector<Attachment> m_Attachments;
	KRMATRIX m_AttachOffset, m_AttachDelta;

	KRAbsoluteTime m_tLastUpdate;
	KRScaledTime m_tNode;
	float m_fFrameSeconds = 0;
	uint16_t m_nRefreshCount = 0;

	KRCOLORVALUE m_MaterialColor{1, 1, 1, 1};
	float m_fDetail = 0;
	uint32_t m_dwLastRenderedFrame = 0;

	std::string m_sNodeFile, m_sClassName;
	Handle<Node> m_pOriginator;
};
