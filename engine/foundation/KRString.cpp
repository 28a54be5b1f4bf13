/*
 * Wraps a text for callers that work with C strings, and builds a list that owns such texts.
 * Setting, appending and matching take null as an empty text. The list allocates a KRString for
 * each entry, and Remove and Clear delete it, so pointers to an entry's text end with the entry.
 */
#include "engine/foundation/KRString.h"

#include "engine/files/KRTypedIO.h"
#include "engine/foundation/KRText.h"

#include <cstdarg>
#include <cstdio>
#include <cstring>

void KRString::SetText(const char *text)
{
	m_sText = text ? text : "";
}

void KRString::Append(const char *text)
{
	m_sText += text ? text : "";
}

void KRString::Format(const char *format, ...)
{
	if (!format)
		return;
	// Formatting into a local buffer lets the arguments point into this very string, which changes
	// only afterwards. Longer results are cut at 1023 characters.
	char text[1024];
	va_list arguments;
	va_start(arguments, format);
	std::vsnprintf(text, sizeof(text), format, arguments);
	va_end(arguments);
	m_sText = text;
}

bool KRString::Match(const char *text, bool ignoreCase) const
{
	return StringCompare(GetText(), text ? text : "", ignoreCase) == 0;
}

const char *KRString::SubStringMatch(const char *text, bool ignoreCase) const
{
	if (!text)
		return nullptr;
	// The result points into this string, so it holds only until the text changes.
	return ignoreCase ? strcasestr(GetText(), text) : std::strstr(GetText(), text);
}

bool KRString::Read(KRFile *file)
{
	// A failed read leaves the string empty, not half filled.
	const bool whole = file && ReadKRString(file, &m_sText);
	m_sText.resize(whole ? std::strlen(GetText()) : 0); // nobody would see what stands behind a zero byte
	return whole;
}

bool KRString::Write(KRFile *file) const
{
	return file && WriteKRString(file, m_sText);
}

void KRString::RemoveFileExtension()
{
	// The "::" is needed, because the plain name would find this method, which takes no text.
	m_sText = ::RemoveFileExtension(GetText());
}

void KRString::RemoveFilePath()
{
	m_sText = ::RemoveFilePath(GetText());
}

void KRStringList::Append(const char *text)
{
	KRLinkList::Append(new KRString(text));
}

void KRStringList::AppendUnique(const char *text, bool ignoreCase)
{
	if (!Exists(text, ignoreCase))
		Append(text);
}

bool KRStringList::Exists(const char *text, bool ignoreCase) const
{
	for (const KRLinkItem<KRString> *item = GetFirstItem(); item; item = item->GetNext())
		if (item->GetObject()->Match(text, ignoreCase))
			return true;
	return false;
}

bool KRStringList::Remove(KRLinkItem<KRString> *item)
{
	// Fetched before the unlinking, so that the item need not be read after it.
	KRString *text = item ? item->GetObject() : nullptr;
	const bool removed = KRLinkList::Remove(item);
	delete text;
	return removed;
}

bool KRStringList::Clear()
{
	// Starts again from the head each time, because the item just removed can't lead to the next.
	while (GetFirstItem())
		KRStringList::Remove(GetFirstItem());
	return true;
}
