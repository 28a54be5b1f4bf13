/*
 * Turns byte arrays, files and whole folders into one 64-bit number, in which the order of the
 * calls counts too.
 */
#include "disc/maker/Fingerprint.h"

#include "disc/maker/DiscMaker.h"

#include <cinttypes>
#include <cstdio>
#include <span>

Fingerprint &Fingerprint::AddBytes(const void *data, size_t size)
{
	constexpr uint64_t PRIME = 0x100000001b3;
	for (const uint8_t byte : std::span(static_cast<const uint8_t *>(data), size))
		m_nHash = (m_nHash ^ byte) * PRIME;
	m_nHash = (m_nHash ^ size) * PRIME; // "ab", "c" is not "a", "bc"
	return *this;
}

Fingerprint &Fingerprint::AddFiles(const std::filesystem::path &path)
{
	// A missing path is no folder either, so it ends in ReadBytes, which gives up.
	if (!std::filesystem::is_directory(path))
	{
		const std::filesystem::path header = std::filesystem::path(path).replace_extension(".h");
		Add(ReadBytes(path));
		return path.extension() == ".cpp" && std::filesystem::exists(header) ? Add(ReadBytes(header)) : *this;
	}
	// The path goes in beside the bytes, so that a renamed file changes the number too.
	for (const std::filesystem::path &file : ListFiles(path))
	{
		if (file.parent_path().filename() != "tests")
			Add(file.string()).Add(ReadBytes(path / file));
	}
	return *this;
}

std::string Fingerprint::GetText() const
{
	char text[17];
	std::snprintf(text, sizeof(text), "%016" PRIx64, m_nHash);
	return text;
}
