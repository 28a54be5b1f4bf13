#pragma once

#include "engine/foundation/KRTime.h"
#include "game/screens/story/StoryScreen.h"

#include <optional>

class TextField;

// A saying, chosen by chance: it comes out of the black, stays, and goes again.
class LevelQuote : public StoryScreen
{
public:
	LevelQuote(Field *parent, const char *name);

	int32_t Init() override;
	int32_t FieldIdle() override;

private:
	void Skip() override;
	void SetOpacity(int32_t alpha);

	// Children. The words are the language's, under the picture's name.
	ImageField *m_pPicture = nullptr;
	TextField *m_pWords = nullptr;

	int32_t m_nAlpha = 0;
	std::optional<KRMilliTime> m_tHoldEnd; // map time; none while it comes
};
