#pragma once

#include "engine/foundation/KRMath.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "game/flow/HalvecsViewPort.h"
#include "tests/GameFixture.h"

#include <list>

// The whole program with a level that is built in memory, and a clock wound by hand. Nothing is drawn unless a test
// asks for it. The level begins as one scene, "field", whose floor lies at height 0 all around the origin.
//
//     TestScene scene;
//     scene.AddWall({-100, 200, 0}, {100, 210, 120});
//     auto &door = scene.Add<DoorNode>("door1", {0, 100, 0});
//     scene.Run(1.5f);
class TestScene : public NewPlayer, FreshStart
{
public:
	static constexpr float HALF_WIDTH = 4000, HEIGHT = 1000; // of the field
	static constexpr char MATERIAL[] = "concrete";

	enum Start
	{
		WITH_FIELD,
		EMPTY
	};
	explicit TestScene(Start start = WITH_FIELD);

	// The level. Boxes are given by their lowest and their highest corner; without a scene, the first is meant.
	static KRLevelContainer &GetLevel() { return gEnvironment->GetLevel(); }
	static KRSceneContainer &GetScene() { return *GetLevel().GetSceneAt(0); }
	// It has a floor and no walls. The camera starts in the first.
	KRSceneContainer &AddScene(const char *name, KRVECTOR3 lowest, KRVECTOR3 highest, const char *material = MATERIAL);
	void AddWall(KRVECTOR3 lowest, KRVECTOR3 highest, KRSceneContainer *scene = nullptr,
	             const char *material = MATERIAL); // a solid block
	// A pair of portals in a box that is flat along one axis. The first scene lies on the lower side of that axis.
	void AddDoorway(KRSceneContainer &lower, KRSceneContainer &higher, KRVECTOR3 lowest, KRVECTOR3 highest);

	// Nodes, which their scene then owns
	template <class Class>
	Class &Add(const char *name, KRVECTOR3 position = {}, KRSceneContainer *scene = nullptr)
	{
		auto *node = new Class;
		Place(*node, name, position, scene);
		return *node;
	}
	Node &AddFromScript(const char *script, const char *name, KRVECTOR3 position = {}); // an asset of kind "nod"
	void PutAsset(const char *kind, const char *name, std::string bytes);               // in place of the disc's own

	// Time and scripts
	void Step(); // one frame of a sixtieth of a second
	void Run(float seconds);
	template <class Condition>
	bool RunUntil(Condition condition, float seconds) // false when the time ran out
	{
		for (int frames = ToSInt32(seconds * 60); frames > 0 && !condition(); --frames)
			Step();
		return condition();
	}
	static void Command(const std::string &line) { gCommander->ParseCommandLine(line.c_str()); } // at once

	// The picture
	HalvecsViewPort &GetView() const;
	void Look(KRVECTOR3 from, KRVECTOR3 at, KRSceneContainer *scene = nullptr); // with the free camera
	void Draw();                                                                // for GXPeekPixel, and no time passes

private:
	static void Place(Node &node, const char *name, KRVECTOR3 position, KRSceneContainer *scene);

	std::list<std::string> m_Assets; // outlive the application
	int64_t m_nFrames = 0;

public:
	HalvecsApp app;
};
