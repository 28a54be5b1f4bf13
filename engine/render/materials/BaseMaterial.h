#pragma once

#include "engine/foundation/KRTime.h"
#include "engine/foundation/KRTypes.h"
#include "engine/render/textures/TextureMap.h"

#include <cstdint>
#include <string>

class KRFile;
class TextReader;

enum KRMATERIALFLAG : uint32_t
{
	KRMATERIAL_ALPHAKEY = 0x1, // texels with little alpha are left out
	KRMATERIAL_ALPHABLEND = 0x2,
	KRMATERIAL_NOLIGHTMAP = 0x10,
	KRMATERIAL_NOTFOGGY = 0x20, // stored only
	KRMATERIAL_SELFILLUM = 0x80,
	KRMATERIAL_SHADOWCASTING = 0x100,
	KRMATERIAL_TWOSIDED = 0x400,
	KRMATERIAL_VISIBLE = 0x800,
	KRMATERIAL_FIRE = 0x1000,       // adds its light to the picture
	KRMATERIAL_ATTENUABLE = 0x2000, // stored only
	KRMATERIAL_DEFAULT = 0x2904
};

// What drawing code tells the materials of a pass.
enum KRRENDERFLAG : uint32_t
{
	KRRENDER_MAIN = 0x1,
	KRRENDER_SHADOWVOLUME = 0x2,
	KRRENDER_SOLID = 0x4,   // terrain in two rounds: this one draws only what hides the things behind it
	KRRENDER_BLENDED = 0x8, // and this one only what lets them through
	KRRENDER_REVERSECULL = 0x4000,
	KRRENDER_NOFOG = 0x8000,
	KRRENDER_UNATTENUATED = 0x40000, // the geometry's own colour alone
	KRRENDER_ADDITIVE = 0x80000,
	KRRENDER_LIGHTMAP = 0x300000, // either bit
	KRRENDER_NODEPTHTEST = 0x800000,
	KRRENDER_VERTEXCOLORS = 0x1000000 // a batch of particles, each in its own colour
};

// A material's highlights: kept in its file, and not drawn on this machine.
struct KRMaterialShine
{
	void ListFields(Record &record);

	KRVECTOR3 color{1, 1, 1};
	float shininess = 0, strength = 0;
};

// How a piece of geometry is drawn: textures, combiner program, blending, depth, culling and fog. Each class of
// materials derives from this one. The material manager owns them.
class BaseMaterial
{
public:
	BaseMaterial(uint32_t type, const char *name);
	virtual ~BaseMaterial() = default;
	BaseMaterial(const BaseMaterial &) = delete;
	BaseMaterial &operator=(const BaseMaterial &) = delete;

	void ParseFile(TextReader &text); // the keys and values of a text material, behind its header
	// The binary form; 1 for success, 0 without a file or for a damaged one. The type has been read before.
	uint32_t Read(KRFile *file);
	uint32_t Write(KRFile *file);
	virtual void ListFields(Record &record);

	// Prepares a pass. Geometry is drawn once for every answer that is not negative, which is the next pass to ask for;
	// the first is 0.
	virtual int32_t SetupPass(uint32_t renderFlags, int32_t pass, KRAbsoluteTime now);

	const std::string &GetName() const { return m_sName; }
	uint32_t GetType() const { return m_dwType; }
	uint32_t GetCollisionType() const { return m_dwCollisionType; } // for MaterialCollisionTable; any number
	uint32_t GetFlags() const { return m_dwFlags; }
	bool HasFlag(uint32_t flag) const { return (m_dwFlags & flag) != 0; }
	virtual bool IsBlended() const { return HasFlag(KRMATERIAL_ALPHABLEND | KRMATERIAL_FIRE); }
	void SetFlag(uint32_t flag, bool on) { m_dwFlags = on ? m_dwFlags | flag : m_dwFlags & ~flag; }

	static uint32_t ToColorWord(KRVECTOR4 color); // 0xRRGGBBAA

protected:
	virtual bool ParseChunk(const std::string &key, TextReader &text); // takes its values; false for an unknown key
	// A number and a texture's name. The keys that follow speak of this map.
	void ParseTexMapChunk(TextReader &text, TextureMap &map, bool acquire = true);
	void SkipTexMapChunk(TextReader &text);            // the same for a map that this class does without
	void ParseSwitch(TextReader &text, uint32_t flag); // 1 is on, all else off
	static float ReadNumber(TextReader &text);

	// Glowing things keep their colour in the dark.
	bool IsUnattenuated() const;
	// Whether the zone's light map lies on what is drawn in this pass.
	bool IsLightmapped(uint32_t renderFlags) const;
	// Binds the map's texture, turned on to this time. The map's transform goes to a texture coordinate, or with -1 the
	// coordinate of the stage's own number stays as the geometry has it.
	static void SetTextureMap(TextureMap &map, uint32_t stage, int32_t coordinate, KRAbsoluteTime now);
	// The pass of what lies on the screen: clip-space vertices, no depth, no fog, blended by alpha, in this colour.
	static void SetupScreenPass(uint32_t color);

private:
	bool ParseMapAttribute(const std::string &key, TextReader &text);
	static void ReadTransform(TextureMap &map, TextReader &text);
	static std::string ReadTextureName(TextReader &text);

	uint32_t m_dwType;
	std::string m_sName;
	uint32_t m_dwCollisionType = 0;
	uint32_t m_dwFlags = KRMATERIAL_DEFAULT;
	TextureMap *m_pCurrentMap = nullptr; // one of ours, while a text is parsed
};
