#pragma once

#include "engine/ui/ImageField.h"

#include <array>
#include <string>
#include <vector>

class ButtonField;
class LoadListField;
class TextField;
struct PlayerStats;

// What each of the squad has done in a level, and what he got for it: his promotion, his high-value targets and
// his medals are pages to leaf through. It follows a level, and the portfolio shows it again.
class AfterActionReport : public GameMenuField
{
public:
	static constexpr int32_t WHOLE_TEAM = 4; // beside the players 0 to 3

	// Mission and level are -1 for the level just played; a level of -1 stands for the whole mission.
	AfterActionReport(Field *parent, const char *name, int32_t mission, int32_t level);
	~AfterActionReport() override; // ends its music

	using Field::Init;
	void Init(bool fromPortfolio);
	void Select(int32_t member); // nothing for -1

	int32_t FieldMenu(int32_t action, int32_t value) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
	int32_t GetConsoleVariable(const char *name, Variable *variable) override; // "member", "page"

private:
	struct Page
	{
		void (AfterActionReport::*show)(int32_t);
		int32_t subject; // a rank, a target or a kind of medal
	};

	void AddPhotos();
	void AddTexts();
	ButtonField *AddArrow(const char *side, float left);
	void StartMusic();

	void BuildAARList(const PlayerStats &stats);
	void BuildAARTeamList();
	void ListPages();
	void ShowPage(int32_t page); // around the ends
	void ShowRank(int32_t rank);
	void ShowKilledHVT(int32_t target) { ShowHVT(target, "hvtreason_killed", "HVTxbones_"); }
	void ShowCapturedHVT(int32_t target) { ShowHVT(target, "hvtreason_captured", "HVTCuffs_"); }
	void ShowHVT(int32_t target, const char *fate, const char *picture);
	void ShowMedal(int32_t kind);
	void ShowPicture(const std::string &picture, float width, float height);

	// Children
	LoadListField *m_pStatistics = nullptr;
	std::array<ImageField *, WHOLE_TEAM + 1> m_Markers = {};
	std::array<ButtonField *, 2> m_Arrows = {};
	ImageField *m_pPicture = nullptr;
	TextField *m_pMemberName = nullptr;
	TextField *m_pPageTitle = nullptr;
	TextField *m_pPageDescription = nullptr;

	const bool m_bWholeMission;
	int32_t m_nMember = 0;
	std::vector<Page> m_Pages; // his
	int32_t m_nPage = 0;
	int32_t m_nMusic = -1; // that this screen has started
};
