#pragma once

#include "game/screens/story/StoryScreen.h"

#include <string>

class TextField;

// The orders before a level. It waits for the player.
class LevelBriefing : public StoryScreen
{
public:
	LevelBriefing(Field *parent, const char *name);
	~LevelBriefing() override;

	using Field::Init;
	void Init(const std::string &level, bool debrief);

	int32_t FieldIdle() override;
	int32_t FieldMenu(int32_t action, int32_t value) override;

private:
	void LoadBriefingData(const std::string &level, bool debrief);

	TextField *m_pSkipHint = nullptr; // a child, which blinks
	float m_fBlinkAlpha = 0;
	bool m_bBlinkRising = true;
};
