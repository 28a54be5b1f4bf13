/*
 * Holds an effect, a sound number and a sound name for each pairing of collision type and value,
 * and answers lookups through Find. SetEffectFunctions has to come before LoadTable, which leaves
 * the effects null without a loader. The table holds one use of each effect and gives it back when
 * the entry is loaded again, in Cleanup and on destruction.
 */
#include "engine/render/materials/MaterialCollisionTable.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/files/Asset.h"
#include "engine/files/TextReader.h"
#include "engine/foundation/Random.h"

namespace
{

KRSFX *(*loadEffect)(const char *name) = nullptr;
void (*releaseEffect)(KRSFX *effect) = nullptr;

// The words of a text asset, at most so many. Names may hold blanks.
template <class Taker>
void ForEachName(const char *asset, size_t most, const Taker &take)
{
	size_t count = 0;
	for (TextReader text(Asset("txt", asset)); text.NextLine();)
	{
		while (!text.AtEnd() && count < most)
		{
			// Empty columns are not counted, so they use up no entry.
			if (const std::string name(text.Column()); !name.empty())
				take(count++, name.c_str());
		}
	}
}

} // namespace

MaterialCollisionTable *gMaterialCollisionTable = nullptr;

MaterialCollisionTable::MaterialCollisionTable()
{
	gMaterialCollisionTable = this;
}

MaterialCollisionTable::~MaterialCollisionTable()
{
	Cleanup();
	gMaterialCollisionTable = nullptr;
}

void MaterialCollisionTable::SetEffectFunctions(KRSFX *(*load)(const char *name), void (*release)(KRSFX *effect))
{
	loadEffect = load;
	releaseEffect = release;
}

void MaterialCollisionTable::LoadTable()
{
	// Entries without a name in the files stay as they are, and "-" is none.
	ForEachName("matsfxtable", m_aEntries.size(),
	            [this](size_t i, const char *name)
	            {
		            // The new effect is taken before the old one is given back, so an effect named
		            // again keeps a use throughout.
		            KRSFX *old = m_aEntries[i].effect;
		            const bool none = std::string_view(name) == "-";
		            m_aEntries[i].effect = loadEffect && !none ? loadEffect(name) : nullptr;
		            if (old)
			            releaseEffect(old);
	            });
	ForEachName("matsoundtable", m_aEntries.size(),
	            [this](size_t i, const char *name)
	            {
		            m_aEntries[i].soundName = name;
		            m_aEntries[i].sound = gAudioManager->GetSoundID(name);
	            });
}

void MaterialCollisionTable::Cleanup()
{
	for (Entry &entry : m_aEntries)
	{
		if (entry.effect)
			releaseEffect(entry.effect);
		entry = {};
	}
}

const MaterialCollisionTable::Entry *MaterialCollisionTable::Find(uint32_t type, uint32_t value) const
{
	// Type 2 with value 4 is entry 24; type 9 counts as 0 and gives entry 4. Value 10 would run
	// into the next type's entries, hence null.
	return value < VALUES ? &m_aEntries[(type < TYPES ? type : 0) * VALUES + value] : nullptr;
}

KRSFX *MaterialCollisionTable::GetRandomSFX(uint32_t type, uint32_t value) const
{
	// Adds 0 to 3, so IMPACTS draws from values 4 to 7.
	const Entry *entry = Find(type, value + (KRRand() & 3));
	return entry ? entry->effect : nullptr;
}

int32_t MaterialCollisionTable::GetSoundID(uint32_t type, uint32_t value) const
{
	const Entry *entry = Find(type, value + (KRRand() & 3));
	return entry ? entry->sound : -1;
}

const char *MaterialCollisionTable::GetBodyHitSound(uint32_t type, uint32_t value) const
{
	const Entry *entry = Find(type, value);
	return entry && !entry->soundName.empty() ? entry->soundName.c_str() : nullptr;
}
