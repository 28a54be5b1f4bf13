/*
 * Checks the lookup from a surface to its sound effects and body hit sounds, with both text tables
 * written to a test disc. The loader and releaser are replaced by functions that keep count. An
 * effect's pointer is its number plus 1000, so a result tells which cell it came from, and the
 * count shows whether reloading and destruction give back what was taken.
 */
#include "engine/render/materials/MaterialCollisionTable.h"

#include "engine/audio/tests/Studio.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <set>

TEST(MaterialCollisionTable, AnswersForEverySurface)
{
	// Eight rows of ten columns: "effect 24" stands in row 2, column 4, and comes back as 1024.
	std::string names;
	for (int i = 0; i < 80; ++i)
		names += "effect " + std::to_string(i) + (i % 10 == 9 ? "\r\n" : "\t");
	Studio studio({{.name = "thud"}});
	studio.m_Folders.PutOnDisc("txt/matsfxtable.txt", names);
	studio.m_Folders.PutOnDisc("txt/matsoundtable.txt", "step\tstep\tthud\r\n");
	studio.Restart();

	// In place of the scene's effects: the name's number, and how many are held
	static int held;
	held = 0;
	MaterialCollisionTable::SetEffectFunctions(
	    [](const char *name)
	    {
		    ++held;
		    return reinterpret_cast<KRSFX *>(uintptr_t(1000 + std::atoi(name + 7)));
	    },
	    [](KRSFX *) { --held; });
	{
		MaterialCollisionTable table;
		table.LoadTable();
		table.LoadTable(); // the next level
		EXPECT_EQ(held, 80);

		const struct
		{
			uint32_t type, value;
			std::set<uintptr_t> effects;
		} cases[] = {
		    {2, MaterialCollisionTable::IMPACTS, {1024, 1025, 1026, 1027}},
		    {0xFFFFFFFF, MaterialCollisionTable::IMPACTS, {1004, 1005, 1006, 1007}}, // "collisiontype 0"
		    {7, 10, {0}},
		};
		for (const auto &test : cases)
		{
			// A value can stand for several effects, so 200 draws are gathered; missing one of
			// four has a chance of about (3/4)^200.
			std::set<uintptr_t> found;
			for (int i = 0; i < 200; ++i)
				found.insert(reinterpret_cast<uintptr_t>(table.GetRandomSFX(test.type, test.value)));
			EXPECT_EQ(found, test.effects) << test.type;
		}
		EXPECT_STREQ(table.GetBodyHitSound(0, 2), "thud");
		EXPECT_EQ(table.GetBodyHitSound(0, 3), nullptr);
		EXPECT_EQ(table.GetBodyHitSound(0, 99), nullptr);
	}
	// The table's scope has ended, so its destructor must have released all 80.
	EXPECT_EQ(held, 0);
	MaterialCollisionTable::SetEffectFunctions(nullptr, nullptr);
}
