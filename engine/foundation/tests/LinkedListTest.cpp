/*
 * Checks that an item is in one list at a time, leaves it when deleted, and is deleted with the
 * list that holds it.
 */
#include "engine/foundation/LinkedList.h"

#include <gtest/gtest.h>
#include <string>

namespace
{
// Each box adds its letter to a shared string as it dies, which records the order of deletion.
struct Box : LinkedItem
{
	Box(char letter, std::string &deleted) : name(letter), graves(deleted) {}
	~Box() override { graves += name; }

	char name;
	std::string &graves;
};

std::string Names(const LinkedList &list)
{
	std::string names;
	for (const LinkedItem *item = list.GetFirst(); item; item = item->GetNext())
		names += static_cast<const Box *>(item)->name;
	return names;
}
} // namespace

TEST(LinkedList, ItemsAreInOneListAndDieWithIt)
{
	std::string deleted;
	{
		LinkedList first, second;
		Box *boxes[] = {new Box('a', deleted), new Box('b', deleted), new Box('c', deleted)};
		for (Box *box : boxes)
			first.AddToTail(box);
		first.AddToTail(boxes[0]);
		EXPECT_EQ(Names(first), "bca");
		second.AddToTail(boxes[2]);
		EXPECT_EQ(Names(first), "ba");
		delete boxes[0];
		EXPECT_EQ(Names(first), "b");
		second.AddToTail(boxes[1]);
		EXPECT_EQ(Names(first), "");
		EXPECT_EQ(Names(second), "cb");
	}
	// a was deleted by hand; second then deletes c and b from its head.
	EXPECT_EQ(deleted, "acb");
}
