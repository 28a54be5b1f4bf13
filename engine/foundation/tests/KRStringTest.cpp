/*
 * Checks that a string can be set from its own buffer, that reading rejects bad lengths, and that
 * a list can lose items during a walk.
 */
#include "engine/foundation/KRString.h"

#include "engine/files/KRFile.h"

#include <gtest/gtest.h>

TEST(KRString, TakesPartsOfItself)
{
	KRString text("a rather long text, too long for any short cut");
	text.SetText(text.GetText() + 9);
	EXPECT_STREQ(text.GetText(), "long text, too long for any short cut");
	// Offset 33 is " cut", inside the buffer that Append may have to replace while it still reads
	// from it.
	text.Append(text.GetText() + 33);
	text.Format("%s!", text.GetText());
	EXPECT_STREQ(text.GetText(), "long text, too long for any short cut cut!");
	text.SetText(nullptr);
	EXPECT_TRUE(text.Match(nullptr, false));
}

TEST(KRString, DamagedLengthsAreRefused)
{
	// Four bytes of length, lowest first, precede the characters. A length of 5 with four
	// characters left is refused, and the old text is gone even then.
	const struct
	{
		std::string bytes;
		bool good;
		const char *text;
	} cases[] = {
	    {{"\3\0\0\0abcd", 8}, true, "abc"},
	    {{"\0\0\0\0", 4}, true, ""},
	    {{"\5\0\0\0abcd", 8}, false, ""},
	    {{"\xFF\xFF\xFF\xFF"
	      "abcd",
	      8},
	     false,
	     ""},
	    {{"\0\0", 2}, false, ""},
	};
	for (const auto &[bytes, good, expected] : cases)
	{
		KRFile file;
		ASSERT_TRUE(file.Open(bytes.data(), static_cast<uint32_t>(bytes.size()), "r", "test"));
		KRString text("old");
		EXPECT_EQ(text.Read(&file), good);
		EXPECT_STREQ(text.GetText(), expected);
	}
}

TEST(KRStringList, OwnsItsTexts)
{
	KRStringList list;
	list.Append("data1.bin");
	// Ignoring case this is already there, so nothing is added; the next call minds case and adds
	// it.
	list.AppendUnique("Data1.bin", true);
	list.AppendUnique("Data1.bin", false);
	list.Append("libs.txt");
	ASSERT_EQ(list.GetNumItems(), 3u);
	for (KRStringListIterator walk(&list, list.GetFirstItem()); walk.GetObject(); walk.GetNext())
		if (walk.GetObject()->Match("Data1.bin", false))
			walk.Remove();
	EXPECT_FALSE(list.Exists("Data1.bin", false));
	EXPECT_TRUE(list.Exists("LIBS.TXT", true));
	EXPECT_EQ(list.GetNumItems(), 2u);
}
