/*
 * Puts an animated model into the scene as a node that poses it, moves with it and listens to it.
 * Refresh poses the mesh, adds its root motion to the pending move, has TryToMove carry that out,
 * refreshes the base node and last of all runs the events that the clips have queued, since one of
 * them may delete the node. EnsureMesh makes the mesh on demand; queries before that answer with a
 * default, such as the node's own matrix. The names and the slot asked for are kept beside the
 * mesh, so that ListChunks can save the model and build it again.
 */
#include "engine/mesh/SkinnedMeshNode.h"

#include "engine/collision/Collision.h"
#include "engine/files/Chunks.h"
#include "engine/mesh/Mesh.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "engine/mesh/animation/AnimationManager.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/script/Words.h"

#include <algorithm>

namespace
{

constexpr uint32_t CHUNK_MODEL = 0xC0011; // the skeleton's name, then those of the parts, with commas between
constexpr uint32_t CHUNK_SLOT = 0xC0012;

constexpr float LONGEST_STEP = 14;      // of root motion in one frame: less than a character's radius
constexpr float HIGHEST_STEP = 30;      // that a walking prop climbs
constexpr float ROOM_FOR_POSES = 1.25f; // limbs reach farther than they do at rest
constexpr float SCRIPT_BLEND_SECONDS = 0.15f;

// Shortens the horizontal part only and keeps its direction: (28, 0, 5) becomes (14, 0, 5).
KRVECTOR3 LimitStep(KRVECTOR3 motion)
{
	const float step = Length(Flat(motion));
	const float scale = step > LONGEST_STEP ? LONGEST_STEP / step : 1;
	return {motion.x * scale, motion.y * scale, motion.z};
}

// Meshes are modelled on the ground, and drawn around the hip.
KRVECTOR3 GetModellingOrigin(const SkinnedMultiMesh &mesh)
{
	const SimpleBone *ground = mesh.GetSkeleton() ? mesh.GetBoneByID(mesh.GetSkeleton()->GetGroundBone()) : nullptr;
	return ground ? ground->rest.GetPos() : KRVECTOR3{};
}

} // namespace

SkinnedMeshNode::SkinnedMeshNode()
{
	m_nClassMask |= NODECLASS_SKINNED_MESH;
	SetFlag(NODE_VISIBLE, true);
	SetSphereIntersectFlags(SWEEP_SHOOTABLE | SWEEP_COLLIDEABLE | SWEEP_PICKABLE);
}

SkinnedMeshNode::~SkinnedMeshNode()
{
	BoneNode::UnregisterPhysics();
}

Node *SkinnedMeshNode::Duplicate(const char *name, const KRVECTOR3 *offset, Node *target)
{
	// A subclass passes its own new node as `target`, which is then filled in here.
	SkinnedMeshNode *copy = MakeCopy<SkinnedMeshNode>("skinnedmesh", name, target);
	if (!copy)
		return nullptr;
	BoneNode::Duplicate(name, offset, copy);
	copy->SetBSRadius(GetBSRadius());
	copy->SetSphereIntersectFlags(GetSphereIntersectFlags());
	copy->m_sSkeletonName = m_sSkeletonName;
	copy->m_PartNames = m_PartNames;
	copy->m_nChosenSlot = m_nChosenSlot;
	copy->m_fHipHeight = m_fHipHeight;
	copy->m_pMesh = m_pMesh ? std::make_unique<SkinnedMultiMesh>(*m_pMesh) : nullptr;
	// Copying a mesh leaves its event list out, so the copy would play silently. It gets an empty
	// one, and events still waiting stay with the original.
	if (m_pMesh)
		copy->m_pMesh->m_Events.emplace();
	// Playing times count on the clock of one node. With the original at 10 s and the copy at 2 s
	// the shift is -8 s, so that the clips go on from the same place.
	if (m_pMesh && m_pMesh->m_Pose)
		copy->m_pMesh->m_Pose->ShiftClock(copy->GetNodeTime() - GetNodeTime());
	return copy;
}

// ---- The frame

int32_t SkinnedMeshNode::Refresh(KRAbsoluteTime now)
{
	if (m_pMesh)
	{
		// The mesh gives the motion in the model's axes, so it is limited there and then turned
		// into the world's. It is added to m_vMove, not assigned, because a move may be waiting
		// there already.
		m_vRootMotion = TransformDirection(LimitStep(m_pMesh->Refresh(GetNodeTime())), m_World);
		m_vMove += m_vRootMotion;
		TryToMove();
		for (const Attachment &rider : GetAttachments()) // a bone moves also while the node stands still
			rider.pNode->SetMovedFlag(true);
	}
	BoneNode::Refresh(now);
	RequestRefresh();

	// On false the object no longer exists, so nothing after this may touch a member, not even to
	// ask whether deletion is pending.
	if (!RunEvents())
		return REFRESH_DONE;
	return IsDeletionPending() ? REFRESH_DELETE_ME : REFRESH_DONE;
}

void SkinnedMeshNode::TryToMove()
{
	// The move is taken out before the tests below, so what a carried or halted figure could not
	// use is dropped and does not pile up into a jump later. The mesh must exist; Refresh sees to
	// that.
	const KRVECTOR3 move = std::exchange(m_vMove, {});
	const float hipHeight = m_pMesh->GetHipHeight();
	if (GetCarrier() || !m_pMesh->IsAnimating() || (move == KRVECTOR3{} && hipHeight == m_fHipHeight))
		return;

	// The feet are found with the old hip height and the node is set above them with the new one.
	// At z 100, a crouch from 36 to 20 keeps the feet at 64 and puts the node at 84. The height
	// starts at 0, so a fresh node's position counts as that of its feet.
	KRVECTOR3 feet = GetPos() + move - WORLD_UP * m_fHipHeight;
	float ground = 0;
	// Terrain is looked up only for a horizontal move, starting from HIGHEST_STEP above the feet
	// so that rising ground is found too. Where there is none, the feet keep the height they have.
	if (Flat(move) != KRVECTOR3{} && GetScene() &&
	    GetScene()->GetTerrainHeight(feet + WORLD_UP * HIGHEST_STEP, &ground))
		feet.z = ground;
	m_fHipHeight = hipHeight;
	SetPos(feet + WORLD_UP * hipHeight);
}

bool SkinnedMeshNode::RunEvents()
{
	// A command may delete this node, so the handle is asked after each event before any member is
	// read again.
	const Handle<SkinnedMeshNode> self(this);
	// Each event leaves the list before it runs, and the condition is tested afresh, so a command
	// may load another skeleton, which clears the rest.
	while (m_pMesh && m_pMesh->m_Events && !m_pMesh->m_Events->IsEmpty())
	{
		RunAnimationEvent(m_pMesh->m_Events->TakeFirst(), *this);
		if (!self)
			return false;
	}
	if (m_pMesh && m_pMesh->HasWaitIdleEnded(GetNodeTime()))
	{
		m_pMesh->SetWaitIdleFlag(false); // whoever plays the next one sets it again
		AnimHasEnded();
	}
	return bool(self);
}

void SkinnedMeshNode::RenderGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time)
{
	if (m_pMesh)
		m_pMesh->Render(m_World, pass, time);
	BoneNode::RenderGeometry(camera, pass, time);
}

// ---- Its model

SkinnedMultiMesh &SkinnedMeshNode::EnsureMesh()
{
	if (!m_pMesh)
	{
		m_pMesh = std::make_unique<SkinnedMultiMesh>();
		// The list is what makes the mesh report events: without one it hands no listener to the
		// pose.
		m_pMesh->m_Events.emplace();
	}
	return *m_pMesh;
}

bool SkinnedMeshNode::LoadSkinnedMesh(const char *name)
{
	m_sSkeletonName = name;
	return EnsureMesh().LoadSkinnedMesh(name);
}

bool SkinnedMeshNode::LoadMesh(const char *name, int32_t part)
{
	// Checked before the list of names grows, so a wild number from a script can neither index nor
	// allocate.
	if (part < 0 || part >= MultiMesh::MOST_INSTANCES)
		return false;
	// Parts may come in any order; those passed over keep empty names, which LoadModel skips.
	m_PartNames.resize(std::max<size_t>(m_PartNames.size(), part + 1));
	m_PartNames[part] = name;
	if (!EnsureMesh().LoadMesh(name, part))
		return false;
	// The origin shifts the vertices from the ground to the hip, around which the radius is
	// measured. It only ever grows: a vertex 40 away asks for 50.
	const KRVECTOR3 origin = GetModellingOrigin(*m_pMesh);
	for (KRVECTOR3 position : m_pMesh->GetMesh(part)->GetPositions())
		SetBSRadius(std::max(GetBSRadius(), Length(position + origin) * ROOM_FOR_POSES));
	return true;
}

int32_t SkinnedMeshNode::FindBoneIDByName(const char *name) const
{
	return m_pMesh ? m_pMesh->FindBoneIDByName(name) : SkinnedMultiMesh::NONE;
}

int32_t SkinnedMeshNode::FindBoneIDByPartialName(const char *text) const
{
	return m_pMesh ? m_pMesh->FindBoneIDByPartialName(text) : SkinnedMultiMesh::NONE;
}

KRMATRIX SkinnedMeshNode::GetBoneWorldMat(int32_t bone) const
{
	return m_pMesh ? m_pMesh->GetBoneWorldMat(bone, m_World) : m_World;
}

KRVECTOR3 SkinnedMeshNode::GetAABBCenter() const
{
	if (!m_pMesh)
		return {};
	const KRBoundingBox bounds = m_pMesh->GetBounds();
	return (bounds.min + bounds.max) / 2 + GetModellingOrigin(*m_pMesh);
}

float SkinnedMeshNode::GetAABBRadius() const
{
	return m_pMesh ? m_pMesh->GetBounds().GetRadius() * ROOM_FOR_POSES : 0;
}

OBBTree *SkinnedMeshNode::GetOBBTree()
{
	return m_pMesh ? m_pMesh->GetOBBTree() : nullptr;
}

std::optional<TRIANGLE_COLLISION_DATA> SkinnedMeshNode::SphereIntersectsNode(const Sweep &sweep)
{
	// The flags and the bounding sphere are tried first, as they cost far less than boxes or
	// triangles.
	if (!m_pMesh || !(sweep.mask & GetSphereIntersectFlags()) ||
	    !CapsuleIntersectsSphere(sweep, GetPos(), GetBSRadius()))
		return {};
	const CharacterOBB *boxes = m_pMesh->GetCharacterOBB();
	return AsHit(boxes ? boxes->RayIntersectsChOBB(m_World, sweep) : m_pMesh->SphereIntersects(sweep, m_World));
}

// ---- Animations

int32_t SkinnedMeshNode::SetAnimations(int32_t slot, KRScaledTime time, float blend, bool upper, bool, float start)
{
	return m_pMesh ? m_pMesh->SetAnimationSlot(slot, time, blend, upper, start) : 1;
}

// `start` comes before `upper` here, and after it in SetAnimations. Floats and bools convert into
// each other silently, so a mix-up still compiles.
int32_t SkinnedMeshNode::SetFFAnimations(int32_t slot, KRScaledTime time, float blend, float start, bool upper, bool)
{
	return m_pMesh ? m_pMesh->SetFFAnimationSlot(slot, time, blend, start, upper) : 1;
}

int32_t SkinnedMeshNode::RestartCurrentAnimationSlot(int32_t slot, bool upper, KRScaledTime time, float start)
{
	return m_pMesh ? m_pMesh->RestartCurrentAnimationSlot(slot, upper, time, start) : 1;
}

float SkinnedMeshNode::GetAnimationLength(int32_t slot) const
{
	return m_pMesh ? m_pMesh->GetAnimationLength(slot) : 0;
}

void SkinnedMeshNode::PlaySlot(int32_t slot)
{
	// Noted even if nothing can play yet, as this is what gets saved. SetAnimations is virtual, so
	// a subclass's version is the one called below.
	m_nChosenSlot = slot;
	for (bool upper : {false, true})
		SetAnimations(slot, GetNodeTime(), SCRIPT_BLEND_SECONDS, upper, true, 0);
}

void SkinnedMeshNode::PlayClip(const char *name)
{
	// EnsureMesh runs first, which is why m_pMesh needs no test below. The chosen slot stays as it
	// was, so a clip played by name is not saved.
	const int32_t animation = gAnimationManager->AcquireAnimation(name, &EnsureMesh());
	for (bool upper : {false, true})
		m_pMesh->SetAnimation(animation, GetNodeTime(), SCRIPT_BLEND_SECONDS, upper);
}

// ---- Scenarios and scripts

std::string SkinnedMeshNode::DescribeModel() const
{
	std::string description = m_sSkeletonName;
	for (const std::string &part : m_PartNames)
		description += "," + part;
	return description;
}

void SkinnedMeshNode::LoadModel(const std::string &description)
{
	// Undoes DescribeModel: "a,b,,c" gives skeleton "a", part 0 "b", nothing for part 1, and part
	// 2 "c". Without a comma the whole text is the skeleton. At the last name `end` is npos, and
	// substr stops at the end of the text.
	size_t end = description.find(',');
	LoadSkinnedMesh(description.substr(0, end).c_str());
	for (int32_t part = 0; end != std::string::npos; ++part)
	{
		const size_t begin = end + 1;
		end = description.find(',', begin);
		if (const std::string name = description.substr(begin, end - begin); !name.empty())
			LoadMesh(name.c_str(), part);
	}
}

void SkinnedMeshNode::ListChunks(Chunks &chunks)
{
	BoneNode::ListChunks(chunks);

	// A script that has made the node loads the model itself, and a subclass may have its own ways to.
	const bool plain = IsNodeOfType(NODECLASS_SKINNED_PROP) || GetClassName() == "skinnedmesh";
	std::string model = DescribeModel();
	if (chunks.SavedIf(plain && GetNodeFile().empty() && !model.empty(), {CHUNK_MODEL, "model"}, KRStringText(model)))
		LoadModel(model);
	// The slot has to follow the model: without a mesh PlaySlot would note the number and play
	// nothing.
	int32_t slot = m_nChosenSlot;
	if (chunks.SavedIf(plain && slot != SkinnedMultiMesh::NONE, {CHUNK_SLOT, "slot"}, slot))
		PlaySlot(slot);
}

int32_t SkinnedMeshNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr auto LOAD_PART = [](auto &node, Arguments in)
	{ node.LoadMesh(in.Text(0).c_str(), in.Integer(1)); };
	// For "loadmtl" the first argument counts from 1: 1 becomes 0, while 0 and anything below
	// become -1.
	static constexpr Word<SkinnedMeshNode> WORDS[] = {
	    {Whole("loadskm"), AtLeast(1, REFUSE),
	     [](auto &node, Arguments in) { node.LoadSkinnedMesh(in.Text(0).c_str()); }},
	    {Whole("loadmesh"), AtLeast(1, REFUSE), LOAD_PART},
	    {Whole("loadhskin"), AtLeast(1, REFUSE),
	     [](auto &node, Arguments in)
	     {
		     if (!node.EnsureMesh().GetMesh(in.Integer(1))) // else the weights have come with the mesh
			     LOAD_PART(node, in);
	     }},
	    {Whole("loadmtl"), AtLeast(2, REFUSE),
	     [](auto &node, Arguments in)
	     { node.EnsureMesh().LoadMaterial(std::max(in.Integer(0), 0) - 1, in.Text(1).c_str(), in.Integer(2)); }},
	    {Whole("loadani"), AtLeast(1, REFUSE), [](auto &node, Arguments in) { node.PlayClip(in.Text(0).c_str()); }},
	    {Whole("setani"), AtLeast(1, REFUSE), [](auto &node, Arguments in) { node.PlaySlot(in.Integer(0)); }},
	};
	// Words that the table does not answer go on to the base class.
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return BoneNode::HandleCommand(word, arguments, count, result);
}

// ---- Props

SkinnedPropNode::SkinnedPropNode()
{
	m_nClassMask |= NODECLASS_SKINNED_PROP;
}

Node *SkinnedPropNode::Duplicate(const char *name, const KRVECTOR3 *offset, Node *target)
{
	SkinnedPropNode *copy = MakeCopy<SkinnedPropNode>("skinnedprop", name, target);
	return copy ? SkinnedMeshNode::Duplicate(name, offset, copy) : nullptr;
}

int32_t SkinnedPropNode::Refresh(KRAbsoluteTime now)
{
	// Both are asked because a clip played by name or as a wait idle may have no slot, and a slot
	// may have no clip. Until a skeleton is loaded PlaySlot fails and is tried again at each
	// frame.
	if (m_pMesh && m_pMesh->GetLowerBodyCurrentAnimSlot() < 0 && m_pMesh->GetLowerBodyCurrentAnim() < 0)
		PlaySlot(0);
	return SkinnedMeshNode::Refresh(now);
}
