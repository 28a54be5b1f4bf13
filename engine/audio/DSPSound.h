#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

// How one sound is stored, in a wave bank or as half of a piece of music: a header of 96 bytes, then its samples. All
// numbers are big-endian. The samples are the console's ADPCM, frames of 8 bytes for 14 samples, or plain 16 bits.
constexpr uint32_t DSP_HEADER_SIZE = 96;

// What a header says of its sound.
struct DSPHeader
{
	uint32_t sampleCount = 0;
	uint32_t sampleRate = 0; // a second
	bool loops = false;
	uint32_t loopStart = 0; // the sample that follows the last one
};

// Turns the stored samples into plain ones, in one piece or in several.
class DSPDecoder
{
public:
	// Empty, or what is wrong with the sound, of which that many bytes are there.
	[[nodiscard]] std::string Open(const uint8_t *sound, size_t size);
	const DSPHeader &GetHeader() const { return m_Header; }

	// The next samples, of a piece that is a multiple of 8 bytes long unless it is the last. Returns how many; all the
	// pieces together give the header's count.
	uint32_t Decode(const uint8_t *piece, size_t size, int16_t *out);

private:
	void DecodeFrame(const uint8_t *frame, uint32_t count, int16_t *out);

	DSPHeader m_Header;
	uint32_t m_nLeft = 0; // samples still to come
	bool m_bPacked = false;
	int16_t m_aCoefficients[16] = {};
	int32_t m_nLast = 0; // the two samples before the next
	int32_t m_nLastButOne = 0;
};

// A sound of plain samples, ready to be stored.
std::vector<uint8_t> MakeDSPSound(const std::vector<int16_t> &samples, const DSPHeader &header);
