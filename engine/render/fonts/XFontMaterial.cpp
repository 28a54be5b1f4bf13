/*
 * Draws glyphs in one pass with the lights off. The combiner multiplies colour and alpha of the
 * texture by the constant colour, so a white texel shows that colour unchanged.
 */
#include "engine/render/fonts/XFontMaterial.h"

#include "engine/render/KRRenderer.h"
#include "engine/render/materials/KRTevSetup.h"

int32_t XFontMaterial::SetupPass(uint32_t, int32_t pass, KRAbsoluteTime now)
{
	if (pass > 0)
		return -1;
	gKRRenderer->PushActiveLightEnv(false, false, 0);
	SetupScreenPass(m_dwColor);
	SetTextureMap(m_Map, 0, -1, now);
	gKRRenderer->SendRenderStates();

	using enum GXTevInput;
	SetTevProgram(KRTevSetup::XFont,
	              {{KRKONSTANT_COLOR, 0, 0, NONE, {ZERO, TEXC, KONST, ZERO}, {ZERO, TEXA, KONST, ZERO}}});
	return 0;
}

void XFontMaterial::ListFields(Record &record)
{
	BaseMaterial::ListFields(record);
	record(m_Map);
}
