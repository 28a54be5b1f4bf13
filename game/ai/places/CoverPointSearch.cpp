/*
 * Finds cover for somebody at a given position, in stages: the points in spaces he can reach,
 * those he may take, those that pass the search's own tests, and of these the one with the lowest
 * score. The two flag-driven searches end in Award, which lifts the exclusion and makes an earlier
 * holder give up the point. No search enters the new claim; that is left to the caller. The
 * pointers returned lead into the manager's own table.
 */
#include "game/ai/places/CoverPointManager.h"

#include "engine/foundation/KRMath.h"
#include "engine/foundation/Random.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/characters/SkinnedCharacterNode.h"

#include <algorithm>

namespace
{
constexpr float OTHER_HEIGHT = 100; // a threat so much higher or lower needs cover that is made for it
constexpr float OVERWATCH_STEP = 30;
constexpr float POPPED_HEAD_STEP = 20;
constexpr size_t NEARBY_CANDIDATES = 10;

KRVECTOR3 GetRight(const CoverPoint &point)
{
	// For a point that faces along +y this is +x. It is shorter than one if the direction is
	// tilted up or down, and the steps to the side shrink with it.
	return Cross(point.direction, WORLD_UP);
}

bool IsWithinCone(const CoverPoint &point, KRVECTOR3 direction)
{
	// The cosine of 0.349 is about 0.94, which allows 20 degrees to either side. The given
	// direction must have length one, or the comparison means nothing.
	return Dot(Flat(point.direction), direction) > std::cos(CoverPoint::CONE_HALF_ANGLE);
}

// The least of the scores; the first of equals.
template <class Score>
CoverPoint *FindBest(std::span<CoverPoint *const> points, float limit, Score score)
{
	// The limit itself is excluded, and null comes back if no score lies below it.
	CoverPoint *best = nullptr;
	for (CoverPoint *point : points)
		if (const float value = score(*point); value < limit)
		{
			best = point;
			limit = value;
		}
	return best;
}

auto DistanceFrom(KRVECTOR3 position)
{
	// The position is captured by value, because the function returned outlives the parameter.
	return [position](const CoverPoint &point) { return Distance(point.position, position); };
}

template <class Test>
void KeepIf(std::vector<CoverPoint *> &points, Test passes)
{
	std::erase_if(points, [&](const CoverPoint *point) { return !passes(*point); });
}
} // namespace

// ---- One point

bool CoverPoint::IsOnSideOf(KRVECTOR3 soldier, KRVECTOR3 threat) const
{
	// Measured at the threat, the two directions must be less than 90 degrees apart. With the
	// threat at the origin and the soldier at (10, 0), a point at (3, 8) gives 30 and passes,
	// while one at (-2, 8) gives -20 and fails.
	return Dot(Flat(soldier - threat), Flat(position - threat)) > 0;
}

bool CoverPointManager::CanSelectCover(const CoverPoint &point, KRVECTOR3 requester, KRVECTOR3 threat)
{
	// A threat 150 higher calls for COVER_FROM_ABOVE; a difference of exactly 100 still counts as
	// level.
	const float height = threat.z - requester.z;
	const CoverFlag needed = height > OTHER_HEIGHT    ? COVER_FROM_ABOVE
	                         : height < -OTHER_HEIGHT ? COVER_FROM_BELOW
	                                                  : COVER_FROM_LEVEL;
	// Searches that have no threat to name pass the requester's own position as the threat, which
	// switches the height test off.
	if (requester != threat && !(point.flags & needed))
		return false;
	const SkinnedCharacterNode *occupant = point.occupant.Get();
	// The holder keeps the point on equal distance. So a soldier who searches from where he stands
	// is not offered the point he holds himself.
	return !occupant || Distance(occupant->GetPos(), point.position) > Distance(requester, point.position);
}

bool CoverPointManager::ThreatInCoverCone(const CoverPoint &point, KRVECTOR3 threat)
{
	// Measured from the apex, not from the point, so that a threat close by and a little to the
	// side still counts. Height is left out here; CanSelectCover judges it.
	return IsWithinCone(point, Normalized(Flat(threat - point.GetConeApex())));
}

float CoverPointManager::WeightByThreatsCovered(float score, const CoverPoint &point,
                                                std::span<const KRVECTOR3> threats)
{
	// Without threats the division below would be by zero.
	if (threats.empty())
		return score;
	const auto covered =
	    std::ranges::count_if(threats, [&](KRVECTOR3 threat) { return ThreatInCoverCone(point, threat); });
	// One covered threat leaves the score as it is. Of two threats, covering both gives 1 - 1/4 =
	// 0.75, so a distance of 100 counts as 75, and covering neither gives 1.25. The count is
	// signed, so none covered yields -1 and not a huge number.
	return score * (1 - static_cast<float>(covered - 1) / static_cast<float>(2 * threats.size()));
}

std::optional<KRVECTOR3> CoverPointManager::GetOverwatchPosition(const CoverPoint &point, bool preferRight)
{
	// The preference matters only if the point allows both sides: one that leans right only gives
	// the right side even when the left is preferred. Leaning comes before popping up.
	if (point.flags & COVER_LEAN_RIGHT && (preferRight || !(point.flags & COVER_LEAN_LEFT)))
		return point.position + GetRight(point) * OVERWATCH_STEP;
	if (point.flags & COVER_LEAN_LEFT)
		return point.position - GetRight(point) * OVERWATCH_STEP;
	return point.flags & COVER_POP_UP ? std::optional(point.position) : std::nullopt;
}

std::optional<KRVECTOR3> CoverPointManager::GetPoppedHeadPosition(const CoverPoint &point)
{
	if (!(point.flags & (COVER_POP_UP | COVER_LEAN_RIGHT | COVER_LEAN_LEFT)))
		return {};
	// Here popping up comes first, unlike in GetOverwatchPosition, and right wins over left if
	// both are set.
	const float side = point.flags & COVER_POP_UP ? 0 : point.flags & COVER_LEAN_RIGHT ? 1 : -1;
	return point.position + GetRight(point) * (side * POPPED_HEAD_STEP) + WORLD_UP * CoverPoint::EYE_HEIGHT;
}

// ---- Searches

std::vector<CoverPoint *> CoverPointManager::GetReachable(KRVECTOR3 position, const KRSceneContainer *scene,
                                                          bool allowLadder)
{
	std::vector<CoverPoint *> points;
	if (!scene)
		return points;
	const int32_t space = scene->GetObstacleSpaceID(position);
	// The list keeps the table's order, which settles ties in FindBest.
	for (CoverPoint &point : m_Points)
		if (point.IsUsed() &&
		    (point.space == space || gObstacleManager->SpaceAdjacentToSpace(point.space, space, !allowLadder, false)))
			points.push_back(&point);
	return points;
}

std::vector<CoverPoint *> CoverPointManager::GetSelectable(KRVECTOR3 position, const KRSceneContainer *scene,
                                                           KRVECTOR3 threat, uint32_t flags)
{
	std::vector<CoverPoint *> points = GetReachable(position, scene, flags & COVER_SEARCH_LADDERS);
	KeepIf(points,
	       [&](const CoverPoint &point)
	       {
		       // The two negations turn different bits, 0x100 and 0x20, into comparable truth
		       // values: both must be set or neither.
		       return !m_Shunned.contains(&point) && !(point.flags & COVER_SNIPER) == !(flags & COVER_SEARCH_SNIPER) &&
		              CanSelectCover(point, position, threat);
	       });
	return points;
}

CoverPoint *CoverPointManager::GetNearestCoverPoint(KRVECTOR3 position, const KRSceneContainer *scene)
{
	CoverPoint *nearest =
	    FindBest(GetSelectable(position, scene, position, COVER_SEARCH_LADDERS), FLT_MAX, DistanceFrom(position));
	// CanSelectCover also admits a point whose holder is farther away. This search does not pass
	// through Award and takes nothing from him, so it answers null and does not try the second
	// nearest.
	return nearest && !nearest->occupant ? nearest : nullptr;
}

CoverPoint *CoverPointManager::GetNearestCoverPointInCone(KRVECTOR3 position, const KRSceneContainer *scene,
                                                          KRVECTOR3 threat, KRVECTOR3 coneDirection, float maxDegrees,
                                                          float maxDistance)
{
	std::vector<CoverPoint *> points = GetSelectable(position, scene, threat, COVER_SEARCH_LADDERS);
	KeepIf(points,
	       [&](const CoverPoint &point)
	       {
		       // The vector runs from the point to the asker, so the points sought lie on the side
		       // opposite to coneDirection: with +x, a point at (-100, 0) from him has an angle of
		       // 0.
		       const KRVECTOR3 back = position - point.position;
		       // Stricter than ThreatInCoverCone: it is measured from the point itself, and a
		       // difference in height counts against it.
		       return Degrees(Vec3Angle(back, coneDirection)) < maxDegrees &&
		              IsWithinCone(point, Normalized(threat - point.position));
	       });
	return FindBest(points, maxDistance, DistanceFrom(position));
}

CoverPoint *CoverPointManager::GetNearbyCoverPoint(KRVECTOR3 position, const KRSceneContainer *scene,
                                                   KRVECTOR3 reference, float radius, KRVECTOR3 facing, uint32_t flags)
{
	const auto fromHim = DistanceFrom(position), fromReference = DistanceFrom(reference);
	// The position stands in for the threat, so the reference's height plays no part.
	std::vector<CoverPoint *> points = GetSelectable(position, scene, position, flags);
	KeepIf(points,
	       [&](const CoverPoint &point)
	       {
		       const bool isWithin = fromReference(point) < radius;
		       // Within and keep-away contradict each other: asked for together, they leave no
		       // point.
		       return &point != m_pExcluded && (!(flags & COVER_SEARCH_WITHIN) || isWithin) &&
		              (!(flags & COVER_SEARCH_KEEP_AWAY) || (!isWithin && point.IsOnSideOf(position, reference))) &&
		              (!(flags & COVER_SEARCH_PROTECTS) || ThreatInCoverCone(point, reference));
	       });
	// Sorted after the filtering, so that points that fail do not use up any of the ten places.
	std::ranges::stable_sort(points, {}, [&](const CoverPoint *point) { return fromHim(*point); });
	// Without the minimum a shorter list would be padded with null pointers, which the score would
	// follow.
	points.resize(std::min(points.size(), NEARBY_CANDIDATES));

	// The yardstick that brings luck and facing to the scale of a distance. Unless closer points
	// are asked for, it is the farthest candidate's distance, so that spread - distance below
	// cannot fall under zero.
	float spread = Distance(position, reference);
	if (!(flags & COVER_SEARCH_CLOSER))
	{
		spread = 0;
		for (const CoverPoint *point : points)
			spread = std::max(spread, fromReference(*point));
	}
	const auto score = [&](const CoverPoint &point)
	{
		const float luck = RandomShare(), distance = fromReference(point);
		// Hugging, with a spread of 100, a distance of 40 and a luck of 0.5, a point that faces
		// exactly as asked scores 40 + 100 * 0.5 = 90. One that faces the opposite way scores 40 +
		// 100 * 2.5 = 290.
		if (flags & COVER_SEARCH_WITHIN)
			return (flags & COVER_SEARCH_HUG ? distance : spread - distance) +
			       spread * (luck + 1 - Dot(facing, point.direction));
		// Multiplying by the distance favours points near the reference but leaves the choice to
		// chance.
		return flags & COVER_SEARCH_KEEP_AWAY && flags & COVER_SEARCH_CLOSER ? luck * distance : luck;
	};
	return Award(FindBest(points, FLT_MAX, score), flags);
}

CoverPoint *CoverPointManager::GetNearestCoverPointFromPosition(KRVECTOR3 position, const KRSceneContainer *scene,
                                                                KRVECTOR3 threat, uint32_t flags,
                                                                std::span<const KRVECTOR3> threats, KRVECTOR3 centre,
                                                                float radius)
{
	const auto isSafeFromAll = [&](const CoverPoint &point)
	{
		// An empty list of threats passes every point.
		return std::ranges::all_of(threats,
		                           [&](KRVECTOR3 other)
		                           {
			                           return point.IsOnSideOf(position, other) &&
			                                  (!(flags & COVER_SEARCH_KEEP_AWAY) ||
			                                   Distance(point.position, other) >= radius);
		                           });
	};
	const auto liesAsAsked = [&](const CoverPoint &point)
	{
		// Only one of the two flags is tested for each point: a closer one can fail by NOT_CLOSER,
		// any other by CLOSER. Equal distance counts as not closer.
		const bool isCloser = DistanceSquared(point.position, threat) < DistanceSquared(position, threat);
		const bool isBehind = Dot(Flat(threat - position), Flat(point.position - position)) < 0;
		return !(flags & (isCloser ? COVER_SEARCH_NOT_CLOSER : COVER_SEARCH_CLOSER)) &&
		       (!(flags & COVER_SEARCH_NEAR_CENTRE) || Distance(point.position, centre) < radius) &&
		       (!(flags & COVER_SEARCH_BEHIND) || isBehind);
	};

	// Here the real threat is passed, so its height decides which flag a point needs.
	std::vector<CoverPoint *> points = GetSelectable(position, scene, threat, flags);
	KeepIf(points,
	       [&](const CoverPoint &point)
	       {
		       return &point != m_pExcluded && point.IsOnSideOf(position, threat) && ThreatInCoverCone(point, threat) &&
		              liesAsAsked(point) && isSafeFromAll(point);
	       });
	// The main threat weighs in the score only if the caller also lists it among the threats.
	const auto score = [&](const CoverPoint &point)
	{ return WeightByThreatsCovered(Distance(position, point.position), point, threats); };
	return Award(FindBest(points, FLT_MAX, score), flags);
}

// The end of a search. Whoever had claimed the point is farther from it, and looks for another.
CoverPoint *CoverPointManager::Award(CoverPoint *point, uint32_t flags)
{
	// The exclusion is used up even when the search has found nothing.
	if (!(flags & COVER_SEARCH_KEEP_EXCLUDED))
		m_pExcluded = nullptr;
	if (SkinnedCharacterNode *occupant = point ? point->occupant.Get() : nullptr)
		occupant->UnselectCover();
	return point;
}
