/*
 * Moves typed values between memory and a KRFile. ReadValues and WriteValues copy them as raw
 * bytes, and most of the typed functions only pass their arguments on to these; those for renderer
 * enumerations also translate the numbering through KRXPConvertType. Counts, texts and chunks are
 * built from the same calls. Nothing in the file tells which type comes next, so a reader must
 * make its calls in the order in which the values were written.
 */
#include "engine/files/KRTypedIO.h"

#include "engine/files/KRFile.h"
#include "engine/files/KRResource.h"
#include "engine/files/KRURL.h"
#include "engine/foundation/Complaint.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <cstring>
#include <set>
#include <span>
#include <type_traits>
#include <vector>

static_assert(std::endian::native == std::endian::little, "files are little-endian, and values are moved as they are");

namespace
{
template <class T>
uint32_t ReadValues(KRFile *file, T *values, uint32_t count)
{
	// Bytes are laid straight over the objects, which is only allowed for types without copy logic
	// of their own.
	static_assert(std::is_trivially_copyable_v<T>);
	const uint32_t got = file->Read(values, sizeof(T), count);
	// If 2 of 4 integers arrive, the last two become 0 and the result is 8. Clearing starts behind
	// the last whole value, so it also wipes one that came only in part.
	std::memset(static_cast<void *>(values + got), 0, sizeof(T) * (size_t(count) - got));
	return got * uint32_t(sizeof(T));
}

template <class T>
uint32_t WriteValues(KRFile *file, const T *values, uint32_t count)
{
	static_assert(std::is_trivially_copyable_v<T>);
	return file->Write(values, sizeof(T), count) * uint32_t(sizeof(T));
}

template <class Stored, class Value>
uint32_t ReadEnums(KRFile *file, Value *values, uint32_t count)
{
	const uint32_t size = ReadValues(file, values, count);
	// The conversion works in place on what was just read. Zeros filled in for a cut file are
	// translated too: a missing primitive type becomes KRPRIMITIVETYPE_POINTLIST, since stored 0
	// stands for 1.
	KRXPConvertType(reinterpret_cast<const Stored *>(values), values, count);
	return size;
}

template <class Stored, class Value>
uint32_t WriteEnums(KRFile *file, const Value *values, uint32_t count)
{
	// The conversion overwrites its array, so it gets a copy and the caller's values keep the
	// renderer's numbering.
	std::vector<Value> stored(values, values + count);
	KRXPConvertType(stored.data(), reinterpret_cast<Stored *>(stored.data()), count);
	return WriteValues(file, stored.data(), count);
}
} // namespace

uint32_t ReadBoolean(KRFile *file, bool *values, uint32_t count)
{
	// The bytes go through a char array because a bool may not hold anything but 0 or 1; here a
	// stored 2 simply becomes true.
	std::vector<char> bytes(count);
	const uint32_t size = ReadValues(file, bytes.data(), count);
	std::transform(bytes.begin(), bytes.end(), values, [](char byte) { return byte != 0; });
	return size;
}

uint32_t ReadChar(KRFile *file, char *values, uint32_t count)
{
	return ReadValues(file, values, count);
}
uint32_t ReadUInt16(KRFile *file, uint16_t *values, uint32_t count)
{
	return ReadValues(file, values, count);
}
uint32_t ReadUInt32(KRFile *file, uint32_t *values, uint32_t count)
{
	return ReadValues(file, values, count);
}
uint32_t ReadSInt32(KRFile *file, int32_t *values, uint32_t count)
{
	return ReadValues(file, values, count);
}
uint32_t ReadFloat(KRFile *file, float *values, uint32_t count)
{
	return ReadValues(file, values, count);
}
uint32_t ReadKRVECTOR3(KRFile *file, KRVECTOR3 *values, uint32_t count)
{
	return ReadValues(file, values, count);
}
uint32_t ReadKRVECTOR4(KRFile *file, KRVECTOR4 *values, uint32_t count)
{
	return ReadValues(file, values, count);
}
uint32_t ReadKRQUATERNION(KRFile *file, KRQUATERNION *values, uint32_t count)
{
	return ReadValues(file, values, count);
}
uint32_t ReadKRMATRIX(KRFile *file, KRMATRIX *values, uint32_t count)
{
	return ReadValues(file, values, count);
}
uint32_t ReadKRFileType(KRFile *file, KRFileType *values, uint32_t count)
{
	return ReadValues(file, values, count);
}
uint32_t ReadKRResourceType(KRFile *file, KRResourceType *values, uint32_t count)
{
	return ReadValues(file, values, count);
}
uint32_t ReadKRFORMAT(KRFile *file, KRFORMAT *values, uint32_t count)
{
	return ReadEnums<KRXPFORMAT>(file, values, count);
}
uint32_t ReadKRPOOL(KRFile *file, KRPOOL *values, uint32_t count)
{
	return ReadEnums<KRXPPOOL>(file, values, count);
}
uint32_t ReadKRPRIMITIVETYPE(KRFile *file, KRPRIMITIVETYPE *values, uint32_t count)
{
	return ReadEnums<KRXPPRIMITIVETYPE>(file, values, count);
}
uint32_t ReadKRTEXTUREADDRESS(KRFile *file, KRTEXTUREADDRESS *values, uint32_t count)
{
	return ReadEnums<KRXPTEXTUREADDRESS>(file, values, count);
}
uint32_t ReadKRTEXTUREFILTERTYPE(KRFile *file, KRTEXTUREFILTERTYPE *values, uint32_t count)
{
	return ReadEnums<KRXPTEXTUREFILTERTYPE>(file, values, count);
}

uint32_t WriteBoolean(KRFile *file, const bool *values, uint32_t count)
{
	return WriteValues(file, values, count);
}
uint32_t WriteChar(KRFile *file, const char *values, uint32_t count)
{
	return WriteValues(file, values, count);
}
uint32_t WriteUInt16(KRFile *file, const uint16_t *values, uint32_t count)
{
	return WriteValues(file, values, count);
}
uint32_t WriteUInt32(KRFile *file, const uint32_t *values, uint32_t count)
{
	return WriteValues(file, values, count);
}
uint32_t WriteSInt32(KRFile *file, const int32_t *values, uint32_t count)
{
	return WriteValues(file, values, count);
}
uint32_t WriteFloat(KRFile *file, const float *values, uint32_t count)
{
	return WriteValues(file, values, count);
}
uint32_t WriteKRVECTOR3(KRFile *file, const KRVECTOR3 *values, uint32_t count)
{
	return WriteValues(file, values, count);
}
uint32_t WriteKRVECTOR4(KRFile *file, const KRVECTOR4 *values, uint32_t count)
{
	return WriteValues(file, values, count);
}
uint32_t WriteKRMATRIX(KRFile *file, const KRMATRIX *values, uint32_t count)
{
	return WriteValues(file, values, count);
}
uint32_t WriteKRFileType(KRFile *file, const KRFileType *values, uint32_t count)
{
	return WriteValues(file, values, count);
}
uint32_t WriteKRResourceType(KRFile *file, const KRResourceType *values, uint32_t count)
{
	return WriteValues(file, values, count);
}
uint32_t WriteKRFORMAT(KRFile *file, const KRFORMAT *values, uint32_t count)
{
	return WriteEnums<KRXPFORMAT>(file, values, count);
}
uint32_t WriteKRPOOL(KRFile *file, const KRPOOL *values, uint32_t count)
{
	return WriteEnums<KRXPPOOL>(file, values, count);
}
uint32_t WriteKRPRIMITIVETYPE(KRFile *file, const KRPRIMITIVETYPE *values, uint32_t count)
{
	return WriteEnums<KRXPPRIMITIVETYPE>(file, values, count);
}
uint32_t WriteKRTEXTUREADDRESS(KRFile *file, const KRTEXTUREADDRESS *values, uint32_t count)
{
	return WriteEnums<KRXPTEXTUREADDRESS>(file, values, count);
}
uint32_t WriteKRTEXTUREFILTERTYPE(KRFile *file, const KRTEXTUREFILTERTYPE *values, uint32_t count)
{
	return WriteEnums<KRXPTEXTUREFILTERTYPE>(file, values, count);
}

bool ReadCount(KRFile *file, uint32_t *count, uint32_t smallestRecord)
{
	// The count must be read first, so that RemainingSize covers only what follows it. The product
	// needs 64 bits: 0x40000000 records of 4 bytes would wrap to 0 in 32 bits and pass.
	if (ReadUInt32(file, count) != 0 && uint64_t(*count) * smallestRecord <= file->RemainingSize())
		return true;
	*count = 0;
	return false;
}

bool RefuseFile(KRFile *file, const char *reason)
{
	const char *name = file->GetFileName() ? file->GetFileName() : "a closed file";
	// The place is where the file stands now, so a loader should call this before it reads on.
	const bool ends = file->RemainingSize() == 0;
	const std::string place = ends ? "at its end" : "before byte " + std::to_string(file->Tell());
	return Complain(name, std::string(reason) + ", " + place);
}

uint32_t Readsize_t(KRFile *file, uint32_t *values, uint32_t count)
{
	uint32_t size = 0;
	for (uint32_t i = 0; i < count; ++i)
	{
		uint64_t value;
		size += ReadValues(file, &value, 1);
		// Files are little-endian, so the value lies in the first four bytes, which the cast
		// keeps. The returned size still counts 8 bytes for each value.
		values[i] = static_cast<uint32_t>(value);
	}
	return size;
}

uint32_t Writesize_t(KRFile *file, const uint32_t *values, uint32_t count)
{
	// Widening supplies the four zero bytes behind each value.
	const std::vector<uint64_t> wide(values, values + count);
	return WriteValues(file, wide.data(), count);
}

bool ReadKRString(KRFile *file, std::string *text)
{
	uint32_t length;
	// Each character takes one byte, so the length is held against the rest of the file before any
	// memory is taken. A refused length becomes 0 and leaves the text empty, with false; a stored
	// length of 0 gives an empty text with true.
	const bool fits = ReadCount(file, &length, 1);
	text->resize(length);
	return fits && ReadChar(file, text->data(), length) == length;
}

bool WriteKRString(KRFile *file, const std::string &text)
{
	const uint32_t length = static_cast<uint32_t>(text.size());
	// The characters are only written once the length has gone out.
	return WriteUInt32(file, &length) != 0 && WriteChar(file, text.data(), length) == length;
}

uint32_t ReadCharString(KRFile *file, std::string *texts, uint32_t bufferSize, uint32_t count)
{
	uint32_t size = 0;
	for (std::string &text : std::span(texts, count))
	{
		uint32_t length = 0;
		ReadUInt32(file, &length);
		// The buffer size must be at least 1, or the subtraction wraps. With a buffer of 8 and a
		// stored length of 12, 7 bytes are kept.
		const uint32_t kept = std::min(length, bufferSize - 1);
		size += ReadString(file, &text, kept);
		// Skips what did not fit, 5 bytes in that example, so that the next value is read from its
		// own place. A negative result from GetChar ends the loop, so a damaged length does not
		// keep it running. The skipped bytes and the length field are not part of the returned
		// size.
		while (length > kept && file->GetChar() >= 0)
			--length;
	}
	return size;
}

uint32_t WriteCharString(KRFile *file, const std::string *texts, uint32_t bufferSize, uint32_t count)
{
	uint32_t size = 0;
	for (const std::string &text : std::span(texts, count))
	{
		const std::string kept = text.substr(0, bufferSize - 1);
		// One more for the zero byte, which c_str supplies: with a buffer of 8, "landscape" is cut
		// to "landsca" and stored with length 8.
		const uint32_t length = static_cast<uint32_t>(kept.size() + 1);
		WriteUInt32(file, &length);
		size += WriteChar(file, kept.c_str(), length);
	}
	return size;
}

uint32_t ReadString(KRFile *file, std::string *text, uint32_t width)
{
	text->resize(width);
	const uint32_t size = file->Read(text->data(), 1, width);
	// Ends the text at the first zero among the bytes that arrived: "wood" in a field of 8 gives 4
	// characters, yet the result is 8. A field without a zero is kept in full.
	text->resize(strnlen(text->data(), size));
	return size;
}

uint32_t WriteString(KRFile *file, const char *text, uint32_t width)
{
	std::string field(text ? text : "");
	// Pads or cuts to the exact width. In a width of 4, "ab" gets two zeros, while "stone" becomes
	// "ston" with no zero behind it, which ReadString copes with.
	field.resize(width);
	return WriteChar(file, field.data(), width);
}

uint32_t ReadBuffer(KRFile *file, void *buffer, uint32_t size)
{
	// The block counts as one item, so a partial read gives 0 items and thus 0 bytes.
	return file->Read(buffer, size, 1) * size;
}

uint32_t WriteBuffer(KRFile *file, const void *buffer, uint32_t size)
{
	return file->Write(buffer, size, 1) * size;
}

uint32_t BeginBinaryChunk(KRFile *file, uint32_t number)
{
	const uint32_t header[] = {number, number}; // End puts the size into the second
	WriteUInt32(file, header, 2);
	// The position is already behind the 8 bytes of header. EndBinaryChunk relies on this
	// distance.
	return file->Tell();
}

uint32_t EndBinaryChunk(KRFile *file, uint32_t start)
{
	const uint32_t end = file->Tell();
	const uint32_t size = end - start;
	// The size field is the last thing before the contents. A chunk begun at 100 has its contents
	// at 108; if they end at 150, the size 42 goes to 104.
	file->SetPosition(start - sizeof(size));
	WriteUInt32(file, &size);
	// Back to the end, or the next write would land on the contents. An inner chunk must be ended
	// before its outer one, whose size includes the inner header and contents.
	file->SetPosition(end);
	return size;
}

uint32_t ReadHardwareBoneInfo(KRFile *file, HardwareBoneInfo *values, uint32_t count)
{
	// The struct is read as it lies in memory, so its members and their order are the file's
	// layout.
	return ReadValues(file, values, count);
}

uint32_t ReadKRVertexBufferDesc(KRFile *file, KRVertexBufferDesc *description)
{
	// One block of 15 streams with three 4-byte numbers each, 180 bytes; a cut one is zeroed
	// whole.
	return ReadValues(file, description, 1);
}
