#pragma once

#include "engine/scene/level/Environment.h"

class BinaryLoadProgress;
class KRFile;
class Record;

// The sections of a scenario, for loading or saving only some.
enum ScenarioSection : uint32_t
{
	SECTION_FAR_CLIP = 0x1,
	SECTION_FOG = 0x2,
	SECTION_SKIES = 0x4,
	SECTION_SCENES = 0x8,
	SECTION_PATHS = 0x10,
	SECTION_COVER_POINTS = 0x20,
	SECTION_INFO_POINTS = 0x40,
	SECTION_ROADS = 0x80,
	SECTION_OBSTACLES = 0x100
};

// The game's world: in which order its managers move on each frame, how a level is read from its scenario (an asset of
// kind "scn") and written again, and what of it a checkpoint keeps.
class HalvecsEnv : public Environment
{
public:
	HalvecsEnv();
	~HalvecsEnv() override;

	void Refresh(const KRAbsoluteTime &now) override;
	void RemoveTransientObjects(); // projectiles, decals and the effects that began after the checkpoint

	// The scenario: HalvecsEnvScenario.cpp. What is damaged in it is left out, and named in the log; one that leaves
	// the level without any scene counts as not opened.
	int32_t LoadScenario(const char *name, uint32_t sections = ALL_SECTIONS, bool dumpFirst = true) override;
	int32_t SaveScenario(const char *name, const KRStringList *names = nullptr,
	                     uint32_t sections = ALL_SECTIONS) override;
	void WriteScenario(KRFile &file, const KRStringList *names, uint32_t sections);
	void SetFarClip(float distance);                   // of the focus view
	void StartLevel(uint32_t sections = ALL_SECTIONS); // the last step of loading, also for a level built in memory

	void SnapshotSave(bool withHeader) override;
	void SnapshotRestart() override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	void PreloadScenarioData(const std::string &name);
	void ShowProgress(float share);
	bool ReadScenario(const char *name, uint32_t sections);
	void LoadSection(uint32_t number, KRFile &section, uint32_t sections);
	void LoadScene(KRFile &section);
	void LoadSky(KRFile &section);
	void ListFog(Record &record);
	void ListSnapshot(Record &record);

	std::optional<float> m_fFarClip; // as last set, for tools that have no view

	// While loading
	std::unique_ptr<KRBDI> m_pLevelData;
	std::unique_ptr<BinaryLoadProgress> m_pProgress;
};
