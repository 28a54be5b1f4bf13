#pragma once

#include "engine/foundation/KRTypes.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

class Asset;

// Reads a text line by line, and each line from left to right. Blank lines and those that begin with "#" are passed
// over. It knows file and line, and complains once.
//
//     for (TextReader text(Asset("wpn", name)); text.NextLine();)
//         if (text.TakeWord("clipsize"))
//             m_nClipSize = text.Integer();
//
// The views that it hands out last as long as the reader.
class TextReader
{
public:
	explicit TextReader(const Asset &asset); // a missing one has no lines
	TextReader(std::string fileName, std::string text);
	TextReader(const TextReader &) = delete;
	TextReader &operator=(const TextReader &) = delete;

	// Lines
	bool NextLine(); // false at the end
	// False also before a line that begins with one of these characters, which NextLine then gives.
	bool NextInSection(std::string_view openers = "[");
	std::string_view GetLine() const { return m_Line; } // whole, without its end
	int32_t GetLineNumber() const { return m_nLine; }   // from 1
	const std::string &GetFileName() const { return m_sFileName; }

	// What is left of the line. Words are parted by blanks and tabs; one that begins with "#" ends the line.
	bool AtEnd() const;
	bool Take(std::string_view beginning); // takes it when the rest begins so, whatever follows
	bool TakeWord(std::string_view word);  // takes it when it is the next word
	std::string_view PeekWord() const;
	std::string_view Word();   // empty at the end; double quotes hold blanks together, and are dropped at the ends
	std::string_view Column(); // up to the next tab, with its blanks
	std::string_view Rest();   // without the blanks around it

	// The next word as a number, with a comma behind it or not. Anything else costs a complaint and gives the default.
	float Number(float otherwise = 0);
	int32_t Integer(int32_t otherwise = 0); // also "0x1f"
	KRVECTOR3 Vector() { return {Number(), Number(), Number()}; }
	bool IsNumberNext() const;

	// For the lenient formats: the next of its kind in this line, whatever stands before it.
	float FindNumber(float otherwise = 0); // what it finds on the way to it costs a complaint, and so does its lack
	std::string FindName();                // letters, digits and "_"
	std::string FindValue();               // and also "." and "-"
	bool TakeKey(std::string_view key);    // as Take; a word that only begins like the key costs a complaint

	bool Complain(std::string_view reason); // with file and line; false, to hand on
	bool Reject(std::string_view word);     // complains that nobody knows it
	bool HasComplained() const { return m_bComplained; }

private:
	std::string Find(const char *(*scan)(const char *text, std::string &word));

	std::string m_sFileName;
	std::string m_sText;
	size_t m_nNext = 0; // where the next line begins
	int32_t m_nLine = 0;
	std::string_view m_Line;
	std::string_view m_Rest; // of that line
	bool m_bComplained = false;
};

// Nothing unless the whole word is such a number, and a finite one.
std::optional<float> ParseNumber(std::string_view word);
std::optional<int64_t> ParseInteger(std::string_view word); // also "0x1f"
