#pragma once

#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/navigation/tests/FloorPlans.h"
#include "tests/TestScene.h"

#include <functional>
#include <utility>

class DoorwayNode;

// A test's level with the editor flag set, in which the AI's ground and points are laid out by hand.
class EditorScene : public TestScene
{
public:
	EditorScene();
	~EditorScene();

	// The first outline is its boundary. It gets nodes for the scene's portals.
	static int32_t AddSpace(const std::vector<Outline> &outlines, float height = 0, KRSceneContainer *scene = nullptr);
	// Shut, in a wall that runs along y, with its sill's middle at the place
	DoorwayNode &AddDoor(const char *name, KRVECTOR3 place, float width = 48);

	static std::string Save(const std::function<void(KRFile &file)> &write);
	template <class Owner>
	static void Load(Owner &manager, const std::string &contents) // of its section, in the game
	{
		KRFile file;
		file.Open(contents.data(), contents.size(), "rb", "test.scn");
		const bool editor = std::exchange(gEditor, false);
		manager.Cleanup();
		manager.LoadScenario(file);
		gEditor = editor;
	}
};

// As a walker gets it, point by point: from the start to the destination. Empty when there is no way.
std::vector<AStarPathPoint> FindPath(KRVECTOR3 start, int32_t startSpace, KRVECTOR3 destination,
                                     int32_t destinationSpace, uint32_t flags = 0);
float GetLength(const std::vector<AStarPathPoint> &path); // seen from above
std::string CatchComplaints(const std::function<void()> &work);
