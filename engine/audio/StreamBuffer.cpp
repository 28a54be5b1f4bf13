#include "engine/audio/StreamBuffer.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/foundation/Complaint.h"
#include "platform/console/ai.h"

#include <algorithm>
#include <vector>

namespace
{
constexpr uint32_t PIECE = 1 << 20; // bytes: more than ten seconds, read in about a millisecond
}

bool StreamBuffer::Start(const char *name, float volume)
{
	Release();
	if (!m_aChannels[0].Open(std::string("Music/") + name + "_L.dsp") ||
	    !m_aChannels[1].Open(std::string("Music/") + name + "_R.dsp"))
	{
		Release();
		return false;
	}
	SetVolumeFloat(volume);
	AXSetVoiceMix(m_aChannels[0].voice.get(), {.left = 1, .right = 0});
	AXSetVoiceMix(m_aChannels[1].voice.get(), {.left = 0, .right = 1});
	Run(true);
	return true;
}

bool StreamBuffer::Channel::Open(const std::string &path)
{
	std::vector<uint8_t> header(DSP_HEADER_SIZE);
	std::string fault = "it is missing";
	if (file.Open(path.c_str(), "rb"))
	{
		file.Read(header.data(), 1, DSP_HEADER_SIZE);
		fault = decoder.Open(header.data(), file.Size());
	}
	if (!fault.empty())
		return Complain(path, "no music, " + fault);

	// The system hands out such memory as zeros when it is first touched: should the disc ever be too slow, silence is
	// heard, and nothing waits now for room that is filled later.
	const DSPHeader &sound = decoder.GetHeader();
	samples.reset(static_cast<int16_t *>(std::calloc(sound.sampleCount, sizeof(int16_t))));
	decoded = 0;
	ReadPiece();
	voice.reset(AXAcquireVoice({.data = samples.get(), .count = sound.sampleCount, .rate = sound.sampleRate}));
	return voice != nullptr;
}

void StreamBuffer::Channel::ReadPiece()
{
	if (decoded == decoder.GetHeader().sampleCount)
		return;
	std::vector<uint8_t> piece(PIECE);
	piece.resize(file.Read(piece.data(), 1, PIECE));
	decoded += decoder.Decode(piece.data(), piece.size(), samples.get() + decoded);
}

void StreamBuffer::Release()
{
	for (Channel &channel : m_aChannels)
	{
		channel.voice.reset();
		channel.samples.reset();
		channel.file.Close();
	}
	m_bPaused = false;
}

void StreamBuffer::Refill()
{
	for (Channel &channel : m_aChannels)
		if (channel.voice)
			channel.ReadPiece();
}

// Both ears at the same moment.
void StreamBuffer::Run(bool running)
{
	const AILock lock;
	for (Channel &channel : m_aChannels)
		AXSetVoiceState(channel.voice.get(), running);
}

void StreamBuffer::Pause(bool pause)
{
	if (pause == m_bPaused || !m_aChannels[0].voice)
		return;
	m_bPaused = pause;
	Run(!pause);
}

bool StreamBuffer::IsPlaying() const
{
	return m_aChannels[0].voice && AXIsVoiceRunning(m_aChannels[0].voice.get());
}

// From full volume down to 60 decibels below it, in a straight line.
void StreamBuffer::SetVolumeFloat(float volume)
{
	const float level = volume * gAudioManager->GetMusicVolume() * gAudioManager->GetVolumeScalar();
	const auto attenuation = static_cast<int32_t>((std::clamp(level, 0.0f, 1.0f) - 1) * 600); // tenths of a decibel
	for (Channel &channel : m_aChannels)
		if (channel.voice)
			AXSetVoiceVolume(channel.voice.get(), attenuation);
}
