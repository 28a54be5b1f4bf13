#pragma once

#include <cstdint>
#include <string>

// Scanners for text assets. Each skips what cannot begin its word or number, takes the word or number, and returns the
// position behind it. A null text gives null; a null end is no bound.

const char *ScanAlphaNum(const char *text, std::string &word);
const char *ScanArgument(const char *text, std::string &word); // letters, digits, "_", "." and round brackets
const char *ScanValue(const char *text, std::string &word);    // letters, digits, "_", "." and "-"
const char *ScanName(const char *text, std::string &word, const char *end = nullptr); // letters, digits and "_"

// A "-" counts only directly before the first digit. Null when the number reached the end; without a number the value
// is 0 and the result is the text's terminator.
const char *ScanSInt32(const char *text, int32_t *value, const char *end = nullptr); // also "0x1f", in small letters
const char *ScanUInt32(const char *text, uint32_t *value, const char *end = nullptr);
const char *ScanFloat(const char *text, float *value, const char *end = nullptr); // no exponent; ".5" is 5
// Up to four numbers in a row, as many as there are places to put them. Without an end only the first is read.
const char *ScanFloat(const char *text, const char *end, float *x, float *y = nullptr, float *z = nullptr,
                      float *w = nullptr);

const char *SkipWhiteSpace(const char *text); // blanks and tabs only

// Short-lived texts, for handing on at once: the fourth call after this one writes over it. 1023 characters at most.
[[gnu::format(printf, 1, 2)]] const char *StrFormat(const char *format, ...);
const char *StrAlphaOnly(const char *text); // the letters of a text
