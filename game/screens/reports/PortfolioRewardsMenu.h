#pragma once

#include "engine/ui/ImageField.h"

#include <array>

class TextField;

// A member's medals, five to a page. The chosen one is shown large, with what it was given for.
class PortfolioRewardsMenu : public GameMenuField
{
public:
	using GameMenuField::GameMenuField;

	using Field::Init;
	void Init(int32_t member);
	void BuildPage();

	int32_t FieldMenu(int32_t action, int32_t value) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
	int32_t GetConsoleVariable(const char *name, Variable *variable) override; // "page", "slot"

private:
	static constexpr int32_t SLOTS = 5;

	struct Slot // children
	{
		ImageField *picture, *highlight;
		TextField *count;
	};

	int32_t CountPages() const;
	int32_t GetKind(int32_t slot) const; // MEDAL_NONE for an empty one
	bool TurnTo(int32_t page);           // false for one that is not there
	void Select(int32_t slot);           // nothing for -1, or an empty one

	std::array<Slot, SLOTS> m_Slots = {};
	ImageField *m_pLargeMedal = nullptr; // a child, like the next two
	TextField *m_pName = nullptr;
	TextField *m_pHowEarned = nullptr;

	int32_t m_nMember = 0;
	int32_t m_nPage = 0;
	int32_t m_nSelected = -1; // none yet
};
