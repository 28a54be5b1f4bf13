/*
 * Draws the relief's picture times the constant colour, and times the diffuse texture where a
 * light map applies. The two subclasses add one map each to the record, behind the fields of the
 * parent.
 */
#include "engine/render/materials/OneTexBumpMaterial.h"

#include "engine/files/Record.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/materials/KRTevSetup.h"

void OneTexBumpMaterial::ListFields(Record &record)
{
	BaseMaterial::ListFields(record);
	record(m_DiffuseMap, m_BumpMap, m_Shine);
}

int32_t OneTexBumpMaterial::SetupPass(uint32_t renderFlags, int32_t pass, KRAbsoluteTime now)
{
	// A negative answer from the base ends the draw before any light or state is touched.
	if (pass > 0 || BaseMaterial::SetupPass(renderFlags, pass, now) < 0)
		return -1;
	gKRRenderer->PushActiveLightEnv(true, true, renderFlags);
	gKRRenderer->SetRenderState(KRRENDERSTATE_SOURCEBLEND, GXBlendOne);
	gKRRenderer->SetRenderState(KRRENDERSTATE_DESTBLEND, GXBlendZero);
	gKRRenderer->SendRenderStates();

	using enum GXTevInput;
	// Texture times constant, in colour and in alpha: 0.5 of the picture with a constant of 0.6
	// gives 0.3.
	const KRTevStage relief = {KRKONSTANT_COLOR, 0, 0, NONE, {ZERO, TEXC, KONST, ZERO}, {ZERO, TEXA, KONST, ZERO}};
	const KRTevStage mask = {KRKONSTANT_MASKEDCOLOR,   NONE, NONE, NONE, {ZERO, CPREV, KONST, ZERO},
	                         {ZERO, ZERO, ZERO, APREV}};
	// The extra stage stands between the other two, so that the mask works on the finished product
	// and passes its alpha on.
	if (IsLightmapped(renderFlags))
		SetTevProgram(
		    KRTevSetup::BumpLightmap,
		    {relief, {KRKONSTANT_COLOR, 1, 1, NONE, {ZERO, TEXC, CPREV, ZERO}, {ZERO, TEXA, APREV, ZERO}}, mask});
	else
		SetTevProgram(KRTevSetup::Bump, {relief, mask});

	// Slot 1 is sampled by the light-mapped program alone; the relief in slot 0 serves both.
	SetTextureMap(m_DiffuseMap, 1, 1, now);
	SetTextureMap(m_BumpMap, 0, 0, now);
	return 1;
}

void OneTexBumpGlossMaterial::ListFields(Record &record)
{
	OneTexBumpMaterial::ListFields(record);
	record(m_SpecularMap);
}

void OneTexBumpGlossPerpixMaterial::ListFields(Record &record)
{
	OneTexBumpMaterial::ListFields(record);
	record(m_PerPixelMap);
}

int32_t OneTexBumpGlossPerpixMaterial::SetupPass(uint32_t renderFlags, int32_t pass, KRAbsoluteTime now)
{
	// Passes 0 and 1 exist, and the answer skips the other: each caller draws once.
	if (pass > 1 || OneTexBumpMaterial::SetupPass(renderFlags, 0, now) < 0)
		return -1;
	// Pass 0 answers 2 and pass 1 answers 3, and both are refused if asked for next. The parent is
	// given pass 0 each time because it refuses higher ones.
	return pass + 2;
}
