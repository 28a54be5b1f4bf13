#pragma once

#include "engine/mesh/GeometryDecal.h"
#include "engine/mesh/MultiMesh.h"
#include "engine/scene/BoneNode.h"

// A rigid model in a scene ("mesh"): a crate, a door, a weapon, a bullet. With hit points it can be destroyed; it is
// then hidden and never deleted, so that a restart can bring it back.
class MeshNode : public BoneNode
{
public:
	MeshNode();
	~MeshNode() override; // leaves the physics while its tree is still there

	Node *Duplicate(const char *name, const KRVECTOR3 *offset, Node *target) override;
	int32_t Refresh(KRAbsoluteTime now) override;
	void RenderGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time) override;

	// Its model. The bounding radius grows to hold it.
	virtual bool LoadMesh(const char *name, int32_t instance = 0);
	bool LoadMtl(int32_t slot, const char *name, int32_t instance = 0); // slots count from 0, in scripts from 1
	void SetMesh(std::shared_ptr<MultiMesh> mesh);                      // many may share one, as tracers do; or null
	MultiMesh *GetMultiMesh() const { return m_pMesh.get(); }           // null without one
	MeshInstance *GetMeshInstance(int32_t instance) const;              // null for none
	KRVECTOR3 GetAABBCenter() const override;
	float GetAABBRadius() const override;
	OBBTree *GetOBBTree() override;

	// Being hit
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsNode(const Sweep &sweep) override;
	void AddGeometryDecal(Mesh *mesh, int32_t material, GEOMETRYDECAL_MODE mode, const KRMATRIX &matrix) override;
	size_t CountDecals() const { return m_Decals.Count(); }
	void TakeDamage(float amount, uint32_t kind, KRVECTOR3 point, const KRVECTOR3 *direction, int32_t part,
	                bool flag) override;
	int32_t GetHitPoints() const { return m_Damage.nHitPoints; }
	void SetHitPoints(int32_t points); // above 0 they make it destructible
	bool IsDestructible() const { return m_Damage.bDestructible; }
	bool IsDestroyed() const { return m_Damage.bDestructible && m_Damage.nHitPoints <= 0; }
	bool HasDestroyedText() const { return !m_Damage.sDestroyedText.empty(); }
	uint32_t GetDamageThreshold() const { return m_Damage.nThreshold; } // only more than this does harm
	void SetDamageThreshold(uint32_t threshold) { m_Damage.nThreshold = threshold; }

	// Scenarios, checkpoints and scripts
	void ListChunks(Chunks &chunks) override;
	void ListSnapshot(Record &record) override;
	uint32_t GetCommandHandlerType() const override { return FourCC("Mesh"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

protected:
	void ListHitPoints(Record &record);

private:
	struct Damage
	{
		int32_t nHitPoints = 0;
		uint32_t nThreshold = 0;
		bool bDestructible = false;
		std::string sDestroyedText; // queued when the hit points run out
		std::string sHitText;       // queued at each hit that does harm
	};

	void SetDestroyed(bool destroyed);
	template <class Change>
	void ChangeShape(Change change);

	std::shared_ptr<MultiMesh> m_pMesh;
	std::string m_sMeshName, m_sMaterialName; // the first of each, for the scenario
	NodeDecals m_Decals;
	Damage m_Damage;
	ObjectType m_nPhysicsWhenWhole = OBJECT_NONE;
};
