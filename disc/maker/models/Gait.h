#pragma once

#include "disc/maker/models/KeyPose.h"

// Walking, running and limping from a few numbers, which are channels of the pose that the steps are laid over. A
// planted foot goes back under the body exactly as fast as the game carries the figure on.

bool IsGaitChannel(std::string_view name);

constexpr std::array<float, 2> FOOTFALLS = {0.25f, 0.75f}; // shares of the period: right, left

KRVECTOR3 GetGaitVelocity(const KeyPose &gait); // centimetres a second
void LayStepsOver(KeyPose &gait, const Rig &rig, float period, float time);
