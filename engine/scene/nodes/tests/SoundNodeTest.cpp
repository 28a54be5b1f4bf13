/*
 * Checks when a sound node is heard, how many sound players are busy and when the node deletes
 * itself. The fixture silences everything and puts the view 100 units from where AddSound places a
 * noise by default. The tests then let scene time run and compare IsSounding with the global
 * player count.
 */
#include "engine/scene/nodes/SoundNode.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/audio/SoundSystem.h"
#include "engine/effects/EffectRef.h"
#include "engine/effects/KRSFX.h"
#include "engine/scene/tests/Witness.h"
#include "tests/TestScene.h"

namespace
{
struct SoundNodeTest : testing::Test
{
	SoundNodeTest()
	{
		// The players are shared by the whole process, so one left over from an earlier test would
		// upset CountPlayers.
		gAudioManager->StopAllSounds(true);
		scene.Look({0, 0, 60}, {0, 100, 60});
		gdwFrameCount = 1;
	}

	SoundNode &AddSound(const std::string &settings, KRVECTOR3 place = {0, 100, 60})
	{
		SoundNode &sound = scene.Add<SoundNode>("noise", place);
		Describe(sound, settings);
		return sound;
	}
	static uint32_t CountPlayers()
	{
		return gSoundSystem->CountTotalSoundPlayers() - gSoundSystem->CountFreeSoundPlayers();
	}

	TestScene scene;
};
} // namespace

TEST_F(SoundNodeTest, AOneShotWaitsPlaysToItsEndAndLeavesNothing)
{
	// A handle turns null when its node is deleted, so the test may ask after a node that has
	// removed itself.
	const Handle<SoundNode> bell = &AddSound("sound=am_bell play=1 delay=2");
	const Handle<SoundNode> missing = &AddSound("sound=nothing play=1");
	scene.Run(1.9f);
	EXPECT_FALSE(missing);
	ASSERT_TRUE(bell);
	EXPECT_FALSE(bell.Get()->IsSounding());
	// 1.9 + 0.3 = 2.2 seconds, just past the delay of 2: the node goes as soon as it has started
	// the bell.
	scene.Run(0.3f);
	EXPECT_FALSE(bell);
	EXPECT_EQ(CountPlayers(), 1u) << "it rings on";
	EXPECT_TRUE(scene.RunUntil([] { return CountPlayers() == 0; }, 12));
}

TEST_F(SoundNodeTest, RandomSoundsRepeatAfterTheirPauseWhileSomebodyIsNear)
{
	SoundNode &bird = AddSound("sound=am_bird oneshot=0 random=1,2,3 outer=1000");
	ASSERT_TRUE(scene.RunUntil([&] { return bird.IsSounding(); }, 2));
	for (int i = 0; i < 3; ++i)
	{
		ASSERT_TRUE(scene.RunUntil([&] { return !bird.IsSounding(); }, 4));
		// Silence must outlast 1.9 seconds and end within the next 1.2, so the pause lies between
		// 1.9 and 3.1.
		EXPECT_FALSE(scene.RunUntil([&] { return bird.IsSounding(); }, 1.9f));
		EXPECT_TRUE(scene.RunUntil([&] { return bird.IsSounding(); }, 1.2f));
	}
	bird.SetPos({0, 2000, 0});
	// Four seconds let a cry that has begun die away; the six after them are longer than any pause
	// measured above.
	scene.Run(4);
	EXPECT_FALSE(scene.RunUntil([&] { return bird.IsSounding(); }, 6));
}

TEST_F(SoundNodeTest, ALoopGoesOnInItsOwnSceneUntilItIsStopped)
{
	KRSceneContainer &cellar = scene.AddScene("cellar", {0, 0, -200}, {100, 100, -100});
	for (const char *kind : {"loops=1 play=1 oneshot=0", "ambient=1 oneshot=0"})
	{
		SoundNode &generator = AddSound(std::string("sound=am_generator samescene=1 ") + kind);
		const auto isHeard = [&](float seconds)
		{
			scene.Run(seconds);
			return generator.IsSounding() && CountPlayers() == 1;
		};
		// Eleven seconds is more than the 10.5 after which an endless sample is gone from a node
		// that does not loop.
		EXPECT_TRUE(isHeard(11)) << kind;
		scene.Look({50, 50, -150}, {0, 0, -150}, &cellar);
		EXPECT_FALSE(isHeard(0.1f)) << kind;
		scene.Look({0, 0, 60}, {0, 100, 60});
		EXPECT_TRUE(isHeard(0.1f)) << kind;
		gAudioManager->StopAllSounds(false); // as the HOME menu does
		EXPECT_TRUE(isHeard(0.1f)) << kind;
		generator.Stop();
		EXPECT_EQ(CountPlayers(), 0u) << kind;
	}
}

TEST_F(SoundNodeTest, EndlessSamplesAreEndedWhenTheNodeDoesNotLoop)
{
	const Handle<SoundNode> engine = &AddSound("sound=am_generator play=1");
	scene.Run(9.5f);
	ASSERT_TRUE(engine && engine.Get()->IsSounding());
	scene.Run(1);
	EXPECT_FALSE(engine);
	EXPECT_EQ(CountPlayers(), 0u);
}

TEST_F(SoundNodeTest, AnEndlessSampleThatIsCutOffGivesItsPlayerBack)
{
	const Handle<SoundNode> engine = &AddSound("sound=am_generator play=1");
	scene.Run(1);
	ASSERT_TRUE(engine && engine.Get()->IsSounding());
	gAudioManager->StopAllSounds(false);
	scene.Run(0.2f);
	EXPECT_FALSE(engine);
	EXPECT_EQ(CountPlayers(), 0u);
}

TEST_F(SoundNodeTest, ARestartEndsTheLoopsOfEffectsAndBeginsThoseOfTheLevelAnew)
{
	const Handle<SoundNode> generator = &AddSound("sound=am_generator loops=1 play=1 oneshot=0");
	scene.PutAsset("sfx", "wreck", "[sound]\nload am_fire\nlooping\n");
	EffectRef("wreck")->Start(Translation({0, 100, 60}), &scene.GetScene());
	scene.Run(0.2f);
	ASSERT_EQ(CountPlayers(), 2u);

	gAudioManager->StopAllSounds(false);
	gCommander->BroadcastCommand(0, "sdel", nullptr, 0);
	// Of the two players, the effect's must stay silent, while the generator takes one again by
	// itself.
	scene.Run(0.2f);
	EXPECT_TRUE(generator && generator.Get()->IsSounding());
	EXPECT_EQ(CountPlayers(), 1u);
}
