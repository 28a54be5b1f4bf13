/*
 * Turns the engine's requests into graphics-layer calls, with most setters returning early when
 * the value equals the one remembered. Render states go to the block being recorded, or else to
 * block 0, which SendRenderStates brings to the hardware before a draw. Lights take two steps: the
 * setters change a light object in memory, and LightEnable loads it. The view has to be set before
 * lights are placed, because their positions and directions are stored as the camera sees them.
 * Draws convert primitive counts to vertex counts and quietly do nothing for unknown types or zero
 * counts.
 */
#include "engine/render/KRRenderer.h"

#include "engine/foundation/KRMath.h"
#include "engine/foundation/Numbers.h"
#include "engine/render/LightEnvironment.h"
#include "engine/render/geometry/DisplayList.h"
#include "engine/render/geometry/IndexBuffer.h"
#include "engine/render/materials/BaseMaterial.h"
#include "platform/console/console.h"
#include "platform/console/mtx.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace
{

// How a light fades: beyond this range gently, so that large lights fill a place, else steeply.
constexpr float GENTLE_RANGE = 1000;
constexpr float GENTLE_BRIGHTNESS = 0.9f, STEEP_BRIGHTNESS = 0.2f; // left at the range

constexpr uint32_t MOST_INDICES = 0xFFFF; // in one draw

// The graphics layer's matrices stand to the left of a point, the engine's to its right.
MTX34 ToMTX34(const KRMATRIX &matrix)
{
	// Transposes while copying, so the engine's translation in m[3][0..2] lands in the last
	// column. The engine's fourth column is dropped, which suits only matrices that do no
	// perspective.
	MTX34 result;
	for (int row = 0; row < 3; ++row)
		for (int column = 0; column < 4; ++column)
			result.m[row][column] = matrix.m[column][row];
	return result;
}

MTX44 ToMTX44(const KRMATRIX &matrix)
{
	// Keeps all sixteen values, since a projection needs its last row for the perspective divide.
	MTX44 result;
	for (int row = 0; row < 4; ++row)
		for (int column = 0; column < 4; ++column)
			result.m[row][column] = matrix.m[column][row];
	return result;
}

uint8_t ToByte(float channel)
{
	// The cap comes before the narrowing: a channel of 2 gives 510, which is held at 255 instead
	// of wrapping to 254.
	return uint8_t(std::min(ToUInt32(channel * 255), 255u));
}

// What the graphics layer calls a primitive type, 0 for none, and how many vertices it takes: some for each primitive,
// and some more for the first.
struct Sequence
{
	uint32_t primitive, firstOnly, each;
};

Sequence SequenceOf(KRPRIMITIVETYPE type)
{
	switch (type)
	{
	case KRPRIMITIVETYPE_POINTLIST:
		return {GXPoints, 0, 1};
	case KRPRIMITIVETYPE_LINELIST:
		return {GXLines, 0, 2};
	case KRPRIMITIVETYPE_LINESTRIP:
		return {GXLineStrip, 1, 1};
	case KRPRIMITIVETYPE_TRIANGLELIST:
		return {GXTriangles, 0, 3};
	case KRPRIMITIVETYPE_TRIANGLESTRIP:
		return {GXTriangleStrip, 2, 1};
	case KRPRIMITIVETYPE_TRIANGLEFAN:
		return {GXTriangleFan, 2, 1};
	}
	// With primitive 0 the draws skip an unknown type, and 1 for each keeps
	// PrimitivesFromIndexCount free of a division by zero.
	return {0, 0, 1};
}

uint32_t CountVertices(const Sequence &sequence, uint64_t primitives)
{
	// The product is taken in 64 bits so that a huge count cannot wrap before it is capped. A
	// strip of 10 triangles needs 2 + 10 = 12 vertices; a list of 30,000 would need 90,000 and is
	// cut to 65,535, which is exactly 21,845 triangles.
	return uint32_t(std::min<uint64_t>(sequence.firstOnly + primitives * sequence.each, MOST_INDICES));
}

} // namespace

KRRenderer *gKRRenderer = nullptr;

KRRenderer::KRRenderer()
{
	// Block 0 has to exist before anything else is called, because the render-state methods use it
	// without a check.
	m_StateBlocks.push_back(std::make_unique<KRRenderStateBlock>());
	m_MaterialMasks.fill(0xFFFFFFFF);
	gKRRenderer = this;
	SetAllCurrentStates(0); // from here on only changes are sent
}

KRRenderer::~KRRenderer()
{
	gKRRenderer = nullptr;
}

// ---- The frame

void KRRenderer::Clear(bool color, bool depth)
{
	// The projection is read back from the graphics layer and restored after the quad, so the
	// stored m_Projection never changes here.
	float projection[7];
	GXGetProjectionv(projection);
	// With these bounds the corners at -1 and 1 cover the whole viewport, whatever its size.
	GXSetProjection(C_MTXOrtho(1, -1, -1, 1, 0, 1), GXOrthographic);
	GXLoadPosMtxImm({});

	GXSetCullMode(GXCullNone);
	GXSetBlendMode(false, GXBlendOne, GXBlendZero);
	GXSetAlphaCompare(GXAlways, 0);
	// The test passes everywhere, so old depth values cannot reject the quad. The last argument
	// decides whether its own depth is written.
	GXSetZMode(true, GXAlways, depth);
	GXSetFog(GXFogNone, 0, 1, 1, 2, {});
	GXSetColorUpdate(color);

	// Forgetting first makes the stage count and the standard operations below go out even if they
	// seem to be in force. It also makes the next material send its stages again.
	ResetTevState();
	SetNumTevStages(1);
	// Goes through the remembering setter, so m_Konstants stays true after the clear. The single
	// stage then outputs this constant alone, without texture or vertex colour.
	SetGXKonstantColor(2, m_ClearColor);
	GXSetTevKColorSel(0, 2);
	GXSetTevKAlphaSel(0, 2);
	GXSetTevOrder(0, NONE, NONE, NONE);
	GXSetTevColorIn(0, GXTevInput::ZERO, GXTevInput::ZERO, GXTevInput::ZERO, GXTevInput::KONST);
	GXSetTevAlphaIn(0, GXTevInput::ZERO, GXTevInput::ZERO, GXTevInput::ZERO, GXTevInput::KONST);
	SetTevColorOpStandard(0);
	SetTevAlphaOpStandard(0);

	// At the far plane: what is drawn next, however far away, is in front of it.
	const GXVertex corners[] = {{-1, 1, -1}, {1, 1, -1}, {1, -1, -1}, {-1, -1, -1}};
	GXDrawVertices(GXQuads, corners, 4);

	// Colour writing is on after a clear, whatever SetColorUpdate chose before.
	GXSetColorUpdate(true);
	GXSetProjectionv(projection);
	// The cull, blend, alpha, depth and fog calls above went past block 0, so its states are sent
	// again in full.
	SetAllCurrentStates(0);
}

void KRRenderer::SetClearColor(uint8_t alpha, uint8_t red, uint8_t green, uint8_t blue)
{
	m_ClearColor = {red, green, blue, alpha};
	GXSetCopyClear(m_ClearColor);
}

void KRRenderer::SetColorUpdate(bool color)
{
	GXSetColorUpdate(color);
}

void KRRenderer::SetViewport(const KRVIEWPORT &viewport)
{
	// Comes before the comparison because SetScissor may have narrowed the area while the viewport
	// stayed the same. Returning first would leave the narrow area in force.
	SetScissor(viewport);
	if (viewport == m_Viewport)
		return;
	m_Viewport = viewport;
	GXSetViewport(float(viewport.x), float(viewport.y), float(viewport.width), float(viewport.height), viewport.minZ,
	              viewport.maxZ);
}

void KRRenderer::SetScissor(const KRVIEWPORT &area)
{
	if (area == m_Scissor)
		return;
	m_Scissor = area;
	// Negative values are raised to 0, since as unsigned numbers they would become enormous.
	GXSetScissor(uint32_t(std::max(area.x, 0)), uint32_t(std::max(area.y, 0)), uint32_t(std::max(area.width, 0)),
	             uint32_t(std::max(area.height, 0)));
}

// ---- Transforms

void KRRenderer::SetTransform(uint32_t slot, const KRMATRIX &matrix, bool flag)
{
	switch (slot)
	{
	case KRTRANSFORM_WORLD:
		m_World = matrix;
		LoadModelView(flag);
		return;
	case KRTRANSFORM_VIEW:
		m_View = matrix;
		MatMultiply(&m_ViewProjection, &m_View, &m_Projection);
		LoadModelView(flag);
		return;
	case KRTRANSFORM_PROJECTION:
	{
		m_Projection = matrix;
		MatMultiply(&m_ViewProjection, &m_View, &m_Projection);
		// The hardware's depth runs from -1 to 0, not to 1. Without its scale the depth of a projection does so too,
		// and begins at twice the near distance.
		MTX44 projection = ToMTX44(matrix);
		// Only the copy that is sent changes; m_Projection and m_ViewProjection keep the engine's
		// own depth.
		projection.m[2][2] = 0;
		GXSetProjection(projection, GXPerspective);
		return;
	}
	}

	// Slots below the first texture slot wrap to huge numbers, so the one comparison below rejects
	// both ends: slot 0 becomes 4,294,967,292 and slot 8 becomes 4.
	uint32_t coordinate = slot - KRTRANSFORM_TEXTURE0;
	if (coordinate >= m_TextureTransforms.size())
		return;
	// The new matrix is not compared with the kept one. To replace it, load one without the flag
	// or set the identity first.
	if (flag && m_TextureTransforms[coordinate] == TextureTransform::Kept)
		return;
	// A matrix takes three rows, so coordinate 2 uses TEXTURE_MATRIX0 + 6.
	uint32_t matrixSlot = TEXTURE_MATRIX0 + 3 * coordinate;
	GXLoadTexMtxImm(ToMTX34(matrix), matrixSlot);
	GXSetTexCoordGen2(coordinate, matrixSlot);
	m_TextureTransforms[coordinate] = flag ? TextureTransform::Kept : TextureTransform::Loaded;
}

void KRRenderer::SetTransformIdentity(uint32_t slot)
{
	if (slot == KRTRANSFORM_WORLD || slot == KRTRANSFORM_VIEW)
	{
		// The flag leaves the normal matrix as it was; only positions follow.
		SetTransform(slot, {}, true);
		return;
	}
	if (slot == KRTRANSFORM_PROJECTION)
	{
		m_Projection = {};
		// The view times an identity projection is the view itself.
		m_ViewProjection = m_View;
		GXSetProjection({}, GXPerspective);
		return;
	}

	uint32_t coordinate = slot - KRTRANSFORM_TEXTURE0;
	if (coordinate >= m_TextureTransforms.size() || m_TextureTransforms[coordinate] == TextureTransform::Identity)
		return;
	// Points the coordinate at the identity without loading anything. As the coordinate no longer
	// counts as kept, the next flagged SetTransform loads its matrix.
	GXSetTexCoordGen2(coordinate, IDENTITY_MATRIX);
	m_TextureTransforms[coordinate] = TextureTransform::Identity;
}

void KRRenderer::ClearProjectionViewMatrix()
{
	m_Projection = m_View = m_ViewProjection = {};
}

void KRRenderer::LoadModelView(bool positionsOnly)
{
	// In the graphics layer's order the right-hand matrix acts first, so points go from the model
	// to the world and then to the camera.
	MTX34 modelView = PSMTXConcat(ToMTX34(m_View), ToMTX34(m_World));
	GXLoadPosMtxImm(modelView);
	// Normals need the inverse transpose to stay perpendicular to surfaces under uneven scaling.
	if (!positionsOnly)
		GXLoadNrmMtxImm(PSMTXTranspose(PSMTXInverse(modelView)));
}

// ---- Lights

void KRRenderer::SetLightColor(uint32_t light, const KRCOLORVALUE &color, bool attenuate)
{
	if (light >= m_Lights.size())
		return;
	// The attenuation colour is taken at the time of the call; changing it later does not reach
	// the light until its colour is set again.
	KRVECTOR4 scale = attenuate ? m_vAttenuationColor : KRVECTOR4{1, 1, 1, 1};
	GXColor sent = {ToByte(color.r * scale.x), ToByte(color.g * scale.y), ToByte(color.b * scale.z),
	                ToByte(color.a * scale.w)};
	Light &target = m_Lights[light];
	// Compared as bytes, so a change too small to alter a byte costs no reload.
	if (sent == target.color)
		return;
	target.color = sent;
	target.needsLoad = true;
	GXInitLightColor(target.object, sent);
}

void KRRenderer::SetLightPosition(uint32_t light, KRVECTOR3 position)
{
	if (light >= m_Lights.size())
		return;
	// The comparison is made in camera space: a lamp that stands still in the world is updated
	// again once the view has moved, provided this is called after the view is set.
	KRVECTOR3 seen;
	Vec3TransformCoord(&seen, position, &m_View);
	Light &target = m_Lights[light];
	if (seen == target.position)
		return;
	target.position = seen;
	target.needsLoad = true;
	GXInitLightPos(target.object, seen.x, seen.y, seen.z);
}

void KRRenderer::SetLightDirection(uint32_t light, KRVECTOR3 direction)
{
	if (light >= m_Lights.size())
		return;
	KRVECTOR3 seen;
	// Transformed as a normal, so the camera's position does not shift the direction.
	Vec3TransformNormal(&seen, direction, &m_View);
	Light &target = m_Lights[light];
	if (seen == target.direction)
		return;
	target.direction = seen;
	target.needsLoad = true;
	GXInitLightDir(target.object, seen.x, seen.y, seen.z);
}

void KRRenderer::SetLightRange(uint32_t light, float range)
{
	if (light >= m_Lights.size() || m_Lights[light].range == range)
		return;
	m_Lights[light].range = range;
	m_Lights[light].needsLoad = true;
	// The comparison is strict: a range of 1000 still fades steeply to 0.2 at its end, while 1001
	// keeps 0.9 there.
	bool gentle = range > GENTLE_RANGE;
	GXInitLightDistAttn(m_Lights[light].object, range, gentle ? GENTLE_BRIGHTNESS : STEEP_BRIGHTNESS,
	                    gentle ? GXDistanceGentle : GXDistanceSteep);
}

void KRRenderer::SetLightCutoff(uint32_t light, float degrees, bool spot)
{
	if (light >= m_Lights.size() || (m_Lights[light].cutoff == degrees && m_Lights[light].spot == spot))
		return;
	m_Lights[light].cutoff = degrees;
	m_Lights[light].spot = spot;
	m_Lights[light].needsLoad = true;
	GXInitLightSpot(m_Lights[light].object, degrees, spot ? GXSpotCosineSquared : GXSpotOff);
}

void KRRenderer::LightEnable(uint32_t light, bool on)
{
	if (light >= m_Lights.size())
		return;
	// Loading comes before the mask comparison, so a light that is already on still gets its
	// changed values. Changes to a light that is off wait until it is enabled.
	if (on && m_Lights[light].needsLoad)
	{
		GXLoadLightObjImm(m_Lights[light].object, light);
		m_Lights[light].needsLoad = false;
	}
	uint32_t bit = 1u << light;
	uint32_t mask = on ? m_dwLightMask | bit : m_dwLightMask & ~bit;
	if (mask == m_dwLightMask)
		return;
	m_dwLightMask = mask;
	SendColorChannel();
}

void KRRenderer::SetVertexColors(bool on)
{
	m_bVertexColors = on;
	SendColorChannel();
}

void KRRenderer::SendColorChannel()
{
	// Lighting stays on with an empty mask while m_bLit is set; otherwise a dark environment would
	// be drawn fully lit.
	GXSetChanCtrl(m_bLit || m_dwLightMask != 0, m_bVertexColors, m_dwLightMask);
}

bool KRRenderer::PushActiveLightEnv(bool staticLights, bool effectLights, uint32_t flags)
{
	const bool lit = m_pLightEnv && staticLights && flags & KRRENDER_MAIN;
	if (std::exchange(m_bLit, lit) != lit)
		SendColorChannel();
	if (m_pLightEnv)
		return m_pLightEnv->Push(staticLights, effectLights, flags);
	// Without an environment, lamps left on by an earlier one would go on shining.
	for (uint32_t light = 0; light < m_Lights.size(); ++light)
		LightEnable(light, false);
	return true;
}

// ---- The colour combiner

void KRRenderer::SetNumTevStages(uint8_t count, bool force)
{
	// The unknown count of -1 equals no uint8_t, so the first call after a reset is sent even
	// without force.
	if (m_nTevStages == count && !force)
		return;
	m_nTevStages = count;
	GXSetNumTevStages(count);
}

void KRRenderer::SetGXKonstantColor(uint32_t konstant, GXColor color)
{
	// The index is not checked and must be 0 to 3.
	if (m_Konstants[konstant] == color)
		return;
	m_Konstants[konstant] = color;
	GXSetTevKColor(konstant, color);
}

void KRRenderer::SetGXKonstantAlpha(uint32_t konstant, uint8_t alpha)
{
	GXColor color = m_Konstants[konstant];
	if (color.a == alpha)
		return;
	color.a = alpha;
	SetGXKonstantColor(konstant, color);
	// Called only when the alpha has changed, and after the new colour is stored.
	m_StateBlocks[0]->RecombineKonstantColor();
}

void KRRenderer::SetTevColorOpStandard(uint32_t stage)
{
	if (m_ColorOpStandard[stage])
		return;
	SetTevColorOpUnique(stage, GXTevAdd, GXTevTimes1, true, GXTevPrevious);
	// The flag has to be set after this call, which clears it for the stage. Stages must be 0 to
	// 7.
	m_ColorOpStandard[stage] = true;
}

void KRRenderer::SetTevAlphaOpStandard(uint32_t stage)
{
	if (m_AlphaOpStandard[stage])
		return;
	SetTevAlphaOpUnique(stage, GXTevAdd, GXTevTimes1, true, GXTevPrevious);
	m_AlphaOpStandard[stage] = true;
}

void KRRenderer::SetTevColorOpUnique(uint32_t stage, GXTevOp operation, GXTevScale scale, bool clamp, GXTevRegID result)
{
	GXSetTevColorOp(stage, operation, scale, clamp, result);
	m_ColorOpStandard[stage] = false;
}

void KRRenderer::SetTevAlphaOpUnique(uint32_t stage, GXTevOp operation, GXTevScale scale, bool clamp, GXTevRegID result)
{
	GXSetTevAlphaOp(stage, operation, scale, clamp, result);
	m_AlphaOpStandard[stage] = false;
}

bool KRRenderer::SetTevState(KRTevSetup setup)
{
	return std::exchange(m_nTevSetup, setup) != setup;
}

void KRRenderer::ResetTevState()
{
	// The constants in m_Konstants are not forgotten here, so they should be changed only through
	// the setters above.
	m_nTevStages = -1;
	m_nTevSetup = {};
	m_ColorOpStandard.fill(false);
	m_AlphaOpStandard.fill(false);
}

// ---- Render states

void KRRenderer::SetRenderState(uint32_t state, uint32_t value)
{
	// While a block is recorded, GetRenderState still answers from block 0 and does not show what
	// was just recorded.
	m_StateBlocks[m_dwRecordingBlock]->SetRenderState(m_dwRecordingBlock != 0, state, value);
}

void KRRenderer::SetRenderStateFloat(uint32_t state, float value)
{
	// Passes the bits, not the rounded number: 1.0 is stored as 0x3F800000.
	SetRenderState(state, std::bit_cast<uint32_t>(value));
}

void KRRenderer::SendRenderStates()
{
	m_StateBlocks[0]->SendRenderStates();
}

void KRRenderer::SetAllCurrentStates(int32_t block)
{
	// A negative block becomes a huge number in the cast and is ignored.
	if (uint32_t(block) < m_StateBlocks.size())
		m_StateBlocks[uint32_t(block)]->SetAllCurrentStates();
}

void KRRenderer::BeginStateBlock()
{
	// Taken before the push, so it is the new block's own index. Block 0 already exists, so the
	// first recording gets 1 and 0 can mean that nothing is recorded.
	m_dwRecordingBlock = uint32_t(m_StateBlocks.size());
	m_StateBlocks.push_back(std::make_unique<KRRenderStateBlock>());
}

// Hands out the recorded block's number and sends later states to block 0 again. Blocks are not
// removed, so the number holds as long as the renderer does.
void KRRenderer::EndStateBlock(uint32_t *block)
{
	*block = std::exchange(m_dwRecordingBlock, 0);
}

void KRRenderer::ApplyStateBlock(uint32_t block)
{
	if (block < m_StateBlocks.size())
		m_StateBlocks[0]->ApplyStateBlock(*m_StateBlocks[block]);
}

// ---- Drawing

uint32_t KRRenderer::PrimitivesFromIndexCount(KRPRIMITIVETYPE type, uint32_t indexCount)
{
	Sequence sequence = SequenceOf(type);
	// Too few indices must be caught before the unsigned subtraction: a strip of 1 would wrap at 1
	// - 2. A strip of 12 gives 10 triangles, and a list of 8 gives 2 with the rest ignored.
	bool any = sequence.primitive && indexCount > sequence.firstOnly;
	return any ? (indexCount - sequence.firstOnly) / sequence.each : 0;
}

void KRRenderer::DrawPrimitive(KRPRIMITIVETYPE type, uint32_t startVertex, uint32_t count)
{
	Sequence sequence = SequenceOf(type);
	// Without the test for zero, an empty strip would still ask for its 2 leading vertices.
	if (sequence.primitive && count)
		GXDrawSequence(sequence.primitive, startVertex, CountVertices(sequence, count));
}

void KRRenderer::DrawIndexedPrimitive(KRPRIMITIVETYPE type, uint32_t startIndex, uint32_t count)
{
	Sequence sequence = SequenceOf(type);
	uint32_t indexCount = CountVertices(sequence, count);
	// A range reaching past the end draws nothing at all. The sum is 64 bits wide because
	// 4,294,967,290 + 12 would otherwise wrap to 6 and pass.
	if (sequence.primitive && count && m_pIndices && uint64_t(startIndex) + indexCount <= m_pIndices->m_Indices.size())
		GXDrawIndexed(sequence.primitive, &m_pIndices->m_Indices[startIndex], indexCount);
}

void KRRenderer::IndexedPrimitiveToDisplayList(KRDisplayList *list, KRPRIMITIVETYPE type, uint32_t startIndex,
                                               uint32_t count)
{
	// Takes the old list's bytes out of the total before the new ones are added: with 1000 in all,
	// replacing 200 by 300 goes through 800 to 1100. The list must therefore be initialised, even
	// on first use.
	ReleaseDisplayList(list);
	GXBeginDisplayList();
	DrawIndexedPrimitive(type, startIndex, count);
	list->size = GXEndDisplayList(list->commands);
	m_dwDisplayListBytes += list->size;
	m_dwDisplayListPeak = std::max(m_dwDisplayListPeak, m_dwDisplayListBytes);
}

void KRRenderer::CallDisplayList(KRDisplayList *list)
{
	GXCallDisplayList(list->commands);
}

void KRRenderer::ReleaseDisplayList(KRDisplayList *list)
{
	// The size has to be read before the list is emptied.
	m_dwDisplayListBytes -= list->size;
	*list = {};
}

bool KRRenderer::GetDisplayLists() const
{
	return m_bDisplayLists && !ConsoleDropsDrawing();
}

// ---- What drawing code tells each other

void KRRenderer::SetCurrentAmbient(float red, float green, float blue)
{
	// Scaled when set, so a later SetAmbientScale leaves the stored colour alone. With a scale of
	// 1.5, a channel of 0.8 gives 1.2 and is held at 1.
	auto scaled = [this](float channel) { return std::min(channel * m_fAmbientScale, 1.0f); };
	m_vAmbient = {scaled(red), scaled(green), scaled(blue), m_vAmbient.w};
}

void KRRenderer::SetCurrentAmbient(KRVECTOR4 color)
{
	SetCurrentAmbient(color.x, color.y, color.z);
	// Alpha is stored unscaled, after the call above has carried the old one over.
	m_vAmbient.w = color.w;
}

void KRRenderer::LoadCurrentMaterialMask(const uint32_t *masks)
{
	// The masks are copied, so the caller's array need not outlive the call, but it must hold all
	// 14 words.
	if (masks)
		std::copy_n(masks, m_MaterialMasks.size(), m_MaterialMasks.begin());
	else
		m_MaterialMasks.fill(0xFFFFFFFF);
}

uint32_t KRRenderer::GetMaterialMask(uint32_t materialType) const
{
	// Types outside the table count as fully allowed.
	return materialType < m_MaterialMasks.size() ? m_MaterialMasks[materialType] : 0xFFFFFFFF;
}
