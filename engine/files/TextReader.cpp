/*
 * Cuts a text into lines and each line into words, columns, numbers and names. NextLine or
 * NextInSection has to come first: it sets m_Rest, from which the taking methods cut their piece,
 * while AtEnd, PeekWord and IsNumberNext just look. A number that cannot be read brings a
 * complaint with the line's number and the caller's fallback, so reading goes on. The views that
 * are handed out lie in m_sText and last no longer than the reader.
 */
#include "engine/files/TextReader.h"

#include "engine/files/Asset.h"
#include "engine/foundation/Complaint.h"
#include "engine/foundation/KRScan.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cmath>
#include <system_error>

namespace
{
constexpr const char *BLANKS = " \t";

std::string_view SkipBlanks(std::string_view text)
{
	// For a text of nothing but blanks the search gives npos; the min turns that into the end,
	// where substr gives an empty view instead of throwing.
	return text.substr(std::min(text.find_first_not_of(BLANKS), text.size()));
}

// Of a text that begins with its word.
size_t GetWordLength(std::string_view text)
{
	// Blanks between quotes belong to the word: "a b" with its quotes has length 5. Without a
	// closing quote the word runs to the end of the line.
	bool quoted = false;
	size_t length = 0;
	for (; length < text.size() && (quoted || (text[length] != ' ' && text[length] != '\t')); ++length)
		quoted ^= text[length] == '"';
	return length;
}

std::string_view WithoutComma(std::string_view word)
{
	// The bool counts as 0 or 1, so "3," becomes "3" and one comma at most is dropped.
	return word.substr(0, word.size() - word.ends_with(','));
}

std::string Quoted(std::string_view word)
{
	return '"' + std::string(word) + '"';
}

std::string NoNumber(std::string_view word, const char *wanted)
{
	return word.empty() ? std::string(wanted) + " is missing" : Quoted(word) + " is not " + wanted;
}

bool IsDigit(char character)
{
	return character >= '0' && character <= '9';
}

// As the scanners take them: "-2.5", but neither ".5" nor "1e3".
bool IsPlainNumber(std::string_view word)
{
	word.remove_prefix(word.starts_with('-'));
	return !word.empty() && IsDigit(word[0]) && word.find_first_not_of("0123456789.") == word.npos;
}
} // namespace

std::optional<float> ParseNumber(std::string_view word)
{
	float number = 0;
	const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
	// The whole word has to be used up, so "3x" is refused. The last test is for "inf" and "nan",
	// which from_chars accepts.
	if (error != std::errc() || end != word.data() + word.size() || !std::isfinite(number))
		return std::nullopt;
	return number;
}

std::optional<int64_t> ParseInteger(std::string_view word)
{
	// "0x1F" gives 31. The prefix has to come first: "-0x10" is read as decimal, stops at the x
	// and is refused.
	const bool hexadecimal = word.starts_with("0x");
	word.remove_prefix(hexadecimal ? 2 : 0);
	int64_t number = 0;
	const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number, hexadecimal ? 16 : 10);
	if (error != std::errc() || end != word.data() + word.size())
		return std::nullopt;
	return number;
}

TextReader::TextReader(const Asset &asset) : TextReader(asset.GetFileName(), std::string(asset.GetBytes())) {}

TextReader::TextReader(std::string fileName, std::string text)
    : m_sFileName(std::move(fileName)), m_sText(std::move(text))
{
	// Nothing behind a zero byte is read, which suits the scanners that take C strings.
	m_sText.resize(std::min(m_sText.find('\0'), m_sText.size()));
}

bool TextReader::NextLine()
{
	while (m_nNext < m_sText.size())
	{
		const size_t end = std::min(m_sText.find_first_of("\r\n", m_nNext), m_sText.size());
		m_Rest = m_Line = std::string_view(m_sText).substr(m_nNext, end - m_nNext);
		// Both characters of "\r\n" are stepped over together, or each such line end would count
		// as two lines. At the end of the text this goes one past it, which ends the loop.
		m_nNext = end + (m_sText.compare(end, 2, "\r\n") == 0 ? 2 : 1);
		++m_nLine;
		if (!AtEnd())
			return true;
	}
	m_Rest = m_Line = {};
	return false;
}

bool TextReader::NextInSection(std::string_view openers)
{
	if (!NextLine())
		return false;
	// NextLine returns true just for lines with something on them, so there is a first character
	// to look at.
	if (openers.find(SkipBlanks(m_Line).front()) == openers.npos)
		return true;
	// Goes back to the start of the line, so that the next NextLine gives it again under the same
	// number.
	m_nNext = static_cast<size_t>(m_Line.data() - m_sText.data());
	--m_nLine;
	m_Rest = m_Line = {};
	return false;
}

bool TextReader::AtEnd() const
{
	const std::string_view rest = SkipBlanks(m_Rest);
	// A # begins a comment where a word could begin; inside "a#b" it is part of the word.
	return rest.empty() || rest.front() == '#';
}

bool TextReader::Take(std::string_view beginning)
{
	// Does not ask for the end of a word: "on" is also taken from "only" and leaves "ly". TakeWord
	// compares the whole word first.
	if (!SkipBlanks(m_Rest).starts_with(beginning))
		return false;
	m_Rest = SkipBlanks(m_Rest).substr(beginning.size());
	return true;
}

bool TextReader::TakeWord(std::string_view word)
{
	return PeekWord() == word && Take(word);
}

std::string_view TextReader::PeekWord() const
{
	const std::string_view rest = SkipBlanks(m_Rest);
	return AtEnd() ? std::string_view() : rest.substr(0, GetWordLength(rest));
}

std::string_view TextReader::Word()
{
	const std::string_view word = PeekWord();
	// Taken with its quotes, as it stands in the line; they come off afterwards. A single quote
	// character is left as it is.
	Take(word);
	const bool quoted = word.size() >= 2 && word.starts_with('"') && word.ends_with('"');
	return quoted ? word.substr(1, word.size() - 2) : word;
}

std::string_view TextReader::Column()
{
	// Blanks are kept and two tabs in a row give an empty column, so the columns keep their
	// places.
	const std::string_view column = m_Rest.substr(0, m_Rest.find('\t'));
	m_Rest.remove_prefix(std::min(column.size() + 1, m_Rest.size()));
	return column;
}

std::string_view TextReader::Rest()
{
	const std::string_view rest = SkipBlanks(m_Rest);
	m_Rest = {};
	// When nothing but blanks is left, npos + 1 wraps to 0 and the result is empty. A # does not
	// end the text here.
	return rest.substr(0, rest.find_last_not_of(BLANKS) + 1);
}

float TextReader::Number(float otherwise)
{
	const std::string_view word = WithoutComma(Word());
	const std::optional<float> number = ParseNumber(word);
	if (!number)
		Complain(NoNumber(word, "a number"));
	return number.value_or(otherwise);
}

int32_t TextReader::Integer(int32_t otherwise)
{
	const std::string_view word = WithoutComma(Word());
	const std::optional<int64_t> number = ParseInteger(word);
	// 0xFFFFFFFF passes as 4294967295 and becomes -1, with the same 32 bits.
	if (number && *number >= INT32_MIN && *number <= UINT32_MAX) // masks use the highest bit
		return static_cast<int32_t>(*number);
	Complain(NoNumber(word, "a whole number"));
	return otherwise;
}

bool TextReader::IsNumberNext() const
{
	return ParseNumber(WithoutComma(PeekWord())).has_value();
}

float TextReader::FindNumber(float otherwise)
{
	constexpr const char *SEPARATORS = " \t,=:";
	m_Rest.remove_prefix(std::min(m_Rest.find_first_not_of(SEPARATORS), m_Rest.size()));
	const std::string_view word = AtEnd() ? std::string_view() : m_Rest.substr(0, m_Rest.find_first_of(SEPARATORS));
	// The complaint does not end the reading: ScanFloat still gets the line as long as there is a
	// digit in it.
	if (!IsPlainNumber(word))
		Complain(NoNumber(word, "a number"));
	if (word.empty() || std::ranges::none_of(m_Rest, IsDigit))
		return otherwise;
	// A copy, because the scanner needs a zero at the end and the view has none: it would run on
	// into the next lines. How far the scanner got says how much to drop from m_Rest.
	const std::string rest(m_Rest);
	float number = otherwise;
	m_Rest.remove_prefix(static_cast<size_t>(ScanFloat(rest.c_str(), &number) - rest.c_str()));
	return number;
}

std::string TextReader::FindName()
{
	return Find([](const char *text, std::string &name) { return ScanName(text, name); });
}

std::string TextReader::FindValue()
{
	return Find(ScanValue);
}

std::string TextReader::Find(const char *(*scan)(const char *text, std::string &word))
{
	const std::string rest(m_Rest);
	std::string word;
	m_Rest.remove_prefix(static_cast<size_t>(scan(rest.c_str(), word) - rest.c_str()));
	return word;
}

bool TextReader::TakeKey(std::string_view key)
{
	const std::string_view word = PeekWord();
	if (!Take(key))
		return false;
	// The key "size" is taken from "size2" with a complaint, but from "size=2" without one. The
	// cast is needed because isalnum must not get a negative value.
	if (!m_Rest.empty() && (std::isalnum(static_cast<unsigned char>(m_Rest[0])) || m_Rest[0] == '_'))
		Complain(Quoted(word) + " is read as " + Quoted(key));
	return true;
}

bool TextReader::Complain(std::string_view reason)
{
	m_bComplained = true;
	// The :: reaches the global function; without it this method would call itself.
	return ::Complain(m_sFileName, "line " + std::to_string(m_nLine) + ": " + std::string(reason));
}

bool TextReader::Reject(std::string_view word)
{
	return Complain(Quoted(word) + " is not known here");
}
