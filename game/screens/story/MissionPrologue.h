#pragma once

#include "game/screens/story/StoryScreen.h"

#include <array>
#include <string>
#include <vector>

class TextReader;

// What an asset of kind "nws" says of a news report.
struct NewsReport
{
	struct Phase
	{
		std::array<std::string, 4> photos;
		std::string graphic;
		int32_t narration = -1; // a sound
	};

	std::string reporter, location; // keys of the language, or names as they stand
	std::vector<Phase> phases;
};

// The news before a mission, or after it: the backdrop plays a movie, and its running line tells the story.
class MissionPrologue : public StoryScreen
{
public:
	MissionPrologue(Field *parent, const char *name);
	~MissionPrologue() override; // stops the movie

	using Field::Init;
	void Init(const std::string &crawlKey, const std::string &movie, bool epilogue);
	void LoadNewsData(const std::string &name);
	const NewsReport &GetNews() const { return m_News; }

	int32_t FieldIdle() override;
	int32_t FieldMenu(int32_t action, int32_t value) override;

private:
	static NewsReport::Phase ReadPhase(TextReader &text);

	NewsReport m_News;
};
