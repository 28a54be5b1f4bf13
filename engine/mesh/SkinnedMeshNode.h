#pragma once

#include "engine/scene/BoneNode.h"

class SkinnedMultiMesh;

// An animated model in a scene ("skinnedmesh"), and the base of characters and vehicles. It faces -Y. It is refreshed
// every frame: the mesh is posed, the node moves by the root motion, and then the animations' events reach its
// HandleCommand, so that they may replace a state or delete a weapon.
class SkinnedMeshNode : public BoneNode
{
public:
	SkinnedMeshNode();
	~SkinnedMeshNode() override; // leaves the physics while its bones are still there

	Node *Duplicate(const char *name, const KRVECTOR3 *offset, Node *target) override;
	int32_t Refresh(KRAbsoluteTime now) override;
	void RenderGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time) override;
	KRVECTOR3 GetFacingVector() const override { return -m_World.GetRow(1); }

	// Its model. The bounding radius grows to hold it.
	virtual bool LoadSkinnedMesh(const char *name);                    // the skeleton; false when it cannot be loaded
	bool LoadMesh(const char *name, int32_t part);                     // a body part with its skin and materials
	SkinnedMultiMesh *GetSkinnedMesh() const { return m_pMesh.get(); } // null before anything was loaded
	int32_t FindBoneIDByName(const char *name) const override;         // -1 for none, as the next
	int32_t FindBoneIDByPartialName(const char *text) const;
	KRMATRIX GetBoneWorldMat(int32_t bone) const override; // its own matrix for a bone that it does not have
	KRVECTOR3 GetAABBCenter() const override;
	float GetAABBRadius() const override;
	OBBTree *GetOBBTree() override; // of part 0 at rest
	// Against the hit boxes, or without any against that tree
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsNode(const Sweep &sweep) override;

	// Animations, as the mesh's: 0 for success, 1 without a mesh. Only subclasses read `halfOnly`.
	virtual int32_t SetAnimations(int32_t slot, KRScaledTime time, float blend, bool upper, bool halfOnly, float start);
	virtual int32_t SetFFAnimations(int32_t slot, KRScaledTime time, float blend, float start, bool upper,
	                                bool halfOnly);
	virtual int32_t RestartCurrentAnimationSlot(int32_t slot, bool upper, KRScaledTime time, float start);
	virtual float GetAnimationLength(int32_t slot) const;  // seconds; 0 without a clip
	void PlaySlot(int32_t slot);                           // on both halves, from now
	void SetClockRate(float rate) { m_fTimeScale = rate; } // a time scale that may also run backwards
	virtual void AnimHasEnded() {}                         // a wait idle has

	// Scenarios and scripts
	void ListChunks(Chunks &chunks) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

protected:
	// Moves the node by the move vector and clears that. A figure keeps its feet on the terrain.
	virtual void TryToMove();

	std::unique_ptr<SkinnedMultiMesh> m_pMesh;
	KRVECTOR3 m_vMove;       // in the world: what it is still to move, with this frame's root motion
	KRVECTOR3 m_vRootMotion; // in the world: of this frame

private:
	SkinnedMultiMesh &EnsureMesh();
	void PlayClip(const char *name);
	std::string DescribeModel() const;
	void LoadModel(const std::string &description);
	bool RunEvents(); // false when one has deleted the node

	// As they were asked for, found or not: the disc maker saves levels whose models it cannot see.
	std::string m_sSkeletonName;
	std::vector<std::string> m_PartNames;
	int32_t m_nChosenSlot = -1;

	float m_fHipHeight = 0; // that the last move has allowed for: a figure is placed by its feet
};

// A figure or machine that belongs to the scenery ("skinnedprop"). Unless it was told otherwise, it plays slot 0.
class SkinnedPropNode : public SkinnedMeshNode
{
public:
	SkinnedPropNode();

	Node *Duplicate(const char *name, const KRVECTOR3 *offset, Node *target) override;
	int32_t Refresh(KRAbsoluteTime now) override;
};
