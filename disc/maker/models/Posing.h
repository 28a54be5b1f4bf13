#pragma once

#include "disc/maker/models/KeyPose.h"

// Turns what a pose asks for into the moves of the bones.
//
// A figure's pose has no joint angles: it places hips, feet and weapon, turns chest and head, and sends each hand to a
// point; two-bone reach does the rest. The bones of a face and of any other rig have a channel each, under their name,
// which moves them and turns them about their joint.
Moves Solve(const Rig &rig, const Moment &moment);

bool IsFigureChannel(std::string_view name);
bool CheckFigure(const Rig &rig); // that it has the bones which are posed
