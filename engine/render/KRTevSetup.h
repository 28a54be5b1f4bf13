#pragma once

#include <cstdint>

// The named colour-combiner programs. A material declares the one it is about to send through
// KRRenderer::SetTevState, and sends its stages only when that says that the program has changed.
enum class KRTevSetup : uint32_t
{
	None = 0, // unknown: whoever draws next sends his own
	NoTexSelfIlluminated = 4,
	NoTexLit = 5,
	OneTexLightmapLit = 6,
	OneTexLightmap = 7,
	OneTexSelfIlluminated = 8,
	OneTex = 9,
	Particle = 10,
	Screenspace = 11,
	TwoTexLightmapLit = 12,
	TwoTexLightmap = 13,
	TwoTex = 14,
	VolumeLight = 15,
	XFont = 16,
};
