#pragma once

#include "engine/scene/Node.h"

#include <array>

// A flat opening with four corners, through which one scene is seen from another and nodes pass into it. Each of the
// two scenes has a portal of its own there, the other's opposite face. Its normal points out of its scene, and only
// what moves that way passes through.
class PortalNode : public Node
{
public:
	using Corners = std::array<KRVECTOR3, 4>;

	PortalNode();
	~PortalNode() override;

	// The link
	PortalNode *GetOppositeFace() const { return m_pOppositeFace.Get(); }
	void SetOppositeFace(PortalNode *face) { m_pOppositeFace = face; } // makes no link back
	KRSceneContainer *GetSceneBehind() const;                          // null while it leads nowhere
	bool LinkToNearest();                 // of another scene's portals, when that is less than a unit away
	void LinkToPortal(PortalNode &other); // and moves the other's scene so that the two meet
	void PlaceInWorld();                  // from its scene's space, where the file has it; only the first call acts

	// The opening
	void SetLocalCorners(const Corners &corners);
	const Corners &GetWorldCorners() const { return m_WorldCorners; }
	const KRPLANE &GetFacePlane() const { return m_FacePlane; }
	KRVECTOR3 GetFaceNormal() const { return {m_FacePlane.a, m_FacePlane.b, m_FacePlane.c}; }
	KRVECTOR3 CalcCenter() const;
	float CalculateDistanceToFace(KRVECTOR3 point) const;
	bool TestCrossing(const KRMATRIX &from, const KRMATRIX &to) const; // of the way between their positions
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsNode(const Sweep &sweep) override; // by its centre

	void SetScene(KRSceneContainer *scene) override;
	void SetTransform(const KRMATRIX &world, bool movePhysics = true) override;
	int32_t Refresh(KRAbsoluteTime now) override;

	// Its part of the scene's file, and of the scenario
	[[nodiscard]] bool ReadStatic(KRFile *file);
	[[nodiscard]] bool WriteStatic(KRFile *file) const;
	const std::string &GetStoredName() const { return m_sStoredName; } // its name in scripts may have a number added
	void SetStoredName(const char *name) { m_sStoredName = name; }
	void ListChunks(Chunks &chunks) override;

	uint32_t GetCommandHandlerType() const override { return FourCC("Port"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	void UpdatePlanesAndRadius();
	void CalculateConstraintPlanes();
	bool FindCrossing(KRVECTOR3 start, KRVECTOR3 end, float *fraction) const;
	void Unlink();
	void Link(PortalNode &other);

	Handle<PortalNode> m_pOppositeFace;
	Corners m_LocalCorners, m_WorldCorners;
	KRPLANE m_FacePlane;
	std::array<KRPLANE, 4> m_EdgePlanes; // facing inwards
	bool m_bInWorld = false;
	std::string m_sStoredName;

	// Carried through loading and saving, and read by nothing
	std::string m_sLinkName;
	std::array<float, 5> m_StoredValues{};
};
