#include "disc/maker/sounds/Cues.h"

#include <array>

// A cue is a row of chords, a tempo and a mood; the mood says who plays what over them. All stay in the theme's D
// minor.

namespace
{
using Chord = std::array<int, 4>; // the bass, and the three notes above it

constexpr Chord D_MINOR = {38, 57, 62, 65}, B_FLAT = {34, 58, 62, 65}, F_MAJOR = {41, 57, 60, 65},
                C_MAJOR = {36, 55, 60, 64}, G_MINOR = {43, 58, 62, 67}, A_MAJOR = {33, 57, 61, 64},
                E_FLAT = {39, 58, 63, 67}, D_MAJOR = {38, 57, 62, 66};
constexpr float RING_OUT = 3; // seconds behind the last bar

struct Bar
{
	Stage &stage;
	Chord chord;
	float start, beat; // seconds
	int number;
	bool last;

	float At(float beats) const { return start + beats * beat; }
};

void HoldChord(const Bar &bar, float gain)
{
	for (int i = 1; i < 4; ++i)
		bar.stage.Play(Strings(bar.chord[i], 4 * bar.beat), bar.start, gain, static_cast<float>(i - 2) * 0.6f, 0.5f);
}

// A heartbeat under a held breath
void Waiting(const Bar &bar)
{
	HoldChord(bar, 0.06f);
	for (const float beat : {0.0f, 2.0f})
	{
		bar.stage.Play(Drum(), bar.At(beat), 0.4f, 0, 0.3f);
		bar.stage.Play(Drum(), bar.At(beat + 0.4f), 0.22f, 0, 0.3f);
	}
	bar.stage.Play(Bass(bar.chord[0], 3 * bar.beat), bar.start, 0.5f, 0, 0.05f);
	bar.stage.Play(Harp(bar.chord[1 + bar.number % 3] + 24), bar.At(3), 0.2f, -0.4f, 0.7f);
}

// Eighths in the bass, grouped three, three and two, and horns on the accents
void Fighting(const Bar &bar)
{
	HoldChord(bar, 0.09f);
	for (int eighth = 0; eighth < (bar.last ? 1 : 8); ++eighth)
	{
		const float at = bar.At(0.5f * static_cast<float>(eighth));
		const bool accent = eighth % 3 == 0;
		bar.stage.Play(Bass(bar.chord[0] + (eighth == 7 ? 12 : 0), 0.45f * bar.beat), at, accent ? 0.9f : 0.55f, 0,
		               0.05f);
		bar.stage.Play(accent ? Drum() : Snare(), at, accent ? 0.55f : 0.16f, accent ? 0 : 0.35f, 0.35f);
		bar.stage.Play(Shaker(), at, 0.1f, -0.6f, 0.2f);
		if (accent && bar.number >= 2)
			bar.stage.Play(Horn(bar.chord[1 + (eighth / 3 + bar.number) % 3], (bar.last ? 3 : 0.9f) * bar.beat), at,
			               0.24f, 0.1f, 0.6f);
	}
}

// A horn that climbs through each chord, over a march
void Triumphant(const Bar &bar)
{
	HoldChord(bar, 0.11f);
	bar.stage.Play(Bass(bar.chord[0], 2 * bar.beat), bar.start, 0.8f, 0, 0.05f);
	bar.stage.Play(Drum(), bar.start, 0.5f, 0, 0.3f);
	if (bar.last)
		return bar.stage.Play(Horn(bar.chord[2] + 12, 4 * bar.beat), bar.start, 0.28f, 0.1f, 0.6f);
	bar.stage.Play(Horn(bar.chord[2], 0.7f * bar.beat), bar.start, 0.26f, 0.1f, 0.6f);
	bar.stage.Play(Horn(bar.chord[3], 0.25f * bar.beat), bar.At(0.75f), 0.24f, 0.1f, 0.6f);
	bar.stage.Play(Horn(bar.chord[1] + 12, 2.8f * bar.beat), bar.At(1), 0.28f, 0.1f, 0.6f);
	for (const float beat : {1.0f, 1.75f, 2.0f, 3.0f, 3.5f, 3.75f})
		bar.stage.Play(Snare(), bar.At(beat), beat == 1 || beat == 3 ? 0.36f : 0.15f, 0.35f, 0.5f);
}

// The horn alone, stepping down
void Mourning(const Bar &bar)
{
	HoldChord(bar, 0.08f);
	bar.stage.Play(Bass(bar.chord[0], 3.5f * bar.beat), bar.start, 0.45f, 0, 0.1f);
	bar.stage.Play(Horn(bar.chord[bar.last ? 2 : 3], (bar.last ? 4 : 2.5f) * bar.beat), bar.start, 0.22f, 0.1f, 0.8f);
	if (!bar.last)
		bar.stage.Play(Horn(bar.chord[2], 1.3f * bar.beat), bar.At(2.5f), 0.19f, 0.1f, 0.8f);
	for (int i = 1; i < 4; ++i)
		bar.stage.Play(Harp(bar.chord[i] + 12), bar.At(0.25f * static_cast<float>(i)), 0.15f, -0.45f, 0.6f);
}

struct Cue
{
	const char *name;
	void (*mood)(const Bar &bar);
	float tempo; // beats a minute
	std::vector<Chord> chords;
};

const Cue CUES[] = {
    {"mus_stack_full", Waiting, 84, {D_MINOR, D_MINOR, E_FLAT, D_MINOR}},
    {"mus_sniper_theme", Waiting, 66, {D_MINOR, B_FLAT, G_MINOR, A_MAJOR}},
    {"mus_takedown_base", Fighting, 152, {D_MINOR, D_MINOR, E_FLAT, D_MINOR, C_MAJOR, D_MINOR}},
    {"mus_under_fire", Fighting, 132, {D_MINOR, D_MINOR, B_FLAT, C_MAJOR, D_MINOR, F_MAJOR, G_MINOR, A_MAJOR, D_MINOR}},
    {"mus_vehicle", Fighting, 120, {G_MINOR, G_MINOR, E_FLAT, D_MINOR, B_FLAT, A_MAJOR, D_MINOR}},
    {"mus_mortar_attack", Fighting, 104, {D_MINOR, E_FLAT, D_MINOR, A_MAJOR, D_MINOR}},
    {"mus_cobra_attack", Triumphant, 126, {D_MINOR, F_MAJOR, C_MAJOR, B_FLAT, C_MAJOR, D_MAJOR}},
    {"mus_extraction1", Triumphant, 100, {F_MAJOR, C_MAJOR, B_FLAT, F_MAJOR, B_FLAT, C_MAJOR, D_MAJOR}},
    {"mus_extraction3", Triumphant, 84, {D_MINOR, B_FLAT, F_MAJOR, G_MINOR, A_MAJOR, D_MINOR}},
    {"mus_teammate_death", Mourning, 76, {G_MINOR, D_MINOR}},
    {"mus_main_death", Mourning, 60, {D_MINOR, B_FLAT, G_MINOR, A_MAJOR, D_MINOR}},
};
} // namespace

std::vector<const char *> ListCues()
{
	std::vector<const char *> names;
	for (const Cue &cue : CUES)
		names.push_back(cue.name);
	return names;
}

Stage PlayCue(size_t number)
{
	const Cue &cue = CUES[number];
	const float beat = 60 / cue.tempo;
	const auto bars = static_cast<int>(cue.chords.size());
	Stage stage(static_cast<float>(4 * bars) * beat + RING_OUT);
	for (int bar = 0; bar < bars; ++bar)
		cue.mood({stage, cue.chords[bar], static_cast<float>(4 * bar) * beat, beat, bar, bar == bars - 1});
	stage.Finish();
	return stage;
}
