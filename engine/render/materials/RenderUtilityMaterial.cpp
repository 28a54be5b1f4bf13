#include "engine/render/materials/RenderUtilityMaterial.h"

#include "engine/files/KRFile.h"
#include "engine/files/KRTypedIO.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/materials/KRTevSetup.h"

uint32_t RenderUtilityMaterial::Read(KRFile *file)
{
	if (!BaseMaterial::Read(file) || !m_Map.Read(file))
		return 0;
	ReadUInt32(file, &m_dwStored);
	return !file->WasCut();
}

uint32_t RenderUtilityMaterial::Write(KRFile *file) const
{
	if (!BaseMaterial::Write(file) || !m_Map.Write(file))
		return 0;
	WriteUInt32(file, &m_dwStored);
	return file->Success();
}

int32_t RenderUtilityMaterial::SetupPass(uint32_t, int32_t pass, KRAbsoluteTime)
{
	if (pass > 0)
		return -1;
	KRRenderer &renderer = *gKRRenderer;
	renderer.PushActiveLightEnv(true, false, 0); // without the flag of the main pass: all lights off
	renderer.SetRenderState(KRRENDERSTATE_KONSTANTCOLOR, ToColorWord(renderer.GetCurrentMaterialColor()));
	renderer.SetRenderState(KRRENDERSTATE_COLORWRITEMASK, 15);
	renderer.SetRenderState(KRRENDERSTATE_FOG, 0);
	renderer.SetRenderState(KRRENDERSTATE_ALPHATEST, 0);
	renderer.SetRenderState(KRRENDERSTATE_SOURCEBLEND, GXBlendSourceAlpha);
	renderer.SetRenderState(KRRENDERSTATE_DESTBLEND, GXBlendInverseSourceAlpha);
	renderer.SendRenderStates();

	using enum GXTevInput;
	SetTevProgram(KRTevSetup::Shapes,
	              {{KRKONSTANT_COLOR, NONE, NONE, 0, {ZERO, RASC, KONST, ZERO}, {ZERO, RASA, KONST, ZERO}}});
	return 0;
}
