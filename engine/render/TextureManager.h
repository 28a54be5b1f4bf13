#pragma once

#include "engine/script/CommandHandler.h"

#include <string>
#include <vector>

// Every texture of the program, shared by name and counted by use. Others hold an id, -1 for none, and give its use
// back. Loading reads and checks the file only; the picture reaches OpenGL when it is first drawn.
class TextureManager : public CommandHandler
{
public:
	TextureManager(int32_t textureCapacity, int32_t cubeMapCapacity); // 400 and 30 in the game
	~TextureManager() override;

	// The id of the texture with one more use, loaded when needed; -1 when it cannot be had. Kinds: "wtx" and "dds",
	// which name the same file.
	[[nodiscard]] int32_t AcquireTexture(const char *name, const char *kind = "wtx");
	void AddRefTexture(int32_t id);
	void ReleaseTexture(int32_t id);

	// Binds the texture for the next draws. -1 shows "missingtexture", ids below that show "white".
	void SetTexture(uint32_t stage, int32_t id);
	// For code that has bound textures past this manager.
	void ResetTexturesSet();

	const char *GetTextureName(int32_t id) const; // null for negative ids
	uint32_t GetTextureWidth(int32_t id) const;   // in texels; 0 when there is no such texture

	// There are no cube maps here: -1, and nothing to give back.
	[[nodiscard]] int32_t AcquireCubeMap(const char *name, const char *kind);
	void ReleaseCubeMap(int32_t id);

	// The picture's alpha channel as a texture, projected from the camera onto what is drawn.
	void CreateAlphaBuffer(uint16_t width, uint16_t height);
	void UpdateAlphaTexure();
	void SetAlphaBufferToTexStage(uint32_t stage);
	void SetProjectionParameters(float aspect, float fieldOfView); // radians

	void Dump(const char *name);

	int32_t GetConsoleVariable(const char *name, Variable *variable) override;
	uint32_t GetCommandHandlerType() const override { return FourCC("Text"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	struct Texture;

	std::vector<Texture> m_aTextures; // the index is the id
};

extern TextureManager *gTextureManager;
