#include "game/screens/story/TeamScreens.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/foundation/KRScan.h"
#include "engine/script/TimeManager.h"
#include "engine/script/Words.h"
#include "engine/settings/KRLanguageStrings.h"
#include "game/flow/campaign/Dossier.h"
#include "game/flow/campaign/GameData.h"
#include "game/screens/Photos.h"
#include "game/screens/Widgets.h"

namespace
{
constexpr float COLUMN_WIDTH = 197;
constexpr const char *FUNERAL_MUSIC = "mus_main_death";

// From the left edge of a player's column. On a wide screen the columns move together.
Place InColumn(int32_t player, Place place)
{
	place.left += 89 + 211 * static_cast<float>(player);
	return place.KeepShape(WHOLE_SCREEN.width / 2);
}
} // namespace

TeamScreen::TeamScreen(Field *parent, const char *name, const char *titleKey)
    : StoryScreen(parent, name), m_sTitleKey(titleKey)
{
	LoadImage(GetBackdropPicture());
}

int32_t TeamScreen::Init()
{
	static constexpr const char *ROLES[PLAYERS] = {"ti_leader", "ti_gunner", "ti_agunner", "ti_rifleman"};
	static constexpr KRMilliTime SHOWN(5000);
	AddPicture(*this, "introbar", "ti_introbar2", {0, 107, 416, 53});
	AddText(*this, Translate(m_sTitleKey), {51, 107, 360, 53}, 18, TEXT_LEFT);
	for (int32_t player = 0; player < PLAYERS; ++player)
	{
		const Place bar = InColumn(player, {0, 569, COLUMN_WIDTH, 26});
		AddPicture(*this, StrFormat("posbar_%d", player), "ti_posbar", bar);
		AddText(*this, Translate(ROLES[player]), bar, 12, TEXT_CENTER);
	}
	BuildPage();
	m_tEnd = gTimeManager->GetMapTime() + SHOWN;
	SetFieldIdle(1, true);
	return 1;
}

void TeamScreen::AddPortrait(int32_t player)
{
	const std::string photo = GetSquadPhoto(player == HUMAN_PLAYER ? PHOTO_IN_THE_FIELD : PHOTO_WITH_NAME, player);
	AddPicture(*this, StrFormat("facesel_%d", player), photo, InColumn(player, {0, 222, COLUMN_WIDTH, 334}));
	AddPicture(*this, StrFormat("rank_%d", player), GetRankBadge(gGameData->GetPlayerStats(player).rank),
	           InColumn(player, {157, 234, 28, 28}));
}

int32_t TeamScreen::FieldIdle()
{
	if (gTimeManager->GetMapTime() >= m_tEnd)
		Advance();
	return 0;
}

int32_t TeamScreen::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	return FourCC(word) == FourCC("hotclick") ? HANDLED : StoryScreen::HandleCommand(word, arguments, count, result);
}

TeamIntro::TeamIntro(Field *parent, const char *name) : TeamScreen(parent, name, "ti_teamname") {}

void TeamIntro::BuildPage()
{
	static constexpr uint32_t NAME_COLOUR = 0xDCDCDCF5;
	for (int32_t player = 0; player < PLAYERS; ++player)
		AddPortrait(player);
	AddText(*this, gDossier->GetProfileName(), InColumn(HUMAN_PLAYER, {11, 515, 180, 41}), 13, PARAGRAPH, NAME_COLOUR);
}

TeamMemorial::TeamMemorial(Field *parent, const char *name) : TeamScreen(parent, name, "tm_remember")
{
	m_bEscapeLoads = false;
}

TeamMemorial::~TeamMemorial()
{
	static constexpr float FADE_SECONDS = 1;
	if (gAudioManager->IsMusicPlaying(gAudioManager->GetSoundID(FUNERAL_MUSIC)))
		gAudioManager->StopMusic(FADE_SECONDS);
}

int32_t TeamMemorial::Init()
{
	static constexpr uint32_t PRIORITY = 8;
	gAudioManager->PlayMusic(FUNERAL_MUSIC, 0, PRIORITY, 1, 0);
	return TeamScreen::Init();
}

void TeamMemorial::BuildPage()
{
	for (int32_t player = 1; player < PLAYERS; ++player)
	{
		const PlatoonMember *member = gGameData->GetHalvecFromPlatoon(player);
		if (!member || !member->dead)
			continue;
		AddPortrait(player);
		AddPicture(*this, StrFormat("kia_%d", player), "kia", InColumn(player, {125, 368, 68, 135}));
	}
}
