/*
 * Pulls words and numbers out of text by moving a pointer forward and handing it back for the next
 * call. The word scanners differ in the character test they give to ScanWord; the number scanners
 * run SkipToDigit first and then take digits. A null position passes through a chain of calls:
 * numbers become 0, words keep their old content. StrFormat and StrAlphaOnly take turns on one
 * shared ring of static buffers, so calls to either use up its places.
 */
#include "engine/foundation/KRScan.h"

#include <cstdarg>
#include <cstdio>

namespace
{
bool IsDigit(char c)
{
	return c >= '0' && c <= '9';
}

bool IsLetter(char c)
{
	return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

bool IsNameCharacter(char c)
{
	return IsDigit(c) || IsLetter(c) || c == '_';
}

// The bound is tested first, so the byte at end is never read. A zero byte ends the text even
// before the bound.
bool IsAtEnd(const char *text, const char *end)
{
	return (end && text >= end) || !*text;
}

// Passes over what is not a member, then takes the unbroken run of members: a name scan of "
// ,ab;c" gives "ab" and stops at the semicolon. When no member is left, the word becomes empty.
template <class IsMember>
const char *ScanWord(const char *text, std::string &word, const char *end, IsMember isMember)
{
	if (!text)
		return nullptr;
	while (!IsAtEnd(text, end) && !isMember(*text))
		++text;
	const char *start = text;
	while (!IsAtEnd(text, end) && isMember(*text))
		++text;
	word.assign(start, text - start);
	return text;
}

// To the next digit; true when a "-" stands directly before it.
bool SkipToDigit(const char *&text, const char *end)
{
	// Each skipped character overwrites the flag, so "-5" is negative but "- 5" is not.
	bool minus = false;
	for (; !IsAtEnd(text, end) && !IsDigit(*text); ++text)
		minus = *text == '-';
	return minus;
}

uint32_t TakeDigits(const char *&text, const char *end)
{
	// Unsigned, so that too many digits wrap modulo 2^32 instead of overflowing a signed value,
	// which would be undefined.
	uint32_t value = 0;
	for (; !IsAtEnd(text, end) && IsDigit(*text); ++text)
		value = value * 10 + (*text - '0');
	return value;
}

uint32_t TakeHexDigits(const char *&text, const char *end)
{
	uint32_t value = 0;
	for (; !IsAtEnd(text, end) && (IsDigit(*text) || (*text >= 'a' && *text <= 'f')); ++text)
		value = value * 16 + (IsDigit(*text) ? *text - '0' : *text - 'a' + 10);
	return value;
}

const char *NullAtEnd(const char *text, const char *end)
{
	return end && text >= end ? nullptr : text;
}

constexpr int TEXT_SIZE = 1024;

// The place for the next short-lived text.
char *NextText()
{
	// The counter may wrap without disturbing the turns, because 4 divides 2^32.
	static char texts[4][TEXT_SIZE];
	static uint32_t next = 0;
	return texts[next++ % 4];
}
} // namespace

const char *ScanAlphaNum(const char *text, std::string &word)
{
	return ScanWord(text, word, nullptr, [](char c) { return IsDigit(c) || IsLetter(c); });
}

const char *ScanArgument(const char *text, std::string &word)
{
	return ScanWord(text, word, nullptr, [](char c) { return IsNameCharacter(c) || c == '.' || c == '(' || c == ')'; });
}

const char *ScanValue(const char *text, std::string &word)
{
	return ScanWord(text, word, nullptr, [](char c) { return IsNameCharacter(c) || c == '.' || c == '-'; });
}

const char *ScanName(const char *text, std::string &word, const char *end)
{
	return ScanWord(text, word, end, IsNameCharacter);
}

const char *ScanSInt32(const char *text, int32_t *value, const char *end)
{
	*value = 0;
	if (!text)
		return nullptr;
	const bool minus = SkipToDigit(text, end);
	// The sign is applied while the number is still unsigned, so "-2147483648" comes out right
	// although its digits alone exceed an int32_t. "-0x1f" gives -31.
	uint32_t number;
	if (!IsAtEnd(text, end) && *text == '0' && !IsAtEnd(text + 1, end) && text[1] == 'x')
		number = TakeHexDigits(text += 2, end);
	else
		number = TakeDigits(text, end);
	*value = static_cast<int32_t>(minus ? 0 - number : number);
	return NullAtEnd(text, end);
}

const char *ScanUInt32(const char *text, uint32_t *value, const char *end)
{
	*value = 0;
	if (!text)
		return nullptr;
	// The sign is dropped here: "-7" reads as 7.
	SkipToDigit(text, end);
	*value = TakeDigits(text, end);
	return NullAtEnd(text, end);
}

const char *ScanFloat(const char *text, float *value, const char *end)
{
	*value = 0;
	if (!text)
		return nullptr;
	const bool minus = SkipToDigit(text, end);
	for (; !IsAtEnd(text, end) && IsDigit(*text); ++text)
		*value = *value * 10 + static_cast<float>(*text - '0');
	if (!IsAtEnd(text, end) && *text == '.')
	{
		++text;
		// Each digit is divided by its own power of ten, so "2.25" grows from 2 to 2.2 to 2.25.
		for (float divisor = 10; !IsAtEnd(text, end) && IsDigit(*text); ++text, divisor *= 10)
			*value += static_cast<float>(*text - '0') / divisor;
	}
	// Negated last, since the fraction is added to the magnitude; done earlier, "-2.25" would
	// become -1.75.
	if (minus)
		*value = -*value;
	return NullAtEnd(text, end);
}

const char *ScanFloat(const char *text, const char *end, float *x, float *y, float *z, float *w)
{
	if (!x)
		return text;
	text = ScanFloat(text, x, end);
	for (float *value : {y, z, w})
	{
		// The first missing place ends the run, so w is not read when z is null. Places not
		// reached keep their old values.
		if (!value || !text || !end)
			break;
		text = ScanFloat(text, value, end);
	}
	return text;
}

const char *SkipWhiteSpace(const char *text)
{
	while (text && (*text == ' ' || *text == '\t'))
		++text;
	return text;
}

const char *StrFormat(const char *format, ...)
{
	if (!format)
		return nullptr;
	char *text = NextText();
	va_list arguments;
	va_start(arguments, format);
	std::vsnprintf(text, TEXT_SIZE, format, arguments);
	va_end(arguments);
	return text;
}

const char *StrAlphaOnly(const char *text)
{
	if (!text)
		return nullptr;
	char *letters = NextText();
	int count = 0;
	// The limit counts letters kept, not characters read, and leaves one byte for the terminator.
	for (; *text && count < TEXT_SIZE - 1; ++text)
		if (IsLetter(*text))
			letters[count++] = *text;
	letters[count] = 0;
	return letters;
}
