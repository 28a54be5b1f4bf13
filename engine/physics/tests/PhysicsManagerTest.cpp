/*
 * Puts bullets, crates, barrels, men and rag dolls into a small scene, lets frames pass and
 * compares where they end, and what they were told, with worked-out values. Yard builds the scene
 * and registers its objects with the global physics manager, which calls back into Thing and Man;
 * those record hits, stress and warnings and answer as the test has set them. Man also turns
 * contact pushes back into his next move, so walking tests run the whole loop of move, contact and
 * correction. Physics is a Yard made anew for each test, while the repeat test owns one and
 * rebuilds the level in it.
 */
#include "engine/physics/PhysicsManager.h"

#include "engine/collision/BoundingVolumes.h"
#include "engine/collision/RigidBodyState.h"
#include "engine/mesh/MeshNode.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "tests/PlainCharacter.h"
#include "tests/TestScene.h"

#include <algorithm>
#include <cstring>
#include <functional>

namespace
{
constexpr int32_t FIRST_BONE = 0, RIGHT_THIGH = 2, RIGHT_CALF = 3, RIGHT_FOOT = 4, HEAD_BONE = 22;

// A copy of what the callback was given, together with the body's speed at that moment; the answer
// to the hit may change or end the motion afterwards.
struct Hit
{
	const Node *other;
	TRIANGLE_COLLISION_DATA contact;
	KRVECTOR3 velocity;
	float impulse;
};

// A bullet, a crate or a door, which remembers its hits.
struct Thing : MeshNode
{
	CollisionResponse HandleCollision(Node *other, const TRIANGLE_COLLISION_DATA &contact, float *impulse) override
	{
		hits.push_back({other, contact, GetBodyVelocity(), *impulse});
		// Taken before the callback runs, because that may delete this very object. From there on
		// the method may touch nothing but its locals.
		const CollisionResponse result = answer;
		// A copy as well: the callback may clear onHit or delete its owner, and would otherwise
		// destroy its own captures while it runs.
		if (const auto act = onHit)
			act();
		return result;
	}
	KRVECTOR3 GetBodyVelocity() const { return gPhysicsManager->GetLinearVelocity(GetPhysicsType(), GetPhysicsSlot()); }
	bool IsMoving() const { return gPhysicsManager->GetActive(GetPhysicsType(), GetPhysicsSlot()); }

	std::vector<Hit> hits;
	CollisionResponse answer = RESPONSE_SOLID;
	std::function<void()> onHit;
};

// He keeps what the physics tells him, and walks and falls as a soldier does.
struct Man : PlainCharacter
{
	void TryToMove() override
	{
		m_vMove = {};
		if (doll >= 0 || !HasPhysics())
			return;
		KRVECTOR3 move = step;
		// The exchange uses a push up once. Only the part of the move that goes against the normal
		// is taken out: a move of (3, 2, 0) against the normal (-1, 0, 0) has a dot product of -3
		// and becomes (0, 2, 0), so he slides. A move away from the wall has a positive product,
		// which the min turns to 0.
		if (std::exchange(m_Contacts.m_bPushPending, false))
			move = move - m_Contacts.m_vPushNorm * std::min(Dot(move, m_Contacts.m_vPushNorm), 0.0f) +
			       m_Contacts.m_vPushVec;
		float floor;
		GetScene()->GetTerrainHeight(GetFloatBoneWorldPos(), &floor);
		// Cleared before the new move, so that IsBlocked does not go on telling of an earlier one.
		m_Contacts.m_bMoveBlocked = false;
		// The height that his feet lack to the floor is added to the move; on a step 8 units
		// higher that lifts him by 8.
		gPhysicsManager->MoveCharacter(GetPhysicsSlot(), move + WORLD_UP * (floor - GetFloatBoneWorldPos().z));
	}
	CollisionResponse HandleCollision(Node *, const TRIANGLE_COLLISION_DATA &contact, float *) override
	{
		parts.push_back(contact.part);
		if (mortal && doll < 0)
			GoLimp();
		// Asked after GoLimp, so the very shot that fells him is already answered as a hit on a
		// rag doll.
		return doll < 0 ? RESPONSE_NOTHING_MORE : RESPONSE_PUSH_RAG_DOLL;
	}
	void GoLimp() { doll = gPhysicsManager->RegisterRagDoll(GetPhysicsSlot(), m_pMesh->GetBones(), true); }
	// HasPhysics turns false here, which is how the rag doll tests know that he has come to rest.
	void DoneDying() override
	{
		m_pMesh->SetAnimating(false);
		UnregisterPhysics();
	}
	std::optional<KRVECTOR3> GetDestination() const override { return destination; }
	void AdjustDestination(KRVECTOR3) override
	{
		destination.reset();
		step = {};
	}
	void AddShotStress(float amount) override { stress.push_back(amount); }
	void WarnOfGrenade(KRVECTOR3) override { ++warnings; }
	bool IsBlocked() const { return m_Contacts.m_bMoveBlocked; }
	KRVECTOR3 Bone(int32_t bone) const { return GetBoneWorldMat(bone).GetPos(); }
	float GetKneeBend() const // degrees; negative is the way that no knee goes
	{
		// The turn of the thigh away from its rest pose. Undoing it on the shin leaves the bend of
		// the knee alone, however he lies. A straight leg then points along -Z and gives 0; a shin
		// that points along +Y, behind him, gives 90.
		const KRMATRIX thighTurn = Inverse(m_pMesh->GetBones()[RIGHT_THIGH].rest) * GetBoneWorldMat(RIGHT_THIGH);
		const KRVECTOR3 shin = TransformDirection(Bone(RIGHT_FOOT) - Bone(RIGHT_CALF), Inverse(thighTurn));
		return Degrees(std::atan2(shin.y, -shin.z));
	}

	KRVECTOR3 step; // of each frame
	std::optional<KRVECTOR3> destination;
	bool mortal = false;
	int32_t doll = -1, warnings = 0;
	std::vector<int32_t> parts;
	std::vector<float> stress;
};

struct Yard : TestScene
{
	Thing &Shoot(KRVECTOR3 from, KRVECTOR3 velocity, const Man *shooter = nullptr)
	{
		Thing &bullet = Add<Thing>("bullet", from);
		bullet.answer = RESPONSE_REMOVE_PROJECTILE;
		// The slot must exist before the next calls, which address the bullet by it.
		bullet.SetPhysicsSlot(OBJECT_BULLET, gPhysicsManager->RegisterBullet(bullet));
		gPhysicsManager->SetLinearVelocity(OBJECT_BULLET, bullet.GetPhysicsSlot(), velocity);
		if (shooter)
			gPhysicsManager->SetIgnoreAABB(OBJECT_BULLET, bullet.GetPhysicsSlot(), OBJECT_CHARACTER,
			                               shooter->GetPhysicsSlot());
		return bullet;
	}

	// Its model is the built-in square, which faces +Z and is one unit wide.
	Thing &AddDoor(KRVECTOR3 middle)
	{
		Thing &door = Add<Thing>("door");
		door.LoadMesh("quad");
		// The rows turn its X upwards, leave its Y and send its normal from +Z to -X, each a
		// hundredfold. So it is 100 wide and 100 high, faces those who come from smaller x, and
		// stands on the ground when its middle is at 50.
		door.Place(MatrixFromRows({0, 0, 100}, {0, 100, 0}, {-100, 0, 0}, middle));
		door.RegisterPhysics(OBJECT_STATIC);
		return door;
	}

	// A cube of that half size, or a ball of that radius.
	Thing &Drop(KRVECTOR3 position, float size, bool round = false, KRVECTOR3 velocity = {}, KRVECTOR3 spin = {})
	{
		Thing &thing = Add<Thing>("crate", position);
		thing.SetPhysicsMass(20);
		thing.SetPhysicsRadius(size);
		// Without a box the radius alone gives the shape, a ball. Both have to be set before the
		// simulation starts.
		if (!round)
			thing.EnsureBoundingVolumes().AddToTail(BoxBVol{{}, {size, size, size}});
		EXPECT_TRUE(thing.StartPhysicsSimulation(velocity, spin));
		return thing;
	}

	Man &AddMan(KRVECTOR3 feet)
	{
		Man &man = Add<Man>("man");
		man.StandAt(feet);
		man.SetPhysicsSlot(OBJECT_CHARACTER, gPhysicsManager->RegisterCharacter(man));
		return man;
	}

	// Eight steps that come down from x = -96 to x = 0.
	void AddSteps()
	{
		// Each slab reaches back to x = -300, so they lie on one another without gaps. The lowest
		// ends at x = 0 with its top at 8, the highest at x = -84 with its top at 64.
		for (float step = 0; step < 8; ++step)
			AddWall({-300, -300, step * 8}, {-12 * step, 300, step * 8 + 8});
	}

	// Half sizes run from 2 to 13, and heights and spins differ too, so that the crates land at
	// different times and angles. They start above the top step and fly towards +X, down the
	// stairs.
	std::vector<Thing *> TumbleCrates()
	{
		AddSteps();
		std::vector<Thing *> crates;
		for (float i = 0; i < 12; ++i)
			crates.push_back(&Drop({-85, i * 25 - 140, 100 + i * 5}, 2 + i, false, {90, 0, 0}, {i / 4, 5, 1}));
		return crates;
	}
};

// The fixture class of the test library has a Run of its own, so without the using declaration the
// name would be ambiguous.
struct Physics : testing::Test, Yard
{
	using Yard::Run;
};
} // namespace

// ---- Bullets

TEST_F(Physics, NoBulletPassesAThinWall)
{
	AddWall({1000, -500, 0}, {1000.1f, 500, 900});
	// At 60 frames a second the slowest covers 33 units in a frame and the fastest some 83000,
	// against a wall that is 0.1 thick.
	for (const float speed : {2000.0f, 37000.0f, 60000.0f, 5e6f})
	{
		Thing &bullet = Shoot({0, 0, 300}, {speed, 0, 0});
		Run(1);
		ASSERT_EQ(bullet.hits.size(), 1u) << speed;
		const Hit &hit = bullet.hits[0];
		EXPECT_EQ(hit.other, nullptr);
		EXPECT_EQ(hit.contact.scene, &GetScene());
		EXPECT_NE(hit.contact.GetHitMaterial(), nullptr);
		EXPECT_EQ(hit.contact.normal, (KRVECTOR3{-1, 0, 0}));
		// 1000 / speed is the time of flight: the slowest falls for half a second, the fastest for
		// 0.0002.
		EXPECT_NEAR(hit.contact.point.z, 300 - GRAVITY / 2 * Square(1000 / speed), 0.1f);
		EXPECT_EQ(hit.velocity.x, speed);
		EXPECT_NEAR(bullet.GetPos().x, 999.9f, 0.1f);
	}
}

TEST_F(Physics, ABulletFindsItsSceneBehindSeveralPortalsInOneFrame)
{
	KRSceneContainer &hall = AddScene("hall", {100, -100, 0}, {200, 100, 200});
	KRSceneContainer &garden = AddScene("garden", {200, -100, 0}, {3000, 100, 200});
	AddDoorway(GetScene(), hall, {100, -50, 0}, {100, 50, 100});
	AddDoorway(hall, garden, {200, -50, 0}, {200, 50, 100});
	AddWall({2000, -100, 0}, {2010, 100, 200}, &garden);
	// 500 units a frame: the doorways at 100 and 200 both lie on the path of the first one.
	Thing &bullet = Shoot({0, 0, 50}, {30000, 0, 0});
	Run(0.5f);
	ASSERT_EQ(bullet.hits.size(), 1u);
	EXPECT_EQ(bullet.hits[0].contact.scene, &garden);
	EXPECT_EQ(bullet.GetScene(), &garden);
}

TEST_F(Physics, AShotLeavesItsShooterFrightensBystandersAndNamesTheBone)
{
	Man &shooter = AddMan({}), &bystander = AddMan({700, 100, 0}), &behind = AddMan({-60, 0, 0}),
	    &target = AddMan({1500, 0, 0});
	Step();
	for (const int32_t bone : {HEAD_BONE, RIGHT_CALF})
	{
		const CharacterOBB::HitBox &box = *target.GetCharacterOBB()->FindBox(bone);
		const KRVECTOR3 aim = TransformPoint(box.center, target.GetBoneWorldMat(bone)), from = shooter.GetPos();
		// It starts in the middle of the shooter, so it would hit him at once if he were not
		// ignored.
		Thing &bullet = Shoot(from, Normalized(aim - from) * 37000, &shooter);
		Run(0.2f);
		ASSERT_EQ(bullet.hits.size(), 1u);
		EXPECT_EQ(bullet.hits[0].other, &target);
		EXPECT_EQ(bullet.hits[0].contact.part, bone);
	}
	EXPECT_EQ(target.parts, (std::vector{HEAD_BONE, RIGHT_CALF}));
	ASSERT_EQ(bystander.stress.size(), 2u);
	EXPECT_NEAR(bystander.stress[0], 0.125f, 0.01f);
	EXPECT_TRUE(shooter.stress.empty() && behind.stress.empty());
}

TEST_F(Physics, PoolsFillUpAndSlotsComeBack)
{
	std::vector<Thing *> bullets;
	// One more than the pool holds: number 255 gets the last slot and number 256 goes without.
	for (int i = 0; i < 257; ++i)
		bullets.push_back(&Shoot({0, 0, 500}, {}));
	EXPECT_TRUE(bullets[255]->HasPhysics());
	EXPECT_FALSE(bullets[256]->HasPhysics());
	delete bullets[7];
	EXPECT_EQ(Shoot({}, {}).GetPhysicsSlot(), 7);
	// It has neither a radius nor a box, so there is no shape to simulate.
	EXPECT_FALSE(Add<Thing>("shapeless").StartPhysicsSimulation());

	gPhysicsManager->Cleanup();
	EXPECT_FALSE(bullets[0]->HasPhysics()); // or its end would take the slot from a bullet of the next level
}

TEST_F(Physics, HandlersMayDeleteWhatTheyLike)
{
	enum Victim
	{
		DOOR,
		BULLET,
		NEXT_BULLET,
		EVERYTHING
	};
	for (const Victim victim : {DOOR, BULLET, NEXT_BULLET, EVERYTHING})
	{
		// Rounds lie 200 apart, so the doors, 100 wide, do not get in the way of the next round's
		// bullets.
		const float y = victim * 200;
		Thing &door = AddDoor({100, y, 50}), &first = Shoot({0, y, 50}, {30000, 0, 0}),
		      &second = Shoot({0, y, 60}, {30000, 0, 0});
		int told = 0;
		Thing *heir = nullptr;
		first.onHit = second.onHit = [&] { ++told; };
		door.onHit = [&]
		{
			// Cleared first, since the door may be gone afterwards and a second bullet must not
			// run this again.
			door.onHit = {};
			if (victim == EVERYTHING)
				return gPhysicsManager->Cleanup();
			delete (victim == DOOR ? &door : victim == BULLET ? &first : &second);
			heir = &Shoot({0, y, 500}, {}); // takes the slot that may have come free
		};
		Run(0.1f);
		// Both bullets are told when the door goes, the remaining one when a bullet goes, and none
		// after a cleanup.
		EXPECT_EQ(told, victim == DOOR ? 2 : victim == EVERYTHING ? 0 : 1) << victim;
		// The newcomer must not inherit a hit that was found for the former owner of its slot.
		EXPECT_TRUE(!heir || heir->hits.empty());
	}
}

// ---- Rigid bodies

TEST_F(Physics, CratesTumbleDownStepsAndComeToRest)
{
	const std::vector<Thing *> crates = TumbleCrates();
	ASSERT_TRUE(RunUntil([&] { return std::ranges::none_of(crates, &Thing::IsMoving); }, 12));
	for (const Thing *crate : crates)
	{
		// The smallest crate has a half size of 2, so a centre below that would mean that it had
		// sunk in. The upper bound of 50 shows that none stayed on the top step, at 64.
		EXPECT_GT(crate->GetPos().z, 1.5f);
		EXPECT_LT(crate->GetPos().z, 50);
		const auto landing = std::ranges::find(crate->hits, nullptr, &Hit::other);
		ASSERT_NE(landing, crate->hits.end());
		EXPECT_NE(landing->contact.GetHitMaterial(), nullptr);
		// The mass of 20 times a change of speed of 100.
		EXPECT_GT(landing->impulse, 20 * 100);
		// A crate that reported its resting contact in every frame would pass 60 within a second.
		EXPECT_LT(crate->hits.size(), 60u);
	}
}

TEST_F(Physics, NothingFallsThroughAFloorAndBallsStopRolling)
{
	std::vector<Thing *> things;
	// Odd ones are balls. The last starts downwards at 4950, some 82 units a frame, with a radius
	// of 1.7.
	for (int i = 0; i < 100; ++i)
		things.push_back(&Drop({i % 10 * 300.0f - 1500, i / 10 * 300.0f - 1500, 50.0f + i * 7}, 1 + i % 7 * 0.7f, i % 2,
		                       {60, 20, i * -50.0f}, {3, i * 0.2f, 0}));
	EXPECT_TRUE(RunUntil([&] { return std::ranges::none_of(things, &Thing::IsMoving); }, 25));
	// For a cube the radius is its half size, so one left standing on an edge fails too.
	for (const Thing *thing : things)
		EXPECT_NEAR(thing->GetPos().z, thing->GetPhysicsProperties()->fRadius, 0.3f);
}

TEST_F(Physics, ARocketFliesOnOnePushAndStopsAtWhatItHits)
{
	Man &shooter = AddMan({});
	const Node *targets[] = {&AddMan({2000, 0, 0}), &AddDoor({1000, 0, 50})};
	// The door comes first because it hides the man; it is deleted before his turn.
	for (const Node *target : {targets[1], targets[0]})
	{
		Thing &rocket = Drop({-5, 0, 50}, 2, true, {100, 0, 0});
		gPhysicsManager->SetIgnoreAABB(OBJECT_RIGID_BODY, rocket.GetPhysicsSlot(), OBJECT_CHARACTER,
		                               shooter.GetPhysicsSlot());
		rocket.answer = RESPONSE_REMOVE_PROJECTILE;
		rocket.SetAcceleration({});
		rocket.SetPhysicsDamping(0);
		rocket.SetPhysicsMass(5);
		// The force lasts for one frame: 100 * 3000 / 60 adds 5000 to the 100 it starts with.
		// Without gravity and damping it keeps exactly that 5100.
		rocket.SetAppliedForce(KRVECTOR3{100, 0, 0} * 5 * 3000);
		Run(1);
		ASSERT_EQ(rocket.hits.size(), 1u);
		EXPECT_EQ(rocket.hits[0].other, target);
		EXPECT_NEAR(rocket.hits[0].velocity.x, 5100, 1);
		EXPECT_NEAR(rocket.hits[0].contact.point.x, target->GetPos().x, 20);
		EXPECT_FALSE(rocket.IsMoving());
		delete target;
		delete &rocket;
	}
}

TEST_F(Physics, AGrenadeWarnsThoseNearItUntilItsTimeIsUp)
{
	Man &near = AddMan({600, 0, 0}), &far = AddMan({700, 0, 0});
	// A handle, because the grenade deletes itself during the test and the handle then turns
	// false.
	const Handle<Thing> grenade = &Drop({0, 0, 2}, 2, true);
	grenade.Get()->SetPhysicsRayCaster(true);
	grenade.Get()->SetPhysicsDeleteTime(3.5f);
	Run(3); // it has long been asleep
	// One warning a frame, 60 a second for 3 seconds.
	EXPECT_EQ(near.warnings, 180);
	EXPECT_EQ(far.warnings, 0);

	// The paused second must not count: 3 + 0.4 is still short of 3.5, and 0.2 more is past it.
	gPhysicsManager->SetPaused(true);
	Run(1);
	gPhysicsManager->SetPaused(false);
	Run(0.4f);
	EXPECT_TRUE(grenade);
	Run(0.2f);
	EXPECT_FALSE(grenade);
}

TEST_F(Physics, ASleeperFallsWhenItsSupportGoes)
{
	Thing &lower = Drop({0, 0, 10}, 10), &upper = Drop({0, 0, 30}, 10);
	ASSERT_TRUE(RunUntil([&] { return !upper.IsMoving(); }, 5));
	EXPECT_NEAR(upper.GetPos().z, 30, 0.3f);
	lower.UnregisterPhysics();
	Run(1);
	EXPECT_NEAR(upper.GetPos().z, 10, 0.3f);
}

TEST_F(Physics, AShotRocksABarrelAndAToppledOneRollsOut)
{
	auto &barrel = dynamic_cast<MeshNode &>(AddFromScript("barrel", "barrel", {0, 0, 18}));
	const auto isAtRest = [&] { return !gPhysicsManager->GetActive(OBJECT_RIGID_BODY, barrel.GetPhysicsSlot()); };
	ASSERT_TRUE(RunUntil(isAtRest, 4));
	EXPECT_LT(Distance(barrel.GetPos(), {0, 0, 17.6f}), 0.5f);
	// Above the middle, so that the shot tips the barrel as well as pushing it.
	Shoot({-100, 0, 30}, {30000, 0, 0});
	Run(0.1f);
	EXPECT_GT(barrel.GetPos().x, 0.5f);

	// A quarter turn about X lays its axis along Y, so that the speed along X makes it roll.
	barrel.Place(RotationX(PI / 2) * Translation({0, 0, 13}));
	barrel.SetLinearVelocity({150, 0, 0});
	ASSERT_TRUE(RunUntil(isAtRest, 12));
	EXPECT_GT(barrel.GetPos().x, 50);
	EXPECT_NEAR(barrel.GetPos().z, 11.4f, 0.6f);
}

TEST(PhysicsRuns, RepeatToTheLastBitAlsoInASecondLevel)
{
	Yard yard;
	const auto run = [&]
	{
		gEnvironment->DumpEnvironment();
		yard.AddScene("field", {-1000, -1000, 0}, {1000, 1000, 1000});
		gEnvironment->SetLevelActive(true);
		const std::vector<Thing *> crates = yard.TumbleCrates();
		// On the second step, whose top is at 16, in the way of the crates.
		Man &man = yard.AddMan({-20, 0, 16});
		man.GoLimp();
		yard.Run(3);
		std::vector<KRMATRIX> places = {man.GetBoneWorldMat(HEAD_BONE)};
		for (const Thing *crate : crates)
			places.push_back(crate->GetTransform());
		return places;
	};
	const std::vector<KRMATRIX> first = run(), second = run();
	// The last crate started at 155, so this shows that the runs being compared did move.
	ASSERT_LT(first.back().GetPos().z, 60);
	// Compared as bytes, without tolerance: anything left over from the first level would show up
	// here.
	EXPECT_EQ(std::memcmp(first.data(), second.data(), first.size() * sizeof(KRMATRIX)), 0);
}

// ---- Characters

TEST_F(Physics, AManSlidesAlongWallsAndStopsInACorner)
{
	AddWall({100, -500, 0}, {101, 500, 100});
	AddWall({-500, 300, 0}, {500, 301, 100});
	Man &man = AddMan({});
	man.step = {3, 2, 0};
	Run(0.25f);
	EXPECT_FALSE(man.IsBlocked());
	Run(1.25f);
	EXPECT_TRUE(man.IsBlocked());
	// He stops 15.25 short of the wall. The 180 in y is 90 frames at 2, so sliding costs him no
	// speed along it.
	EXPECT_NEAR(man.GetPos().x, 84.75f, 0.2f);
	EXPECT_NEAR(man.GetPos().y, 180, 2);
	Run(10);
	EXPECT_NEAR(man.GetPos().x, 84.75f, 0.25f);
	EXPECT_NEAR(man.GetPos().y, 284.75f, 0.25f);
}

TEST_F(Physics, AManClimbsStepsAtFullSpeed)
{
	AddSteps();
	Man &man = AddMan({60, 0, 0});
	man.step = {-3, 0, 0};
	Run(1);
	// 60 frames at 3 are 180 units from x = 60, so the steps have not slowed him.
	EXPECT_NEAR(man.GetPos().x, -120, 1);
	EXPECT_NEAR(man.GetFloatBoneWorldPos().z, 64, 0.5f);
}

TEST_F(Physics, AManPassesAnOpenDoorOnlyAndMeetsWhatStandsBesideIt)
{
	KRSceneContainer &hall = AddScene("hall", {100, -200, 0}, {400, 200, 200});
	AddDoorway(GetScene(), hall, {100, -40, 0}, {100, 40, 90});
	AddWall({105, 10, 0}, {140, 100, 60}, &hall);
	Thing &door = AddDoor({80, 0, 50});
	Man &man = AddMan({});
	man.step = {3, 0, 0};
	Run(1);
	// The same 15.25 before the door at 80.
	EXPECT_NEAR(man.GetPos().x, 64.75f, 0.1f);
	const Sweep through{{0, 0, 50}, {200, 0, 0}, 1, SWEEP_SHOT};
	const auto hit = gPhysicsManager->RayIntersectsStaticObject(through);
	EXPECT_TRUE(hit && hit->node == &door);

	gPhysicsManager->SetActive(OBJECT_STATIC, door.GetPhysicsSlot(), false);
	EXPECT_FALSE(gPhysicsManager->RayIntersectsStaticObject(through));
	ASSERT_TRUE(RunUntil([&] { return man.GetScene() == &hall; }, 1));
	EXPECT_LT(man.GetPos().y, -3); // the cupboard has turned him aside before he came in
}

TEST_F(Physics, MenPassEachOtherAndGiveUpAPlaceThatIsTaken)
{
	Man &left = AddMan({-100, 0, 0}), &right = AddMan({100, 0, 0});
	left.step = {2, 0, 0};
	right.step = {-2, 0, 0};
	Man &standing = AddMan({0, 500, 0}), &coming = AddMan({100, 500, 0});
	coming.step = {-2, 0, 0};
	coming.destination = standing.GetPos();
	Run(3);
	EXPECT_GT(left.GetPos().x, 100);
	EXPECT_LT(right.GetPos().x, -100);
	EXPECT_FALSE(coming.destination);
	// About two body radii of 15.25: he gives up on touching the one who stands there.
	EXPECT_NEAR(Distance(coming.GetPos(), standing.GetPos()), 31, 1.5f);
	EXPECT_NEAR(standing.GetPos().x, 0, 3);
}

TEST_F(Physics, AManShovesACrateUpToTheWallAndAVehicleShovesHim)
{
	AddWall({200, -500, 0}, {201, 500, 100});
	Thing &crate = Drop({60, 0, 16}, 16);
	crate.LoadMesh("crate");
	Man &man = AddMan({});
	man.step = {1, 0, 0};
	Run(4);
	// The wall at 200 less the crate's half size of 16.
	EXPECT_NEAR(crate.GetPos().x, 184, 4);
	EXPECT_LT(man.GetPos().x, 160);
	// Shoving a crate must not be reported to him as a hit.
	EXPECT_TRUE(man.parts.empty());

	man.step = {};
	Thing &truck = AddDoor({190, 0, 50});
	crate.UnregisterPhysics();
	// Step stands in the loop's increment, so a frame follows each move. The truck goes from 190
	// to -50 and sweeps him along before it.
	for (int frame = 0; frame < 60; ++frame, Step())
		truck.Move({-4, 0, 0});
	EXPECT_NEAR(man.GetPos().x, truck.GetPos().x - 15, 5);
}

// ---- Rag dolls

TEST_F(Physics, AShotManFallsInOnePieceAndLiesStill)
{
	for (float yaw = 0; yaw < 360; yaw += 60)
	{
		const KRVECTOR3 place{yaw * 5, 0, 0};
		Man &man = AddMan(place);
		man.mortal = true;
		Step();
		// Measured while he stands, to be compared with the fallen body.
		const float shin = Distance(man.Bone(RIGHT_CALF), man.Bone(RIGHT_FOOT)),
		            thigh = Distance(man.Bone(RIGHT_THIGH), man.Bone(RIGHT_CALF));
		Shoot(place + KRVECTOR3{0, 0, 52} - YawDirection(yaw) * 100, YawDirection(yaw) * 30000);
		float mostBend = 0, leastBend = 0;
		// RunUntil asks this again and again, so it also gathers the extremes of the knee on the
		// way down.
		const auto liesStill = [&]
		{
			const float bend = man.GetKneeBend();
			mostBend = std::max(mostBend, bend);
			leastBend = std::min(leastBend, bend);
			return !man.HasPhysics();
		};
		ASSERT_TRUE(RunUntil(liesStill, 7)) << yaw;
		// The hinge allows 120 degrees; the rest is give in the joint.
		EXPECT_LT(mostBend, 135) << yaw;
		EXPECT_GT(leastBend, -12) << yaw;
		EXPECT_FALSE(gPhysicsManager->GetConstrainedBodyActive(man.doll));

		Step();
		for (int32_t bone = FIRST_BONE; bone <= HEAD_BONE; ++bone)
			EXPECT_NEAR(man.Bone(bone).z, 11, 11) << yaw << " " << bone;
		// The foot has no body of its own and follows the calf rigidly, so this length must hold
		// almost exactly. Thigh and calf are two bodies, whose joint may give a little.
		EXPECT_NEAR(Distance(man.Bone(RIGHT_CALF), man.Bone(RIGHT_FOOT)), shin, 0.01f);
		EXPECT_NEAR(Distance(man.Bone(RIGHT_THIGH), man.Bone(RIGHT_CALF)), thigh, 0.5f);
		EXPECT_LT(Distance(man.GetPos(), place), 70);
	}
}

TEST_F(Physics, ABlastThrowsARagDollButNotThroughAWall)
{
	AddWall({100, -500, 0}, {100.5f, 500, 900});
	Man &man = AddMan({});
	man.GoLimp();
	gPhysicsManager->AddForceToConstrainedBody(man.doll, {30000, 0, 14500});
	// He must get near the wall first, or the check that no bone is beyond it would prove nothing.
	ASSERT_TRUE(RunUntil([&] { return man.GetPos().x > 70; }, 0.5f));
	ASSERT_TRUE(RunUntil([&] { return !man.HasPhysics(); }, 8));
	for (int32_t bone = FIRST_BONE; bone <= HEAD_BONE; ++bone)
		EXPECT_LT(man.Bone(bone).x, 100.5f) << bone;
}
