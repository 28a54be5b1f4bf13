#pragma once

#include "engine/foundation/KRMath.h"
#include "engine/physics/Dynamics.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/physics/RagDoll.h"
#include "engine/scene/BoneNode.h"

#include <algorithm>
#include <bitset>
#include <optional>

class SkinnedMeshNode;

// What the sources of the physics manager share; nobody else needs it.

constexpr int32_t MOST_BULLETS = 256, MOST_CHARACTERS = 256, MOST_BODIES = 512, MOST_STATIC_OBJECTS = 512;
constexpr int32_t MOST_RAG_DOLLS = 64;
constexpr float TICK_SECONDS = 1.0f / 60; // time moves in whole ticks

// Numbered places; a newcomer gets the lowest that is free.
template <class Object, int32_t CAPACITY>
class Pool
{
public:
	int32_t Add(std::unique_ptr<Object> object) // the slot, or -1 when all are taken
	{
		const int32_t slot = std::find(m_aSlots.begin(), m_aSlots.end(), nullptr) - m_aSlots.begin();
		if (slot == CAPACITY)
			return -1;
		if (slot == std::ssize(m_aSlots))
			m_aSlots.emplace_back();
		m_aSlots[slot] = std::move(object);
		return slot;
	}
	void Remove(int32_t slot)
	{
		if (Find(slot))
			m_aSlots[slot].reset();
	}
	Object *Find(int32_t slot) const { return slot >= 0 && slot < GetEnd() ? m_aSlots[slot].get() : nullptr; }
	int32_t GetEnd() const { return m_aSlots.size(); } // no slot from here on is in use

	template <class Visit>
	void ForEach(Visit visit) const // in the order of the slots; objects may come and go meanwhile
	{
		for (int32_t slot = 0; slot < GetEnd(); ++slot)
			if (Object *object = Find(slot))
				visit(*object);
	}

private:
	std::vector<std::unique_ptr<Object>> m_aSlots;
};

// A node in one of the pools. A report holds it by a handle, so that it never reaches the slot's next tenant.
struct PhysicsObject : Mortal
{
	explicit PhysicsObject(BoneNode &owner) : node(owner) {}
	void Ignore(BoneNode *other)
	{
		pIgnored = other;
		if (pBody)
			pBody->Ignore(pIgnored);
	}
	void Forget(const Node &other)
	{
		if (pIgnored.Get() == &other)
			Ignore(nullptr);
	}

	BoneNode &node;
	std::unique_ptr<Body> pBody; // a bullet has none
	Handle<BoneNode> pIgnored;
	bool bActive = true;
	std::optional<float> fSecondsLeft;
	std::optional<KRVECTOR3> vArrival; // its velocity in the hit that is being reported
};

struct BulletObject : PhysicsObject
{
	using PhysicsObject::PhysicsObject;

	KRVECTOR3 vVelocity;
	bool bTracer = false;
	std::bitset<MOST_CHARACTERS> passed; // by slot: those whom it has frightened already
};

struct CharacterObject : PhysicsObject
{
	explicit CharacterObject(CharacterBody &owner);
	void PushAway(KRVECTOR3 normal, float distance); // from a surface, along the ground

	CharacterBody &character;
	float fRadius = 0;            // that his body was made for
	KRVECTOR3 vPush, vPushNormal; // gathered during a frame
};

struct RigidObject : PhysicsObject
{
	using PhysicsObject::PhysicsObject;
	BodyShape GetShape() const;

	std::vector<SphereBVol> spheres;
	float fRadius = 0;
	RigidBodyState state;
	bool bRayCaster = false;
	float fSilentSeconds = 0; // until it may make a noise again
};

struct StaticObject : PhysicsObject
{
	using PhysicsObject::PhysicsObject;
	const OBBTree *GetTree() const { return pTree.Get(); }
	bool IsNear(const Sweep &sweep) const; // false without a tree

	Handle<const OBBTree> pTree;
};

struct RagDollObject
{
	std::unique_ptr<RagDoll> pDoll;
	Handle<SkinnedMeshNode> pNode;
	int32_t nCharacter = -1; // his slot; -1 for a figure that is none
};

// A hit, kept until everything has moved.
struct HitReport
{
	Handle<PhysicsObject> pMover; // a bullet or a rigid body
	Handle<Node> pStruck;         // null for terrain
	TRIANGLE_COLLISION_DATA contact;
	KRVECTOR3 vVelocity;
	float fSpeed = 0; // at which the two closed
};

// Sweeps against a node's tree, if its flags allow.
std::optional<TRIANGLE_COLLISION_DATA> SweepTree(BoneNode &node, const OBBTree *tree, const Sweep &sweep);
// Brings a node that has just come from this point into the scene behind the last portal on its way.
void FollowThroughPortals(Node &node, KRVECTOR3 from);

struct PhysicsManager::Level
{
	// PhysicsManager.cpp
	PhysicsObject *Find(ObjectType type, int32_t slot) const;
	PhysicsObject *Find(const Node *node) const;
	template <class Visit>
	void ForEachObject(Visit visit) const;
	int32_t CountTicks(KRAbsoluteTime now);
	std::optional<TRIANGLE_COLLISION_DATA> SweepStaticObjects(const Sweep &sweep) const;

	// PhysicsManagerBullets.cpp
	void MoveBullet(BulletObject &bullet, float seconds, float stressRange);
	void GiveCharactersShotStress(BulletObject &bullet, KRVECTOR3 from, KRVECTOR3 to, bool ended, float range) const;

	// PhysicsManagerCharacters.cpp
	std::optional<TRIANGLE_COLLISION_DATA> SweepCharacter(const CharacterBody &character, KRVECTOR3 center,
	                                                      KRVECTOR3 move) const;
	void FollowCharacters(float seconds);
	void TestCollisionAll();
	void PushOutOfStaticObjects(CharacterObject &object) const;

	// PhysicsManagerBodies.cpp
	void FollowTerrain(float seconds);
	void Simulate(int32_t ticks);
	void CatchTunnelling(Body &body);
	std::optional<TRIANGLE_COLLISION_DATA> SweepBody(const Body &body, KRVECTOR3 start, KRVECTOR3 move) const;
	void ReportImpact(const Impact &impact);
	void Report(const Body &body, const TRIANGLE_COLLISION_DATA &contact, float speed);
	void WarnOfGrenades() const;

	// PhysicsManagerRagDolls.cpp
	RagDoll *FindDoll(int32_t doll) const;
	int32_t FindDollOf(const Node &node) const;
	int32_t AddDoll(SkinnedMeshNode &node, std::span<const SimpleBone> bones, int32_t character);

	struct Terrain
	{
		Handle<const OBBTree> pTree;
		std::unique_ptr<Body> pBody;
	};

	DynamicsWorld world; // first, for the bodies in it must go before it does
	std::vector<Terrain> terrain;
	Pool<BulletObject, MOST_BULLETS> bullets;
	Pool<CharacterObject, MOST_CHARACTERS> characters;
	Pool<RigidObject, MOST_BODIES> bodies;
	Pool<StaticObject, MOST_STATIC_OBJECTS> statics;
	Pool<RagDollObject, MOST_RAG_DOLLS> dolls;
	std::vector<HitReport> reports;

	std::optional<KRAbsoluteTime> tLast;
	int64_t nCarry = 0; // thousandths of a tick that rounding has left over
};

template <class Visit>
void PhysicsManager::Level::ForEachObject(Visit visit) const
{
	bullets.ForEach(visit);
	characters.ForEach(visit);
	bodies.ForEach(visit);
	statics.ForEach(visit);
}
