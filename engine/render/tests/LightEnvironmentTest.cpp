#include "engine/render/LightEnvironment.h"

#include <gtest/gtest.h>

namespace
{

// At a distance along the X axis from the viewer, who stands at the origin.
KRLIGHT LightAt(float distance, float range)
{
	KRLIGHT light;
	light.position = {distance, 0, 0};
	light.range = range;
	return light;
}

} // namespace

TEST(HardwareLightEnv, KeepsTheSevenLightsThatReachNearest)
{
	KRHardwareLightEnv lights;
	for (float distance : {50, 90, 30, 80, 20, 70, 10, 60})
		lights.Add(LightAt(distance, 5), {});
	lights.Add(LightAt(1000, 985), {}); // far away, but as large as to end at 15

	std::vector<float> distances;
	for (const KRLIGHT &light : lights.GetLights())
		distances.push_back(light.position.x);
	EXPECT_EQ(distances, (std::vector<float>{10, 20, 1000, 30, 50, 60, 70}));
}

TEST(HardwareLightEnv, FindsTheLightThatReachesAPoint)
{
	KRHardwareLightEnv lights;
	lights.Add(LightAt(12, 10), {});
	lights.Add(LightAt(-20, 30), {});
	const KRVECTOR3 point = {0, 0, 0}, nowhere = {0, 0, 100};
	KRVECTOR3 direction;
	const KRLIGHT *light = lights.CalculateEncompassingLight(point, &direction);
	ASSERT_TRUE(light);
	EXPECT_EQ(light->range, 30);
	EXPECT_EQ(direction, (KRVECTOR3{-1, 0, 0}));
	EXPECT_EQ(lights.CalculateEncompassingLight(nowhere), nullptr);
}
