/*
 * Decodes sounds with a big-endian header, either packed as ADPCM or as plain 16-bit samples, and
 * builds plain ones. Open checks the header and sets the starting state; Decode then carries on
 * from it, piece by piece, through the samples left and the last two decoded. MakeDSPSound writes
 * the same header layout that Open reads.
 */
#include "engine/audio/DSPSound.h"

#include <algorithm>

namespace
{
constexpr uint16_t FORMAT_ADPCM = 0;
constexpr uint16_t FORMAT_PCM16 = 10;
constexpr uint32_t FRAME_SIZE = 8;
constexpr uint32_t FRAME_SAMPLES = 14;
constexpr uint32_t HIGHEST_RATE = 96000; // the mixer's voices go no faster

uint16_t Get16(const uint8_t *bytes)
{
	return static_cast<uint16_t>(bytes[0] << 8 | bytes[1]);
}

uint32_t Get32(const uint8_t *bytes)
{
	return static_cast<uint32_t>(Get16(bytes)) << 16 | Get16(bytes + 2);
}

void Put16(std::vector<uint8_t> &bytes, size_t at, uint32_t value)
{
	bytes[at] = static_cast<uint8_t>(value >> 8);
	bytes[at + 1] = static_cast<uint8_t>(value);
}

void Put32(std::vector<uint8_t> &bytes, size_t at, uint32_t value)
{
	Put16(bytes, at, value >> 16);
	Put16(bytes, at + 2, value);
}

// Places in packed sounds are counted in half bytes, and two of each frame hold no sample.
uint32_t GetSample(uint32_t address, bool packed)
{
	if (!packed)
		return address;
	const uint32_t inFrame = address % (2 * FRAME_SIZE);
	// Address 18 is half byte 2 of the second frame: 1 * 14 + 0 = sample 14. The two half bytes of
	// a frame's first byte map to its first sample.
	return address / (2 * FRAME_SIZE) * FRAME_SAMPLES + (inFrame < 2 ? 0 : inFrame - 2);
}

size_t CountSamples(size_t size, bool packed)
{
	if (!packed)
		return size / 2;
	const size_t rest = size % FRAME_SIZE; // its first byte holds none
	// 20 bytes are two frames and 4 bytes over: 28 + 2 * 4 - 2 = 34 samples.
	return size / FRAME_SIZE * FRAME_SAMPLES + (rest ? 2 * rest - 2 : 0);
}
} // namespace

std::string DSPDecoder::Open(const uint8_t *sound, size_t size)
{
	if (size < DSP_HEADER_SIZE)
		return "it is too short for a sound";
	const uint16_t format = Get16(sound + 14);
	if (format != FORMAT_ADPCM && format != FORMAT_PCM16)
		return "its format " + std::to_string(format) + " is unknown";

	m_bPacked = format == FORMAT_ADPCM;
	m_Header = {Get32(sound), Get32(sound + 8), Get16(sound + 12) != 0, GetSample(Get32(sound + 16), m_bPacked)};
	const size_t held = CountSamples(size - DSP_HEADER_SIZE, m_bPacked);
	// A sound that promises more samples than its bytes hold is refused, so decoding it whole
	// stays within the data.
	if (m_Header.sampleCount == 0 || m_Header.sampleCount > held)
		return "it has " + std::to_string(held) + " samples instead of " + std::to_string(m_Header.sampleCount);
	if (m_Header.sampleRate == 0 || m_Header.sampleRate > HIGHEST_RATE)
		return "its rate is " + std::to_string(m_Header.sampleRate);
	if (m_Header.loops)
	{
		// What follows the end of the loop is never heard.
		m_Header.sampleCount = std::min(m_Header.sampleCount, GetSample(Get32(sound + 20), m_bPacked) + 1);
		// Compared after the cut, since a loop must begin before its own end.
		if (m_Header.loopStart >= m_Header.sampleCount)
			return "its loop begins at " + std::to_string(m_Header.loopStart) + ", behind its end";
	}

	m_nLeft = m_Header.sampleCount;
	for (size_t i = 0; i < 16; ++i)
		m_aCoefficients[i] = static_cast<int16_t>(Get16(sound + 28 + 2 * i));
	// The two samples before the first one, from which its forecast is made.
	m_nLast = static_cast<int16_t>(Get16(sound + 64));
	m_nLastButOne = static_cast<int16_t>(Get16(sound + 66));
	return "";
}

// A packed sound must be cut between frames, as the first byte of a piece is taken for a frame's
// head. The result can be less than the piece holds, once the count from the header is used up.
uint32_t DSPDecoder::Decode(const uint8_t *piece, size_t size, int16_t *out)
{
	const uint32_t count = static_cast<uint32_t>(std::min<size_t>(m_nLeft, CountSamples(size, m_bPacked)));
	if (m_bPacked)
		for (uint32_t i = 0; i < count; i += FRAME_SAMPLES, piece += FRAME_SIZE)
			DecodeFrame(piece, std::min(count - i, FRAME_SAMPLES), out + i);
	else
		for (uint32_t i = 0; i < count; ++i)
			out[i] = static_cast<int16_t>(Get16(piece + 2 * i));
	m_nLeft -= count;
	return count;
}

// The first byte chooses a pair of coefficients, which foretell each sample from the two before it, and the scale of
// the half bytes that follow: how far off the forecast is.
void DSPDecoder::DecodeFrame(const uint8_t *frame, uint32_t count, int16_t *out)
{
	// The remainder keeps the choice within the eight pairs: 9 gives pair 1.
	const int16_t *pair = m_aCoefficients + (frame[0] >> 4) % 8 * 2;
	const int32_t scale = 1 << (frame[0] & 15);
	for (uint32_t i = 0; i < count; ++i)
	{
		const uint8_t both = frame[1 + i / 2];
		// The half byte is moved to the top and shifted back to keep its sign. 0xF3 gives -1
		// first, then 3.
		const int32_t half = static_cast<int8_t>(i % 2 ? both << 4 : both & 0xF0) >> 4;
		const int64_t forecast = int64_t{pair[0]} * m_nLast + int64_t{pair[1]} * m_nLastButOne;
		// Coefficients count in 2048ths, and 1024 rounds. Half byte 3, scale 4, pair (2048, 0) and
		// last sample 100 give (24576 + 1024 + 204800) >> 11 = 112.
		const int64_t sample = (int64_t{half} * scale * 2048 + 1024 + forecast) >> 11;
		m_nLastButOne = m_nLast;
		// The clamped value is what the next forecast builds on.
		m_nLast = static_cast<int32_t>(std::clamp<int64_t>(sample, -32768, 32767));
		out[i] = static_cast<int16_t>(m_nLast);
	}
}

// The count comes from the samples; the one in the given header is ignored. Header bytes not set
// here stay zero.
std::vector<uint8_t> MakeDSPSound(const std::vector<int16_t> &samples, const DSPHeader &header)
{
	std::vector<uint8_t> bytes(DSP_HEADER_SIZE + 2 * samples.size());
	const auto count = static_cast<uint32_t>(samples.size());
	Put32(bytes, 0, count);
	Put32(bytes, 4, 4 * count); // in half bytes
	Put32(bytes, 8, header.sampleRate);
	Put16(bytes, 12, header.loops);
	Put16(bytes, 14, FORMAT_PCM16);
	Put32(bytes, 16, header.loopStart);
	// The loop's end is its last sample, not the one behind it, which is why Open adds 1.
	Put32(bytes, 20, count - 1);
	for (size_t i = 0; i < samples.size(); ++i)
		Put16(bytes, DSP_HEADER_SIZE + 2 * i, static_cast<uint16_t>(samples[i]));
	return bytes;
}
