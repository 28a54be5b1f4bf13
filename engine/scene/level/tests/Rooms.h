#pragma once

#include "engine/render/tests/RenderAssets.h"
#include "tests/TestScene.h"

// Three rooms in a row along +Y, "first", "second" and "third", with a door in the middle of each partition, and beside
// them "closed", to which no portal leads. Each room is 400 long, 200 wide and 120 high, and has a colour of its own.
struct Rooms : TestScene
{
	static constexpr GXColor RED = {200, 0, 0, 255}, GREEN = {0, 200, 0, 255}, BLUE = {0, 0, 200, 255};

	Rooms()
	    : TestScene(EMPTY), first(AddRoom("first", 0, 0, RED)), second(AddRoom("second", 0, 400, GREEN)),
	      third(AddRoom("third", 0, 800, BLUE)), closed(AddRoom("closed", 210, 400, {200, 200, 0, 255}))
	{
		AddWall({-100, -5, 0}, {100, 0, 120}, &first, "first");
		AddPartition(first, second, 400);
		AddPartition(second, third, 800);
		AddWall({-100, 1200, 0}, {100, 1205, 120}, &third, "third");
	}

	KRSceneContainer &AddRoom(const char *name, float x, float y, GXColor colour)
	{
		PutAsset("wtx", name, MakePlainTexture(colour));
		PutAsset("mtl", name, "Material 1\r\nOneTex\r\ndiffusemap 0 " + std::string(name) + "\r\n");
		KRSceneContainer &room = AddScene(name, {x - 100, y, 0}, {x + 100, y + 400, 120}, name);
		AddWall({x - 105, y, 0}, {x - 100, y + 400, 120}, &room, name);
		AddWall({x + 100, y, 0}, {x + 105, y + 400, 120}, &room, name);
		AddWall({x - 100, y, 120}, {x + 100, y + 400, 125}, &room, name);
		return room;
	}

	// Each room has its half of the wall. The door is 50 wide and 80 high.
	void AddPartition(KRSceneContainer &before, KRSceneContainer &behind, float y)
	{
		for (const auto &[room, from] : {std::pair(&before, y - 5), std::pair(&behind, y)})
		{
			const char *material = room->GetResourceName().c_str();
			AddWall({-100, from, 0}, {-25, from + 5, 120}, room, material);
			AddWall({25, from, 0}, {100, from + 5, 120}, room, material);
			AddWall({-25, from, 80}, {25, from + 5, 120}, room, material);
		}
		AddDoorway(before, behind, {-25, y, 0}, {25, y, 80});
	}

	KRSceneContainer &first, &second, &third, &closed;
};
