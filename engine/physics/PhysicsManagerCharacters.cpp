#include "engine/physics/PhysicsObjects.h"

#include "engine/collision/OBBTree.h"
#include "engine/mesh/CharacterBody.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/scene/level/PortalNode.h"

namespace
{
constexpr int MOST_SLIDES = 5;
constexpr float CLEARANCE = 0.25f;     // that he keeps from a wall
constexpr float GROUND_NORMAL = 0.5f;  // terrain that faces up more than this is walked on
constexpr float HEAVIEST_SHOVED = 80;  // kilograms
constexpr float LIGHTEST_FELT = 8;     // kilograms; a lighter body neither stops nor pushes him
constexpr float BODY_GIVE = 2;         // a body presses this far into him before he gives way
constexpr float FASTEST_PARTING = 3;   // units a frame, of each of two who stand in each other
constexpr float SIDESTEP = 0.2f;       // of the parting, so that two who meet head-on pass each other
constexpr float WALKER_YIELDS = 0.85f; // of the parting

bool IsFelt(const Body &body)
{
	return body.GetMass() == 0 || body.GetMass() >= LIGHTEST_FELT;
}

// What loose bodies meet of him: from above his ankles, so that he kicks no weapon away, up to his shoulders.
// It is slimmer than his sphere: nothing stops this shape, and it would press a crate through the wall.
BodyShape ShapeFor(float radius)
{
	const float slim = 0.8f * radius;
	return {{{{0, 0, -0.6f * radius}, slim}, {{0, 0, 1.2f * radius}, slim}}, {}};
}

// What he walks into takes on his speed, the heavier the less of it.
void Shove(Body &body, KRVECTOR3 direction, KRVECTOR3 velocity)
{
	const float lag = Dot(velocity - body.GetVelocity(), direction);
	if (lag > 0 && body.GetMass() < HEAVIEST_SHOVED)
		body.SetVelocity(body.GetVelocity() + direction * (lag * (1 - body.GetMass() / HEAVIEST_SHOVED)));
}

void OffsetOverlappingCharacters(CharacterObject &a, CharacterObject &b)
{
	const KRVECTOR3 offset = a.pBody->GetCenter() - b.pBody->GetCenter();
	const float room = a.fRadius + b.fRadius, overlap = room - Length(Flat(offset));
	if (overlap <= 0 || std::abs(offset.z) > room)
		return;
	const KRVECTOR3 away = Flat(offset) == KRVECTOR3{} ? KRVECTOR3{1, 0, 0} : Normalized(Flat(offset));
	const KRVECTOR3 aside = Cross(WORLD_UP, away);
	KRVECTOR3 direction = away + aside * SIDESTEP;
	float shareOfA = 0.5f;
	// One who is on his way somewhere goes round one who is not, by the nearer side.
	// Of two who both are, one has the right of way, or they would wedge each other in a door.
	const std::optional<KRVECTOR3> goalOfA = a.character.GetDestination(), goalOfB = b.character.GetDestination();
	if (goalOfA && goalOfB)
		shareOfA = 1 - WALKER_YIELDS;
	else if (goalOfA || goalOfB)
	{
		const KRVECTOR3 way = goalOfA ? *goalOfA - a.character.GetPos() : b.character.GetPos() - *goalOfB;
		direction = away + aside * (Dot(aside, way) < 0 ? -1 : 1);
		shareOfA = goalOfA ? WALKER_YIELDS : 1 - WALKER_YIELDS;
	}
	const KRVECTOR3 push = direction * std::min(overlap + CLEARANCE, 2 * FASTEST_PARTING);
	a.vPush = a.vPush + push * shareOfA;
	b.vPush = b.vPush - push * (1 - shareOfA);

	// One who is bound for where the other stands would shove him about for ever. From further off he squeezes past.
	const auto settle = [room](CharacterBody &walker, const CharacterBody &other)
	{
		const std::optional<KRVECTOR3> destination = walker.GetDestination();
		if (destination && Length(Flat(*destination - other.GetPos())) < room &&
		    Length(Flat(*destination - walker.GetPos())) < room + FASTEST_PARTING)
			walker.AdjustDestination(*destination + Flat(walker.GetPos() - *destination));
	};
	settle(a.character, b.character);
	settle(b.character, a.character);
}

// A player's eye is above his sphere, and stays out of what that passes under, as a fir's branches.
std::optional<TRIANGLE_COLLISION_DATA> SweepEye(const CharacterBody &character, KRVECTOR3 center, KRVECTOR3 move)
{
	constexpr float RADIUS = 2;     // the nearest part of the view is nearer
	constexpr float CEILING = 0.9f; // what lies flatter is only over his head
	const KRVECTOR3 eye = character.GetFirstPersonCameraPos() + center - character.GetWorldBSpherePos();
	if (character.GetCameraType() != CAMERA_FIRST_PERSON || !character.GetScene() || eye.z < center.z) // he lies
		return {};
	auto contact = character.GetScene()->SphereIntersectsTerrain({eye, move, RADIUS, SWEEP_COLLIDEABLE});
	if (!contact || std::abs(contact->normal.z) > CEILING)
		return {};
	contact->normal = Normalized(Flat(contact->normal)); // he cannot climb it
	return contact;
}
} // namespace

CharacterObject::CharacterObject(CharacterBody &owner) : PhysicsObject(owner), character(owner) {}

void CharacterObject::PushAway(KRVECTOR3 normal, float distance)
{
	vPushNormal = Normalized(Flat(normal));
	vPush = vPush + vPushNormal * distance;
}

int32_t PhysicsManager::RegisterCharacter(CharacterBody &character)
{
	auto object = std::make_unique<CharacterObject>(character);
	object->fRadius = character.GetBSphereRadius();
	object->pBody = std::make_unique<Body>(m_pLevel->world, &character, Body::CHARACTER, ShapeFor(object->fRadius),
	                                       Translation(character.GetWorldBSpherePos()));
	return m_pLevel->characters.Add(std::move(object));
}

void PhysicsManager::UnregisterCharacter(int32_t slot)
{
	UnregisterRagDoll(slot, -1);
	m_pLevel->characters.Remove(slot);
}

// The scenes behind near portals are asked by themselves: a sweep through a portal follows the sphere's centre, and
// would drop what its rim meets beside the doorway.
std::optional<TRIANGLE_COLLISION_DATA> PhysicsManager::Level::SweepCharacter(const CharacterBody &character,
                                                                             KRVECTOR3 center, KRVECTOR3 move) const
{
	const Sweep sweep{center, move, character.GetBSphereRadius(), SWEEP_COLLIDEABLE};
	std::optional<TRIANGLE_COLLISION_DATA> nearest;
	if (KRSceneContainer *scene = character.GetScene())
	{
		nearest = scene->SphereIntersectsTerrain(sweep);
		for (const PortalNode *portal : scene->GetPortals())
			if (KRSceneContainer *behind = portal->GetSceneBehind();
			    behind && CapsuleIntersectsSphere(sweep, portal->GetPos(), portal->GetBSRadius()))
				KeepNearest(nearest, behind->SphereIntersectsTerrain(sweep));
	}
	KeepNearest(nearest, SweepEye(character, center, move));
	KeepNearest(nearest, SweepStaticObjects(sweep));
	bodies.ForEach(
	    [&](const RigidObject &body)
	    {
		    if (body.bActive && IsFelt(*body.pBody))
			    KeepNearest(nearest, SweepTree(body.node, body.node.GetOBBTree(), sweep));
	    });
	return nearest;
}

// Collide and slide, seen from above: a wall takes the part of the move that runs into it. On steps and slopes the
// sphere rises out of the way and the node does not, for he finds his floor by himself.
void PhysicsManager::MoveCharacter(int32_t slot, KRVECTOR3 move)
{
	const CharacterObject *object = m_pLevel->characters.Find(slot);
	if (!object || move == KRVECTOR3{})
		return;
	CharacterBody &character = object->character;
	const KRVECTOR3 start = character.GetWorldBSpherePos() + WORLD_UP * move.z;
	KRVECTOR3 made, rest = Flat(move);
	for (int slide = 0; slide < MOST_SLIDES && Dot(rest, Flat(move)) > 0; ++slide)
	{
		const auto contact = m_pLevel->SweepCharacter(character, start + made, rest);
		if (!contact)
		{
			made = made + rest;
			break;
		}
		const KRVECTOR3 normal = contact->normal;
		const float reached = std::max(contact->fraction + CLEARANCE / Dot(rest, normal), 0.0f);
		made = made + rest * reached;
		rest = Flat(rest) * (1 - reached);

		if (normal.z > GROUND_NORMAL && !contact->node)
		{
			rest.z = CLEARANCE - Dot(rest, normal) / normal.z;
			continue;
		}
		// Turned a hair outwards, or rounding would lead him into the wall that he touches.
		constexpr float OUTWARDS = 1.01f;
		const KRVECTOR3 wall = Normalized(Flat(normal));
		rest = rest - wall * (Dot(rest, wall) * OUTWARDS);
		character.SetMoveBlocked();
		if (const PhysicsObject *met = m_pLevel->Find(contact->node))
			Shove(*met->pBody, -wall, move / std::max(character.GetFrameSeconds(), TICK_SECONDS));
	}
	character.Move(Flat(made) + WORLD_UP * move.z);
}

// Only whoever is on foot pushes and is pushed.
void PhysicsManager::Level::FollowCharacters(float seconds)
{
	characters.ForEach(
	    [&](CharacterObject &object)
	    {
		    const CharacterBody &character = object.character;
		    if (const float radius = character.GetBSphereRadius(); radius != object.fRadius)
			    object.pBody->SetShape(ShapeFor(object.fRadius = radius));
		    object.pBody->Follow(Translation(character.GetWorldBSpherePos()), seconds);
		    object.pBody->SetEnabled(object.bActive && character.IsVisible() && !character.GetCarrier() &&
		                             FindDollOf(character) < 0);
	    });
}

// A vehicle has driven into him, or a door has shut on him.
void PhysicsManager::Level::PushOutOfStaticObjects(CharacterObject &object) const
{
	const KRVECTOR3 center = object.character.GetWorldBSpherePos();
	statics.ForEach(
	    [&](const StaticObject &other)
	    {
		    if (!other.bActive || !other.IsNear({center, {}, object.fRadius}) ||
		        !(other.node.GetSphereIntersectFlags() & SWEEP_COLLIDEABLE))
			    return;
		    if (const auto contact = other.GetTree()->SphereIntersectsOBBTree_Contact(
		            center, object.fRadius, other.node.GetTransform(), SWEEP_COLLIDEABLE))
			    object.PushAway(contact->normal, object.fRadius - Distance(center, contact->point));
	    });
}

// Pushes reach a character with his next move, which keeps him out of walls and on his floor.
void PhysicsManager::Level::TestCollisionAll()
{
	if (characters.GetEnd() == 0)
		return;
	for (const DynamicsWorld::Overlap &overlap : world.FindBodiesInCharacters())
	{
		CharacterObject *object = characters.Find(overlap.character->GetNode()->GetPhysicsSlot());
		if (object && IsFelt(*overlap.body) && overlap.depth > BODY_GIVE)
			object->PushAway(overlap.normal, (overlap.depth - BODY_GIVE) / 2);
	}

	for (int32_t slot = 0; slot < characters.GetEnd(); ++slot)
	{
		CharacterObject *object = characters.Find(slot);
		if (!object || !object->pBody->IsEnabled())
			continue;
		for (int32_t later = slot + 1; later < characters.GetEnd(); ++later)
			if (CharacterObject *other = characters.Find(later); other && other->pBody->IsEnabled())
				OffsetOverlappingCharacters(*object, *other);
		PushOutOfStaticObjects(*object);
		if (object->vPush != KRVECTOR3{})
			object->character.Push(object->vPushNormal, object->vPush);
		object->vPush = object->vPushNormal = {};
	}
}
