#include "engine/foundation/KRMath.h"
#include "game/ai/navigation/ObstacleSpace.h"
#include "game/ai/navigation/OutlineTracer.h"
#include "game/ai/navigation/tests/FloorPlans.h"

#include <gtest/gtest.h>

#include <utility>

TEST(OpenList, HandsOutTheLowestEstimateAlsoAfterChanges)
{
	Dice dice(1);
	std::vector<AStarNode> nodes(1500);
	AStarNodePriorityQueue open;
	for (AStarNode &node : nodes)
	{
		node.search.estimate = dice.Between(0, 100);
		open.UpdateNode(node);
	}
	for (size_t i = 0; i < nodes.size(); i += 3)
	{
		nodes[i].search.estimate = dice.Between(0, 100);
		open.UpdateNode(nodes[i]);
	}

	std::vector<float> order;
	while (const AStarNode *node = open.Remove())
		order.push_back(node->search.closed && !node->search.open ? node->search.estimate : -1);
	EXPECT_EQ(order.size(), nodes.size());
	EXPECT_TRUE(std::ranges::is_sorted(order) && order[0] >= 0);
}

TEST(Obstacle, KnowsItsInsideItsHullAndItsCorners)
{
	Obstacle star("star", {{100, 0}, {20, 20}, {0, 100}, {-20, 20}, {-100, 0}, {-20, -20}, {0, -100}, {20, -20}}, 0);
	EXPECT_FALSE(star.IsInverted());
	EXPECT_EQ(star.GetCornerNodes().size(), 4u);
	EXPECT_TRUE(star.PointInsideObstacle({0, 0})); // level with two of its vertices
	EXPECT_FALSE(star.PointInsideObstacle({40, 40}));
	EXPECT_TRUE(star.PointInsideHull({40, 40}));
	EXPECT_FALSE(star.PointInsideHull({60, 60}));

	Obstacle room("room", Around({0, 0}, {100, 100}), 0);
	EXPECT_TRUE(room.IsInverted());
	EXPECT_TRUE(room.GetCornerNodes().empty());
	EXPECT_TRUE(room.PointInsideHull({50, 50}));
	EXPECT_EQ(room.PushPointOutsideObstacle({50, -30}), (KRVECTOR3{50, 4}));
	EXPECT_EQ(room.SegmentIntersectsObstacle({500, 25}, {-500, 25})->point, (KRVECTOR3{100, 25}));
}

TEST(ObstacleSpace, MovesWhatWasAddedTogetherEvenThroughAMirror)
{
	ObstacleSpace space(0, "floor");
	Obstacles pair;
	pair.push_back(std::make_unique<Obstacle>("a", Block({10, 0}, {20, 10}), 5));
	pair.push_back(std::make_unique<Obstacle>("b", Block({30, 0}, {40, 10}), 5));
	const int32_t first = space.AddObstacles(std::move(pair));
	space.AddObstacle(std::make_unique<Obstacle>("c", Block({50, 0}, {60, 10}), 500));

	space.SetObstacleTransform(first, MatrixFromRows({-1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 100}));
	EXPECT_EQ(space.GetFloorHeight(), 105);
	EXPECT_TRUE(space.PointInsideAnyObstacle({-35, 5}));
	EXPECT_TRUE(space.PointInsideAnyObstacle({55, 5}));
	for (const AStarNode *corner : space.GetNodes())
		EXPECT_FALSE(space.PointInsideAnyObstacle(corner->lookout));

	space.ReleaseObstacle(first);
	EXPECT_EQ(space.GetObstacles().size(), 1u);
}

// On a coarse grid most boxes share edges and corners with others.
TEST(OutlineTracer, BoundsExactlyTheGroundThatBoxesLeaveFree)
{
	for (uint32_t seed = 0; seed < 40; ++seed)
	{
		Dice dice(seed);
		const KRMATRIX turn = RotationZ(seed % 2 ? dice.Between(0, 6) : 0) * Translation({3000, 3000, 0});
		const auto onGrid = [&](float most) {
			return KRVECTOR3{std::ceil(dice.Between(0, most)), std::ceil(dice.Between(0, most))} * 37.3f;
		};
		std::vector<Outline> boxes(30);
		for (Outline &box : boxes)
		{
			const KRVECTOR3 low = onGrid(14);
			box = Transformed(Block(low, low + onGrid(4)), turn);
		}
		const auto isFree = [&](KRVECTOR3 point) { return CountAround(boxes, point) == 0; };

		const std::vector<Outline> outlines = TraceFreeGround(boxes, isFree);
		for (int i = 0; i < 300; ++i)
		{
			const KRVECTOR3 point = TransformPoint(onGrid(19) - KRVECTOR3{10, 10}, turn);
			ASSERT_EQ(CountAround(outlines, point) % 2 == 0, isFree(point)) << "seed " << seed;
		}
	}
}

TEST(OutlineIndex, SeesWhatATestOfEveryEdgeSees)
{
	Dice dice(7);
	std::vector<OutlineEdge> edges;
	for (int box = 0; box < 80; ++box)
		for (const Outline outline = dice.TurnedBlock({0, 0}, {3000, 1500}); const size_t side : {0, 1, 2, 3})
			edges.push_back(GetEdge(outline, side));
	const OutlineIndex index(edges);

	for (int eyes = 0; eyes < 100; ++eyes)
	{
		const KRVECTOR3 eye = dice.Within({-300, -300}, {3300, 1800});
		const Horizon horizon(index, eye);
		for (int i = 0; i < 200; ++i)
		{
			KRVECTOR3 point = eye + dice.Within({-700, -700}, {700, 700});
			if (i % 10 < 2)
				(i % 2 ? point.x : point.y) = i % 2 ? eye.x : eye.y;
			const bool crossed =
			    std::ranges::any_of(edges, [&](const OutlineEdge &edge) { return SegmentsMeet(eye, point, edge); });
			ASSERT_EQ(horizon.Sees(point), !crossed);
		}
	}
}

TEST(ObstacleSpace, MergesWhatOverlapsOnOneFloorAndDropsWhatLiesOutside)
{
	const struct
	{
		const char *what;
		std::vector<std::pair<Outline, float>> things; // with their heights
		int32_t merges;
		size_t obstacles; // with the boundary
	} CASES[] = {
	    {"crossing", {{Block({100, 100}, {200, 200}), 0}, {Block({150, 150}, {250, 250}), 0}}, 1, 2},
	    {"wall to wall", {{Block({100, 100}, {200, 200}), 0}, {Block({200, 100}, {300, 200}), 0}}, 1, 2},
	    {"one above the other", {{Block({100, 100}, {200, 200}), 0}, {Block({150, 150}, {250, 250}), 40}}, 0, 3},
	    {"into the boundary", {{Block({-50, 100}, {200, 200}), 0}}, 1, 1},
	    {"across the floor", {{Block({-50, 100}, {550, 200}), 0}}, 1, 2},
	    {"outside", {{Block({600, 100}, {700, 200}), 0}}, 0, 1},
	};
	for (const auto &each : CASES)
	{
		SCOPED_TRACE(each.what);
		ObstacleSpace space(0, "floor");
		space.AddObstacle(std::make_unique<Obstacle>("room", Around({0, 0}, {500, 500}), 0));
		for (const auto &[outline, height] : each.things)
			space.AddObstacle(std::make_unique<Obstacle>("thing", outline, height));
		const auto survey = [&]
		{
			std::vector<bool> blocked;
			for (float x = -25; x < 800; x += 50)
				for (float y = -25; y < 600; y += 50)
					blocked.push_back(space.PointInsideAnyObstacle({x, y}));
			return blocked;
		};

		const std::vector<bool> before = survey();
		EXPECT_EQ(space.MergeAllOverlappingObstacles(), each.merges);
		EXPECT_EQ(space.GetObstacles().size(), each.obstacles);
		EXPECT_EQ(survey(), before);
	}
}
