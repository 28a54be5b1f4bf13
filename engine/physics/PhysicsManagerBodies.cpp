/*
 * Keeps rigid bodies and static objects in step with the simulated world, and finds the hits of
 * rigid bodies. Simulate first brings terrain, static objects and changed body values into the
 * world, then takes short steps, and after each one sweeps the way of bodies and doll limbs for
 * surfaces they have passed through. Both the sweeps and the impacts from the world end in Report,
 * which adds to the level's list and plays the sound. Nodes follow their bodies after the last
 * step, and the handlers hear of the hits later, when the list is resolved.
 */
#include "engine/physics/PhysicsObjects.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/collision/OBBTree.h"
#include "engine/foundation/Random.h"
#include "engine/mesh/CharacterBody.h"
#include "engine/render/materials/BaseMaterial.h"
#include "engine/render/materials/MaterialCollisionTable.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"

namespace
{
constexpr int32_t STEPS_A_TICK = 2;        // with one, rag dolls open their joints and some never come to rest
constexpr float LEAST_REPORTED_SPEED = 30; // units a second
constexpr float LEAST_HEARD_SPEED = 80;
constexpr float SECONDS_BETWEEN_SOUNDS = 0.2f;
constexpr float LEAST_SPIN_DAMPING = 0.1f;
constexpr float UNCHECKED_RADII = 0.25f; // that a body may move before its way is swept
// With steps of 1/120 second this is 960 units a second.
constexpr float FAST_STEP = 8;           // units in one step; from here on a body could pass through a man or a crate
constexpr float GRENADE_WARNING_RADIUS = 650;

KRVECTOR3 Diagonal(const KRMATRIX &tensor)
{
	// The body takes three values, so whatever stands off the diagonal has no effect on it.
	return {tensor.m[0][0], tensor.m[1][1], tensor.m[2][2]};
}

// What others may have written since the last step.
void TakeOverChanges(RigidObject &object)
{
	Body &body = *object.pBody;
	// GetRigidBody hands out the state itself, and a write to it gives no sign, so it is compared
	// with what the body has. A negative mass becomes 0 in the state as well, or the two would
	// differ again in the next frame.
	if (object.state.mass != body.GetMass() || Diagonal(object.state.inertia) != body.GetInertia())
		body.SetMass(object.state.mass = std::max(object.state.mass, 0.0f), Diagonal(object.state.inertia));
	body.SetGravity(object.node.GetAcceleration());
}

void PlaceNode(RigidObject &object)
{
	// A sleeping body has not moved, so its node is left alone and no portals are searched.
	if (!object.pBody->IsAwake())
		return;
	const KRVECTOR3 from = object.node.GetPos();
	object.node.SetTransform(object.pBody->GetPlacement(), false);
	FollowThroughPortals(object.node, from);
}

// Bodies collide with every scene, so that none falls for being in the wrong one.
std::optional<TRIANGLE_COLLISION_DATA> SweepAllTerrain(const Sweep &sweep)
{
	std::optional<TRIANGLE_COLLISION_DATA> nearest;
	for (const auto &scene : gEnvironment->GetLevel().GetScenes())
		KeepNearest(nearest, scene->SphereIntersectsTerrain(sweep));
	return nearest;
}

void PlayHitSound(RigidObject &object, const HitReport &report)
{
	if (report.fSpeed < LEAST_HEARD_SPEED || object.fSilentSeconds > 0 || !gAudioManager)
		return;
	// Set before the sound is looked up, so a hit for which the table has no sound also keeps the
	// body silent. Simulate counts it down.
	object.fSilentSeconds = SECONDS_BETWEEN_SOUNDS;
	const BaseMaterial *material = report.contact.GetHitMaterial();
	// One of two neighbouring entries, by chance.
	const uint32_t value = MaterialCollisionTable::BODY_HITS + KRRand() % 2;
	if (const char *sound =
	        gMaterialCollisionTable->GetBodyHitSound(material ? material->GetCollisionType() : 0, value))
		gAudioManager->Play3DSound(sound, report.contact.point.x, report.contact.point.y, report.contact.point.z);
}
} // namespace

BodyShape RigidObject::GetShape() const
{
	const BoundingVolumeList *volumes = node.GetBoundingVolumes();
	// Spheres go before a box, and a box before the single sphere of fRadius. The first sphere
	// added to a body with a box therefore replaces the box, and fRadius has no effect while there
	// is either.
	if (const BoxBVol *box = volumes && spheres.empty() ? volumes->GetFirstBox() : nullptr)
		return {{}, *box};
	return {spheres.empty() ? std::vector<SphereBVol>{{node.GetAABBCenter(), fRadius}} : spheres, {}};
}

bool StaticObject::IsNear(const Sweep &sweep) const
{
	const OBBTree *tree = GetTree();
	if (!tree)
		return false;
	const KRVECTOR3 lowest = TransformPoint(tree->GetTriangleTree().GetLowest(), node.GetTransform());
	const KRVECTOR3 highest = TransformPoint(tree->GetTriangleTree().GetHighest(), node.GetTransform());
	// The sphere has the box's diagonal as its diameter, so it holds the box however the node is
	// turned. Corners at (0, 0, 0) and (60, 80, 0) give a center of (30, 40, 0) and a radius of
	// 50.
	return CapsuleIntersectsSphere(sweep, (lowest + highest) / 2, Distance(lowest, highest) / 2).has_value();
}

// ---- Coming and going

int32_t PhysicsManager::RegisterRigidBody(BoneNode &node)
{
	const PhysicsProperties *properties = node.GetPhysicsProperties();
	if (!properties)
		return -1;
	auto object = std::make_unique<RigidObject>(node);
	for (const PhysicsProperties::Sphere &sphere : properties->spheres)
		object->spheres.push_back({sphere.vCenter, sphere.fRadius});
	object->fRadius = properties->fRadius;
	object->state = {properties->fMass, properties->inertiaTensor, properties->invInertiaTensor};
	object->bRayCaster = properties->bRayCaster;
	// The shape is made from the spheres and the radius, so both must be set by now.
	object->pBody =
	    std::make_unique<Body>(m_pLevel->world, &node, Body::LOOSE, object->GetShape(), node.GetTransform());
	TakeOverChanges(*object);

	const int32_t slot = m_pLevel->bodies.Add(std::move(object));
	// These two go by slot, so the object has to be in its pool first. A negative delete time
	// means that it stays.
	SetDamping(slot, properties->fDamping);
	SetDeleteTime(OBJECT_RIGID_BODY, slot, properties->fDeleteTime);
	return slot;
}

void PhysicsManager::UnregisterRigidBody(int32_t slot)
{
	m_pLevel->bodies.Remove(slot);
}

int32_t PhysicsManager::RegisterStaticObject(BoneNode &node)
{
	const OBBTree *tree = node.GetOBBTree();
	if (!tree)
		return -1;
	auto object = std::make_unique<StaticObject>(node);
	// Not owned: the node must be unregistered before its tree goes.
	object->pTree = tree;
	object->pBody = std::make_unique<Body>(m_pLevel->world, &node, *tree, node.GetTransform());
	return m_pLevel->statics.Add(std::move(object));
}

void PhysicsManager::UnregisterStaticObject(int32_t slot)
{
	m_pLevel->statics.Remove(slot);
}

void PhysicsManager::ClearCharacterFromRigidBodies(const Node &character)
{
	m_pLevel->bodies.ForEach([&](PhysicsObject &body) { body.Forget(character); });
}

// ---- A rigid body's values

void PhysicsManager::SetAngularVelocity(int32_t slot, KRVECTOR3 velocity)
{
	if (RigidObject *object = m_pLevel->bodies.Find(slot))
		object->pBody->SetSpin(velocity);
}

void PhysicsManager::ZeroLinearVelocity(int32_t slot)
{
	SetLinearVelocity(OBJECT_RIGID_BODY, slot, {});
}

void PhysicsManager::ZeroAngularVelocity(int32_t slot)
{
	SetAngularVelocity(slot, {});
}

void PhysicsManager::SetAppliedForce(int32_t slot, KRVECTOR3 force)
{
	// At the center of mass, so it gives no spin. A force of 600 is an impulse of 10, which makes
	// a body of mass 5 faster by 2 units a second. Several calls add up.
	if (RigidObject *object = m_pLevel->bodies.Find(slot))
		object->pBody->ApplyImpulse(force * TICK_SECONDS, object->pBody->GetCenter());
}

void PhysicsManager::SetMass(int32_t slot, float mass)
{
	if (RigidObject *object = m_pLevel->bodies.Find(slot))
	{
		// Goes by way of the state. Were it set on the body alone, the next TakeOverChanges would
		// put the old mass back.
		object->state.mass = mass;
		TakeOverChanges(*object);
	}
}

void PhysicsManager::SetRadius(int32_t slot, float radius)
{
	if (RigidObject *object = m_pLevel->bodies.Find(slot))
	{
		object->fRadius = radius;
		object->pBody->SetShape(object->GetShape());
	}
}

void PhysicsManager::AddBoundingVolume(int32_t slot, KRVECTOR3 center, float radius)
{
	if (RigidObject *object = m_pLevel->bodies.Find(slot))
	{
		object->spheres.push_back({center, radius});
		object->pBody->SetShape(object->GetShape());
	}
}

void PhysicsManager::SetDamping(int32_t slot, float damping)
{
	// The spin keeps a least damping even when 0 is asked for, or a round body could roll on
	// without end.
	if (RigidObject *object = m_pLevel->bodies.Find(slot))
		object->pBody->SetDamping(damping, std::max(damping, LEAST_SPIN_DAMPING));
}

void PhysicsManager::SetBodyAsShot(int32_t slot)
{
	if (RigidObject *object = m_pLevel->bodies.Find(slot))
		object->pBody->MakeShot();
}

void PhysicsManager::SetRayCaster(int32_t slot, bool on)
{
	if (RigidObject *object = m_pLevel->bodies.Find(slot))
		object->bRayCaster = on;
}

void PhysicsManager::UpdateInertiaTensorsFromNode(int32_t slot)
{
	if (RigidObject *object = m_pLevel->bodies.Find(slot))
	{
		// Changes the state alone; the body gets the new values at the start of the next Simulate.
		// The properties are there, since registration refuses a node without them.
		object->state.inertia = object->node.GetPhysicsProperties()->inertiaTensor;
		object->state.inverseInertia = object->node.GetPhysicsProperties()->invInertiaTensor;
	}
}

RigidBodyState *PhysicsManager::GetRigidBody(int32_t slot)
{
	RigidObject *object = m_pLevel->bodies.Find(slot);
	// Valid until the body is unregistered. A change to mass or inertia takes effect in the next
	// Simulate.
	return object ? &object->state : nullptr;
}

// ---- The step

// Scenes come, go and move without telling us.
void PhysicsManager::Level::FollowTerrain(float seconds)
{
	size_t count = 0;
	for (const auto &scene : gEnvironment->GetLevel().GetScenes())
		for (const auto &tree : scene->GetTerrain())
		{
			// The list runs in the order of scenes and trees. At the first difference all the rest
			// is dropped and built again: with A, B, C in the list and A, C in the level, B and C
			// go and C gets a new body. The handle is null once a tree has died, so a new tree at
			// the same address is not taken for it.
			if (count == terrain.size() || terrain[count].pTree.Get() != tree.get())
			{
				terrain.resize(count);
				terrain.push_back({tree.get(), std::make_unique<Body>(world, nullptr, *tree, scene->GetMatrix())});
			}
			terrain[count++].pBody->Follow(scene->GetMatrix(), seconds);
		}
	// Drops the bodies left over when there are fewer trees than before.
	terrain.resize(count);
}

void PhysicsManager::Level::Simulate(int32_t ticks)
{
	// With nothing to fall or be hit, the terrain and the static objects may lag behind; they
	// catch up in the first frame that has a body or a doll.
	if (bodies.GetEnd() == 0 && dolls.GetEnd() == 0)
		return;
	const float seconds = ticks * TICK_SECONDS;
	FollowTerrain(seconds);
	statics.ForEach(
	    [&](StaticObject &object)
	    {
		    object.pBody->Follow(object.node.GetTransform(), seconds);
		    // Done in every frame, because the node's flags can change without a call to
		    // SetActive.
		    object.pBody->SetEnabled(object.bActive && object.node.GetSphereIntersectFlags() & SWEEP_COLLIDEABLE);
	    });
	bodies.ForEach(
	    [&](RigidObject &object)
	    {
		    TakeOverChanges(object);
		    object.fSilentSeconds -= seconds;
	    });

	// Reports from before the steps keep their places at the front. Their movers may come from
	// another pool, whose slots cannot be compared with those of bodies.
	const size_t firstReport = reports.size();
	for (int32_t step = 0; step < ticks * STEPS_A_TICK; ++step)
	{
		const std::vector<Impact> impacts = world.Step(TICK_SECONDS / STEPS_A_TICK, LEAST_REPORTED_SPEED);
		// After each step and not once a frame, or a body would go on moving behind the wall it
		// has passed. It also comes before the impacts, so where both find the same pair, the
		// swept contact is the one that counts.
		bodies.ForEach([&](RigidObject &object) { CatchTunnelling(*object.pBody); });
		dolls.ForEach(
		    [&](RagDollObject &object)
		    {
			    for (int32_t part = 0; part < RagDoll::PARTS; ++part)
				    CatchTunnelling(object.pDoll->GetBody(part));
		    });
		for (const Impact &impact : impacts)
			ReportImpact(impact);
	}
	// Makes the order of the hits independent of the order in which the world lists its impacts;
	// those of one body stay in the order they happened. No handler has run since they were added,
	// so the movers are still there.
	std::stable_sort(reports.begin() + firstReport, reports.end(),
	                 [](const HitReport &a, const HitReport &b)
	                 { return a.pMover.Get()->node.GetPhysicsSlot() < b.pMover.Get()->node.GetPhysicsSlot(); });
	bodies.ForEach(PlaceNode);
}

std::optional<TRIANGLE_COLLISION_DATA> PhysicsManager::Level::SweepBody(const Body &body, KRVECTOR3 start,
                                                                        KRVECTOR3 move) const
{
	std::optional<TRIANGLE_COLLISION_DATA> nearest =
	    SweepAllTerrain({start, move, 0, body.IsShot() ? SWEEP_SHOOTABLE : SWEEP_COLLIDEABLE});
	KeepNearest(nearest, SweepStaticObjects({start, move, 0, SWEEP_COLLIDEABLE}));
	// Slower bodies are left to the world's own collisions. A body with an inner radius of 20 must
	// have moved more than 20 units to be swept against people and other bodies, a small one more
	// than 8.
	if (body.GetKind() == Body::LOOSE && Length(move) > std::max(FAST_STEP, body.GetInnerRadius()))
	{
		const auto offer = [&](const PhysicsObject &other)
		{
			if (!other.bActive || &other.node == body.GetNode() || body.Ignores(&other.node))
				return;
			// At fraction 0 the body already touched or overlapped the other when it set out, and
			// holding it there would make it stick.
			if (const auto contact = other.node.SphereIntersectsNode({start, move, 0, SWEEP_SHOOTABLE});
			    contact && contact->fraction > 0)
				KeepNearest(nearest, contact);
		};
		characters.ForEach(offer);
		bodies.ForEach(offer);
	}
	return nearest;
}

// The last clear point is kept until the body has left it far enough, so that the sweeps join without a gap.
void PhysicsManager::Level::CatchTunnelling(Body &body)
{
	const KRVECTOR3 from = body.GetClearPoint(), move = body.GetCenter() - from;
	// With an inner radius of 20 the limit is 5. A body that moves 4 units a step is left alone
	// after the first and swept over all 8 after the second, from the same clear point.
	if (!body.IsAwake() || Length(move) < UNCHECKED_RADII * body.GetInnerRadius())
		return;
	const auto contact = SweepBody(body, from, move);
	if (!contact)
		return body.MarkClear();

	const KRVECTOR3 normal = contact->normal;
	// How far the move goes towards the surface. FLT_MIN keeps the division below from 0 when the
	// move runs along it.
	const float depth = std::max(-Dot(move, normal), FLT_MIN);
	// The center is to stop one inner radius before the surface. For a move of 40 straight at a
	// wall 20 away, with a radius of 5, the fraction is 0.5 - 5 / 40 = 0.375: the center moves 15
	// and stays 5 short. At a flat angle the result may fall below 0, and the body returns to its
	// clear point.
	body.PutBack(from + move * std::max(contact->fraction - body.GetInnerRadius() / depth, 0.0f), normal);
	const float speed = -Dot(body.GetVelocityBeforeStep(), normal);
	// A slower body is put back all the same, but nobody hears of it.
	if (speed >= LEAST_REPORTED_SPEED)
		Report(body, *contact, speed);
}

void PhysicsManager::Level::ReportImpact(const Impact &impact)
{
	// A man who walks into a crate has not been hit by it.
	const float ownSpeed = -Dot(impact.body->GetVelocityBeforeStep(), impact.normal);
	// The normal points towards the body, so its own speed is positive when it was moving at the
	// other.
	if (impact.body->GetKind() != Body::LOOSE || impact.other->GetKind() == Body::LIMB ||
	    (impact.other->GetKind() == Body::CHARACTER && ownSpeed < LEAST_REPORTED_SPEED))
		return;

	TRIANGLE_COLLISION_DATA contact{impact.normal, impact.point, 0, impact.other->GetNode()};
	if (!contact.node) // Bullet knows neither scenes nor materials: a short ray into the surface finds them.
	{
		constexpr float PROBE = 2;
		const KRVECTOR3 inwards = impact.normal * -PROBE;
		// The ray starts 2 units outside the surface and ends 2 units inside. When it finds
		// nothing, the contact stays as it was, without a node.
		contact = SweepAllTerrain({impact.point - inwards, inwards * 2, 0, SWEEP_COLLIDEABLE}).value_or(contact);
	}
	Report(*impact.body, contact, impact.speed);
}

// A pair is reported once in a frame.
void PhysicsManager::Level::Report(const Body &body, const TRIANGLE_COLLISION_DATA &contact, float speed)
{
	// A limb gives null here, so it is put back by CatchTunnelling without a report.
	RigidObject *object = body.GetKind() == Body::LOOSE ? bodies.Find(body.GetNode()->GetPhysicsSlot()) : nullptr;
	const auto isSame = [&](const HitReport &report)
	{ return report.pMover.Get() == object && report.contact.node == contact.node; };
	// A crate that lands on two corners in two steps is thus heard and handled once, with the
	// first contact.
	if (!object || std::ranges::any_of(reports, isSame))
		return;
	reports.push_back({object, contact.node, contact, body.GetVelocityBeforeStep(), speed});
	PlayHitSound(*object, reports.back());
}

// In every frame, for a brain forgets the warning whenever it has thought.
void PhysicsManager::Level::WarnOfGrenades() const
{
	bodies.ForEach(
	    [&](const RigidObject &grenade)
	    {
		    // Being active is not being awake: a grenade that has come to rest still warns.
		    if (!grenade.bRayCaster || !grenade.bActive)
			    return;
		    characters.ForEach(
		        [&](const CharacterObject &object)
		        {
			        if (Distance(object.node.GetPos(), grenade.node.GetPos()) < GRENADE_WARNING_RADIUS)
				        object.character.WarnOfGrenade(grenade.node.GetPos());
		        });
	    });
}
