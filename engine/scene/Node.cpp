#include "engine/scene/Node.h"

#include "engine/app/BaseApp.h"
#include "engine/foundation/KRMath.h"
#include "engine/render/KRRenderer.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/scene/level/PortalNode.h"
#include "engine/script/Commander.h"
#include "engine/script/TimeManager.h"

#include <algorithm>

namespace
{
constexpr uint16_t LAST_REFRESH_COUNT = 65000;
constexpr int64_t LONGEST_STEP = 1000; // milliseconds; a longer one was a stall, or the node had nothing to do
constexpr int64_t STALLED_STEP = 100;
constexpr float GROUND_SEARCH_DEPTH = 4000;
} // namespace

Node::Node() : m_tLastUpdate(gTimeManager->GetGameTime()) {}

Node::~Node()
{
	EndLife();
	Node::DetachFrom();
	RemoveAllAttachments();
	Node::SetScene(nullptr);
	if (gBaseApp && gBaseApp->GetInputFocus() == this)
		gBaseApp->SetInputFocus(nullptr);
}

void Node::Init(const char *name, bool registerName)
{
	m_World = m_OldWorld = {};
	if (!registerName)
		gCommander->UnregisterCommandHandler(this);
	SetName(name ? name : "");
	if (registerName)
		gCommander->RegisterCommandHandler(this);
}

Node *Node::Duplicate(const char *name, const KRVECTOR3 *offset, Node *target)
{
	if (!target && !m_sNodeFile.empty())
		target = gCommander->LoadNode(m_sNodeFile.c_str(), GetNameForCopy(name));
	if (!target)
		return nullptr;

	KRMATRIX world = m_World;
	if (offset)
		world.SetPos(GetPos() + *offset);
	target->Place(world);
	target->SetScene(m_pScene);
	target->m_sNodeFile = m_sNodeFile;
	const bool owned = target->OwnedByOtherNode(); // our owner knows nothing of the copy
	target->m_dwFlags = m_dwFlags;
	target->SetFlag(NODE_OWNED_BY_OTHER, owned);
	return target;
}

// ---- Flags

void Node::MarkForDeletion()
{
	SetFlag(NODE_DELETION_PENDING, true);
	RequestRefresh();
}

void Node::SetMovedFlag(bool moved)
{
	SetFlag(NODE_MOVED, moved);
	if (moved)
		for (const Attachment &carried : m_Attachments)
			carried.pNode->SetMovedFlag(true);
}

void Node::SetVisible(bool visible, bool withCarried)
{
	SetFlag(NODE_VISIBLE, visible);
	if (withCarried)
		ForEachCarried([&](Node &carried) { carried.SetVisible(visible); });
}

void Node::SetCastShadow(bool casts)
{
	SetFlag(NODE_CASTS_SHADOW, casts);
}

// ---- Placement

KRMATRIX Node::RotationFromDegrees(KRVECTOR3 angles)
{
	KRMATRIX rotation;
	MatRotationYawPitchRoll(&rotation, Radians(angles.x), Radians(angles.y), Radians(angles.z));
	return rotation;
}

void Node::SetTransform(const KRMATRIX &world, bool)
{
	// A new node waits at the origin until it is put somewhere, and has not come from there through any portal.
	if (m_nRefreshCount == 0 && m_OldWorld.GetPos() == KRVECTOR3{})
		m_OldWorld = world;
	m_World = world;
	SetMovedFlag(true);
}

void Node::SetPos(KRVECTOR3 position, bool movePhysics)
{
	KRMATRIX world = m_World;
	world.SetPos(position);
	SetTransform(world, movePhysics);
}

void Node::Move(KRVECTOR3 offset)
{
	SetPos(GetPos() + offset);
}

void Node::SetCoordinate(int axis, float value)
{
	if (m_World.m[3][axis] == value)
		return;
	m_World.m[3][axis] = value;
	SetMovedFlag(true);
}

void Node::Place(const KRMATRIX &world)
{
	SetTransform(world);
	ResetOldMatrix();
}

bool Node::InRadius(KRVECTOR3 point, float radius) const
{
	return DistanceSquared(GetPos(), point) <= Square(radius);
}

// ---- Scene

void Node::SetScene(KRSceneContainer *scene)
{
	if (scene != m_pScene)
	{
		if (m_pScene)
			m_pScene->RemoveNode(*this);
		m_pScene = scene;
		if (scene)
			scene->AddNode(*this);
	}
	ForEachCarried([&](Node &carried) { carried.SetScene(scene); });
}

void Node::CheckPortalCrossing()
{
	if (!m_pScene || IsNodeOfType(NODECLASS_PORTAL))
		return;
	for (const PortalNode *portal : m_pScene->GetPortals())
		if (portal->GetOppositeFace() && portal->TestCrossing(m_OldWorld, m_World))
			return SetScene(portal->GetOppositeFace()->GetScene());
}

bool Node::IsInsideWorld(float maxHeight)
{
	if (!m_pScene)
		return false;
	const KRVECTOR3 down = TransformDirection({0, 0, -GROUND_SEARCH_DEPTH}, m_World);
	const auto findGround = [&](KRSceneContainer &scene) {
		return scene.SphereIntersectsTerrain({GetPos(), down, 1, SWEEP_COLLIDEABLE});
	};

	if (const auto ground = findGround(*m_pScene); ground && GetPos().z - ground->point.z <= maxHeight)
		return true;
	for (const PortalNode *portal : m_pScene->GetPortals())
		if (const PortalNode *opposite = portal->GetOppositeFace(); opposite && findGround(*opposite->GetScene()))
		{
			SetScene(opposite->GetScene());
			return true;
		}
	return false;
}

// ---- Riding on another node

void Node::Attach(Node *carrier, KRVECTOR3 offset, bool orient, KRVECTOR3 angles)
{
	if (Mount(carrier, Attachment::NO_BONE, offset, orient, angles))
		carrier->SetMovedFlag(true);
}

void Node::AttachToBone(Node *carrier, int32_t bone, KRVECTOR3 offset, bool orient, KRVECTOR3 angles)
{
	if (Mount(carrier, bone, offset, orient, angles))
		SetMovedFlag(true);
}

// True when the node rides on the carrier afterwards.
bool Node::Mount(Node *carrier, int32_t bone, KRVECTOR3 offset, bool orient, KRVECTOR3 angles)
{
	if (carrier && (carrier == this || Carries(*carrier)))
		return false;
	SetFlag(NODE_FOLLOWS_CARRIER_ROTATION, orient);
	if (carrier != m_pCarrier)
		DetachFrom();
	if (!carrier)
		return false;

	Node::DetachFrom(); // from an earlier place on the same carrier, of which a derived class need not hear
	carrier->m_Attachments.push_back({this, bone});
	m_pCarrier = carrier;
	SetScene(carrier->m_pScene);
	m_AttachOffset = RotationFromDegrees(angles);
	m_AttachOffset.SetPos(offset);
	return true;
}

bool Node::Carries(const Node &node) const
{
	return node.m_pCarrier && (node.m_pCarrier == this || Carries(*node.m_pCarrier));
}

void Node::DetachFrom()
{
	if (m_pCarrier)
		std::erase_if(m_pCarrier->m_Attachments, [this](const Attachment &carried) { return carried.pNode == this; });
	m_pCarrier = nullptr;
}

void Node::RemoveAllAttachments()
{
	for (const Attachment &carried : m_Attachments)
		carried.pNode->m_pCarrier = nullptr;
	m_Attachments.clear();
}

void Node::SetAttachDeltaMat(const KRMATRIX *delta)
{
	m_AttachDelta = delta ? *delta : KRMATRIX{};
	SetFlag(NODE_HAS_ATTACH_DELTA, delta != nullptr);
}

const Attachment *Node::FindAttachment(const Node *carried) const
{
	const auto found = std::ranges::find(m_Attachments, carried, &Attachment::pNode);
	return found == m_Attachments.end() ? nullptr : &*found;
}

// By index: a derived class may get off its carrier when it is visited.
template <class Visit>
void Node::ForEachCarried(Visit visit)
{
	for (size_t i = 0; i < m_Attachments.size();)
	{
		Node *carried = m_Attachments[i].pNode;
		visit(*carried);
		i += i < m_Attachments.size() && m_Attachments[i].pNode == carried;
	}
}

// ---- The frame

bool Node::UpdateNodeTime(KRAbsoluteTime now)
{
	if (HasFlag(NODE_PAUSED))
	{
		m_tLastUpdate = now;
		return false;
	}
	if (now.GetValue() == 0)
		return true;
	if (now <= m_tLastUpdate)
		return false;

	const int64_t elapsed = (now - m_tLastUpdate).GetValue();
	const auto step = static_cast<float>(elapsed > LONGEST_STEP ? STALLED_STEP : elapsed);
	m_fFrameSeconds = step / 1000;
	m_tLastUpdate = now;
	m_tNode = m_tNode + KRScaledTime(ToSInt64(step * m_fTimeScale));
	return true;
}

int32_t Node::Refresh(KRAbsoluteTime now)
{
	m_nRefreshCount = m_nRefreshCount % LAST_REFRESH_COUNT + 1;
	UpdateOldMatrix();
	RefreshAttachedNodes(now);
	return IsDeletionPending() ? REFRESH_DELETE_ME : REFRESH_DONE;
}

void Node::UpdateOldMatrix()
{
	if (HasFlag(NODE_MOVED))
	{
		if (!IsDeletionPending() && !m_pCarrier)
			CheckPortalCrossing();
		m_OldWorld = m_World;
		SetFlag(NODE_MOVED, false);
	}
	SetFlag(NODE_REFRESH_REQUESTED, IsDeletionPending());
}

// The carrier is brought up to date first, so the order in which the scene visits its nodes does not matter. Having had
// this time, it is passed over when its own turn comes.
void Node::RefreshAttachedNodes(KRAbsoluteTime now)
{
	const Handle<Node> carrier = m_pCarrier;
	if (!carrier || m_pCarrier->IsDeletionPending())
		return;
	if (m_pCarrier->UpdateNodeTime(now) && m_pCarrier->Refresh(now) == REFRESH_DELETE_ME && carrier)
		carrier.Get()->MarkForDeletion();
	if (!m_pCarrier)
		return;

	const KRMATRIX seat = m_pCarrier->GetAttachmentMatrix(m_pCarrier->FindAttachment(this)->nBone);
	if (!HasFlag(NODE_FOLLOWS_CARRIER_ROTATION))
		SetPos(TransformPoint(m_AttachOffset.GetPos(), seat));
	else if (HasFlag(NODE_HAS_ATTACH_DELTA))
		m_World = m_AttachOffset * m_AttachDelta * seat;
	else
		m_World = m_AttachOffset * seat;
}

void Node::SetTimeScale(float scale)
{
	if (scale > 0)
		m_fTimeScale = scale;
}

void Node::PauseNode(bool pause, bool withCarried)
{
	SetFlag(NODE_PAUSED, pause);
	if (withCarried)
		ForEachCarried([&](Node &carried) { carried.PauseNode(pause); });
}

// ---- Drawing

void Node::Render(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time)
{
	if (IsDeletionPending())
		return;
	if (HasFlag(NODE_STAYS_IN_CAMERA_SCENE) && camera)
		SetScene(camera->GetScene());
	m_dwLastRenderedFrame = gdwFrameCount;
	Transform();
	const auto [red, green, blue, alpha] = m_MaterialColor;
	gKRRenderer->SetCurrentMaterialColor({red, green, blue, alpha});
	RenderGeometry(camera, pass, time);
}

void Node::Transform()
{
	gKRRenderer->SetTransform(KRTRANSFORM_WORLD, m_World);
}

bool Node::CalculateAveragePointLight(KRVECTOR3 *position, KRCOLORVALUE *color, float *range)
{
	const KRLIGHT *found =
	    m_pScene ? m_pScene->GetLights().GetStaticLights().CalculateEncompassingLight(GetPos()) : nullptr;
	const KRLIGHT light = found ? *found : KRLIGHT{};
	*position = light.position;
	*color = light.diffuse;
	*range = light.range;
	return found != nullptr;
}

// ---- Being hit

std::optional<TRIANGLE_COLLISION_DATA> Node::SphereIntersectsNode(const Sweep &)
{
	return {};
}

std::optional<TRIANGLE_COLLISION_DATA> Node::AsHit(std::optional<TRIANGLE_COLLISION_DATA> contact)
{
	if (contact)
		contact->node = this;
	return contact;
}

std::optional<TRIANGLE_COLLISION_DATA> Node::SweepOwnSphere(const Sweep &sweep, float ownRadius)
{
	return AsHit(CapsuleIntersectsSphere(sweep, GetPos(), ownRadius));
}

CollisionResponse Node::HandleCollision(Node *, const TRIANGLE_COLLISION_DATA &, float *)
{
	return RESPONSE_SOLID;
}
