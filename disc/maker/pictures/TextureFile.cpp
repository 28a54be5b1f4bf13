/*
 * Turns pictures into texture files with big-endian numbers: a header of 32 bytes, then the levels
 * from the largest down. WriteTexture writes the header and hands each level to PutLevel, which
 * walks it tile by tile and appends the texels in the chosen format. Everything goes to the end of
 * one byte vector, so the order of the calls is the layout of the file. Materials are short texts
 * that name their texture.
 */
#include "disc/maker/pictures/TextureFile.h"

#include "disc/maker/DiscMaker.h"

#include <stb/stb_dxt.h>

#include <algorithm>
#include <cmath>

namespace
{

using Bytes = std::vector<uint8_t>;

// A channel with so many bits, rounded.
uint32_t Bits(float channel, int bits)
{
	// Half a step is added before the cut: 0.5 in 5 bits is 15.5 + 0.5 = 16 of 31.
	const float most = static_cast<float>((1 << bits) - 1);
	return static_cast<uint32_t>(std::clamp(channel, 0.0f, 1.0f) * most + 0.5f);
}

float Grey(const KRCOLORVALUE &texel)
{
	return 0.299f * texel.r + 0.587f * texel.g + 0.114f * texel.b;
}

uint32_t ToRGB5A3(const KRCOLORVALUE &texel)
{
	// The top bit marks an opaque texel with 5 bits a channel. Alpha counts as opaque once it
	// rounds to 7 of 7, from about 0.93 up.
	if (Bits(texel.a, 3) == 7)
		return 0x8000 | Bits(texel.r, 5) << 10 | Bits(texel.g, 5) << 5 | Bits(texel.b, 5);
	// Alpha is at most 6 here, so the top bit stays 0 and tells this layout from the opaque one.
	return Bits(texel.a, 3) << 12 | Bits(texel.r, 4) << 8 | Bits(texel.g, 4) << 4 | Bits(texel.b, 4);
}

void PutBig16(Bytes &out, uint32_t value)
{
	out.push_back(static_cast<uint8_t>(value >> 8));
	out.push_back(static_cast<uint8_t>(value));
}

void PutBig32(Bytes &out, uint32_t value)
{
	PutBig16(out, value >> 16);
	PutBig16(out, value);
}

// Calls the writer for each texel of a tile, row by row. Tiles at the edges reach beyond the picture.
template <typename Writer>
void ForTile(const Picture &picture, int left, int top, int width, int height, const Writer &writer)
{
	for (int y = top; y < top + height; ++y)
		for (int x = left; x < left + width; ++x)
			writer(picture.Get(x, y));
}

// A tile takes 64 bytes in two halves: alpha and red of all 16 texels come first, then green and
// blue of the same texels.
void PutRGBA8Tile(Bytes &out, const Picture &picture, int left, int top)
{
	ForTile(picture, left, top, 4, 4,
	        [&](const KRCOLORVALUE &texel) { PutBig16(out, Bits(texel.a, 8) << 8 | Bits(texel.r, 8)); });
	ForTile(picture, left, top, 4, 4,
	        [&](const KRCOLORVALUE &texel) { PutBig16(out, Bits(texel.g, 8) << 8 | Bits(texel.b, 8)); });
}

void PutCompressedBlock(Bytes &out, const Picture &picture, int left, int top)
{
	uint8_t texels[4 * 4 * 4], *next = texels;
	ForTile(picture, left, top, 4, 4,
	        [&](const KRCOLORVALUE &texel)
	        {
		        // The block has no alpha of its own, so each texel goes in as opaque.
		        for (float channel : {texel.r, texel.g, texel.b, 1.0f})
			        *next++ = static_cast<uint8_t>(Bits(channel, 8));
	        });
	uint8_t block[8];
	stb_compress_dxt_block(block, texels, 0, STB_DXT_HIGHQUAL);

	// The console wants the colours' high bytes first, and the leftmost texel in each row's high bits.
	out.insert(out.end(), {block[1], block[0], block[3], block[2]});
	for (int row = 4; row < 8; ++row)
	{
		const uint8_t bits = block[row];
		// Reverses the four pairs of bits in the row: 0x1B, which is 00 01 10 11, becomes 0xE4,
		// which is 11 10 01 00.
		out.push_back(static_cast<uint8_t>(bits << 6 | (bits & 0xC) << 2 | (bits >> 2 & 0xC) | bits >> 6));
	}
}

void PutLevel(Bytes &out, const Picture &picture, TexelFormat format)
{
	const bool fourBits = format == TexelFormat::I4 || format == TexelFormat::CMPR;
	const bool eightBits = format == TexelFormat::I8 || format == TexelFormat::IA4;
	// These sizes make each tile 32 bytes, such as 8 x 8 texels of 4 bits or 4 x 4 of 16; RGBA8
	// alone takes 64. A level smaller than a tile still fills a whole one, with its edge texels
	// repeated.
	const int tileWidth = fourBits || eightBits ? 8 : 4;
	const int tileHeight = fourBits ? 8 : 4;

	for (int top = 0; top < picture.GetHeight(); top += tileHeight)
	{
		for (int left = 0; left < picture.GetWidth(); left += tileWidth)
		{
			const auto forTile = [&](const auto &writer)
			{ ForTile(picture, left, top, tileWidth, tileHeight, writer); };
			switch (format)
			{
			case TexelFormat::I4:
			{
				// Two texels share a byte, the first in the high bits. A tile has 64 texels, so no
				// byte is shared between tiles.
				bool second = false;
				forTile(
				    [&](const KRCOLORVALUE &texel)
				    {
					    const uint32_t grey = Bits(Grey(texel), 4);
					    if (second)
						    out.back() |= static_cast<uint8_t>(grey);
					    else
						    out.push_back(static_cast<uint8_t>(grey << 4));
					    second = !second;
				    });
				break;
			}
			case TexelFormat::I8:
				forTile([&](const KRCOLORVALUE &texel) { out.push_back(static_cast<uint8_t>(Bits(Grey(texel), 8))); });
				break;
			case TexelFormat::IA4:
				forTile([&](const KRCOLORVALUE &texel)
				        { out.push_back(static_cast<uint8_t>(Bits(texel.a, 4) << 4 | Bits(Grey(texel), 4))); });
				break;
			case TexelFormat::IA8:
				forTile([&](const KRCOLORVALUE &texel)
				        { PutBig16(out, Bits(texel.a, 8) << 8 | Bits(Grey(texel), 8)); });
				break;
			case TexelFormat::RGB565:
				forTile([&](const KRCOLORVALUE &texel)
				        { PutBig16(out, Bits(texel.r, 5) << 11 | Bits(texel.g, 6) << 5 | Bits(texel.b, 5)); });
				break;
			case TexelFormat::RGB5A3:
				forTile([&](const KRCOLORVALUE &texel) { PutBig16(out, ToRGB5A3(texel)); });
				break;
			case TexelFormat::RGBA8:
				PutRGBA8Tile(out, picture, left, top);
				break;
			case TexelFormat::CMPR:
				// Four blocks of 4 x 4 make up the tile: top left, top right, bottom left, bottom
				// right.
				for (int i = 0; i < 4; ++i)
					PutCompressedBlock(out, picture, left + i % 2 * 4, top + i / 2 * 4);
				break;
			}
		}
	}
}

} // namespace

void WriteTexture(DiscWriter &disc, const std::string &name, Picture picture, TexelFormat format, MipLevels levels)
{
	constexpr uint32_t HEADER_SIZE = 32; // the texels start at a multiple of 32
	// Counts the halvings until the longer side is 1: 256 gives 9 levels, 256 down to 1. A length
	// of 1 gives a single level, whatever the picture's size.
	const int longest = levels == MipLevels::All ? std::max(picture.GetWidth(), picture.GetHeight()) : 1;
	uint32_t count = 1;
	while (longest >> count)
		++count;

	Bytes out;
	PutBig32(out, HEADER_SIZE);
	PutBig32(out, static_cast<uint32_t>(format));
	PutBig32(out, static_cast<uint32_t>(picture.GetHeight()));
	PutBig32(out, static_cast<uint32_t>(picture.GetWidth()));
	PutBig32(out, count);
	// The five numbers take 20 bytes; zeros fill the rest up to the texels.
	out.resize(HEADER_SIZE);

	PutLevel(out, picture, format);
	for (uint32_t i = 1; i < count; ++i)
	{
		// Each level is made from the one before and replaces it, so the header must have taken
		// the full size by now.
		picture = picture.GetHalfSize();
		PutLevel(out, picture, format);
	}
	disc.Write("wtx", name, out);
}

void WriteMaterial(DiscWriter &disc, const std::string &name, const std::string &texture, const std::string &options,
                   const std::string &type)
{
	disc.Write("mtl", name, "Material 1\n" + type + "\ndiffusemap 0 " + texture + "\n" + options);
}
