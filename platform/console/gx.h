#pragma once

#include "platform/console/mtx.h"

#include <array>
#include <cstdint>
#include <utility>
#include <vector>

// The graphics. Every call sets state; a draw takes the state as it stands. Positions are pixels of the 640 × 456
// display, whatever size the window has. Parameters named by an enumeration take its numbers as well, since
// materials and render states store them.

struct GXColor
{
	uint8_t r = 0, g = 0, b = 0, a = 0;
	bool operator==(const GXColor &other) const = default;
};

// OpenGL's name of something the graphics keep for an owner, given back with him.
template <void (*Delete)(uint32_t)>
struct GXName
{
	GXName() = default;
	GXName(GXName &&other) noexcept : value(std::exchange(other.value, 0)) {}
	GXName &operator=(GXName &&other) noexcept
	{
		std::swap(value, other.value);
		return *this;
	}
	~GXName()
	{
		if (value)
			Delete(value);
	}
	uint32_t value = 0;
};

void GXDeleteBuffer(uint32_t name);
void GXDeleteTexture(uint32_t name);

// ---- Frame

constexpr uint32_t DISPLAY_WIDTH = 640, DISPLAY_HEIGHT = 456;

void GXInit(); // everything to its start value; the window is open by then (VIInit)
void GXSetViewport(float x, float y, float width, float height, float near, float far);
void GXSetScissor(uint32_t x, uint32_t y, uint32_t width, uint32_t height);

void GXSetCopyClear(GXColor color);                // what GXCopyDisp leaves behind, with the depth at its farthest
void GXSetCopyFilter(const uint8_t (&weights)[7]); // brightness of the copy: 64 in all is the picture as drawn
void GXCopyDisp();                                 // the finished frame goes to the display, a clear one begins

GXColor GXPeekPixel(uint32_t x, uint32_t y); // of the frame being drawn; slow, for tests

// ---- Vertices

enum GXPrimitive : uint32_t
{
	GXQuads = 0x80,
	GXTriangles = 0x90,
	GXTriangleStrip = 0x98,
	GXTriangleFan = 0xA0,
	GXLines = 0xA8,
	GXLineStrip = 0xB0,
	GXPoints = 0xB8,
};

enum GXAttribute : uint32_t
{
	GXPosition = 9,   // 3 floats
	GXNormal = 10,    // 3 floats, or 3 signed bytes in 1/64 when the stride is below 12
	GXColor0 = 11,    // a uint32_t 0xRRGGBBAA
	GXTexCoord0 = 13, // 2 floats, and so are the next three
	GXTexCoord3 = 16,
};

// An array of vertex data in its owner's memory. The graphics keep a copy, so an array that stays the same costs
// nothing when it is set again.
struct GXArray
{
	const void *elements = nullptr; // the owner's
	uint32_t count = 0, stride = 0;
	uint32_t staleFrom = 0, staleTo = 0; // elements that changed since the copy was made
	GXName<GXDeleteBuffer> copy;
};

void GXInitArray(GXArray &array, const void *elements, uint32_t count, uint32_t stride);
void GXFlushArray(GXArray &array, uint32_t first, uint32_t count); // after writing to elements; seen by the next set

void GXClearVtxDesc();                               // no attribute has an array: all read as zero
void GXSetArray(uint32_t attribute, GXArray &array); // for GXPosition to GXTexCoord3

// Draws from the arrays. An index beyond one of them refuses the whole draw.
void GXDrawIndexed(uint32_t primitive, const uint16_t *indices, uint32_t count);
void GXDrawSequence(uint32_t primitive, uint32_t first, uint32_t count);

struct GXVertex
{
	float x = 0, y = 0, z = 0;
	float s = 0, t = 0;
};

// Draws these few vertices, with their texture coordinate as coordinate 0; the arrays stay as they are.
void GXDrawVertices(uint32_t primitive, const GXVertex *vertices, uint32_t count);

// Indexed draws kept for later. All else, arrays included, is taken as it stands when the list is called.
struct GXDisplayList
{
	struct Range
	{
		uint32_t primitive, first, count, highestIndex;
	};
	std::vector<Range> ranges;
	std::vector<uint16_t> indices; // until the first call
	GXName<GXDeleteBuffer> copy;   // from then on
};

void GXBeginDisplayList();                      // until the end, GXDrawIndexed and GXDrawSequence are recorded
uint32_t GXEndDisplayList(GXDisplayList &list); // replaces what the list held; answers its size in bytes
void GXCallDisplayList(GXDisplayList &list);

// ---- Transforms

enum GXProjectionType : uint32_t
{
	GXPerspective = 0, // w is -z whatever the fourth row says
	GXOrthographic = 1,
};

void GXSetProjection(const MTX44 &matrix, uint32_t type); // depth runs from -w at the near plane to 0 at the far one
void GXGetProjectionv(float (&values)[7]);                // to be handed back to GXSetProjectionv
void GXSetProjectionv(const float (&values)[7]);
void GXLoadPosMtxImm(const MTX34 &modelView);
void GXLoadNrmMtxImm(const MTX34 &inverseTranspose);

constexpr uint32_t TEXTURE_MATRIX0 = 30; // coordinate i has the matrix 30 + 3i
constexpr uint32_t IDENTITY_MATRIX = 60;

void GXLoadTexMtxImm(const MTX34 &matrix, uint32_t slot);         // its first two rows, times (s, t, 1, 1)
void GXSetTexCoordGen2(uint32_t coordinate, uint32_t matrixSlot); // coordinate 0-3, from the stream of its number

// ---- Lights: positions and directions in view space

struct GXLightObj
{
	GXColor color;
	MTXVec position;
	MTXVec direction{0, 0, -1};             // the way the light shines
	std::array<float, 3> distance{1, 0, 0}; // brightness is 1 / (d0 + d1 distance + d2 distance²)
	std::array<float, 3> angle{1, 0, 0};    // times a0 + a1 cosine + a2 cosine²
};

enum GXDistanceFunction : uint32_t
{
	GXDistanceOff = 0,
	GXDistanceGentle = 1,
	GXDistanceSteep = 3,
};

enum GXSpotFunction : uint32_t
{
	GXSpotOff = 0,
	GXSpotCosineSquared = 3,
};

void GXInitLightColor(GXLightObj &light, GXColor color);
void GXInitLightPos(GXLightObj &light, float x, float y, float z);
void GXInitLightDir(GXLightObj &light, float x, float y, float z);
void GXInitLightDistAttn(GXLightObj &light, float range, float brightnessThere, uint32_t function);
void GXInitLightSpot(GXLightObj &light, float cutoffDegrees, uint32_t function);
void GXLoadLightObjImm(const GXLightObj &light, uint32_t slot); // 0-7

// The colour channel: lit, it is the sum of the lights in the mask times the material; unlit, the material alone.
// The material is white, or the vertex colour.
void GXSetChanCtrl(bool lit, bool vertexColor, uint32_t lightMask);

// ---- Textures

// Texels come in tiles, row by row, and row by row within their tile. A level's size is rounded up to whole tiles; the
// next smaller level follows at once. Words are big-endian, and the first of two half bytes is the high one.
enum GXTexFormat : uint32_t
{
	GXI4 = 0,     // 8 × 8: half a byte of brightness, which is the alpha as well
	GXI8 = 1,     // 8 × 4: the same with a byte
	GXIA4 = 2,    // 8 × 4: half a byte of alpha, half a byte of brightness
	GXIA8 = 3,    // 4 × 4: a byte of alpha, a byte of brightness
	GXRGB565 = 4, // 4 × 4: words
	GXRGB5A3 = 5, // 4 × 4: words, either 1 and 5 bits for each colour, or 0, 3 bits of alpha and 4 for each colour
	GXRGBA8 = 6,  // 4 × 4: first the alpha and red bytes of the whole tile, then its green and blue bytes
	GXCMPR = 14,  // 8 × 8: four blocks of 4 × 4, each two RGB565 words and 2 bits for each texel, as in BC1
	GXPlane8 = 16 // no tiles: rows of bytes, brightness and alpha; the planes of movie frames
};

// A texture whose tiled texels lie in its owner's memory. They are read when it is first loaded.
struct GXTexObj
{
	const void *texels = nullptr; // the owner's
	uint32_t width = 0, height = 0, format = 0, mips = 1;
	bool repeat = false; // beyond the edges it begins anew, else their texels go on; may change between two loads
	bool stale = false;  // the texels changed since they were read
	bool copyRepeats = false;
	GXName<GXDeleteTexture> copy;
};

// Bytes that the texels of all levels take; 0 when there is no such format or no such number of levels.
uint64_t GXGetTexBufferSize(uint32_t width, uint32_t height, uint32_t format, uint32_t mips);

// Also tells that the texels have changed. More than one level is filtered trilinear, sharpened and anisotropic.
void GXInitTexObj(GXTexObj &texture, const void *texels, uint32_t width, uint32_t height, uint32_t format,
                  uint32_t mips, bool repeat);
void GXLoadTexObj(GXTexObj &texture, uint32_t map); // 0-7

// Makes a texture of what is drawn so far, with t = 0 at the lower edge.
void GXCopyTex(GXTexObj &texture);

// ---- Colour combiner: up to 8 stages, each d + (1 - c) a + c b

constexpr uint32_t NONE = 255;

enum class GXTevInput : uint8_t
{
	ZERO,
	ONE,
	KONST, // the stage's konstant selection
	CPREV, // the previous stage
	APREV,
	C0, // registers 0 and 1
	A0,
	C1,
	A1,
	TEXC, // the stage's texture
	TEXA,
	RASC, // the colour channel; 0 when the stage's order names none
	RASA,
};

enum GXTevOp : uint32_t
{
	GXTevAdd = 0,
	GXTevSubtract = 1, // d - (1 - c) a - c b
};

enum GXTevScale : uint32_t
{
	GXTevTimes1 = 0,
	GXTevTimes2 = 1,
	GXTevHalf = 3,
};

enum GXTevRegID : uint32_t
{
	GXTevPrevious = 0,
	GXTevRegister0 = 1,
	GXTevRegister1 = 2,
};

// Texture coordinates and the colour channel are worked out for the stages that ask for them; nobody counts them.
void GXSetNumTevStages(uint32_t count);
void GXSetTevOrder(uint32_t stage, uint32_t coordinate, uint32_t map, uint32_t channel); // NONE, or channel 0
void GXSetTevColorIn(uint32_t stage, GXTevInput a, GXTevInput b, GXTevInput c, GXTevInput d);
void GXSetTevAlphaIn(uint32_t stage, GXTevInput a, GXTevInput b, GXTevInput c, GXTevInput d); // ZERO, KONST and the A's
void GXSetTevColorOp(uint32_t stage, uint32_t op, uint32_t scale, bool clamp, uint32_t result);
void GXSetTevAlphaOp(uint32_t stage, uint32_t op, uint32_t scale, bool clamp, uint32_t result);
void GXSetTevKColor(uint32_t konstant, GXColor color);                              // 0-3
void GXSetTevKColorSel(uint32_t stage, uint32_t konstant);                          // 0-3
void GXSetTevKAlphaSel(uint32_t stage, uint32_t konstant);                          // 0-3, its alpha
void GXSetTevColorS10(uint32_t result, int16_t r, int16_t g, int16_t b, int16_t a); // what a register starts with

// ---- Pixels

enum GXCompare : uint32_t
{
	GXNever = 0,
	GXLess = 1,
	GXEqual = 2,
	GXLessOrEqual = 3,
	GXGreater = 4,
	GXNotEqual = 5,
	GXGreaterOrEqual = 6,
	GXAlways = 7,
};

enum GXBlendFactor : uint32_t
{
	GXBlendZero = 0,
	GXBlendOne = 1,
	GXBlendColor = 2, // of the other side: the picture's for the source, the source's for the picture
	GXBlendInverseColor = 3,
	GXBlendSourceAlpha = 4,
	GXBlendInverseSourceAlpha = 5,
};

enum GXCullMode : uint32_t
{
	GXCullNone = 0,
	GXCullClockwise = 1,
	GXCullCounterClockwise = 2,
};

enum GXFogType : uint32_t
{
	GXFogNone = 0,
	GXFogLinear = 2,
};

void GXSetZMode(bool test, uint32_t compare, bool update);
void GXSetAlphaCompare(uint32_t compare, uint8_t reference); // what fails it writes neither colour nor depth
void GXSetBlendMode(bool blend, uint32_t source, uint32_t destination);
void GXSetCullMode(uint32_t mode);
void GXSetColorUpdate(bool on); // the frame has no alpha

// Distances count from the eye as the depth buffer has them, between the near and far given here.
void GXSetFog(uint32_t type, float start, float end, float near, float far, GXColor color);
