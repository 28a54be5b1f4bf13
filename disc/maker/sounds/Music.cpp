#include "disc/maker/DiscMaker.h"
#include "disc/maker/sounds/Cues.h"
#include "disc/maker/sounds/Instruments.h"
#include "engine/audio/DSPSound.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace
{
// Twelve bars of four beats in D minor, half a minute. What sounds over the end goes on at the start, so that the piece
// can follow itself.
constexpr float BEAT = 60.0f / 96;
constexpr int BARS = 12;
constexpr float LENGTH = BARS * 4 * BEAT;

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

Stage Theme()
{
	Stage stage(LENGTH);
	for (int bar = 0; bar < BARS; ++bar)
	{
		const int *chord = CHORDS[bar];
		const auto at = [=](float beat) { return (static_cast<float>(bar * 4) + beat) * BEAT; };
		const bool drums = bar >= 4;       // they join for the second verse
		const bool last = bar == BARS - 1; // it takes a breath before the piece follows itself

		for (int i = 1; i < 4; ++i)
			stage.Play(Strings(chord[i], (last ? 2.5f : 4) * BEAT), at(0), 0.11f, static_cast<float>(i - 2) * 0.6f,
			           0.5f);
		for (const Note &note : MELODY[bar])
			stage.Play(Horn(note.key, note.beats * BEAT), at(note.beat), 0.26f, 0.1f, 0.6f);
		for (int i = 0; i < (last ? 5 : 8); ++i)
		{
			constexpr int PATTERN[8] = {1, 2, 3, 1, 2, 3, 2, 1};
			const float beat = 0.5f * static_cast<float>(i);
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
		for (const auto &[beat, gain] :
		     {std::pair{1.0f, 0.4f}, {1.75f, 0.14f}, {3.0f, 0.36f}, {3.5f, 0.14f}, {3.75f, 0.2f}})
			stage.Play(Snare(), at(beat), gain, 0.35f, 0.5f);
	}
	stage.Finish();
	return stage;
}

void WritePiece(DiscWriter &disc, const std::string &name, const Stage &piece, float peak)
{
	const float gain = peak / std::max(GetPeak(piece.m_Left), GetPeak(piece.m_Right));
	disc.WriteFile("Music/" + name + "_L.dsp", MakeDSPSound(Master(piece.m_Left, gain), {.sampleRate = SYNTH_RATE}));
	disc.WriteFile("Music/" + name + "_R.dsp", MakeDSPSound(Master(piece.m_Right, gain), {.sampleRate = SYNTH_RATE}));
}
} // namespace

void MakeMusic(DiscWriter &disc)
{
	RestartNoise();
	WritePiece(disc, "mus_menu_trailer", Theme(), THEME_PEAK);
	const std::vector<const char *> cues = ListCues();
	for (size_t i = 0; i < cues.size(); ++i)
		WritePiece(disc, cues[i], PlayCue(i), GetCuePeak(i));
}
