/*
 * Draws simple shapes at once, with two materials and three vertex buffers that are built once and
 * reused. Screen quads are turned from viewport fractions into clip space and drawn through
 * m_pScreenMaterial, whose special modes are switched on for a single draw. Lines, boxes and
 * spheres end in DrawShape, which sets colour, world matrix, states and material before it draws;
 * labels go to XFont instead. These draws overwrite the renderer's current material colour and
 * world transform, and DrawBoundingBox alone puts the colour back.
 */
#include "engine/render/RenderUtility.h"

#include "engine/foundation/KRMath.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/fonts/XFont.h"
#include "engine/render/geometry/VertexBuffer.h"
#include "engine/render/materials/RenderUtilityMaterial.h"
#include "engine/render/materials/ScreenspaceMaterial.h"
#include "platform/console/gx.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace
{

constexpr uint32_t WHITE = 0xFFFFFFFF;
// Must be even: DrawLineList cuts its list at multiples of this, and an odd number would tear a
// line's two ends apart.
constexpr uint32_t MOST_LINE_ENDS = 1024; // drawn at once; longer lists take several draws

// Depth test and depth write each need both of their bits. 0xA000B has 0x8 and 0x80000, so it
// tests; it lacks 0x10, so it does not write; 0x20000 makes it blend.
enum ShapeFlag : uint32_t
{
	CULL = 0x4,
	TEST_DEPTH = 0x8,
	WRITE_DEPTH = 0x10,
	BLEND = 0x20000,
	CULL_OUTSIDE = 0x40000,
	TEST_DEPTH_ON = 0x80000,
	WRITE_DEPTH_ON = 0x100000
};

// Every three points make one triangle; corners are repeated, as there is no index buffer. The
// caller gets the reference of the new buffer and has to release it.
KRVertexBuffer *MakeShape(const std::vector<KRVECTOR3> &triangles)
{
	uint32_t count = uint32_t(triangles.size());
	KRVertexBuffer *shape = new KRVertexBuffer({{KRSTREAM_POSITION, sizeof(KRVECTOR3)}}, count);
	std::copy(triangles.begin(), triangles.end(), static_cast<KRVECTOR3 *>(shape->Lock(KRSTREAM_POSITION)));
	shape->Unlock(KRSTREAM_POSITION);
	return shape;
}

void AddFace(std::vector<KRVECTOR3> &triangles, KRVECTOR3 a, KRVECTOR3 b, KRVECTOR3 c, KRVECTOR3 d)
{
	// Splits the quad along the diagonal from a to c. Both triangles keep the direction in which
	// a, b, c, d run, on which culling depends.
	triangles.insert(triangles.end(), {a, b, c, a, c, d});
}

// With edges of length 1 around the origin. Each face is counter-clockwise from outside.
KRVertexBuffer *MakeCube()
{
	std::vector<KRVECTOR3> triangles;
	// The sign of side also swaps the order of the corners, so that opposite faces both turn their
	// front outwards. Six faces of six points make 36 points.
	for (float side : {-0.5f, 0.5f})
	{
		AddFace(triangles, {side, -side, -0.5f}, {side, side, -0.5f}, {side, side, 0.5f}, {side, -side, 0.5f});
		AddFace(triangles, {-0.5f, side, -side}, {-0.5f, side, side}, {0.5f, side, side}, {0.5f, side, -side});
		AddFace(triangles, {-side, -0.5f, side}, {side, -0.5f, side}, {side, 0.5f, side}, {-side, 0.5f, side});
	}
	return MakeShape(triangles);
}

// Of radius 1 around the origin.
KRVertexBuffer *MakeSphere()
{
	constexpr int CELLS = 7; // around and from pole to pole
	auto point = [](int ring, int place)
	{
		// Ring 0 is the pole at z = -1 and ring 7 the one at z = 1. Place 7 comes round to place
		// 0, which closes the sphere.
		float latitude = std::numbers::pi_v<float> * (float(ring) / CELLS - 0.5f);
		float longitude = 2 * std::numbers::pi_v<float> * float(place) / CELLS;
		return KRVECTOR3{std::cos(longitude) * std::cos(latitude), std::sin(longitude) * std::cos(latitude),
		                 std::sin(latitude)};
	};
	std::vector<KRVECTOR3> triangles;
	// At a pole two corners of a cell fall together, so one of its two triangles has no area. The
	// buffer holds 7 * 7 * 6 = 294 points.
	for (int place = 0; place < CELLS; ++place)
		for (int ring = 0; ring < CELLS; ++ring)
			AddFace(triangles, point(ring, place), point(ring, place + 1), point(ring + 1, place + 1),
			        point(ring + 1, place));
	return MakeShape(triangles);
}

KRVECTOR4 ToColor(uint32_t color)
{
	// Red is in the highest byte: 0xFF800040 gives 1, about 0.5, 0 and about 0.25.
	auto channel = [color](int shift) { return float(color >> shift & 0xFF) / 255; };
	return {channel(24), channel(16), channel(8), channel(0)};
}

void SetShapeStates(uint32_t flags)
{
	bool testDepth = (flags & TEST_DEPTH) && (flags & TEST_DEPTH_ON);
	gKRRenderer->SetRenderState(KRRENDERSTATE_DEPTHTEST, testDepth);
	gKRRenderer->SetRenderState(KRRENDERSTATE_DEPTHFUNCTION, GXLessOrEqual);
	gKRRenderer->SetRenderState(KRRENDERSTATE_DEPTHWRITE, (flags & WRITE_DEPTH) && (flags & WRITE_DEPTH_ON));
	// The shapes' faces are counter-clockwise from outside, so culling that direction leaves the
	// inside visible, and culling the other leaves the outside.
	uint32_t culled = flags & CULL_OUTSIDE ? GXCullCounterClockwise : GXCullClockwise;
	gKRRenderer->SetRenderState(KRRENDERSTATE_CULLMODE, flags & CULL ? culled : GXCullNone);
	if (flags & BLEND)
		gKRRenderer->SetRenderState(KRRENDERSTATE_BLEND, true);
}

} // namespace

RenderUtility *gRenderUtility = nullptr;

RenderUtility::RenderUtility()
    : m_pShapeMaterial(std::make_unique<RenderUtilityMaterial>()),
      m_pScreenMaterial(std::make_unique<ScreenspaceMaterial>()),
      m_pLines(new KRVertexBuffer({{KRSTREAM_POSITION, sizeof(KRVECTOR3)}, {KRSTREAM_COLOR, sizeof(uint32_t)}},
                                  MOST_LINE_ENDS)),
      m_pCube(MakeCube()), m_pSphere(MakeSphere())
{
	// Set last, when the materials and buffers are already built. There is one global pointer, so
	// a second instance would take the place of the first.
	gRenderUtility = this;
}

RenderUtility::~RenderUtility()
{
	gRenderUtility = nullptr;
	m_pLines->Release();
	m_pCube->Release();
	m_pSphere->Release();
}

// ---- On the screen

void RenderUtility::DrawScreenSpacePolygon(int32_t texture, const KRFLOATRECT *textureRectangle,
                                           const KRFLOATRECT *rectangle, uint32_t color, const KRMATRIX *matrix)
{
	const KRFLOATRECT whole = {0, 0, 1, 1};
	const KRFLOATRECT &from = textureRectangle ? *textureRectangle : whole;
	KRFLOATRECT to = rectangle ? *rectangle : whole;
	// The left and bottom sides stay where they are: left 0.5 with right 0.2 becomes 0.5 to 0.8.
	// To mirror a picture, swap the sides of the texture rectangle, which is used as given.
	to.right = to.left + std::abs(to.right - to.left); // sides that were swapped mirror nothing
	to.top = to.bottom - std::abs(to.bottom - to.top);

	auto corner = [&](float x, float y, float s, float t)
	{
		// Fractions run from the top down and clip space from the bottom up, so y is turned over:
		// the point 0.25, 0.25 becomes -0.5, 0.5. The matrix works on the result, not on
		// fractions.
		KRVECTOR3 position = {2 * x - 1, 1 - 2 * y, -1};
		if (matrix)
			Vec3Transform(&position, matrix);
		return GXVertex{position.x, position.y, position.z, s, t};
	};
	const GXVertex corners[] = {
	    corner(to.left, to.top, from.left, from.top),
	    corner(to.right, to.top, from.right, from.top),
	    corner(to.right, to.bottom, from.right, from.bottom),
	    corner(to.left, to.bottom, from.left, from.bottom),
	};

	gKRRenderer->SetCurrentMaterialColor(ToColor(color));
	// The texture has to repeat only when the rectangle reaches beyond it, as with a right side of
	// 2, which shows it twice.
	const bool repeats = from.left < 0 || from.top < 0 || from.right > 1 || from.bottom > 1;
	m_pScreenMaterial->SetTexture(texture, repeats);
	m_pScreenMaterial->SetupPass(0, 0, {});
	// The corners are already in their final place, so a world matrix left by an earlier draw must
	// not move them.
	gKRRenderer->SetTransformIdentity(KRTRANSFORM_WORLD);
	GXDrawVertices(GXQuads, corners, 4);
}

void RenderUtility::DrawScreenSpacePolygon(float extraHeight, int32_t texture)
{
	// Half of the extra goes beyond either edge, which keeps the picture centred: 0.2 gives -0.1
	// to 1.1.
	const KRFLOATRECT rectangle = {-extraHeight / 2, 0, 1 + extraHeight / 2, 1};
	DrawScreenSpacePolygon(texture, nullptr, &rectangle, WHITE);
}

void RenderUtility::DrawScreenSpaceDarkeningPolygon(float red, float green, float blue, float alpha)
{
	DrawScreenSpacePolygon(-1, nullptr, nullptr, BaseMaterial::ToColorWord({red, green, blue, alpha}));
}

void RenderUtility::DrawScreenSpaceBrighteningPolygon(uint32_t color)
{
	// The material is shared by all screen quads, so the mode must be taken back or the next quad
	// would brighten too.
	m_pScreenMaterial->SetBrightening(true);
	DrawScreenSpacePolygon(-1, nullptr, nullptr, color);
	m_pScreenMaterial->SetBrightening(false);
}

void RenderUtility::CoverScreenSpace(int32_t texture, const KRFLOATRECT &rectangle, uint32_t color)
{
	const KRVIEWPORT view = gKRRenderer->GetViewport();
	KRVIEWPORT nearest = view;
	// Squeezes the whole depth range to 0, so the quad lies at the nearest depth whatever its z.
	// The old viewport has to come back before the world is drawn, or the world would be squeezed
	// as well.
	nearest.minZ = nearest.maxZ = 0;
	gKRRenderer->SetViewport(nearest);
	m_pScreenMaterial->SetCovering(true);
	DrawScreenSpacePolygon(texture, nullptr, &rectangle, color);
	m_pScreenMaterial->SetCovering(false);
	gKRRenderer->SetViewport(view);
}

// ---- In the scene

void RenderUtility::DrawLine(KRVECTOR3 from, KRVECTOR3 to, uint32_t colorFrom, uint32_t colorTo, uint32_t flags,
                             const KRMATRIX *matrix)
{
	const KRVECTOR3 points[] = {from, to};
	const uint32_t colors[] = {colorFrom, colorTo};
	DrawLines(2, points, colors, flags, matrix);
}

void RenderUtility::DrawLineList(uint32_t count, const KRVECTOR3 *points, uint32_t color, uint32_t flags,
                                 const KRMATRIX *matrix)
{
	// 2500 points take three draws, of 1024, 1024 and 452. An empty list draws nothing.
	for (uint32_t first = 0; first < count; first += MOST_LINE_ENDS)
	{
		const uint32_t colors[] = {color, color};
		DrawLines(std::min(count - first, MOST_LINE_ENDS), points + first, colors, flags, matrix);
	}
}

// The colours are those of the two ends of every line.
void RenderUtility::DrawLines(uint32_t count, const KRVECTOR3 *points, const uint32_t *colors, uint32_t flags,
                              const KRMATRIX *matrix)
{
	// The count must not exceed MOST_LINE_ENDS, the size of the buffer. Each call writes from the
	// start again, so the lines are gone after the next one.
	KRVECTOR3 *positions = static_cast<KRVECTOR3 *>(m_pLines->Lock(KRSTREAM_POSITION, 0, count));
	uint32_t *ends = static_cast<uint32_t *>(m_pLines->Lock(KRSTREAM_COLOR, 0, count));
	for (uint32_t i = 0; i < count; ++i)
	{
		positions[i] = points[i];
		// Even points begin a line and odd ones end it, so two colours serve the whole list.
		ends[i] = colors[i % 2];
	}
	m_pLines->Unlock(KRSTREAM_POSITION);
	m_pLines->Unlock(KRSTREAM_COLOR);

	// Vertex colours are on just for this draw; the cubes and spheres that share DrawShape have no
	// colour stream.
	gKRRenderer->SetVertexColors(true);
	DrawShape(*m_pLines, KRPRIMITIVETYPE_LINELIST, count / 2, matrix ? *matrix : KRMATRIX(), WHITE, flags);
	gKRRenderer->SetVertexColors(false);
}

void RenderUtility::DrawBoundingBox(const KRMATRIX *matrix, const KRBoundingBox &box, uint32_t color, uint32_t flags)
{
	KRVECTOR3 size = box.max - box.min;
	KRMATRIX center;
	// The cube is centred on the origin, so it moves to the middle of the box: from -1 to 3 the
	// size is 4 and the middle 1. The caller's matrix comes after that, which lets the box turn
	// with its owner.
	MatTranslate(&center, box.min + size * 0.5f);
	if (matrix)
		MatMultiply(&center, &center, matrix);
	const KRVECTOR4 ownersColor = gKRRenderer->GetCurrentMaterialColor(); // it is drawn right after its box
	DrawCube(center, size.x, size.y, size.z, color, flags);
	gKRRenderer->SetCurrentMaterialColor(ownersColor);
}

void RenderUtility::DrawCube(const KRMATRIX &matrix, float x, float y, float z, uint32_t color, uint32_t flags)
{
	KRMATRIX world;
	// The cube has edges of length 1, so the lengths serve directly as scale. Scaling comes before
	// the given matrix and so runs along the cube's own axes, even when the matrix turns it.
	world.m[0][0] = x;
	world.m[1][1] = y;
	world.m[2][2] = z;
	MatMultiply(&world, &world, &matrix);
	DrawShape(*m_pCube, KRPRIMITIVETYPE_TRIANGLELIST, m_pCube->GetNumElements() / 3, world, color, flags);
}

void RenderUtility::DrawSphere(KRVECTOR3 center, float radius, uint32_t color, uint32_t flags)
{
	KRMATRIX world;
	world.m[0][0] = world.m[1][1] = world.m[2][2] = radius;
	MatTranslate(&world, center);
	DrawShape(*m_pSphere, KRPRIMITIVETYPE_TRIANGLELIST, m_pSphere->GetNumElements() / 3, world, color, flags);
}

void RenderUtility::DrawShape(KRVertexBuffer &shape, KRPRIMITIVETYPE type, uint32_t primitives, const KRMATRIX &world,
                              uint32_t color, uint32_t flags)
{
	gKRRenderer->SetCurrentMaterialColor(ToColor(color));
	gKRRenderer->SetTransform(KRTRANSFORM_WORLD, world, true);
	// The states are set before SetupPass, and the vertex buffer is pushed after it, right before
	// the draw.
	SetShapeStates(flags);
	m_pShapeMaterial->SetupPass(KRRENDER_MAIN, 0, {});
	shape.Push();
	gKRRenderer->DrawPrimitive(type, 0, primitives);
}

void RenderUtility::DrawText3D(KRVECTOR3 position, const char *text, uint32_t size, const char *font, uint32_t color,
                               uint32_t flags)
{
	// The extra reference keeps the font: labels are drawn every frame.
	XFont *drawn = font ? gXFontManager->GetXFont(font, int32_t(size), 0, true) : nullptr;
	// Both a null font name and a font that cannot be had end here, before anything is drawn or
	// released.
	if (!drawn)
		return;
	drawn->DrawText3D(position, text, color, flags);
	gXFontManager->ReleaseXFont(drawn);
}
