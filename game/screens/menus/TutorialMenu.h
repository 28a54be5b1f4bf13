#pragma once

#include "engine/ui/ImageField.h"

#include <array>

class TextField;

// Eight pages of instructions, each with a text and two pictures.
class TutorialMenu : public GameMenuField
{
public:
	using GameMenuField::GameMenuField;

	int32_t Init() override;
	void SetTutorial(uint32_t page); // the last one stays when there is no such page, or no text for it

	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
	int32_t GetConsoleVariable(const char *name, Variable *variable) override; // "tutorial": the page

private:
	static constexpr uint32_t PAGES = 8;

	// Children
	std::array<ImageField *, 2> m_Pictures = {};
	TextField *m_pTitle = nullptr;
	TextField *m_pBody = nullptr;
	uint32_t m_nPage = PAGES; // none yet
};
