#include "disc/maker/campaign/FilmMusic.h"

#include "disc/maker/sounds/Instruments.h"

#include <algorithm>

// Strings hold each chord for an equal share of the film, and the harp breaks it.
void AddMusic(THPMovie &movie, const Chords &chords)
{
	const float seconds = static_cast<float>(movie.pictures.size()) / movie.frameRate;
	RestartNoise();
	Stage stage(seconds + 5);
	const float each = seconds / static_cast<float>(chords.size());
	for (float at = 0; const auto &chord : chords)
	{
		for (float voice = 0; const int key : chord)
		{
			stage.Play(Fade(Strings(key, each), 0.6f, 0), at, 0.12f, 0.5f * voice - 0.5f, 0.6f);
			stage.Play(Harp(key + 12), at + voice * each / 4, 0.12f, -0.4f, 0.7f);
			++voice;
		}
		stage.Play(Drum(), at, 0.2f, 0, 0.4f);
		at += each;
	}
	stage.Finish();
	for (Wave *side : {&stage.m_Left, &stage.m_Right})
	{
		side->resize(Samples(seconds));
		*side = Fade(*side, 0.3f, 1.2f);
	}
	const float gain = 0.4f / std::max(GetPeak(stage.m_Left), GetPeak(stage.m_Right));
	const std::vector<int16_t> left = Master(stage.m_Left, gain), right = Master(stage.m_Right, gain);
	movie.soundRate = SYNTH_RATE;
	std::vector<int16_t> &pairs = movie.tracks.emplace_back();
	for (size_t i = 0; i < left.size(); ++i)
		pairs.insert(pairs.end(), {left[i], right[i]});
}
