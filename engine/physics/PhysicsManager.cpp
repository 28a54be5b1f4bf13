/*
 * Turns game time into whole ticks, moves everything by them, and then tells the nodes what has
 * hit what. Movement adds hit reports to the level; Refresh takes that list away and resolves the
 * reports one by one, so a handler meets a world that has finished moving. The calls by slot and
 * type go through Level::Find, where an unknown slot or type gives null and the call does nothing.
 * Pools, clock and reports live in the Level, which Cleanup replaces as a whole, while the pause
 * and the stress range stay as they were set.
 */
#include "engine/physics/PhysicsManager.h"

#include "engine/collision/OBBTree.h"
#include "engine/physics/PhysicsObjects.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/scene/level/PortalNode.h"

#include <utility>

PhysicsManager *gPhysicsManager = nullptr;

namespace
{
constexpr int32_t MOST_TICKS = 6;          // of one frame; a slower game loses time and does not fall further behind
constexpr float FIGURE_RADIUS = 64;        // around the hip; holds every pose
constexpr float SHOT_MOMENTUM = 600;       // kilograms times units a second; a few times the truth, to be seen
constexpr float DOLL_SHOT_MOMENTUM = 2400; // enough to topple a man, who would else sit down where he stood
constexpr float SHOT_MOST_SPEED = 200;     // that a shot gives a light thing
constexpr float RICOCHET_SHARE = 0.4f;     // of its speed that a bouncing bullet keeps

// The contact and the impulse are copies, so whatever one handler writes into them does not reach
// the other node or the caller.
CollisionResponse Tell(Node &node, Node *other, const HitReport &report, float impulse)
{
	TRIANGLE_COLLISION_DATA contact = report.contact;
	contact.node = report.pStruck.Get(); // the handler before may have been its end
	return node.HandleCollision(other, contact, &impulse);
}

// Serves the struck object and the mover alike. With any other answer both the flag and the body
// stay as they are.
void StopIfSpent(PhysicsObject *object, CollisionResponse answer)
{
	if (!object || (answer != RESPONSE_PROJECTILE_STAYS && answer != RESPONSE_REMOVE_PROJECTILE))
		return;
	object->bActive = false;
	if (object->pBody)
		object->pBody->SetEnabled(false);
}

void Shove(Body &body, const HitReport &report)
{
	// The two limits meet at a mass of 3. A thing of mass 2 gets 400 and leaves at 200 units a
	// second; one of mass 10 gets the full 600 and leaves at 60.
	const float momentum = std::min(SHOT_MOMENTUM, body.GetMass() * SHOT_MOST_SPEED);
	body.ApplyImpulse(Normalized(report.vVelocity) * momentum, report.contact.point);
}

// A bullet stops at what it hits, unless it asks to bounce.
void Ricochet(BulletObject &bullet, KRVECTOR3 normal, CollisionResponse answer)
{
	bullet.bActive = answer == RESPONSE_BOUNCE;
	// The part along the normal is mirrored. With a velocity of (300, 0, -400) and a normal of (0,
	// 0, 1) the product is -400, the mirrored velocity (300, 0, 400), and the bullet keeps (120,
	// 0, 160). Without a bounce the factor is 0 and it stands still.
	bullet.vVelocity =
	    (bullet.vVelocity - normal * (2 * Dot(bullet.vVelocity, normal))) * (bullet.bActive ? RICOCHET_SHARE : 0);
}
} // namespace

std::optional<TRIANGLE_COLLISION_DATA> SweepTree(BoneNode &node, const OBBTree *tree, const Sweep &sweep)
{
	if (!tree || !(node.GetSphereIntersectFlags() & sweep.mask))
		return {};
	auto contact = tree->SphereIntersectsOBBTree(sweep, node.GetTransform());
	if (contact)
		contact->node = &node;
	return contact;
}

// Left to itself a node takes one portal in a frame, and a bullet passes through a whole house in less.
void FollowThroughPortals(Node &node, KRVECTOR3 from)
{
	// The node has already moved, so the way runs from its old place to the present one.
	Sweep way{from, node.GetPos() - from, 0, SWEEP_PORTALS};
	KRSceneContainer *scene = node.GetScene();
	while (scene)
	{
		std::optional<TRIANGLE_COLLISION_DATA> nearest;
		for (PortalNode *portal : scene->GetPortals())
			if (portal->GetSceneBehind())
				KeepNearest(nearest, portal->SphereIntersectsNode(way));
		if (!nearest)
			break;
		scene = static_cast<const PortalNode *>(nearest->node)->GetSceneBehind();
		// The search goes on in the scene behind, from the point of crossing. A portal crossed
		// right at the start has fraction 0, which the test after the loop would take for no
		// crossing; FLT_MIN keeps the two apart.
		way.minFraction = std::max(nearest->fraction, FLT_MIN);
	}
	if (way.minFraction == 0)
		return;
	node.SetScene(scene);
	node.ResetOldMatrix();
}

PhysicsManager::PhysicsManager() : m_pLevel(std::make_unique<Level>())
{
	gPhysicsManager = this;
	RegisterAs("phys");
}

PhysicsManager::~PhysicsManager()
{
	Cleanup();
	gPhysicsManager = nullptr;
}

void PhysicsManager::Cleanup()
{
	// Nodes may outlive the level. One that kept its old slot would later find whatever the new
	// pools hold there.
	m_pLevel->ForEachObject([](PhysicsObject &object) { object.node.SetPhysicsSlot(OBJECT_NONE, BoneNode::NO_SLOT); });
	m_pLevel = std::make_unique<Level>();
}

// ---- The frame

// Rounded, with the rest carried on: frames of 16 and of 17 milliseconds both make one tick.
int32_t PhysicsManager::Level::CountTicks(KRAbsoluteTime now)
{
	constexpr int64_t TICKS_A_SECOND = 60, WHOLE = 1000;
	const int64_t milliseconds = (now - tLast.value_or(now)).GetValue();
	tLast = now;
	// Counted in thousandths of a tick, to stay in whole numbers. A frame counts for 100
	// milliseconds at most and a clock that runs backwards for none.
	nCarry += std::clamp<int64_t>(milliseconds, 0, MOST_TICKS * WHOLE / TICKS_A_SECOND) * TICKS_A_SECOND;
	// A frame of 16 milliseconds adds 960, which rounds to one tick and leaves -40; one of 17 adds
	// 1020 and leaves 20. The rest stays between -500 and 499, so the count is never negative and
	// never above MOST_TICKS.
	const int32_t ticks = (nCarry + WHOLE / 2) / WHOLE;
	nCarry -= ticks * WHOLE;
	return ticks;
}

void PhysicsManager::Refresh(KRAbsoluteTime now)
{
	// Asked even during a pause, so that the clock keeps up and the paused time is not made good
	// afterwards.
	const int32_t ticks = m_pLevel->CountTicks(now);
	if (m_bPaused)
		return;
	if (ticks > 0)
	{
		const float seconds = ticks * TICK_SECONDS;
		m_pLevel->bullets.ForEach([&](BulletObject &bullet)
		                          { m_pLevel->MoveBullet(bullet, seconds, m_fMaxShotStressRange); });
		m_pLevel->FollowCharacters(seconds);
		m_pLevel->Simulate(ticks);
		m_pLevel->TestCollisionAll();
		// The list is taken out of the level first. A handler that calls Cleanup destroys the
		// level, and with it a list that was still being read there.
		for (const HitReport &report : std::exchange(m_pLevel->reports, {}))
			ResolveRayCastCollision(report);
		RefreshRagDolls(seconds);
		DeleteExpired(seconds);
	}
	m_pLevel->WarnOfGrenades();
}

// The struck node hears first, then the one that came. Either handler may end both, or the level: nothing is kept
// across a call but by a handle.
void PhysicsManager::ResolveRayCastCollision(const HitReport &report)
{
	// A mover that an earlier report of this frame has ended or stopped hits nothing more.
	PhysicsObject *mover = report.pMover.Get();
	if (!mover || !mover->bActive)
		return;
	// The step has already turned the body away from what it hit. Until this is reset,
	// GetLinearVelocity answers with the speed before the hit.
	mover->vArrival = report.vVelocity;
	const bool isBullet = !mover->pBody;
	const float impulse = isBullet ? SHOT_MOMENTUM : mover->pBody->GetMass() * report.fSpeed;

	if (Node *struck = report.pStruck.Get())
	{
		const CollisionResponse answer = Tell(*struck, &mover->node, report, impulse);
		// Fetched anew, since the handler may have ended the node or taken it out of its pool. The
		// doll is looked up after the call too, so one that the handler has just registered gets
		// the push.
		struck = report.pStruck.Get();
		PhysicsObject *object = m_pLevel->Find(struck);
		StopIfSpent(object, answer);
		if (isBullet && object && object->node.GetPhysicsType() == OBJECT_RIGID_BODY)
			Shove(*object->pBody, report);
		if (RagDoll *doll = struck && answer == RESPONSE_PUSH_RAG_DOLL
		                        ? m_pLevel->FindDoll(m_pLevel->FindDollOf(*struck))
		                        : nullptr)
			doll->Push(report.contact.part, Normalized(report.vVelocity) * (isBullet ? DOLL_SHOT_MOMENTUM : impulse),
			           report.contact.point);
	}

	if (!(mover = report.pMover.Get()))
		return;
	const CollisionResponse answer = Tell(mover->node, report.pStruck.Get(), report, impulse);
	if (!(mover = report.pMover.Get()))
		return;
	mover->vArrival.reset();
	if (isBullet)
		Ricochet(static_cast<BulletObject &>(*mover), report.contact.normal, answer);
	StopIfSpent(mover, answer);
}

void PhysicsManager::DeleteExpired(float seconds)
{
	m_pLevel->ForEachObject(
	    [seconds](PhysicsObject &object)
	    {
		    // Counted in ticks, so a pause does not use it up. With 0.04 seconds left and one tick
		    // a frame, 0.023 and 0.007 remain, and the third frame ends it.
		    if (!object.fSecondsLeft || (*object.fSecondsLeft -= seconds) > 0)
			    return;
		    object.node.MarkForDeletion();
		    // Comes last, because the object belongs to the pool that its node leaves here.
		    object.node.UnregisterPhysics();
	    });
}

// ---- Any kind

PhysicsObject *PhysicsManager::Level::Find(ObjectType type, int32_t slot) const
{
	switch (type)
	{
	case OBJECT_BULLET:
		return bullets.Find(slot);
	case OBJECT_CHARACTER:
		return characters.Find(slot);
	case OBJECT_RIGID_BODY:
		return bodies.Find(slot);
	case OBJECT_STATIC:
		return statics.Find(slot);
	default:
		return nullptr;
	}
}

PhysicsObject *PhysicsManager::Level::Find(const Node *node) const
{
	const auto *owner = dynamic_cast<const BoneNode *>(node);
	return owner ? Find(owner->GetPhysicsType(), owner->GetPhysicsSlot()) : nullptr;
}

// Only a rigid body has a placement of its own; the other kinds are wherever their node is.
void PhysicsManager::SetTransform(int32_t slot, ObjectType type, const KRMATRIX &world)
{
	if (PhysicsObject *object = m_pLevel->Find(type, slot); object && type == OBJECT_RIGID_BODY)
		object->pBody->Place(world);
}

void PhysicsManager::SetPosition(int32_t slot, ObjectType type, KRVECTOR3 position)
{
	if (PhysicsObject *object = m_pLevel->Find(type, slot))
	{
		// Keeps the rotation and scale that the node has now and changes the place alone.
		KRMATRIX world = object->node.GetTransform();
		world.SetPos(position);
		SetTransform(slot, type, world);
	}
}

void PhysicsManager::SetActive(ObjectType type, int32_t slot, bool active)
{
	PhysicsObject *object = m_pLevel->Find(type, slot);
	if (!object)
		return;
	// A rigid body stays active and enabled whatever is asked, and false merely puts it to sleep.
	// This also brings back a body that StopIfSpent had switched off.
	object->bActive = active || type == OBJECT_RIGID_BODY;
	if (object->pBody)
		object->pBody->SetEnabled(object->bActive);
	if (type == OBJECT_RIGID_BODY)
		object->pBody->SetAwake(active);
}

bool PhysicsManager::GetActive(ObjectType type, int32_t slot) const
{
	const PhysicsObject *object = m_pLevel->Find(type, slot);
	return object && (type == OBJECT_RIGID_BODY ? object->pBody->IsAwake() : object->bActive);
}

void PhysicsManager::SetLinearVelocity(ObjectType type, int32_t slot, KRVECTOR3 velocity)
{
	PhysicsObject *object = m_pLevel->Find(type, slot);
	// Bullets have no body and carry their velocity themselves; for the other kinds it is the
	// body's.
	if (object && type == OBJECT_BULLET)
		static_cast<BulletObject *>(object)->vVelocity = velocity;
	else if (object)
		object->pBody->SetVelocity(velocity);
}

KRVECTOR3 PhysicsManager::GetLinearVelocity(ObjectType type, int32_t slot) const
{
	const PhysicsObject *object = m_pLevel->Find(type, slot);
	if (!object)
		return {};
	return object->vArrival.value_or(object->pBody ? object->pBody->GetVelocity()
	                                               : static_cast<const BulletObject *>(object)->vVelocity);
}

void PhysicsManager::SetDeleteTime(ObjectType type, int32_t slot, float seconds)
{
	if (PhysicsObject *object = m_pLevel->Find(type, slot))
		object->fSecondsLeft = seconds >= 0 ? std::optional(seconds) : std::nullopt;
}

void PhysicsManager::SetIgnoreAABB(ObjectType type, int32_t slot, ObjectType otherType, int32_t otherSlot)
{
	PhysicsObject *object = m_pLevel->Find(type, slot), *other = m_pLevel->Find(otherType, otherSlot);
	if (object && other)
		object->Ignore(&other->node);
}

// ---- Sweeps

std::optional<TRIANGLE_COLLISION_DATA> PhysicsManager::Level::SweepStaticObjects(const Sweep &sweep) const
{
	std::optional<TRIANGLE_COLLISION_DATA> nearest;
	statics.ForEach(
	    [&](const StaticObject &object)
	    {
		    // The test against the enclosing sphere is cheap and spares most objects the walk
		    // through their tree.
		    if (object.bActive && &object.node != sweep.ignore && object.IsNear(sweep))
			    KeepNearest(nearest, SweepTree(object.node, object.GetTree(), sweep));
	    });
	return nearest;
}

std::optional<TRIANGLE_COLLISION_DATA> PhysicsManager::RayIntersectsStaticObject(const Sweep &sweep) const
{
	return m_pLevel->SweepStaticObjects(sweep);
}

std::optional<TRIANGLE_COLLISION_DATA> PhysicsManager::RayIntersectsObject(const Sweep &sweep, ObjectType type,
                                                                           int32_t slot) const
{
	PhysicsObject *object = m_pLevel->Find(type, slot);
	if (!object)
		return {};
	// A static object is tested with the tree it was registered with, any other kind by its node's
	// own test. Neither asks whether the object is active.
	return type == OBJECT_STATIC ? SweepTree(object->node, m_pLevel->statics.Find(slot)->GetTree(), sweep)
	                             : object->node.SphereIntersectsNode(sweep);
}

bool PhysicsManager::RayIntersectsObjectAABB(const Sweep &sweep, ObjectType type, int32_t slot) const
{
	const PhysicsObject *object = m_pLevel->Find(type, slot);
	if (!object)
		return false;
	const BoneNode &node = object->node;
	// A pose can reach beyond the box of the node, so a figure gets a fixed sphere around its
	// position instead.
	if (type == OBJECT_CHARACTER)
		return CapsuleIntersectsSphere(sweep, node.GetPos(), FIGURE_RADIUS).has_value();
	const KRVECTOR3 center = TransformPoint(node.GetAABBCenter(), node.GetTransform());
	return CapsuleIntersectsSphere(sweep, center, node.GetAABBRadius()).has_value();
}
