#include "platform/console/thp.h"

#include <algorithm>
#include <bit>
#include <csetjmp>
#include <cstdio> // jpeglib.h needs it
#include <cstdlib>
#include <initializer_list>
#include <span>
#include <utility>

#include <jpeglib.h>

// The file, in words of 32 bits unless something else is said:
//
//     header       "THP" and a zero byte, the version, where the components are listed, where the frames begin, the
//                  first frame's size, the number of frames, frames a second as a float, zeros up to 48 bytes
//     components   their number, 16 bytes with the kind of each, and then what each says of itself: pictures their
//                  width, height and a zero, sound its channels, rate, number of pairs and number of tracks
//     frame        the next frame's size, the previous one's, the size of each component's data, and that data; of
//                  sound there is as much for each track

namespace
{
using Bytes = std::span<const uint8_t>;

constexpr uint32_t MAGIC = 'T' | 'H' << 8 | 'P' << 16;
constexpr uint32_t VERSION = 0x11000;
constexpr uint32_t HEADER_SIZE = 48;
constexpr uint32_t MOST_COMPONENTS = 16, MOST_TRACKS = 16;
constexpr uint32_t LARGEST_PICTURE = 4096; // in both directions
constexpr uint32_t BLOCK = 16;             // texels in both directions; pictures are made of whole ones

enum Component : uint8_t
{
	PICTURE = 0,
	SOUND = 1
};

// Hands out what it has, piece by piece. Once a piece was not there, all are empty.
class Reader
{
public:
	explicit Reader(Bytes bytes, size_t start = 0) : m_Rest(bytes.subspan(std::min(start, bytes.size()))) {}

	Bytes Take(size_t size)
	{
		m_bCut |= size > m_Rest.size();
		const Bytes piece = m_Rest.first(m_bCut ? 0 : size);
		m_Rest = m_Rest.subspan(piece.size());
		return piece;
	}
	uint32_t TakeWord()
	{
		const Bytes word = Take(4);
		return m_bCut ? 0 : word[0] | word[1] << 8 | word[2] << 16 | static_cast<uint32_t>(word[3]) << 24;
	}
	bool IsCut() const { return m_bCut; }

private:
	Bytes m_Rest;
	bool m_bCut = false;
};

// Empty, or what is wrong with them.
std::string ReadComponents(Reader reader, std::vector<uint8_t> &kinds, THPMovie &movie)
{
	const uint32_t count = reader.TakeWord();
	const Bytes list = reader.Take(MOST_COMPONENTS);
	if (reader.IsCut() || count > MOST_COMPONENTS)
		return "its list of components is damaged";
	kinds.assign(list.begin(), list.begin() + count);
	for (const uint8_t kind : kinds)
	{
		if (kind == PICTURE)
		{
			movie.width = reader.TakeWord();
			movie.height = reader.TakeWord();
			reader.TakeWord();
		}
		else if (kind == SOUND)
		{
			const uint32_t channels = reader.TakeWord();
			movie.soundRate = reader.TakeWord();
			reader.TakeWord();
			const uint32_t tracks = reader.TakeWord();
			if (channels != 2 || (movie.soundRate != 32000 && movie.soundRate != 48000) || tracks > MOST_TRACKS)
				return "its sound cannot be played";
			movie.tracks.resize(tracks);
		}
		else
			return "it has a component of the unknown kind " + std::to_string(kind);
	}
	const auto isGood = [](uint32_t size) { return size > 0 && size <= LARGEST_PICTURE && size % BLOCK == 0; };
	if (!isGood(movie.width) || !isGood(movie.height))
		return "its pictures cannot be " + std::to_string(movie.width) + " x " + std::to_string(movie.height);
	return "";
}

// False when the frame is not whole: then nothing of it is kept.
bool ReadFrame(Reader frame, const std::vector<uint8_t> &kinds, THPMovie &movie)
{
	std::vector<uint32_t> sizes;
	for (size_t i = 0; i < kinds.size(); ++i)
		sizes.push_back(frame.TakeWord());
	Bytes picture;
	std::vector<Bytes> sounds;
	for (size_t i = 0; i < kinds.size(); ++i)
		if (kinds[i] == PICTURE)
			picture = frame.Take(sizes[i]);
		else
			for (size_t track = 0; track < movie.tracks.size(); ++track)
				sounds.push_back(frame.Take(sizes[i]));
	if (frame.IsCut())
		return false;

	movie.pictures.emplace_back(picture.begin(), picture.end());
	for (size_t i = 0; i < sounds.size(); ++i)
		for (size_t at = 0; at + 4 <= sounds[i].size(); at += 4)
			for (const uint8_t *sample : {&sounds[i][at], &sounds[i][at + 2]})
				movie.tracks[i % movie.tracks.size()].push_back(static_cast<int16_t>(sample[0] | sample[1] << 8));
	return true;
}

void PutWords(std::vector<uint8_t> &bytes, std::initializer_list<size_t> words)
{
	for (const size_t word : words)
		for (int shift = 0; shift < 32; shift += 8)
			bytes.push_back(static_cast<uint8_t>(word >> shift));
}

// The part of a track that is heard with one picture.
std::span<const int16_t> GetSound(const THPMovie &movie, const std::vector<int16_t> &track, size_t frame)
{
	const auto begin = [&](size_t at)
	{
		const double pairs = static_cast<double>(at) * movie.soundRate / movie.frameRate;
		return std::min(2 * static_cast<size_t>(pairs), track.size());
	};
	return std::span(track).subspan(begin(frame), begin(frame + 1) - begin(frame));
}

// All but the sizes of its neighbours.
std::vector<uint8_t> MakeFrame(const THPMovie &movie, size_t frame)
{
	const std::vector<uint8_t> &picture = movie.pictures[frame];
	std::vector<uint8_t> bytes;
	PutWords(bytes, {picture.size()});
	if (!movie.tracks.empty())
		PutWords(bytes, {2 * GetSound(movie, movie.tracks[0], frame).size()});
	bytes.insert(bytes.end(), picture.begin(), picture.end());
	for (const std::vector<int16_t> &track : movie.tracks)
		for (const int16_t sample : GetSound(movie, track, frame))
			bytes.insert(bytes.end(), {static_cast<uint8_t>(sample), static_cast<uint8_t>(sample >> 8)});
	return bytes;
}

// The library leaves through here when it can do no more. Nothing that it passes over may need a destructor.
struct Complaints : jpeg_error_mgr
{
	Complaints()
	{
		jpeg_std_error(this);
		error_exit = [](j_common_ptr codec) { std::longjmp(static_cast<Complaints *>(codec->err)->giveUp, 1); };
		output_message = [](j_common_ptr) {};
	}
	std::jmp_buf giveUp;
};

// Colours of half the width and height, as the planes have them. Pictures that come in several passes are refused: a
// damaged one may have any number of them.
bool IsPlain(const jpeg_decompress_struct &decoder)
{
	if (decoder.jpeg_color_space != JCS_YCbCr || decoder.progressive_mode)
		return false;
	for (int i = 0; i < 3; ++i)
	{
		const jpeg_component_info &plane = decoder.comp_info[i];
		const int factor = i == 0 ? 2 : 1;
		if (plane.h_samp_factor != factor || plane.v_samp_factor != factor)
			return false;
	}
	return true;
}

// The library hands over the planes as they are stored, one row of blocks at a time.
void DecodePlanes(jpeg_decompress_struct &decoder, uint8_t *y, uint8_t *u, uint8_t *v)
{
	const uint32_t width = decoder.image_width;
	decoder.raw_data_out = TRUE;
	jpeg_start_decompress(&decoder);
	while (decoder.output_scanline < decoder.output_height)
	{
		JSAMPROW rows[3][BLOCK];
		for (uint32_t i = 0; i < BLOCK; ++i)
			rows[0][i] = std::exchange(y, y + width);
		for (uint32_t i = 0; i < BLOCK / 2; ++i)
		{
			rows[1][i] = std::exchange(u, u + width / 2);
			rows[2][i] = std::exchange(v, v + width / 2);
		}
		JSAMPARRAY planes[] = {rows[0], rows[1], rows[2]};
		jpeg_read_raw_data(&decoder, planes, BLOCK);
	}
	jpeg_finish_decompress(&decoder);
}
} // namespace

std::string THPRead(const std::vector<uint8_t> &file, THPMovie &movie)
{
	movie = {};
	Reader header(file);
	if (header.TakeWord() != MAGIC || header.TakeWord() != VERSION)
		return "it is no movie of version 1.1";
	const uint32_t componentsAt = header.TakeWord(), framesAt = header.TakeWord();
	uint32_t size = header.TakeWord();
	const uint32_t count = header.TakeWord();
	movie.frameRate = std::bit_cast<float>(header.TakeWord());
	if (!(movie.frameRate >= 1 && movie.frameRate <= 60))
		return "its frame rate is damaged";
	std::vector<uint8_t> kinds;
	if (std::string fault = ReadComponents(Reader(file, componentsAt), kinds, movie); !fault.empty())
		return fault;

	Reader frames(file, framesAt);
	for (uint32_t i = 0; i < count; ++i)
	{
		Reader frame(frames.Take(size));
		size = frame.TakeWord();
		frame.TakeWord();
		if (!ReadFrame(frame, kinds, movie))
			return "it is damaged, and ends before frame " + std::to_string(i);
	}
	return "";
}

std::vector<uint8_t> THPWrite(const THPMovie &movie)
{
	const size_t count = movie.pictures.size();
	std::vector<std::vector<uint8_t>> frames;
	for (size_t i = 0; i < count; ++i)
		frames.push_back(MakeFrame(movie, i));
	const auto getSize = [&](size_t frame) { return frame < count ? 8 + frames[frame].size() : 0; };

	std::vector<uint8_t> components;
	const bool hasSound = !movie.tracks.empty();
	PutWords(components, {hasSound ? 2u : 1u, PICTURE | SOUND << 8, 0, 0, 0, movie.width, movie.height, 0});
	if (hasSound)
		PutWords(components, {2, movie.soundRate, movie.tracks[0].size() / 2, movie.tracks.size()});

	std::vector<uint8_t> file;
	PutWords(file, {MAGIC, VERSION, HEADER_SIZE, HEADER_SIZE + components.size(), getSize(0), count,
	                std::bit_cast<uint32_t>(movie.frameRate)});
	file.resize(HEADER_SIZE);
	file.insert(file.end(), components.begin(), components.end());
	for (size_t i = 0; i < count; ++i)
	{
		PutWords(file, {getSize(i + 1), i > 0 ? getSize(i - 1) : 0});
		file.insert(file.end(), frames[i].begin(), frames[i].end());
	}
	return file;
}

THPPlanes THPVideoDecode(const std::vector<uint8_t> &picture, uint32_t width, uint32_t height)
{
	THPPlanes planes;
	const size_t size = static_cast<size_t>(width) * height;
	planes.y.resize(size);
	planes.u.resize(size / 4);
	planes.v.resize(size / 4);

	Complaints complaints;
	jpeg_decompress_struct decoder;
	decoder.err = &complaints;
	volatile bool good = false;
	if (setjmp(complaints.giveUp) == 0)
	{
		jpeg_create_decompress(&decoder);
		jpeg_mem_src(&decoder, picture.data(), picture.size());
		jpeg_read_header(&decoder, TRUE);
		if (decoder.image_width == width && decoder.image_height == height && IsPlain(decoder))
		{
			DecodePlanes(decoder, planes.y.data(), planes.u.data(), planes.v.data());
			good = complaints.num_warnings == 0; // it fills what is missing with grey, and warns
		}
	}
	jpeg_destroy_decompress(&decoder);
	return good ? std::move(planes) : THPPlanes();
}

std::vector<uint8_t> THPVideoEncode(const std::vector<uint8_t> &pixels, uint32_t width, uint32_t height, int quality)
{
	jpeg_compress_struct encoder;
	jpeg_error_mgr errors; // its way out is the end of the program, which only a lack of memory can bring about
	encoder.err = jpeg_std_error(&errors);
	jpeg_create_compress(&encoder);
	uint8_t *bytes = nullptr;
	unsigned long size = 0;
	jpeg_mem_dest(&encoder, &bytes, &size);
	encoder.image_width = width;
	encoder.image_height = height;
	encoder.input_components = 3;
	encoder.in_color_space = JCS_RGB;
	jpeg_set_defaults(&encoder);
	jpeg_set_quality(&encoder, quality, TRUE);
	jpeg_start_compress(&encoder, TRUE);
	while (encoder.next_scanline < height)
	{
		JSAMPROW row = const_cast<JSAMPROW>(pixels.data()) + static_cast<size_t>(encoder.next_scanline) * width * 3;
		jpeg_write_scanlines(&encoder, &row, 1);
	}
	jpeg_finish_compress(&encoder);
	const std::vector<uint8_t> picture(bytes, bytes + size);
	std::free(bytes);
	jpeg_destroy_compress(&encoder);
	return picture;
}
