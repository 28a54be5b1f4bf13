/*
 * Runs effects in a small test scene: emitters and their particles, drawing, script parsing,
 * shared copies, restarts and triggers. The fixture provides an effect called "dot" that emits a
 * single particle, so in many tests the number of living particles tells how many starts took
 * place. Effects make their own emitters and lights, which is why the helpers search the whole
 * scene for them. Tests move time on with Step, Run or RunUntil, and their expected numbers follow
 * from rate, lifetime and elapsed seconds.
 */
#include "engine/effects/KRSFX.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/collision/Collision.h"
#include "engine/effects/EmitterNode.h"
#include "engine/effects/ParticleManager.h"
#include "engine/effects/SFXNode.h"
#include "engine/files/SnapshotStream.h"
#include "engine/files/TextReader.h"
#include "engine/physics/ProximityManager.h"
#include "engine/scene/lights/LightManager.h"
#include "engine/scene/lights/LightNode.h"
#include "engine/scene/tests/Witness.h"
#include "engine/script/TimeManager.h"
#include "platform/console/gx.h"
#include "tests/Damage.h"
#include "tests/TestScene.h"

#include <algorithm>
#include <iterator>

namespace
{
// One particle that stands still where the effect was started, for two seconds.
constexpr char DOT[] = "[emitter]\nloadmesh quad\nloadmtl fx_cloud\nemitquantity 1\nnumparticles 50\nrate 1000\n"
                       "startvelocity 0 0 0\nstartvariance 0 0 0\ntotalforce 0 0 0\nsettime 3 2\n";

struct EffectsTest : testing::Test
{
	EffectsTest() { scene.PutAsset("sfx", "dot", DOT); }
	// The snapshot is global, and the restart test sets its time; left alone, that would carry
	// over into later tests.
	~EffectsTest() override { gSnapshot = {}; }

	EmitterNode &AddEmitter(const std::string &settings, KRVECTOR3 place = {0, 0, 100})
	{
		EmitterNode &emitter = scene.Add<EmitterNode>("fountain", place);
		// The caller's settings come after the defaults, so a test can name a key again, as those
		// with their own material or particle count do.
		Describe(emitter, "mesh=quad material=fx_cloud particles=100 " + settings);
		return emitter;
	}

	template <class Class>
	static std::vector<Class *> FindAll()
	{
		std::vector<Class *> found;
		TestScene::GetScene().ForEachNode(
		    [&](Node &node)
		    {
			    if (auto *one = dynamic_cast<Class *>(&node))
				    found.push_back(one);
		    });
		return found;
	}

	// Particles come emitter by emitter, the oldest first within each, so the last one is the
	// youngest of the last emitter.
	static std::vector<Particle> GetParticles()
	{
		std::vector<Particle> all;
		for (const EmitterNode *emitter : FindAll<EmitterNode>())
			std::ranges::copy(emitter->GetParticleGroup().particles, std::back_inserter(all));
		return all;
	}

	TestScene scene;
};
} // namespace

TEST_F(EffectsTest, AnEmitterGivesItsCountAtItsRateAndThenRests)
{
	EmitterNode &emitter = AddEmitter("emit=10 rate=40", {3000, 0, 100});
	// At 40 a second, 0.14 seconds are worth 5.6 particles, of which five are whole.
	scene.Run(0.14f);
	EXPECT_EQ(GetParticles().size(), 5u);
	scene.Run(0.5f);
	EXPECT_EQ(GetParticles().size(), 10u);
	EXPECT_TRUE(emitter.IsVisible());
	// The emitter stands 3000 from the world's origin, so a radius measured from there would be
	// far above 200.
	EXPECT_LT(emitter.GetBSRadius(), 200) << "measured from the emitter";
	for (const Particle &particle : GetParticles())
		EXPECT_TRUE(emitter.InRadius(particle.vPosition, emitter.GetBSRadius()));
	// The tenth particle is born at about 0.25 seconds and lives for 6, so it is gone when the
	// clock reaches 6.34.
	scene.Run(5.7f);
	EXPECT_FALSE(emitter.NeedRefresh() || emitter.IsVisible());

	scene.Run(0.8f);
	// Had the rest been counted, 0.94 seconds at this rate would release all ten at once.
	emitter.SetNumParticlestoEmit(10);
	scene.Run(0.14f);
	EXPECT_EQ(GetParticles().size(), 5u) << "its rest does not count";
}

TEST_F(EffectsTest, DenseSmokeHidesWhatIsBehindItEvenWithParticlesOff)
{
	gParticleManager->SetEnabled(false);
	const EmitterNode &dust = AddEmitter("emit=10");
	EmitterNode &smoke = AddEmitter("emit=100 rate=20 opaque=50");
	const auto look = [&](uint32_t mask) {
		// The sweep has no radius and runs from x -200 to 200 at height 100, straight through both
		// emitters.
		return scene.GetScene().SphereIntersectsAnything({{-200, 0, 100}, {400, 0, 0}, 0, mask});
	};
	// At 20 a second the smoke has about 18 particles at the first look and 24 at the second, and
	// only the latter are dense enough. The same smoke then stops sight but not a shot.
	scene.Run(0.9f);
	EXPECT_FALSE(look(SWEEP_SIGHT));
	scene.Run(0.3f);
	const auto hit = look(SWEEP_SIGHT);
	EXPECT_TRUE(hit && hit->node == &smoke);
	EXPECT_FALSE(look(SWEEP_SHOT));
	EXPECT_FALSE(dust.NeedRefresh());
}

TEST_F(EffectsTest, EndlessSmokeIsFullAtOnceAndNoCountIsTrusted)
{
	// The particle count asked for does not even fit a signed 32-bit number, yet exactly the limit
	// must come out. After a single step the oldest particle is nearly five seconds old, so the
	// emitter begins as if it had long been running.
	AddEmitter("emit=-1 rate=100000 particles=4000000000");
	scene.Step();
	EXPECT_EQ(GetParticles().size(), EmitterNode::MOST_PARTICLES);
	EXPECT_GT(GetParticles()[0].fAge, 4.9f);
}

TEST_F(EffectsTest, ParticlesBounceOrDieOnTheGround)
{
	// A particle of radius 1 falls from height 10 at 20 a second and so touches the ground after
	// 0.45 seconds, at 4.5 along x. Bouncing turns its fall round and scales each axis: 10 and -20
	// become 5 and 5.
	const std::string falling = "emit=1 rate=1000 velocity=10,0,-20 variance=0,0,0 force=0,0,0 radius=1 ";
	const EmitterNode &bouncing = AddEmitter(falling + "physics=1 dampening=0.5,0.5,0.25", {0, 0, 10});
	EmitterNode &dying = AddEmitter(falling + "physics=2", {100, 0, 10});
	dying.SetCollisionSFX("dot", 1);
	scene.Run(0.6f);
	// One is the bouncing particle and the other the dot that the dying one started where it hit,
	// since its own is gone.
	ASSERT_EQ(GetParticles().size(), 2u);
	EXPECT_AT(bouncing.GetParticleGroup().particles.at(0).vVelocity, 5, 0, 5);
	EXPECT_TRUE(dying.GetParticleGroup().particles.empty());
	EXPECT_LT(Distance(GetParticles()[1].vPosition, {104.5f, 0, 0}), 0.5f);
}

TEST_F(EffectsTest, ParticlesAreDrawnInTheirOwnColoursAndByLayer)
{
	scene.PutAsset("mtl", "flat", "Material 1\nParticleMaterial\ndiffusemap 0 white\n");
	const auto add = [&](KRVECTOR3 place, int32_t layer, int32_t red, int32_t alpha)
	{
		EmitterNode &emitter =
		    AddEmitter("material=flat emit=1 rate=1000 velocity=0,0,0 variance=0,0,0 force=0,0,0", place);
		emitter.SetLayer(layer);
		// Green is 0 in the first two intervals and 200 in the last two, so it shows how far the
		// blend has come.
		for (int32_t i = 0; i < 4; ++i)
		{
			emitter.SetIntervalScale(i, 40);
			emitter.SetIntervalColor(i, red, i < 2 ? 0 : 200, 255 - red, alpha);
		}
	};
	// The red particle is further away than the blue one but in a higher layer, so it is drawn
	// over it. At half opacity that gives 128 red and 127 blue, and both bring a green of 100. The
	// nearest has layer 12, which is not drawn; otherwise it would cover the others in full red.
	add({0, 300, 100}, 5, 255, 128);
	add({0, 200, 100}, 1, 0, 255);
	add({0, 100, 100}, 12, 255, 255);
	gEnvironment->AddLight("point", "lamp")->SetPos({0, 900, 0}); // which must not shade them
	scene.Look({0, 0, 100}, {0, 100, 100});
	scene.Run(2); // halfway from the second interval to the third
	scene.Draw();
	const GXColor seen = GXPeekPixel(320, 228);
	EXPECT_NEAR(seen.r, 128, 3);
	EXPECT_NEAR(seen.g, 100, 3);
	EXPECT_NEAR(seen.b, 127, 3);
}

TEST(ParticleLook, TurnsThePagesOfItsFlipBook)
{
	ParticleLook look;
	look.fFlipRows = look.fFlipColumns = 4;
	look.fFlipRate = 8;
	// Age 0.3 is frame 2 in row 0, so x is (1 + 2) / 4 and y is (0 - 1) / 4.
	EXPECT_EQ(look.GetTexCoord({1, 1}, 0.3f), (KRVECTOR2{0.75f, -0.25f}));
	EXPECT_EQ(look.GetTexCoord({0, 0}, 0.7f), (KRVECTOR2{1.25f, 0.25f}));
}

TEST_F(EffectsTest, AScriptFillsItsRecords)
{
	// The text mixes good lines with awkward ones: both kinds of line ending, a section nobody
	// knows, an indented key, keys without values and a second decal section, which replaces the
	// first entirely.
	const std::string text = "sethighpriority 1\r\n\r\n# a comment\n[unknown]\nforce 1\n"
	                         "[emitter]\nstartposvariance 10, 10, 0\n pos 7 7 7\nemitquantity -1\nsetscale 4 9\nrate\n"
	                         "setphysics 2 1 3 0.5 0.25 0\nsetcollisionsfx dot 2\n"
	                         "[light]\nsetcolor 2 255 51 0 255\nsetrange 6 1\nstart -1\n"
	                         "[sound]\nload \"am_bell\"\nloopingly\nrange 5 60\n[sndrndgroup]\n"
	                         "[decal]\nmesh mark\n[decal]\nlist 1\n[shockwave]\nrange 300\nforce 50\n"
	                         "[vibration]\nenvelope 0.1 0.8 0.5\n";
	const auto parse = [](const std::string &bytes)
	{
		TextReader reader("test.sfx", bytes);
		EffectScript script;
		script.ParseScript(reader);
		return script;
	};
	const EffectScript script = parse(text);
	const EmitterNode::Emission &emission = script.emitters.at(0).GetEmitter().m_Emission;
	EXPECT_TRUE(script.bHighPriority);
	EXPECT_AT(emission.vPositionVariance, 10, 10, 0);
	EXPECT_AT(emission.vStartPosition, 0, 0, 0) << "a key begins in the first column";
	EXPECT_EQ(emission.nMode, EmitterNode::DIE_ON_CONTACT) << "a line without its value takes none from the next";
	EXPECT_AT(emission.vDampening, 0.5f, 0.25f, 0);
	EXPECT_TRUE(emission.pCollisionEffect);
	EXPECT_EQ(script.emitters[0].GetEmitNumParticles(), -1);
	// Colours are written from 0 to 255, so 51 becomes 0.2.
	EXPECT_FLOAT_EQ(script.lights.at(0).aIntervals[2].color.g, 0.2f);
	EXPECT_EQ(script.lights[0].nLoopCount, -1);
	EXPECT_EQ(script.sounds.at(0).sName, "am_bell");
	EXPECT_TRUE(script.sounds[0].bLooping && script.soundGroupChance >= 1);
	EXPECT_TRUE(!script.decal->pMesh && script.decal->nList == 1);
	EXPECT_EQ(script.shockWave->fForce, 50);
	EXPECT_NEAR(script.vibrations.at(0).GetStrength(750), 0.259f, 0.001f);

	ExpectSurvivesDamage(text, parse);
	// This effect names itself as its collision effect. Loading must end and leave that reference
	// empty, for an effect holding itself would never lose its last use.
	scene.PutAsset("sfx", "echo", "[emitter]\nsetcollisionsfx echo 1\n");
	EXPECT_FALSE(EffectRef("echo")->GetScript().emitters.at(0).GetEmitter().m_Emission.pCollisionEffect);
}

TEST_F(EffectsTest, CopiesTakeTurnsAndEndWithTheLastHolder)
{
	EffectRef effect("dot", 3);
	EXPECT_EQ(EffectRef("DOT").Get(), effect.Get());
	EXPECT_FALSE(EffectRef("nothing"));
	Node &rocket = scene.Add<BoneNode>("rocket");
	// There are three copies for four starts, so the fourth takes over the emitter of the first.
	// The particle that this emitter gave at x 1 lives on, hence three emitters but four
	// particles.
	for (const float x : {1.0f, 2.0f, 3.0f, 4.0f})
	{
		effect->Start(Translation({x, 0, 0}), &scene.GetScene(), true, x == 1 ? &rocket : nullptr);
		scene.Step();
	}
	const std::vector<EmitterNode *> emitters = FindAll<EmitterNode>();
	ASSERT_EQ(emitters.size(), 3u);
	EXPECT_EQ(emitters[0]->GetPos().x, 4) << "and it has left its carrier";
	EXPECT_EQ(GetParticles().size(), 4u);

	scene.Command(std::string(emitters[1]->GetName()) + ".delete()"); // only puts it out
	scene.Step();
	EXPECT_EQ(GetParticles().size(), 3u);
	// Giving up the last reference ends the effect, and its emitters leave the scene with it.
	effect = {};
	EXPECT_TRUE(FindAll<EmitterNode>().empty());
}

TEST_F(EffectsTest, AStartPlaysThePartsAskedForAndOutlivesItsScene)
{
	scene.PutAsset("sfx", "bang",
	               std::string(DOT) + "[light]\nsettime 1 1\nsetcolor 0 255 255 255 255\nsetrange 0 90\n"
	                                  "[decal]\nmesh mark\nmaterial mark_stone\n[shockwave]\nrange 300\nforce 50\n");
	const EffectRef effect("bang");
	Witness &bystander = scene.Add<Witness>("bystander", {100, 0, 0});
	// Only lights and sounds are asked for, so the sum below must find no particle, no mark and no
	// blast felt by the bystander.
	effect->Start({}, &scene.GetScene(), true, nullptr, -1, SFX_LIGHTS | SFX_SOUNDS);
	scene.Step();
	EXPECT_TRUE(FindAll<LightNode>().at(0)->IsActive());
	EXPECT_EQ(GetParticles().size() + scene.GetScene().CountDecals(0) + bystander.Take().size(), 0u);

	// A sweep down to the floor yields the contact that StartOnSurface needs to place its mark.
	const auto floor = scene.GetScene().SphereIntersectsAnything({{0, 0, 50}, {0, 0, -100}, 0, SWEEP_SHOT});
	ASSERT_TRUE(floor);
	effect->StartOnSurface(*floor, &scene.GetScene());
	scene.Step();
	EXPECT_EQ(GetParticles().size(), 1u);
	EXPECT_EQ(scene.GetScene().CountDecals(0), 1u);
	EXPECT_EQ(bystander.Take(), "blast50;");

	KRSceneContainer &shed = scene.AddScene("shed", {0, 0, -200}, {100, 100, -100});
	// Nine starts share eight lights, so the ninth takes one that is already in use. Removing the
	// scene ends all eight with it, and the next start has to make do with a new one.
	for (int i = 0; i < 9; ++i)
		effect->Start({}, &shed);
	EXPECT_EQ(gLightManager->GetLights().size(), 8u);
	gEnvironment->RemoveScene("shed");
	effect->Start({}, &scene.GetScene());
	scene.Step();
	EXPECT_EQ(gLightManager->GetLights().size(), 1u);
}

TEST_F(EffectsTest, ARestartPutsOutWhatBeganAfterTheCheckpoint)
{
	const EffectRef effect("dot", 2);
	effect->Start({}, &scene.GetScene());
	// The snapshot falls between the two starts. With two copies each start has an emitter of its
	// own, so only the second is newer than the snapshot and is put out, along with its particle.
	gSnapshot.tTaken = gTimeManager->GetGameTime();
	scene.Step();
	effect->Start({}, &scene.GetScene());
	scene.Step();
	EXPECT_FALSE(FindAll<EmitterNode>().at(0)->StopEmittingFromNewEmitters());
	EXPECT_TRUE(FindAll<EmitterNode>().at(1)->StopEmittingFromNewEmitters());
	EXPECT_EQ(GetParticles().size(), 1u);
}

TEST_F(EffectsTest, AnEffectTriggerPlaysOnEntryOrOnActivation)
{
	gProximityManager->SetActive(true);
	Witness &walker = scene.Add<Witness>("walker", {500, 0, 0});
	gProximityManager->RegisterMover(&walker);
	Describe(scene.Add<SFXNode>("mine"), "effect=dot ambient=0 shape=0 radius=50 top=80 count=2 exit=walker.out()");
	// Each round walks in and out again, and the third entry adds nothing because the count is 2.
	// All of it takes under a second, so no dot has yet died of age.
	for (const size_t played : {1u, 2u, 2u})
	{
		for (const float x : {0.0f, 500.0f})
		{
			walker.SetPos({x, 0, 0});
			scene.Run(0.1f);
		}
		EXPECT_EQ(GetParticles().size(), played);
	}
	// The exit command must not run, as an effect trigger ignores leaving.
	EXPECT_EQ(walker.Take(), "");

	Describe(scene.Add<SFXNode>("charge"), "effect=dot shape=-1");
	scene.Run(0.1f);
	// The new trigger has played once without being told to, because it begins activated.
	EXPECT_EQ(GetParticles().size(), 3u);
	scene.Command("charge.activate(1)");
	scene.Run(0.1f);
	EXPECT_EQ(GetParticles().size(), 4u);
}

TEST_F(EffectsTest, AnAmbientEffectPlaysNowAndThenWithinItsBox)
{
	Describe(scene.Add<SFXNode>("drips", {500, 0, 100}),
	         "effect=dot shape=1 halfx=40 halfy=40 halfz=40 interval=5 chance=2");
	// An age this small means that the particle was born in the step just made.
	const auto isBorn = [] { return !GetParticles().empty() && GetParticles().back().fAge < 0.001f; };
	for (int i = 0; i < 5; ++i)
	{
		// One step makes the last particle too old to count as newborn. The next must then stay
		// away for 2.9 seconds and appear within 4.2 more, which encloses pauses of 3 to 7
		// seconds.
		scene.Step();
		EXPECT_FALSE(scene.RunUntil(isBorn, 2.9f));
		ASSERT_TRUE(scene.RunUntil(isBorn, 4.2f));
		EXPECT_LT(Distance(GetParticles().back().vPosition, {500, 0, 100}), 40);
	}
	scene.Command("drips.activate(0)");
	scene.Step();
	// Eight seconds are longer than the longest pause, so silence here proves that the trigger is
	// off.
	EXPECT_FALSE(scene.RunUntil(isBorn, 8));
}

TEST_F(EffectsTest, EveryEffectOfTheDiscFindsWhatItNamesAndComesToAnEnd)
{
	testing::internal::CaptureStderr();
	// The references are kept to the end, since an effect without a holder would take its emitters
	// away before they had finished.
	std::vector<EffectRef> effects;
	for (const auto &file : std::filesystem::directory_iterator(scene.m_sDisc + "/sfx"))
	{
		const EffectRef &effect = effects.emplace_back(file.path().stem().c_str());
		for (const SFXSoundInfo &sound : effect->GetScript().sounds)
			EXPECT_NE(gAudioManager->GetSoundID(sound.sName.c_str()), -1) << sound.sName;
		effect->Start(Translation({0, 0, 5}), &scene.GetScene());
	}
	EXPECT_TRUE(scene.RunUntil([] { return std::ranges::none_of(FindAll<EmitterNode>(), &Node::NeedRefresh); }, 60));
	EXPECT_EQ(scene.GetScene().CountDecals(1), 3u) << "the three blasts have scorched the ground";
	// Anything written to the error stream while the effects load and play fails the test.
	EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}
