/*
 * Lays one texture over another by the upper one's alpha and lights the result, in a single pass
 * with one of three programs. The choice follows from the light map and from the answer of
 * PushActiveLightEnv. The programs use registers 0 and 1 to keep colours across stages, so the
 * order of the stages matters.
 */
#include "engine/render/materials/TwoTexOverlayMaterial.h"

#include "engine/files/Record.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/materials/KRTevSetup.h"
#include "engine/render/materials/MaterialManager.h"

bool TwoTexOverlayMaterial::ParseChunk(const std::string &key, TextReader &text)
{
	// Both shine numbers are percentages: 30 in the text is stored as 0.3.
	if (key == "diffusemap1")
		ParseTexMapChunk(text, m_LowerMap);
	else if (key == "diffusemap2")
		ParseTexMapChunk(text, m_UpperMap);
	else if (key == "shininess")
		m_Shine.shininess = ReadNumber(text) / 100;
	else if (key == "shinstr")
		m_Shine.strength = ReadNumber(text) / 100;
	else if (key == "selfillum")
		ParseSwitch(text, KRMATERIAL_SELFILLUM);
	else
		return BaseMaterial::ParseChunk(key, text);
	return true;
}

void TwoTexOverlayMaterial::ListFields(Record &record)
{
	BaseMaterial::ListFields(record);
	record(m_LowerMap, m_UpperMap, m_Shine);
}

int32_t TwoTexOverlayMaterial::SetupPass(uint32_t renderFlags, int32_t pass, KRAbsoluteTime now)
{
	// The extra flag reaches the base's SetupPass only.
	const uint32_t unattenuated = IsUnattenuated() ? uint32_t(KRRENDER_UNATTENUATED) : 0;
	if (pass > 0 || BaseMaterial::SetupPass(renderFlags | unattenuated, pass, now) < 0)
		return -1;
	const bool lightmapped = IsLightmapped(renderFlags);
	gKRRenderer->SetRenderState(KRRENDERSTATE_SOURCEBLEND, GXBlendOne);
	gKRRenderer->SetRenderState(KRRENDERSTATE_DESTBLEND, GXBlendZero);
	const bool lit = gKRRenderer->PushActiveLightEnv(!lightmapped, true, renderFlags);
	gKRRenderer->SendRenderStates();

	// The upper texture has coordinate 2, for coordinate 1 is the light map's.
	using enum GXTevInput;
	// The lower texture waits untouched in register 0, where the next stage reads it as C0 and A0.
	const KRTevStage lower = {KRKONSTANT_COLOR, 0, 0, NONE, {ZERO, ZERO, ZERO, TEXC}, {ZERO, ZERO, ZERO, TEXA},
	                          GXTevRegister0};
	// The upper alpha mixes the two colours: lower 0.2 and upper 0.8 at an alpha of 0.25 give 0.15
	// + 0.2 = 0.35. The resulting alpha is the lower texture's alone.
	KRTevStage upper = {KRKONSTANT_COLOR, 2, 1, NONE, {C0, TEXC, TEXA, ZERO}, {ZERO, ZERO, ZERO, A0}};
	if (lightmapped && lit)
	{
		// The light stage that follows overwrites the previous result, so the mixed colour has to
		// wait in register 1 until the fourth stage multiplies the two.
		upper.result = GXTevRegister1;
		SetTevProgram(KRTevSetup::TwoTexLightmapLit,
		              {lower,
		               upper,
		               {KRKONSTANT_COLOR, 1, 2, 0, {ZERO, KONST, TEXC, RASC}, {ZERO, KONST, TEXA, ZERO}},
		               {KRKONSTANT_COLOR, NONE, NONE, NONE, {ZERO, CPREV, C1, ZERO}, {ZERO, APREV, A1, ZERO}},
		               {KRKONSTANT_MASK, NONE, NONE, NONE, {ZERO, CPREV, KONST, ZERO}, {ZERO, ZERO, ZERO, APREV}}});
	}
	else if (lightmapped)
	{
		// No lamps are added here, so the mixed colour can stay in the previous result and be
		// multiplied by the constant, then by the light map.
		SetTevProgram(
		    KRTevSetup::TwoTexLightmap,
		    {lower,
		     upper,
		     {KRKONSTANT_MASKEDCOLOR, NONE, NONE, NONE, {ZERO, KONST, CPREV, ZERO}, {ZERO, KONST, APREV, ZERO}},
		     {KRKONSTANT_MASKEDCOLOR, 1, 2, NONE, {ZERO, TEXC, CPREV, ZERO}, {ZERO, TEXA, APREV, ZERO}}});
	}
	else
	{
		// The first stage adds lamps and ambient light. The next two write to registers 0 and 1,
		// which leaves that sum in CPREV for both to multiply by. The fourth mixes them by A1, the
		// upper texture's alpha times that of the vertices.
		SetTevProgram(
		    KRTevSetup::TwoTex,
		    {{KRKONSTANT_AMBIENT, NONE, NONE, 0, {RASC, ZERO, ZERO, KONST}, {ZERO, ZERO, ZERO, ZERO}},
		     {KRKONSTANT_COLOR, 0, 0, 0, {ZERO, CPREV, TEXC, ZERO}, {ZERO, RASA, TEXA, ZERO}, GXTevRegister0},
		     {KRKONSTANT_COLOR, 2, 1, 0, {ZERO, CPREV, TEXC, ZERO}, {ZERO, RASA, TEXA, ZERO}, GXTevRegister1},
		     {KRKONSTANT_COLOR, NONE, NONE, NONE, {C0, C1, A1, ZERO}, {ZERO, ZERO, ZERO, A0}},
		     {KRKONSTANT_MASKEDCOLOR, NONE, NONE, NONE, {ZERO, CPREV, KONST, ZERO}, {ZERO, ZERO, ZERO, APREV}}});
	}

	// The second number is the slot and the third the coordinate, and both must match the stages
	// above: the upper texture is slot 1 with coordinate 2, the light map slot 2 with coordinate
	// 1.
	SetTextureMap(m_LowerMap, 0, 0, now);
	SetTextureMap(m_UpperMap, 1, 2, now);
	if (lightmapped)
		SetTextureMap(*gMaterialManager->GetLightmap(), 2, 1, now);
	return 1;
}
