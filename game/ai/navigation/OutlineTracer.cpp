#include "game/ai/navigation/OutlineTracer.h"

#include "engine/foundation/KRMath.h"

#include <algorithm>

// Every edge is cut wherever another one meets it. A piece then has the same ground beside it for all its length, so a
// look to each side tells whether it belongs to the border. The pieces that do are joined end to start.

namespace
{
constexpr float SAME_PLACE = 0.05f;   // points that are nearer than this are one
constexpr float LOOK_ASIDE = 0.02f;   // less than that, and far more than rounding moves a point of a large map
constexpr float SMALLEST_AREA = 1.0f; // below it an outline is a sliver that rounding has left

bool AreApart(const OutlineEdge &a, const OutlineEdge &b)
{
	return std::min(a.from.x, a.to.x) > std::max(b.from.x, b.to.x) + SAME_PLACE ||
	       std::min(b.from.x, b.to.x) > std::max(a.from.x, a.to.x) + SAME_PLACE ||
	       std::min(a.from.y, a.to.y) > std::max(b.from.y, b.to.y) + SAME_PLACE ||
	       std::min(b.from.y, b.to.y) > std::max(a.from.y, a.to.y) + SAME_PLACE;
}

// In the edge's order, with its two ends.
std::vector<KRVECTOR3> FindCuts(const OutlineEdge &edge, const std::vector<OutlineEdge> &edges)
{
	std::vector<KRVECTOR3> cuts = {edge.from, edge.to};
	const KRVECTOR3 right = RightOf(edge);
	for (const OutlineEdge &other : edges)
	{
		if (AreApart(edge, other))
			continue;
		const float from = Dot(other.from - edge.from, right);
		const float to = Dot(other.to - edge.from, right);
		if (std::abs(from) < SAME_PLACE)
			cuts.push_back(ClosestPointOnEdge(edge, other.from));
		else if (std::abs(to) >= SAME_PLACE && from * to < 0)
			cuts.push_back(ClosestPointOnEdge(edge, other.from + (other.to - other.from) * (from / (from - to))));
		if (std::abs(to) < SAME_PLACE)
			cuts.push_back(ClosestPointOnEdge(edge, other.to));
	}
	std::ranges::sort(cuts, {}, [&](KRVECTOR3 cut) { return Dot(cut - edge.from, edge.to - edge.from); });
	return cuts;
}

void AddOnce(std::vector<OutlineEdge> &border, const OutlineEdge &piece)
{
	const auto isSame = [&](const OutlineEdge &other) {
		return Vec3NearEqual(other.from, piece.from, 2 * SAME_PLACE) &&
		       Vec3NearEqual(other.to, piece.to, 2 * SAME_PLACE);
	};
	if (std::ranges::none_of(border, isSame))
		border.push_back(piece);
}

std::vector<OutlineEdge> FindBorder(const std::vector<OutlineEdge> &edges, const std::function<bool(KRVECTOR3)> &isFree)
{
	std::vector<OutlineEdge> border;
	for (const OutlineEdge &edge : edges)
	{
		const KRVECTOR3 aside = RightOf(edge) * LOOK_ASIDE;
		KRVECTOR3 from = edge.from;
		for (const KRVECTOR3 to : FindCuts(edge, edges))
		{
			if (Distance(from, to) < SAME_PLACE)
				continue;
			const KRVECTOR3 middle = (from + to) * 0.5f;
			const bool freeToTheRight = isFree(middle + aside);
			if (freeToTheRight != isFree(middle - aside))
				AddOnce(border, freeToTheRight ? OutlineEdge{from, to} : OutlineEdge{to, from});
			from = to;
		}
	}
	return border;
}

// Takes one loop out of the border. It goes on with the nearest piece, not with an equal one, so that it always closes.
// Where two corners touch it turns to the right, which keeps them shut.
Outline TakeLoop(std::vector<OutlineEdge> &border)
{
	const OutlineEdge first = border.back();
	Outline loop;
	for (OutlineEdge piece = first;;)
	{
		loop.push_back(piece.from);
		const KRVECTOR3 right = RightOf(piece);
		const auto next = std::ranges::min_element(border, {},
		                                           [&](const OutlineEdge &other)
		                                           {
			                                           const float gap = Distance(piece.to, other.from);
			                                           return gap > SAME_PLACE
			                                                      ? gap
			                                                      : -Dot(Normalized(other.to - other.from), right) - 1;
		                                           });
		piece = *next;
		border.erase(next);
		if (piece.from == first.from && piece.to == first.to)
			return loop;
	}
}

void RemoveStraightVertices(Outline &outline)
{
	for (size_t i = 0; i < outline.size() && outline.size() > 2;)
	{
		const size_t count = outline.size();
		const OutlineEdge shortcut = {outline[(i + count - 1) % count], outline[(i + 1) % count]};
		if (Distance(ClosestPointOnEdge(shortcut, outline[i]), outline[i]) < SAME_PLACE)
			outline.erase(outline.begin() + i);
		else
			++i;
	}
}
} // namespace

std::vector<Outline> TraceFreeGround(const std::vector<Outline> &shapes, const std::function<bool(KRVECTOR3)> &isFree)
{
	std::vector<OutlineEdge> edges;
	for (const Outline &shape : shapes)
		for (size_t i = 0; i < shape.size(); ++i)
			edges.push_back({Flat(GetEdge(shape, i).from), Flat(GetEdge(shape, i).to)});

	std::vector<Outline> outlines;
	for (std::vector<OutlineEdge> border = FindBorder(edges, isFree); !border.empty();)
	{
		Outline outline = TakeLoop(border);
		RemoveStraightVertices(outline);
		if (std::abs(GetSignedArea(outline)) >= SMALLEST_AREA)
			outlines.push_back(std::move(outline));
	}
	return outlines;
}
