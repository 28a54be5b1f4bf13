#pragma once

#include "disc/maker/pictures/Picture.h"

#include <cstdint>
#include <string>

class DiscWriter;

// The numbers are those of the file's header.
enum class TexelFormat : uint32_t
{
	I4 = 0, // grey, with the same value as alpha
	I8 = 1,
	IA4 = 2, // grey with alpha
	IA8 = 3,
	RGB565 = 4, // opaque colours
	RGB5A3 = 5, // colours that are opaque, or coarser ones with three bits of alpha
	RGBA8 = 6,
	CMPR = 7, // opaque colours in an eighth of RGBA8's size: for everything large in the world
};

// Pictures that are drawn smaller than they are need mip levels; those drawn texel by texel look softer with them.
enum class MipLevels
{
	One,
	All
};

// Puts the picture on the disc as a texture asset (kind "wtx").
void WriteTexture(DiscWriter &disc, const std::string &name, Picture picture, TexelFormat format = TexelFormat::RGBA8,
                  MipLevels levels = MipLevels::All);
// A material (kind "mtl") of one texture. The options are further lines of its text, each with its end.
void WriteMaterial(DiscWriter &disc, const std::string &name, const std::string &texture, const std::string &options,
                   const std::string &type = "OneTex");
