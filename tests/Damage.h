#pragma once

#include <cstddef>
#include <functional>
#include <string>

// Gives a loader every kind of broken file and demands that it survives: no crash, no hang, no huge allocation. What it
// makes of the file is its own matter. The good file is cut at every length, then each of its bytes is changed in
// several ways; of a long file only a few thousand places are tried, so choose a small one.
//
//     ExpectSurvivesDamage(ReadDiscFile("wtx/rock.wtx"), [](const std::string &bytes) { LoadTexture(bytes); });
void ExpectSurvivesDamage(const std::string &goodFile, const std::function<void(const std::string &bytes)> &load,
                          size_t mostMemory = 64 << 20);

// How often the work asks for memory. Only the sanitizers count it: in other builds the answer is 0.
size_t CountAllocations(const std::function<void()> &work);
