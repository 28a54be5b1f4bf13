/*
 * Draws a beam of light as an unlit, blended surface in one pass, with the picture that the
 * constructor fetches by name. The maps and dust numbers from text or record are kept, but
 * SetupPass uses none of them.
 */
#include "engine/render/materials/VolumeLightMaterial.h"

#include "engine/files/Record.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/materials/KRTevSetup.h"
#include "engine/render/textures/TextureManager.h"

VolumeLightMaterial::VolumeLightMaterial(const char *name) : BaseMaterial(11, name)
{
	m_BeamMap.m_bRepeats = false; // or the lamp would shine at the beam's far end
	// A material made before the texture manager exists has no beam picture.
	if (gTextureManager)
		m_BeamMap.SetTexture(gTextureManager->AcquireTexture("ffvlmap1"));
}

bool VolumeLightMaterial::ParseChunk(const std::string &key, TextReader &text)
{
	// The table maps each key to its place in m_aDust, so another number needs only a row here and
	// a DustValue. "dust2moveratex", for example, reads one number into m_aDust[DUST2_RATE_X] and
	// returns at once.
	constexpr struct
	{
		const char *key;
		DustValue value;
	} numbers[] = {{"dust1maprepeat", DUST1_REPEAT},     {"dust1moveratex", DUST1_RATE_X},
	               {"dust1moveratey", DUST1_RATE_Y},     {"dust2maprepeat", DUST2_REPEAT},
	               {"dust2moveratex", DUST2_RATE_X},     {"dust2moveratey", DUST2_RATE_Y},
	               {"maxbrightness", MAXIMUM_BRIGHTNESS}};
	for (const auto &entry : numbers)
		if (key == entry.key)
		{
			m_aDust[entry.value] = ReadNumber(text);
			return true;
		}
	if (key == "diffusemap")
		ParseTexMapChunk(text, m_DiffuseMap);
	else if (key == "dustmap")
		ParseTexMapChunk(text, m_DustMap);
	else
		return BaseMaterial::ParseChunk(key, text);
	return true;
}

void VolumeLightMaterial::ListFields(Record &record)
{
	BaseMaterial::ListFields(record);
	// The order and the closing padding are the record's layout; a change here would shift
	// whatever is read afterwards.
	record(m_DiffuseMap, m_DustMap, m_aDust, Padding(4));
}

int32_t VolumeLightMaterial::SetupPass(uint32_t renderFlags, int32_t pass, KRAbsoluteTime now)
{
	const uint32_t unattenuated = IsUnattenuated() ? uint32_t(KRRENDER_UNATTENUATED) : 0;
	if (pass > 0 || BaseMaterial::SetupPass(renderFlags | unattenuated, pass, now) < 0)
		return -1;
	KRRenderer &renderer = *gKRRenderer;
	// The program below reads no vertex light, so the lights are switched off.
	renderer.PushActiveLightEnv(false, false, 0);
	// The beam covers the picture by its alpha: at 0.25, three quarters of what lies behind
	// remain. It writes no depth, so it does not hide what is drawn later inside or behind it.
	renderer.SetRenderState(KRRENDERSTATE_SOURCEBLEND, GXBlendSourceAlpha);
	renderer.SetRenderState(KRRENDERSTATE_DESTBLEND, GXBlendInverseSourceAlpha);
	renderer.SetRenderState(KRRENDERSTATE_BLEND, 1);
	renderer.SetRenderState(KRRENDERSTATE_DEPTHWRITE, 0);
	renderer.SendRenderStates();

	using enum GXTevInput;
	// The colour is texture times constant, then halved: 0.8 with a constant of 0.5 gives 0.4 and
	// ends as 0.2. The alpha comes from the texture alone, so the constant dims the beam without
	// making it more transparent.
	SetTevProgram(KRTevSetup::VolumeLight, {{KRKONSTANT_MASKEDCOLOR,
	                                         0,
	                                         0,
	                                         NONE,
	                                         {ZERO, TEXC, KONST, ZERO},
	                                         {ZERO, ZERO, ZERO, TEXA},
	                                         GXTevPrevious,
	                                         GXTevHalf}});
	SetTextureMap(m_BeamMap, 0, -1, now);
	return 1;
}
