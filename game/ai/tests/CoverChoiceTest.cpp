/*
 * Checks how the cover manager picks a point for a soldier at the origin with a threat at x 1000.
 * The fixture lays out six points and one wall so that each rule singles out a different point.
 * Some tests make a whole search in one call; others build a list, which the manager keeps, and
 * narrow it call by call, so there the order of the lines matters.
 */
#include "tests/BattleScene.h"

#include <gtest/gtest.h>

#include <set>

namespace
{
// A soldier at the origin, a threat far along +X, and cover all about
struct CoverChoice : testing::Test
{
	static constexpr KRVECTOR3 HERE = {0, 0, 0}, THREAT = {1000, 0, 0};

	// The threat is passed twice, as the position to hide from and as the one entry in the list of
	// threats.
	CoverPoint *FromThreat(uint32_t flags, KRVECTOR3 threat = THREAT, float radius = 0)
	{
		return cover.GetNearestCoverPointFromPosition(HERE, field, threat, flags, {&threat, 1}, {500, 0, 0}, radius);
	}

	// Must stay the first member, since the ones below are initialised from it.
	BattleScene scene{{{{440, -150, 0}, {460, 0, 200}}}};
	const KRSceneContainer *field = &scene.GetScene();
	CoverPointManager &cover = *gCoverPointManager;
	// Distances from the origin, in order of declaration: 50, 63, 141, 224, 410 and 1200.
	CoverPoint &wrongWay = scene.AddCover({50, 0, 0}, 90, COVER_POP_UP);
	CoverPoint &sniper = scene.AddCover({60, 20, 0}, 0, COVER_POP_UP | COVER_SNIPER);
	CoverPoint &ahead = scene.AddCover({100, 100, 0}, 0, COVER_POP_UP);
	CoverPoint &behind = scene.AddCover({-200, 100, 0}, 0, COVER_POP_UP);
	CoverPoint &atWall = scene.AddCover({410, -15, 0}, 0, COVER_LEAN_LEFT);
	CoverPoint &beyond = scene.AddCover({1200, 0, 0}, 180, COVER_POP_UP);
};
} // namespace

TEST_F(CoverChoice, TakesTheNearestThatProtectsAndLiesAsAsked)
{
	EXPECT_EQ(FromThreat(0), &ahead);
	EXPECT_EQ(FromThreat(COVER_SEARCH_SNIPER), &sniper);
	EXPECT_EQ(FromThreat(COVER_SEARCH_NOT_CLOSER), &behind);
	EXPECT_EQ(FromThreat(COVER_SEARCH_BEHIND), &behind);
	// The distance to the threat is 906 for ahead and 1204 for behind, so a limit of 1000 leaves
	// the latter.
	EXPECT_EQ(FromThreat(COVER_SEARCH_KEEP_AWAY, THREAT, 1000), &behind);
	EXPECT_EQ(FromThreat(COVER_SEARCH_NEAR_CENTRE, THREAT, 200), &atWall);
	EXPECT_EQ(FromThreat(0, {0, -900, 0}), nullptr);
	EXPECT_EQ(cover.GetNearestCoverPointInCone(HERE, field, THREAT, {1, 0, 0}, 45, 500), &behind);

	ahead.flags &= ~COVER_FROM_ABOVE;
	EXPECT_EQ(FromThreat(0, THREAT + WORLD_UP * 200), &behind);
	cover.SetExcludedCoverPoint(&ahead);
	EXPECT_EQ(FromThreat(COVER_SEARCH_CLOSER), &atWall);
	EXPECT_EQ(FromThreat(COVER_SEARCH_CLOSER), &ahead) << "only for one search";
}

TEST_F(CoverChoice, APointIsTakenOnlyFromOneWhoIsFartherFromIt)
{
	SkinnedCharacterNode &other = scene.AddEnemy("other", {100, 150, 0});
	// He is 50 from the point and the searcher 141, so he keeps it. Moved to y 900 he is 800 away
	// and loses it.
	other.SelectCoverPoint(&ahead);
	EXPECT_EQ(FromThreat(0), &behind);
	other.SetPos({100, 900, 35});
	EXPECT_EQ(FromThreat(0), &ahead);
	EXPECT_EQ(other.GetCoverPoint(), nullptr);

	other.SelectCoverPoint(&wrongWay);
	EXPECT_EQ(cover.GetNearestCoverPoint(HERE, field), nullptr);
}

TEST_F(CoverChoice, ChanceChoosesAmongThoseThatFit)
{
	const auto draw = [&](uint32_t flags, float radius)
	{
		// A set of 100 draws shows which points can come up, not how often.
		std::set<CoverPoint *> found;
		for (int i = 0; i < 100; ++i)
			found.insert(cover.GetNearbyCoverPoint(HERE, field, THREAT, radius, {-1, 0, 0}, flags));
		return found;
	};
	EXPECT_EQ(draw(COVER_SEARCH_PROTECTS | COVER_SEARCH_KEEP_AWAY, 700), (std::set{&ahead, &behind}));
	EXPECT_EQ(draw(COVER_SEARCH_WITHIN | COVER_SEARCH_HUG, 700), std::set{&beyond});
	EXPECT_EQ(draw(COVER_SEARCH_SNIPER, 0), std::set{&sniper});
}

TEST_F(CoverChoice, FiltersNarrowTheListOneAfterTheOther)
{
	EXPECT_EQ(cover.RestrictListInRadius(HERE, 9999), nullptr) << "there is no list yet";
	EXPECT_EQ(cover.BuildNearestCoverList(HERE, field, 2000, true), &wrongWay);
	EXPECT_EQ(cover.RestrictListThreatInCone(THREAT), &sniper);
	EXPECT_EQ(cover.RestrictListNotInRadius(HERE, 100, 100), &ahead); // which only puts the sniper's last but one
	EXPECT_EQ(cover.RestrictListCloserToThreat(HERE, THREAT), &ahead);
	EXPECT_EQ(cover.GetNextBestCoverPoint(true), &atWall);
	EXPECT_EQ(cover.RestrictListCanSeePosition(THREAT, true), &atWall) << "by stepping out";
	// From atWall the line to this spot meets the wall at about y -35, within its span of -150 to
	// 0.
	EXPECT_EQ(cover.RestrictListCanSeePosition({1000, -400, 50}, false), &beyond);
	EXPECT_EQ(cover.RestrictListInFrontOfThreats(HERE, {&THREAT, 1}), nullptr);
}

TEST_F(CoverChoice, KeepsClearOfHisMatesAndOfTheirFire)
{
	const SkinnedCharacterNode &me = scene.AddEnemy("me"), &mate = scene.AddEnemy("mate", {-30, 0, 0});
	cover.BuildNearestCoverList(HERE, field, 500, true);
	EXPECT_EQ(cover.RestrictListNoTeammateInRadius(me, 120), &ahead);
	// The way from (-30, -100) to ahead passes the mate's y at x 35, on his +X side; the way to
	// behind passes it at x -115.
	EXPECT_EQ(cover.RestrictListNotCrossView({-30, -100, 0}, &mate), &behind);
	// Both points still in reach lie beyond the wall from here, so nothing remains.
	EXPECT_EQ(cover.RestrictListStraightPath({700, -100, 0}, field), nullptr);
}
