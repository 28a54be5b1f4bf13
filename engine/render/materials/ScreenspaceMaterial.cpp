/*
 * Draws screen quads in one pass, starting from SetupScreenPass instead of the base's SetupPass.
 * The later blocks change states which that call may have set, and covering comes last because it
 * must win over the blending chosen for a quad without texture.
 */
#include "engine/render/materials/ScreenspaceMaterial.h"

#include "engine/files/Record.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/materials/KRTevSetup.h"
#include "engine/render/textures/TextureManager.h"

void ScreenspaceMaterial::ListFields(Record &record)
{
	BaseMaterial::ListFields(record);
	record(m_Map, m_dwScreenPolygon);
}

void ScreenspaceMaterial::SetTexture(int32_t texture, bool repeats)
{
	m_Map.BorrowTexture(texture);
	m_Map.m_bRepeats = repeats;
}

int32_t ScreenspaceMaterial::SetupPass(uint32_t, int32_t pass, KRAbsoluteTime now)
{
	if (pass > 0)
		return -1;
	SetupScreenPass(ToColorWord(gKRRenderer->GetCurrentMaterialColor()));
	if (m_Map.GetTexture() != -1)
	{
		SetTextureMap(m_Map, 0, m_dwScreenPolygon == 1 ? 0 : -1, now);
	}
	else
	{
		gTextureManager->SetTexture(0, -2); // white
		// As a source factor GXBlendColor means the picture's colour, as a destination factor the
		// quad's. A quad of 0.5 over 0.6 gives 0.3, and brightening adds the same product again:
		// 0.6.
		gKRRenderer->SetRenderState(KRRENDERSTATE_SOURCEBLEND, m_bBrightens ? GXBlendColor : GXBlendZero);
		gKRRenderer->SetRenderState(KRRENDERSTATE_DESTBLEND, GXBlendColor);
	}
	if (m_bCovers)
	{
		gKRRenderer->SetRenderState(KRRENDERSTATE_COLORWRITEMASK, 0);
		gKRRenderer->SetRenderState(KRRENDERSTATE_BLEND, 0);
		// Only an alpha of 255 passes, so texture and material colour must both be fully opaque
		// there.
		gKRRenderer->SetRenderState(KRRENDERSTATE_ALPHATEST, 1);
		gKRRenderer->SetRenderState(KRRENDERSTATE_ALPHAFUNCTION, GXGreater);
		gKRRenderer->SetRenderState(KRRENDERSTATE_ALPHAREFERENCE, 254);
		// The test is on though it always passes, since the hardware writes no depth with it off.
		gKRRenderer->SetRenderState(KRRENDERSTATE_DEPTHTEST, 1);
		gKRRenderer->SetRenderState(KRRENDERSTATE_DEPTHFUNCTION, GXAlways);
		gKRRenderer->SetRenderState(KRRENDERSTATE_DEPTHWRITE, 1);
	}
	gKRRenderer->SendRenderStates();

	using enum GXTevInput;
	SetTevProgram(KRTevSetup::Screenspace,
	              {{KRKONSTANT_MASKEDCOLOR, 0, 0, NONE, {ZERO, TEXC, KONST, ZERO}, {ZERO, TEXA, KONST, ZERO}}});
	return 0;
}
