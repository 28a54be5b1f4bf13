#pragma once

#include "engine/scene/BoneNode.h"
#include "game/ai/navigation/Outline.h"
#include "game/ai/places/PointTable.h"

#include <array>

class DoorNode;
class TakeDownNode;

// Where a soldier stands while his squad takes a room: in the stack before the door, or at his place beyond it.
struct TakeDownPoint : PlacedPoint
{
	KRVECTOR3 direction;    // of a go-to point: where he looks on arriving
	bool hingeSide = false; // these two are the squad's, after CalculateGoToPointSides
	bool assigned = false;
	Handle<TakeDownNode> marker;
};

// An opening in a wall ("doorway"), perhaps with a door that swings and can be locked. The node stands at the foot of
// the hinge, and the opening reaches from there against its facing vector. Paths cross a door by nodes of its own, and
// a squad finds here the points from which it takes the room behind.
class DoorwayNode : public BoneNode
{
public:
	using Corners = std::array<KRVECTOR3, 4>;     // foot and head of the far post, head and foot of the hinge
	static constexpr int32_t POINTS_PER_SIDE = 4; // of each kind; those of side 1 are numbered after those of side 0

	DoorwayNode();
	~DoorwayNode() override;

	// The opening
	Corners GetDoorPoints() const;
	OutlineEdge GetDoorLine() const; // on the floor plan, from the far post to the hinge
	OutlineEdge GetLeafLine() const; // likewise, from the hinge to the end of the open leaf; a point while it is shut
	KRVECTOR3 GetFacingVector() const override { return m_World.GetRow(1); }
	float GetAABBRadius() const override { return GetBSRadius(); }
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsNode(const Sweep &sweep) override; // as a ray

	// The door
	void OpenOrCloseDoor(bool open); // nothing while it is locked
	void OpenOrCloseDoor() { OpenOrCloseDoor(IsShut()); }
	bool HasDoor() const { return m_bHasDoor; }
	float GetCurrentAngle() const { return m_fAngle; } // degrees
	bool IsShut() const { return m_fAngle == 0; }
	bool IsLocked() const { return m_bLocked; }
	void SetLocked(bool locked) { m_bLocked = locked; }
	bool IsPassable() const { return m_fBarredFor == 0; }
	void SetImpassable(); // for paths, while a grenade goes in: until it has shut again, or that is surely over
	void SetPassable() { m_fBarredFor = 0; }
	bool BarsTheWay() const { return IsShut() || !IsPassable(); } // nobody walks straight through
	DoorNode *GetDoor() const { return m_pDoor.get(); }           // null without one
	void MakeDoor();                                              // anew

	// Taking the room: DoorwayNodeTakeDown.cpp. Side 1 is where the take-down facing vector points.
	int32_t GetCurrentSide(KRVECTOR3 position) const;
	int32_t GetCurrentTakeDownPoint(int32_t side) const { return m_anPlaced[side == 1]; } // how many; it takes 8
	KRVECTOR3 GetTakeDownPos() const;                                                     // the middle of the sill
	KRVECTOR3 GetTakeDownFacingVector() const;
	TakeDownPoint *GetTakeDownStackPoint(int32_t index); // null for an index outside 0..7
	TakeDownPoint *GetTakeDownGoToPoint(int32_t index);
	KRVECTOR3 GetTakeDownGrenadeStackPoint(bool side) const; // from where a grenade is thrown in
	void CalculateGoToPointSides();
	const std::string &GetMusicName() const { return m_sMusic; }

	// The editor; an index outside 0..7 is ignored.
	// A side's points are placed in order: the stack from the door back, then the go-to points. False when it has all.
	bool AddTakeDownPoint(int32_t side, const PlacedPoint &point, KRVECTOR3 direction = {0, 1, 0});
	void RemoveTakeDownPoint(int32_t index, bool goTo); // with those that were placed after it
	void SetTakeDownNodePosition(int32_t index, bool goTo, KRVECTOR3 position);
	void SetTakeDownNodeDirection(int32_t index, bool goTo, KRVECTOR3 direction);
	void SetTakeDownNodeScene(int32_t index, bool goTo, KRSceneContainer *scene);
	void Stretch(KRVECTOR3 change) override; // width and height
	void HandleEditorDeletion() override;
	// Puts a door into the navigation graph, once. False when it has no walkable ground on both sides.
	bool InitializeAStarNodes();

	void SetScene(KRSceneContainer *scene) override;
	void SetTransform(const KRMATRIX &world, bool movePhysics = true) override;
	bool NeedRefresh() const override { return m_bHasDoor || BoneNode::NeedRefresh(); } // a door keeps time
	int32_t Refresh(KRAbsoluteTime now) override;

	uint32_t SaveScenario(KRFile *file, const char *className = nullptr) override;
	void ListChunks(Chunks &chunks) override;
	void FinishLoading() override;
	void ListSnapshot(Record &record) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

	bool m_bShowsTakeDownPoints = false; // in the editor their markers can be picked

private:
	using TakeDownPoints = std::array<TakeDownPoint, 2 * POINTS_PER_SIDE>;

	bool IsSwinging() const { return m_bHasDoor && m_fAngle != m_fTargetAngle; }
	float GetOpenAngle() const { return m_bReverse ? -m_fOpenAngle : m_fOpenAngle; }
	void SetAngle(float degrees);
	void PlaceDoor();
	KRSceneContainer *FindSceneOfDoor() const;
	void SetDoorSolid(bool solid);

	TakeDownPoint *FindTakeDownPoint(int32_t index, bool goTo);
	void CreateTakeDownNode(int32_t index, bool goTo);
	void ListTakeDownPoints(Record &record);

	bool SharesOpeningWithAnother() const;
	bool AddNodePair(KRVECTOR3 first, KRVECTOR3 second, const KRSceneContainer *scene);

	KRVECTOR3 m_vSize{30, 60, 0}, m_vMaximumSize{720, 720, 0}, m_vMinimumSize{8, 8, 0}; // width, height, unused
	std::unique_ptr<DoorNode> m_pDoor;
	std::string m_sMesh = "door_woodpanel"; // and its material, where there is one of that name
	float m_fOpenAngle = 90;
	float m_fAngle = 0, m_fTargetAngle = 0;
	float m_fBarredFor = 0; // seconds
	bool m_bHasDoor = false;
	bool m_bReverse = false; // it opens to the negative angle
	bool m_bLocked = false;
	bool m_bInGraph = false;

	TakeDownPoints m_aStackPoints, m_aGoToPoints;
	std::array<int32_t, 2> m_anPlaced{}; // for each side
	std::string m_sOtherScene;           // of the points beyond a portal, which may be loaded after us
	std::string m_sMusic = "mus_takedown_base";
	std::string m_sSpare; // stored only
};
