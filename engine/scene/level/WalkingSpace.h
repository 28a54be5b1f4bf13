#pragma once

#include "engine/foundation/KRTypes.h"

#include <cstdint>

class KRSceneContainer;
class Node;

// What a scene knows of an obstacle space, one floor of the AI's map. The game's ObstacleSpace derives from it.
class WalkingSpace
{
public:
	WalkingSpace() = default;
	WalkingSpace(const WalkingSpace &) = delete;
	WalkingSpace &operator=(const WalkingSpace &) = delete;
	virtual ~WalkingSpace() { SetScene(nullptr); }

	void SetScene(KRSceneContainer *scene); // from the old scene's list to the end of the new one's
	KRSceneContainer *GetScene() const { return m_pScene; }

	virtual int32_t GetID() const = 0;
	virtual const char *GetName() const = 0;
	virtual float GetFloorHeight() const = 0;
	virtual bool IsInReach(KRVECTOR3 point) const = 0; // seen from above, nearer to its centre than its radius
	virtual bool PointInsideSpace(KRVECTOR3 point) const = 0;
	virtual void PlaceObstacles(const KRMATRIX &sceneMatrix) = 0; // the scene has moved
	virtual void Render() const = 0;                              // its lines, while a script has asked to see them

private:
	KRSceneContainer *m_pScene = nullptr; // which lets go of its spaces before it dies
};

// Who owns the spaces: the game's ObstacleManager.
class WalkingSpaceOwner
{
public:
	virtual WalkingSpace *FindSpace(int32_t id) = 0; // null when there is none
	virtual void ReleaseObstacleSpace(int32_t id) = 0;
	// Builds obstacles from a mesh and files them into the scene's space of that height, or into a new one.
	virtual bool AddObstaclesFromMesh(KRSceneContainer &scene, const char *mesh) = 0;
	// Joins the floors at its two ends. False when one has none, and outside the editor.
	virtual bool AddLadder(Node &ladder, KRVECTOR3 bottom, KRVECTOR3 top) = 0;

protected:
	~WalkingSpaceOwner() = default;
};

inline WalkingSpaceOwner *gWalkingSpaceOwner = nullptr; // while there is one
