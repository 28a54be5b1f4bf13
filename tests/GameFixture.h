#pragma once

#include "game/ai/squads/Sides.h"
#include "game/flow/HalvecsApp.h"
#include "game/screens/HalvecsStartScreen.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>

// What a new process begins with. Draw calls are dropped until a test that looks at pixels says otherwise.
struct FreshStart
{
	explicit FreshStart(uint32_t startPage);
};

// The whole program, and the hands of a player. Usually it begins behind the pages of the start screen, in the
// main menu, even without a profile.
class Game : FreshStart
{
public:
	explicit Game(uint32_t startPage = HalvecsStartScreen::SERVICES);

	void Wait(int64_t milliseconds); // at least one frame; long times pass in tenths of a second
	void Press(uint32_t button, bool fromKeys = true);
	void Point(const char *field, float across = 0.5f); // from its left edge, 0, to its right one, 1
	void Click(const char *field, float across = 0.5f);
	void Run(const std::string &line); // a script's

	std::string GetPage() const; // the options page, else the screen
	// In place of the disc's own. The bytes must live as long as the game.
	static void PutAsset(const char *kind, const char *name, std::string_view bytes);

	HalvecsApp app;

private:
	void Frame(uint32_t pressed = 0, uint32_t released = 0, bool fromKeys = false);

	float m_fPointerX = 0, m_fPointerY = 0;
};

// The sample disc, and a player who has never saved
struct NewPlayer
{
	NewPlayer();
	~NewPlayer();

	const std::string m_sDisc, m_sEarlierSave;
	const std::filesystem::path m_Save;
};

struct GameTest : testing::Test, NewPlayer
{
};
