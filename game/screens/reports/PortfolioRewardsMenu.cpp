#include "game/screens/reports/PortfolioRewardsMenu.h"

#include "engine/foundation/KRScan.h"
#include "engine/script/Commander.h"
#include "engine/script/Words.h"
#include "game/flow/campaign/GameData.h"
#include "game/screens/Widgets.h"

namespace
{
float GetSlotMiddle(int32_t slot)
{
	return 96 + 123 * static_cast<float>(slot);
}

void ShowMedal(ImageField &field, int32_t kind, bool large, float middle, float top)
{
	const float width = GameData::GetMedalImageWidth(kind, large), height = GameData::GetMedalImageHeight(kind, large);
	field.LoadImage(GameData::GetMedalImageName(kind, large).c_str());
	MoveTo(field, Place{middle - width / 2, top, width, height}.KeepShape());
}
} // namespace

void PortfolioRewardsMenu::Init(int32_t member)
{
	m_nMember = member;
	gCommander->RunRSRCFile("txt", "PortfolioRewardsMenu");
	AddPicture(*this, "backdrop", "MedalBackdrop", {0, 215, 670, 404});
	for (int32_t slot = 0; slot < SLOTS; ++slot)
	{
		const float left = GetSlotMiddle(slot) - 48;
		m_Slots[slot] = {new ChoicePicture(*this, StrFormat("facesel_%d", slot), {}),
		                 AddPicture(*this, "", "PhotoSelectHilite", Place{left, 263, 96, 8}.KeepShape()),
		                 AddText(*this, "", {left, 444, 96, 30}, 14, TEXT_CENTER, CREAM_TEXT)};
	}
	m_pLargeMedal = AddPicture(*this, "medalbigphoto", "", {});
	m_pName = AddText(*this, "", {53, 490, 589, 40}, 18, TEXT_CENTER, Look::ACCENT);
	m_pHowEarned = AddText(*this, "", {53, 536, 589, 64}, 14, CENTRED_PARAGRAPH, CREAM_TEXT);
	BuildPage();
	SelectWidget(*this, "back");
}

int32_t PortfolioRewardsMenu::CountPages() const
{
	return (gGameData->GetNumMedalsWon(m_nMember) - 1) / SLOTS + 1;
}

int32_t PortfolioRewardsMenu::GetKind(int32_t slot) const
{
	return gGameData->GetMedal(m_nMember, SLOTS * m_nPage + slot);
}

void PortfolioRewardsMenu::BuildPage()
{
	for (int32_t slot = 0; slot < SLOTS; ++slot)
	{
		const int32_t kind = GetKind(slot);
		const uint32_t times = kind == MEDAL_NONE ? 0 : gGameData->GetMedalCount(m_nMember, kind);
		m_Slots[slot].picture->SetFieldVisible(times > 0);
		m_Slots[slot].highlight->SetFieldVisible(false);
		m_Slots[slot].count->SetText(times > 1 ? StrFormat("%u", times) : "", false);
		if (times > 0)
			ShowMedal(*m_Slots[slot].picture, kind, false, GetSlotMiddle(slot), 273);
	}
	while (m_nSelected > 0 && GetKind(m_nSelected) == MEDAL_NONE)
		--m_nSelected;
	Select(m_nSelected);
	EnableWidgets(*this, {"pbnext"}, m_nPage + 1 < CountPages());
}

bool PortfolioRewardsMenu::TurnTo(int32_t page)
{
	if (page < 0 || page >= CountPages())
		return false;
	m_nPage = page;
	BuildPage();
	return true;
}

void PortfolioRewardsMenu::Select(int32_t slot)
{
	const int32_t kind = slot < 0 ? MEDAL_NONE : GetKind(slot);
	if (kind == MEDAL_NONE)
		return;
	if (m_nSelected >= 0)
		m_Slots[m_nSelected].highlight->SetFieldVisible(false);
	m_nSelected = slot;
	m_Slots[slot].highlight->SetFieldVisible(true);
	ShowMedal(*m_pLargeMedal, kind, true, 846, 260);
	m_pName->SetText(gGameData->GetMedalName(kind).c_str(), false);
	m_pHowEarned->SetText(gGameData->GetMedalHowEarned(kind).c_str(), false);
}

int32_t PortfolioRewardsMenu::FieldMenu(int32_t action, int32_t value)
{
	if (!IsAccept(action) && action != MENU_BACK)
		return GameMenuField::FieldMenu(action, value);
	Queue(action == MENU_BACK ? "portfoliorewards.back()" : "portfoliorewards.next()");
	return 1;
}

int32_t PortfolioRewardsMenu::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<PortfolioRewardsMenu> WORDS[] = {
	    {"hotclick", AtLeast(1), [](auto &menu, Arguments in) { menu.Select(GetNumberInName(in.Text(0), SLOTS)); }},
	    {"page", AtLeast(1), [](auto &menu, Arguments in) { menu.TurnTo(in.Integer(0)); }},
	    {"next", ANY, [](auto &menu, Arguments) { menu.TurnTo(menu.m_nPage + 1); }},
	    {"back", ANY,
	     [](auto &menu, Arguments)
	     {
		     if (!menu.TurnTo(menu.m_nPage - 1))
			     Queue("app.back()");
	     }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return GameMenuField::HandleCommand(word, arguments, count, result);
}

int32_t PortfolioRewardsMenu::GetConsoleVariable(const char *name, Variable *variable)
{
	return AnswerNumbers(name, *variable, {{"page", m_nPage}, {"slot", m_nSelected}});
}
