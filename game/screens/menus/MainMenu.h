#pragma once

#include "game/screens/ListScreen.h"

// The game's first menu. Its buttons come from the layout script.
class MainMenu : public ListScreen
{
public:
	MainMenu(Field *parent, const char *name);
	~MainMenu() override;

	int32_t Init() override;
	void EnableButtons(bool enable) override;
	int32_t FieldMenu(int32_t action, int32_t value) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	void OpenPortfolio(); // of the game that is chosen in the list
};
