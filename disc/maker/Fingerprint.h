#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <string>

// A hash (FNV-1a) of all that goes into a piece of work: the same fingerprint means the same result.
class Fingerprint
{
public:
	// Any array of plain values without gaps between their fields: a string, a vector, a span.
	template <class Values>
	Fingerprint &Add(const Values &values)
	{
		return AddBytes(values.data(), values.size() * sizeof(*values.data()));
	}
	Fingerprint &AddBytes(const void *data, size_t size);
	// A file, or all in and under a folder but its tests. A ".cpp" stands for its header too.
	Fingerprint &AddFiles(const std::filesystem::path &path);

	std::string GetText() const; // 16 hexadecimal digits

private:
	uint64_t m_nHash = 0xcbf29ce484222325;
};
