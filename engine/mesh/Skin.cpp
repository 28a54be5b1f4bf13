/*
 * Bends a mesh's vertices around a skeleton on the processor. The constructor matches joints to
 * bones once; Bend then turns the bones' matrices into joint matrices and blends positions and
 * normals into a vertex buffer that the object owns. The mesh itself is only read, so several
 * skins can share it.
 */
#include "engine/mesh/Skin.h"

#include "engine/foundation/KRMath.h"
#include "engine/mesh/Mesh.h"
#include "engine/mesh/animation/SimpleBone.h"
#include "engine/mesh/animation/Skeleton.h"
#include "engine/render/geometry/VertexBuffer.h"

Skin::Skin(const Mesh &mesh, const Skeleton &skeleton) : m_Mesh(mesh)
{
	for (const GltfJoint &joint : mesh.GetJoints())
	{
		const int32_t bone = skeleton.FindBoneIDByName(joint.name);
		// The copy of the parent's entry brings its bone and bind matrix along, so parents must
		// stand before their children in the list.
		if (bone != Skeleton::NO_BONE)
			m_Joints.push_back({bone, joint.inverseBind, {}});
		else
			m_Joints.push_back(joint.parent >= 0 ? Joint(m_Joints[joint.parent]) : Joint());
	}
}

Skin::~Skin()
{
	if (m_pVertices)
		m_pVertices->Release();
}

void Skin::MakeVertices()
{
	m_pVertices = new KRVertexBuffer({{KRSTREAM_POSITION, sizeof(KRVECTOR3)}, {KRSTREAM_NORMAL, sizeof(KRVECTOR3)}},
	                                 m_Mesh.GetVertexBuffer().GetNumElements());
	KRVertexStream *texCoords = m_Mesh.GetVertexBuffer().GetStream(KRSTREAM_TEXCOORD0);
	texCoords->AddRef();
	m_pVertices->SetStream(KRSTREAM_TEXCOORD0, texCoords);
}

KRVertexBuffer &Skin::Bend(std::span<const SimpleBone> bones, uint32_t poseNumber)
{
	// The first call bends whatever its number is, since the new buffer holds no pose yet.
	if (!m_pVertices)
		MakeVertices();
	else if (poseNumber == m_nPoseNumber)
		return *m_pVertices;
	m_nPoseNumber = poseNumber;

	for (Joint &joint : m_Joints)
		if (joint.nBone != Skeleton::NO_BONE)
			joint.matrix = joint.inverseBind * bones[joint.nBone].matrix;

	const std::span<const KRVECTOR3> restPositions = m_Mesh.GetPositions(), restNormals = m_Mesh.GetNormals();
	const std::span<const GltfInfluence> influences = m_Mesh.GetInfluences();
	auto *positions = static_cast<KRVECTOR3 *>(m_pVertices->Lock(KRSTREAM_POSITION));
	auto *normals = static_cast<KRVECTOR3 *>(m_pVertices->Lock(KRSTREAM_NORMAL));
	for (size_t vertex = 0; vertex < influences.size(); ++vertex)
	{
		KRVECTOR3 position, normal;
		for (size_t i = 0; i < 4; ++i)
		{
			const float weight = influences[vertex].weights[i];
			// An unused influence is skipped before its joint number is looked up.
			if (weight == 0)
				continue;
			const KRMATRIX &matrix = m_Joints[influences[vertex].joints[i]].matrix;
			position += TransformPoint(restPositions[vertex], matrix) * weight;
			normal += TransformDirection(restNormals[vertex], matrix) * weight;
		}
		positions[vertex] = position;
		// Blending shortens normals: two at right angles, half of each, give a length of 0.71. A
		// full first weight leaves the length alone, which saves the root.
		normals[vertex] = influences[vertex].weights[0] == 1 ? normal : Normalized(normal);
	}
	m_pVertices->Unlock(KRSTREAM_POSITION);
	m_pVertices->Unlock(KRSTREAM_NORMAL);
	return *m_pVertices;
}
