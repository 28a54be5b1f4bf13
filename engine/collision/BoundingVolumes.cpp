/*
 * Answers questions about a list of boxes and spheres in a node's own space; the world matrix
 * comes in with each call that needs it, so a node that moves leaves nothing to update.
 */
#include "engine/collision/BoundingVolumes.h"

#include "engine/foundation/KRMath.h"
#include "engine/render/RenderUtility.h"

KRVECTOR3 BoxBVol::GetWorldCenter(const KRMATRIX &world) const
{
	return TransformPoint(placement.GetPos(), world);
}

const BoxBVol *BoundingVolumeList::GetFirstBox() const
{
	// The order of AddToTail decides which box is first. The pointer looks into the vector, so a
	// later AddToTail may leave it dangling.
	for (const Volume &volume : m_aVolumes)
		if (const BoxBVol *box = std::get_if<BoxBVol>(&volume))
			return box;
	return nullptr;
}

void BoundingVolumeList::RenderGeometry(const KRMATRIX &world) const
{
	constexpr uint32_t FAINT_GREEN = 0x40FF4060;
	constexpr uint32_t SEE_THROUGH = 0xB000B;
	for (const Volume &volume : m_aVolumes)
	{
		if (const BoxBVol *box = std::get_if<BoxBVol>(&volume))
		{
			const KRVECTOR3 size = box->halfSize * 2;
			gRenderUtility->DrawCube(box->placement * world, size.x, size.y, size.z, FAINT_GREEN, SEE_THROUGH);
		}
		else if (const SphereBVol *sphere = std::get_if<SphereBVol>(&volume))
			gRenderUtility->DrawSphere(TransformPoint(sphere->center, world), sphere->radius, FAINT_GREEN, SEE_THROUGH);
	}
}
