#pragma once

#include "disc/maker/sounds/Synth.h"

#include <string>

class DiscWriter;

// Writes a wave bank together with the table that names its sounds.
class SoundBank
{
public:
	// How a sound stands in the table; see SoundInfo.
	struct Row
	{
		std::string name;
		float nearRange = 0; // metres; both 0 for what is never heard from a place
		float farRange = 0;
		int type = 0;
		bool loops = false;
	};

	void Add(const Row &row, Wave wave, float peak, float speed = 1);
	void AddChoice(const Row &row, int count); // each time another one of the sounds added last
	// So many takes, numbered from 1, and under the row's own name the choice among them.
	void AddTakes(const Row &row, int count, const std::function<Wave()> &take, float peak);
	void AddMusic(const char *name) { AddRow({name}, -1, -1, -1, 1); }

	void Write(DiscWriter &disc) const;

private:
	void AddRow(const Row &row, int bank, int entry, int choices, int count);

	std::vector<std::vector<uint8_t>> m_Sounds;
	std::string m_sRows;
	std::string m_sChoices;
	int m_nRows = 0;
	int m_nChoices = 0;
};
