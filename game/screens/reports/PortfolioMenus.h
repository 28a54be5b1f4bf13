#pragma once

#include "engine/ui/ImageField.h"

// The portfolio is the player's record of his campaign. These are its pages of buttons.

class PortfolioMenu : public GameMenuField
{
public:
	using GameMenuField::GameMenuField;

	int32_t Init() override;
};

// The missions, as far as they have a report
class PortfolioAARMissionMenu : public GameMenuField
{
public:
	using GameMenuField::GameMenuField;

	int32_t Init() override;
};

// The levels of one of them
class PortfolioAARLevelMenu : public GameMenuField
{
public:
	PortfolioAARLevelMenu(Field *parent, const char *name, int32_t mission);

	int32_t Init() override;

private:
	const int32_t m_nMission;
};
