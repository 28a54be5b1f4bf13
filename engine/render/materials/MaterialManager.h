#pragma once

#include "engine/foundation/KRTime.h"
#include "engine/render/textures/TextureMap.h"
#include "engine/script/Manager.h"

#include <memory>
#include <vector>

class BaseMaterial;
class KRFile;

// Every material of the program, shared by name and counted by use ("mtl"). Others hold a handle, -1 for none, and give
// its use back. What cannot be loaded shows as the "checkerboard".
class MaterialManager : public Manager
{
public:
	explicit MaterialManager(int32_t capacity); // 400 in the game
	~MaterialManager() override;

	// The handle of the material with one more use; -1 when neither it nor the checkerboard can be had.
	[[nodiscard]] int32_t LoadMaterial(const char *name);
	void ReleaseMaterial(int32_t handle);

	// The material to draw with; null when it is hidden, and then nothing that uses it is drawn.
	BaseMaterial *SetMaterial(int32_t handle) const;
	BaseMaterial *GetMaterialByIndex(int32_t handle) const; // null when there is none
	BaseMaterial *AddRefMaterialByIndex(int32_t handle);    // the same, with one more use
	int32_t GetMaterialIndexByName(const char *name) const; // -1 when none has this name; takes no use

	// The light map of the zone that is being drawn: a texture id that stays the zone's, -1 for none.
	void SetLightmap(int32_t texture) { m_Lightmap.BorrowTexture(texture); }
	TextureMap *GetLightmap(); // null without one, and when its texture is missing

	void AcquireDefaultMaterials() {} // the only one casts shadow volumes, which this machine does not draw
	void Refresh(KRAbsoluteTime) {}
	void Cleanup() override; // deletes every material, whoever holds it

	// Null for a text that is no material or asks for a class that this machine cannot draw.
	std::unique_ptr<BaseMaterial> ParseAsciiMaterial(const char *name, const char *text, uint32_t size) const;
	// 0 when the record is damaged. An unknown class is no failure, but gives no material.
	[[nodiscard]] int32_t ReadBinaryMaterial(KRFile *file, std::unique_ptr<BaseMaterial> &material) const;

	uint32_t GetCommandHandlerType() const override { return FourCC("Mate"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	struct Slot
	{
		int32_t users = 0;
		std::unique_ptr<BaseMaterial> material;
	};

	void Dump() const;

	std::vector<Slot> m_aSlots; // the index is the handle; its length never changes
	TextureMap m_Lightmap;
	int32_t m_nSpecularLight = -1; // a texture, one use
};

extern MaterialManager *gMaterialManager;
