/*
 * Builds the tree once from a list of triangles. The constructor leaves out what has no usable
 * area, gives the rest a box each and hands these items to the Builder. Its Fill writes the box
 * around its items into the slot that the caller made, then ends in a leaf or appends a pair of
 * children and calls itself for both halves. Items are reordered in place, and triangles are
 * copied leaf by leaf, so that each leaf is one unbroken run in m_aTriangles.
 */
#include "engine/collision/TriangleTree.h"

#include <algorithm>
#include <cfloat>

namespace
{
constexpr size_t LEAF_TRIANGLES = 4;
constexpr int BINS = 16;
constexpr float PADDING = 0.01f; // units; more than a walk's rounding, so that it misses no flat box

struct Bounds
{
	void Grow(const Bounds &other)
	{
		for (int axis = 0; axis < 3; ++axis)
		{
			lowest[axis] = std::min(lowest[axis], other.lowest[axis]);
			highest[axis] = std::max(highest[axis], other.highest[axis]);
		}
	}
	void Grow(KRVECTOR3 point) { Grow({{point.x, point.y, point.z}, {point.x, point.y, point.z}}); }
	float Size(int axis) const { return highest[axis] - lowest[axis]; }
	// Halved before adding, so that two huge coordinates do not overflow in their sum.
	float Middle(int axis) const { return lowest[axis] / 2 + highest[axis] / 2; }
	float HalfArea() const { return Size(0) * Size(1) + Size(1) * Size(2) + Size(2) * Size(0); }

	// Inside out, so that the first Grow takes the other's limits as they are.
	float lowest[3] = {FLT_MAX, FLT_MAX, FLT_MAX}, highest[3] = {-FLT_MAX, -FLT_MAX, -FLT_MAX};
};

struct Item
{
	Bounds bounds;
	uint32_t number;
};

// Some triangles, as the heuristic sees them: a sweep meets a box about as often as its surface is large.
struct Group
{
	void Add(const Group &other)
	{
		bounds.Grow(other.bounds);
		count += other.count;
	}
	// Not for an empty group: 0 times the infinite area of its inside-out box is no number.
	float Cost() const { return count * bounds.HalfArea(); }

	Bounds bounds;
	uint32_t count = 0;
};

int BinOf(const Item &item, const Bounds &all, int axis)
{
	// A box without width gives 0 / 0 here, which fails the comparison below and lands in bin 0. A
	// share of 1 would be bin 16 and is held to 15.
	const float share = (item.bounds.Middle(axis) - all.lowest[axis]) / all.Size(axis);
	return share > 0 ? std::min(static_cast<int>(share * BINS), BINS - 1) : 0;
}

// Brings the items of one side to the front and answers their count; 0 when no plane divides them.
size_t SplitBySurface(std::span<Item> items, const Bounds &all)
{
	float bestCost = FLT_MAX;
	int bestAxis = -1, bestBin = 0;
	for (int axis = 0; axis < 3; ++axis)
	{
		// The extra place in `above` stays empty, so that the sum from the top down has something
		// to start from.
		Group bins[BINS], above[BINS + 1], below;
		for (const Item &item : items)
			bins[BinOf(item, all, axis)].Add({item.bounds, 1});
		for (int bin = BINS - 1; bin > 0; --bin)
		{
			above[bin] = above[bin + 1];
			above[bin].Add(bins[bin]);
		}
		for (int bin = 1; bin < BINS; ++bin)
		{
			below.Add(bins[bin - 1]);
			// Counts are asked before costs, and the comparison is negated so that a cost that is
			// no number is passed over too.
			if (below.count == 0 || above[bin].count == 0 || !(below.Cost() + above[bin].Cost() < bestCost))
				continue;
			bestCost = below.Cost() + above[bin].Cost();
			bestAxis = axis;
			bestBin = bin;
		}
	}
	if (bestAxis < 0)
		return 0;
	// Must sort with the same bounds as the counting did; only then is neither side empty.
	const auto isBelow = [&](const Item &item) { return BinOf(item, all, bestAxis) < bestBin; };
	return std::partition(items.begin(), items.end(), isBelow) - items.begin();
}

KRVECTOR3 AreaVector(const CollisionTriangle &triangle)
{
	return Cross(triangle.b - triangle.a, triangle.c - triangle.a);
}
} // namespace

class TriangleTree::Builder
{
public:
	Builder(TriangleTree &tree, std::span<const CollisionTriangle> triangles) : m_Tree(tree), m_Triangles(triangles) {}

	void Fill(uint32_t boxes, int side, std::span<Item> items, int depth)
	{
		Bounds all;
		for (const Item &item : items)
			all.Grow(item.bounds);
		// Good only until emplace_back below, after which nothing may use it.
		Boxes &box = m_Tree.m_aBoxes[boxes];
		const auto set = [&](Four &bounds, int axis)
		{
			bounds[side] = all.lowest[axis] - PADDING;
			bounds[side + 2] = all.highest[axis] + PADDING;
		};
		set(box.x, 0);
		set(box.y, 1);
		set(box.z, 2);
		if (items.size() <= LEAF_TRIANGLES)
			return MakeLeaf(box, side, items);

		// Far down the rest is halved as it lies, which ends before the walks' stacks do.
		size_t split = depth < MAX_DEPTH / 2 ? SplitBySurface(items, all) : 0;
		// Fewer than 2^32 items are down to 4 after 30 halvings, so that a leaf lies at depth 62
		// at most.
		if (split == 0)
			split = items.size() / 2;
		// The count of this side stays 0, by which the walks know that `first` leads to children.
		const uint32_t children = box.first[side] = m_Tree.m_aBoxes.size();
		m_Tree.m_aBoxes.emplace_back(); // which may move the others
		Fill(children, 0, items.first(split), depth + 1);
		Fill(children, 1, items.subspan(split), depth + 1);
	}

private:
	void MakeLeaf(Boxes &box, int side, std::span<const Item> items)
	{
		box.first[side] = m_Tree.m_aTriangles.size();
		box.count[side] = items.size();
		for (const Item &item : items)
		{
			const CollisionTriangle &triangle = m_Triangles[item.number];
			m_Tree.m_aTriangles.push_back({triangle, Normalized(AreaVector(triangle)), item.number});
		}
	}

	TriangleTree &m_Tree;
	std::span<const CollisionTriangle> m_Triangles;
};

TriangleTree::TriangleTree(std::span<const CollisionTriangle> triangles)
{
	std::vector<Item> items;
	for (uint32_t number = 0; number < triangles.size(); ++number)
	{
		const CollisionTriangle &triangle = triangles[number];
		// Refuses infinite and barely representable lengths as well, from which no sound normal
		// would come.
		if (!std::isnormal(Length(AreaVector(triangle))))
			continue;
		items.push_back({{}, number});
		for (const KRVECTOR3 &corner : {triangle.a, triangle.b, triangle.c})
			items.back().bounds.Grow(corner);
	}
	if (items.empty())
		return;
	m_aTriangles.reserve(items.size());
	// The root uses side 0 only.
	m_aBoxes.resize(1);
	Builder(*this, triangles).Fill(0, 0, items, 0);
}
