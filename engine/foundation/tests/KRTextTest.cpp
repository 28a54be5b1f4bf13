/*
 * Covers the text helpers: splitting paths, walking through lines and words, searching, cutting at
 * delimiters and converting whole texts to numbers. The tables give the expected result for the
 * odd inputs, such as null, empty or cut-off text.
 */
#include "engine/foundation/KRText.h"

#include <gtest/gtest.h>
#include <vector>

TEST(KRText, FileNames)
{
	// The extension is what follows the last dot, even across a slash, while RemoveFileExtension
	// leaves a dot in a folder's name alone. After a trailing slash ExtractFinalPath still gives
	// the last folder, but RemoveFilePath gives nothing. A backslash does not separate.
	const struct
	{
		const char *path, *extension, *element, *withoutFolders, *withoutExtension;
	} cases[] = {
	    {"wtx/rock.wtx", "wtx", "rock.wtx", "rock.wtx", "wtx/rock"},
	    {"dir.old/file", "old/file", "file", "file", "dir.old/file"},
	    {"a/b/c/", "", "c", "", "a/b/c/"},
	    {"a.b.c", "c", "a.b.c", "a.b.c", "a.b"},
	    {".profile", "profile", ".profile", ".profile", ""},
	    {"a\\b", "", "a\\b", "a\\b", "a\\b"},
	    {"", "", "", "", ""},
	    {nullptr, "", "", "", ""},
	};
	for (const auto &[path, extension, element, withoutFolders, withoutExtension] : cases)
	{
		EXPECT_EQ(ExtractFileExtension(path), extension);
		EXPECT_EQ(ExtractFinalPath(path), element);
		EXPECT_EQ(RemoveFilePath(path), withoutFolders);
		EXPECT_EQ(RemoveFileExtension(path), withoutExtension);
	}
}

TEST(KRText, CleanLinesOnly)
{
	const std::string text = "#first\r\n\r\n# second\none\r\r\n#third\n\ntwo\n";
	std::vector<std::string> lines;
	// Empty lines and those with # are skipped on the way to the next line, but the starting line
	// is taken as it is, hence #first. The break after "two" leaves one last empty line before
	// null ends the loop.
	for (const char *line = text.c_str(); line;)
	{
		std::string words;
		line = ScanLine(line, words, 100, nullptr);
		lines.push_back(words.substr(0, words.find_first_of("\r\n")));
	}
	EXPECT_EQ(lines, (std::vector<std::string>{"#first", "one", "two", ""}));

	EXPECT_EQ(GetNextCleanLine("the only line"), nullptr);
	// The end lies inside the "# second" line, so no clean line begins before it.
	EXPECT_EQ(GetNextCleanLine(text.c_str(), text.c_str() + text.find("second")), nullptr);
	// Without the skipping, just one line break character is passed, and \r counts as one by
	// itself.
	EXPECT_STREQ(GetNextLine("a\r\nb", nullptr, false), "\nb");
	std::string words;
	ScanLine("a long line\nb", words, 6, nullptr);
	EXPECT_EQ(words, "a long");
}

TEST(KRText, WordsUpToTheEnd)
{
	const std::string text = "  alpha\tbeta gamma";
	// The end cuts gamma down to "ga", which still counts as a word; null comes with the call
	// after it.
	const char *end = text.c_str() + text.find("mma");
	const char *position = text.c_str();
	std::string word, words;
	while ((position = ScanString(position, end, word)))
		words += word + ";";
	EXPECT_EQ(words, "alpha;beta;ga;");
	// Given delimiters replace white space, so the spaces and the tab stay in the word, and the b
	// itself is consumed.
	EXPECT_STREQ(ScanString(text.c_str(), end, word, "b"), "eta gamma");
	EXPECT_EQ(word, "  alpha\t");
}

TEST(KRText, Search)
{
	// Unless inside is set, a match must be a whole word: "a" in "data a" is found at 5, not at 1.
	// An empty pattern is found nowhere.
	const struct
	{
		const char *text, *pattern;
		bool ignoreCase, inside;
		int place; // -1 for none
	} cases[] = {
	    {"Gun_FP_01", "_fp", true, true, 3}, {"Gun_FP_01", "_fp", false, true, -1}, {"data a", "a", false, false, 5},
	    {"data a", "data", false, false, 0}, {"data", "dat", false, false, -1},     {"data", "ata", false, false, -1},
	    {"aaab", "aab", false, true, -1},    {"abc", "", false, true, -1},          {"abc", "bcd", false, true, -1},
	};
	for (const auto &[text, pattern, ignoreCase, inside, place] : cases)
	{
		const char *found =
		    StringSearch(text, text + std::char_traits<char>::length(text), pattern, ignoreCase, inside);
		EXPECT_EQ(found ? found - text : -1, place) << pattern << " in " << text;
	}
}

TEST(KRText, TokensBetweenDelimiters)
{
	// A trailing delimiter yields one more empty token, but an empty text yields none.
	const struct
	{
		const char *text;
		std::vector<std::string> tokens;
	} cases[] = {{"a,,b", {"a", "", "b"}}, {"a,", {"a", ""}}, {"", {}}};
	for (const auto &[text, expected] : cases)
	{
		const KRString source(text);
		MiscUtils::SimpleTokenizer tokenizer(source, ',');
		std::vector<std::string> tokens;
		while (const char *token = tokenizer.GetNextToken())
			tokens.push_back(token);
		EXPECT_EQ(tokens, expected);
	}
}

TEST(KRText, OnlyWholeTextsAreNumbers)
{
	float value;
	EXPECT_TRUE(AsciiToFloat("1.5", &value));
	EXPECT_EQ(value, 1.5f);
	EXPECT_FALSE(AsciiToFloat("1.5x", &value));
	// An empty text counts as a number, with the value 0.
	EXPECT_TRUE(AsciiToFloat("", &value));
	EXPECT_EQ(value, 0);
}
