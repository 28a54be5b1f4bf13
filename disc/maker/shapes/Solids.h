#pragma once

#include "disc/maker/shapes/Shape.h"

#include <random>

struct Statement;

// The four things that every shape is made of, each as its statement has it, before it is mirrored or repeated. A
// face's colour is still the name that was written. After a mistake there are no faces.

using Chance = std::minstd_rand; // the same numbers with every library

std::vector<ShapeFace> MakeLoft(const Statement &loft, Chance &chance);
std::vector<ShapeFace> MakeBox(const Statement &box, Chance &chance);
std::vector<ShapeFace> MakeSlab(const Statement &slab, Chance &chance);
std::vector<ShapeFace> MakeCard(const Statement &card, Chance &chance);

void TurnOver(ShapeFace &face);
void Place(ShapeFace &face, const KRMATRIX &placement);
std::string_view FindBones(const Clause &clause, std::string_view otherwise = {}); // what follows its "@"
