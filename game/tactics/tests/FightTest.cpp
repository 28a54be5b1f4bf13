#include "tests/BattleScene.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace
{
constexpr int32_t FRIENDS = 1; // a team of the player's side

// Four against four across a yard, with low walls to crouch behind and a hut on each side to lean round.
class Yard : public BattleScene
{
public:
	explicit Yard(uint32_t seed) : BattleScene(GetBlocks(), seed)
	{
		for (const float side : {-1.0f, 1.0f})
		{
			const float heading = -90 * side;
			for (const float x : LOW_WALLS)
				AddCover({x, side * (LINE + 42), 0}, heading, COVER_POP_UP | COVER_CROUCH);
			AddCover({side * 420, side * (LINE + 122), 0}, heading, COVER_LEAN_RIGHT);
			AddInfoPoint({0, side * 1800, 0}, INFO_RETREAT);
		}
		const uint32_t stances[] = {TACTIC_DEFENSIVE, TACTIC_AGGRESSIVE, TACTIC_CAUTIOUS, TACTIC_DEFENSIVE};
		for (int index = 0; index < 8; ++index)
		{
			const float side = index < 4 ? -1 : 1;
			fighters.emplace_back(&AddFighter(("man" + std::to_string(index)).c_str(),
			                                  {index % 4 * 160.0f - 240, side * (LINE + 220), 0}, -90 * side,
			                                  stances[index % 4], index < 4 ? FRIENDS : ENEMY_TEAM));
		}
	}

	static bool StillFights(const SkinnedCharacterNode *man)
	{
		return man && man->GetWounds().GetHealth() > 0 && man->GetAI()->GetTacticType() != TACTIC_SURRENDER;
	}

	bool IsDecided() const
	{
		const auto stands = [](const Handle<SkinnedCharacterNode> &man) { return StillFights(man.Get()); };
		return std::none_of(fighters.begin(), fighters.begin() + 4, stands) ||
		       std::none_of(fighters.begin() + 4, fighters.end(), stands);
	}

	std::vector<Handle<SkinnedCharacterNode>> fighters;

private:
	static constexpr float LINE = 450;
	static constexpr float LOW_WALLS[] = {-250, 0, 250};

	static std::vector<Box> GetBlocks()
	{
		std::vector<Box> blocks;
		for (const float side : {-1.0f, 1.0f})
		{
			const auto add = [&](KRVECTOR3 a, KRVECTOR3 b) { blocks.push_back({Min(a, b), Max(a, b)}); };
			for (const float x : LOW_WALLS)
				add({x - 50, side * LINE, 0}, {x + 50, side * (LINE + 20), 44});
			add({side * 410, side * LINE, 0}, {side * 600, side * (LINE + 100), 120});
		}
		return blocks;
	}
};

TEST(Fight, FourAgainstFourIsDecidedFromCoverSlow)
{
	for (const uint32_t seed : {1, 2, 3})
	{
		Yard yard(seed);
		const auto isInCover = [](const auto &man)
		{ return Yard::StillFights(man.Get()) && man.Get()->GetAI()->GetTactic()->IsInCover(); };
		EXPECT_TRUE(yard.RunUntil([&] { return std::ranges::count_if(yard.fighters, isInCover) >= 4; }, 6)) << seed;
		EXPECT_TRUE(yard.RunUntil([&] { return yard.IsDecided(); }, 400)) << seed;
	}
}

TEST(Fight, TheSameSeedGivesTheSameFightAndAnybodyMayBeDeleted)
{
	const auto play = []
	{
		Yard yard(7);
		std::vector<float> trace;
		for (const int victim : {5, 0, 6, 2})
		{
			yard.Run(2.3f);
			delete yard.fighters[victim].Get();
			for (const auto &man : yard.fighters)
				if (man)
					trace.insert(trace.end(),
					             {man.Get()->GetPos().x, man.Get()->GetYaw(), man.Get()->GetWounds().GetShotStress()});
		}
		return trace;
	};
	EXPECT_EQ(play(), play());
}
} // namespace
