#pragma once

#include "engine/ui/ImageField.h"

// Before a new game: how hard it shall be. The application asks for the choice when the screen advances.
class SPGameStartup : public GameMenuField
{
public:
	using GameMenuField::GameMenuField;

	int32_t Init() override;
	int32_t GetDifficulty() const;
	bool GetHardcore() const { return false; } // the screen does not offer it

	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
	int32_t GetConsoleVariable(const char *name, Variable *variable) override; // "difficulty"
};
