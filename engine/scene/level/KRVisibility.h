#pragma once

#include "engine/foundation/KRTime.h"
#include "engine/foundation/KRTypes.h"

#include <array>
#include <cstdint>
#include <vector>

class KRBoundingBox;
class KRLevelContainer;
class KRSceneContainer;
class PortalNode;
class ViewPortField;

// A part of a view, in whole pixels from its top left corner.
struct ScreenRegion
{
	bool IsEmpty() const { return right <= left || bottom <= top; }
	bool operator==(const ScreenRegion &other) const = default;

	int32_t left = 0, top = 0, right = 0, bottom = 0;
};

// The part of a view through which a scene is seen, and the frustum behind that part. Every scene is drawn with the
// whole view's projection, so that edges meet at a portal to the last pixel; the region only culls and scissors.
class KRVisibilityClipper
{
public:
	void CloneMasterView(ViewPortField &view); // all that the view's camera sees
	void ClipToPortal(const PortalNode &portal);
	bool Merge(const KRVisibilityClipper &other); // to the rectangle around both; false when nothing was added

	bool IsEmpty() const { return m_Region.IsEmpty(); }

	// False only for what is surely not seen
	bool TestVisibility(const KRBoundingBox &box, const KRMATRIX &matrix) const;
	bool TestVisibility(float size, const KRMATRIX &matrix) const; // the cube from -size to size
	bool TestVisibility(const PortalNode &portal) const;           // which must also face the viewer

	const KRMATRIX &GetProjection() const { return m_Projection; }
	const KRMATRIX &GetView() const { return m_View; }
	KRVECTOR3 GetEye() const { return m_vEye; }
	const KRVIEWPORT &GetMasterViewport() const { return m_MasterViewport; } // the whole view on the display
	KRVIEWPORT GetViewport() const;                                          // the region on the display
	ViewPortField *GetMasterView() const { return m_pMasterView; }           // only while that view is drawn

private:
	void CalculateClipPlanes();
	bool IsAtEye(const PortalNode &portal) const;

	KRMATRIX m_Projection, m_View, m_ViewProjection;
	KRVECTOR3 m_vEye;
	float m_fNear = 0, m_fFar = 0;
	KRVIEWPORT m_MasterViewport;
	ScreenRegion m_Region;
	std::array<KRPLANE, 6> m_ClipPlanes; // in the world, facing inwards
	ViewPortField *m_pMasterView = nullptr;
};

// Portal culling: the scenes that one view sees, from the sky over the farthest to the camera's own.
class KRVisibilityList
{
public:
	struct Entry
	{
		KRSceneContainer *scene; // the level's, which clears this list when it gives a scene up
		float depth;             // grows with each portal on the way to it
	};

	void Build(KRLevelContainer &level, ViewPortField &view, KRAbsoluteTime time);
	void Render(uint32_t pass, KRAbsoluteTime time) const;
	void Clear() { m_Scenes.clear(); }

	const std::vector<Entry> &GetScenes() const { return m_Scenes; }
	const KRVisibilityClipper &GetMasterClipper() const { return m_Master; }
	bool Contains(const KRSceneContainer *scene) const;

private:
	void AddScene(KRSceneContainer &scene, const KRVisibilityClipper &clipper, float depth);
	void TraversePortals(const KRSceneContainer &scene, float depth);

	KRVisibilityClipper m_Master;
	std::vector<Entry> m_Scenes;
};
