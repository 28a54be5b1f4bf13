#pragma once

#include "engine/files/KRAssetManager.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/materials/MaterialManager.h"
#include "engine/render/textures/TextureManager.h"
#include "platform/console/gx.h"
#include "platform/console/tests/Colour.h"
#include "platform/console/vi.h"
#include "tests/TestFolders.h"

#include <fstream>
#include <string>

// The bytes of a texture asset whose texels are all alike.
inline std::string MakeTexture(uint32_t format, uint32_t width, uint32_t height, uint32_t mips, size_t texelBytes,
                               char texel = '\x7F')
{
	std::string file(32, 0);
	const uint32_t header[] = {32, format, height, width, mips};
	for (size_t i = 0; i < 20; ++i)
		file[i] = char(header[i / 4] >> (24 - i % 4 * 8));
	return file + std::string(texelBytes, texel);
}

// A texture of one colour
inline std::string MakePlainTexture(GXColor color)
{
	std::string file = MakeTexture(6, 4, 4, 1, 64);
	for (size_t i = 0; i < 16; ++i)
	{
		file[32 + 2 * i] = char(color.a);
		file[33 + 2 * i] = char(color.r);
		file[64 + 2 * i] = char(color.g);
		file[65 + 2 * i] = char(color.b);
	}
	return file;
}

// A disc of a test's own, with the three textures that every disc has. Files may be added until Start.
class RenderAssets
{
public:
	RenderAssets()
	{
		m_Folders.PutOnDisc("libs.txt", ".");
		Put("wtx", "missingtexture", MakePlainTexture({255, 0, 255, 255}));
		Put("wtx", "white", MakePlainTexture({255, 255, 255, 255}));
		Put("wtx", "whitelightmap", MakePlainTexture({255, 255, 255, 255}));
	}
	~RenderAssets()
	{
		m_pMaterials.reset();
		m_pTextures.reset();
		if (m_pAssets)
			m_pAssets->Release();
	}

	void Put(const char *kind, const std::string &name, const std::string &bytes)
	{
		m_Folders.PutOnDisc(std::string(kind) + "/" + name + "." + kind, bytes);
	}
	void Start()
	{
		m_pAssets = new KRAssetManager("assets", "libs.txt");
		m_pTextures = std::make_unique<TextureManager>(400, 30);
		m_pMaterials = std::make_unique<MaterialManager>(400);
	}
	// For a file that is there already and not in use: much quicker than Put.
	void Overwrite(const char *kind, const std::string &name, const std::string &bytes)
	{
		std::ofstream(m_Folders.m_Root / "disc" / kind / (name + "." + kind), std::ios::binary) << bytes;
	}

	TestFolders m_Folders;
	KRAssetManager *m_pAssets = nullptr;
	std::unique_ptr<TextureManager> m_pTextures;
	std::unique_ptr<MaterialManager> m_pMaterials;
};

struct SampleDisc
{
	~SampleDisc() { assets->Release(); }

	KRAssetManager *assets = new KRAssetManager("assets", "libs.txt");
};

// A renderer with a picture to draw into.
class TestPicture
{
public:
	TestPicture()
	{
		VIInit();
		GXInit();
		m_pRenderer = std::make_unique<KRRenderer>();
		m_pRenderer->SetViewport({0, 0, 640, 456, 0, 1});
	}
	static GXColor Middle() { return GXPeekPixel(320, 228); }

	std::unique_ptr<KRRenderer> m_pRenderer;
};
