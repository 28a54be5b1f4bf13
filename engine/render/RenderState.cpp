/*
 * Holds render states as plain numbers and sends them to the graphics layer in groups.
 * SetRenderState stores a value and marks its bit in m_qChanged; SendRenderStates takes the marked
 * bits and makes one call for each group that has a bit among them. The konstant registers go
 * through gKRRenderer, which must exist by then. ApplyStateBlock lays the marked values of one
 * block over another and sends the difference.
 */
#include "engine/render/RenderState.h"

#include "engine/render/KRRenderer.h"
#include "platform/console/gx.h"

#include <bit>
#include <utility>

namespace
{

constexpr float FOG_NEAR = 1, FOG_FAR = 50000;

GXColor ToGXColor(uint32_t color)
{
	return {uint8_t(color >> 24), uint8_t(color >> 16), uint8_t(color >> 8), uint8_t(color)};
}

void SendDepth(const KRRenderStateBlock &states)
{
	GXSetZMode(states.GetRenderState(KRRENDERSTATE_DEPTHTEST) != 0, states.GetRenderState(KRRENDERSTATE_DEPTHFUNCTION),
	           states.GetRenderState(KRRENDERSTATE_DEPTHWRITE) != 0);
}

void SendAlphaTest(const KRRenderStateBlock &states)
{
	// The alpha test is switched off by a comparison that passes every pixel.
	if (states.GetRenderState(KRRENDERSTATE_ALPHATEST))
		GXSetAlphaCompare(states.GetRenderState(KRRENDERSTATE_ALPHAFUNCTION),
		                  uint8_t(states.GetRenderState(KRRENDERSTATE_ALPHAREFERENCE)));
	else
		GXSetAlphaCompare(GXAlways, 0);
}

void SendFog(const KRRenderStateBlock &states)
{
	// Start and end hold the bits of floats, so they must be cast back bit by bit: 1.0f is stored
	// as 0x3F800000, and a numeric conversion would give 1065353216.
	if (states.GetRenderState(KRRENDERSTATE_FOG))
		GXSetFog(states.GetRenderState(KRRENDERSTATE_FOGTYPE),
		         std::bit_cast<float>(states.GetRenderState(KRRENDERSTATE_FOGSTART)),
		         std::bit_cast<float>(states.GetRenderState(KRRENDERSTATE_FOGEND)), FOG_NEAR, FOG_FAR,
		         ToGXColor(states.GetRenderState(KRRENDERSTATE_FOGCOLOR)));
	else
		GXSetFog(GXFogNone, 0, 1, FOG_NEAR, FOG_FAR, {});
}

GXColor MaskColor(uint32_t mask)
{
	// Mask 5 has bits 0 and 2 set, which gives 255 for red and blue and 0 for green and alpha.
	auto channel = [mask](int bit) { return uint8_t(mask >> bit & 1 ? 255 : 0); };
	return {channel(0), channel(1), channel(2), channel(3)};
}

// The hardware always writes whole colours. Materials end with a multiplication by K3 instead, which is black in the
// channels that are not to be written.
GXColor MaskedColor(GXColor color, GXColor mask)
{
	return {uint8_t(color.r & mask.r), uint8_t(color.g & mask.g), uint8_t(color.b & mask.b), color.a};
}

template <class... States>
constexpr uint64_t Bits(States... states)
{
	// The one must be 64 bits wide, because the colour write mask is state 32 and would not fit
	// into a 32-bit word.
	return ((uint64_t(1) << states) | ...);
}

} // namespace

KRRenderStateBlock::KRRenderStateBlock()
{
	// These values are stored without marking them as changed, so the hardware learns of them only
	// through SetAllCurrentStates. States not named here start at 0.
	m_States[KRRENDERSTATE_DEPTHTEST] = 1;
	m_States[KRRENDERSTATE_DEPTHWRITE] = 1;
	m_States[KRRENDERSTATE_SOURCEBLEND] = GXBlendOne;
	m_States[KRRENDERSTATE_DESTBLEND] = GXBlendZero;
	m_States[KRRENDERSTATE_CULLMODE] = GXCullCounterClockwise;
	m_States[KRRENDERSTATE_DEPTHFUNCTION] = GXLessOrEqual;
	m_States[KRRENDERSTATE_ALPHAFUNCTION] = GXAlways;
	m_States[KRRENDERSTATE_FOGTYPE] = GXFogLinear;
	m_States[KRRENDERSTATE_FOGEND] = std::bit_cast<uint32_t>(1.0f);
	m_States[KRRENDERSTATE_KONSTANTCOLOR] = 0x000000FF;
	m_States[KRRENDERSTATE_COLORWRITEMASK] = 15;
}

void KRRenderStateBlock::SetRenderState(bool force, uint32_t state, uint32_t value)
{
	// Numbers past the end are ignored. An equal value is dropped unless forced, which saves
	// sending it again.
	if (state >= m_States.size() || (m_States[state] == value && !force))
		return;
	m_States[state] = value;
	m_qChanged |= Bits(state);
}

void KRRenderStateBlock::SendRenderStates()
{
	uint64_t changed = std::exchange(m_qChanged, 0);
	if (changed & Bits(KRRENDERSTATE_DEPTHTEST, KRRENDERSTATE_DEPTHWRITE, KRRENDERSTATE_DEPTHFUNCTION))
		SendDepth(*this);
	if (changed & Bits(KRRENDERSTATE_ALPHATEST, KRRENDERSTATE_ALPHAREFERENCE, KRRENDERSTATE_ALPHAFUNCTION))
		SendAlphaTest(*this);
	if (changed & Bits(KRRENDERSTATE_BLEND, KRRENDERSTATE_SOURCEBLEND, KRRENDERSTATE_DESTBLEND))
		GXSetBlendMode(m_States[KRRENDERSTATE_BLEND] != 0, m_States[KRRENDERSTATE_SOURCEBLEND],
		               m_States[KRRENDERSTATE_DESTBLEND]);
	if (changed & Bits(KRRENDERSTATE_CULLMODE))
		GXSetCullMode(m_States[KRRENDERSTATE_CULLMODE]);
	if (changed & Bits(KRRENDERSTATE_FOG, KRRENDERSTATE_FOGCOLOR, KRRENDERSTATE_FOGTYPE, KRRENDERSTATE_FOGSTART,
	                   KRRENDERSTATE_FOGEND))
		SendFog(*this);
	if (changed & Bits(KRRENDERSTATE_AMBIENTCOLOR))
		gKRRenderer->SetGXKonstantColor(1, ToGXColor(m_States[KRRENDERSTATE_AMBIENTCOLOR] | 0xFF));

	GXColor konstant = ToGXColor(m_States[KRRENDERSTATE_KONSTANTCOLOR]);
	GXColor mask = MaskColor(m_States[KRRENDERSTATE_COLORWRITEMASK]);
	if (changed & Bits(KRRENDERSTATE_KONSTANTCOLOR))
		gKRRenderer->SetGXKonstantColor(0, konstant);
	if (changed & Bits(KRRENDERSTATE_COLORWRITEMASK))
		gKRRenderer->SetGXKonstantColor(2, mask);
	// K3 depends on both the colour and the mask, so a change of either renews it. Colour
	// 0xFF8040FF with mask 5 gives 0xFF0040FF.
	if (changed & Bits(KRRENDERSTATE_KONSTANTCOLOR, KRRENDERSTATE_COLORWRITEMASK) || m_bKonstantDirty)
		gKRRenderer->SetGXKonstantColor(3, MaskedColor(konstant, mask));
	m_bKonstantDirty = false;
}

void KRRenderStateBlock::SetAllCurrentStates()
{
	// One bit above the last state, minus one, sets the bits of all 33 states, whatever was marked
	// before.
	m_qChanged = Bits(KRRENDERSTATE_COUNT) - 1;
	SendRenderStates();
}

void KRRenderStateBlock::ApplyStateBlock(const KRRenderStateBlock &source)
{
	// Values that the source has not marked stay as they are here. A source value that equals its
	// default carries over only if it was forced or had been changed before.
	for (uint32_t state = 0; state < KRRENDERSTATE_COUNT; ++state)
		if (source.m_qChanged & Bits(state))
			SetRenderState(false, state, source.m_States[state]);
	SendRenderStates();
}
