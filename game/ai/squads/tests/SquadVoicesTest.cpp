#include "engine/audio/KRAudioManager.h"
#include "tests/GameFixture.h"

#include <sstream>

// A line that a voice lacks is passed over in silence, so nothing else would tell.
TEST_F(GameTest, EveryVoiceHasTheLinesThatItIsAskedFor)
{
	static constexpr struct
	{
		const char *voices, *lines;
	} SPEAKERS[] = {
	    {"player_b1 player_w1",
	     "order_suppress covercommand fragoutcommand takedowncommand fragtdcommand securecommand form_holdfire "
	     "form_freefire form_holdposition order_formup order_go order_cantreach order_mgun order_50cal order_corpsman "
	     "order_sniper order_comply order_team order_private order_private1class order_lancecorporal order_corporal "
	     "order_sargeant order_holt motivate takedown_gogogo fireopfor firehvt firetom firesniper firemgnest firetech "
	     "firebrdm firebmp react_firehole react_smokepopped ouch rout_random level_oscarmike mission_mission"},
	    {"team_b1 team_b2 team_h1 team_h2 team_w1 team_w2",
	     "order_confirm order_good order_reluctant order_sayagain order_generic order_cantreach order_cantgrenade "
	     "order_cantammo order_holdingfire order_cover order_surrender formationlc formationc formations stayput "
	     "response_private response_pfc response_lancecor response_corporal response_sargeant movtoposition covering "
	     "suppressing suppresscomplete mgnestengage technicalengage brdmengage bmpengage takedown_room engaging_random "
	     "surprise_enemy2 tarvosecured orlissecured besksecured drennsecured yurkosecured warning_grenade "
	     "warning_grenadeused warning_grenadecover warning_ammo warning_BMP warning_BRDM takingfire fire12 fire3 fire6 "
	     "fire9 rout_random injury_holt"},
	    {"corpsman_w1", "call_posrep arrive_gothim"},
	    {"sniper_h1", "position gotcha"},
	    {"opfor_v1 opfor_v2 opfor_v3 target_v1",
	     "signal_whistle intense_that_random intense_engaging intense_pinned intense_hit intense_down intense_shot "
	     "intense_sniper intense_strike intense_incoming intense_alarm_random"},
	};
	const Game game;
	for (const auto &speakers : SPEAKERS)
	{
		std::istringstream voices(speakers.voices);
		for (std::string voice; voices >> voice;)
		{
			const CHARACTER_VOICE_ID id = gAudioManager->GetCharacterVoiceID(voice.c_str());
			std::istringstream lines(speakers.lines);
			for (std::string line; lines >> line;)
				EXPECT_GE(gAudioManager->GetVoiceID(line.c_str(), id), 0) << voice << " " << line;
		}
	}
}
