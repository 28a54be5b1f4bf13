/*
 * Reads a material's settings from text or binary form and sends the render state that its passes
 * share. For text, ParseFile offers each key to ParseChunk, which handles the flags and passes the
 * rest to ParseMapAttribute; that one fills m_pCurrentMap, so ParseTexMapChunk has to choose a map
 * before its attributes come. The binary form has its fields in ListFields, for reading and
 * writing alike. When drawing, SetupPass refuses hidden geometry or sets colour, depth, culling,
 * alpha and fog, and SetTextureMap binds the textures.
 */
#include "engine/render/materials/BaseMaterial.h"

#include "engine/files/FileKeys.h"
#include "engine/files/Record.h"
#include "engine/foundation/KRText.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/materials/MaterialManager.h"
#include "engine/render/textures/TextureManager.h"

#include <algorithm>

namespace
{
// Null while its keys have no meaning
FrameTextureMapAnimator *GetFlipBook(const TextureMap &map)
{
	// Two things have to come first in the text: a map whose texture was acquired, as it has -1
	// otherwise, and "banimated 1", which makes the animator.
	return map.GetTexture() >= 0 ? map.m_pAnimator.get() : nullptr;
}
} // namespace

void KRMaterialShine::ListFields(Record &record)
{
	// This is also the order in the file; fields that change places here would be misread from
	// files stored before.
	record(color, shininess, strength);
}

// MaterialManager makes binary materials with a null name, which stays empty until Read fills it
// in.
BaseMaterial::BaseMaterial(uint32_t type, const char *name) : m_dwType(type), m_sName(name ? name : "") {}

// ---- Text files

void BaseMaterial::ParseFile(TextReader &text)
{
	// The next line is fetched only when the present one is used up, so several keys may share a
	// line.
	while (!text.AtEnd() || text.NextLine())
		if (const std::string key(text.Word()); !ParseChunk(LowerCase(key), text))
			text.Reject(key);
	m_pCurrentMap = nullptr;
}

bool BaseMaterial::ParseChunk(const std::string &key, TextReader &text)
{
	constexpr struct
	{
		std::string_view key;
		uint32_t flag;
	} switches[] = {{"nolightmap", KRMATERIAL_NOLIGHTMAP},
	                {"notfoggy", KRMATERIAL_NOTFOGGY},
	                {"alphakey", KRMATERIAL_ALPHAKEY},
	                {"alphablend", KRMATERIAL_ALPHABLEND},
	                {"twosided", KRMATERIAL_TWOSIDED}};
	const auto known = std::ranges::find_if(switches, [&](const auto &entry) { return key == entry.key; });
	// Collision types count from 1 in the text and from 0 here, so 3 becomes 2. A 0 wraps round to
	// the highest number, which MaterialCollisionTable::Find takes as type 0.
	if (known != std::end(switches))
		ParseSwitch(text, known->flag);
	else if (key == "selfillum")
	{
		// The key alone turns the flag on. Its number is read just to get it out of the way of the
		// next key.
		SetFlag(KRMATERIAL_SELFILLUM, true);
		ReadNumber(text);
	}
	else if (key == "collisiontype")
		m_dwCollisionType = ToUInt32(ReadNumber(text)) - 1;
	else if (key == "nonshadowcasting")
		SetFlag(KRMATERIAL_SHADOWCASTING, false);
	else if (key == "nonattenuable")
		SetFlag(KRMATERIAL_ATTENUABLE, false);
	else if (key == "fire")
		SetFlag(KRMATERIAL_FIRE | KRMATERIAL_NOTFOGGY, true);
	else
		return ParseMapAttribute(key, text);
	return true;
}

// Without a map of ours before them they speak of one that is left out, and change nothing.
bool BaseMaterial::ParseMapAttribute(const std::string &key, TextReader &text)
{
	static constexpr FileKey<TextureMap> KEYS[] = {
	    {"textransform", ReadTransform},
	    {"mipbias", [](auto &map, auto &values) { map.m_fMipBias = ReadNumber(values); }},
	    {"fuspeed", [](auto &map, auto &values) { map.m_vScroll.x = ReadNumber(values); }},
	    {"fvspeed", [](auto &map, auto &values) { map.m_vScroll.y = ReadNumber(values); }},
	    {"fwspeed", [](auto &map, auto &values) { map.m_vScroll.z = ReadNumber(values); }},
	    {"buvanimated", [](auto &map, auto &values) { map.m_bUVAnimated = ReadNumber(values) == 1; }},
	    {"banimated",
	     [](auto &map, auto &values)
	     {
		     // An animator that is there already stays, with its frames, when the key is repeated.
		     if (ReadNumber(values) == 1 && !map.m_pAnimator)
			     map.m_pAnimator = std::make_unique<FrameTextureMapAnimator>();
	     }},
	    {"frate",
	     [](auto &map, auto &values)
	     {
		     // The number is taken before the flip book is looked for, so that without one the
		     // reader still moves on to the next key. The two entries below do the same.
		     const float seconds = ReadNumber(values);
		     if (FrameTextureMapAnimator *book = GetFlipBook(map))
			     book->SetFrameTime(seconds);
	     }},
	    {"dwnumframes",
	     [](auto &map, auto &values)
	     {
		     const uint32_t count = ToUInt32(ReadNumber(values));
		     if (FrameTextureMapAnimator *book = GetFlipBook(map))
			     book->LoadTextures(count, gTextureManager->GetTextureName(map.GetTexture()));
	     }},
	    {"dwfinishmode",
	     [](auto &map, auto &values)
	     {
		     const int32_t mode = ToSInt32(ReadNumber(values));
		     if (FrameTextureMapAnimator *book = GetFlipBook(map))
			     book->SetFinishMode(mode);
	     }},
	};
	const auto known = std::ranges::find(KEYS, key, &FileKey<TextureMap>::name);
	if (known == std::end(KEYS))
		return false;
	// A throwaway map takes the values where there is no current one, so the same code moves the
	// reader past them.
	TextureMap leftOut;
	known->read(m_pCurrentMap ? *m_pCurrentMap : leftOut, text);
	return true;
}

void BaseMaterial::ReadTransform(TextureMap &map, TextReader &text)
{
	for (auto &row : map.m_Transform.m)
		for (float &element : row)
			element = ReadNumber(text);
	// Files count the picture's rows from the bottom.
	for (int i = 0; i < 3; ++i)
		map.m_Transform.m[1][i] = -map.m_Transform.m[1][i];
	// Together with the negated row this takes v to 1 - v. A plain transform has 1 in [1][1] and 0
	// in [3][1], which become -1 and 1, so 0.25 lands on 0.75.
	map.m_Transform.m[3][1] = 1 - map.m_Transform.m[3][1];
}

void BaseMaterial::ParseSwitch(TextReader &text, uint32_t flag)
{
	SetFlag(flag, ReadNumber(text) == 1);
}

// Values may stand in the lines below their key.
float BaseMaterial::ReadNumber(TextReader &text)
{
	if (text.AtEnd())
		text.NextLine();
	return text.FindNumber();
}

void BaseMaterial::ParseTexMapChunk(TextReader &text, TextureMap &map, bool acquire)
{
	map.m_dwStage = ToUInt32(ReadNumber(text));
	const std::string name = ReadTextureName(text);
	// -1 stands for no texture. Even then the map becomes the current one, or the attributes
	// behind it would change the map before.
	map.SetTexture(acquire && !name.empty() ? gTextureManager->AcquireTexture(name.c_str()) : -1);
	m_pCurrentMap = &map;
}

void BaseMaterial::SkipTexMapChunk(TextReader &text)
{
	// Number and name are read in the same order as in ParseTexMapChunk. Clearing the current map
	// sends the attributes that follow to a throwaway one.
	ReadNumber(text);
	ReadTextureName(text);
	m_pCurrentMap = nullptr;
}

std::string BaseMaterial::ReadTextureName(TextReader &text)
{
	if (text.AtEnd() && !text.NextLine())
		text.Complain("a texture is missing");
	return std::string(text.Word());
}

// ---- Binary files

void BaseMaterial::ListFields(Record &record)
{
	// A local copy, so that no file can change m_dwType, by which SetupPass asks for the
	// renderer's mask.
	uint32_t type = m_dwType; // once more; the class stands already
	record(type, KRStringText(m_sName), m_dwCollisionType, m_dwFlags);
}

uint32_t BaseMaterial::Read(KRFile *file)
{
	// Loading comes first because the name, by which the plants below are known, and the flags
	// both come from the file.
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
	// The bits missing from the mask choose what is hidden: if just 0x2 is missing, every material
	// with KRMATERIAL_ALPHABLEND is left out. A full mask leaves no bits, and without the test for
	// that the comparison would be 0 == 0 and hide everything.
	if ((masked && (m_dwFlags & masked) == masked) || !HasFlag(KRMATERIAL_VISIBLE))
		return -1;

	KRVECTOR4 color = renderer.GetCurrentMaterialColor();
	if (!(renderFlags & KRRENDER_UNATTENUATED))
	{
		const KRVECTOR4 &attenuation = renderer.GetCurrentAttenuationColor();
		// Clamping waits until ToColorWord, so a tint above white can be dimmed back into range:
		// 1.5 times 0.5 gives 0.75, not 0.5.
		color = {color.x * attenuation.x, color.y * attenuation.y, color.z * attenuation.z, color.w * attenuation.w};
	}
	renderer.SetRenderState(KRRENDERSTATE_AMBIENTCOLOR, ToColorWord(renderer.GetCurrentAmbient()));
	renderer.SetRenderState(KRRENDERSTATE_KONSTANTCOLOR, ToColorWord(color));
	renderer.SetRenderState(KRRENDERSTATE_COLORWRITEMASK, 15);

	const bool depthTest = !(renderFlags & KRRENDER_NODEPTHTEST);
	renderer.SetRenderState(KRRENDERSTATE_DEPTHTEST, depthTest);
	// Equal depths pass too, so that a further pass over the same geometry is not hidden by the
	// one before.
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
		// Replaces the 32 set above when a material has both flags: texels are then kept from
		// alpha 2 on, to be blended, and not just from 33 on.
		renderer.SetRenderState(KRRENDERSTATE_ALPHAREFERENCE, 1);
		// What is blended leaves no depth behind, or it would hide things that are drawn later and
		// should show through it.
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
	// The pass number is not looked at, so a visible material gets 1 here for every pass. A
	// derived class has to end the round with a negative answer of its own.
	return 1;
}

bool BaseMaterial::IsUnattenuated() const
{
	// Self-illumination counts only together with blending; for an opaque self-lit material
	// without fire the answer is false.
	return HasFlag(KRMATERIAL_FIRE) || (HasFlag(KRMATERIAL_SELFILLUM) && HasFlag(KRMATERIAL_ALPHABLEND));
}

// All four conditions have to hold. GetLightmap gives null unless its texture is above 0, and the
// last term is true for either bit of KRRENDER_LIGHTMAP, since & binds tighter than &&.
bool BaseMaterial::IsLightmapped(uint32_t renderFlags) const
{
	// Also where no lamp is in view: else the ground would change its light as the player turns.
	return gKRRenderer->GetActiveLightEnv() && gMaterialManager->GetLightmap() && !HasFlag(KRMATERIAL_NOLIGHTMAP) &&
	       renderFlags & KRRENDER_LIGHTMAP;
}

void BaseMaterial::SetTextureMap(TextureMap &map, uint32_t stage, int32_t coordinate, KRAbsoluteTime now)
{
	// Has to come before the texture and the transform are sent, as both can change with time.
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
	// The old transforms are not put back here, so whatever draws in the world next has to send
	// its own.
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

uint32_t BaseMaterial::ToColorWord(KRVECTOR4 color)
{
	uint32_t word = 0;
	// Each channel pushes the ones before it up a byte: {1, 0.2, 0, 1} gives 0xFF3300FF. Without
	// the clamp a channel above 1 would spill into its neighbour.
	for (float channel : {color.x, color.y, color.z, color.w})
		word = word << 8 | ToUInt32(std::clamp(channel, 0.0f, 1.0f) * 255);
	return word;
}
