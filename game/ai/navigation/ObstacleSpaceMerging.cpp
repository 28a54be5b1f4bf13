/*
 * Fuses obstacles that overlap on a floor into new ones with a common outline, then drops the
 * things that no boundary holds. Each pair is traced first, and only a usable result replaces the
 * two, whose portal nodes pass to the replacement. Every erasure also clears the visibility links,
 * so the graph has to be generated after merging.
 */
#include "game/ai/navigation/ObstacleSpace.h"

#include "engine/foundation/KRMath.h"
#include "game/ai/navigation/OutlineTracer.h"

#include <algorithm>
#include <iterator>

namespace
{
constexpr size_t LONGEST_NAME = 126;

bool Overlap(const Obstacle &a, const Obstacle &b)
{
	return std::abs(a.GetWorldHeight() - b.GetWorldHeight()) < SAME_FLOOR_HEIGHT && a.IntersectsObstacle(b);
}

bool LeavesFree(const Obstacle &obstacle, KRVECTOR3 point)
{
	// Free means inside a boundary, but outside an ordinary obstacle.
	return obstacle.PointInsideObstacle(point) == obstacle.IsInverted();
}

// Two things become one, and a yard that they enclose between them is part of it. A thing that cuts into the boundary
// leaves one boundary or more.
std::vector<Outline> TraceUnion(const Obstacle &a, const Obstacle &b)
{
	std::vector<Outline> outlines = TraceFreeGround({a.GetVertices(), b.GetVertices()}, [&](KRVECTOR3 point)
	                                                { return LeavesFree(a, point) && LeavesFree(b, point); });
	const bool boundary = a.IsInverted() || b.IsInverted();
	const size_t traced = outlines.size();
	// A negative area marks an outline around free ground. Two things keep only positive ones,
	// which drops enclosed yards, and must leave exactly one. With a boundary, a positive outline
	// means the thing stands clear of it, and the merge is refused.
	std::erase_if(outlines, [&](const Outline &outline) { return (GetSignedArea(outline) < 0) != boundary; });
	if (boundary ? outlines.size() != traced : outlines.size() != 1) // they only touch
		return {};
	return outlines;
}
} // namespace

int32_t ObstacleSpace::MergeAllOverlappingObstacles()
{
	// What a merge makes joins the end of the list, and so gets its own turn.
	int32_t merges = 0;
	for (size_t later = 1; later < m_aObstacles.size(); ++later)
		for (size_t earlier = 0; earlier < later; ++earlier)
		{
			Obstacle &a = *m_aObstacles[earlier], &b = *m_aObstacles[later];
			if (Overlap(a, b) && MergeTwoObstacles(a, b))
			{
				++merges;
				// Both old entries are gone, so the first untested one has moved down by two.
				// After merging 2 and 5, old entry 6 is at 4: 5 - 2 = 3, and the loop's increment
				// gives 4.
				later -= std::min<size_t>(later, 2);
				break;
			}
		}

	// Runs backwards because erasing shifts the later entries. Without any boundary, all things
	// go.
	for (size_t i = m_aObstacles.size(); i-- > 0;)
	{
		const Obstacle &thing = *m_aObstacles[i];
		const auto holdsIt = [&](const auto &boundary)
		{
			return boundary->IsInverted() &&
			       (boundary->PointInsideObstacle(thing.GetVertices()[0]) || thing.IntersectsObstacle(*boundary));
		};
		if (!thing.IsInverted() && (thing.GetVertices().empty() || std::ranges::none_of(m_aObstacles, holdsIt)))
			EraseObstacle(thing);
	}
	return merges;
}

bool ObstacleSpace::MergeTwoObstacles(Obstacle &a, Obstacle &b)
{
	if ((a.IsInverted() && b.IsInverted()) || a.IsMirrored() || b.IsMirrored())
		return false;
	const std::vector<Outline> outlines = TraceUnion(a, b);
	if (outlines.empty())
		return false;

	for (const Outline &outline : outlines)
	{
		auto merged = std::make_unique<Obstacle>((a.GetName() + b.GetName()).substr(0, LONGEST_NAME), outline,
		                                         std::min(a.GetWorldHeight(), b.GetWorldHeight()));
		merged->m_bMerged = true;
		merged->EliminateTinyEdges();
		// The obstacles are held by pointer, so a and b stay valid while the list grows.
		AddObstacle(std::move(merged));
	}
	Obstacle &heir = *m_aObstacles.back();
	for (Obstacle *gone : {&a, &b})
	{
		std::ranges::move(gone->m_aPortals, std::back_inserter(heir.m_aPortals));
		// The moved-from pointers are null, and EraseObstacle walks all portal nodes to clear
		// their links, so they must go first.
		gone->m_aPortals.clear();
		EraseObstacle(*gone);
	}
	// Numbered once more under its own index, now that it holds the adopted portal nodes.
	heir.Number(m_nID, heir.GetIndex());
	return true;
}

// Takes out this one obstacle by address, unlike ReleaseObstacle, which removes its whole mesh.
void ObstacleSpace::EraseObstacle(const Obstacle &obstacle)
{
	DeleteVisibilityInfo(); // which names the nodes that go
	std::erase_if(m_aObstacles, [&](const auto &other) { return other.get() == &obstacle; });
	CalculateBoundingInfo();
}
