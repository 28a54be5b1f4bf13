/*
 * Draws untextured geometry in one pass, with colours combined from constants and, unless it is
 * self-illuminated, the light at the vertices. The base's SetupPass runs first and can refuse the
 * draw; then come lights, blend states and program, and the states are sent last.
 */
#include "engine/render/materials/NoTexMaterial.h"

#include "engine/files/Record.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/materials/KRTevSetup.h"
#include "engine/render/textures/TextureManager.h"

bool NotexMaterial::ParseChunk(const std::string &key, TextReader &text)
{
	// Braces evaluate from left to right, so the three numbers are read in the order of the text.
	if (key == "diffuse")
		m_vDiffuse = {ReadNumber(text), ReadNumber(text), ReadNumber(text)};
	else if (key == "shininess")
		m_Shine.shininess = ReadNumber(text);
	else if (key == "shinstr")
		m_Shine.strength = ReadNumber(text);
	else
		return BaseMaterial::ParseChunk(key, text);
	return true;
}

void NotexMaterial::ListFields(Record &record)
{
	// The base's fields come first; this order is the layout of the record.
	BaseMaterial::ListFields(record);
	record(m_vDiffuse, m_Shine);
}

int32_t NotexMaterial::SetupPass(uint32_t renderFlags, int32_t pass, KRAbsoluteTime now)
{
	if (pass > 0 || BaseMaterial::SetupPass(renderFlags, pass, now) < 0)
		return -1;
	gKRRenderer->PushActiveLightEnv(true, true, renderFlags);

	if (renderFlags & KRRENDER_MAIN)
	{
		using enum GXTevInput;
		gKRRenderer->SetRenderState(KRRENDERSTATE_SOURCEBLEND, GXBlendOne);
		gKRRenderer->SetRenderState(KRRENDERSTATE_DESTBLEND, GXBlendZero);
		// A stage gives d + (1 - c) * a + c * b. Self-illuminated, the first stage passes the
		// constant colour alone; lit, it multiplies it by the vertex light: 0.5 of light on 0.8
		// gives 0.4. The second stage multiplies by another constant and keeps the alpha.
		if (HasFlag(KRMATERIAL_SELFILLUM))
			SetTevProgram(KRTevSetup::NoTexSelfIlluminated,
			              {{KRKONSTANT_COLOR, NONE, NONE, NONE, {ZERO, ZERO, ZERO, KONST}, {ZERO, ZERO, ZERO, KONST}},
			               {KRKONSTANT_MASK, NONE, NONE, NONE, {ZERO, CPREV, KONST, ZERO}, {ZERO, ZERO, ZERO, APREV}}});
		else
			SetTevProgram(
			    KRTevSetup::NoTexLit,
			    {{KRKONSTANT_COLOR, NONE, NONE, 0, {ZERO, RASC, KONST, ZERO}, {ZERO, ZERO, ZERO, KONST}},
			     {KRKONSTANT_MASKEDCOLOR, NONE, NONE, NONE, {ZERO, CPREV, KONST, ZERO}, {ZERO, ZERO, ZERO, APREV}}});
	}
	// In other passes the program of whoever drew before stays: with a white texture it shows the plain colour.
	gTextureManager->SetTexture(0, -3);
	gKRRenderer->SendRenderStates();
	return 1;
}
