/*
 * Synthesises a looping piece from tables of chords and melody, and writes its left and right
 * sides as two sound files. Theme goes through the bars and hands each note, made by an instrument
 * function, to a Stage, which mixes it into both sides and a third wave for the hall. Finish then
 * adds the echo of that third wave to the sides, so it has to come once, after the last Play.
 * MakeMusic levels the result and encodes it.
 */
#include "disc/maker/DiscMaker.h"
#include "disc/maker/Synth.h"
#include "engine/audio/DSPSound.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

namespace
{
// Twelve bars of four beats in D minor, half a minute. What sounds over the end goes on at the start, so that the piece
// can follow itself.
constexpr float BEAT = 60.0f / 96;
constexpr int BARS = 12;
// 48 beats of 0.625 s are 30 s. The waves of the Stage get their size from this.
constexpr float LENGTH = BARS * 4 * BEAT;

// Keys are counted as on a piano with 69 for the A of 440 Hz.
struct Note
{
	float beat; // within the bar
	float beats;
	int key;
};

// The bass, and the three notes above it.
constexpr int CHORDS[BARS][4] = {{38, 57, 62, 65}, {34, 58, 62, 65}, {41, 57, 60, 65}, {36, 55, 60, 64},
                                 {38, 57, 62, 65}, {34, 58, 62, 65}, {43, 58, 62, 67}, {45, 57, 61, 64},
                                 {46, 58, 62, 65}, {45, 57, 60, 65}, {43, 58, 62, 67}, {33, 57, 61, 64}};

// One list for each bar. Gaps are rests: the fourth bar ends at beat 3.5, and the last at 2.5,
// together with its strings.
const std::vector<Note> MELODY[BARS] = {{{0, 1, 62}, {1, 3, 69}},
                                        {{0, 0.5f, 67}, {0.5f, 0.5f, 65}, {1, 2, 62}, {3, 1, 65}},
                                        {{0, 1, 69}, {1, 3, 72}},
                                        {{0, 0.5f, 70}, {0.5f, 0.5f, 69}, {1, 2.5f, 67}},
                                        {{0, 1, 62}, {1, 2, 69}, {3, 0.5f, 72}, {3.5f, 0.5f, 74}},
                                        {{0, 1.5f, 74}, {1.5f, 0.5f, 72}, {2, 1, 70}, {3, 1, 69}},
                                        {{0, 1.5f, 70}, {1.5f, 0.5f, 69}, {2, 2, 67}},
                                        {{0, 3.5f, 69}},
                                        {{0, 1, 74}, {1, 2, 77}, {3, 1, 74}},
                                        {{0, 1, 72}, {1, 2, 69}, {3, 1, 72}},
                                        {{0, 1.5f, 74}, {1.5f, 0.5f, 72}, {2, 1, 70}, {3, 1, 67}},
                                        {{0, 2.5f, 69}}};

// Twelve keys double the pitch: 69 gives 440 Hz, 81 gives 880 and 57 gives 220.
float Pitch(int key)
{
	return 440 * std::exp2(static_cast<float>(key - 69) / 12);
}

// The swing grows to its full depth during the first second, so that short notes stay nearly
// straight. 33 radians a second are about five swings.
Curve Vibrato(float pitch, float depth)
{
	return [=](float t) { return pitch * (1 + depth * std::min(1.0f, t) * std::sin(33 * t)); };
}

// Instruments. Their notes return all the time, so the long ones are made once and kept.

const Wave &Strings(int key, float seconds)
{
	// An empty wave marks a note that is not made yet. References into a map outlast later
	// insertions, so a returned note stays valid.
	static std::map<std::pair<int, float>, Wave> notes;
	Wave &section = notes[{key, seconds}];
	if (!section.empty())
		return section;
	const float pitch = Pitch(key);
	// Three players slightly out of tune sound like a group. Each plays 0.9 s longer than the
	// note, so that one chord overlaps the next.
	for (float player : {0.9965f, 1.0f, 1.0042f})
		Add(section, Saw(seconds + 0.9f, Vibrato(pitch * player, 0.003f)), 0, 0.3f);
	return section = Fade(LowPass(section, 2000 + 4 * pitch), 0.35f, 1.1f);
}

Wave Horn(int key, float seconds)
{
	const float pitch = Pitch(key);
	// The filter opens with the pitch, which keeps high notes from turning dull: 600 + 4 * 440 is
	// 2360 Hz for key 69.
	Wave horn = LowPass(Saw(seconds + 0.12f, Vibrato(pitch, 0.004f)), 600 + 4 * pitch);
	return Shape(Fade(horn, 0.05f, 0.16f), [](float t) { return 0.75f + 0.25f * Fall(t, 1.5f); });
}

const Wave &Harp(int key)
{
	static std::map<int, Wave> notes;
	Wave &string = notes[key];
	if (!string.empty())
		return string;
	const float pitch = Pitch(key);
	// Five partials, the higher the shorter and softer: the third has three times the pitch, lasts
	// 0.6 s and has a gain of about 0.056.
	for (int i = 1; i <= 5; ++i)
	{
		const float seconds = 1.8f / static_cast<float>(i);
		Add(string,
		    Shape(Tone(seconds, [=](float) { return pitch * static_cast<float>(i); }),
		          [=](float t) { return Fall(t, seconds); }),
		    0, 0.5f / static_cast<float>(i * i));
	}
	return string = Fade(string, 0.002f, 0.02f);
}

Wave Bass(int key, float seconds)
{
	const float pitch = Pitch(key);
	Wave bass = LowPass(Saw(seconds, [=](float) { return pitch; }), 250 + 4 * pitch);
	return Fade(Shape(bass, [](float t) { return 0.4f + 0.6f * Fall(t, 1.2f); }), 0.012f, 0.08f);
}

Wave Drum()
{
	Wave drum =
	    Shape(Tone(0.7f, [](float t) { return 72 + 50 * Fall(t, 0.15f); }), [](float t) { return Fall(t, 0.7f); });
	// A short burst of dull noise on top gives the stroke its attack.
	Add(drum, Shape(LowPass(Noise(0.1f), 900), [](float t) { return Fall(t, 0.08f); }), 0, 0.5f);
	return Fade(drum, 0, 0.05f);
}

Wave Snare()
{
	// Noise between about 1300 and 6500 Hz is the rattle; the tone below it is the skin.
	Wave snare = Shape(HighPass(LowPass(Noise(0.2f), 6500), 1300), [](float t) { return Fall(t, 0.19f); });
	Add(snare, Shape(Tone(0.1f, [](float) { return 196; }), [](float t) { return Fall(t, 0.1f); }), 0, 0.5f);
	return Fade(snare, 0, 0.01f);
}

Wave Shaker()
{
	return Fade(Shape(HighPass(Noise(0.09f), 5000), [](float t) { return Fall(t, 0.12f); }), 0.012f, 0.01f);
}

// Where all of them sit: each instrument at its place, and the hall around them.
class Stage
{
public:
	// From -1 on the left to 1 on the right.
	void Play(const Wave &wave, float at, float gain, float place, float hall)
	{
		// 0.7854 is a quarter of pi, so the angle runs from 0 to a right angle and the squares of
		// both gains add up to the same sum at every place. The middle gives 0.707 to each side,
		// 0.6 gives 0.31 and 0.95.
		const float angle = (place + 1) * 0.7854f;
		AddAround(m_Left, wave, at, gain * std::cos(angle));
		AddAround(m_Right, wave, at, gain * std::sin(angle));
		AddAround(m_Hall, wave, at, gain * hall);
	}

	void Finish()
	{
		// The lowest tones stay out of the echo, or they would blur the bass. The two sides get
		// different echoes, which makes the hall wide.
		const Wave hall = HighPass(m_Hall, 180);
		AddAround(m_Left, Echo(hall, 2.2f, 1.0f), 0, 0.25f);
		AddAround(m_Right, Echo(hall, 2.2f, 1.13f), 0, 0.25f);
	}

	// Must stay the first member: the other two waves start as copies of it and so have the same
	// length.
	Wave m_Left = Wave(static_cast<size_t>(LENGTH * SYNTH_RATE));
	Wave m_Right = m_Left;

private:
	Wave m_Hall = m_Left;
};

Stage Theme()
{
	Stage stage;
	for (int bar = 0; bar < BARS; ++bar)
	{
		const int *chord = CHORDS[bar];
		// Seconds from the start of the piece: beat 1.5 of the third bar is (8 + 1.5) * 0.625 =
		// 5.94.
		const auto at = [=](float beat) { return (static_cast<float>(bar * 4) + beat) * BEAT; };
		const bool drums = bar >= 4;       // they join for the second verse
		const bool last = bar == BARS - 1; // it takes a breath before the piece follows itself

		// The three upper notes sit at -0.6, 0 and 0.6; chord[0] is left to the bass.
		for (int i = 1; i < 4; ++i)
			stage.Play(Strings(chord[i], (last ? 2.5f : 4) * BEAT), at(0), 0.11f, static_cast<float>(i - 2) * 0.6f,
			           0.5f);
		for (const Note &note : MELODY[bar])
			stage.Play(Horn(note.key, note.beats * BEAT), at(note.beat), 0.26f, 0.1f, 0.6f);
		// Half beats: eight fill a bar, and the five of the last bar end with the one on beat 2.
		for (int i = 0; i < (last ? 5 : 8); ++i)
		{
			constexpr int PATTERN[8] = {1, 2, 3, 1, 2, 3, 2, 1};
			const float beat = 0.5f * static_cast<float>(i);
			// An octave above the chord, and two octaves for the fourth and the eighth note.
			stage.Play(Harp(chord[PATTERN[i]] + (i % 4 == 3 ? 24 : 12)), at(beat), 0.22f, -0.45f, 0.5f);
			if (drums)
				stage.Play(Shaker(), at(beat), i % 2 ? 0.14f : 0.08f, -0.6f, 0.2f);
		}
		stage.Play(Bass(chord[0], 1.5f * BEAT), at(0), 0.85f, 0, 0.05f);
		stage.Play(Drum(), at(0), drums ? 0.55f : 0.35f, 0, 0.3f);
		if (last)
			continue;
		stage.Play(Bass(chord[0], BEAT), at(2), 0.7f, 0, 0.05f);
		if (!drums)
			continue;
		stage.Play(Drum(), at(2.5f), 0.35f, 0, 0.3f);
		// Strong strokes on beats 1 and 3, counted from 0, with soft ones between them.
		for (const auto &[beat, gain] :
		     {std::pair{1.0f, 0.4f}, {1.75f, 0.14f}, {3.0f, 0.36f}, {3.5f, 0.14f}, {3.75f, 0.2f}})
			stage.Play(Snare(), at(beat), gain, 0.35f, 0.5f);
	}
	stage.Finish();
	return stage;
}
} // namespace

void MakeMusic(DiscWriter &disc)
{
	const Stage theme = Theme();
	// One gain for both sides, or the balance between them would shift. With a higher peak of 1.3
	// it is 0.5.
	const float gain = 0.65f / std::max(GetPeak(theme.m_Left), GetPeak(theme.m_Right));
	disc.WriteFile("Music/mus_menu_trailer_L.dsp",
	               MakeDSPSound(Master(theme.m_Left, gain), {.sampleRate = SYNTH_RATE}));
	disc.WriteFile("Music/mus_menu_trailer_R.dsp",
	               MakeDSPSound(Master(theme.m_Right, gain), {.sampleRate = SYNTH_RATE}));
}
