#pragma once

#include <cstdint>

// What widgets look like until a layout says otherwise. Colours are 0xRRGGBBAA; the sheets are drawn to match.
namespace Look
{
constexpr const char *FONT = "orbitbold";
constexpr int32_t TEXT_SIZE = 14;

constexpr float MARGIN = 10; // pixels of a 1024 x 768 screen between a widget's edge and its text

constexpr uint32_t TEXT = 0xE9EDE6FF;
constexpr uint32_t QUIET_TEXT = 0xA9B3A6FF; // what is not selected
constexpr uint32_t DISABLED_TEXT = 0x848D81FF;
constexpr uint32_t ACCENT = 0xF2C26BFF; // the selected field, and nothing else
} // namespace Look
