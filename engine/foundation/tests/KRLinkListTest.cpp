/*
 * Checks that walks over a list survive changes made under them: removals, additions, clearing and
 * the list's own end. Squad supplies five named soldiers, and the names met are gathered in a
 * string, so that one comparison shows both who was met and in what order. Sorting and the
 * functor's early stop are checked in the same way.
 */
#include "engine/foundation/KRLinkList.h"

#include <gtest/gtest.h>
#include <memory>
#include <string>
#include <vector>

namespace
{
struct Soldier
{
	char name;
};

// Soldiers a to e in a list.
struct Squad
{
	Squad()
	{
		for (Soldier &soldier : soldiers)
			list.Append(&soldier);
	}

	std::string Names() const
	{
		std::string names;
		for (const KRLinkItem<Soldier> *item = list.GetFirstItem(); item; item = item->GetNext())
			names += item->GetObject()->name;
		return names;
	}

	Soldier soldiers[5] = {{'a'}, {'b'}, {'c'}, {'d'}, {'e'}};
	KRLinkList<Soldier> list;
};
} // namespace

TEST(KRLinkList, WalksGoOnWhateverIsRemoved)
{
	// While one walk stands on c, the soldiers named die. What does it, and a second walk on the same place, still
	// meet?
	const struct
	{
		const char *dead, *stillMet, *left;
	} cases[] = {{"", "de", "abcde"}, {"c", "de", "abde"}, {"d", "e", "abce"}, {"b", "de", "acde"}, {"cd", "e", "abe"},
	             {"dc", "e", "abe"},  {"cde", "", "ab"},   {"edc", "", "ab"},  {"bcd", "e", "ae"},  {"abcde", "", ""}};
	for (const auto &[dead, stillMet, left] : cases)
	{
		Squad squad;
		KRLinkListIterator<Soldier> walk(&squad.list, squad.list.GetFirstItem());
		// Two steps from a bring the walk to c.
		walk.GetNext();
		walk.GetNext();
		KRLinkListIterator<Soldier> second(&squad.list, walk.GetItem());
		// The soldier under the walk goes through the walk's own Remove, others through the list.
		// In "dc" the list takes d, then the walk takes c, and e is next. The second walk is told
		// of nothing and must still come out the same.
		for (const char *name = dead; *name; ++name)
			if (walk.GetObject() && walk.GetObject()->name == *name)
				walk.Remove();
			else
				EXPECT_TRUE(squad.list.Remove(&squad.soldiers[*name - 'a']));

		for (KRLinkListIterator<Soldier> *iterator : {&walk, &second})
		{
			std::string met;
			// The step comes before the first look, so c is not counted even where it lives.
			for (iterator->GetNext(); iterator->GetObject(); iterator->GetNext())
				met += iterator->GetObject()->name;
			EXPECT_EQ(met, stillMet) << "after " << dead;
		}
		EXPECT_EQ(squad.Names(), left);
		EXPECT_EQ(squad.list.GetNumItems(), squad.Names().size());
	}
}

TEST(KRLinkList, WalksMeetWhoJoinsAheadOfThem)
{
	Squad squad;
	Soldier late{'x'};
	std::string met;
	for (KRLinkListIterator<Soldier> walk(&squad.list, squad.list.GetFirstItem()); walk.GetObject(); walk.GetNext())
	{
		met += walk.GetObject()->name;
		// The newcomer joins while the walk stands on b, and must be met once, behind e.
		if (met == "ab")
			squad.list.Append(&late);
	}
	EXPECT_EQ(met, "abcdex");
}

TEST(KRLinkList, WhoCallsAnotherAndLeavesIsFollowedByHim)
{
	Soldier soldiers[] = {{'a'}, {'b'}, {'c'}};
	KRLinkList<Soldier> queue;
	queue.Append(&soldiers[0]);
	std::string met;
	for (KRLinkListIterator<Soldier> walk(&queue, queue.GetFirstItem()); walk.GetObject(); walk.GetNext())
	{
		met += walk.GetObject()->name;
		// The size is the index of the next soldier: after "a" it is 1, for b. He joins before the
		// current one is removed, so the walk has somebody to go on to.
		if (met.size() < 3)
			queue.Append(&soldiers[met.size()]);
		walk.Remove();
	}
	EXPECT_EQ(met, "abc");
	EXPECT_EQ(queue.GetNumItems(), 0u);
}

TEST(KRLinkList, WalksOutliveTheirList)
{
	auto squad = std::make_unique<Squad>();
	KRLinkListIterator<Soldier> cleared(&squad->list, squad->list.GetFirstItem());
	squad->list.Clear();
	// A walk that was cleared must not pick up a soldier who comes later.
	squad->list.Append(&squad->soldiers[0]);
	EXPECT_EQ(cleared.GetObject(), nullptr);
	KRLinkListIterator<Soldier> walk(&squad->list, squad->list.GetFirstItem());
	squad.reset();
	EXPECT_EQ(walk.GetObject(), nullptr);
	// Without a list both calls must do nothing.
	walk.GetNext();
	walk.Remove();
}

TEST(KRLinkList, SortedByKeyThenByComing)
{
	Soldier soldiers[] = {{'a'}, {'b'}, {'c'}, {'d'}, {'e'}, {'f'}};
	const float keys[] = {5, 1, 3, 3, 9, 3};
	Squad squad;
	squad.list.Clear();
	for (int i = 0; i < 6; ++i)
		squad.list.AddSorted(&soldiers[i], keys[i]);
	// The three with key 3 keep the order they came in, c, d, f, between b with 1 and a with 5.
	EXPECT_EQ(squad.Names(), "bcdfae");
	squad.list.Remove(&soldiers[5]); // the last one that came, where the next search begins
	squad.list.AddSorted(&soldiers[5], 0);
	EXPECT_EQ(squad.Names(), "fbcdae");
}

TEST(KRLinkList, FunctorStopsWhereItFound)
{
	struct Find : KRLinkListFunctor<Soldier>
	{
		explicit Find(char wanted) : name(wanted) {}
		int32_t Action(Soldier *soldier) override
		{
			met += soldier->name;
			// A result of 1 goes on to the next soldier, 2 ends the round.
			return soldier->name == name ? 2 : 1;
		}
		char name;
		std::string met;
	};
	Squad squad;
	Find c('c'), nobody('z');
	squad.list.OperateOnAll(c);
	EXPECT_EQ(c.GetResult(), 2);
	EXPECT_EQ(c.met, "abc");
	squad.list.OperateOnAll(nobody);
	EXPECT_EQ(nobody.GetResult(), 1);
	squad.list.Clear();
	squad.list.OperateOnAll(nobody);
	// The 1 of the round before must not remain: a round that meets nobody gives 0.
	EXPECT_EQ(nobody.GetResult(), 0);
}
