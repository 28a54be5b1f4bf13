#pragma once

#include "engine/mesh/MeshRef.h"
#include "engine/render/materials/MaterialRef.h"
#include "engine/scene/BoneNode.h"

#include <array>

class TreeTopMesh;

// A tree ("tree"), usually from a node script: a rigid trunk that stops bodies and lets shots pass, and a crown whose
// leaves face the camera, shimmy and sway.
class TreeNode : public BoneNode
{
public:
	TreeNode();
	~TreeNode() override; // leaves the physics while its trunk is still there

	void RenderGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time) override;
	void SetLeafVSConstants(const BaseCameraNode &camera) const; // what the crown is placed by

	KRVECTOR3 GetAABBCenter() const override;
	float GetAABBRadius() const override;
	OBBTree *GetOBBTree() override;
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsNode(const Sweep &sweep) override;
	CollisionResponse HandleCollision(Node *other, const TRIANGLE_COLLISION_DATA &contact, float *impulse) override;

	void FinishLoading() override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	// Every fourth leaf turns by the same wave.
	struct Wave
	{
		float fBaseAngle, fMaxAngle; // degrees
		float fSpeed;                // radians a second
	};

	void LoadTrunk(const char *mesh);
	void LoadTop(const char *mesh);
	void SetWave(int32_t index, float Wave::*field, float value);

	MeshRef m_pTrunk;
	std::unique_ptr<TreeTopMesh> m_pTop;
	MaterialRef m_TrunkMaterial, m_TopMaterial;
	KRVECTOR3 m_vSelfIllumination; // on the crown
	float m_fLeafScale;
	float m_fSwayStart = 200, m_fSwayFalloff = 0.0001f, m_fSwayMax;
	std::array<Wave, 4> m_aWaves = {{{-90, 45, 1}, {90, 90, 2}, {-90, -90, 1.2f}, {90, 45, 1.3f}}};
};
