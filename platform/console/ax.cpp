#include "platform/console/ax.h"

#include "platform/console/ai.h"

#include <algorithm>
#include <cassert>
#include <iterator>

struct AXVPB
{
	bool used = false;
	bool running = false;
	bool begins = false; // not heard yet
	AXSamples samples;
	uint32_t position = 0; // next sample, with 16 bits of fraction beside it
	uint32_t fraction = 0;
	uint32_t delay = 0; // frames still to wait
	float volume = 1;
	MIXEars ears;
	// Where the last mixed pair left them; the next frame leads from here to what was asked for
	float left = 0;
	float right = 0;
	float filtered = 0;
};

namespace
{
constexpr uint32_t ONE = 1 << 16;
constexpr uint32_t FASTEST = 4 * ONE; // samples for each pair

AXVPB gVoices[AX_MAX_VOICES];
float gTails[2 * AI_FRAME]; // what stopped voices still say: cut off at once, they would click

// The samples from the voice's place on, and silence behind their end.
void Peek(const AXVPB &voice, float *out, uint32_t count)
{
	const AXSamples &samples = voice.samples;
	uint32_t from = voice.position;
	while (count > 0)
	{
		if (from == samples.count)
		{
			if (!samples.loops)
				break;
			from = samples.loopStart;
		}
		const uint32_t run = std::min(count, samples.count - from);
		out = std::copy_n(samples.data + from, run, out);
		from += run;
		count -= run;
	}
	std::fill_n(out, count, 0.0f);
}

void MoveOn(AXVPB &voice, uint32_t count)
{
	const AXSamples &samples = voice.samples;
	voice.position += count;
	if (voice.position < samples.count)
		return;
	if (samples.loops)
		voice.position = samples.loopStart + (voice.position - samples.count) % (samples.count - samples.loopStart);
	else
	{
		voice.position = samples.count;
		voice.running = false;
	}
}

// Adds a frame of the voice, whose loudness moves to the given one meanwhile.
void AddFrame(AXVPB &voice, float *pairs, float left, float right)
{
	const float pace = static_cast<float>(voice.samples.rate) / AI_RATE * voice.ears.pitch;
	const uint32_t step = std::min(FASTEST, static_cast<uint32_t>(pace * ONE + 0.5f));
	float source[AI_FRAME * FASTEST / ONE + 4];
	Peek(voice, source, (voice.fraction + step * AI_FRAME) / ONE + 4);

	const float leftStep = (left - voice.left) / AI_FRAME;
	const float rightStep = (right - voice.right) / AI_FRAME;
	const float clarity = voice.ears.clarity;
	float filtered = voice.filtered;
	uint32_t at = voice.fraction;
	for (uint32_t i = 0; i < AI_FRAME; ++i, at += step)
	{
		const float *s = source + at / ONE;
		const float value = MIXBetween(s[0], s[1], s[2], s[3], static_cast<float>(at % ONE) / ONE);
		filtered += clarity * (value - filtered);
		pairs[2 * i] += filtered * (voice.left + leftStep * static_cast<float>(i + 1));
		pairs[2 * i + 1] += filtered * (voice.right + rightStep * static_cast<float>(i + 1));
	}
	voice.left = left;
	voice.right = right;
	voice.filtered = filtered;
	voice.fraction = at % ONE;
	MoveOn(voice, at / ONE);
}
} // namespace

AXVPB *AXAcquireVoice(const AXSamples &samples)
{
	assert(samples.count > 0 && (!samples.loops || samples.loopStart < samples.count));
	const AILock lock;
	AXVPB *voice = std::find_if(std::begin(gVoices), std::end(gVoices), [](const AXVPB &v) { return !v.used; });
	if (voice == std::end(gVoices))
		return nullptr;
	*voice = {};
	voice->used = true;
	voice->samples = samples;
	return voice;
}

void AXFreeVoice(AXVPB *voice)
{
	const AILock lock;
	AXSetVoiceState(voice, false);
	voice->used = false;
}

void AXSetVoiceAddr(AXVPB *voice, uint32_t sample)
{
	const AILock lock;
	voice->position = std::min(sample, voice->samples.count);
	voice->fraction = 0;
}

void AXSetVoiceDelay(AXVPB *voice, float seconds)
{
	const AILock lock;
	voice->delay = static_cast<uint32_t>(seconds * AI_RATE / AI_FRAME);
}

void AXSetVoiceState(AXVPB *voice, bool running)
{
	const AILock lock;
	if (running == voice->running)
		return;
	if (!running && !voice->begins) // what was not heard yet keeps its sharp beginning for later
		AddFrame(*voice, gTails, 0, 0);
	voice->running = running;
	voice->begins = running && voice->position == 0;
	voice->left = voice->right = 0;
}

bool AXIsVoiceRunning(const AXVPB *voice)
{
	const AILock lock;
	return voice->running;
}

void AXSetVoiceVolume(AXVPB *voice, int32_t attenuation)
{
	const AILock lock;
	voice->volume = MIXGain(attenuation);
}

void AXSetVoiceMix(AXVPB *voice, const MIXEars &ears)
{
	const AILock lock;
	voice->ears = ears;
}

void AXMixVoices(float *pairs)
{
	for (uint32_t i = 0; i < 2 * AI_FRAME; ++i)
		pairs[i] += gTails[i];
	std::fill(std::begin(gTails), std::end(gTails), 0.0f);

	for (AXVPB &voice : gVoices)
	{
		if (!voice.running || (voice.delay > 0 && voice.delay--))
			continue;
		const float left = voice.ears.left * voice.volume;
		const float right = voice.ears.right * voice.volume;
		// A sound's own beginning is heard as it is, sharp where it is sharp; one that goes on rises from silence.
		if (voice.begins)
		{
			voice.left = left;
			voice.right = right;
			voice.begins = false;
		}
		AddFrame(voice, pairs, left, right);
	}
}
