/*
 * Writes short pieces of music, one for each name in two tables. PlayCue makes a stage long enough
 * for all bars of a cue and hands each bar to the cue's mood, a function that plays its
 * instruments into that stage at times counted in beats. The moods keep no state of their own:
 * what changes from bar to bar follows from the chord, the bar's number and whether it is the
 * last. A cue's number is its place in the tables, moments before menus, and ListCues, GetCuePeak
 * and PlayCue all count that way.
 */
#include "disc/maker/sounds/Cues.h"

#include <algorithm>
#include <array>
#include <utility>

// A cue is a row of chords, a tempo and a mood; the mood says who plays what over them. All stay in the theme's D
// minor.

namespace
{
using Chord = std::array<int, 4>; // the bass, and the three notes above it

// Notes are counted in semitones, 12 to the octave, so 38 and 62 are both D. The upper three rise
// from index 1 to 3 and stay between 55 and 67 in every chord, so a held chord moves little from
// bar to bar. The moods rely on that order for lines that climb or step down.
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

	// At 120 beats a minute a beat is 0.5 seconds, so At(3) is 1.5 seconds into the bar.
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
	// Each beat is a pair of strokes, the second softer and 0.4 of a beat later.
	for (const float beat : {0.0f, 2.0f})
	{
		bar.stage.Play(Drum(), bar.At(beat), 0.4f, 0, 0.3f);
		bar.stage.Play(Drum(), bar.At(beat + 0.4f), 0.22f, 0, 0.3f);
	}
	bar.stage.Play(Bass(bar.chord[0], 3 * bar.beat), bar.start, 0.5f, 0, 0.05f);
	// One note on the fourth beat, two octaves up, which moves on through the chord with the bar's
	// number: index 1, 2, 3 and 1 again.
	bar.stage.Play(Harp(bar.chord[1 + bar.number % 3] + 24), bar.At(3), 0.2f, -0.4f, 0.7f);
}

// Eighths in the bass, grouped three, three and two, and horns on the accents
void Fighting(const Bar &bar)
{
	HoldChord(bar, 0.09f);
	for (int eighth = 0; eighth < (bar.last ? 1 : 8); ++eighth)
	{
		const float at = bar.At(0.5f * static_cast<float>(eighth));
		// True for the eighths 0, 3 and 6, which makes the groups of three, three and two. The
		// last bar has only the first of them, with a longer horn.
		const bool accent = eighth % 3 == 0;
		bar.stage.Play(Bass(bar.chord[0] + (eighth == 7 ? 12 : 0), 0.45f * bar.beat), at, accent ? 0.9f : 0.55f, 0,
		               0.05f);
		bar.stage.Play(accent ? Drum() : Snare(), at, accent ? 0.55f : 0.16f, accent ? 0 : 0.35f, 0.35f);
		bar.stage.Play(Shaker(), at, 0.1f, -0.6f, 0.2f);
		// The horns wait for the third bar. There, number 2, the accents take the notes 3, 1 and
		// 2, since 1 + (0 + 2) % 3 = 3, and each later bar starts one note further on.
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
	// Over D_MINOR the three notes are 62, 65 and 69. The lowest note goes up an octave to end on
	// top, which works because no chord's upper notes span as much as an octave. The last one
	// stops at beat 3.8, just before the next bar.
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
	// From the chord's top note down to the middle one. The last bar holds the middle note
	// throughout and takes no step.
	if (!bar.last)
		bar.stage.Play(Horn(bar.chord[2], 1.3f * bar.beat), bar.At(2.5f), 0.19f, 0.1f, 0.8f);
	for (int i = 1; i < 4; ++i)
		bar.stage.Play(Harp(bar.chord[i] + 12), bar.At(0.25f * static_cast<float>(i)), 0.15f, -0.45f, 0.6f);
}

// A march with a tune, which the harp takes over from the horn after four bars
void SettingOut(const Bar &bar)
{
	constexpr int TUNE[4][4] = {{1, 2, 3, 3}, {3, 2, 1, 2}, {2, 3, 1, 1}, {3, 3, 2, 1}}; // notes of the chord
	HoldChord(bar, 0.08f);
	// Bars 0 to 3 go to the horn, 4 to 7 to the harp, then the horn again. The tune also repeats
	// after four bars, so the harp plays the same steps over other chords.
	const bool byHorn = bar.number / 4 % 2 == 0;
	for (int beat = 0; beat < (bar.last ? 1 : 4); ++beat)
	{
		const float at = bar.At(static_cast<float>(beat));
		const int key = bar.chord[TUNE[bar.number % 4][beat]];
		const bool strong = beat % 2 == 0;
		bar.stage.Play(Bass(bar.chord[0] + (strong ? 0 : 7), 0.8f * bar.beat), at, strong ? 0.8f : 0.5f, 0, 0.05f);
		bar.stage.Play(strong ? Drum() : Snare(), at, strong ? 0.45f : 0.25f, strong ? 0 : 0.35f, 0.4f);
		// The horn plays the last bar even in the harp's turn, so a cue of eight bars ends with
		// both.
		if (byHorn || bar.last)
			bar.stage.Play(Horn(key, (bar.last ? 4 : 0.95f) * bar.beat), at, 0.25f, 0.1f, 0.6f);
		for (const float echo : {0.0f, 0.5f})
			if (!byHorn)
				bar.stage.Play(Harp(key + 12), at + echo * bar.beat, echo == 0 ? 0.34f : 0.18f, -0.45f, 0.5f);
	}
}

// Plucked strings round and round, in threes and twos, each accent with a grace note from above
void Dancing(const Bar &bar)
{
	constexpr int STEPS[8] = {3, 2, 1, 2, 3, 1, 2, 1}; // notes of the chord
	HoldChord(bar, 0.05f);
	for (int eighth = 0; eighth < (bar.last ? 1 : 8); ++eighth)
	{
		const float at = bar.At(0.5f * static_cast<float>(eighth));
		const bool accent = eighth % 3 == 0;
		// Each bar starts three steps further into the pattern: bar 1 begins with STEPS[3], the
		// middle note. The figure thus falls differently on the accents.
		const int key = bar.chord[STEPS[(eighth + 3 * bar.number) % 8]] + 12;
		if (accent)
			bar.stage.Play(Harp(key + 1), at, 0.16f, -0.3f, 0.4f);
		// On an accent the note itself comes 0.14 of a beat late, to leave room for the grace note
		// a semitone above it. At 112 beats a minute that is about 0.075 seconds.
		bar.stage.Play(Harp(key), at + (accent ? 0.14f * bar.beat : 0), accent ? 0.42f : 0.26f, -0.3f, 0.4f);
		bar.stage.Play(accent ? Drum() : Shaker(), at, accent ? 0.4f : 0.13f, accent ? 0.1f : 0.6f, 0.3f);
		if (accent)
			bar.stage.Play(Bass(bar.chord[0], 0.5f * bar.beat), at, 0.6f, 0, 0.05f);
	}
}

// The harp rocks, the strings breathe, and the horn looks in every other bar
void Caring(const Bar &bar)
{
	HoldChord(bar, 0.1f);
	bar.stage.Play(Bass(bar.chord[0], 3.5f * bar.beat), bar.start, 0.45f, 0, 0.1f);
	// The index runs up to 4 and back, and the remainder folds it into the chord: the notes are 1
	// 2 3 1 2 1 3 2. The last bar stops after 1 2 3.
	for (int eighth = 0; eighth < (bar.last ? 3 : 8); ++eighth)
		bar.stage.Play(Harp(bar.chord[1 + (eighth < 4 ? eighth : 8 - eighth) % 3] + 12),
		               bar.At(0.5f * static_cast<float>(eighth)), eighth % 4 == 0 ? 0.3f : 0.2f, -0.45f, 0.6f);
	if (bar.number % 2 == 1)
		bar.stage.Play(Horn(bar.chord[3], 2.5f * bar.beat), bar.At(1), 0.2f, 0.1f, 0.8f);
}

// The bass goes on tiptoe, and the horn slips off its note
void Scheming(const Bar &bar)
{
	HoldChord(bar, 0.05f);
	// Steps in semitones from the chord's bass. The -1 on the fourth beat leads up into the next
	// bar when the bass stays the same. The last bar keeps only the first note.
	for (const auto &[beat, step] : {std::pair{0.0f, 0}, {1.0f, 3}, {1.5f, 2}, {2.0f, 0}, {3.0f, -1}})
		if (!bar.last || beat == 0)
			bar.stage.Play(Bass(bar.chord[0] + step, 0.3f * bar.beat), bar.At(beat), beat == 0 ? 0.9f : 0.6f, 0, 0.1f);
	for (const float beat : {0.5f, 2.5f, 3.5f})
		if (!bar.last)
			bar.stage.Play(Shaker(), bar.At(beat), 0.16f, 0.6f, 0.3f);
	if (bar.number % 2 == 1 || bar.last)
	{
		// The top note an octave down, then a semitone below that.
		bar.stage.Play(Horn(bar.chord[3] - 12, bar.beat), bar.At(1), 0.26f, 0.1f, 0.7f);
		bar.stage.Play(Horn(bar.chord[3] - 13, 1.6f * bar.beat), bar.At(2), 0.22f, 0.1f, 0.7f);
	}
}

// A gain below 1 lowers the peak that GetCuePeak gives, and only for OF_MOMENTS; one above 1 makes
// PlayCue drive the finished sound.
struct Cue
{
	const char *name;
	void (*mood)(const Bar &bar);
	float tempo; // beats a minute
	std::vector<Chord> chords;
	float gain = 1; // for what the game's own volume makes too loud, or so soft that no shot lets it through
};

const Cue OF_MOMENTS[] = {
    {"mus_stack_full", Waiting, 84, {D_MINOR, D_MINOR, E_FLAT, D_MINOR}},
    {"mus_sniper_theme", Waiting, 66, {D_MINOR, B_FLAT, G_MINOR, A_MAJOR}, 0.5f},
    {"mus_takedown_base", Fighting, 152, {D_MINOR, D_MINOR, E_FLAT, D_MINOR, C_MAJOR, D_MINOR}},
    {"mus_under_fire",
     Fighting,
     132,
     {D_MINOR, D_MINOR, B_FLAT, C_MAJOR, D_MINOR, F_MAJOR, G_MINOR, A_MAJOR, D_MINOR},
     3},
    {"mus_vehicle", Fighting, 120, {G_MINOR, G_MINOR, E_FLAT, D_MINOR, B_FLAT, A_MAJOR, D_MINOR}, 0.5f},
    {"mus_mortar_attack", Fighting, 104, {D_MINOR, E_FLAT, D_MINOR, A_MAJOR, D_MINOR}},
    {"mus_cobra_attack", Triumphant, 126, {D_MINOR, F_MAJOR, C_MAJOR, B_FLAT, C_MAJOR, D_MAJOR}},
    {"mus_extraction1", Triumphant, 100, {F_MAJOR, C_MAJOR, B_FLAT, F_MAJOR, B_FLAT, C_MAJOR, D_MAJOR}},
    {"mus_extraction3", Triumphant, 84, {D_MINOR, B_FLAT, F_MAJOR, G_MINOR, A_MAJOR, D_MINOR}},
    {"mus_teammate_death", Mourning, 76, {G_MINOR, D_MINOR}},
    {"mus_main_death", Mourning, 60, {D_MINOR, B_FLAT, G_MINOR, A_MAJOR, D_MINOR}},
};

const Cue OF_MENUS[] = {
    {"mus_insertion_1", SettingOut, 104, {D_MINOR, F_MAJOR, C_MAJOR, D_MINOR, B_FLAT, G_MINOR, A_MAJOR, D_MINOR}},
    {"mus_insertion_2", SettingOut, 92, {F_MAJOR, C_MAJOR, D_MINOR, B_FLAT, F_MAJOR, C_MAJOR, B_FLAT, F_MAJOR}},
    {"mus_insertion_3", SettingOut, 118, {G_MINOR, D_MINOR, E_FLAT, B_FLAT, C_MAJOR, F_MAJOR, A_MAJOR, D_MAJOR}},
    {"mus_bazaar", Dancing, 112, {D_MAJOR, E_FLAT, D_MAJOR, G_MINOR, C_MAJOR, E_FLAT, D_MAJOR, E_FLAT, D_MAJOR}},
    {"mus_arabian_1", Dancing, 88, {G_MINOR, F_MAJOR, E_FLAT, D_MAJOR, G_MINOR, F_MAJOR, E_FLAT, D_MAJOR}},
    {"mus_arabian_1_fast", Dancing, 138, {G_MINOR, F_MAJOR, E_FLAT, D_MAJOR, C_MAJOR, E_FLAT, D_MAJOR, G_MINOR}},
    {"mus_medic_transit-noloop", Caring, 96, {B_FLAT, F_MAJOR, G_MINOR, D_MINOR, E_FLAT, B_FLAT, C_MAJOR, F_MAJOR}},
    {"mus_medic_working", Caring, 76, {D_MINOR, B_FLAT, F_MAJOR, C_MAJOR, G_MINOR, A_MAJOR, D_MINOR}},
    {"mus_hvt_theme-noloop", Scheming, 96, {D_MINOR, D_MINOR, G_MINOR, D_MINOR, E_FLAT, A_MAJOR, D_MINOR, D_MINOR}},
    {"mus_generic_bad_guy", Scheming, 80, {G_MINOR, E_FLAT, G_MINOR, D_MAJOR, C_MAJOR, E_FLAT, G_MINOR}},
    {"mus_vehicle-noloop", Fighting, 112, {D_MINOR, C_MAJOR, B_FLAT, C_MAJOR, F_MAJOR, E_FLAT, A_MAJOR, D_MINOR}},
    {"mus_takedown_short", Fighting, 144, {G_MINOR, G_MINOR, D_MINOR, D_MINOR, E_FLAT, C_MAJOR, A_MAJOR, D_MINOR}},
    {"mus_takedown_short_2", Fighting, 126, {D_MINOR, F_MAJOR, G_MINOR, B_FLAT, C_MAJOR, A_MAJOR, D_MINOR}},
    {"mus_takedown_short_3", Fighting, 158, {B_FLAT, C_MAJOR, D_MINOR, B_FLAT, C_MAJOR, F_MAJOR, A_MAJOR, D_MINOR}},
};
} // namespace

// The names are string literals, so the pointers stay valid.
std::vector<const char *> ListCues()
{
	std::vector<const char *> names;
	for (const Cue &cue : OF_MOMENTS)
		names.push_back(cue.name);
	for (const Cue &cue : OF_MENUS)
		names.push_back(cue.name);
	return names;
}

float GetCuePeak(size_t number)
{
	constexpr float MOMENT = 0.95f; // the game plays most of them far below full volume
	// A gain of 0.5 gives 0.475. A gain of 3 is held at 1 here and so gives 0.95.
	return number < std::size(OF_MOMENTS) ? MOMENT * std::min(1.0f, OF_MOMENTS[number].gain) : THEME_PEAK;
}

// The number must be below the size of ListCues; it is not checked.
Stage PlayCue(size_t number)
{
	constexpr size_t MOMENTS = std::size(OF_MOMENTS);
	const Cue &cue = number < MOMENTS ? OF_MOMENTS[number] : OF_MENUS[number - MOMENTS];
	const float beat = 60 / cue.tempo;
	const auto bars = static_cast<int>(cue.chords.size());
	// Seven bars at 120 beats a minute take 28 * 0.5 = 14 seconds, and 17 with the time for the
	// last notes to fade.
	Stage stage(static_cast<float>(4 * bars) * beat + RING_OUT);
	for (int bar = 0; bar < bars; ++bar)
		cue.mood({stage, cue.chords[bar], static_cast<float>(4 * bar) * beat, beat, bar, bar == bars - 1});
	stage.Finish();
	if (cue.gain > 1) // it cannot be higher, so it becomes denser
	{
		// Measured after Finish, on the sound as it will be heard. The louder side sets one gain
		// for both, which keeps their balance: with a peak of 0.5, a cue gain of 3 drives both
		// sides by 6.
		const float gain = cue.gain / std::max(GetPeak(stage.m_Left), GetPeak(stage.m_Right));
		for (Wave *side : {&stage.m_Left, &stage.m_Right})
			*side = Drive(std::move(*side), gain);
	}
	return stage;
}
