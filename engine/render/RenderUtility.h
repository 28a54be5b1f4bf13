#pragma once

#include "engine/files/KRStoredEnums.h"
#include "engine/foundation/KRBoundingBox.h"
#include "engine/foundation/KRTypes.h"

#include <cstdint>
#include <memory>

class KRVertexBuffer;
class RenderUtilityMaterial;
class ScreenspaceMaterial;

// Draws at once what needs no geometry of its own: the pictures and plain quads that every widget is made of, and
// lines, boxes, spheres and labels in the scene. Colours are 0xRRGGBBAA.
//
// The flags of the scene's shapes: 0x8 with 0x80000 tests the depth, 0x10 with 0x100000 writes it, 0x4 hides a shape's
// inside, 0x4 with 0x40000 its outside, 0x20000 blends. 0x19001B is a solid shape.
class RenderUtility
{
public:
	static constexpr uint32_t VEIL = 0xA000B; // tests the depth, and blends
	static constexpr uint32_t THROUGH_EVERYTHING = 0x10001;

	RenderUtility();
	~RenderUtility();
	RenderUtility(const RenderUtility &) = delete;
	RenderUtility &operator=(const RenderUtility &) = delete;

	// On the screen. Rectangles are fractions of the current viewport, 0, 0 at its top left; null is all of it. The
	// matrix moves the quad's corners in clip space, -1..1 with y up. Texture -1 multiplies the picture by the colour.
	void DrawScreenSpacePolygon(int32_t texture, const KRFLOATRECT *textureRectangle, const KRFLOATRECT *rectangle,
	                            uint32_t color, const KRMATRIX *matrix = nullptr);
	void DrawScreenSpacePolygon(float extraHeight, int32_t texture); // full width, and so much higher than the viewport
	void DrawScreenSpaceDarkeningPolygon(float red, float green, float blue, float alpha);
	void
	DrawScreenSpaceBrighteningPolygon(uint32_t color); // a full channel doubles that of the picture, a half keeps it
	// Before the world is drawn: it is not painted where this picture, drawn over it later, will hide it fully.
	void CoverScreenSpace(int32_t texture, const KRFLOATRECT &rectangle, uint32_t color);

	// In the scene. Points are in the world, or where the matrix brings them.
	void DrawLine(KRVECTOR3 from, KRVECTOR3 to, uint32_t colorFrom, uint32_t colorTo, uint32_t flags,
	              const KRMATRIX *matrix = nullptr);
	void DrawLineList(uint32_t count, const KRVECTOR3 *points, uint32_t color, uint32_t flags,
	                  const KRMATRIX *matrix = nullptr); // two points for each line
	void DrawBoundingBox(const KRMATRIX *matrix, const KRBoundingBox &box, uint32_t color, uint32_t flags);
	void DrawCube(const KRMATRIX &matrix, float x, float y, float z, uint32_t color, uint32_t flags); // edge lengths
	void DrawSphere(KRVECTOR3 center, float radius, uint32_t color, uint32_t flags);
	void DrawText3D(KRVECTOR3 position, const char *text, uint32_t size, const char *font, uint32_t color,
	                uint32_t flags); // draws nothing when the font cannot be had

private:
	void DrawLines(uint32_t count, const KRVECTOR3 *points, const uint32_t *colors, uint32_t flags,
	               const KRMATRIX *matrix);
	void DrawShape(KRVertexBuffer &shape, KRPRIMITIVETYPE type, uint32_t primitives, const KRMATRIX &world,
	               uint32_t color, uint32_t flags);

	std::unique_ptr<RenderUtilityMaterial> m_pShapeMaterial;
	std::unique_ptr<ScreenspaceMaterial> m_pScreenMaterial;
	KRVertexBuffer *m_pLines, *m_pCube, *m_pSphere; // one reference each
};

extern RenderUtility *gRenderUtility; // null while there is no picture
