#pragma once

#include <cstdint>

// The way out of the program for everything that sounds: the PC's sound device, or silence that keeps the same time.

constexpr uint32_t AI_RATE = 48000; // pairs of samples a second
constexpr uint32_t AI_FRAME = 144;  // pairs mixed at once: 3 ms

// While one lives, the mixer waits: for changes that must be heard together or that the stream callback shares.
class AILock
{
public:
	AILock();
	~AILock();
	AILock(const AILock &) = delete;
	AILock &operator=(const AILock &) = delete;
};

// Opens the sound device. Without one, or with a clock that is wound by hand, AIKeepTime takes its place.
void AIInit(bool mono);
void AIQuit();

// Once a frame: without a device, plays as much as the clock has moved to nobody, so that sounds end all the same.
void AIKeepTime();

void AISetMuted(bool muted); // everything goes on, unheard

// What the device plays next. Tests call it themselves.
void AIMix(int16_t *pairs, uint32_t count);

// One more source beside the voices, such as a movie's sound. It fills in as many pairs as are asked for, at its own
// rate of 32000 or 48000 a second, on the mixer's thread. Null takes it away.
using AIStreamCallback = void (*)(int16_t *pairs, uint32_t count);
void AISetStreamCallback(AIStreamCallback callback, uint32_t rate);
