/*
 * Moves the values of a field list between memory and a file, or fills them from a text. A null
 * m_pFile marks a text, and m_bLoading gives the direction. File values come down to TakeBytes,
 * while texts are cut up by NextValue or taken whole by TakeRestOfText. Once m_bFailed is set it
 * stays set, and TakeBytes moves nothing more.
 */
#include "engine/files/Record.h"

#include "engine/files/KRFile.h"
#include "engine/files/TextReader.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

Record Record::FromText(std::string_view values)
{
	Record record(nullptr, true);
	// A view and no copy: the text has to outlive the record.
	record.m_Text = values;
	return record;
}

std::string_view Record::NextValue()
{
	// "1,0.5,0" gives "1" and leaves "0.5,0". The last value has no comma behind it, so the min
	// keeps the cut within the text.
	const std::string_view value = m_Text.substr(0, m_Text.find(','));
	m_Text.remove_prefix(std::min(value.size() + 1, m_Text.size()));
	return value;
}

bool Record::TakeRestOfText(std::string &text)
{
	if (m_pFile)
		return false;
	text = m_Text;
	m_Text = {};
	return true;
}

bool Record::TakeBytes(void *bytes, uint32_t size)
{
	m_bFailed |= !m_pFile;
	if (m_bFailed)
		return false;
	if (size == 0)
		return m_bLoading;
	// Emptied before it runs, so the head is written once. A size of zero has returned above and
	// does not set it off.
	if (m_WriteHead)
		std::exchange(m_WriteHead, nullptr)();
	m_bFailed = (m_bLoading ? m_pFile->Read(bytes, size, 1) : m_pFile->Write(bytes, size, 1)) != 1;
	return m_bLoading && !m_bFailed;
}

bool Record::TakeInteger(int64_t &value, uint32_t size)
{
	if (!m_pFile)
	{
		const std::optional<int64_t> parsed = ParseInteger(NextValue());
		m_bFailed |= !parsed;
		value = parsed.value_or(value);
		return !m_bFailed;
	}

	// For four bytes, place 0 is shifted by 0 bits, or by 24 in big-endian order, whatever the
	// processor's own order is.
	const auto shift = [&](uint32_t place) { return 8 * (m_bBigEndian ? size - 1 - place : place); };
	uint8_t bytes[sizeof(value)];
	for (uint32_t i = 0; i < size; ++i)
		bytes[i] = static_cast<uint8_t>(static_cast<uint64_t>(value) >> shift(i));
	if (!TakeBytes(bytes, size))
		return false;
	uint64_t bits = 0;
	for (uint32_t i = 0; i < size; ++i)
		bits |= uint64_t(bytes[i]) << shift(i);
	value = static_cast<int64_t>(bits);
	return true;
}

void Record::Take(float &value)
{
	std::optional<float> loaded;
	if (m_pFile)
	{
		int64_t bits = std::bit_cast<uint32_t>(value);
		// Saving ends here, since TakeInteger returns true just for loaded values.
		if (!TakeInteger(bits, sizeof(value)))
			return;
		loaded = std::bit_cast<float>(static_cast<uint32_t>(bits));
	}
	else
		loaded = ParseNumber(NextValue());

	m_bFailed |= !loaded || !std::isfinite(*loaded);
	if (!m_bFailed)
		value = *loaded;
}

bool Record::TakeCount(uint32_t &count, uint32_t smallestElement)
{
	Take(count);
	// A plain assignment loses no earlier failure, because HasRoomFor is false after one.
	m_bFailed = !HasRoomFor(count, smallestElement);
	return !m_bFailed;
}

bool Record::HasRoomFor(uint32_t count, uint32_t smallestElement) const
{
	if (m_bFailed || !m_bLoading)
		return !m_bFailed;
	// Multiplied in 64 bits: 2147483648 elements of 2 bytes would wrap to 0 in 32.
	return m_pFile ? uint64_t(count) * smallestElement <= m_pFile->RemainingSize() : count <= m_Text.size();
}

void FixedText::ListFields(Record &record)
{
	if (record.TakeRestOfText(text))
	{
		record.m_bFailed |= text.size() >= width;
		return;
	}
	// A width of 64 keeps 63 characters. The width must not be 0, or the subtraction wraps.
	std::string field = text.substr(0, width - 1);
	field.resize(width);
	if (record.TakeBytes(field.data(), width))
		text.assign(field.data(), strnlen(field.data(), width - 1));
}

void KRStringText::ListFields(Record &record)
{
	auto length = static_cast<uint32_t>(text.size());
	if (record.TakeRestOfText(text) || !record.TakeCount(length, 1))
		return;
	text.resize(length);
	record.TakeBytes(text.data(), length);
}

void CharString::ListFields(Record &record)
{
	// "abc" is stored with length 4. Loading cuts the text at its first zero.
	std::string stored = text + '\0';
	record(KRStringText(stored));
	if (record.IsLoading())
		text = stored.c_str();
}

void Padding::ListFields(Record &record)
{
	std::vector<char> zeros(size);
	if (record.m_pFile)
		record.TakeBytes(zeros.data(), size);
}
