#pragma once

#include "engine/ui/ImageField.h"
#include "game/screens/reports/Targets.h"

#include <array>

class SoundPlayer;

// The high-value targets as playing cards. Whoever is out of the game lies face up, and is spoken about when chosen.
class PortfolioHVT : public GameMenuField
{
public:
	PortfolioHVT(Field *parent, const char *name);
	~PortfolioHVT() override; // ends the narration, and brings the music back

	int32_t Init() override;
	void BuildPage();
	void Select(int32_t card); // nothing for -1

	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
	int32_t GetConsoleVariable(const char *name, Variable *variable) override; // "card"

private:
	void Narrate(const char *line);
	void EndNarration();

	// Children
	std::array<ImageField *, TARGETS.size()> m_Cards = {};
	std::array<ImageField *, TARGETS.size()> m_Highlights = {};
	ImageField *m_pLargeCard = nullptr;

	int32_t m_nSelected = -1;
	SoundPlayer *m_pNarration = nullptr; // borrowed from the audio manager
	const float m_fMusicVolume;          // as the player has set it
};
