#pragma once

#include "engine/files/KRResource.h"
#include "engine/foundation/KRBoundingBox.h"
#include "engine/foundation/KRTime.h"

#include <memory>
#include <string>
#include <vector>

class KRRenderable;
class KRVisibilityClipper;

// The static geometry of a scene that shares one light map.
class KRZone : public KRResource
{
public:
	KRZone();
	~KRZone() override;

	// A damaged zone keeps the renderables that were whole, and answers false.
	bool Read(KRResourceFile *file) override;
	bool Write(KRResourceFile *file) override;

	void AddRenderable(std::unique_ptr<KRRenderable> renderable); // the bounds grow around its own
	const std::vector<std::unique_ptr<KRRenderable>> &GetRenderables() const { return m_Renderables; }
	const KRBoundingBox &GetBounds() const { return m_Bounds; }
	// The name is stored with the zone even when there is no such texture yet.
	void SetLightMapTexture(const char *name);

	// Once a frame, and then for each view. From a sort key of 0 on the nearest renderables are drawn first.
	void Refresh(KRAbsoluteTime time);
	void BuildVisibility(const KRVisibilityClipper &clipper, const KRMATRIX &matrix, float sort);
	bool Render(uint32_t flags, const KRMATRIX &matrix, KRAbsoluteTime time); // false outside the main pass
	void SeeEverything();                                                     // in place of BuildVisibility

private:
	struct Seen
	{
		KRRenderable *renderable;
		float distance;
	};

	void TakeLightMap(const char *name);

	std::vector<std::unique_ptr<KRRenderable>> m_Renderables;
	std::vector<Seen> m_Visible; // in the last view, in the order of drawing
	KRBoundingBox m_Bounds;
	std::string m_sLightMap;
	int32_t m_nLightMap = -1; // a texture, one use
};
