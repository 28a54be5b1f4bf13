/*
 * Draws one texture in a single pass with one of four programs: light map with lamps, light map
 * alone, self-illuminated, or lamps with ambient light. SetupPass first works out whether the
 * surface adds to the picture, for that rules out the light map and changes the blend states. The
 * answer of PushActiveLightEnv then decides between the two light map programs, so it has to come
 * before them.
 */
#include "engine/render/materials/OneTexMaterial.h"

#include "engine/files/Record.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/materials/KRTevSetup.h"
#include "engine/render/materials/MaterialManager.h"

bool OneTexMaterial::ParseChunk(const std::string &key, TextReader &text)
{
	// Maps that this class does not keep are skipped and still count as known keys, and the number
	// of "facecamera" is read and dropped. The strength is a percentage: 50 in the text is stored
	// as 0.5.
	if (key == "diffusemap")
		ParseTexMapChunk(text, m_DiffuseMap);
	else if (key == "perpixmap" || key == "normalmap" || key == "bumpmap" || key == "specmap")
		SkipTexMapChunk(text);
	else if (key == "shininess")
		m_Shine.shininess = ReadNumber(text);
	else if (key == "shinstr")
		m_Shine.strength = ReadNumber(text) / 100;
	else if (key == "selfillum")
		ParseSwitch(text, KRMATERIAL_SELFILLUM);
	else if (key == "facecamera")
		ReadNumber(text);
	else
		return BaseMaterial::ParseChunk(key, text);
	return true;
}

void OneTexMaterial::ListFields(Record &record)
{
	BaseMaterial::ListFields(record);
	record(m_DiffuseMap, m_Shine);
}

int32_t OneTexMaterial::SetupPass(uint32_t renderFlags, int32_t pass, KRAbsoluteTime now)
{
	const bool additive = HasFlag(KRMATERIAL_FIRE) || renderFlags & KRRENDER_ADDITIVE;
	const bool glowing = HasFlag(KRMATERIAL_SELFILLUM) && HasFlag(KRMATERIAL_ALPHABLEND | KRMATERIAL_NOLIGHTMAP);
	// This flag goes to the base's SetupPass only; the later calls get the caller's flags as they
	// came.
	const uint32_t unattenuated = additive || glowing ? uint32_t(KRRENDER_UNATTENUATED) : 0;
	if (pass > 0 || BaseMaterial::SetupPass(renderFlags | unattenuated, pass, now) < 0)
		return -1;
	KRRenderer &renderer = *gKRRenderer;
	const bool lightmapped = !additive && IsLightmapped(renderFlags);
	if (additive)
	{
		// One plus one adds the surface to the picture: 0.3 over 0.5 gives 0.8. Depth is not
		// written, so the surface hides nothing that is drawn after it. These states follow the
		// base's SetupPass, so that they have the last word.
		renderer.SetRenderState(KRRENDERSTATE_BLEND, 1);
		renderer.SetRenderState(KRRENDERSTATE_SOURCEBLEND, GXBlendOne);
		renderer.SetRenderState(KRRENDERSTATE_DESTBLEND, GXBlendOne);
		renderer.SetRenderState(KRRENDERSTATE_FOG, 0);
		renderer.SetRenderState(KRRENDERSTATE_DEPTHWRITE, 0);
		renderer.SetRenderState(KRRENDERSTATE_COLORWRITEMASK, 7);
	}
	if (renderFlags & KRRENDER_REVERSECULL)
		renderer.SetRenderState(KRRENDERSTATE_CULLMODE, GXCullCounterClockwise);
	const bool lit = renderer.PushActiveLightEnv(!lightmapped, !additive, renderFlags);
	renderer.SendRenderStates();

	using enum GXTevInput;
	// With lamps, the first stage adds their light to the scaled light map and the second
	// multiplies by the texture: 0.4 from the map and 0.2 from lamps make 0.6, and a texture of
	// 0.5 leaves 0.3. The last program adds lamps and ambient light in the same way before its
	// texture stage.
	if (lightmapped && lit)
		SetTevProgram(KRTevSetup::OneTexLightmapLit,
		              {{KRKONSTANT_COLOR, 1, 1, 0, {ZERO, KONST, TEXC, RASC}, {ZERO, KONST, TEXA, ZERO}},
		               {KRKONSTANT_COLOR, 0, 0, NONE, {ZERO, TEXC, CPREV, ZERO}, {ZERO, TEXA, APREV, ZERO}},
		               {KRKONSTANT_MASK, NONE, NONE, NONE, {ZERO, CPREV, KONST, ZERO}, {ZERO, ZERO, ZERO, APREV}}});
	else if (lightmapped)
		SetTevProgram(KRTevSetup::OneTexLightmap,
		              {{KRKONSTANT_MASKEDCOLOR, 0, 0, NONE, {ZERO, KONST, TEXC, ZERO}, {ZERO, KONST, TEXA, ZERO}},
		               {KRKONSTANT_MASKEDCOLOR, 1, 1, NONE, {ZERO, TEXC, CPREV, ZERO}, {ZERO, TEXA, APREV, ZERO}}});
	else if (HasFlag(KRMATERIAL_SELFILLUM))
		SetTevProgram(KRTevSetup::OneTexSelfIlluminated,
		              {{KRKONSTANT_MASKEDCOLOR, 0, 0, NONE, {ZERO, TEXC, KONST, ZERO}, {ZERO, ZERO, ZERO, TEXA}}});
	else
		SetTevProgram(
		    KRTevSetup::OneTex,
		    {{KRKONSTANT_AMBIENT, NONE, NONE, 0, {RASC, ZERO, ZERO, KONST}, {ZERO, ZERO, ZERO, ZERO}},
		     {KRKONSTANT_AMBIENT, 0, 0, NONE, {ZERO, TEXC, CPREV, ZERO}, {ZERO, ZERO, ZERO, TEXA}},
		     {KRKONSTANT_MASKEDCOLOR, NONE, NONE, NONE, {ZERO, CPREV, KONST, ZERO}, {ZERO, ZERO, ZERO, APREV}}});

	// The programs expect the diffuse texture in slot 0 and the light map in slot 1.
	SetTextureMap(m_DiffuseMap, 0, 0, now);
	if (lightmapped)
		SetTextureMap(*gMaterialManager->GetLightmap(), 1, -1, now);
	return 1;
}
