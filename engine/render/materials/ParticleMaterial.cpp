/*
 * Draws particles in one pass, either added to the picture or blended by alpha. Lighting never
 * shades them: their colour is the texture times a constant, or times the vertex colours when a
 * batch brings its own.
 */
#include "engine/render/materials/ParticleMaterial.h"

#include "engine/files/Record.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/materials/KRTevSetup.h"

bool ParticleMaterial::ParseChunk(const std::string &key, TextReader &text)
{
	// The words for fire, animation and velocity are switches: their presence turns them on, and
	// no value is read after them.
	if (key == "diffusemap")
		ParseTexMapChunk(text, m_DiffuseMap);
	else if (key == "fire" || key == "fireeffect")
		m_bFire = true;
	else if (key == "animated")
		m_bAnimated = true;
	else if (key == "velocity")
	{
		m_bVelocity = true;
		m_dwKind = 2;
	}
	else
		return BaseMaterial::ParseChunk(key, text);
	return true;
}

void ParticleMaterial::ListFields(Record &record)
{
	BaseMaterial::ListFields(record);
	record(m_DiffuseMap, m_dwKind, m_bFire, m_bAnimated, m_bVelocity);
}

int32_t ParticleMaterial::SetupPass(uint32_t renderFlags, int32_t pass, KRAbsoluteTime now)
{
	if (pass > 0 || BaseMaterial::SetupPass(renderFlags, pass, now) < 0)
		return -1;
	KRRenderer &renderer = *gKRRenderer;
	// Without depth writes, a particle cannot cut away those drawn later behind it.
	renderer.SetRenderState(KRRENDERSTATE_DEPTHWRITE, 0);
	renderer.SetRenderState(KRRENDERSTATE_BLEND, 1);
	// Fire adds its full colour. Otherwise an alpha of 0.25 takes a quarter of the particle and
	// three quarters of the picture.
	renderer.SetRenderState(KRRENDERSTATE_SOURCEBLEND, m_bFire ? GXBlendOne : GXBlendSourceAlpha);
	renderer.SetRenderState(KRRENDERSTATE_DESTBLEND, m_bFire ? GXBlendOne : GXBlendInverseSourceAlpha);
	renderer.SetRenderState(KRRENDERSTATE_FOG, 0);
	renderer.SendRenderStates();

	using enum GXTevInput;
	// Only this program reads the vertex channel, so only this branch has to set the lights.
	if (renderFlags & KRRENDER_VERTEXCOLORS)
	{
		renderer.PushActiveLightEnv(false, false, 0); // a burning lamp would shade the colours
		SetTevProgram(KRTevSetup::ParticleBatch,
		              {{KRKONSTANT_MASKEDCOLOR, 0, 0, 0, {ZERO, TEXC, RASC, ZERO}, {ZERO, TEXA, RASA, ZERO}}});
	}
	else
		SetTevProgram(KRTevSetup::Particle,
		              {{KRKONSTANT_MASKEDCOLOR, 0, 0, NONE, {ZERO, TEXC, KONST, ZERO}, {ZERO, TEXA, KONST, ZERO}}});
	SetTextureMap(m_DiffuseMap, 0, 0, now);
	return 1;
}
