#pragma once

#include "engine/ui/TextField.h"

// A line of news that scrolls sideways without end.
class CrawlerField : public TextField
{
public:
	CrawlerField() = default;
	CrawlerField(const char *text, XFont *font, uint32_t colour, uint32_t format);

	// The lines "crawler_key_0", "crawler_key_1" and so on, or three of "crawler_1" to "crawler_15" without a key
	void BuildCrawler(const char *key);
	void StartCrawl();

	int32_t FieldIdle() override;
	int32_t FieldRedraw() override;

private:
	float m_fOffset = 0; // pixels that have left the field
};
