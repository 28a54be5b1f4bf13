/*
 * Simulates the same falling heap in two worlds and reports the processor time of each and their
 * ratio. MakePit, PlaceOf and AxisOf give both the same start; OurPit scales it by
 * UNITS_PER_METRE, while BulletPit takes it in metres. FallingBoxes builds both pits before its
 * loop, which keeps the building out of its sums, and then calls Frame on each in turn. Each pit
 * keeps its state, so a round goes on where the last one ended.
 */
#include "engine/collision/BoundingVolumes.h"
#include "engine/collision/OBBTree.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/scene/BoneNode.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/script/TimeManager.h"

#include <benchmark/benchmark.h>
#include <btBulletDynamicsCommon.h>
#include <ctime>
#include <optional>

// 512 turned boxes of a metre fall into a pit and never sleep. One round is a frame of two steps: through the physics
// manager with its nodes, reports and sweeps, and in Bullet alone. They take turns, so that a busy
// machine slows both alike. The ratio should be 1.2 at most.

namespace
{
constexpr int BOXES = 512, FRAMES = 600;
constexpr float HALF_PIT = 8; // metres, as all lengths here

// Eight layers of 8 by 8. Box 75 is at column 3, row 1, layer 1, which gives (-0.9, -4.5, 2.8).
// The spacing of 1.8 exceeds a unit cube's diagonal of 1.73, so the boxes don't touch at the start
// however they are turned.
KRVECTOR3 PlaceOf(int box)
{
	return {(box % 8 - 3.5f) * 1.8f, (box / 8 % 8 - 3.5f) * 1.8f, 1 + box / 64 * 1.8f};
}

KRVECTOR3 AxisOf(int box)
{
	return Normalized({std::sin(float(box)), std::cos(float(box)), 0.5f});
}

// The same walls and floor for both
std::vector<CollisionTriangle> MakePit(float unitsPerMetre)
{
	std::vector<CollisionTriangle> triangles;
	const KRVECTOR3 up = WORLD_UP * 40 * unitsPerMetre;
	for (float yaw = 45; yaw < 360; yaw += 90)
	{
		// The corners lie on the diagonals, so they are farther out than the walls by the root of
		// two: 11.3 m for walls 8 m from the middle.
		const float reach = HALF_PIT * std::sqrt(2.0f) * unitsPerMetre;
		const KRVECTOR3 from = YawDirection(yaw) * reach, to = YawDirection(yaw + 90) * reach;
		triangles.insert(triangles.end(), {{from, from + up, to + up}, {from, to + up, to}});
		// Two of the four rounds add half of the floor each; the halves meet along the diagonal
		// between opposite corners.
		if (yaw == 45 || yaw == 225)
			triangles.push_back({from, to, -from});
	}
	return triangles;
}

struct OurPit
{
	OurPit()
	{
		KRSceneContainer &scene = environment.GetLevel().AddScene(std::make_unique<KRSceneContainer>("pit"));
		scene.AddTerrain(std::make_unique<OBBTree>(MakePit(UNITS_PER_METRE)));
		for (int box = 0; box < BOXES; ++box)
		{
			KRMATRIX turn;
			const KRVECTOR3 axis = AxisOf(box);
			MatRotationAxis(&turn, axis, box);
			auto *node = new BoneNode;
			node->SetScene(&scene);
			node->Place(turn * Translation(PlaceOf(box) * UNITS_PER_METRE));
			node->EnsureBoundingVolumes().AddToTail(BoxBVol{{}, KRVECTOR3{0.5f, 0.5f, 0.5f} * UNITS_PER_METRE});
			node->SetPhysicsMass(1);
			node->SetPhysicsDamping(0);
			node->RegisterPhysics(OBJECT_RIGID_BODY);
		}
		// Sets the starting time to zero, so that the first Frame covers one frame's time like the
		// others.
		physics.Refresh({});
	}

	void Frame()
	{
		for (int box = 0; box < BOXES; ++box)
			physics.SetActive(OBJECT_RIGID_BODY, box, true);
		// Multiplying before dividing gives 16, 33, 50 and so on, so the rounding never adds up
		// over the frames.
		physics.Refresh(KRAbsoluteTime(++frames * 1000 / 60));
	}

	Commander commander;
	TimeManager time;
	PhysicsManager physics;
	Environment environment;
	int frames = 0;
};

btVector3 ToBullet(KRVECTOR3 vector)
{
	return {vector.x, vector.y, vector.z};
}

struct BulletPit
{
	BulletPit()
	{
		world.setGravity({0, 0, -GRAVITY / UNITS_PER_METRE});
		for (const CollisionTriangle &triangle : MakePit(1))
			triangles.addTriangle(ToBullet(triangle.a), ToBullet(triangle.b), ToBullet(triangle.c));
		// Bullet builds the tree over the triangles in this constructor, so the mesh must be
		// complete by now. That is why the shape is optional and made late.
		pit.emplace(&triangles, true);
		Add(0, *pit, {});
		for (int box = 0; box < BOXES; ++box)
			Add(1, cube, PlaceOf(box), AxisOf(box), box);
	}

	void Add(float mass, btCollisionShape &shape, KRVECTOR3 place, KRVECTOR3 axis = WORLD_UP, float angle = 0)
	{
		btVector3 inertia{0, 0, 0};
		// Mass 0 makes a body static in Bullet. Its inertia stays zero, and a triangle mesh could
		// not compute one.
		if (mass > 0)
			shape.calculateLocalInertia(mass, inertia);
		btRigidBody &body = *bodies.emplace_back(std::make_unique<btRigidBody>(mass, nullptr, &shape, inertia));
		body.setCenterOfMassTransform(
		    btTransform(btQuaternion({axis.x, axis.y, axis.z}, angle), {place.x, place.y, place.z}));
		body.setFriction(0.8f); // as ours, or the two heaps would differ
		body.setActivationState(DISABLE_DEACTIVATION);
		world.addRigidBody(&body);
	}

	void Frame()
	{
		// With 0 as the most substeps, Bullet makes a single step of just the time given, so two
		// calls make a sixtieth of a second.
		for (int step = 0; step < 2; ++step)
			world.stepSimulation(1.0f / 120, 0);
	}

	// Bullet owns neither bodies nor shapes. The world is declared last and so destroyed first,
	// while all that it points to still exists.
	std::vector<std::unique_ptr<btRigidBody>> bodies;
	btTriangleMesh triangles;
	std::optional<btBvhTriangleMeshShape> pit;
	btBoxShape cube{{0.5f, 0.5f, 0.5f}};
	btDefaultCollisionConfiguration configuration;
	btCollisionDispatcher dispatcher{&configuration};
	btDbvtBroadphase broadphase;
	btSequentialImpulseConstraintSolver solver;
	btDiscreteDynamicsWorld world{&dispatcher, &broadphase, &solver, &configuration};
};

template <class Pit>
double MillisecondsOfFrame(Pit &pit)
{
	const std::clock_t start = std::clock();
	pit.Frame();
	return 1000.0 * (std::clock() - start) / CLOCKS_PER_SEC;
}

void FallingBoxes(benchmark::State &state)
{
	OurPit ourPit;
	BulletPit bulletPit;
	double ours = 0, bullet = 0;
	for (auto _ : state)
	{
		ours += MillisecondsOfFrame(ourPit);
		bullet += MillisecondsOfFrame(bulletPit);
	}
	// The means are right only because Iterations fixes the number of rounds at FRAMES. The ratio
	// is that of the sums, so costly frames weigh more.
	state.counters = {{"our_ms", ours / FRAMES}, {"bullet_ms", bullet / FRAMES}, {"ratio", ours / bullet}};
}
BENCHMARK(FallingBoxes)->Iterations(FRAMES)->Unit(benchmark::kMillisecond);
} // namespace

BENCHMARK_MAIN();
