/*
 * Turns the boundary loops of a flat mesh into obstacles and adds them to the floor at the
 * matching height. Triangle sides without a neighbour become directed edges, which are chained
 * into closed loops; each loop becomes an obstacle, and the outer edges of the sheet are then
 * discarded. The result goes into an existing space of nearly the same height, or into a new one.
 */
#include "game/ai/navigation/ObstacleManager.h"

#include "engine/foundation/KRMath.h"
#include "engine/mesh/Mesh.h"
#include "engine/mesh/MeshRef.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "game/ai/navigation/ObstacleSpace.h"

#include <algorithm>
#include <map>

// A modeller draws a floor plan as a flat sheet. Its boundaries are the outlines; the one around all others is only the
// edge of the sheet.

namespace
{
using BoundaryEdges = std::multimap<uint16_t, uint16_t>; // from a vertex to the next

BoundaryEdges FindBoundaryEdges(const MeshSurface &surface)
{
	// An edge keeps the direction in which its triangle runs, so that the edges of a loop join end
	// to start. A triangle 4, 7, 9 with a boundary at corner 2 adds the edge from 9 to 4.
	BoundaryEdges edges;
	for (size_t triangle = 0; triangle < surface.triangles.size(); ++triangle)
		for (int corner = 0; corner < 3; ++corner)
			if (surface.neighbours[triangle][corner] == MeshSurface::BOUNDARY)
				edges.emplace(surface.triangles[triangle][corner], surface.triangles[triangle][(corner + 1) % 3]);
	return edges;
}

// Takes the loop of the lowest vertex out of the edges. It is empty when it does not close.
Outline ReadClosedVertexLoop(BoundaryEdges &edges, const MeshSurface &surface)
{
	const uint16_t start = edges.begin()->first;
	Outline loop;
	for (auto edge = edges.begin(); edge != edges.end();)
	{
		const auto [from, to] = *edge;
		// Edges are used up even if the loop turns out not to close, so the caller, which goes on
		// until none are left, comes to an end.
		edges.erase(edge);
		loop.push_back(surface.positions[from]);
		if (to == start)
			return loop;
		edge = edges.find(to);
	}
	return {};
}

// False when no outline is the edge of a sheet.
bool RemoveSheetEdges(Obstacles &obstacles)
{
	const auto enclosesAll = [&](const auto &outer)
	{
		return std::ranges::all_of(obstacles, [&](const auto &inner)
		                           { return inner == outer || inner->IsEnclosedByObstacle(*outer); });
	};
	// A lone outline encloses all the others trivially. Without the size test it would be taken
	// for the sheet and nothing would be left.
	if (const auto sheet = std::ranges::find_if(obstacles, enclosesAll);
	    obstacles.size() > 1 && sheet != obstacles.end())
	{
		obstacles.erase(sheet);
		return true;
	}

	// With several sheets no outline encloses all the rest, so each one that encloses an inverted
	// outline counts as an edge. They are collected first, since erasing at once would disturb the
	// loops and the later comparisons.
	std::vector<const Obstacle *> sheets;
	for (const auto &outer : obstacles)
		for (const auto &inner : obstacles)
			if (inner != outer && inner->IsInverted() && inner->IsEnclosedByObstacle(*outer))
				sheets.push_back(outer.get());
	return std::erase_if(obstacles, [&](const auto &obstacle) { return std::ranges::count(sheets, obstacle.get()); }) >
	       0;
}
} // namespace

Obstacles ObstacleManager::CreateObstaclesFromMesh(const char *name) const
{
	const MeshRef mesh = gEditor ? MeshRef(name) : MeshRef();
	if (!mesh)
		return {};
	const MeshSurface surface = mesh->BuildSurface();
	Obstacles obstacles;
	for (BoundaryEdges edges = FindBoundaryEdges(surface); !edges.empty();)
		if (const Outline loop = ReadClosedVertexLoop(edges, surface); !loop.empty())
			obstacles.push_back(std::make_unique<Obstacle>(name, loop, std::ranges::min(loop, {}, &KRVECTOR3::z).z));
	// Without a sheet edge the whole mesh is refused, and AddObstaclesFromMesh returns false.
	return RemoveSheetEdges(obstacles) ? std::move(obstacles) : Obstacles();
}

bool ObstacleManager::AddObstaclesFromMesh(KRSceneContainer &scene, const char *mesh)
{
	Obstacles obstacles = CreateObstaclesFromMesh(mesh);
	if (obstacles.empty())
		return false;

	// Read before the obstacles are moved away below. The scene's transform is not set on them
	// yet, so its height is added here: an outline at 2 in a scene at 30 looks for a floor near
	// 32.
	const float height = obstacles[0]->GetWorldHeight() + scene.GetMatrix().GetPos().z;
	const auto floor = std::ranges::find_if(scene.GetObstacleSpaces(), [&](const WalkingSpace *space)
	                                        { return std::abs(space->GetFloorHeight() - height) < SAME_FLOOR_HEIGHT; });
	ObstacleSpace *space =
	    GetSpace(floor != scene.GetObstacleSpaces().end() ? (*floor)->GetID() : CreateNewObstacleSpace(mesh));
	if (!space)
		return false;
	space->SetObstacleTransform(space->AddObstacles(std::move(obstacles)), scene.GetMatrix());
	space->SetScene(&scene);
	return true;
}
