#pragma once

#include "engine/foundation/KRTypes.h"

#include <cfloat>
#include <cstdint>

class BaseMaterial;
class KRSceneContainer;
class Node;

// A sweep moves a sphere from a start along a displacement and asks what it touches first; with radius 0 it is a ray.
// Where that happens is told as a fraction of the displacement, 0..1.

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

constexpr float NO_CONTACT = FLT_MAX; // the fraction of a sweep that has met nothing

// The questions and answers of the sweep in progress. Its pointers are borrowed: read them at once.
struct TRIANGLE_COLLISION_DATA
{
	// Forgets the contact. The questions and the doorway stay: they are the caller's.
	void ClearContact();
	// A new contact, on no material and no hit box. Who was touched then writes himself into `node` or `scene`.
	void SetContact(float atFraction, KRVECTOR3 atPoint, KRVECTOR3 withNormal);
	// Trees answer in their own space: this brings point and normal into the world.
	void TransformContact(const KRMATRIX &world);
	// Whether a contact lies beyond the last portal. Before any portal, one at the very start counts too.
	bool Counts(float atFraction) const { return atFraction > minFraction || minFraction == 0; }
	BaseMaterial *GetHitMaterial() const; // null when no triangle with a material was hit

	// The answers
	KRVECTOR3 normal{0, 0, 1}; // unit length, from the surface towards the sphere
	KRVECTOR3 point;           // on the surface
	float fraction = NO_CONTACT;
	float minFraction = 0;             // raised by each portal; the level's sweep sets it to 0 before and after itself
	Node *node = nullptr;              // null for terrain
	KRSceneContainer *scene = nullptr; // whose terrain was hit
	int32_t material = -1;             // the surface touched: a handle of the material manager, -1 for none
	int32_t part = -1;                 // the hit box, which is the bone's number; -1 for none
	int32_t contactCount = 0;          // triangles that the last resting sphere touched
	// The nearest doorway that the sweep passed. Whoever wants it resets both before the sweep.
	Node *doorway = nullptr;
	float doorwayFraction = NO_CONTACT;

	// The questions
	const Node *ignore = nullptr;
	const Node *sightTarget = nullptr; // answers with one point of his body in place of his hit boxes
	SightPoint sightPoint = SIGHT_HEAD;
};

extern TRIANGLE_COLLISION_DATA gCollisionData;

// Leaves a node out of all sweeps for as long as it lives.
class IgnoreInSweeps
{
public:
	explicit IgnoreInSweeps(const Node *node) : m_pBefore(gCollisionData.ignore) { gCollisionData.ignore = node; }
	~IgnoreInSweeps() { gCollisionData.ignore = m_pBefore; }
	IgnoreInSweeps(const IgnoreInSweeps &) = delete;
	IgnoreInSweeps &operator=(const IgnoreInSweeps &) = delete;

private:
	const Node *m_pBefore;
};

// Sweeps against simple solids. Starting inside one is a contact at once; a miss leaves the record alone.

// Without `record` the shared record is neither read nor written.
bool CapsuleIntersectsSphere(KRVECTOR3 start, KRVECTOR3 displacement, float radius, KRVECTOR3 center,
                             float sphereRadius, bool record);
// The cylinder's axis is the Z axis of the orientation; null is upright. Writes the record.
bool RayIntersectsCylinder(KRVECTOR3 start, KRVECTOR3 displacement, KRVECTOR3 center, const KRMATRIX *orientation,
                           float length, float radius);
// The box's centre is told in the axes of its placement, which does not scale. The sphere is taken for a cube, so it
// touches a little early at the edges. Writes the record.
bool SphereIntersectsBox(KRVECTOR3 start, KRVECTOR3 displacement, float radius, const KRMATRIX &placement,
                         KRVECTOR3 center, KRVECTOR3 halfSize);

// Meets a counter-clockwise triangle from its front only. `t` counts in lengths of the direction and may lie outside
// 0..1; `u` and `v`, the shares of b and c, may be null. Leaves the record alone.
bool RayIntersectsTriangle(KRVECTOR3 origin, KRVECTOR3 direction, KRVECTOR3 a, KRVECTOR3 b, KRVECTOR3 c, float *t,
                           float *u = nullptr, float *v = nullptr);

// Things at rest

// On a touch the record tells where, on the second sphere.
bool SphereIntersectsSphere(KRVECTOR3 center, float radius, KRVECTOR3 otherCenter, float otherRadius);
// 0 when the sphere reaches the box, whose centre is told in the axes of its placement.
float SphereToBoxDistance(KRVECTOR3 center, float radius, const KRMATRIX &placement, KRVECTOR3 boxCenter,
                          KRVECTOR3 halfSize);
