/*
 * Collects graphics state between draws; setters here only write it down. It goes into three
 * shared objects: gDrawState for depth, blending, culling and the like, gProgramKey for choices
 * that shape the program, and gUniforms for the values the program reads. Whoever writes a uniform
 * also raises the counter of its group in gChanges: transforms, textures, lights or pixels. The
 * draw functions send all of it with SendDrawState and SendProgram, so the order of calls between
 * two draws matters only where they write the same field.
 */
#include "platform/console/gx.h"
#include "platform/console/gxstate.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>

namespace
{
// The programs reckon with 0 to 1 where the console has 0 to 255.
std::array<float, 4> ToUniform(int r, int g, int b, int a)
{
	// Nothing is clamped, and the inputs are int so that registers may lie outside 0 to 1: -255
	// becomes -1 and 510 becomes 2.
	return {float(r) / 255, float(g) / 255, float(b) / 255, float(a) / 255};
}
} // namespace

void GXInit()
{
	// EndFrame copies the clear colour for the frame to come, so the colour has to be set before
	// it.
	GXSetCopyClear({});
	EndFrame();
	// These resets must precede the setters below, which write into the same objects.
	gDrawState = {};
	gProgramKey = {};
	gUniforms = {};
	// 21 + 22 + 21 is 64, a brightness of 1, without which no frame could stay in the window.
	GXSetCopyFilter({0, 0, 21, 22, 21, 0, 0});
	GXSetViewport(0, 0, DISPLAY_WIDTH, DISPLAY_HEIGHT, 0, 1);
	GXSetScissor(0, 0, DISPLAY_WIDTH, DISPLAY_HEIGHT);
	GXClearVtxDesc();
	GXSetZMode(true, GXLessOrEqual, true);
	// Each of these also tells the programs that one group of their uniforms has changed.
	GXSetProjection({}, GXOrthographic);
	GXSetTexCoordGen2(0, IDENTITY_MATRIX);
	GXSetChanCtrl(false, false, 0);
	GXSetAlphaCompare(GXAlways, 0);
}

// ---- Transforms

void GXSetProjection(const MTX44 &matrix, uint32_t type)
{
	const auto &m = matrix.m;
	// A perspective matrix keeps its x and y offsets in the third column, where z scales them, an
	// orthographic one in the fourth. Only these six elements survive.
	const int offset = type == GXPerspective ? 2 : 3;
	GXSetProjectionv({float(type), m[0][0], m[0][offset], m[1][1], m[1][offset], m[2][2], m[2][3]});
}

void GXGetProjectionv(float (&values)[7])
{
	std::copy(std::begin(gUniforms.projection), std::end(gUniforms.projection), values);
}

void GXSetProjectionv(const float (&values)[7])
{
	std::copy(std::begin(values), std::end(values), gUniforms.projection);
	gChanges.transforms++;
}

void GXLoadPosMtxImm(const MTX34 &matrix)
{
	gUniforms.modelView = matrix;
	gChanges.transforms++;
}

void GXLoadNrmMtxImm(const MTX34 &inverseTranspose)
{
	gUniforms.normalMatrix = inverseTranspose;
	gChanges.transforms++;
}

void GXLoadTexMtxImm(const MTX34 &matrix, uint32_t slot)
{
	// Slot 36 gives (36 - 30) / 3 = 2. A slot below 30 wraps round to a huge unsigned number and
	// fails the same check.
	const uint32_t coordinate = (slot - TEXTURE_MATRIX0) / 3;
	if (coordinate >= TEX_COORDS)
		return;
	gUniforms.textureMatrices[coordinate] = matrix;
	gChanges.textures++;
}

void GXSetTexCoordGen2(uint32_t coordinate, uint32_t matrixSlot)
{
	if (coordinate >= TEX_COORDS)
		return;
	// Only whether a matrix applies is kept, not which: a coordinate has just the one of its own
	// number.
	gUniforms.textureMatrixUsed[coordinate] = matrixSlot != IDENTITY_MATRIX;
	gChanges.textures++;
}

// ---- Lights

void GXInitLightColor(GXLightObj &light, GXColor color)
{
	light.color = color;
}

void GXInitLightPos(GXLightObj &light, float x, float y, float z)
{
	light.position = {x, y, z};
}

void GXInitLightDir(GXLightObj &light, float x, float y, float z)
{
	light.direction = {x, y, z};
}

void GXInitLightDistAttn(GXLightObj &light, float range, float brightnessThere, uint32_t function)
{
	// No loss with distance; this stays when the function is off or the numbers allow no curve,
	// such as a range of 0.
	light.distance = {1, 0, 0};
	if (range <= 0 || brightnessThere <= 0 || brightnessThere >= 1)
		return;
	// Solves 1 / (1 + loss) = brightnessThere. For 0.25 at a range of 100 the loss is 3, so gentle
	// gets d1 = 0.03 and steep d2 = 0.0003.
	const float loss = (1 - brightnessThere) / brightnessThere;
	if (function == GXDistanceGentle)
		light.distance[1] = loss / range;
	else if (function == GXDistanceSteep)
		light.distance[2] = loss / (range * range);
}

void GXInitLightSpot(GXLightObj &light, float cutoffDegrees, uint32_t function)
{
	light.angle = {1, 0, 0};
	// A cutoff of 0 would make the edge 1 and divide by zero below.
	if (function != GXSpotCosineSquared || cutoffDegrees <= 0 || cutoffDegrees > 90)
		return;
	// 1 in the middle, 0 at the edge: cos (cos - edge) / (1 - edge)
	const float edge = std::cos(cutoffDegrees * 3.14159265f / 180);
	// At 60 degrees the edge is 0.5 and the factors are 0, -1 and 2: cosine 1 gives 1, cosine 0.5
	// gives 0.
	light.angle = {0, -edge / (1 - edge), 1 / (1 - edge)};
}

void GXLoadLightObjImm(const GXLightObj &light, uint32_t slot)
{
	if (slot >= LIGHTS)
		return;
	gUniforms.lights[slot] = light;
	gChanges.lights++;
}

void GXSetChanCtrl(bool lit, bool vertexColor, uint32_t mask)
{
	gProgramKey.lit = lit;
	gProgramKey.vertexColor = vertexColor;
	// The mask is a uniform, so choosing other lights leaves the program key as it is.
	gUniforms.lightMask = mask;
	gChanges.lights++;
}

// ---- Colour combiner

void GXSetNumTevStages(uint32_t count)
{
	gProgramKey.stageCount = uint8_t(std::clamp(count, 1u, TEV_STAGES));
}

void GXSetTevOrder(uint32_t stage, uint32_t coordinate, uint32_t map, uint32_t channel)
{
	TevStage &tev = gProgramKey.stages[stage % TEV_STAGES];
	// Whatever is out of range becomes NONE, so that the key has a single way to say that a stage
	// has no texture.
	tev.coordinate = uint8_t(coordinate < TEX_COORDS ? coordinate : NONE);
	tev.map = uint8_t(map < MAPS ? map : NONE);
	tev.channel = uint8_t(channel == NONE ? NONE : 0);
}

void GXSetTevColorIn(uint32_t stage, GXTevInput a, GXTevInput b, GXTevInput c, GXTevInput d)
{
	gProgramKey.stages[stage % TEV_STAGES].color = {a, b, c, d};
}

void GXSetTevAlphaIn(uint32_t stage, GXTevInput a, GXTevInput b, GXTevInput c, GXTevInput d)
{
	gProgramKey.stages[stage % TEV_STAGES].alpha = {a, b, c, d};
}

void GXSetTevColorOp(uint32_t stage, uint32_t op, uint32_t scale, bool clamp, uint32_t result)
{
	// The remainder keeps the result within the three registers of GXTevRegID, the same numbers
	// that GXSetTevColorS10 takes.
	gProgramKey.stages[stage % TEV_STAGES].colorOp = {uint8_t(op), uint8_t(scale), clamp, uint8_t(result % 3)};
}

void GXSetTevAlphaOp(uint32_t stage, uint32_t op, uint32_t scale, bool clamp, uint32_t result)
{
	gProgramKey.stages[stage % TEV_STAGES].alphaOp = {uint8_t(op), uint8_t(scale), clamp, uint8_t(result % 3)};
}

void GXSetTevKColor(uint32_t konstant, GXColor color)
{
	gUniforms.konstants[konstant % 4] = ToUniform(color.r, color.g, color.b, color.a);
	gChanges.pixels++;
}

void GXSetTevKColorSel(uint32_t stage, uint32_t konstant)
{
	gProgramKey.stages[stage % TEV_STAGES].konstantColor = uint8_t(konstant % 4);
}

void GXSetTevKAlphaSel(uint32_t stage, uint32_t konstant)
{
	gProgramKey.stages[stage % TEV_STAGES].konstantAlpha = uint8_t(konstant % 4);
}

void GXSetTevColorS10(uint32_t result, int16_t r, int16_t g, int16_t b, int16_t a)
{
	gUniforms.registers[result % 3] = ToUniform(r, g, b, a);
	gChanges.pixels++;
}

// ---- Pixels

void GXSetZMode(bool test, uint32_t compare, bool update)
{
	gDrawState.depthTest = test;
	gDrawState.depthCompare = compare;
	gDrawState.depthUpdate = update;
}

void GXSetAlphaCompare(uint32_t compare, uint8_t reference)
{
	gProgramKey.alphaCompare = uint8_t(compare % 8);
	// Kept as 0 to 255, unlike the colours, which ToUniform scales.
	gUniforms.alphaReference = reference;
	gChanges.pixels++;
}

void GXSetBlendMode(bool blend, uint32_t source, uint32_t destination)
{
	// Source times one plus picture times zero is the source itself, so this pair counts as no
	// blending.
	gDrawState.blend = blend && (source != GXBlendOne || destination != GXBlendZero);
	gDrawState.source = source;
	gDrawState.destination = destination;
}

void GXSetCullMode(uint32_t mode)
{
	gDrawState.cull = mode;
}

void GXSetColorUpdate(bool on)
{
	gDrawState.colorUpdate = on;
}

void GXSetFog(uint32_t type, float start, float end, float near, float far, GXColor color)
{
	// Equal start and end would divide by zero below, so they mean no fog. The old curve and
	// colour then stay, unused by a key without fog.
	gProgramKey.fog = type != GXFogNone && start != end;
	if (!gProgramKey.fog)
		return;
	// The distance is near far / (far - depth (far - near)); thickness grows from 0 at the start to 1 at the end.
	gUniforms.fogCurve = {near * far / ((far - near) * (end - start)), far / (far - near), start / (end - start), 0};
	gUniforms.fogColor = ToUniform(color.r, color.g, color.b, 0);
	gChanges.pixels++;
}
