#include "engine/render/textures/TextureManager.h"

#include "engine/files/Asset.h"
#include "engine/files/KRTypedIO.h"
#include "engine/foundation/Complaint.h"
#include "engine/foundation/KRText.h"
#include "engine/script/Variable.h"
#include "platform/console/gx.h"

#include <algorithm>
#include <bit>
#include <string>

namespace
{

constexpr uint64_t MEMORY_BUDGET = 512 << 20;
constexpr uint32_t LARGEST_SIDE = 1024; // texels
constexpr uint32_t HEADER_SIZE = 20;

// The header has its most significant bytes first, unlike most stored data.
uint32_t ReadBig32(const uint8_t *bytes)
{
	return uint32_t(bytes[0]) << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3];
}

// Null, or why the file cannot be drawn from.
const char *ReadTexture(const uint8_t *file, uint32_t size, GXTexObj &picture)
{
	// The file's format number is the index here, so the order must stay: 6 is GXRGBA8 and 7 is
	// GXCMPR.
	constexpr uint32_t formats[] = {GXI4, GXI8, GXIA4, GXIA8, GXRGB565, GXRGB5A3, GXRGBA8, GXCMPR};

	if (size < HEADER_SIZE)
		return "it is shorter than its header";
	const uint32_t offset = ReadBig32(file), format = ReadBig32(file + 4);
	const uint32_t height = ReadBig32(file + 8), width = ReadBig32(file + 12);
	// A file that names 0 levels still has its one full picture.
	const uint32_t mips = std::max(ReadBig32(file + 16), 1u);
	if (format >= std::size(formats))
		return "its format is unknown";
	if (width == 0 || height == 0 || width > LARGEST_SIDE || height > LARGEST_SIDE)
		return "its size is not 1 to 1024 texels";
	// Each level halves the longer side down to 1: a side of 8 has bit width 4, for the levels 8,
	// 4, 2 and 1.
	if (mips > uint32_t(std::bit_width(std::max(width, height))))
		return "it names more levels than there can be";
	if (offset + GXGetTexBufferSize(width, height, formats[format], mips) > size)
		return "its texels are cut off";

	// The picture points into the file's bytes and copies none, so they must live as long as it
	// does.
	GXInitTexObj(picture, file + offset, width, height, formats[format], mips, true);
	return nullptr;
}

} // namespace

TextureManager *gTextureManager = nullptr;

struct TextureManager::Texture
{
	int32_t users = 0; // the slot is free at 0
	std::string name;
	Asset asset; // the picture's texels lie in it
	GXTexObj picture;
};

TextureManager::TextureManager(int32_t textureCapacity, int32_t) : m_aTextures(textureCapacity)
{
	gTextureManager = this;
	// The array of bound ids has no initial value, so it is filled before anything can compare
	// with it.
	ResetTexturesSet();
	RegisterAs("tex");
	m_nMissing = AcquireTexture("missingtexture");
	m_nWhite = AcquireTexture("white");
	m_nWhiteLightmap = AcquireTexture("whitelightmap");
}

TextureManager::~TextureManager()
{
	// Texture maps may be destroyed after this; their release checks for null.
	gTextureManager = nullptr;
}

int32_t TextureManager::AcquireTexture(const char *name, const char *kind)
{
	if (!name || StringCompare(name, "EmptyTexture", true) == 0)
		return -1;
	// The search ignores case and comes before the check of the kind, so a loaded texture is
	// shared whatever kind is asked for.
	for (Texture &texture : m_aTextures)
	{
		if (texture.users && StringCompare(texture.name.c_str(), name, true) == 0)
		{
			++texture.users;
			return int32_t(&texture - m_aTextures.data());
		}
	}
	if (StringCompare(kind, "wtx", true) != 0 && StringCompare(kind, "dds", true) != 0)
		return -1;
	// Checked before loading, so the last file let in may carry the total past the budget. From
	// then on new names get the missing texture.
	if (m_nMemory >= MEMORY_BUDGET)
	{
		AddRefTexture(m_nMissing);
		return m_nMissing;
	}
	return LoadTexture(name);
}

int32_t TextureManager::LoadTexture(const char *name)
{
	const auto slot =
	    std::find_if(m_aTextures.begin(), m_aTextures.end(), [](auto &texture) { return !texture.users; });
	if (slot == m_aTextures.end())
		return -1;

	Asset asset("wtx", name);
	const char *fault =
	    asset ? ReadTexture(reinterpret_cast<const uint8_t *>(asset.GetData()), asset.GetSize(), slot->picture)
	          : "the texture is missing";
	if (fault)
	{
		Complain(std::string(name) + ".wtx", fault);
		return -1;
	}
	// The slot is claimed only after the checks; a refused file leaves it free for the next one.
	slot->users = 1;
	slot->name = name;
	slot->asset = std::move(asset);
	AddMemory(slot->asset.GetSize());
	return int32_t(slot - m_aTextures.begin());
}

void TextureManager::AddRefTexture(int32_t id)
{
	if (Find(id))
		++m_aTextures[id].users;
}

void TextureManager::ReleaseTexture(int32_t id)
{
	// The missing texture stands in for others, so it outlives all of them.
	if (id == m_nMissing || !Find(id) || --m_aTextures[id].users > 0)
		return;

	Texture &texture = m_aTextures[id];
	// The size has to be read before the slot is emptied, and is made signed before the minus.
	AddMemory(-int64_t(texture.asset.GetSize()));
	texture = {};
	std::replace(std::begin(m_aBound), std::end(m_aBound), id, -1); // the next one in this slot is another picture
}

void TextureManager::SetTexture(uint32_t stage, int32_t id, bool repeats)
{
	if (stage >= std::size(m_aBound))
		return;
	// Ids below -1 become white. Then -1 and ids not in use become the missing texture, and if
	// that was never loaded either, the stage stays as it is.
	if (id < -1)
		id = m_nWhite;
	if (!Find(id))
		id = m_nMissing;
	if (!Find(id))
		return;
	GXTexObj &picture = m_aTextures[id].picture;
	if (id == m_aBound[stage] && repeats == picture.repeat)
		return;
	picture.repeat = repeats;
	GXLoadTexObj(picture, stage);
	m_aBound[stage] = id;
}

void TextureManager::ResetTexturesSet()
{
	std::fill(std::begin(m_aBound), std::end(m_aBound), -1);
}

// The name belongs to the slot, so the pointer must not be kept past the texture's last release.
const char *TextureManager::GetTextureName(int32_t id) const
{
	const Texture *texture = Find(id);
	return texture ? texture->name.c_str() : nullptr;
}

uint32_t TextureManager::GetTextureWidth(int32_t id) const
{
	const Texture *texture = Find(id);
	return texture ? texture->picture.width : 0;
}

int32_t TextureManager::AcquireCubeMap(const char *, const char *)
{
	return -1;
}

void TextureManager::ReleaseCubeMap(int32_t) {}

int32_t TextureManager::GetConsoleVariable(const char *name, Variable *variable)
{
	if (StringCompare(name, "TXMEM", false) == 0 && variable)
		variable->PointAt("TXMEM", Variable::Float, &m_fMegabytes);
	return 0;
}

int32_t TextureManager::HandleCommand(const char *, Variable **, int32_t, Variable *)
{
	return 0; // every word is accepted, and none does anything
}

const TextureManager::Texture *TextureManager::Find(int32_t id) const
{
	const bool inUse = id >= 0 && id < int32_t(m_aTextures.size()) && m_aTextures[id].users > 0;
	return inUse ? &m_aTextures[id] : nullptr;
}

void TextureManager::AddMemory(int64_t bytes)
{
	// A negative number wraps round in the unsigned sum and so subtracts correctly.
	m_nMemory += bytes;
	m_fMegabytes = float(m_nMemory) / (1 << 20);
}
