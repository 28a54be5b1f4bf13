/*
 * Checks the table of sounds: that its text and binary forms load alike, that a sound made of
 * several chooses among them, that wrong entries stay silent and that damaged tables are survived.
 * A fixture puts a table with deliberate errors on a Studio's disc and restarts the audio, which
 * fills gSoundInfo; the tests read that or listen to what is played.
 */
#include "engine/audio/SoundInfo.h"

#include "engine/audio/tests/Studio.h"
#include "tests/Damage.h"

#include <gtest/gtest.h>
#include <set>

namespace
{
// The bank "tones" holds a single entry, so 77 is none of it, and 9 is no bank at all. "one of
// three" draws from the random places 0 to 2, which name the sounds 2, 0 and 1; the 50 places
// wanted by "of no choice" go beyond the four that exist, and its own wave is heard.
constexpr const char *TABLE = R"(A remark
random:4 2 0 1 2
banks: 2 "tones" "missing"
sounds:  10
"First" 0 0 0 0 0 0.5 100 1 0 -1 1 1
"second" 0 1 0 0 1500 2 300 0 -250 -1 1 2 7 more
A remark between two sounds
"third" 0 2 0 0 0 0 0 0 0 -1 1 0
"one of three" 0 3 -1 -1 0 0 0 0 0 0 3 1
"always the same" 0 4 -1 -1 0 0 0 0 0 -1 1 1
"stands for second" 0 -1 -1 1 0 0 0 0 0 -1 1 1
"in a lost bank" 0 5 1 0 0 0 0 0 0 -1 1 1
"a lost entry" 0 6 0 77 0 0 0 0 0 -1 1 1
"of no bank" 0 7 9 0 0 0 0 0 0 -1 1 1
"of no choice" 7 8 0 0 0 0 0 0 0 2 50 1
)";

// The table as a program would store it.
std::string ToBinary(const std::vector<SoundInfo> &sounds)
{
	std::string bytes;
	const auto put = [&](auto value) { bytes.append(reinterpret_cast<const char *>(&value), sizeof(value)); };
	const auto putText = [&](const std::string &text)
	{
		put(static_cast<uint32_t>(text.size()));
		bytes += text;
	};
	put(uint32_t{2});
	putText("tones");
	putText("missing");
	put(static_cast<uint32_t>(sounds.size()));
	for (const SoundInfo &sound : sounds)
	{
		putText(sound.m_sName);
		for (int32_t value : {sound.m_nCueBank, sound.m_nCue, sound.m_nWaveBank, sound.m_nWaveIndex, sound.m_nLoop})
			put(value);
		put(sound.m_fMinDistance);
		put(sound.m_fMaxDistance);
		for (int32_t value : {sound.m_nType, sound.m_nVolumeOffset, sound.m_nRandomStart, sound.m_nRandomCount})
			put(value);
		put('\1');
	}
	// The random choices come last in this form: their number and then the four values, the same
	// as in the text.
	for (uint32_t value : {4, 2, 0, 1, 2})
		put(value);
	return bytes;
}

class SoundTable : public testing::Test
{
protected:
	SoundTable() : studio({{.name = "tone", .loops = true}})
	{
		studio.m_Folders.PutOnDisc("txt/sounddata.txt", TABLE);
		studio.Restart();
	}

	Studio studio;
};
} // namespace

TEST_F(SoundTable, IsTheSameInBothForms)
{
	ASSERT_EQ(gSoundInfo.size(), 10u);
	EXPECT_EQ(SoundInfo::GetSoundID("SECOND"), 1);
	EXPECT_EQ(SoundInfo::GetSoundID("fourth"), -1);
	EXPECT_EQ(SoundInfo::GetSoundID(nullptr), -1);
	EXPECT_EQ(gSoundInfo[1].m_nVolumeOffset, -250);
	EXPECT_EQ(gSoundInfo[1].m_fMaxDistance, 300);

	const std::string binary = ToBinary(gSoundInfo);
	studio.m_Folders.PutOnDisc("bin/sounddata.bin", binary);
	// With no sounds left in the text, the ten can come from the binary table alone.
	studio.m_Folders.PutOnDisc("txt/sounddata.txt", "sounds: 0");
	studio.Restart();
	EXPECT_EQ(ToBinary(gSoundInfo), binary);
}

TEST_F(SoundTable, ChoosesAnotherSoundEachTime)
{
	SoundPlayer *player = nullptr;
	// The far range tells which sound was chosen: 100 is the first, 300 the second, and 0.1 the
	// third, for which the table says 0.
	std::set<float> ranges;
	float last = 0;
	for (int i = 0; i < 30; ++i)
	{
		if (i % 2 == 0) // whether its player is borrowed anew or not
		{
			if (player)
				gAudioManager->ReleaseSoundPlayer(player);
			player = gAudioManager->GetSoundPlayer(3, false, false, SOUND_REMOTE_NONE);
		}
		ASSERT_TRUE(player->Play(false));
		EXPECT_NE(player->GetMaxDistance(), last);
		last = player->GetMaxDistance();
		ranges.insert(last);
	}
	EXPECT_EQ(ranges, (std::set<float>{0.1f, 100, 300}));
}

// What the table promises and the disc does not hold is silent; all else is heard.
TEST_F(SoundTable, IsSilentWhereItIsWrong)
{
	constexpr std::pair<const char *, bool> SOUNDS[] = {
	    {"first", true},         {"stands for second", true}, {"always the same", false}, {"in a lost bank", false},
	    {"a lost entry", false}, {"of no bank", false},       {"of no choice", true}};
	for (const auto &[name, heard] : SOUNDS)
	{
		// Even a sound that stays silent is accepted here; that nothing is behind it shows in the
		// output alone.
		ASSERT_NE(gAudioManager->PlaySound(name), -1);
		studio.Run(0.1f);
		EXPECT_EQ(studio.Left() > 0.1f, heard) << name;
		gAudioManager->StopAllSounds(true);
		studio.Run(0.1f);
	}
}

TEST_F(SoundTable, MayCountItsBanksWithoutNamingThem)
{
	studio.RestartWith("txt", "sounddata", "banks: 2\nsounds: 1\n\"silent\" 0 0 1 0 0 0.5 100 1 0 -1 1 1\n");
	EXPECT_EQ(SoundInfo::GetNumWaveBanks(), 2u);
	EXPECT_EQ(SoundInfo::GetSoundID("silent"), 0);
}

TEST_F(SoundTable, SurvivesDamage)
{
	const auto load = [&](const char *kind)
	{
		return [this, kind](const std::string &bytes)
		{
			studio.RestartWith(kind, "sounddata", bytes);
			for (const SoundInfo &sound : gSoundInfo)
				gAudioManager->PlaySound(sound.m_nIndex);
		};
	};
	// Taken while the good table is loaded, because the damaged ones replace gSoundInfo.
	const std::string binary = ToBinary(gSoundInfo);
	ExpectSurvivesDamage(TABLE, load("txt"));
	load("txt")("banks: -1 sounds: 0"); // must not fill the memory with nameless banks
	EXPECT_EQ(SoundInfo::GetNumWaveBanks(), 0u);
	ExpectSurvivesDamage(binary, load("bin"));
}
