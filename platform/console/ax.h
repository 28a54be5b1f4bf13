#pragma once

#include "platform/console/mix.h"

#include <cstdint>
#include <memory>

// The mixer's voices. Each plays one run of samples; AIMix in ai.h adds them up. All of this may be called at any
// time: the mixer waits meanwhile. Where several voices must change together, hold an AILock.

struct AXVPB;

constexpr uint32_t AX_MAX_VOICES = 56; // one for each of the 48 sound players, two for each of four pieces of music

// 16-bit samples of one channel. The voice borrows them until it is freed.
struct AXSamples
{
	const int16_t *data = nullptr;
	uint32_t count = 0;
	uint32_t rate = 0; // a second
	bool loops = false;
	uint32_t loopStart = 0; // where it goes on after the last sample
};

AXVPB *AXAcquireVoice(const AXSamples &samples); // stopped, at its start; null when all voices are in use
void AXFreeVoice(AXVPB *voice);
struct AXVoiceDeleter
{
	void operator()(AXVPB *voice) const { AXFreeVoice(voice); }
};
using AXVoice = std::unique_ptr<AXVPB, AXVoiceDeleter>;

void AXSetVoiceAddr(AXVPB *voice, uint32_t sample);       // where it goes on
void AXSetVoiceDelay(AXVPB *voice, float seconds);        // silence before it goes on
void AXSetVoiceState(AXVPB *voice, bool running);         // a stopped voice keeps its place
bool AXIsVoiceRunning(const AXVPB *voice);                // false also once the samples have ended
void AXSetVoiceVolume(AXVPB *voice, int32_t attenuation); // tenths of a decibel, 0 or negative
void AXSetVoiceMix(AXVPB *voice, const MIXEars &ears);

// Adds the next AI_FRAME pairs of all voices to the output; for ai.cpp, which holds the lock.
void AXMixVoices(float *pairs);
