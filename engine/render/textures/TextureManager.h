#pragma once

#include "engine/script/CommandHandler.h"

#include <vector>

// Every texture of the program, shared by name and counted by use ("tex"). Others hold an id, -1 for none, and give its
// use back. Loading reads and checks the file only: the picture reaches the graphics when it is first drawn.
class TextureManager : public CommandHandler
{
public:
	TextureManager(int32_t textureCapacity, int32_t cubeMapCapacity); // 400 and 30 in the game
	~TextureManager() override;

	// The id of the texture with one more use, loaded when needed; -1 when it cannot be had. The kinds "wtx" and "dds"
	// name the same file.
	[[nodiscard]] int32_t AcquireTexture(const char *name, const char *kind = "wtx");
	void AddRefTexture(int32_t id);
	void ReleaseTexture(int32_t id);

	// For the draws that follow. -1 shows "missingtexture", ids below that show "white". Beyond its edges the picture
	// repeats, or their texels go on: then no edge shows a line of the opposite one where it is enlarged.
	void SetTexture(uint32_t stage, int32_t id, bool repeats = true);
	void ResetTexturesSet(); // after others have bound textures past this manager

	const char *GetTextureName(int32_t id) const; // null when there is no such texture
	uint32_t GetTextureWidth(int32_t id) const;   // in texels, else 0

	// This machine draws no cube maps: -1, and nothing to give back.
	[[nodiscard]] int32_t AcquireCubeMap(const char *name, const char *kind);
	void ReleaseCubeMap(int32_t id);

	int32_t GetConsoleVariable(const char *name, Variable *variable) override; // "TXMEM": MiB in use
	uint32_t GetCommandHandlerType() const override { return FourCC("Text"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	struct Texture;

	const Texture *Find(int32_t id) const; // null when the id is not in use
	int32_t LoadTexture(const char *name);
	void AddMemory(int64_t bytes);

	std::vector<Texture> m_aTextures; // the index is the id; its length never changes
	uint64_t m_nMemory = 0;           // bytes of all files in use
	float m_fMegabytes = 0;
	int32_t m_nMissing = -1, m_nWhite = -1, m_nWhiteLightmap = -1; // one use each
	int32_t m_aBound[8];                                           // ids, -1 when not known
};

extern TextureManager *gTextureManager;
