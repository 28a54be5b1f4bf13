#pragma once

#include <array>
#include <cstdint>
#include <string>

class KRSFX;

// What it looks and sounds like when something touches a surface. A material's collision type chooses ten entries, and
// a value type the first one asked for among them.
class MaterialCollisionTable
{
public:
	static constexpr uint32_t FOOTSTEPS = 0; // the value types: one of four sounds at random
	static constexpr uint32_t IMPACTS = 4;   // one of four effects at random
	static constexpr uint32_t BODY_HITS = 8; // two sounds, the caller picks one: 8 or 9

	MaterialCollisionTable();
	~MaterialCollisionTable();
	MaterialCollisionTable(const MaterialCollisionTable &) = delete;
	MaterialCollisionTable &operator=(const MaterialCollisionTable &) = delete;

	void LoadTable(); // "matsfxtable" and "matsoundtable": up to 80 names each, in the order of the entries
	void Cleanup();

	// A collision type that does not exist counts as type 0, and past its ten entries there is nothing.
	KRSFX *GetRandomSFX(uint32_t type, uint32_t value) const;         // null for none
	int32_t GetSoundID(uint32_t type, uint32_t value) const;          // -1 for none
	const char *GetBodyHitSound(uint32_t type, uint32_t value) const; // a sound's name, null for none

	// Effects belong to the scene, which says here how one is taken by its name and given back.
	static void SetEffectFunctions(KRSFX *(*load)(const char *name), void (*release)(KRSFX *effect));

private:
	static constexpr uint32_t TYPES = 8, VALUES = 10;

	struct Entry
	{
		KRSFX *effect = nullptr; // one use
		int32_t sound = -1;
		std::string soundName;
	};
	const Entry *Find(uint32_t type, uint32_t value) const;

	std::array<Entry, TYPES * VALUES> m_aEntries;
};

extern MaterialCollisionTable *gMaterialCollisionTable;
