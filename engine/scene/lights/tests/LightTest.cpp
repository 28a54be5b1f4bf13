/*
 * Checks lights through the scene: which ones a drawn view picks and in what order, how light
 * blends at a doorway, brightness at a point, a flashing lamp, and the replay of its script dump.
 * Each test builds its own TestScene and fills it through AddLight, then draws, steps or sends
 * script commands. A view's choice is compared as a list of ranges, so order counts too.
 */
#include "engine/scene/lights/LightManager.h"

#include "engine/scene/level/PortalNode.h"
#include "engine/scene/lights/LightNode.h"
#include "engine/scene/tests/Witness.h"
#include "tests/TestScene.h"

#include <sstream>

namespace
{
LightNode &AddLight(const char *name, KRVECTOR3 place, const char *settings, const char *type = "point")
{
	LightNode &light = *gEnvironment->AddLight(type, name);
	light.Place(Translation(place));
	Describe(light, settings);
	return light;
}

// Each light of these tests is known by its range.
std::vector<float> GetRanges(const KRHardwareLightEnv &set)
{
	std::vector<float> ranges;
	for (const KRLIGHT &light : set.GetLights())
		ranges.push_back(light.range);
	return ranges;
}
} // namespace

TEST(Lights, AViewTakesTheBurningPointLightsOfTheSceneNearestReachFirst)
{
	TestScene scene;
	scene.Look({0, 0, 60}, {0, 100, 60});
	// Reach is distance less range: large is 900 - 800 = 100 away and small 300 - 10 = 290, so
	// large comes first although it stands further off.
	AddLight("small", {0, 300, 60}, "range=10");
	AddLight("large", {0, 900, 60}, "range=800");
	// Each of the next five lights fails one condition, and its own range would show in the list
	// if it slipped in.
	AddLight("behind", {0, -900, 60}, "range=11");
	AddLight("off", {0, 300, 60}, "range=12 active=0");
	AddLight("spot", {0, 300, 60}, "range=13", "spot");
	AddLight("ambient", {0, 300, 60}, "range=14 ordinary=0");
	AddLight("cellar", {0, 300, 60}, "range=15").SetScene(&scene.AddScene("below", {0, 0, -200}, {100, 100, -100}));
	AddLight("sfxlightflash", {0, 300, 60}, "range=16");
	scene.Draw();
	KRLightEnv &chosen = scene.GetScene().GetLights();
	EXPECT_EQ(GetRanges(chosen.GetStaticLights()), (std::vector<float>{800, 10}));
	EXPECT_EQ(GetRanges(chosen.GetEffectLights()), std::vector<float>{16});

	scene.Command("large.delete()");
	// Without a Draw no new view is chosen, so the moth asks a choice that dates from before the
	// deletion.
	scene.Step();
	KRVECTOR3 place;
	KRCOLORVALUE color;
	float range;
	EXPECT_TRUE(scene.Add<BoneNode>("moth", {0, 500, 60}).CalculateAveragePointLight(&place, &color, &range))
	    << "the last view's choice may be asked after a light has died";
	scene.Draw();
	EXPECT_EQ(GetRanges(chosen.GetStaticLights()), std::vector<float>{10});
}

TEST(Lights, ThoseOfTwoScenesMixNearThePortalBetweenThem)
{
	TestScene scene(TestScene::EMPTY);
	KRSceneContainer &hall = scene.AddScene("hall", {-200, -400, 0}, {200, 0, 120});
	KRSceneContainer &yard = scene.AddScene("yard", {-200, 0, 0}, {200, 400, 120});
	scene.AddDoorway(hall, yard, {-50, 0, 0}, {50, 0, 120});
	AddLight("red", {0, -200, 60}, "range=500 diffuse=1,0,0,1").SetScene(&hall);
	AddLight("blue", {0, 200, 60}, "range=600 diffuse=0,0,1,1").SetScene(&yard);
	scene.Look({0, -300, 60}, {0, 0, 60}, &hall);
	scene.Draw();

	KRVECTOR3 place;
	KRCOLORVALUE color;
	float range;
	const PortalNode *door = hall.GetPortals().front();
	// At 100 units from the doorway no mix is expected. At 50 the hall's light weighs 3/4 and the
	// yard's 1/4: y = 0.75 * -200 + 0.25 * 200 = -100. The range is the larger one, not a mix,
	// which would be 525.
	EXPECT_FALSE(hall.CalculatePortalBoundaryPointLight({0, -100, 60}, door, &place, &color, &range));
	ASSERT_TRUE(hall.CalculatePortalBoundaryPointLight({0, -50, 60}, door, &place, &color, &range));
	EXPECT_AT(place, 0, -100, 60);
	EXPECT_FLOAT_EQ(color.r, 0.75f);
	EXPECT_FLOAT_EQ(color.b, 0.25f);
	EXPECT_EQ(range, 600);
}

TEST(Lights, IntensityIsFiniteEverywhere)
{
	TestScene scene;
	AddLight("even", {100, 0, 0}, "range=100 attenuation=1,0,0 diffuse=0.2,0.8,0.4,1");
	AddLight("plain", {0, 900, 0}, "range=100");
	KRVECTOR3 source;
	// With constant attenuation distance does not matter inside the range, and the strongest
	// channel, 0.8, is the answer. At exactly 100 units, the range itself, nothing arrives. The
	// last query stands on a light, at distance 0.
	EXPECT_FLOAT_EQ(gLightManager->CalculateLightIntensity({50, 0, 0}, &source), 0.8f);
	EXPECT_AT(source, 100, 0, 0);
	EXPECT_EQ(gLightManager->CalculateLightIntensity({0, 0, 0}, &source), 0);
	EXPECT_AT(source, 0, 0, 0);
	EXPECT_TRUE(std::isfinite(gLightManager->CalculateLightIntensity({0, 900, 0})));
}

TEST(LightNode, FlashesAsOftenAsToldAndSwitchesItselfOffInTheDark)
{
	TestScene scene;
	const LightNode &lamp = AddLight("lamp", {}, "range=100");
	scene.Command("lamp.settime(0, 0); lamp.settime(1, 1); lamp.settime(2, 2); lamp.settime(6, 9)");
	scene.Command("lamp.setcolor(1, 255, 255, 255, 255); lamp.start(2)");
	scene.Step();
	EXPECT_FALSE(lamp.IsActive());
	// One flash rises until second 1 and falls until 2; start(2) asks for two, so half-second
	// steps read 0.5, 1, 0.5, 0 twice and then stay dark.
	for (const float brightness : {0.5f, 1.0f, 0.5f, 0.0f, 0.5f, 1.0f, 0.5f, 0.0f, 0.0f})
	{
		scene.Run(0.5f);
		EXPECT_NEAR(lamp.GetLight().diffuse.g, brightness, 0.05f);
		EXPECT_TRUE(lamp.IsActive() || brightness == 0);
	}
	EXPECT_FALSE(lamp.IsAnimating() || lamp.IsActive());
	EXPECT_EQ(lamp.GetLight().range, 100);
}

TEST(LightNode, ItsDumpMakesItAgain)
{
	TestScene scene;
	const auto dump = [&]
	{
		scene.Command("lamp.dump()");
		KRFile file("lamp.txt", "rb");
		std::string text(file.RemainingSize(), 0);
		file.Read(text.data(), 1, static_cast<uint32_t>(text.size()));
		return text;
	};
	LightNode *lamp = &AddLight("lamp", {1, 2, 3}, "theta=1 phi=1.25 diffuse=1,0.5,0,1", "spot");
	scene.Command("lamp.setattenuationrate(0, 0.25, 0); lamp.increaseattenuation(0, 1, 1); lamp.shadowcaster(1, 0, 1)");
	scene.Command("lamp.oglconefalloff(); lamp.attstart(4); lamp.specular(1, 1, 0); lamp.active()");
	EXPECT_EQ(lamp->GetLight().theta, 1) << "it came before the wider outer angle";
	EXPECT_FLOAT_EQ(lamp->GetLight().attenuation1, 0.2508f);
	const std::string script = dump();
	EXPECT_TRUE(script.starts_with("\t\tspot_light lamp {\n\t\t\tlamp.pos(1.000000, 2.000000, 3.000000)\n")) << script;

	delete lamp;
	AddLight("lamp", {}, "", "spot");
	// Only lines that end in a bracket are commands. The head with its brace is left out, so a
	// spot light of the same name must exist before the replay.
	std::istringstream lines(script);
	for (std::string line; std::getline(lines, line);)
		if (line.ends_with(')'))
			scene.Command(line);
	EXPECT_EQ(dump(), script);
}
