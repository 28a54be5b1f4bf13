/*
 * Lets a test lay out navigation spaces and doors by hand, save them, and walk paths through them.
 * The global editor flag is set when an EditorScene begins and cleared when it ends. AddSpace
 * fills the global obstacle manager, and FindPath then asks that same manager for a way, one point
 * at a time.
 */
#include "tests/EditorScene.h"

#include "engine/foundation/Complaint.h"
#include "engine/scene/level/PortalNode.h"
#include "game/ai/navigation/ObstacleSpace.h"
#include "game/ai/places/DoorwayNode.h"

EditorScene::EditorScene()
{
	gEditor = true;
}

// Markers need their managers when they go.
EditorScene::~EditorScene()
{
	GetLevel().RemoveAllSceneContainers();
	gEditor = false;
}

int32_t EditorScene::AddSpace(const std::vector<Outline> &outlines, float height, KRSceneContainer *scene)
{
	scene = scene ? scene : &GetScene();
	// The number of spaces the scene already lists tells their names apart: with one listed, the
	// next in "yard" is "yard1".
	const std::string name = scene->GetResourceName() + std::to_string(scene->GetObstacleSpaces().size());
	ObstacleSpace &space = *gObstacleManager->GetSpace(gObstacleManager->CreateNewObstacleSpace(name.c_str()));
	space.SetScene(scene);
	for (const Outline &outline : outlines)
		space.AddObstacle(std::make_unique<Obstacle>(name, outline, height));
	// Portals are tied to obstacle 0, the boundary, so a scene with portals needs at least one
	// outline.
	for (PortalNode *portal : scene->GetPortals())
		space.AddPortalNodeToObstacle(*portal, space.GetObstacles()[0]->GetIndex());
	return space.GetID();
}

DoorwayNode &EditorScene::AddDoor(const char *name, KRVECTOR3 place, float width)
{
	// The node stands half a width further along y than the place: a width of 48 moves it by 24
	// and stretches it to 18.
	auto &doorway = Add<DoorwayNode>(name, place + KRVECTOR3{0, width / 2, 0});
	doorway.Stretch({width - 30, 24, 0});
	Chunks chunks = Chunks::Setting("door", "90,1,1,0");
	doorway.ListChunks(chunks);
	doorway.FinishLoading();
	return doorway;
}

std::string EditorScene::Save(const std::function<void(KRFile &)> &write)
{
	KRFile file("/tmp/section", "wb");
	write(file);
	EXPECT_TRUE(file.Close() && file.Open("/tmp/section", "rb"));
	std::string bytes(file.Size(), 0);
	file.Read(bytes.data(), 1, bytes.size());
	return bytes;
}

std::vector<AStarPathPoint> FindPath(KRVECTOR3 start, int32_t startSpace, KRVECTOR3 destination,
                                     int32_t destinationSpace, uint32_t flags)
{
	std::vector<AStarPathPoint> path = {{nullptr, start, startSpace}};
	int32_t index = NO_PATH_INDEX;
	do
	{
		// A copy, because emplace_back below may move the vector's storage and leave a reference
		// dangling. The index is carried from round to round, and the walk ends at the destination
		// only when no cost is left.
		const AStarPathPoint here = path.back();
		if (!gObstacleManager->GetPathAroundObstacles(path.emplace_back(), here.position, destination, here.space,
		                                              destinationSpace, flags, &index))
			return {};
	} while (path.back().position != destination || path.back().cost > 0);
	path.back().space = destinationSpace;
	return path;
}

float GetLength(const std::vector<AStarPathPoint> &path)
{
	// Points at (0, 0), (3, 4) and (3, 10) give 5 + 6 = 11; an empty path or a single point gives
	// 0.
	float length = 0;
	for (size_t i = 1; i < path.size(); ++i)
		length += Length(Flat(path[i].position - path[i - 1].position));
	return length;
}

std::string CatchComplaints(const std::function<void()> &work)
{
	ForgetComplaints();
	// Gtest allows one capture of standard error at a time, so the work must not start its own.
	testing::internal::CaptureStderr();
	work();
	return testing::internal::GetCapturedStderr();
}
