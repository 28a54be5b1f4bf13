#include "game/ai/navigation/ObstacleManager.h"

#include "engine/foundation/KRMath.h"
#include "engine/render/RenderUtility.h"
#include "game/ai/navigation/ObstacleSpace.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr uint32_t HIDDEN_BY_WALLS = 0x80008;

constexpr uint32_t OUTLINE_COLOR = 0xFF3020FF;
constexpr uint32_t SIGHT_COLOR = 0x3070FFFF;
constexpr uint32_t PORTAL_COLOR = 0xFFE000FF;
constexpr uint32_t PATH_COLOR = 0x00FF40FF;
constexpr float TICK_LENGTH = 8;
constexpr float PATH_LIFT = 10; // above the lines of sight that it follows
constexpr float POINT_RADIUS = 3;

void DrawLines(const std::vector<KRVECTOR3> &ends, uint32_t color, uint32_t flags)
{
	if (!ends.empty())
		gRenderUtility->DrawLineList(ends.size(), ends.data(), color, flags);
}
} // namespace

void ObstacleSpace::Render() const
{
	gObstacleManager->RenderSpace(*this);
}

void ObstacleManager::RenderSpace(const ObstacleSpace &space) const
{
	if (m_Draw.path)
		RenderPath(space);
	if (!m_Draw.spaces && !m_Draw.seeThrough)
		return;
	const uint32_t flags = m_Draw.seeThrough ? RenderUtility::THROUGH_EVERYTHING : HIDDEN_BY_WALLS;
	if (space.m_bShowVisibility)
		RenderGraph(space, flags);
	if (space.m_bShowOutline)
		RenderOutlines(space, flags);
}

void ObstacleManager::RenderOutlines(const ObstacleSpace &space, uint32_t flags) const
{
	std::vector<KRVECTOR3> ends;
	for (const auto &obstacle : space.GetObstacles())
		for (size_t i = 0; i < obstacle->GetVertices().size(); ++i)
		{
			const OutlineEdge edge = obstacle->GetFacingEdge(i);
			const KRVECTOR3 middle = Lerp(edge.from, edge.to, 0.5f);
			ends.insert(ends.end(), {edge.from, edge.to});
			if (m_Draw.edges)
				ends.insert(ends.end(), {middle, middle + RightOf(edge) * TICK_LENGTH});
		}
	for (KRVECTOR3 &end : ends)
		end = AboveFloor(end, space.GetID());
	DrawLines(ends, OUTLINE_COLOR, flags);
}

void ObstacleManager::RenderGraph(const ObstacleSpace &space, uint32_t flags) const
{
	const auto place = [this](const AStarNode &node) { return AboveFloor(node.lookout, node.space); };
	std::vector<KRVECTOR3> sights, crossings;
	for (const AStarNode *node : space.GetNodes())
	{
		for (const AStarNode *neighbour : node->neighbours)
			sights.insert(sights.end(), {place(*node), Lerp(place(*node), place(*neighbour), 0.5f)}); // each its half
		if (const AStarNode *partner = node->GetPartner())
		{
			crossings.insert(crossings.end(), {place(*node), place(*partner)});
			gRenderUtility->DrawSphere(place(*node), POINT_RADIUS, PORTAL_COLOR, flags);
		}
	}
	DrawLines(sights, SIGHT_COLOR, flags);
	DrawLines(crossings, PORTAL_COLOR, flags);
}

// The whole path is drawn with each space that it touches, so that it shows while any of them is seen.
void ObstacleManager::RenderPath(const ObstacleSpace &space) const
{
	const std::vector<AStarPathPoint> &points = m_aPaths[0].points;
	if (std::ranges::count(points, space.GetID(), &AStarPathPoint::space) == 0)
		return;
	std::vector<KRVECTOR3> ends;
	KRVECTOR3 before = points[0].position + WORLD_UP * PATH_LIFT;
	for (const AStarPathPoint &point : points)
	{
		const KRVECTOR3 place = point.position + WORLD_UP * PATH_LIFT;
		ends.insert(ends.end(), {std::exchange(before, place), place});
		gRenderUtility->DrawSphere(place, POINT_RADIUS, PATH_COLOR, RenderUtility::THROUGH_EVERYTHING);
	}
	DrawLines(ends, PATH_COLOR, RenderUtility::THROUGH_EVERYTHING);
}
