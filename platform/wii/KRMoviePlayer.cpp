#include "platform/wii/KRMoviePlayer.h"

#include "engine/foundation/Complaint.h"
#include "platform/console/ai.h"
#include "platform/console/dvd.h"
#include "platform/console/os.h"
#include "platform/wii/ErrorScreens.h"
#include "platform/wii/VeltraneEngine.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

KRMoviePlayer *gKRMoviePlayer = nullptr;

namespace
{
// Seconds that picture and sound may be apart, which nobody notices. The sound is taken in pieces of up to 0.03, so
// that its place alone would make the pictures stumble.
constexpr double MOST_APART = 0.06;

// Seconds. Pictures change between two refreshes: at 60 of them every second one brings a new picture, and no hair's
// breadth decides which.
constexpr double HALF_A_REFRESH = 0.5 / 60;

void MixMovie(int16_t *pairs, uint32_t count)
{
	gKRMoviePlayer->MixAudio(pairs, count);
}
} // namespace

KRMoviePlayer::KRMoviePlayer(float x, float y, float width, float height)
{
	gKRMoviePlayer = this;
	Resize(x, y, width, height);
}

KRMoviePlayer::~KRMoviePlayer()
{
	DisposeOfMediaObjects();
	gKRMoviePlayer = nullptr;
}

void KRMoviePlayer::Resize(float x, float y, float width, float height)
{
	const auto clamp = [](float edge) { return std::clamp(edge, 0.0f, 1.0f); };
	m_Rectangle = {clamp(y), clamp(x), clamp(y + height), clamp(x + width)};
}

uint32_t KRMoviePlayer::LoadMovie(const char *name, bool)
{
	if (!m_Movie.pictures.empty())
		return 0;
	m_bEnded = true; // unless all goes well
	const std::string path = std::string(name) + ".thp";
	DVDFileInfo file;
	if (!DVDOpen(path.c_str(), &file))
	{
		Complain(path, "the movie is missing");
		return 0;
	}
	std::vector<uint8_t> bytes(file.length);
	const int32_t size = DVDReadOrWait(&file, bytes.data(), file.length, 0);
	DVDClose(&file);
	bytes.resize(static_cast<size_t>(std::max(size, 0)));
	if (const std::string fault = THPRead(bytes, m_Movie); !fault.empty())
		Complain(path, fault);
	if (m_Movie.pictures.empty())
		return 0;

	m_bEnded = false;
	m_bPaused = true;
	m_bLoop = false;
	m_fVolume = m_fVolumeTarget = 1;
	if (!m_Movie.tracks.empty())
		AISetStreamCallback(MixMovie, m_Movie.soundRate);
	return 1;
}

void KRMoviePlayer::DisposeOfMediaObjects()
{
	AISetStreamCallback(nullptr, AI_RATE);
	Stop();
	m_Movie = {};
}

uint32_t KRMoviePlayer::PreloadMovie(bool loop)
{
	if (m_Movie.pictures.empty() || m_bStarted)
		return 0;
	const AILock lock;
	m_bStarted = true;
	m_bEnded = false;
	m_bLoop = loop;
	m_fTime = HALF_A_REFRESH;
	return 1;
}

uint32_t KRMoviePlayer::Play()
{
	const uint32_t started = PreloadMovie(false);
	Pause(false);
	return started;
}

void KRMoviePlayer::Pause(bool pause)
{
	const AILock lock;
	m_bPaused = pause;
	m_tTime = OSGetTime();
}

void KRMoviePlayer::SetLooping(bool loop)
{
	const AILock lock;
	m_bLoop = loop;
}

void KRMoviePlayer::Stop()
{
	const AILock lock;
	m_bStarted = false;
	m_nFrame = -1;
	m_Planes = {};
	m_nPairsHeard = m_nPair = 0;
	m_fVolume = m_fVolumeTarget;
	m_nFadeLeft = 0;
}

void KRMoviePlayer::Refresh()
{
	DecodeFrame(0);
}

int32_t KRMoviePlayer::DecodeFrame(int32_t track)
{
	if (!m_bStarted || m_bPaused)
		return 2;
	if (track < 0 || static_cast<size_t>(track) >= std::max<size_t>(m_Movie.tracks.size(), 1))
		return 4;

	UpdateTime(track);
	const auto count = static_cast<int64_t>(m_Movie.pictures.size());
	const int64_t last = (std::max<int64_t>(m_nFrame, 0) / count + 1) * count - 1; // of this round
	auto due = static_cast<int64_t>(m_fTime * m_Movie.frameRate);
	if (due > last && !m_bLoop)
	{
		if (m_nFrame == last)
		{
			Pause(true);
			m_bEnded = true;
			return 2;
		}
		due = last; // however late, it is shown
	}
	if (due <= m_nFrame)
		return 3;

	m_nFrame = due;
	THPPlanes planes =
	    THPVideoDecode(m_Movie.pictures[static_cast<size_t>(due % count)], m_Movie.width, m_Movie.height);
	if (planes.y.empty())
		return 1;
	m_Planes = std::move(planes);
	return 0;
}

void KRMoviePlayer::UpdateTime(int32_t track)
{
	const int64_t now = OSGetTime();
	m_fTime += static_cast<double>(now - m_tTime) / 1000;
	m_tTime = now;
	if (m_Movie.tracks.empty())
		return;
	const AILock lock;
	m_nTrack = static_cast<size_t>(track);
	const double heard = static_cast<double>(m_nPairsHeard) / m_Movie.soundRate;
	if (std::abs(m_fTime - heard) > MOST_APART)
		m_fTime = heard;
}

void KRMoviePlayer::Render()
{
	if (m_Planes.y.empty())
		return;
	gVeltraneEngine->THPGXYuv2RgbSetup();
	gVeltraneEngine->THPGXYuv2RgbDraw(m_Planes.y.data(), m_Planes.u.data(), m_Planes.v.data(), m_Rectangle.left,
	                                  m_Rectangle.top, static_cast<int16_t>(m_Movie.width),
	                                  static_cast<int16_t>(m_Movie.height), m_Rectangle.right, m_Rectangle.bottom);
	gVeltraneEngine->THPGXRestore();
}

void KRMoviePlayer::SetVolume(float volume, int32_t fade)
{
	constexpr int32_t LONGEST_FADE = 60000;
	if (m_Movie.tracks.empty())
		return;
	const AILock lock;
	m_fVolumeTarget = std::clamp(volume, 0.0f, 1.0f);
	m_nFadeLeft = static_cast<uint32_t>(std::clamp(fade, 0, LONGEST_FADE)) * (m_Movie.soundRate / 1000);
	m_fVolumeStep = (m_fVolumeTarget - m_fVolume) / static_cast<float>(std::max(m_nFadeLeft, 1u));
}

void KRMoviePlayer::MixAudio(int16_t *pairs, uint32_t count)
{
	std::fill_n(pairs, 2 * count, int16_t{0});
	if (!m_bStarted || m_bPaused)
		return;
	const std::vector<int16_t> &track = m_Movie.tracks[m_nTrack];
	const auto round =
	    static_cast<size_t>(static_cast<double>(m_Movie.pictures.size()) * m_Movie.soundRate / m_Movie.frameRate);
	for (; count > 0; --count, ++m_nPairsHeard, pairs += 2)
	{
		if (m_nFadeLeft > 0)
			--m_nFadeLeft;
		m_fVolume = m_fVolumeTarget - m_fVolumeStep * static_cast<float>(m_nFadeLeft);
		if (m_nPair == round && m_bLoop)
			m_nPair = 0;
		if (m_nPair == round)
			continue;
		const float gain = m_fVolume * m_fVolume; // even steps to the ear
		for (size_t side = 0; side < 2 && 2 * m_nPair < track.size(); ++side)
			pairs[side] = static_cast<int16_t>(gain * track[2 * m_nPair + side]);
		++m_nPair;
	}
}
