/*
 * Models a doorway: an opening with a hinge at the node's origin and, if it has a door, a leaf
 * kept as a separate node that it owns. OpenOrCloseDoor only sets a target angle; Refresh turns
 * the leaf towards it frame by frame through SetAngle, which also decides whether the leaf is
 * solid. The doorway also enters linked nodes into the path graph on both sides of the opening.
 * Loading stores the angles, and the leaf is made afterwards from them, by FinishLoading or the
 * next Refresh.
 */
#include "game/ai/places/DoorwayNode.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/collision/Collision.h"
#include "engine/files/KRAssetManager.h"
#include "engine/foundation/KRMath.h"
#include "engine/mesh/nodes/DoorNode.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/scene/level/PortalNode.h"
#include "engine/script/Words.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/navigation/ObstacleSpace.h"

#include <algorithm>

namespace
{
// The numbers run on from 0x160001 to 0x160008 and identify the data in saved files, so a new one
// belongs at the end.
enum : uint32_t
{
	CHUNK_SIZE = 0x160001,
	CHUNK_DOOR,
	CHUNK_SPARE_NAME,
	CHUNK_TAKE_DOWN_POINTS,
	CHUNK_MESH,
	CHUNK_LOCKED,
	CHUNK_OTHER_SCENE,
	CHUNK_MUSIC
};
constexpr uint32_t NAME_SIZE = 32;

constexpr uint32_t SWEEP_FLAGS = SWEEP_SHOOTABLE | SWEEP_COLLIDEABLE | SWEEP_LADDERS | SWEEP_PICKABLE;
constexpr float DOOR_RADIUS = 200;
// A leaf that opens by 90 degrees takes a quarter of a second.
constexpr float DEGREES_PER_SECOND = 360;
constexpr float LONGEST_BAR = 8; // seconds

constexpr float NODE_DISTANCE = 20; // of the graph's nodes from the door, and of a portal that it stands in at most
constexpr float SAME_OPENING = 30;
} // namespace

DoorwayNode::DoorwayNode()
{
	m_nClassMask |= NODECLASS_DOORWAY;
	SetVisible(true);
	SetSphereIntersectFlags(SWEEP_FLAGS);
}

DoorwayNode::~DoorwayNode() = default;

DoorwayNode::Corners DoorwayNode::GetDoorPoints() const
{
	// The opening lies in the local plane x = 0 and reaches from the hinge towards -y, with the
	// height in m_vSize.y. Corners 0 and 2 are diagonal, which SharesOpeningWithAnother relies on
	// to find the centre.
	Corners corners = {{{0, -m_vSize.x, 0}, {0, -m_vSize.x, m_vSize.y}, {0, 0, m_vSize.y}, {0, 0, 0}}};
	for (KRVECTOR3 &corner : corners)
		corner = TransformPoint(corner, m_World);
	return corners;
}

OutlineEdge DoorwayNode::GetDoorLine() const
{
	return {Flat(GetPos() - GetFacingVector() * m_vSize.x), Flat(GetPos())};
}

OutlineEdge DoorwayNode::GetLeafLine() const
{
	// Uses the full open angle, not the present one, so a leaf in mid-swing already counts as
	// open. For a shut door both ends coincide and the line has no length.
	const KRVECTOR3 end =
	    TransformPoint({0, IsShut() ? 0 : -m_vSize.x, 0}, RotationZ(Radians(GetOpenAngle())) * m_World);
	return {Flat(GetPos()), Flat(end)};
}

// An open doorway stops nothing that looks for things to use, but notes that it was passed.
std::optional<TRIANGLE_COLLISION_DATA> DoorwayNode::SphereIntersectsNode(const Sweep &sweep)
{
	// A sweep that looks for neither pickable things nor ladders passes through, even if it shares
	// another flag with this node.
	if (!(sweep.mask & GetSphereIntersectFlags()) || !(sweep.mask & (SWEEP_PICKABLE | SWEEP_LADDERS)))
		return {};
	const auto [p0, p1, p2, p3] = GetDoorPoints();
	float fraction = 0;
	const auto hits = [&](KRVECTOR3 a, KRVECTOR3 b, KRVECTOR3 c)
	{ return RayIntersectsTriangle(sweep.start, sweep.move, a, b, c, &fraction) && fraction >= 0 && fraction <= 1; };
	// Both triangles are tried in both windings, so the opening is hit from either side. The first
	// that hits leaves its fraction for the lines below.
	if (!hits(p0, p1, p2) && !hits(p2, p3, p0) && !hits(p0, p2, p1) && !hits(p2, p0, p3))
		return {};

	if ((!m_bHasDoor || !IsShut()) && (sweep.mask & SWEEP_LADDERS))
	{
		// Only a nearer passage replaces the one noted, so of several doorways along the sweep the
		// nearest remains.
		if (sweep.passed && fraction < sweep.passed->fraction)
			*sweep.passed = {this, fraction};
		return {};
	}
	const KRVECTOR3 normal = GetTakeDownFacingVector();
	// The normal is turned against the movement, so the same opening answers with opposite normals
	// from its two sides.
	return TRIANGLE_COLLISION_DATA{Dot(normal, sweep.move) < 0 ? normal : -normal, sweep.start + sweep.move * fraction,
	                               fraction, this};
}

void DoorwayNode::OpenOrCloseDoor(bool open)
{
	RequestRefresh();
	// A locked door ignores closing as well as opening.
	if (m_bLocked)
		return;
	const float target = open ? GetOpenAngle() : 0;
	// Compared before the target is overwritten, so that a repeated request makes no second sound.
	if (target != m_fTargetAngle && m_pDoor && gAudioManager)
	{
		const auto [x, y, z] = m_pDoor->GetPos();
		gAudioManager->Play3DSound(open ? "fx_ac_3dooropen" : "fx_ac_4doorclose", x, y, z);
	}
	m_fTargetAngle = target;
	// Must follow the new target, on which it depends whether the door is swinging. SetAngle makes
	// the leaf solid again once it has come to rest shut.
	SetDoorSolid(IsShut() && !IsSwinging());
}

// The thrower may fall, or be called away, before he has shut the door again.
void DoorwayNode::SetImpassable()
{
	// Refresh counts this down, and SetAngle ends it early when the door falls shut.
	m_fBarredFor = LONGEST_BAR;
}

// Only a shut door is in anybody's way: a swinging one would sweep soldiers into the wall.
void DoorwayNode::SetDoorSolid(bool solid)
{
	// In the editor the leaf has no physics, since MakeDoor does not register any there.
	if (m_pDoor && m_pDoor->HasPhysics())
		gPhysicsManager->SetActive(OBJECT_STATIC, m_pDoor->GetPhysicsSlot(), solid);
}

void DoorwayNode::SetAngle(float degrees)
{
	m_fAngle = degrees;
	PlaceDoor();
	const bool staysShut = IsShut() && !IsSwinging();
	SetDoorSolid(staysShut);
	// A door that has come to rest shut lifts the bar that SetImpassable set.
	if (staysShut)
		SetPassable();
}

void DoorwayNode::PlaceDoor()
{
	if (m_pDoor)
		m_pDoor->Place(RotationZ(Radians(m_fAngle)) * m_World);
}

// A leaf that has swung through a portal is seen, lit and hit beyond it, also by one who has his back to the opening.
KRSceneContainer *DoorwayNode::FindSceneOfDoor() const
{
	// From here on the leaf must exist; Refresh calls this only when it does.
	if (IsShut() || !GetScene())
		return GetScene();
	const KRVECTOR3 middle = {0, -m_vSize.x / 2, m_vSize.y / 2};
	// The portal must lie close to the doorway's fixed middle, and the middle of the leaf, where
	// it now hangs, must be beyond the portal's face. For an opening 100 wide and 200 high, the
	// middle is (0, -50, 100).
	for (const PortalNode *portal : GetScene()->GetPortals())
		if (portal->GetSceneBehind() &&
		    portal->CalculateDistanceToFace(TransformPoint(middle, m_World)) < NODE_DISTANCE &&
		    SignedDistance(portal->GetFacePlane(), TransformPoint(middle, m_pDoor->GetTransform())) > 0)
			return portal->GetSceneBehind();
	return GetScene();
}

void DoorwayNode::MakeDoor()
{
	m_pDoor = std::make_unique<DoorNode>();
	m_pDoor->Init("", false);
	m_pDoor->SetFlag(NODE_OWNED_BY_OTHER, true);
	m_pDoor->SetOwnerNode(this);
	m_pDoor->SetScene(GetScene());
	m_pDoor->SetSphereIntersectFlags(SWEEP_FLAGS | SWEEP_SIGHT);
	m_pDoor->SetMaterialColor(GetMaterialColor());
	// A leaf without a mesh file is still made; a material is loaded only if one of the same name
	// exists.
	if (!gNoGui && m_pDoor->LoadMesh(m_sMesh.c_str()) && gAssetManager->AssetExists("mtl", m_sMesh.c_str()))
		m_pDoor->LoadMtl(0, m_sMesh.c_str());
	m_pDoor->SetBSRadius(DOOR_RADIUS);
	PlaceDoor();
	if (!gEditor)
		m_pDoor->RegisterPhysics(OBJECT_STATIC);

	if (!IsShut())
		m_fTargetAngle = GetOpenAngle();
	// The angle does not change; the call is made for its effects. A leaf that starts open has the
	// body just registered switched off.
	SetAngle(m_fAngle);
}

void DoorwayNode::SetScene(KRSceneContainer *scene)
{
	BoneNode::SetScene(scene);
	if (m_pDoor)
		m_pDoor->SetScene(scene);
}

void DoorwayNode::SetTransform(const KRMATRIX &world, bool movePhysics)
{
	BoneNode::SetTransform(world, movePhysics);
	// Follows the base call, because the leaf is placed relative to the new world matrix.
	PlaceDoor();
}

int32_t DoorwayNode::Refresh(KRAbsoluteTime now)
{
	m_fBarredFor = Approach(m_fBarredFor, 0, GetFrameSeconds());
	// Also catches a door that was given to the doorway after loading. Its first step of swinging
	// waits for the next refresh.
	if (m_bHasDoor && !m_pDoor)
		MakeDoor();
	else if (IsSwinging())
		SetAngle(Approach(m_fAngle, m_fTargetAngle, DEGREES_PER_SECOND * GetFrameSeconds()));
	// Asked after the turn, since each step can carry the leaf through a portal or back.
	if (m_pDoor)
		m_pDoor->SetScene(FindSceneOfDoor());
	return BoneNode::Refresh(now);
}

void DoorwayNode::Stretch(KRVECTOR3 change)
{
	// The minimum is applied last and wins if the two limits contradict each other.
	m_vSize = Max(m_vMinimumSize, Min(m_vSize + Flat(change), m_vMaximumSize));
}

void DoorwayNode::HandleEditorDeletion()
{
	m_pDoor.reset();
}

bool DoorwayNode::SharesOpeningWithAnother() const
{
	const auto centre = [](const DoorwayNode &doorway)
	{ return Lerp(doorway.GetDoorPoints()[0], doorway.GetDoorPoints()[2], 0.5f); };
	bool shared = false;
	for (const auto &scene : gEnvironment->GetLevel().GetScenes())
		scene->ForEachNode(
		    [&](Node &node)
		    {
			    // This doorway would be at distance 0 from itself, but it is not in the graph yet:
			    // the caller tests that first. Of two doorways in one opening, the first to be
			    // entered serves for both.
			    const auto *other = dynamic_cast<const DoorwayNode *>(&node);
			    shared |= other && other->m_bInGraph && Distance(centre(*other), centre(*this)) < SAME_OPENING;
		    });
	return shared;
}

// Without a scene each node goes to the space that is free at its place.
bool DoorwayNode::AddNodePair(KRVECTOR3 first, KRVECTOR3 second, const KRSceneContainer *scene)
{
	const auto add = [&](KRVECTOR3 place)
	{
		// With a scene, both nodes go to the space found at the first place, even if the second
		// lies on the border to another space.
		return scene ? gObstacleManager->AddAStarPortalNodeToSpace(scene->GetObstacleSpaceID(first), place, false, true)
		             : gObstacleManager->AddAStarPortalNode(place, false, true);
	};
	PortalAStarNode *a = add(first);
	PortalAStarNode *b = a ? add(second) : nullptr;
	if (!b)
		return false;
	a->SetPartner(b);
	// The owner leads from a node back to its doorway or portal; InitializeAStarNodes finds the
	// portal that way.
	a->owner = b->owner = this;
	return true;
}

bool DoorwayNode::InitializeAStarNodes()
{
	// True also means that there was nothing to do; false means that a space or a node could not
	// be had.
	if (m_bInGraph || !m_bHasDoor || SharesOpeningWithAnother())
		return true;
	const KRVECTOR3 sill = GetTakeDownPos() + WORLD_UP * ObstacleManager::PATH_HEIGHT;
	const ObstacleSpace *space =
	    GetScene() ? gObstacleManager->GetSpace(GetScene()->GetObstacleSpaceID(sill)) : nullptr;
	if (!space)
		return false;

	KRVECTOR3 ahead = Normalized(GetTakeDownFacingVector()) * NODE_DISTANCE;
	const PortalAStarNode *passage = space->GetNearestPortalASNWithinRadius(sill, ASTAR_PORTAL, NODE_DISTANCE, false);
	const auto *portal = passage ? dynamic_cast<const PortalNode *>(passage->owner.Get()) : nullptr;
	// Without a portal one pair is enough: a node 20 units to each side of the door, each in
	// whatever space is free there.
	if (!portal || !portal->GetSceneBehind())
		return m_bInGraph = AddNodePair(sill + ahead, sill - ahead, nullptr);

	// Makes sill - ahead lie on the side of the portal's own scene and sill + ahead in the scene
	// behind, whichever way the door faces.
	if (Dot(ahead, portal->GetFaceNormal()) < 0)
		ahead = -ahead;
	// The passage's position is taken as lying at height 0, and the sill's height is added.
	const KRVECTOR3 crossing = passage->position + WORLD_UP * sill.z;
	// The way leads through the portal in two pairs that meet at the crossing, one in each scene.
	m_bInGraph = AddNodePair(sill - ahead, crossing, portal->GetScene());
	return m_bInGraph && AddNodePair(sill + ahead, crossing, portal->GetSceneBehind());
}

uint32_t DoorwayNode::SaveScenario(KRFile *file, const char *)
{
	if (gEditor)
		InitializeAStarNodes();
	return BoneNode::SaveScenario(file, "doorway");
}

void DoorwayNode::ListChunks(Chunks &chunks)
{
	BoneNode::ListChunks(chunks);
	chunks({CHUNK_SIZE, "size"}, m_vSize, m_vMaximumSize, m_vMinimumSize);
	chunks.Custom(CHUNK_TAKE_DOWN_POINTS, [this](Record &record) { ListTakeDownPoints(record); });
	// Only whether the door is shut is stored, not the present angle. Both angles get the same
	// value, so a loaded door is at rest.
	if (bool shut = IsShut(); chunks({CHUNK_DOOR, "door"}, m_fOpenAngle, m_bHasDoor, shut, m_bReverse))
		m_fAngle = m_fTargetAngle = shut ? 0 : GetOpenAngle();
	chunks({CHUNK_LOCKED, "locked"}, m_bLocked);
	chunks(CHUNK_SPARE_NAME, FixedText(m_sSpare, NAME_SIZE));
	chunks({CHUNK_MESH, "mesh"}, FixedText(m_sMesh, NAME_SIZE));
	chunks(CHUNK_OTHER_SCENE, FixedText(m_sOtherScene, NAME_SIZE));
	chunks({CHUNK_MUSIC, "music"}, FixedText(m_sMusic, NAME_SIZE));
}

void DoorwayNode::FinishLoading()
{
	BoneNode::FinishLoading();
	// Refresh makes the same test; whichever comes first makes the leaf.
	if (m_bHasDoor && !m_pDoor)
		MakeDoor();
}

// A door that was caught in mid-swing comes back open.
void DoorwayNode::ListSnapshot(Record &record)
{
	float angle = m_fAngle;
	record(m_bLocked, angle);
	if (!record.IsLoading())
		return;
	// Saved at 37 degrees with an open angle of 90, the door comes back at 90. Giving SetAngle the
	// target itself leaves nothing to swing.
	m_fTargetAngle = angle == 0 ? 0 : GetOpenAngle();
	SetAngle(m_fTargetAngle);
	// SetAngle lifts the bar only for a shut door; here an open one needs it too.
	SetPassable();
	SetMovedFlag(true);
}

int32_t DoorwayNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<DoorwayNode> WORDS[] = {
	    {"open", ANY,
	     [](auto &doorway, Arguments)
	     {
		     if (doorway.IsShut())
			     doorway.OpenOrCloseDoor(true);
	     }},
	    {"close", ANY,
	     [](auto &doorway, Arguments)
	     {
		     if (!doorway.IsShut())
			     doorway.OpenOrCloseDoor(false);
	     }},
	    {"lock", AtLeast(1), [](auto &doorway, Arguments in) { doorway.SetLocked(in.Boolean(0)); }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	// The leaf takes the colour as well as the doorway, which still handles the word below.
	if (m_pDoor && FourCC(word) == FourCC("matcolor"))
		m_pDoor->HandleCommand(word, arguments, count, result);
	return BoneNode::HandleCommand(word, arguments, count, result);
}
