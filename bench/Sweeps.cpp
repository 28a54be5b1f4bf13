/*
 * Builds the same landscape for each benchmark and times four things: the making of a triangle
 * tree, a sphere and a ray sent through our trees, and Bullet's ray. Measure gives the last three
 * the same starts and moves in turn and reports the share that hit, so the two rays can be
 * compared by their answers as well as their time.
 */
#include "engine/collision/OBBTree.h"

#include <benchmark/benchmark.h>
#include <btBulletCollisionCommon.h>
#include <random>

// Sweeps through 100,000 triangles, hills with huts on them, beside Bullet's ray through the same. Our sphere should
// cost at most twice that ray. The argument is the sweep's length: a step, and a shot.

namespace
{
// 200 * 200 squares of ground and 2500 huts of 4 walls, with 2 triangles each, make 80,000 +
// 20,000.
constexpr int CELLS = 200, HUTS = 2500, SWEEPS = 4096;
constexpr float CELL = 40;

KRVECTOR3 Ground(float x, float y)
{
	return {x * CELL, y * CELL, 60 * std::sin(x * 0.11f) * std::cos(y * 0.07f)};
}

struct Landscape
{
	Landscape()
	{
		for (int x = 0; x < CELLS; ++x)
			for (int y = 0; y < CELLS; ++y)
				AddQuad(Ground(x, y), Ground(x + 1, y), Ground(x + 1, y + 1), Ground(x, y + 1));
		for (int hut = 0; hut < HUTS; ++hut)
		{
			const KRVECTOR3 foot = Somewhere(), up{0, 0, 100};
			for (float side = 0; side < 360; side += 90)
			{
				// A hut is four upright walls without a roof, with corners 40 from its middle. Its
				// number turns it by as many degrees: hut 30 has corners at 30, 120, 210 and 300.
				const KRVECTOR3 from = foot + YawDirection(side + hut) * 40,
				                to = foot + YawDirection(side + hut + 90) * 40;
				AddQuad(from, to, to + up, from + up);
			}
		}
		for (int i = 0; i < SWEEPS; ++i)
		{
			starts.push_back(Somewhere() + KRVECTOR3{0, 0, 50});
			// Rises or falls by at most 0.2 before it is brought to length 1, which lets Measure
			// multiply it by the wanted length.
			directions.push_back(Normalized(YawDirection(Share() * 360) + WORLD_UP * (Share() * 0.4f - 0.2f)));
		}
	}

	void AddQuad(KRVECTOR3 a, KRVECTOR3 b, KRVECTOR3 c, KRVECTOR3 d)
	{
		triangles.insert(triangles.end(), {{a, b, c}, {a, c, d}});
	}
	float Share() { return std::uniform_real_distribution<float>()(random); }
	KRVECTOR3 Somewhere() { return Ground(Share() * CELLS, Share() * CELLS); }

	// Left at its default seed, so every Landscape comes out the same.
	std::mt19937 random;
	std::vector<CollisionTriangle> triangles;
	std::vector<KRVECTOR3> starts, directions;
};

template <class Sweep>
void Measure(benchmark::State &state, const Landscape &land, Sweep sweep)
{
	size_t count = 0, hits = 0;
	for (auto _ : state)
	{
		const size_t i = count++ % SWEEPS;
		hits += sweep(land.starts[i], land.directions[i] * state.range(0));
	}
	state.counters["hit"] = static_cast<double>(hits) / count;
}

void Building(benchmark::State &state)
{
	const Landscape land;
	for (auto _ : state)
		benchmark::DoNotOptimize(TriangleTree(land.triangles));
}

void OurSphere(benchmark::State &state)
{
	const Landscape land;
	const OBBTree tree(land.triangles);
	Measure(state, land,
	        [&](KRVECTOR3 start, KRVECTOR3 move) {
		        return tree.SphereIntersectsOBBTree({start, move, 15, SWEEP_COLLIDEABLE}, {}).has_value();
	        });
}

void OurRay(benchmark::State &state)
{
	const Landscape land;
	const TriangleTree tree(land.triangles);
	Measure(state, land, [&](KRVECTOR3 start, KRVECTOR3 move) { return tree.CastRay(start, move).has_value(); });
}

void BulletRay(benchmark::State &state)
{
	// Triangles, starts and ends all shrink by the same 32, which changes no hit.
	const auto convert = [](KRVECTOR3 v) { return btVector3(v.x, v.y, v.z) / 32; };
	const Landscape land;
	btTriangleMesh mesh;
	for (const CollisionTriangle &triangle : land.triangles)
		mesh.addTriangle(convert(triangle.a), convert(triangle.b), convert(triangle.c));
	// The shape refers to the mesh, and the object to the shape, without copying: all three must
	// last through the measurement.
	btBvhTriangleMeshShape shape(&mesh, true);
	btCollisionObject object;
	object.setCollisionShape(&shape);
	Measure(state, land,
	        [&](KRVECTOR3 start, KRVECTOR3 move)
	        {
		        const btTransform from(btQuaternion::getIdentity(), convert(start)),
		            to(btQuaternion::getIdentity(), convert(start + move));
		        btCollisionWorld::ClosestRayResultCallback nearest(from.getOrigin(), to.getOrigin());
		        // Tests this one object without a world around it, so no search among objects is
		        // in the time.
		        btCollisionWorld::rayTestSingle(from, to, &object, &shape, object.getWorldTransform(), nearest);
		        return nearest.hasHit();
	        });
}

BENCHMARK(Building)->Unit(benchmark::kMillisecond);
BENCHMARK(OurSphere)->Arg(40)->Arg(2000);
BENCHMARK(OurRay)->Arg(40)->Arg(2000);
BENCHMARK(BulletRay)->Arg(40)->Arg(2000);
} // namespace

BENCHMARK_MAIN();
