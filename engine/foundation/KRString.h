#pragma once

#include "engine/foundation/KRLinkList.h"

#include <cstdint>
#include <string>

class KRFile;

// A text that knows how it is stored in files. A null text given to it is an empty one.
class KRString
{
public:
	KRString() = default;
	explicit KRString(const char *text) { SetText(text); }
	explicit KRString(KRFile *file) { Read(file); }

	const char *GetText() const { return m_sText.c_str(); }
	void SetText(const char *text);
	void Append(const char *text);
	[[gnu::format(printf, 2, 3)]] void Format(const char *format, ...); // 1023 characters at most

	bool Match(const char *text, bool ignoreCase) const;
	const char *SubStringMatch(const char *text, bool ignoreCase) const; // where it first stands in here, or null

	// In files: a 32-bit length, then the characters without a terminator. False when the file ends within them, and
	// then the text is empty.
	bool Read(KRFile *file);
	bool Write(KRFile *file) const;

	void RemoveFileExtension();
	void RemoveFilePath();

private:
	std::string m_sText;
};

using KRStringListIterator = KRLinkListIterator<KRString>;

// A list of texts of its own.
class KRStringList : public KRLinkList<KRString>
{
public:
	~KRStringList() override { KRStringList::Clear(); }

	void Append(const char *text);
	void AppendUnique(const char *text, bool ignoreCase);
	bool Exists(const char *text, bool ignoreCase) const;

	using KRLinkList::Remove;
	bool Remove(KRLinkItem<KRString> *item) override;
	bool Clear() override;
};
