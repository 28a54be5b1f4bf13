/*
 * Unpacks textures that lie in tiles, with the high byte of a word first, into rows of RGBA bytes,
 * and keeps an OpenGL copy for each texture object. GXInitTexObj only notes where the texels are
 * and marks the copy stale; GXLoadTexObj does the upload when it is needed and names the copy in
 * gDrawState for the next draw. The texels therefore have to stay in place until that load.
 */
#include "platform/console/gxtexture.h"
#include "platform/console/gxstate.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace
{

struct Tile
{
	uint32_t width, height, bytes;
};

Tile GetTile(uint32_t format)
{
	switch (format)
	{
	case GXI4:
	case GXCMPR:
		return {8, 8, 32};
	case GXI8:
	case GXIA4:
		return {8, 4, 32};
	case GXIA8:
	case GXRGB565:
	case GXRGB5A3:
		return {4, 4, 32};
	case GXRGBA8:
		return {4, 4, 64};
	case GXPlane8:
		return {1, 1, 1};
	default:
		return {1, 1, 0};
	}
}

uint64_t GetLevelSize(uint32_t width, uint32_t height, const Tile &tile)
{
	// Tiles cut by the edge are stored whole: 10 by 4 in GXI4 takes two tiles of 8 by 8, 64 bytes.
	const uint64_t across = (uint64_t(width) + tile.width - 1) / tile.width;
	const uint64_t down = (uint64_t(height) + tile.height - 1) / tile.height;
	return across * down * tile.bytes;
}

using Texel = std::array<uint8_t, 4>; // red, green, blue, alpha

uint32_t ReadWord(const uint8_t *bytes)
{
	return uint32_t(bytes[0] << 8 | bytes[1]);
}

// A value of so many bits, spread over 0..255
uint8_t Widen(uint32_t value, uint32_t bits)
{
	// Callers only shift; the mask drops what lies above. Adding half the divisor rounds to the
	// nearest: 16 of 5 bits gives (4080 + 15) / 31 = 132.
	value &= (1u << bits) - 1;
	return uint8_t((value * 255 + ((1u << bits) - 1) / 2) / ((1u << bits) - 1));
}

Texel Grey(uint8_t brightness, uint8_t alpha)
{
	return {brightness, brightness, brightness, alpha};
}

Texel ReadRgb565(uint32_t word)
{
	return {Widen(word >> 11, 5), Widen(word >> 5, 6), Widen(word, 5), 255};
}

Texel ReadRgb5a3(uint32_t word)
{
	// The top bit chooses: set, there are 5 bits for each colour and no alpha; clear, 3 bits of
	// alpha and 4 for each colour. 0x3F00 is red at 255 with an alpha of 109.
	if (word & 0x8000)
		return {Widen(word >> 10, 5), Widen(word >> 5, 5), Widen(word, 5), 255};
	return {Widen(word >> 8, 4), Widen(word >> 4, 4), Widen(word, 4), Widen(word >> 12, 3)};
}

Texel Mix(const Texel &a, uint32_t partsOfA, const Texel &b, uint32_t partsOfB, uint8_t alpha)
{
	Texel mixed;
	for (int i = 0; i < 3; i++)
		mixed[i] = uint8_t((a[i] * partsOfA + b[i] * partsOfB) / (partsOfA + partsOfB));
	mixed[3] = alpha;
	return mixed;
}

Texel ReadCompressed(const uint8_t *tile, uint32_t x, uint32_t y)
{
	// Four blocks of 4 by 4 texels, 8 bytes each, share a tile. x = 5, y = 6 lies in block 1 * 2 +
	// 1 = 3, at byte 24, and its choice in bits 4 and 5 of byte 6 there.
	const uint8_t *block = tile + (y / 4 * 2 + x / 4) * 8;
	const uint32_t first = ReadWord(block), second = ReadWord(block + 2);
	const uint32_t choice = block[4 + y % 4] >> (6 - x % 4 * 2) & 3;
	const Texel a = ReadRgb565(first), b = ReadRgb565(second);
	if (choice < 2)
		return choice == 0 ? a : b;
	// The order of the two colours tells the kind of block: two blends at thirds, or a middle one
	// and the same colour transparent.
	if (first > second)
		return choice == 2 ? Mix(a, 2, b, 1, 255) : Mix(a, 1, b, 2, 255);
	return Mix(a, 1, b, 1, choice == 2 ? 255 : 0);
}

Texel ReadTexel(const uint8_t *tile, uint32_t x, uint32_t y, uint32_t format)
{
	const uint8_t *byte = tile + y * 8 + x;
	const uint8_t *word = tile + (y * 4 + x) * 2;
	switch (format)
	{
	case GXI4:
	{
		const uint8_t brightness = Widen(tile[y * 4 + x / 2] >> (x % 2 ? 0 : 4), 4);
		return Grey(brightness, brightness);
	}
	case GXI8:
		return Grey(*byte, *byte);
	case GXIA4:
		return Grey(Widen(*byte, 4), Widen(*byte >> 4, 4));
	case GXIA8:
		return Grey(word[1], word[0]);
	case GXRGB565:
		return ReadRgb565(ReadWord(word));
	case GXRGB5A3:
		return ReadRgb5a3(ReadWord(word));
	case GXRGBA8:
		// The first 32 bytes of the tile hold alpha and red in turn, the other 32 green and blue.
		return {word[1], word[32], word[33], word[0]};
	case GXCMPR:
		return ReadCompressed(tile, x, y);
	default:
		return {};
	}
}

// Into the texture that is bound for it
void Upload(const GXTexObj &texture)
{
	const uint8_t *texels = static_cast<const uint8_t *>(texture.texels);
	const bool mipmapped = texture.mips > 1;
	for (uint32_t level = 0; level < texture.mips; level++)
	{
		const uint32_t width = std::max(texture.width >> level, 1u), height = std::max(texture.height >> level, 1u);
		if (texture.format == GXPlane8)
		{
			// The rows have no gaps, while OpenGL by default expects each to start at a multiple
			// of 4 bytes.
			gl.PixelStorei(GL_UNPACK_ALIGNMENT, 1);
			gl.TexImage2D(GL_TEXTURE_2D, 0, GL_R8, GLsizei(width), GLsizei(height), 0, GL_RED, GL_UNSIGNED_BYTE,
			              texels);
			for (const GLenum part : {GL_TEXTURE_SWIZZLE_G, GL_TEXTURE_SWIZZLE_B, GL_TEXTURE_SWIZZLE_A})
				gl.TexParameteri(GL_TEXTURE_2D, part, GL_RED);
			break;
		}
		const std::vector<uint8_t> rows = DecodeTexels(texels, width, height, texture.format);
		gl.TexImage2D(GL_TEXTURE_2D, GLint(level), GL_RGBA8, GLsizei(width), GLsizei(height), 0, GL_RGBA,
		              GL_UNSIGNED_BYTE, rows.data());
		texels += GetLevelSize(width, height, GetTile(texture.format));
	}

	// Without this OpenGL would expect levels down to 1 by 1 and treat a shorter chain as
	// incomplete.
	gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, GLint(texture.mips) - 1);
	gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, mipmapped ? GL_LINEAR_MIPMAP_LINEAR : GL_LINEAR);
	gl.TexParameterf(GL_TEXTURE_2D, GL_TEXTURE_LOD_BIAS, mipmapped ? -1.0f : 0.0f);
	// Drawing without a graphics card takes three times as long with it.
	static const bool software = std::strstr(reinterpret_cast<const char *>(gl.GetString(GL_RENDERER)), "llvmpipe");
	if (mipmapped && !software)
		gl.TexParameterf(GL_TEXTURE_2D, GL_TEXTURE_MAX_ANISOTROPY, 4);
}

} // namespace

std::vector<uint8_t> DecodeTexels(const uint8_t *texels, uint32_t width, uint32_t height, uint32_t format)
{
	const Tile tile = GetTile(format);
	std::vector<uint8_t> rows(size_t(width) * height * 4);
	for (uint32_t top = 0; top < height; top += tile.height)
	{
		for (uint32_t left = 0; left < width; left += tile.width, texels += tile.bytes)
		{
			// Cuts off what a tile has beyond the edge: with 10 texels across, the second tile of
			// 8 gives 2.
			for (uint32_t y = 0; y < std::min(tile.height, height - top); y++)
			{
				for (uint32_t x = 0; x < std::min(tile.width, width - left); x++)
				{
					const Texel texel = ReadTexel(texels, x, y, format);
					std::copy(texel.begin(), texel.end(), &rows[((size_t(top) + y) * width + left + x) * 4]);
				}
			}
		}
	}
	return rows;
}

uint64_t GXGetTexBufferSize(uint32_t width, uint32_t height, uint32_t format, uint32_t mips)
{
	// Also keeps the shifts below within the 32 bits of a width.
	if (mips > 16) // beyond any texture
		return 0;
	uint64_t size = 0;
	for (uint32_t level = 0; level < mips; level++)
		size += GetLevelSize(std::max(width >> level, 1u), std::max(height >> level, 1u), GetTile(format));
	return size;
}

void GXDeleteTexture(uint32_t name)
{
	if (gl.DeleteTextures)
		ForgetTexture(name);
}

void GXInitTexObj(GXTexObj &texture, const void *texels, uint32_t width, uint32_t height, uint32_t format,
                  uint32_t mips, bool repeat)
{
	texture.texels = texels;
	texture.width = width;
	texture.height = height;
	texture.format = format;
	texture.mips = mips;
	texture.repeat = repeat;
	// The OpenGL name of an earlier use is kept, and the next load fills it again.
	texture.stale = true;
}

void GXLoadTexObj(GXTexObj &texture, uint32_t map)
{
	if (map >= MAPS)
		return;
	// A change of repeat alone sets the wrapping anew without another upload.
	if (texture.stale || texture.copyRepeats != texture.repeat)
	{
		if (!texture.copy.value)
			gl.GenTextures(1, &texture.copy.value);
		BindForUpload(texture.copy.value);
		if (texture.stale)
			Upload(texture);
		for (const GLenum direction : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
			gl.TexParameteri(GL_TEXTURE_2D, direction, texture.repeat ? GL_REPEAT : GL_CLAMP_TO_EDGE);
		texture.copyRepeats = texture.repeat;
		texture.stale = false;
	}
	gDrawState.maps[map] = texture.copy.value;
}
