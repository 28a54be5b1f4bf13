#pragma once

#include "engine/collision/BoundingVolumes.h"
#include "engine/foundation/Handle.h"

#include <cstdint>
#include <memory>

class BoneNode;
class OBBTree;

// Rigid-body dynamics in the game's units and types. The Bullet library does the work, and only Dynamics.cpp knows it.

class Body;

// Two bodies that ran into each other.
struct Impact
{
	Body *body;  // a dynamic one
	Body *other; // of any kind
	KRVECTOR3 point;
	KRVECTOR3 normal; // towards the body
	float speed;      // at which they closed, along the normal
};

// It outlives its bodies, and they outlive their joints. A fresh world repeats a run to the last bit; a used one does
// not.
class DynamicsWorld
{
public:
	DynamicsWorld();
	~DynamicsWorld();

	// Answers what hit at this speed or faster, at most once for each pair.
	std::vector<Impact> Step(float seconds, float leastSpeed);

	struct Overlap
	{
		Body *character, *body;
		KRVECTOR3 normal; // towards the character
		float depth;
	};
	std::vector<Overlap> FindBodiesInCharacters() const; // as of the last step

private:
	friend class Body;
	friend class Joint;
	struct Parts;

	std::unique_ptr<Parts> m_pParts;
};

// A convex shape in its node's axes: the hull of the spheres, or without any the box.
struct BodyShape
{
	std::vector<SphereBVol> spheres;
	BoxBVol box;
};

// One thing in the world. Placements are those of its node, wherever its centre of mass may be.
class Body : public Mortal
{
public:
	enum Kind
	{
		SCENERY,   // goes where it is put, and nothing stops it
		CHARACTER, // the same, but he steps over rag dolls
		LOOSE,     // falls and tumbles
		LIMB       // the same, as a part of a rag doll
	};

	// The node is null for terrain. A tree that dies is simply gone.
	Body(DynamicsWorld &world, BoneNode *node, const OBBTree &tree, const KRMATRIX &placement);
	Body(DynamicsWorld &world, BoneNode *node, Kind kind, const BodyShape &shape, const KRMATRIX &placement);
	~Body();

	Kind GetKind() const { return m_nKind; }
	BoneNode *GetNode() const { return m_pNode.Get(); }
	void Ignore(const Handle<BoneNode> &node); // and all its bodies
	bool Ignores(const BoneNode *node) const { return node && node == m_pIgnored.Get(); }
	void MakeShot(); // it meets the terrain only in its sweep, and there only what a bullet would
	bool IsShot() const { return m_bShot; }
	void SetEnabled(bool enabled); // a disabled body is out of the world
	bool IsEnabled() const { return m_bEnabled; }

	// What it is like. Without a mass it stays where it is.
	void SetShape(const BodyShape &shape);
	void SetMass(float mass, KRVECTOR3 inertia = {}); // about its own axes; zero: as the shape gives it
	float GetMass() const { return m_fMass; }
	KRVECTOR3 GetInertia() const { return m_vInertia; }
	float GetInnerRadius() const { return m_fInnerRadius; } // around the centre, of a ball that fits into it
	void SetDamping(float linear, float angular);           // the shares lost in a second
	void SetGravity(KRVECTOR3 acceleration);

	// Where it is
	KRMATRIX GetPlacement() const;
	KRVECTOR3 GetCenter() const;
	float GetLowestHeight() const;         // of a convex body
	void Place(const KRMATRIX &placement); // a jump
	// For scenery and characters: has come there in this time, and pushes accordingly.
	void Follow(const KRMATRIX &placement, float seconds);

	// How it moves; a change wakes it
	KRVECTOR3 GetVelocity() const;
	KRVECTOR3 GetVelocityBeforeStep() const { return m_vVelocityBefore; }
	KRVECTOR3 GetVelocityBeforeStep(KRVECTOR3 point) const; // of that point of it
	KRVECTOR3 GetSpin() const;
	void SetVelocity(KRVECTOR3 velocity);
	void SetSpin(KRVECTOR3 spin);
	void ApplyImpulse(KRVECTOR3 impulse, KRVECTOR3 point);
	bool IsAwake() const;
	void SetAwake(bool awake);

	// A body that is small or fast can come out behind a triangle in one step. So its centre is swept from the point
	// that was last found clear, and one that has passed something is put back.
	KRVECTOR3 GetClearPoint() const { return m_vClearPoint; }
	void MarkClear() { m_vClearPoint = GetCenter(); }
	void PutBack(KRVECTOR3 center, KRVECTOR3 normal); // and rebounds

private:
	friend class DynamicsWorld;
	friend class Joint;
	struct Parts;

	Body(DynamicsWorld &world, BoneNode *node, Kind kind);
	void SetHull(const std::vector<SphereBVol> &spheres);
	void WakeNeighbours();

	DynamicsWorld &m_World;
	std::unique_ptr<Parts> m_pParts;
	Kind m_nKind;
	Handle<BoneNode> m_pNode, m_pIgnored;
	bool m_bEnabled = false, m_bShot = false;
	float m_fMass = 0, m_fInnerRadius = 0, m_fOuterRadius = 0;
	KRVECTOR3 m_vInertia;
	KRVECTOR3 m_vVelocityBefore, m_vSpinBefore;
	KRVECTOR3 m_vClearPoint;
};

// Ties a limb to its parent, with a little friction; the two do not collide. All is told in the world, as the bodies
// lie now, and in radians.
class Joint
{
public:
	// The limb points along `limb` now, and stays within `swing` of `middle`.
	struct Cone
	{
		KRVECTOR3 pivot, limb, middle;
		float swing, twist;
	};
	// The limb turns about the axis, counter-clockwise from `least` to `most`; now it is at 0.
	struct Hinge
	{
		KRVECTOR3 pivot, axis;
		float least, most;
	};

	Joint(Body &parent, Body &limb, const Cone &cone);
	Joint(Body &parent, Body &limb, const Hinge &hinge);
	~Joint();

	void SetEnabled(bool enabled); // together with its bodies

private:
	struct Parts;

	DynamicsWorld &m_World;
	std::unique_ptr<Parts> m_pParts;
	bool m_bEnabled = false;
};
