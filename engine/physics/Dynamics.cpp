/*
 * Wraps Bullet's rigid bodies, contacts and joints in the game's own types, converting lengths,
 * axes and matrices at the border. A body adds itself to the world when built; its Bullet object
 * points back to it, which is how the pair filter and the contact readers find it again. Step
 * notes the speeds of the bodies, lets Bullet advance once, then reads impacts from the contacts
 * left behind. Changes of shape or mass take the body out of the world and put it back, since
 * Bullet sorts and filters bodies at the moment they are added.
 */
#include "engine/physics/Dynamics.h"

#include "engine/collision/OBBTree.h"
#include "engine/scene/BoneNode.h"

#include <algorithm>
#include <array>
#include <btBulletDynamicsCommon.h>

namespace
{
// Bullet is tuned for lengths near a metre. A power of two loses no bit on the way there and back.
constexpr float SCALE = 32;

// Two ordinary sides give 0.8 * 0.8 = 0.64. A character has 0, which makes the product 0 whatever
// he touches.
constexpr float FRICTION = 0.8f;          // of each side: Bullet multiplies the two
constexpr float RESTITUTION = 0.5f;       // the same
constexpr float ROLLING_FRICTION = 0.08f; // of a round body, in radii
constexpr float ROUGHNESS = 1.5f;         // units more: the ground is not smooth to what is as small as a grenade
constexpr float LEAST_BOUNCE_SPEED = 40;
constexpr float SLEEP_SPEED = 4, SLEEP_SPIN = 0.5f;
constexpr float LEAST_RADIUS = 0.5f;
constexpr float JOINT_FRICTION = 0.004f; // the most angular impulse of a step, in Bullet's units, for each kilogram

// Axes, spins and normals have no length to scale.
btVector3 ToAxis(KRVECTOR3 v)
{
	return {v.x, v.y, v.z};
}

KRVECTOR3 FromAxis(const btVector3 &v)
{
	return {v.x(), v.y(), v.z()};
}

btVector3 ToBullet(KRVECTOR3 v)
{
	return ToAxis(v / SCALE);
}

KRVECTOR3 FromBullet(const btVector3 &v)
{
	return FromAxis(v) * SCALE;
}

// Without what a body cannot do: stretching and mirroring.
btTransform ToBullet(const KRMATRIX &m)
{
	// The third axis comes from a cross product and the second is rebuilt from the other two, so
	// the result is a right-handed set of unit axes even from a scaled, skewed or mirrored matrix.
	const KRVECTOR3 x = Normalized(m.GetRow(0)), z = Normalized(Cross(x, m.GetRow(1))), y = Cross(z, x);
	// Rows that are zero or parallel span no plane and leave no third axis. The body then keeps
	// its position and goes unturned.
	if (z == KRVECTOR3{})
		return btTransform(btMatrix3x3::getIdentity(), ToBullet(m.GetPos()));
	// Our matrices hold the axes as rows, Bullet's as columns.
	return btTransform(btMatrix3x3(ToAxis(x), ToAxis(y), ToAxis(z)).transpose(), ToBullet(m.GetPos()));
}

KRMATRIX FromBullet(const btTransform &transform)
{
	const btMatrix3x3 &axes = transform.getBasis();
	return MatrixFromRows(FromAxis(axes.getColumn(0)), FromAxis(axes.getColumn(1)), FromAxis(axes.getColumn(2)),
	                      FromBullet(transform.getOrigin()));
}

Body &BodyOf(const btCollisionObject *object)
{
	// Valid because the Body constructor sets the pointer before the object can enter the world.
	return *static_cast<Body *>(object->getUserPointer());
}

bool IsDynamic(const Body &body)
{
	return body.GetMass() > 0;
}

// How far a point lies within the nearest of a triangle's edges, as seen from its front; negative outside.
float DepthInside(const TriangleTree::Triangle &triangle, KRVECTOR3 point)
{
	// For an edge from (0,0,0) to (4,0,0), the normal (0,0,1) and the point (1,2,5), the product
	// is 8, and 8 / 4 gives 2 units inside. The point's height above the plane does not count.
	const auto within = [&](KRVECTOR3 from, KRVECTOR3 to)
	{ return Dot(Cross(to - from, point - from), triangle.normal) / Distance(from, to); };
	return std::min({within(triangle.a, triangle.b), within(triangle.b, triangle.c), within(triangle.c, triangle.a)});
}

// Against a triangle as large as a street, Bullet's contacts of a small body drown in rounding. For a body that is far
// from all edges, a small triangle in the same plane does as well.
std::array<KRVECTOR3, 3> CutDown(const TriangleTree::Triangle &triangle, KRVECTOR3 center, float reach)
{
	// The centre is dropped onto the plane and the new triangle built round that spot. With a
	// reach of 1 its corners lie at (-2,-1), (2,-1) and (0,2), so a circle of radius 1 round the
	// middle fits inside. The corners run the same way round as before, which keeps the front side
	// in front.
	const KRVECTOR3 middle = center - triangle.normal * Dot(center - triangle.a, triangle.normal);
	const KRVECTOR3 along = Normalized(triangle.b - triangle.a) * (2 * reach), across = Cross(triangle.normal, along);
	return {middle - along - across / 2, middle + along - across / 2, middle + across};
}

// Hands Bullet the triangles of one of our trees.
class TreeShape : public btConcaveShape
{
public:
	TreeShape(const OBBTree &tree, float scale) : m_pTree(&tree), m_fScale(scale)
	{
		m_shapeType = FAST_CONCAVE_MESH_PROXYTYPE; // with the "custom" type Bullet finds no contact at all
		// The bounds are worked out once and kept in Bullet's units, so getAabb needs no look at
		// the tree, which may have died by then.
		m_vLowest = ToBullet(tree.GetTriangleTree().GetLowest() * scale);
		m_vHighest = ToBullet(tree.GetTriangleTree().GetHighest() * scale);
	}

	void processAllTriangles(btTriangleCallback *callback, const btVector3 &lowest,
	                         const btVector3 &highest) const override
	{
		const OBBTree *tree = m_pTree.Get();
		if (!tree)
			return;
		// Bullet asks in its own units, with the scale included; the tree is searched without it.
		// At a scale of 2, Bullet's 3 becomes 3 * 32 / 2 = 48 in the tree, and the corners go back
		// as 48 * 2 / 32 = 3.
		const KRVECTOR3 from = FromBullet(lowest) / m_fScale, to = FromBullet(highest) / m_fScale;
		const KRVECTOR3 center = (from + to) / 2, half = (to - from) / 2;
		const float reach = Length(half);
		const auto hand = [&](const TriangleTree::Triangle &triangle)
		{
			const KRVECTOR3 normal = triangle.normal;
			// The right side is how far the box extends along the normal: a half size of (1,2,3)
			// and a normal of (0,0,-1) give 3. A plane farther from the centre than that misses
			// the box.
			if (std::abs(Dot(center - triangle.a, normal)) > Dot(half, Max(normal, -normal)))
				return;
			// The box is taken as a ball of radius reach here. Below -reach the ball lies wholly
			// past an edge; above reach no edge comes near it, and the triangle can be cut down
			// without a change to what the body feels.
			const float depth = DepthInside(triangle, center);
			if (depth < -reach)
				return;
			const auto [a, b, c] =
			    depth > reach ? CutDown(triangle, center, reach) : std::array{triangle.a, triangle.b, triangle.c};
			btVector3 corners[] = {ToBullet(a * m_fScale), ToBullet(b * m_fScale), ToBullet(c * m_fScale)};
			callback->processTriangle(corners, 0, triangle.number);
		};
		tree->GetTriangleTree().ForEachNear(from, to, hand);
	}

	void getAabb(const btTransform &transform, btVector3 &lowest, btVector3 &highest) const override
	{
		btTransformAabb(m_vLowest, m_vHighest, getMargin(), transform, lowest, highest);
	}
	void calculateLocalInertia(btScalar, btVector3 &inertia) const override { inertia.setZero(); }
	// The scale is already in the corners and bounds handed out.
	void setLocalScaling(const btVector3 &) override {}
	const btVector3 &getLocalScaling() const override { return m_vUnscaled; }
	const char *getName() const override { return "Tree"; }

private:
	Handle<const OBBTree> m_pTree;
	float m_fScale;
	btVector3 m_vLowest, m_vHighest, m_vUnscaled{1, 1, 1};
};

// Marks in a body's two user indices. They spare the loops over all near pairs nearly every look at our own bodies.
constexpr int IGNORES_SOMEBODY = 1, MAY_HIT = 1;

class Dispatcher : public btCollisionDispatcher
{
public:
	using btCollisionDispatcher::btCollisionDispatcher;

	// Bullet's own test comes first, then the cheap integer marks; the handles are looked at just
	// for pairs in which one side is marked. Ignoring works both ways, whichever of the two asked
	// for it.
	bool needsCollision(const btCollisionObject *first, const btCollisionObject *second) override
	{
		if (!btCollisionDispatcher::needsCollision(first, second))
			return false;
		if (first->getUserIndex() != IGNORES_SOMEBODY && second->getUserIndex() != IGNORES_SOMEBODY)
			return true;
		const Body &a = BodyOf(first), &b = BodyOf(second);
		if ((a.IsShot() && !b.GetNode()) || (b.IsShot() && !a.GetNode()))
			return false;
		return !a.Ignores(b.GetNode()) && !b.Ignores(a.GetNode());
	}
};

class World : public btDiscreteDynamicsWorld
{
public:
	using btDiscreteDynamicsWorld::btDiscreteDynamicsWorld;

	// Bullet would take a whole frame's move for that of one step: Body::Follow tells the speed.
	void saveKinematicState(btScalar) override {}
	// Bullet leaves only static bodies out of this list, so kinematic scenery and characters are
	// in it, and Step notes their speeds too.
	const btAlignedObjectArray<btRigidBody *> &GetMovingBodies() const { return m_nonStaticRigidBodies; }
};

int GroupOf(Body::Kind kind)
{
	return 1 << kind;
}

// The kinds that a body collides with.
int MaskOf(const Body &body)
{
	// Bullet lets a pair through only if each mask has the other's group. A limb's mask is full
	// once it has mass, but a character's holds just LOOSE, so the two never meet. The mask
	// depends on the mass and is read when the body is added.
	if (body.GetKind() == Body::CHARACTER)
		return GroupOf(Body::LOOSE);
	return IsDynamic(body) ? ~0 : GroupOf(Body::LOOSE) | GroupOf(Body::LIMB);
}

// Of the points where two bodies touch; its speed is 0 when they only lean on each other.
Impact FindHardestImpact(const btPersistentManifold &manifold)
{
	constexpr int FRESH_STEPS = 3; // a contact is found a little before it acts; after that it only carries weight
	Body &a = BodyOf(manifold.getBody0()), &b = BodyOf(manifold.getBody1());
	Impact hardest{&a, &b, {}, {}, 0};
	for (int n = 0; n < manifold.getNumContacts(); ++n)
	{
		const btManifoldPoint &contact = manifold.getContactPoint(n);
		// A contact without an impulse was found across a gap and has pushed nothing yet.
		if (contact.getLifeTime() > FRESH_STEPS || contact.getAppliedImpulse() <= 0)
			continue;
		const KRVECTOR3 point = FromBullet(contact.getPositionWorldOnB()), normal = FromAxis(contact.m_normalWorldOnB);
		// Bullet's normal points from the second body to the first, so closing is positive: a
		// first body falling at 100 onto a still one, with the normal up, gives 0 - (-100) = 100.
		// The speeds are those noted before the step, as the solver has already changed the
		// present ones.
		const float speed = Dot(b.GetVelocityBeforeStep(point) - a.GetVelocityBeforeStep(point), normal);
		if (speed > hardest.speed)
			hardest = IsDynamic(a) ? Impact{&a, &b, point, normal, speed}
			                       : Impact{&b, &a, FromBullet(contact.getPositionWorldOnA()), -normal, speed};
	}
	return hardest;
}

// A joint's frame in a body: at the pivot, turned as told.
btTransform FrameIn(const btRigidBody &body, const btQuaternion &turn, KRVECTOR3 pivot)
{
	// The frame is given in the world and expressed relative to the body as it lies now, so both
	// bodies must be in place before a joint is built.
	return body.getWorldTransform().inverseTimes(btTransform(turn, ToBullet(pivot)));
}
} // namespace

struct DynamicsWorld::Parts
{
	btDefaultCollisionConfiguration configuration;
	Dispatcher dispatcher{&configuration};
	btDbvtBroadphase broadphase;
	btSequentialImpulseConstraintSolver solver;
	// Declared last, so it is built after the parts it points to and destroyed before them.
	World world{&dispatcher, &broadphase, &solver, &configuration};
};

struct Body::Parts
{
	std::unique_ptr<btCollisionShape> shape;
	btRigidBody body{0, nullptr, nullptr};
	// Bullet puts a body's origin at its centre of mass. This leads from there to the node:
	// Bullet's transform is the placement times this one.
	btTransform centerInNode = btTransform::getIdentity();
};

struct Joint::Parts
{
	std::unique_ptr<btTypedConstraint> constraint;
};

DynamicsWorld::DynamicsWorld() : m_pParts(std::make_unique<Parts>())
{
	// Bullet would drop a contact at a gap that shrinks with the body, and a small one would rattle for ever.
	m_pParts->dispatcher.setDispatcherFlags(btCollisionDispatcher::CD_STATIC_STATIC_REPORTED);
	// Boxes of sleeping bodies are then not refreshed in a step, which is why Place does that
	// itself.
	m_pParts->world.setForceUpdateAllAabbs(false);
	m_pParts->world.getSolverInfo().m_restitutionVelocityThreshold = LEAST_BOUNCE_SPEED / SCALE;
}

DynamicsWorld::~DynamicsWorld() = default;

std::vector<Impact> DynamicsWorld::Step(float seconds, float leastSpeed)
{
	const btAlignedObjectArray<btRigidBody *> &bodies = m_pParts->world.GetMovingBodies();
	for (int i = 0; i < bodies.size(); ++i)
	{
		Body &body = BodyOf(bodies[i]);
		body.m_vVelocityBefore = body.GetVelocity();
		body.m_vSpinBefore = body.GetSpin();
		// No point of the body can be faster than this: its own speed plus that of the rim.
		const float fastest = Length(body.m_vVelocityBefore) + Length(body.m_vSpinBefore) * body.m_fOuterRadius;
		// Two bodies that are both below half the speed cannot close at the whole of it: for 100,
		// two at 49 reach 98 at most. One marked body is enough for a pair to be looked at.
		bodies[i]->setUserIndex2(fastest < leastSpeed / 2 ? 0 : MAY_HIT);
	}
	// With 0 substeps Bullet takes the given time as a single step, and saves no remainder for the
	// next call.
	m_pParts->world.stepSimulation(seconds, 0);

	std::vector<Impact> impacts;
	for (int i = 0; i < m_pParts->dispatcher.getNumManifolds(); ++i)
	{
		const btPersistentManifold &manifold = *m_pParts->dispatcher.getManifoldByIndexInternal(i);
		if (manifold.getNumContacts() == 0 ||
		    (manifold.getBody0()->getUserIndex2() != MAY_HIT && manifold.getBody1()->getUserIndex2() != MAY_HIT))
			continue;
		if (const Impact impact = FindHardestImpact(manifold); impact.speed >= leastSpeed)
			impacts.push_back(impact);
	}
	return impacts;
}

std::vector<DynamicsWorld::Overlap> DynamicsWorld::FindBodiesInCharacters() const
{
	std::vector<Overlap> overlaps;
	for (int i = 0; i < m_pParts->dispatcher.getNumManifolds(); ++i)
	{
		const btPersistentManifold &manifold = *m_pParts->dispatcher.getManifoldByIndexInternal(i);
		Body &a = BodyOf(manifold.getBody0()), &b = BodyOf(manifold.getBody1());
		if (a.GetKind() != Body::CHARACTER && b.GetKind() != Body::CHARACTER)
			continue;
		// Bullet's distance is negative inside, so -0.25 is a depth of 8 units. Starting at 0
		// leaves out contacts that merely touch or still have a gap.
		Overlap deepest{&a, &b, {}, 0};
		for (int n = 0; n < manifold.getNumContacts(); ++n)
			if (const btManifoldPoint &contact = manifold.getContactPoint(n);
			    - contact.getDistance() * SCALE > deepest.depth)
				deepest = {&a, &b, FromAxis(contact.m_normalWorldOnB), -contact.getDistance() * SCALE};
		if (deepest.depth > 0)
			overlaps.push_back(a.GetKind() == Body::CHARACTER ? deepest
			                                                  : Overlap{&b, &a, -deepest.normal, deepest.depth});
	}
	return overlaps;
}

Body::Body(DynamicsWorld &world, BoneNode *node, Kind kind)
    : m_World(world), m_pParts(std::make_unique<Parts>()), m_nKind(kind), m_pNode(node)
{
	btRigidBody &body = m_pParts->body;
	body.setUserPointer(this);
	// Otherwise Bullet would put the world's gravity over the body's own whenever it is added
	// again, as SetShape and SetMass do.
	body.setFlags(body.getFlags() | BT_DISABLE_WORLD_GRAVITY);
	body.setFriction(kind == CHARACTER ? 0 : FRICTION);
	body.setRestitution(kind == CHARACTER || kind == LIMB ? 0 : RESTITUTION);
	body.setSleepingThresholds(SLEEP_SPEED / SCALE, SLEEP_SPIN);
	// This overwrites the static flag that a mass of 0 brought. Loose bodies and limbs keep that
	// flag, and stay put, until SetMass gives them a mass.
	if (kind == SCENERY || kind == CHARACTER)
		body.setCollisionFlags(btCollisionObject::CF_KINEMATIC_OBJECT);
	body.forceActivationState(ISLAND_SLEEPING);
}

Body::Body(DynamicsWorld &world, BoneNode *node, const OBBTree &tree, const KRMATRIX &placement)
    : Body(world, node, SCENERY)
{
	// Bullet's transform cannot carry a scale, so the shape does. The first row stands for all
	// three, which supposes an even scale. The lower bound keeps the shape's divisions from
	// dividing by zero.
	m_pParts->shape = std::make_unique<TreeShape>(tree, std::max(Length(placement.GetRow(0)), FLT_EPSILON));
	m_pParts->body.setCollisionShape(m_pParts->shape.get());
	Place(placement);
	SetEnabled(true);
}

Body::Body(DynamicsWorld &world, BoneNode *node, Kind kind, const BodyShape &shape, const KRMATRIX &placement)
    : Body(world, node, kind)
{
	SetShape(shape);
	Place(placement);
	SetEnabled(true);
}

Body::~Body()
{
	// Must happen while the Bullet object and its shape still exist, since the world holds bare
	// pointers.
	SetEnabled(false);
}

void Body::Ignore(const Handle<BoneNode> &node)
{
	m_pIgnored = node;
	m_pParts->body.setUserIndex(IGNORES_SOMEBODY);
}

void Body::MakeShot()
{
	m_bShot = true;
	m_pParts->body.setUserIndex(IGNORES_SOMEBODY);
}

void Body::SetEnabled(bool enabled)
{
	// Makes repeated calls harmless, so SetShape and SetMass can switch off and restore without
	// asking whether the body was in the world.
	if (enabled == m_bEnabled)
		return;
	m_bEnabled = enabled;
	World &world = m_World.m_pParts->world;
	if (enabled)
	{
		world.addRigidBody(&m_pParts->body, GroupOf(m_nKind), MaskOf(*this));
		SetAwake(IsDynamic(*this));
		return;
	}
	// Before the removal, because that throws away the contacts by which the neighbours are found.
	WakeNeighbours();
	world.removeRigidBody(&m_pParts->body);
}

// What sleeps on a body would hang in the air when that goes.
void Body::WakeNeighbours()
{
	Dispatcher &dispatcher = m_World.m_pParts->dispatcher;
	for (int i = 0; i < dispatcher.getNumManifolds(); ++i)
	{
		const btPersistentManifold &manifold = *dispatcher.getManifoldByIndexInternal(i);
		const btCollisionObject *first = manifold.getBody0(), *second = manifold.getBody1();
		if (manifold.getNumContacts() > 0 && (first == &m_pParts->body || second == &m_pParts->body))
			(first == &m_pParts->body ? second : first)->activate();
	}
}

void Body::SetShape(const BodyShape &shape)
{
	// Read before the centre of mass moves within the node, and restored at the end; otherwise a
	// new shape would shift the node.
	const KRMATRIX placement = GetPlacement();
	const bool enabled = m_bEnabled;
	SetEnabled(false);
	if (shape.spheres.empty())
	{
		const KRVECTOR3 half = Max(shape.box.halfSize, {LEAST_RADIUS, LEAST_RADIUS, LEAST_RADIUS});
		m_pParts->shape = std::make_unique<btBoxShape>(ToBullet(half));
		m_pParts->centerInNode = ToBullet(shape.box.placement);
		m_fInnerRadius = std::min({half.x, half.y, half.z});
	}
	else
		SetHull(shape.spheres);

	m_fOuterRadius = m_pParts->shape->getAngularMotionDisc() * SCALE;
	// A round body with an inner radius of 2 gets (0.08 * 2 + 1.5) / 32, about 0.052. A box has
	// corners to stop it and gets none.
	const float rolling = shape.spheres.empty() ? 0 : (ROLLING_FRICTION * m_fInnerRadius + ROUGHNESS) / SCALE;
	m_pParts->body.setRollingFriction(rolling);
	m_pParts->body.setSpinningFriction(rolling);
	m_pParts->body.setCollisionShape(m_pParts->shape.get());
	if (IsDynamic(*this))
		SetMass(m_fMass, m_vInertia);
	Place(placement);
	SetEnabled(enabled);
}

// The centre is the mean of the spheres' centres and the inner radius the mean of their radii.
// Such a ball always fits into the hull: radii 2 and 4 at x = 0 and x = 10 give a ball of 3 at x =
// 5. The list must not be empty.
void Body::SetHull(const std::vector<SphereBVol> &spheres)
{
	KRVECTOR3 center;
	m_fInnerRadius = 0;
	for (const SphereBVol &sphere : spheres)
	{
		center = center + sphere.center / spheres.size();
		m_fInnerRadius += std::max(sphere.radius, LEAST_RADIUS) / spheres.size();
	}
	m_pParts->centerInNode = ToBullet(Translation(center));

	std::vector<btVector3> centers;
	std::vector<btScalar> radii;
	for (const SphereBVol &sphere : spheres)
	{
		centers.push_back(ToBullet(sphere.center - center));
		radii.push_back(std::max(sphere.radius, LEAST_RADIUS) / SCALE);
	}
	if (spheres.size() == 1)
		m_pParts->shape = std::make_unique<btSphereShape>(radii[0]);
	else
	{
		auto hull = std::make_unique<btMultiSphereShape>(centers.data(), radii.data(), centers.size());
		// The margin is what keeps a resting contact cheap and exact; it lies within the spheres.
		hull->setMargin(std::ranges::min(radii));
		// The shape caches its box with the margin in it, so the box has to follow the new one.
		hull->recalcLocalAabb();
		m_pParts->shape = std::move(hull);
	}
}

void Body::SetMass(float mass, KRVECTOR3 inertia)
{
	// Bullet sorts its bodies into moving and still ones when they are added.
	const bool enabled = m_bEnabled;
	SetEnabled(false);
	m_fMass = std::max(mass, 0.0f);
	// Kept as asked for, zero included, so that a later SetShape again takes the moments from the
	// new shape.
	m_vInertia = inertia;
	// Moments go with length squared, so the scale is divided out twice, here and in ToBullet:
	// 1024 becomes 1.
	btVector3 moments = ToBullet(inertia / SCALE);
	if (!(std::min({inertia.x, inertia.y, inertia.z}) > 0) || m_fMass == 0)
		m_pParts->shape->calculateLocalInertia(m_fMass, moments);
	m_pParts->body.setMassProps(m_fMass, moments);
	m_pParts->body.updateInertiaTensor();
	if (m_fMass == 0)
		SetAwake(false);
	SetEnabled(enabled);
}

void Body::SetDamping(float linear, float angular)
{
	m_pParts->body.setDamping(linear, angular);
}

void Body::SetGravity(KRVECTOR3 acceleration)
{
	// Setting the same gravity again must not wake a sleeping body.
	if (ToBullet(acceleration) == m_pParts->body.getGravity())
		return;
	m_pParts->body.setGravity(ToBullet(acceleration));
	m_pParts->body.activate();
}

KRMATRIX Body::GetPlacement() const
{
	// Undoes the product made in Place. The scale of the original placement does not come back.
	return FromBullet(m_pParts->body.getWorldTransform() * m_pParts->centerInNode.inverse());
}

KRVECTOR3 Body::GetCenter() const
{
	return FromBullet(m_pParts->body.getCenterOfMassPosition());
}

float Body::GetLowestHeight() const
{
	const auto &shape = static_cast<const btConvexShape &>(*m_pParts->shape);
	const btTransform &transform = m_pParts->body.getWorldTransform();
	// Straight down is turned into the body's axes, the farthest corner that way is found there,
	// and then brought back into the world. The cast rules out bodies made from a tree.
	return FromBullet(transform(shape.localGetSupportingVertex(btVector3(0, 0, -1) * transform.getBasis()))).z;
}

void Body::Place(const KRMATRIX &placement)
{
	const btTransform center = ToBullet(placement) * m_pParts->centerInNode;
	// Comes first because, for a kinematic body, the next call copies the old world transform as
	// the one to interpolate from.
	m_pParts->body.setWorldTransform(center);
	m_pParts->body.setCenterOfMassTransform(center);
	m_pParts->body.activate();
	if (m_bEnabled)
		m_World.m_pParts->world.updateSingleAabb(&m_pParts->body);
	// The sweep for passed triangles starts afresh here, or the jump itself would count as a move
	// through everything between.
	MarkClear();
}

// The time must be above 0. It also has to be called when nothing moved, as that is what brings
// the speed back to 0 and lets the body sleep.
void Body::Follow(const KRMATRIX &placement, float seconds)
{
	constexpr float FASTEST = 2000; // anything faster was a jump
	btRigidBody &body = m_pParts->body;
	const KRVECTOR3 from = GetCenter();
	const bool moved = !(ToBullet(placement) * m_pParts->centerInNode == body.getWorldTransform());
	if (moved)
		Place(placement);
	const KRVECTOR3 velocity = (GetCenter() - from) / seconds;
	// A move of 20 units in 0.02 seconds gives 1000 and pushes; one of 50 gives 2500 and counts as
	// no speed at all.
	body.setLinearVelocity(ToBullet(Length(velocity) < FASTEST ? velocity : KRVECTOR3{}));
	body.forceActivationState(moved ? DISABLE_DEACTIVATION : ISLAND_SLEEPING); // while awake it wakes what it touches
}

KRVECTOR3 Body::GetVelocity() const
{
	return FromBullet(m_pParts->body.getLinearVelocity());
}

KRVECTOR3 Body::GetVelocityBeforeStep(KRVECTOR3 point) const
{
	// A spin of (0,0,2) and a point 3 units along x from the centre add (0,6,0) to the body's own
	// velocity.
	return m_vVelocityBefore + Cross(m_vSpinBefore, point - GetCenter());
}

KRVECTOR3 Body::GetSpin() const
{
	return FromAxis(m_pParts->body.getAngularVelocity());
}

void Body::SetVelocity(KRVECTOR3 velocity)
{
	// Scenery and characters get their speed from Follow alone.
	if (!IsDynamic(*this))
		return;
	m_pParts->body.setLinearVelocity(ToBullet(velocity));
	m_pParts->body.activate();
}

void Body::SetSpin(KRVECTOR3 spin)
{
	if (!IsDynamic(*this))
		return;
	m_pParts->body.setAngularVelocity(ToAxis(spin));
	m_pParts->body.activate();
}

void Body::ApplyImpulse(KRVECTOR3 impulse, KRVECTOR3 point)
{
	// Masses are not scaled, so an impulse scales like a speed. Bullet wants the point relative to
	// the centre.
	m_pParts->body.applyImpulse(ToBullet(impulse), ToBullet(point - GetCenter()));
	m_pParts->body.activate();
}

bool Body::IsAwake() const
{
	return m_bEnabled && m_pParts->body.isActive();
}

void Body::SetAwake(bool awake)
{
	if (awake)
		return m_pParts->body.activate();
	// A body put to sleep with speed left would move on with it when woken.
	m_pParts->body.setLinearVelocity({0, 0, 0});
	m_pParts->body.setAngularVelocity({0, 0, 0});
	m_pParts->body.forceActivationState(ISLAND_SLEEPING);
}

// Moves the body without turning it, takes out the part of the velocity that goes into the
// surface, and drops the old contacts. Those are found by the broadphase handle, which a body has
// only while enabled.
void Body::PutBack(KRVECTOR3 center, KRVECTOR3 normal)
{
	Place(GetPlacement() * Translation(center - GetCenter()));
	// Both sides' restitution as in an ordinary contact: 0.5 * 0.5 gives 1.25, so -100 along the
	// normal becomes +25. A limb has 0 and just stops. A body already moving away keeps its
	// velocity.
	const float rebound = 1 + m_pParts->body.getRestitution() * RESTITUTION;
	SetVelocity(GetVelocity() - normal * (std::min(Dot(GetVelocity(), normal), 0.0f) * rebound));
	// Its contacts are those of the wrong side.
	m_World.m_pParts->broadphase.getOverlappingPairCache()->cleanProxyFromPairs(m_pParts->body.getBroadphaseHandle(),
	                                                                            &m_World.m_pParts->dispatcher);
}

Joint::Joint(Body &parent, Body &limb, const Cone &cone) : m_World(limb.m_World), m_pParts(std::make_unique<Parts>())
{
	// Both frames have the cone's axis as X, and differ by no twist.
	btRigidBody &a = parent.m_pParts->body, &b = limb.m_pParts->body;
	// Both directions must have unit length for these turns. The parent's frame looks along the
	// middle and the limb's along the limb itself, so the swing is measured from the middle and
	// not from how the limb lies now.
	const btQuaternion middle = shortestArcQuat({1, 0, 0}, ToAxis(cone.middle));
	const btQuaternion along = shortestArcQuat(ToAxis(cone.middle), ToAxis(cone.limb)) * middle;
	auto joint =
	    std::make_unique<btConeTwistConstraint>(a, b, FrameIn(a, middle, cone.pivot), FrameIn(b, along, cone.pivot));
	joint->setLimit(cone.swing, cone.swing, cone.twist);
	m_pParts->constraint = std::move(joint);
	SetEnabled(true);
}

Joint::Joint(Body &parent, Body &limb, const Hinge &hinge) : m_World(limb.m_World), m_pParts(std::make_unique<Parts>())
{
	btRigidBody &a = parent.m_pParts->body, &b = limb.m_pParts->body;
	const btQuaternion turn = shortestArcQuat({0, 0, 1}, ToAxis(hinge.axis));
	auto joint =
	    std::make_unique<btHingeConstraint>(a, b, FrameIn(a, turn, hinge.pivot), FrameIn(b, turn, hinge.pivot));
	// Both frames are alike, so the present pose is 0. Negating swaps the ends: -0.5 to 1.5
	// becomes -1.5 to 0.5, still in rising order.
	joint->setLimit(-hinge.most, -hinge.least); // Bullet counts the parent's turn
	// A motor that aims at speed 0 with little strength acts as friction. The mass is read once,
	// here, so the limb needs its mass before the joint is made; 10 kilograms give 0.04.
	joint->enableAngularMotor(true, 0, JOINT_FRICTION * limb.GetMass());
	m_pParts->constraint = std::move(joint);
	SetEnabled(true);
}

Joint::~Joint()
{
	// The world and the two bodies still refer to the constraint, so it is taken out before it is
	// freed.
	SetEnabled(false);
}

void Joint::SetEnabled(bool enabled)
{
	// The flag keeps a constraint from being added twice. The true passed along is what stops the
	// two bodies from colliding with each other.
	if (enabled && !m_bEnabled)
		m_World.m_pParts->world.addConstraint(m_pParts->constraint.get(), true);
	else if (!enabled && m_bEnabled)
		m_World.m_pParts->world.removeConstraint(m_pParts->constraint.get());
	m_bEnabled = enabled;
}
