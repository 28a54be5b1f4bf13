/*
 * Sets up its single pass without the base's SetupPass, and ignores the render flags and the time.
 * It therefore writes the constant colour itself, from the renderer's current material colour.
 */
#include "engine/render/materials/RenderUtilityMaterial.h"

#include "engine/files/Record.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/materials/KRTevSetup.h"

void RenderUtilityMaterial::ListFields(Record &record)
{
	BaseMaterial::ListFields(record);
	record(m_Map, m_dwStored);
}

int32_t RenderUtilityMaterial::SetupPass(uint32_t, int32_t pass, KRAbsoluteTime)
{
	if (pass > 0)
		return -1;
	KRRenderer &renderer = *gKRRenderer;
	renderer.PushActiveLightEnv(true, false, 0); // without the flag of the main pass: all lights off
	// This is the KONST that the program below multiplies by the vertex channel.
	renderer.SetRenderState(KRRENDERSTATE_KONSTANTCOLOR, ToColorWord(renderer.GetCurrentMaterialColor()));
	renderer.SetRenderState(KRRENDERSTATE_COLORWRITEMASK, 15);
	renderer.SetRenderState(KRRENDERSTATE_FOG, 0);
	renderer.SetRenderState(KRRENDERSTATE_ALPHATEST, 0);
	// These are only the factors: whether blending is on is left as it was, and so are depth and
	// culling.
	renderer.SetRenderState(KRRENDERSTATE_SOURCEBLEND, GXBlendSourceAlpha);
	renderer.SetRenderState(KRRENDERSTATE_DESTBLEND, GXBlendInverseSourceAlpha);
	renderer.SendRenderStates();

	using enum GXTevInput;
	SetTevProgram(KRTevSetup::Shapes,
	              {{KRKONSTANT_COLOR, NONE, NONE, 0, {ZERO, RASC, KONST, ZERO}, {ZERO, RASA, KONST, ZERO}}});
	return 0;
}
