/*
 * Joins a multi-mesh to a skeleton: it loads both, ties each part to the bones, draws the result
 * and answers questions about bones. A part either bends through a Skin or is drawn rigidly, on a
 * bone or at the model's origin. Skins and hit boxes depend on the pose's skeleton and bones, so
 * they are made anew whenever the pose is replaced or copied. The pose number links posing to
 * drawing: a skin bends again only when it has changed.
 */
#include "engine/mesh/SkinnedMultiMesh.h"

#include "engine/mesh/Mesh.h"
#include "engine/mesh/Skin.h"
#include "engine/mesh/animation/AnimationManager.h"
#include "engine/render/KRRenderer.h"

#include <algorithm>

SkinnedMultiMesh::SkinnedMultiMesh() = default;

// Skins are made anew, since each owns the vertices of one pose. The event list and the wait idle
// flag are not taken over.
SkinnedMultiMesh::SkinnedMultiMesh(const SkinnedMultiMesh &other)
    : MultiMesh(other), m_Pose(other.m_Pose), m_Parts(other.m_Parts.size()), m_CurrentSlots(other.m_CurrentSlots),
      m_FireSlots(other.m_FireSlots), m_bAnimating(other.m_bAnimating)
{
	for (int32_t part = 0; part < GetNumInstances(); ++part)
	{
		// Set before TieSkin, which reads it to tell riding parts from bending ones.
		m_Parts[part].nBone = other.m_Parts[part].nBone;
		TieSkin(part);
	}
	// The boxes point at bone matrices, so copied ones would follow the other model's bones.
	CollectHitBoxes();
}

SkinnedMultiMesh::~SkinnedMultiMesh() = default;

std::unique_ptr<MultiMesh> SkinnedMultiMesh::Duplicate() const
{
	return std::make_unique<SkinnedMultiMesh>(*this);
}

// ---- Loading

bool SkinnedMultiMesh::LoadSkinnedMesh(const char *name)
{
	// Acquired before anything is changed, so a failure leaves the old skeleton playing.
	std::shared_ptr<Skeleton> skeleton = gAnimationManager->AcquireSkeleton(name);
	if (!skeleton)
		return false;

	if (m_Events)
		m_Events->Clear(); // they are the old skeleton's
	m_Pose.emplace(std::move(skeleton));
	m_CurrentSlots = {NONE, NONE};
	m_bWaitIdle = false;
	// Parts loaded before the skeleton get their skins now, and the others are matched to the new
	// bones. A new skin has no vertices, so it bends at its next draw even though the pose number
	// is the same.
	for (int32_t part = 0; part < GetNumInstances(); ++part)
		TieSkin(part);
	CollectHitBoxes();
	return true;
}

bool SkinnedMultiMesh::LoadMesh(const char *name, int32_t part)
{
	if (!MultiMesh::LoadMesh(name, part))
		return false;
	m_Parts.resize(GetNumInstances());
	// A part that rode on a bone before is freed from it, or TieSkin would refuse it a skin.
	m_Parts[part].nBone = NONE;
	TieSkin(part);
	return true;
}

bool SkinnedMultiMesh::LoadSkin(const char *name, int32_t part)
{
	return GetMesh(part) || LoadMesh(name, part);
}

int32_t SkinnedMultiMesh::AttachMesh(const char *name, int32_t bone)
{
	const int32_t part = GetNumInstances();
	if (!LoadMesh(name, part))
		return NONE;
	// Drops the skin that LoadMesh may have made: an attached mesh stays rigid even if it has
	// weights.
	m_Parts[part] = {nullptr, bone};
	return part;
}

void SkinnedMultiMesh::TieSkin(int32_t part)
{
	const Mesh *mesh = GetMesh(part);
	const bool bends = m_Pose && mesh && !mesh->GetInfluences().empty() && m_Parts[part].nBone == NONE;
	m_Parts[part].pSkin = bends ? std::make_unique<Skin>(*mesh, m_Pose->GetSkeleton()) : nullptr;
}

void SkinnedMultiMesh::CollectHitBoxes()
{
	m_HitBoxes = {};
	for (size_t bone = 0; bone < GetBones().size(); ++bone)
	{
		const Skeleton::Bone &shape = GetSkeleton()->GetBones()[bone];
		// A bone whose half size is zero has no hit box.
		if (shape.vHalfSize != KRVECTOR3{})
			m_HitBoxes.AddBox({int32_t(bone), shape.vHalfSize, shape.vCenter, &GetBones()[bone].matrix});
	}
}

// ---- Drawing

void SkinnedMultiMesh::Render(const KRMATRIX &world, uint32_t pass, KRAbsoluteTime time)
{
	if (!gKRRenderer->GetDisplayLists())
		return;
	for (int32_t number = 0; number < GetNumInstances(); ++number)
	{
		const MeshInstance *instance = GetMeshInstance(number);
		if (!instance || !instance->bVisible)
			continue;
		const Part &part = m_Parts[number];
		// A bending part has no bone of its own and gets plain `world`, as its vertices are
		// already posed in the model's axes.
		gKRRenderer->SetTransform(KRTRANSFORM_WORLD, GetBoneWorldMat(part.nBone, world));
		instance->Render(pass, time, part.pSkin ? &part.pSkin->Bend(GetBones(), m_nPoseNumber) : nullptr);
	}
}

// ---- Bones

int32_t SkinnedMultiMesh::FindBoneIDByName(const char *name) const
{
	return m_Pose ? GetSkeleton()->FindBoneIDByName(name) : NONE;
}

int32_t SkinnedMultiMesh::FindBoneIDByPartialName(const char *text) const
{
	return m_Pose ? GetSkeleton()->FindBoneIDByPartialName(text) : NONE;
}

std::span<const SimpleBone> SkinnedMultiMesh::GetBones() const
{
	return m_Pose ? m_Pose->GetBones() : std::span<const SimpleBone>();
}

std::span<SimpleBone> SkinnedMultiMesh::EditBones()
{
	// Raised before the caller writes, so the next draw bends again. Take a new span for each
	// round of edits: writing through an old one after a draw would go unnoticed by the skins.
	++m_nPoseNumber;
	return m_Pose ? m_Pose->GetBones() : std::span<SimpleBone>();
}

const SimpleBone *SkinnedMultiMesh::GetBoneByID(int32_t bone) const
{
	// The cast turns -1 into a huge number, so one comparison rejects both ends.
	return size_t(bone) < GetBones().size() ? &GetBones()[bone] : nullptr;
}

SimpleBone *SkinnedMultiMesh::FindBone(int32_t bone)
{
	// Leaves the pose number alone, unlike EditBones; its callers change blend settings, not
	// matrices.
	return GetBoneByID(bone) ? &m_Pose->GetBones()[bone] : nullptr;
}

KRMATRIX SkinnedMultiMesh::GetBoneNodeLocalMat(int32_t bone) const
{
	const SimpleBone *found = GetBoneByID(bone);
	return found ? found->matrix : KRMATRIX();
}

KRMATRIX SkinnedMultiMesh::GetBoneWorldMat(int32_t bone, const KRMATRIX &world) const
{
	const SimpleBone *found = GetBoneByID(bone);
	return found ? found->matrix * world : world;
}

KRVECTOR3 SkinnedMultiMesh::GetBoneWorldPos(int32_t bone, const KRMATRIX &world) const
{
	return TransformPoint(GetBoneNodeLocalMat(bone).GetPos(), world);
}

float SkinnedMultiMesh::GetHipHeight() const
{
	// The ground bone lies below the origin: at z -36 the height is 36. It is read from the
	// present pose, so it changes as the figure crouches.
	return m_Pose ? -GetBoneNodeLocalMat(GetSkeleton()->GetGroundBone()).GetPos().z : 0;
}

const CharacterOBB *SkinnedMultiMesh::GetCharacterOBB() const
{
	return m_HitBoxes.GetBoxes().empty() ? nullptr : &m_HitBoxes;
}

// ---- Turns on top of the animation

void SkinnedMultiMesh::SetUpperBodyTwistAndPitch(float twist, float pitch, float roll)
{
	if (m_Pose)
		m_Pose->m_UpperBody = {twist, pitch, roll};
}

void SkinnedMultiMesh::SetHeadYawPitchRoll(float yaw, float pitch, float roll)
{
	if (m_Pose)
		m_Pose->m_Head = {yaw, pitch, roll};
}

void SkinnedMultiMesh::SetBoneBlendQuat(int32_t bone, KRQUATERNION rotation)
{
	QuatNormalize(&rotation);
	if (SimpleBone *found = FindBone(bone))
		found->blendRotation = rotation;
}

void SkinnedMultiMesh::SetBoneBlendPercent(int32_t bone, float share)
{
	if (SimpleBone *found = FindBone(bone))
		found->blendPercent = std::clamp(share, 0.0f, 1.0f);
}

void SkinnedMultiMesh::SetBoneBlendRotIsLocal(int32_t bone, bool local)
{
	if (SimpleBone *found = FindBone(bone))
		found->blendIsLocal = local;
}
