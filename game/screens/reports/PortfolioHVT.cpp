#include "game/screens/reports/PortfolioHVT.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/foundation/KRScan.h"
#include "engine/script/Commander.h"
#include "engine/script/Words.h"
#include "engine/settings/KRPreferences.h"
#include "game/flow/campaign/GameData.h"
#include "game/screens/Widgets.h"

#include <algorithm>

namespace
{
constexpr int32_t CARDS = TARGETS.size();

const char *GetCardPicture(int32_t card, const char *size)
{
	return gGameData->IsHVTEliminated(card) ? StrFormat("HVTCard_%s_%s", TARGETS[card].suit, size) : "HVTCard_back";
}
} // namespace

// From the options: the live volume may still be on its way back from an earlier visit.
PortfolioHVT::PortfolioHVT(Field *parent, const char *name)
    : GameMenuField(parent, name),
      m_fMusicVolume(static_cast<float>(gPreferences.GetPref(PREF_SOUND, PREF_SOUND_MUSIC)) / 100)
{
}

PortfolioHVT::~PortfolioHVT()
{
	EndNarration();
	gAudioManager->SetGlobalMusicVolumeFading(m_fMusicVolume);
}

int32_t PortfolioHVT::Init()
{
	gCommander->RunRSRCFile("txt", "PortfolioHVT");
	AddPicture(*this, "backdrop", "FaceBackdrop", {0, 218, 670, 276});
	for (int32_t card = 0; card < CARDS; ++card)
	{
		const Place place = Place{44 + 123 * static_cast<float>(card), 290, 105, 142}.KeepShape();
		m_Cards[card] = new ChoicePicture(*this, StrFormat("hvtface_%d", card), place);
		m_Highlights[card] =
		    AddPicture(*this, StrFormat("hvtsel_%d", card), "PhotoSelectHilite", {place.left, 280, place.width, 8});
		m_Highlights[card]->SetFieldVisible(false);
	}
	m_pLargeCard = AddPicture(*this, "hvtbigphoto", "", Place{744, 216, 202, 281}.KeepShape());
	BuildPage();
	SelectWidget(*this, "back");
	return 1;
}

void PortfolioHVT::BuildPage()
{
	for (int32_t card = 0; card < CARDS; ++card)
		m_Cards[card]->LoadImage(GetCardPicture(card, "sm"));
}

void PortfolioHVT::Select(int32_t card)
{
	if (card < 0)
		return;
	if (m_nSelected >= 0)
		m_Highlights[m_nSelected]->SetFieldVisible(false);
	m_nSelected = card;
	m_Highlights[card]->SetFieldVisible(true);
	m_pLargeCard->LoadImage(GetCardPicture(card, "lg"));
	if (!gGameData->IsHVTEliminated(card))
		return Queue("basefield.sets(mm_portfolio_hvt)");
	Queue(StrFormat("basefield.sets(hvt_%s)", TARGETS[card].suit));
	Narrate(TARGETS[card].narration);
}

void PortfolioHVT::Narrate(const char *line)
{
	static constexpr CHARACTER_VOICE_ID NARRATOR = 68;
	static constexpr float QUIET_MUSIC = 0.3f;
	const int32_t sound = gAudioManager->GetVoiceID(line, NARRATOR);
	if (sound < 0)
		return;
	EndNarration();
	m_pNarration = gAudioManager->GetSoundPlayer(sound, false, false, SOUND_REMOTE_NONE);
	if (!m_pNarration)
		return;
	gAudioManager->SetGlobalMusicVolumeFading(std::min(QUIET_MUSIC, m_fMusicVolume));
	m_pNarration->Play(false);
}

void PortfolioHVT::EndNarration()
{
	if (m_pNarration)
		gAudioManager->ReleaseSoundPlayer(m_pNarration);
	m_pNarration = nullptr;
}

int32_t PortfolioHVT::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<PortfolioHVT> WORDS[] = {
	    {"hotclick", AtLeast(1), [](auto &page, Arguments in) { page.Select(GetNumberInName(in.Text(0), CARDS)); }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return GameMenuField::HandleCommand(word, arguments, count, result);
}

int32_t PortfolioHVT::GetConsoleVariable(const char *name, Variable *variable)
{
	return AnswerNumbers(name, *variable, {{"card", m_nSelected}});
}
