/*
 * Takes names and asset texts apart and compares texts, without changing the source. The line
 * readers stack up: ScanLine finds where to go on with GetNextCleanLine, which steps with
 * GetNextLine. They and ScanString return the position to pass to the following call, so a caller
 * loops until null. The tokenizer keeps that position itself.
 */
#include "engine/foundation/KRText.h"

#include "engine/files/KRStdio.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <cstring>
#include <strings.h>

namespace
{
bool IsLineEnd(char c)
{
	return c == '\r' || c == '\n';
}

bool IsLetterOrDigit(char c)
{
	return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
}
} // namespace

std::string ExtractRightOfDelimiter(const char *source, char delimiter)
{
	if (!source)
		return {};
	const char *last = std::strrchr(source, delimiter);
	return last ? last + 1 : source;
}

std::string ExtractFileExtension(const char *path)
{
	const char *dot = path ? std::strrchr(path, '.') : nullptr;
	return dot ? dot + 1 : "";
}

std::string ExtractFinalPath(const char *path)
{
	// One closing slash at most is dropped, so "a//" becomes "a/" and gives an empty element.
	std::string element = path ? path : "";
	if (!element.empty() && element.back() == '/')
		element.pop_back();
	return RemoveFilePath(element.c_str());
}

std::string RemoveFilePath(const char *path)
{
	return ExtractRightOfDelimiter(path, '/');
}

std::string RemoveFileExtension(const char *path)
{
	std::string rest = path ? path : "";
	// Searching for both characters at once tells which comes last: "a.b/c" stops at the slash and
	// stays whole, "a/b.tar.gz" becomes "a/b.tar".
	const size_t last = rest.find_last_of("./");
	if (last != std::string::npos && rest[last] == '.')
		rest.resize(last);
	return rest;
}

uint32_t ResolveFileName(const char *folder, KRStringList *names)
{
	return ResolveFileSystemElements(folder, names, true, false);
}

uint32_t ResolveDirectoryName(const char *folder, KRStringList *names)
{
	return ResolveFileSystemElements(folder, names, false, true);
}

const char *GetNextLine(const char *position, const char *end, bool skipBlankLines)
{
	if (!position)
		return nullptr;
	// The bound is tested first, so that the character at the end is not read; a terminator before
	// it stops the walk as well.
	const auto isAtEnd = [end](const char *place) { return (end && place >= end) || !*place; };
	while (!isAtEnd(position) && !IsLineEnd(*position))
		++position;
	if (isAtEnd(position))
		return nullptr;
	++position;
	// With skipping, "a\r\n\r\nb" leads from a straight to b.
	while (skipBlankLines && !isAtEnd(position) && IsLineEnd(*position))
		++position;
	return position;
}

const char *GetNextCleanLine(const char *position, const char *end)
{
	do
	{
		position = GetNextLine(position, end, true);
		// Skipping line ends can run up to the bound, where no line begins. This must come before
		// the test for "#", which reads a character.
		if (end && position >= end)
			return nullptr;
	} while (position && *position == '#');
	return position;
}

const char *ScanLine(const char *position, std::string &line, uint32_t maximum, const char *end)
{
	line.clear();
	if (!position || (end && position >= end))
		return nullptr;
	// The limit cuts only the copied text. The position returned is still the next clean line, so
	// the rest of a longer line is passed over.
	const size_t limit = end ? std::min<size_t>(end - position, maximum) : maximum;
	const char *next = GetNextCleanLine(position, end);
	line.assign(position, next ? std::min<size_t>(next - position, limit) : strnlen(position, limit));
	return next;
}

const char *ScanString(const char *position, const char *end, std::string &word, const char *delimiters)
{
	if (!position)
		return nullptr;
	if (!delimiters)
		delimiters = " \t\n\r";
	// The terminator needs its own test, for strchr finds it in any delimiter set and the first
	// loop would run past it.
	const auto isInside = [end](const char *place) { return place < end && *place; };
	while (isInside(position) && std::strchr(delimiters, *position))
		++position;
	const char *start = position;
	while (isInside(position) && !std::strchr(delimiters, *position))
		++position;
	// Without a word the caller's old one is left as it was.
	if (position == start)
		return nullptr;
	word.assign(start, position - start);
	// One delimiter is stepped over here; further ones fall to the next call's first loop.
	return position < end ? position + 1 : end;
}

int32_t StringCompare(const char *a, const char *b, bool ignoreCase)
{
	// Two nulls are not equal either, and the -1 says nothing about order.
	if (!a || !b)
		return -1;
	return ignoreCase ? strcasecmp(a, b) : std::strcmp(a, b);
}

int32_t StringNCompare(const char *a, const char *b, uint32_t count, bool ignoreCase)
{
	if (!a || !b)
		return -1;
	return ignoreCase ? strncasecmp(a, b, count) : std::strncmp(a, b, count);
}

const char *StringSearch(const char *start, const char *end, const char *pattern, bool ignoreCase, bool inside)
{
	if (!start || !pattern || !*pattern)
		return nullptr;
	const size_t length = std::strlen(pattern);
	size_t matched = 0;
	// One character is compared per step, and matched counts how much of the pattern stands right
	// before this place. In "concat cat" the "cat" at 3 is refused as a whole word, since n
	// precedes it, and the search goes on to 7.
	for (const char *position = start; position < end; ++position)
	{
		// A character that breaks a match does not begin the next one: "aab" is not found in "aaab".
		matched = StringNCompare(position, pattern + matched, 1, ignoreCase) == 0 ? matched + 1 : 0;
		if (matched < length)
			continue;

		matched = 0;
		const char *first = position + 1 - length;
		const bool wordBegins = first == start || !IsLetterOrDigit(first[-1]);
		const bool wordEnds = position + 1 == end || !IsLetterOrDigit(position[1]);
		if (inside || (wordBegins && wordEnds))
			return first;
	}
	return nullptr;
}

bool AsciiToFloat(const char *text, float *value)
{
	if (!text)
		return false;
	char *stop = nullptr;
	*value = std::strtof(text, &stop);
	// "1.5x" stores 1.5 but gives false, because reading stopped at the x.
	return *stop == 0;
}

std::string LowerCase(std::string text)
{
	// The characters are taken as unsigned, as tolower is undefined for negative values other than
	// EOF.
	std::transform(text.begin(), text.end(), text.begin(), [](unsigned char c) { return std::tolower(c); });
	return text;
}

std::string UpperCase(std::string text)
{
	std::transform(text.begin(), text.end(), text.begin(), [](unsigned char c) { return std::toupper(c); });
	return text;
}

namespace MiscUtils
{
bool SafeStrCmp(const char *a, const char *b)
{
	return StringCompare(a, b, false) == 0;
}

const char *SafeStrStr(const char *text, const char *pattern)
{
	return text && pattern ? std::strstr(text, pattern) : nullptr;
}

// An empty text has no token at all, whereas "a," has two, the second one empty.
SimpleTokenizer::SimpleTokenizer(const KRString &source, char delimiter)
    : m_pPosition(*source.GetText() ? source.GetText() : nullptr), m_cDelimiter(delimiter)
{
}

const char *SimpleTokenizer::GetNextToken()
{
	if (!m_pPosition)
		return nullptr;
	const char *delimiter = std::strchr(m_pPosition, m_cDelimiter);
	m_sToken = delimiter ? std::string(m_pPosition, delimiter) : m_pPosition;
	m_pPosition = delimiter ? delimiter + 1 : nullptr;
	return m_sToken.c_str();
}
} // namespace MiscUtils
