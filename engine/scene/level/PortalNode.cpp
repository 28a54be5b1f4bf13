#include "engine/scene/level/PortalNode.h"

#include "engine/collision/Collision.h"
#include "engine/files/Chunks.h"
#include "engine/foundation/KRMath.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/script/Words.h"

#include <algorithm>

namespace
{
constexpr float LINKING_DISTANCE = 1;
constexpr float EDGE_TOLERANCE = 0.01f; // the very edge belongs to the opening, however it is rounded

constexpr uint32_t CHUNK_SCENE_NAME = 0x60002;
constexpr uint32_t CHUNK_LINK_NAME = 0x60003;
constexpr uint32_t CHUNK_FIRST_VALUE = 0x60004;
constexpr size_t VALUES_BY_CHUNK[] = {4, 2, 0, 3, 1};
} // namespace

PortalNode::PortalNode()
{
	m_nClassMask |= NODECLASS_PORTAL;
	SetClassName("portal");
	SetSphereIntersectFlags(SWEEP_PICKABLE | SWEEP_PORTALS);
	SetFlag(NODE_VISIBLE, true);
}

PortalNode::~PortalNode()
{
	RemoveAllAttachments(); // or they would leave the scene too, and nobody delete them
	PortalNode::SetScene(nullptr);
}

void PortalNode::SetScene(KRSceneContainer *scene)
{
	if (scene != GetScene())
	{
		if (GetScene())
			std::erase(GetScene()->m_Portals, this);
		if (scene)
			scene->m_Portals.push_back(this);
	}
	Node::SetScene(scene);
}

// ---- The link

KRSceneContainer *PortalNode::GetSceneBehind() const
{
	return GetOppositeFace() ? GetOppositeFace()->GetScene() : nullptr;
}

void PortalNode::Unlink()
{
	if (GetOppositeFace() && GetOppositeFace()->GetOppositeFace() == this)
		GetOppositeFace()->SetOppositeFace(nullptr);
	SetOppositeFace(nullptr);
}

void PortalNode::Link(PortalNode &other)
{
	other.Unlink();
	SetOppositeFace(&other);
	other.SetOppositeFace(this);
}

bool PortalNode::LinkToNearest()
{
	PortalNode *nearest = nullptr;
	float least = LINKING_DISTANCE;
	for (const auto &scene : gEnvironment->GetLevel().GetScenes())
		for (PortalNode *other : scene->GetPortals())
			if (const float distance = Distance(GetPos(), other->GetPos());
			    distance < least && scene.get() != GetScene())
			{
				nearest = other;
				least = distance;
			}

	Unlink();
	if (!nearest)
		return false;
	Link(*nearest);
	SetPos(nearest->GetPos());
	return true;
}

void PortalNode::LinkToPortal(PortalNode &other)
{
	Unlink();
	if (KRSceneContainer *scene = other.GetScene())
		scene->SetMatrix(scene->GetMatrix() * Inverse(other.GetTransform()) * RotationZ(PI) * GetTransform(), true);
	Link(other);
}

void PortalNode::PlaceInWorld()
{
	if (!std::exchange(m_bInWorld, true))
		Place(GetTransform() * GetScene()->GetMatrix());
}

// ---- The opening

void PortalNode::SetLocalCorners(const Corners &corners)
{
	m_LocalCorners = corners;
	UpdatePlanesAndRadius();
}

void PortalNode::SetTransform(const KRMATRIX &world, bool movePhysics)
{
	Node::SetTransform(world, movePhysics);
	UpdatePlanesAndRadius();
}

int32_t PortalNode::Refresh(KRAbsoluteTime now)
{
	const int32_t result = Node::Refresh(now);
	UpdatePlanesAndRadius(); // a carrier moves it without SetTransform
	return result;
}

void PortalNode::UpdatePlanesAndRadius()
{
	float radius = 0;
	for (size_t i = 0; i < m_LocalCorners.size(); ++i)
	{
		m_WorldCorners[i] = TransformPoint(m_LocalCorners[i], m_World);
		radius = std::max(radius, Length(m_LocalCorners[i]));
	}
	SetBSRadius(radius);
	PlaneFromPoints(&m_FacePlane, m_WorldCorners[0], m_WorldCorners[1], m_WorldCorners[2]);
	CalculateConstraintPlanes();
}

void PortalNode::CalculateConstraintPlanes()
{
	for (size_t i = 0; i < m_WorldCorners.size(); ++i)
	{
		const KRVECTOR3 outside = m_WorldCorners[i] + GetFaceNormal();
		PlaneFromPoints(&m_EdgePlanes[i], m_WorldCorners[i], outside, m_WorldCorners[(i + 1) % 4]);
	}
}

KRVECTOR3 PortalNode::CalcCenter() const
{
	return (m_WorldCorners[0] + m_WorldCorners[1] + m_WorldCorners[2] + m_WorldCorners[3]) / 4;
}

float PortalNode::CalculateDistanceToFace(KRVECTOR3 point) const
{
	float beside = 0;
	for (const KRPLANE &edge : m_EdgePlanes)
		beside = std::min(beside, SignedDistance(edge, point));
	return std::hypot(SignedDistance(m_FacePlane, point), beside);
}

// By the plane and the edges, not by two triangles: what ends one move just short of the face then surely crosses it in
// the next, and nothing slips through along the diagonal.
bool PortalNode::FindCrossing(KRVECTOR3 start, KRVECTOR3 end, float *fraction) const
{
	const float before = SignedDistance(m_FacePlane, start), after = SignedDistance(m_FacePlane, end);
	if (!(before <= 0 && after >= 0 && before < after))
		return false;
	*fraction = before / (before - after);
	const KRVECTOR3 point = Lerp(start, end, *fraction);
	return std::ranges::all_of(m_EdgePlanes,
	                           [point](const KRPLANE &edge) { return SignedDistance(edge, point) >= -EDGE_TOLERANCE; });
}

bool PortalNode::TestCrossing(const KRMATRIX &from, const KRMATRIX &to) const
{
	float fraction = 0;
	return FindCrossing(from.GetPos(), to.GetPos(), &fraction);
}

std::optional<TRIANGLE_COLLISION_DATA> PortalNode::SphereIntersectsNode(const Sweep &sweep)
{
	float fraction = 0;
	if (!(sweep.mask & GetSphereIntersectFlags()) || !FindCrossing(sweep.start, sweep.start + sweep.move, &fraction) ||
	    !sweep.Counts(fraction))
		return {};
	return TRIANGLE_COLLISION_DATA{GetFaceNormal(), sweep.start + sweep.move * fraction, fraction, this};
}

// ---- Files and scripts

bool PortalNode::ReadStatic(KRFile *file)
{
	KRMATRIX placement;
	Record record = Record::Loading(*file);
	record(m_LocalCorners, placement);
	Place(placement);
	return !record.HasFailed();
}

bool PortalNode::WriteStatic(KRFile *file) const
{
	Corners corners = m_LocalCorners;
	KRMATRIX placement = m_bInWorld && GetScene() ? m_World * GetScene()->GetInverseMatrix() : m_World;
	Record record = Record::Saving(*file);
	record(corners, placement);
	return !record.HasFailed();
}

void PortalNode::ListChunks(Chunks &chunks)
{
	Node::ListChunks(chunks);
	std::string sceneName = GetScene() ? GetScene()->GetResourceName() : "";
	chunks(CHUNK_SCENE_NAME, FixedText(sceneName, STORED_NAME_SIZE));
	chunks(CHUNK_LINK_NAME, FixedText(m_sLinkName, STORED_NAME_SIZE));
	uint32_t chunk = CHUNK_FIRST_VALUE;
	for (const size_t value : VALUES_BY_CHUNK)
		chunks.SavedIf(m_StoredValues[value] != 0, chunk++, m_StoredValues[value]);
}

int32_t PortalNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<PortalNode> WORDS[] = {
	    {"help", ANY, NO_EFFECT},
	    {Whole("linknearest"), Exactly(0, PASS_ON), [](auto &portal, Arguments) { portal.LinkToNearest(); }},
	    {Whole("linktoportal"), Exactly(1, PASS_ON),
	     [](auto &portal, Arguments in)
	     {
		     if (PortalNode *other = FindHandler<PortalNode>(in.Text(0)); other && other != &portal)
			     portal.LinkToPortal(*other);
	     }},
	    {Whole("setlocalpoint"), AtLeast(4),
	     [](auto &portal, Arguments in)
	     {
		     if (const int32_t corner = in.Integer(0); corner >= 0 && corner < 4)
			     portal.m_LocalCorners[corner] = in.Vector(1);
	     }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return Node::HandleCommand(word, arguments, count, result);
}
