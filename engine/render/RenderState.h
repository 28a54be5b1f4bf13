#pragma once

#include <array>
#include <cstdint>

// What a material says about blending, depth, alpha test, fog and colours: one 32-bit value for each state.
// Colours are 0xRRGGBBAA, floats are stored as their bits. Numbers without a name are accepted and not drawn with.
enum KRRENDERSTATE : uint32_t
{
	KRRENDERSTATE_DEPTHTEST = 0,
	KRRENDERSTATE_DEPTHWRITE = 2,
	KRRENDERSTATE_ALPHATEST = 3,
	KRRENDERSTATE_SOURCEBLEND = 4, // 0 zero, 1 one, 2 other colour, 3 its inverse, 4 source alpha, 5 its inverse
	KRRENDERSTATE_DESTBLEND = 5,
	KRRENDERSTATE_CULLMODE = 6,       // 0 none, 1 clockwise triangles, 2 counter-clockwise ones
	KRRENDERSTATE_DEPTHFUNCTION = 7,  // 3 less or equal, 7 always
	KRRENDERSTATE_ALPHAREFERENCE = 8, // 0..255
	KRRENDERSTATE_ALPHAFUNCTION = 9,  // 4 greater, 7 always
	KRRENDERSTATE_BLEND = 11,         // without it the source replaces the picture
	KRRENDERSTATE_FOG = 12,           // on or off
	KRRENDERSTATE_FOGCOLOR = 14,
	KRRENDERSTATE_FOGTYPE = 15,        // 2 linear
	KRRENDERSTATE_FOGSTART = 16,       // float
	KRRENDERSTATE_FOGEND = 17,         // float
	KRRENDERSTATE_KONSTANTCOLOR = 27,  // registers K0, and K3 after the write mask
	KRRENDERSTATE_AMBIENTCOLOR = 30,   // register K1; its alpha is always 255
	KRRENDERSTATE_COLORWRITEMASK = 32, // bits 0 to 3: red, green, blue, alpha; register K2
	KRRENDERSTATE_COUNT = 33
};

// One value for each render state, and which of them changed since they were last sent to the graphics layer. States
// that the layer sets in one call are sent in one call. The renderer owns all blocks.
class KRRenderStateBlock
{
public:
	KRRenderStateBlock();

	void SetRenderState(bool force, uint32_t state, uint32_t value); // forced, it counts as changed in any case
	uint32_t GetRenderState(uint32_t state) const { return m_States[state]; }
	void SendRenderStates();
	void SetAllCurrentStates();
	// Takes the source's changed values and sends what differs. The source can be applied again.
	void ApplyStateBlock(const KRRenderStateBlock &source);
	// A konstant register was written directly: the masked colour is computed anew at the next sending.
	void RecombineKonstantColor() { m_bKonstantDirty = true; }

private:
	std::array<uint32_t, KRRENDERSTATE_COUNT> m_States{};
	uint64_t m_qChanged = 0; // one bit for each state
	bool m_bKonstantDirty = false;
};
