/*
 * Supplies a character body that stands in a scene and can be shot at or bumped into, but decides
 * nothing. StandAt loads the mesh and places it; the overrides answer the engine with fixed values
 * or with the node's own matrix and bones. Call StandAt before asking for the head or foot, since
 * those are bones of the mesh it loads.
 */
#pragma once

#include "engine/foundation/KRMath.h"
#include "engine/mesh/CharacterBody.h"
#include "engine/mesh/SkinnedMultiMesh.h"

// A character for the engine's own tests: the soldier's skeleton and hit boxes, and no mind. A test derives from him
// and overrides what it wants to hear of.
struct PlainCharacter : CharacterBody
{
	void StandAt(KRVECTOR3 feet)
	{
		// Comes first, because the bone lookup and the refresh below work on the loaded mesh.
		LoadSkinnedMesh("soldier");
		m_nFloatBone = FindBoneIDByName("float");
		PlaySlot(0);
		m_pMesh->Refresh(GetNodeTime());
		SetVisible(true);
		SetBSRadius(60);
		SetSphereIntersectFlags(SWEEP_SHOOTABLE | SWEEP_COLLIDEABLE);
		Place(Translation(feet));
		SkinnedMeshNode::TryToMove(); // which lifts him to his hip
		// Reset after both moves, so that being put in place does not count as motion.
		ResetOldMatrix();
	}

	bool IsConscious() const override { return true; }
	float GetBSphereRadius() const override { return 15; }

	// The first-person matrix is that of the body itself, while the camera positions below are
	// taken from the head.
	KRMATRIX CalculateFirstPersonMatrix() override { return m_World; }
	const KRMATRIX &GetFirstPersonMatrix() const override { return m_World; }
	KRVECTOR3 GetFirstPersonCameraPos() const override { return GetSightPoint(SIGHT_HEAD); }
	KRVECTOR3 GetMouseLookCameraPos() const override { return GetSightPoint(SIGHT_HEAD); }
	KRVECTOR3 GetMouseLookViewVector() const override { return GetFacingVector(); }
	bool IsInVehicle() const override { return false; }
	bool RenderFirstPersonGeometry(BaseCameraNode *, uint32_t, KRAbsoluteTime) override { return false; }

	// An empty optional: he is on his way nowhere.
	std::optional<KRVECTOR3> GetDestination() const override { return {}; }
	void AdjustDestination(KRVECTOR3) override {}
	void AddShotStress(float) override {}
	void TestForBulletWhiz(KRVECTOR3, KRVECTOR3, float) override {}
	void WarnOfGrenade(KRVECTOR3) override {}
	void DoneDying() override {}

	void GetAISightData(KRVECTOR3 &eye, KRVECTOR3 &direction) const override
	{
		eye = GetSightPoint(SIGHT_HEAD);
		direction = GetFacingVector();
	}
	bool IsHostileTo(const CharacterBody &) const override { return false; }
	bool HasNightVision() const override { return false; }
	void Perceive(const Perception &) override {}
	KRAbsoluteTime GetLastShotTime() const override { return {}; }
	float GetVisibleDistance(bool) const override { return m_fVisibleDistance; }
	KRVECTOR3 GetSightPoint(SightPoint point) const override
	{
		// Whatever is neither the origin nor the head is answered with the left foot.
		return point == SIGHT_ORIGIN
		           ? GetPos()
		           : GetBoneWorldMat(FindBoneIDByPartialName(point == SIGHT_HEAD ? "head" : "l_foot")).GetPos();
	}
};
