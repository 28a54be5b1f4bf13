#pragma once

#include <cstdint>
#include <string>

// The player's profile. Until one is loaded it holds what a new player starts with.
class Dossier
{
public:
	Dossier();
	~Dossier();

	bool IsLoaded() const { return !m_sProfileName.empty(); }
	const char *GetProfileName() const { return m_sProfileName.c_str(); }
	uint32_t GetRank() const { return m_nRank; } // 0 private to 4 sergeant
	uint32_t GetHUDItems() const { return m_nHUDItems; }
	void SetHUDItems(uint32_t items) { m_nHUDItems = items; }

private:
	std::string m_sProfileName;
	uint32_t m_nRank = 0;
	uint32_t m_nHUDItems = 127; // a bit for each item of the HUD that shows
};

extern Dossier *gDossier; // null before the start screen has ended
