#pragma once

#include <cstdint>
#include <functional>
#include <vector>

// A small studio for the disc's sounds: waves are made, shaped, filtered and laid over each other. One channel of a
// wave is a row of samples around 0; -1 to 1 is what a file holds in the end. Times are in seconds, pitches in Hz.

constexpr uint32_t SYNTH_RATE = 32000;

using Wave = std::vector<float>;
using Curve = std::function<float(float)>; // over time

size_t Samples(float seconds); // how many a wave of that length has

void RestartNoise();       // at the head of a recipe: it must not matter which others came from the cache
Wave Noise(float seconds); // hissing, or random numbers; the same every time the disc is made
Wave Tone(float seconds, const Curve &pitch); // a pure one
Wave Saw(float seconds, const Curve &pitch);  // rich, as bows and brass are

Wave Ping(float pitch, float seconds);           // a struck thing: one pitch that dies away
Wave Puff(float seconds, float low, float high); // a burst of noise between two pitches

Curve Steady(float value);
Curve Falling(float seconds);
// Falls from 1, to a thousandth after that many seconds.
float Fall(float time, float seconds);
Wave WithLoudness(Wave wave, const Curve &loudness);
Wave Fade(Wave wave, float in, float out); // straight, at its two ends
Wave Trim(Wave wave);                      // without the end that nobody hears

Wave LowPass(const Wave &wave, float pitch, float resonance = 0.7f);
Wave HighPass(const Wave &wave, float pitch, float resonance = 0.7f);
Wave BandPass(const Wave &wave, float pitch, float resonance);
Wave Drive(Wave wave, float gain); // louder, and rounded off where it would be too loud

void Add(Wave &to, const Wave &wave, float at = 0, float gain = 1); // makes room at the end
// What reaches over the loop's end goes on at its start.
void AddAround(Wave &loop, const Wave &wave, float at = 0, float gain = 1);
Wave Echo(const Wave &wave, float seconds, float size); // a room's answer alone; each size sounds its own way
Wave Loop(const Wave &wave, float overlap);             // its end flows into its start

float GetPeak(const Wave &wave);
std::vector<int16_t> Master(const Wave &wave, float gain); // as it is stored; 1 is the loudest possible
