#pragma once

#include "platform/console/gx.h"

#include <cstdint>
#include <initializer_list>

// The materials' colour-combiner programs. The renderer knows which one is in force.
enum class KRTevSetup : uint32_t
{
	None = 0, // not known: whoever draws next sends his own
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
	Shapes = 17,
	Bump = 18,
	BumpLightmap = 19,
	ParticleBatch = 20,
};

// The konstant registers, as every material's pass fills them.
enum KRKonstant : uint32_t
{
	KRKONSTANT_COLOR = 0, // what the geometry is tinted with
	KRKONSTANT_AMBIENT = 1,
	KRKONSTANT_MASK = 2,        // white where a colour channel may be written, else black
	KRKONSTANT_MASKEDCOLOR = 3, // the first, where it may be written
};

// One stage: d + (1 - c) a + c b for the colour, and the same for alpha.
struct KRTevStage
{
	uint32_t konstant;                 // what KONST stands for
	uint32_t coordinate, map, channel; // where TEXC and RASC come from; NONE for none
	GXTevInput color[4];
	GXTevInput alpha[4];
	GXTevRegID result = GXTevPrevious;
	GXTevScale alphaScale = GXTevTimes1;
};

// Sends the stages, unless this program is in force already.
void SetTevProgram(KRTevSetup setup, std::initializer_list<KRTevStage> stages);
