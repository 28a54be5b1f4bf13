#include "platform/console/ai.h"

#include "platform/console/ax.h"
#include "platform/console/console.h"
#include "platform/console/mix.h"
#include "platform/console/os.h"

#include <SDL.h>
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <mutex>
#include <utility>

namespace
{
constexpr float LOUDEST = 32000;
constexpr float RECOVERY = 1.014f; // the limiter's gain rises by 6 dB in 50 frames, 0.15 seconds

std::recursive_mutex gMutex;
SDL_AudioDeviceID gDevice = 0;
int64_t gTaken = 0; // pairs since the console's clock began; without a device they keep up with it
bool gMono = false;
bool gMuted = false;

// Turns loud moments down before they clip. Its output is one frame late, so that it knows what comes and can lead the
// gain there in a straight line.
class Limiter
{
public:
	void Run(const float *next, int16_t *out)
	{
		float peak = LOUDEST;
		for (uint32_t i = 0; i < 2 * AI_FRAME; ++i)
			peak = std::max(peak, std::fabs(next[i]));
		const float nextRoof = LOUDEST / peak;
		const float end = std::min({m_fRoof, nextRoof, m_fGain * RECOVERY});
		const float step = (end - m_fGain) / AI_FRAME;
		for (uint32_t i = 0; i < 2 * AI_FRAME; ++i)
			out[i] = static_cast<int16_t>(std::lrint(m_aHeld[i] * (m_fGain + step * static_cast<float>(i / 2))));

		std::copy_n(next, 2 * AI_FRAME, m_aHeld);
		m_fRoof = nextRoof;
		m_fGain = end;
	}

private:
	float m_aHeld[2 * AI_FRAME] = {};
	float m_fRoof = 1; // the highest gain that the held frame bears
	float m_fGain = 1;
};

Limiter gLimiter;
int16_t gFrame[2 * AI_FRAME];
uint32_t gUsed = AI_FRAME; // pairs of it that are out already

struct OpenStream
{
	AIStreamCallback callback = nullptr;
	uint32_t rate = AI_RATE;
	int16_t pairs[2 * (AI_FRAME + 3)] = {}; // the last three pairs, then the new ones
};

OpenStream gStream;
float gLastTones[2 * AI_FRAME] = {}; // of a stream that was cut off

void AddStream(float *out)
{
	if (!gStream.callback)
		return;
	const uint32_t count = AI_FRAME * gStream.rate / AI_RATE;
	gStream.callback(gStream.pairs + 6, count);
	for (uint32_t i = 0; i < AI_FRAME; ++i)
	{
		const uint32_t at = i * gStream.rate;
		const float t = static_cast<float>(at % AI_RATE) / AI_RATE;
		for (uint32_t side = 0; side < 2; ++side)
		{
			const int16_t *s = gStream.pairs + at / AI_RATE * 2 + side;
			out[2 * i + side] += MIXBetween(s[0], s[2], s[4], s[6], t);
		}
	}
	std::copy_n(gStream.pairs + 2 * count, 6, gStream.pairs);
}

void MixFrame()
{
	const AILock lock;
	float pairs[2 * AI_FRAME] = {};
	AXMixVoices(pairs);
	AddStream(pairs);
	for (uint32_t i = 0; i < 2 * AI_FRAME; ++i)
		pairs[i] += std::exchange(gLastTones[i], 0.0f);
	if (gMono)
		for (uint32_t i = 0; i < 2 * AI_FRAME; i += 2)
			pairs[i] = pairs[i + 1] = (pairs[i] + pairs[i + 1]) / 2;
	gLimiter.Run(pairs, gFrame);
	gUsed = 0;
}

void FeedDevice(void *, Uint8 *bytes, int size)
{
	AIMix(reinterpret_cast<int16_t *>(bytes), static_cast<uint32_t>(size) / 4);
}
} // namespace

AILock::AILock()
{
	gMutex.lock();
}

AILock::~AILock()
{
	gMutex.unlock();
}

void AIInit(bool mono)
{
	gMono = mono;
	gMuted = false;
	// Nothing is left of a sound system before this one: neither its last tones nor a gain held down for them.
	MixFrame();
	gLimiter = {};
	gUsed = AI_FRAME;
	gTaken = OSGetTime() * AI_RATE / 1000;
	if (ConsoleClock::IsFixed())
		return;

	SDL_AudioSpec wanted = {};
	wanted.freq = AI_RATE;
	wanted.format = AUDIO_S16SYS;
	wanted.channels = 2;
	wanted.samples = 1024;
	wanted.callback = FeedDevice;
	if (SDL_InitSubSystem(SDL_INIT_AUDIO) == 0)
		gDevice = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
	if (gDevice)
		SDL_PauseAudioDevice(gDevice, 0);
	else
		std::fprintf(stderr, "No sound device, playing in silence: %s\n", SDL_GetError());
}

void AIQuit()
{
	if (gDevice)
		SDL_CloseAudioDevice(gDevice);
	gDevice = 0;
	// Without the question it would take window events along, even where sound was never started.
	if (SDL_WasInit(SDL_INIT_AUDIO))
		SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

void AIKeepTime()
{
	if (gDevice)
		return;
	// After a long halt nobody waits for all that was not heard.
	constexpr int64_t LONGEST = AI_RATE;
	const int64_t now = OSGetTime() * AI_RATE / 1000;
	gTaken = std::max(gTaken, now - LONGEST);
	while (gTaken < now)
	{
		int16_t unheard[2 * AI_FRAME];
		AIMix(unheard, static_cast<uint32_t>(std::min<int64_t>(AI_FRAME, now - gTaken)));
	}
}

void AISetMuted(bool muted)
{
	const AILock lock;
	gMuted = muted;
}

void AIMix(int16_t *pairs, uint32_t count)
{
	gTaken += count;
	while (count > 0)
	{
		if (gUsed == AI_FRAME)
			MixFrame();
		const uint32_t run = std::min(count, AI_FRAME - gUsed);
		pairs = gMuted ? std::fill_n(pairs, 2 * run, 0) : std::copy_n(gFrame + 2 * gUsed, 2 * run, pairs);
		gUsed += run;
		count -= run;
	}
}

void AISetStreamCallback(AIStreamCallback callback, uint32_t rate)
{
	const AILock lock;
	// Without a last frame that fades out, a film that is skipped would end with a click.
	AddStream(gLastTones);
	for (uint32_t i = 0; i < 2 * AI_FRAME; ++i)
		gLastTones[i] *= 1 - static_cast<float>(i) / (2 * AI_FRAME);
	gStream = {callback, rate};
}
