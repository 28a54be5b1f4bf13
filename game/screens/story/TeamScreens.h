#pragma once

#include "engine/foundation/KRTime.h"
#include "game/screens/story/StoryScreen.h"

// The fire team as a row of portraits, for five seconds.
class TeamScreen : public StoryScreen
{
public:
	int32_t Init() override;
	virtual void BuildPage() = 0;

	int32_t FieldIdle() override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

protected:
	TeamScreen(Field *parent, const char *name, const char *titleKey);

	void AddPortrait(int32_t player); // with his rank

private:
	const char *m_sTitleKey;
	KRMilliTime m_tEnd; // map time
};

// Who the player goes out with
class TeamIntro : public TeamScreen
{
public:
	TeamIntro(Field *parent, const char *name);

	void BuildPage() override;
};

// Who has not come back
class TeamMemorial : public TeamScreen
{
public:
	TeamMemorial(Field *parent, const char *name);
	~TeamMemorial() override; // ends its music

	int32_t Init() override;
	void BuildPage() override;
};
