#pragma once

#include <algorithm>
#include <cstdarg>
#include <cstdint>
#include <cstdio>

// A short text made on the spot, like a command line: formatted as by printf, and cut where the block ends.
template <uint32_t SIZE>
class TextBlock
{
public:
	[[gnu::format(printf, 2, 3)]] explicit TextBlock(const char *format, ...)
	{
		va_list arguments;
		va_start(arguments, format);
		Format(format, arguments);
		va_end(arguments);
	}

	[[gnu::format(printf, 2, 3)]] uint32_t Set(const char *format, ...) // the text's length
	{
		va_list arguments;
		va_start(arguments, format);
		const uint32_t length = Format(format, arguments);
		va_end(arguments);
		return length;
	}

	const char *GetText() const { return m_Text; }

private:
	uint32_t Format(const char *format, va_list arguments)
	{
		const int length = std::vsnprintf(m_Text, SIZE, format, arguments);
		return std::clamp<int>(length, 0, SIZE - 1);
	}

	char m_Text[SIZE];
};
