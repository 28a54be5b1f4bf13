#pragma once

#include "engine/render/TextureMap.h"
#include "engine/script/Manager.h"

#include <memory>
#include <vector>

class BaseMaterial;
class KRAbsoluteTime;
class KRFile;

// Every material of the program, shared by name and counted by use. Others hold a handle, -1 for none, and give its
// use back. What cannot be loaded shows as the "checkerboard".
class MaterialManager : public Manager
{
public:
	explicit MaterialManager(int32_t capacity); // 400 in the game
	~MaterialManager() override;

	// The handle of the material with one more use; -1 when neither it nor the checkerboard can be had.
	[[nodiscard]] int32_t LoadMaterial(const char *name);
	void ReleaseMaterial(int32_t handle);

	// The material to draw with, or null when it is hidden: then nothing that uses it is drawn.
	BaseMaterial *SetMaterial(int32_t handle) const;
	BaseMaterial *GetMaterialByIndex(int32_t handle) const; // null when there is none
	BaseMaterial *AddRefMaterialByIndex(int32_t handle);    // the same, with one more use
	int32_t GetMaterialIndexByName(const char *name) const; // -1 when none has this name; takes no use

	// The light map of the zone that is being drawn, a texture id or -1.
	void SetLightmap(int32_t texture) { m_nLightmap = texture; }
	int32_t GetLightmapID() const { return m_nLightmap; }
	TextureMap *GetLightmap(); // null when its texture was not found

	void AcquireDefaultMaterials();
	void Refresh(KRAbsoluteTime) {}
	void Cleanup() override; // deletes every material, whoever holds it

	std::unique_ptr<BaseMaterial> ParseAsciiMaterial(const char *name, const char *text, uint32_t size) const;
	// 0 when the record is damaged. A record of an unknown class is no failure, and gives no material.
	[[nodiscard]] int32_t ReadBinaryMaterial(KRFile *file, std::unique_ptr<BaseMaterial> &material) const;

	uint32_t GetCommandHandlerType() const override { return FourCC("Mate"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	struct Slot
	{
		int32_t users = 0;
		std::unique_ptr<BaseMaterial> material;
	};

	std::vector<Slot> m_aSlots; // the index is the handle
	TextureMap m_Lightmap;
	int32_t m_nLightmap = -1;
};

extern MaterialManager *gMaterialManager;
