#pragma once

#include "engine/foundation/KRTypes.h"
#include "engine/ui/MovieField.h"
#include "platform/console/thp.h"

#include <cstdint>

// Plays one movie at a time. The sound sets the pace: pictures that come too late are left out.
class KRMoviePlayer : public MoviePlayer
{
public:
	// Fractions of the viewport that the movie is drawn over
	explicit KRMoviePlayer(float x = 0, float y = 0, float width = 1, float height = 1);
	~KRMoviePlayer() override;
	void Resize(float x, float y, float width, float height);

	uint32_t LoadMovie(const char *name, bool) override;
	uint32_t PreloadMovie(bool loop); // starts it; 0 when there is none, or when it has been started already
	uint32_t Play() override;         // starts it without looping, or goes on after a pause
	void Pause(bool pause) override;
	void SetLooping(bool loop) override;
	void SetVolume(float volume, int32_t fade) override;
	void Refresh() override;
	void Render() override;
	void Stop() override; // back to the start
	void DisposeOfMediaObjects();
	bool HasEnded() const override { return m_bEnded; }

	// Takes the picture that is due, to the sound of that track. 0 when it is a new one, 1 when that one is damaged,
	// 2 when no movie plays, 3 when the next is not due yet, 4 when there is no such track.
	int32_t DecodeFrame(int32_t track);
	void MixAudio(int16_t *pairs, uint32_t count); // the sound that comes next; called by the mixer

private:
	void UpdateTime(int32_t track);

	KRFLOATRECT m_Rectangle;
	THPMovie m_Movie;      // without pictures when none is loaded
	THPPlanes m_Planes;    // the picture that shows, empty for none
	int64_t m_nFrame = -1; // its number since the start, which counts on when the movie loops
	double m_fTime = 0;    // seconds since the start
	int64_t m_tTime = 0;   // when the clock showed that
	bool m_bEnded = false;

	// Shared with the mixer
	bool m_bStarted = false;
	bool m_bPaused = true;
	bool m_bLoop = false;
	size_t m_nTrack = 0;
	size_t m_nPair = 0;       // of the track, the next to be heard
	size_t m_nPairsHeard = 0; // since the start
	float m_fVolume = 1;
	float m_fVolumeTarget = 1;
	float m_fVolumeStep = 0;  // from pair to pair
	uint32_t m_nFadeLeft = 0; // pairs
};

extern KRMoviePlayer *gKRMoviePlayer; // null while no movie is loaded
