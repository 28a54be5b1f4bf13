#pragma once

#include "engine/ui/ImageField.h"

// The game's first menu. Its buttons come from the layout script.
class MainMenu : public GameMenuField
{
public:
	MainMenu(Field *parent, const char *name);
	~MainMenu() override;

	int32_t Init() override;
	int32_t FieldMenu(int32_t action, int32_t value) override;
};
