#pragma once

#include "engine/ui/ImageField.h"

#include <cstdint>

class MovieField;

// From power-on to the main menu: the wrist-strap notice, the legal page, two logos and the opening movie. The player
// may skip ahead; at the end the game's services start.
class HalvecsStartScreen : public ImageField
{
public:
	explicit HalvecsStartScreen(Field *parent);
	~HalvecsStartScreen() override;

	int32_t Init() override;
	void AdvanceState();

	int32_t FieldIdle() override; // a tick, ten times a second
	int32_t FieldRedraw() override;
	int32_t FieldKey(int32_t pressed, int32_t code) override;
	bool TakesTyping() const override { return true; } // any key will do
	int32_t FieldMenu(int32_t action, int32_t value) override;
	int32_t FieldMouse(uint32_t code, uint32_t held, uint32_t modifiers, float x, float y, float wheel) override;

	enum State : uint32_t
	{
		BEFORE_ALL = 0,
		STRAP_A = 1,
		STRAP_B = 2,
		LEGAL = 4,
		FIRST_LOGO = 5,
		SECOND_LOGO = 6,
		MOVIE = 7,
		SERVICES = 8,
		DONE = 255
	};
	static uint32_t m_dwState; // for the whole run: another start screen begins where the last one ended

private:
	void SetState(uint32_t state);
	void SkipPage();
	static uint32_t GetNextPage();
	void ShowPage(const char *picture, bool accept);
	void PlayOpeningMovie();
	void EndMovie();
	void StartGame();
	void FadeIn();
	void FadeOut();
	void ClearPicture() const;

	MovieField *m_pMovie = nullptr; // a child
	float m_fFadeLevel = 0;         // 0 black to 1 the full picture
	int32_t m_nTicksLeft = 0;       // of this page
	int32_t m_nStrapTicksLeft = 200;
	bool m_bMayAccept = false;
	bool m_bMoviePlaying = false;
	bool m_bGameStarted = false;
	bool m_bFadingIn = true;
	bool m_bFadingOut = false;
	int64_t m_tFadeStart;        // system time, like the next
	int64_t m_tClickAllowed = 0; // 0 until the first fade has ended
};
