#pragma once

#include "disc/maker/levels/Level.h"

#include <memory>

class ShapeLibrary;

namespace levels
{

// The palette, and the models of all files in disc/levels/props.
std::unique_ptr<ShapeLibrary> ReadProps(const std::string &project);

// The level that a text describes (docs/levels.md). When its mistake is not empty, nothing can be built from it.
Level ReadLevel(const std::string &name, const std::string &file, const std::string &text, const ShapeLibrary &shapes);

// Fitting.cpp
void FitTogether(Level &level);          // what can only be settled when all lines are read
bool IsAddress(const std::string &name); // as scripts can spell it
void CheckAddress(Level &level, int line, const std::string &name);

} // namespace levels
