#include "engine/render/materials/BaseMaterial.h"

#include "engine/files/Record.h"
#include "engine/foundation/KRScan.h"
#include "engine/foundation/KRText.h"
#include "engine/foundation/Numbers.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/materials/MaterialManager.h"
#include "engine/render/textures/TextureManager.h"

#include <algorithm>

void KRMaterialShine::ListFields(Record &record)
{
	record(color, shininess, strength);
}

BaseMaterial::BaseMaterial(uint32_t type, const char *name) : m_dwType(type), m_sName(name ? name : "") {}

// ---- Text files

void BaseMaterial::ParseFile(const char *begin, const char *end)
{
	std::string key;
	for (const char *position = begin; position && position < end;)
	{
		position = ScanString(position, end, key);
		if (!position)
			break;
		position = ParseChunk(LowerCase(key), position, end);
	}
	m_pCurrentMap = nullptr;
}

const char *BaseMaterial::ParseChunk(const std::string &key, const char *value, const char *end)
{
	constexpr struct
	{
		const char *key;
		uint32_t flag;
	} switches[] = {{"nolightmap", KRMATERIAL_NOLIGHTMAP},
	                {"notfoggy", KRMATERIAL_NOTFOGGY},
	                {"alphakey", KRMATERIAL_ALPHAKEY},
	                {"alphablend", KRMATERIAL_ALPHABLEND},
	                {"twosided", KRMATERIAL_TWOSIDED}};
	for (const auto &entry : switches)
		if (key == entry.key)
			return ParseSwitch(value, end, entry.flag);

	uint32_t number;
	if (key == "selfillum")
	{
		SetFlag(KRMATERIAL_SELFILLUM, true);
		return ScanUInt32(value, &number, end);
	}
	if (key == "collisiontype")
	{
		const char *next = ScanUInt32(value, &number, end);
		m_dwCollisionType = number - 1;
		return next;
	}
	if (key == "nonshadowcasting")
		SetFlag(KRMATERIAL_SHADOWCASTING, false);
	else if (key == "nonattenuable")
		SetFlag(KRMATERIAL_ATTENUABLE, false);
	else if (key == "fire")
		SetFlag(KRMATERIAL_FIRE | KRMATERIAL_NOTFOGGY, true);
	else if (m_pCurrentMap)
		return ParseMapAttribute(key, value, end);
	return value;
}

const char *BaseMaterial::ParseMapAttribute(const std::string &key, const char *value, const char *end)
{
	TextureMap &map = *m_pCurrentMap;
	FrameTextureMapAnimator *animator = map.GetTexture() >= 0 ? map.m_pAnimator.get() : nullptr;
	uint32_t number;
	float amount;

	if (key == "textransform")
	{
		const char *next = value;
		for (int i = 0; i < 16 && next; ++i)
			next = ScanFloat(next, &map.m_Transform.m[i / 4][i % 4], end);
		// Files count the picture's rows from the bottom.
		for (int i = 0; i < 3; ++i)
			map.m_Transform.m[1][i] = -map.m_Transform.m[1][i];
		map.m_Transform.m[3][1] = 1 - map.m_Transform.m[3][1];
		return next;
	}
	if (key == "mipbias")
		return ScanFloat(value, &map.m_fMipBias, end);
	if (key == "fuspeed")
		return ScanFloat(value, &map.m_vScroll.x, end);
	if (key == "fvspeed")
		return ScanFloat(value, &map.m_vScroll.y, end);
	if (key == "fwspeed")
		return ScanFloat(value, &map.m_vScroll.z, end);
	if (key == "buvanimated")
	{
		const char *next = ScanUInt32(value, &number, end);
		map.m_bUVAnimated = number == 1;
		return next;
	}
	if (key == "banimated")
	{
		const char *next = ScanUInt32(value, &number, end);
		if (number == 1 && !map.m_pAnimator)
			map.m_pAnimator = std::make_unique<FrameTextureMapAnimator>();
		return next;
	}
	if (key == "frate" && animator)
	{
		const char *next = ScanFloat(value, &amount, end);
		animator->SetFrameTime(amount);
		return next;
	}
	if (key == "dwnumframes" && animator)
	{
		const char *next = ScanUInt32(value, &number, end);
		animator->LoadTextures(number, gTextureManager->GetTextureName(map.GetTexture()));
		return next;
	}
	if (key == "dwfinishmode" && animator)
	{
		const char *next = ScanUInt32(value, &number, end);
		animator->SetFinishMode(int32_t(number));
		return next;
	}
	return value;
}

const char *BaseMaterial::ParseSwitch(const char *value, const char *end, uint32_t flag)
{
	uint32_t number;
	const char *next = ScanUInt32(value, &number, end);
	SetFlag(flag, number == 1);
	return next;
}

const char *BaseMaterial::ScanPercentage(const char *value, float *share, const char *end)
{
	const char *next = ScanFloat(value, share, end);
	*share /= 100;
	return next;
}

const char *BaseMaterial::ParseTexMapChunk(const char *value, const char *end, TextureMap &map, bool acquire)
{
	std::string name;
	const char *next = ScanString(ScanUInt32(value, &map.m_dwStage, end), end, name);
	map.SetTexture(acquire && next ? gTextureManager->AcquireTexture(name.c_str()) : -1);
	m_pCurrentMap = &map;
	return next;
}

const char *BaseMaterial::SkipTexMapChunk(const char *value, const char *end)
{
	uint32_t stage;
	std::string name;
	m_pCurrentMap = nullptr;
	return ScanString(ScanUInt32(value, &stage, end), end, name);
}

// ---- Binary files

void BaseMaterial::ListFields(Record &record)
{
	uint32_t type = m_dwType; // once more; the class stands already
	record(type, KRStringText(m_sName), m_dwCollisionType, m_dwFlags);
}

uint32_t BaseMaterial::Read(KRFile *file)
{
	if (!file || !LoadFields(*file, *this))
		return 0;
	// These plants were built with leaves on both sides, and would be drawn twice.
	for (const char *plant : {"prop_tree", "cypress_", "bza_briteflags"})
		if (m_sName.starts_with(plant))
			SetFlag(KRMATERIAL_TWOSIDED, false);
	return 1;
}

uint32_t BaseMaterial::Write(KRFile *file)
{
	return file && SaveFields(*file, *this);
}

// ---- Drawing

int32_t BaseMaterial::SetupPass(uint32_t renderFlags, int32_t, KRAbsoluteTime)
{
	KRRenderer &renderer = *gKRRenderer;
	const uint32_t masked = ~renderer.GetMaterialMask(m_dwType);
	if ((masked && (m_dwFlags & masked) == masked) || !HasFlag(KRMATERIAL_VISIBLE))
		return -1;

	KRVECTOR4 color = renderer.GetCurrentMaterialColor();
	if (!(renderFlags & KRRENDER_UNATTENUATED))
	{
		const KRVECTOR4 &attenuation = renderer.GetCurrentAttenuationColor();
		color = {color.x * attenuation.x, color.y * attenuation.y, color.z * attenuation.z, color.w * attenuation.w};
	}
	renderer.SetRenderState(KRRENDERSTATE_AMBIENTCOLOR, ToColorWord(renderer.GetCurrentAmbient()));
	renderer.SetRenderState(KRRENDERSTATE_KONSTANTCOLOR, ToColorWord(color));
	renderer.SetRenderState(KRRENDERSTATE_COLORWRITEMASK, 15);

	const bool depthTest = !(renderFlags & KRRENDER_NODEPTHTEST);
	renderer.SetRenderState(KRRENDERSTATE_DEPTHTEST, depthTest);
	if (depthTest)
		renderer.SetRenderState(KRRENDERSTATE_DEPTHFUNCTION, GXLessOrEqual);
	renderer.SetRenderState(KRRENDERSTATE_CULLMODE, HasFlag(KRMATERIAL_TWOSIDED) ? GXCullNone : GXCullClockwise);

	renderer.SetRenderState(KRRENDERSTATE_ALPHATEST, HasFlag(KRMATERIAL_ALPHAKEY));
	if (HasFlag(KRMATERIAL_ALPHAKEY))
	{
		renderer.SetRenderState(KRRENDERSTATE_ALPHAFUNCTION, GXGreater);
		renderer.SetRenderState(KRRENDERSTATE_ALPHAREFERENCE, 32);
	}
	renderer.SetRenderState(KRRENDERSTATE_BLEND, HasFlag(KRMATERIAL_ALPHABLEND));
	if (HasFlag(KRMATERIAL_ALPHABLEND))
	{
		renderer.SetRenderState(KRRENDERSTATE_SOURCEBLEND, GXBlendSourceAlpha);
		renderer.SetRenderState(KRRENDERSTATE_DESTBLEND, GXBlendInverseSourceAlpha);
		renderer.SetRenderState(KRRENDERSTATE_ALPHAREFERENCE, 1);
		renderer.SetRenderState(KRRENDERSTATE_DEPTHWRITE, 0);
	}
	else
	{
		renderer.SetRenderState(KRRENDERSTATE_DEPTHWRITE, (renderFlags & KRRENDER_MAIN) != 0);
	}

	const bool fog = renderer.GetFogActive() && !(renderFlags & KRRENDER_NOFOG);
	renderer.SetRenderState(KRRENDERSTATE_FOG, fog);
	if (fog)
	{
		renderer.SetRenderState(KRRENDERSTATE_FOGCOLOR, renderer.GetFog().color);
		renderer.SetRenderStateFloat(KRRENDERSTATE_FOGSTART, renderer.GetFog().start);
		renderer.SetRenderStateFloat(KRRENDERSTATE_FOGEND, renderer.GetFog().end);
	}
	return 1;
}

bool BaseMaterial::IsUnattenuated() const
{
	return HasFlag(KRMATERIAL_FIRE) || (HasFlag(KRMATERIAL_SELFILLUM) && HasFlag(KRMATERIAL_ALPHABLEND));
}

bool BaseMaterial::IsLightmapped(uint32_t renderFlags) const
{
	// Also where no lamp is in view: else the ground would change its light as the player turns.
	return gKRRenderer->GetActiveLightEnv() && gMaterialManager->GetLightmap() && !HasFlag(KRMATERIAL_NOLIGHTMAP) &&
	       renderFlags & KRRENDER_LIGHTMAP;
}

void BaseMaterial::SetTextureMap(TextureMap &map, uint32_t stage, int32_t coordinate, KRAbsoluteTime now)
{
	map.Update(now);
	gTextureManager->SetTexture(stage, map.GetTexture(), map.m_bRepeats);
	if (coordinate >= 0)
		gKRRenderer->SetTransform(KRTRANSFORM_TEXTURE0 + coordinate, map.m_Transform, map.m_bDefaultTransform);
	else
		gKRRenderer->SetTransformIdentity(KRTRANSFORM_TEXTURE0 + stage);
}

void BaseMaterial::SetupScreenPass(uint32_t color)
{
	KRRenderer &renderer = *gKRRenderer;
	renderer.SetTransformIdentity(KRTRANSFORM_PROJECTION);
	renderer.SetTransformIdentity(KRTRANSFORM_VIEW);
	renderer.SetRenderState(KRRENDERSTATE_KONSTANTCOLOR, color);
	renderer.SetRenderState(KRRENDERSTATE_COLORWRITEMASK, 15);
	renderer.SetRenderState(KRRENDERSTATE_CULLMODE, GXCullNone);
	renderer.SetRenderState(KRRENDERSTATE_DEPTHTEST, 0);
	renderer.SetRenderState(KRRENDERSTATE_DEPTHWRITE, 0);
	renderer.SetRenderState(KRRENDERSTATE_ALPHATEST, 0);
	renderer.SetRenderState(KRRENDERSTATE_FOG, 0);
	renderer.SetRenderState(KRRENDERSTATE_BLEND, 1);
	renderer.SetRenderState(KRRENDERSTATE_SOURCEBLEND, GXBlendSourceAlpha);
	renderer.SetRenderState(KRRENDERSTATE_DESTBLEND, GXBlendInverseSourceAlpha);
}

uint32_t BaseMaterial::ToColorWord(const KRVECTOR4 &color)
{
	uint32_t word = 0;
	for (float channel : {color.x, color.y, color.z, color.w})
		word = word << 8 | ToUInt32(std::clamp(channel, 0.0f, 1.0f) * 255);
	return word;
}
