#pragma once

#include "engine/foundation/KRTypes.h"

#include <cfloat>
#include <cstdint>
#include <optional>

class BaseMaterial;
class KRSceneContainer;
class Node;

// What a sweep asks for. A node or a triangle answers when its own flags share a bit with the sweep's mask.
enum SweepFlag : uint32_t
{
	SWEEP_PICKABLE = 0x1, // what every node starts with
	SWEEP_LADDERS = 0x2,
	SWEEP_PORTALS = 0x4,      // go on in the scene behind a portal
	SWEEP_SIGHT = 0x20000000, // what hides somebody: doors, smoke
	SWEEP_COLLIDEABLE = 0x40000000,
	SWEEP_SHOOTABLE = 0x80000000,
	SWEEP_SHOT = SWEEP_SHOOTABLE | SWEEP_PORTALS,
	SWEEP_EVERYTHING = 0xFFFFFFFF
};

// The point of a character that a line of sight aims at.
enum SightPoint : int32_t
{
	SIGHT_HEAD,
	SIGHT_ORIGIN,
	SIGHT_FOOT
};

constexpr float NO_CONTACT = FLT_MAX; // stands for the fraction of a sweep that has met nothing

// The nearest open doorway on a sweep's way. It stops nothing.
struct PassedDoorway
{
	Node *node = nullptr;
	float fraction = NO_CONTACT;
};

// A question: a sphere moves from a start along a displacement, and what does it touch first? With radius 0 it is a
// ray. Where that happens is told as a fraction of the displacement, 0..1.
struct Sweep
{
	// Whether a contact lies beyond the last portal. Before any portal, one at the very start counts too.
	bool Counts(float fraction) const { return fraction > minFraction || minFraction == 0; }

	KRVECTOR3 start, move;
	float radius = 0;
	uint32_t mask = 0;               // of SweepFlag
	const Node *ignore = nullptr;    // is not asked: whoever looks or shoots
	PassedDoorway *passed = nullptr; // is told of the doorway, for whoever asks
	float minFraction = 0;           // raised by each portal that the level's sweep goes through
};

// The answer: the first contact. Its pointers are borrowed, so read them at once.
struct TRIANGLE_COLLISION_DATA
{
	void TransformContact(const KRMATRIX &world); // from the space of a mesh or figure into the world
	BaseMaterial *GetHitMaterial() const;         // null when no triangle with a material was hit

	KRVECTOR3 normal{0, 0, 1}; // unit length, from the surface towards the sphere
	KRVECTOR3 point;           // on the surface
	float fraction = 0;
	Node *node = nullptr;              // null for terrain
	KRSceneContainer *scene = nullptr; // whose terrain was hit
	int32_t material = -1;             // the surface touched: a handle of the material manager, -1 for none
	int32_t part = -1;                 // the hit box, which is the bone's number; -1 for none
	int32_t contactCount = 1;          // the triangles that a sphere at rest touches
};

// Of several sweeps along one way keeps the nearest contact; of two alike, the first.
void KeepNearest(std::optional<TRIANGLE_COLLISION_DATA> &nearest,
                 const std::optional<TRIANGLE_COLLISION_DATA> &contact);

// Sweeps against simple solids. Starting inside one is a contact at once.

std::optional<TRIANGLE_COLLISION_DATA> CapsuleIntersectsSphere(const Sweep &sweep, KRVECTOR3 center,
                                                               float sphereRadius);
// As a ray, whatever the sweep's radius. The cylinder's axis is the Z axis of the orientation; null is upright.
std::optional<TRIANGLE_COLLISION_DATA> RayIntersectsCylinder(const Sweep &sweep, KRVECTOR3 center,
                                                             const KRMATRIX *orientation, float length, float radius);
// The box's centre is told in the axes of its placement, which does not scale. The sphere is taken for a cube, so it
// touches a little early at the edges.
std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsBox(const Sweep &sweep, const KRMATRIX &placement,
                                                           KRVECTOR3 center, KRVECTOR3 halfSize);

// Meets a counter-clockwise triangle from its front only. `t` counts in lengths of the direction and may lie outside
// 0..1; `u` and `v`, the shares of b and c, may be null.
bool RayIntersectsTriangle(KRVECTOR3 origin, KRVECTOR3 direction, KRVECTOR3 a, KRVECTOR3 b, KRVECTOR3 c, float *t,
                           float *u = nullptr, float *v = nullptr);

// Things at rest

// A contact lies on the second sphere.
std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsSphere(KRVECTOR3 center, float radius, KRVECTOR3 otherCenter,
                                                              float otherRadius);
// 0 when the sphere reaches the box, whose centre is told in the axes of its placement.
float SphereToBoxDistance(KRVECTOR3 center, float radius, const KRMATRIX &placement, KRVECTOR3 boxCenter,
                          KRVECTOR3 halfSize);
