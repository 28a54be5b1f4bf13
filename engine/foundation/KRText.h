#pragma once

#include "engine/foundation/KRString.h"

#include <cstdint>
#include <string>

// File names. Folders are parted by "/" only. A null path gives an empty text.

std::string ExtractRightOfDelimiter(const char *source, char delimiter); // the whole source when there is none
std::string ExtractFileExtension(const char *path);                      // behind the last "." anywhere
std::string ExtractFinalPath(const char *path);                          // the last element; "a/b/" gives "b"
std::string RemoveFilePath(const char *path);
std::string RemoveFileExtension(const char *path); // a dot in a folder's name is none

// Appends the files, or the folders, that lie directly in a folder of the disc; returns how many names the list then
// has.
uint32_t ResolveFileName(const char *folder, KRStringList *names);
uint32_t ResolveDirectoryName(const char *folder, KRStringList *names);

// Lines of text assets, which end with CR and LF in any order and number. A null end is no bound.

const char *GetNextLine(const char *position, const char *end, bool skipBlankLines); // null when this is the last
// The next line that is not blank and does not begin with "#", or null. It always leaves the current line.
const char *GetNextCleanLine(const char *position, const char *end = nullptr);
// This line with what is skipped behind it, up to a number of characters; returns the next clean line, or null.
const char *ScanLine(const char *position, std::string &line, uint32_t maximum, const char *end);
// The next word before the end, which must be given; returns the position behind its delimiter, or null without a word.
// The usual delimiters are blanks, tabs and line ends.
const char *ScanString(const char *position, const char *end, std::string &word, const char *delimiters = nullptr);

// Texts. Comparing gives 0 for equal ones, as in the C library, and -1 when one is null.

int32_t StringCompare(const char *a, const char *b, bool ignoreCase);
int32_t StringNCompare(const char *a, const char *b, uint32_t count, bool ignoreCase);
// The first match in the range, or null. Unless "inside" is set it must be a whole word.
const char *StringSearch(const char *start, const char *end, const char *pattern, bool ignoreCase, bool inside);
bool AsciiToFloat(const char *text, float *value); // whether the whole text is a number
std::string LowerCase(std::string text);
std::string UpperCase(std::string text);

namespace MiscUtils
{
bool SafeStrCmp(const char *a, const char *b); // true when both are given and equal
const char *SafeStrStr(const char *text, const char *pattern);

// Cuts a text at each delimiter. The text must outlive it unchanged.
class SimpleTokenizer
{
public:
	SimpleTokenizer(const KRString &source, char delimiter);

	const char *GetNextToken(); // good until the next call; null at the end

private:
	const char *m_pPosition; // null when the text is used up
	char m_cDelimiter;
	std::string m_sToken;
};
} // namespace MiscUtils
