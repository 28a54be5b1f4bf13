#pragma once

#include "engine/foundation/KRMath.h"

class KRSceneContainer;
class Node;

// What the player's eye rests on. He is asked once; then it goes with his order, through the team to each brain.
struct LookedAt
{
	KRVECTOR3 vPoint;                   // of a character: his position
	KRSceneContainer *pScene = nullptr; // these two are borrowed: use them at once
	Node *pNode = nullptr;              // null for terrain
	KRVECTOR3 vNormal = WORLD_UP;       // of the surface
};
