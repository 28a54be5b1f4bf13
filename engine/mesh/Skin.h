#pragma once

#include "engine/foundation/KRTypes.h"

#include <span>
#include <vector>

class KRVertexBuffer;
class Mesh;
class Skeleton;
struct SimpleBone;

// One body part of one figure, bent around its bones by the processor ("linear blend skinning").
class Skin
{
public:
	// Ties the mesh's joints to the bones of the same names. A joint that is no bone rides on the nearest one above it.
	// The mesh must outlive it.
	Skin(const Mesh &mesh, const Skeleton &skeleton);
	~Skin();
	Skin(const Skin &) = delete;
	Skin &operator=(const Skin &) = delete;

	// The vertices in this pose. The work is done only when the pose has another number than last time.
	KRVertexBuffer &Bend(std::span<const SimpleBone> bones, uint32_t poseNumber);

private:
	struct Joint
	{
		int32_t nBone = -1;
		KRMATRIX inverseBind;
		KRMATRIX matrix; // from the mesh into the pose
	};

	void MakeVertices();

	const Mesh &m_Mesh;
	std::vector<Joint> m_Joints;
	KRVertexBuffer *m_pVertices = nullptr; // one reference; made at the first draw
	uint32_t m_nPoseNumber = 0;
};
