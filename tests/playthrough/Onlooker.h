#pragma once

#include "game/flow/AppMode.h"

#include <set>
#include <string>
#include <vector>

class ScriptedPlayer;

// Looks over a player's shoulder in every frame, and remembers.
class Onlooker
{
public:
	explicit Onlooker(ScriptedPlayer &he);
	~Onlooker();

	std::vector<HALVECS_APP_MODE> modes;  // as they followed each other
	std::vector<std::string> checkpoints; // "village 2", as they began
	std::vector<std::string> faults; // a key without its text, a second player, a mate left behind, a feud in a band
	std::set<std::string> seen;      // tactics ("aggr"), weapons ("rifle_m16"), classes of nodes ("humvee")

private:
	void Watch();
	void WatchScreen();
	void WatchMap();
	void CountHeads();
	void Blame(const std::string &fault);

	ScriptedPlayer &m_He;
	uint32_t m_nFrames = 0;
};

// With ROUTE_FILM=90 in the environment, every 90th frame of his is saved as a picture beside the Logbook.
void FilmIfAsked(ScriptedPlayer &he);
uint32_t GetSetting(const char *name, uint32_t otherwise); // from the environment, for trying things by hand
