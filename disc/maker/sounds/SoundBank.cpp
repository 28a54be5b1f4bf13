#include "disc/maker/sounds/SoundBank.h"

#include "disc/maker/DiscMaker.h"
#include "engine/audio/DSPSound.h"
#include "engine/foundation/KRMath.h"

#include <cstdio>
#include <utility>

void SoundBank::Add(const Row &row, Wave wave, float peak, float speed)
{
	if (!row.loops)
		wave = Trim(std::move(wave)); // its player is free for another sound as soon as it is over
	const auto rate = static_cast<uint32_t>(SYNTH_RATE * speed);
	m_Sounds.push_back(MakeDSPSound(Master(wave, peak / GetPeak(wave)), {.sampleRate = rate, .loops = row.loops}));
	AddRow(row, 0, static_cast<int>(m_Sounds.size()) - 1, -1, 1);
}

void SoundBank::AddChoice(const Row &row, int count)
{
	for (int i = 0; i < count; ++i)
		m_sChoices += " " + std::to_string(m_nRows - count + i);
	AddRow(row, -1, -1, m_nChoices, count);
	m_nChoices += count;
}

void SoundBank::AddTakes(const Row &row, int count, const std::function<Wave()> &take, float peak)
{
	for (int i = 1; i <= count; ++i)
	{
		Row numbered = row;
		numbered.name += std::to_string(i);
		Add(numbered, take(), peak);
	}
	AddChoice(row, count);
}

void SoundBank::Write(DiscWriter &disc) const
{
	std::vector<uint8_t> bank;
	const auto put = [&](size_t value)
	{
		for (int shift = 0; shift < 32; shift += 8)
			bank.push_back(static_cast<uint8_t>(value >> shift));
	};
	put(m_Sounds.size());
	size_t offset = 4 + 8 * m_Sounds.size();
	for (const std::vector<uint8_t> &sound : m_Sounds)
	{
		put(offset);
		put(sound.size());
		offset += sound.size();
	}
	for (const std::vector<uint8_t> &sound : m_Sounds)
		bank.insert(bank.end(), sound.begin(), sound.end());
	disc.Write("wwb", "sounds", bank);

	disc.Write("txt", "sounddata",
	           "banks: 1 \"sounds\"\n"
	           "name, cue bank, cue, wave bank, entry, loop, near, far, type, volume, choices from, count, -\n"
	           "sounds: " +
	               std::to_string(m_nRows) + "\n" + m_sRows + "random: " + std::to_string(m_nChoices) + m_sChoices +
	               "\n");
}

void SoundBank::AddRow(const Row &row, int bank, int entry, int choices, int count)
{
	char text[256];
	std::snprintf(text, sizeof(text), "\"%s\" 0 %d %d %d %d %.0f %.0f %d 0 %d %d 1\n", row.name.c_str(), m_nRows++,
	              bank, entry, row.loops ? 10000 : 0, UNITS_PER_METRE * row.nearRange, UNITS_PER_METRE * row.farRange,
	              row.type, choices, count);
	m_sRows += text;
}
