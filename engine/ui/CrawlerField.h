#pragma once

#include "engine/ui/TextField.h"

#include <cstdint>

// A line of news that runs from right to left without end.
class CrawlerField : public TextField
{
public:
	using TextField::TextField;

	void SetText(const char *text, bool isKey) override;
	// The language's lines "crawler_key_0", "crawler_key_1" and so on, or without a key three of its fifteen lines
	// "crawler_1" to "crawler_15".
	void BuildCrawler(const char *key);
	void StartCrawl();

	int32_t FieldIdle() override;
	int32_t FieldRedraw() override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	size_t m_nFirst = 0;  // byte of the first character that still shows
	float m_fLeft = 0;    // pixels from the field's left edge to that character
	int64_t m_tMoved = 0; // system time
};
