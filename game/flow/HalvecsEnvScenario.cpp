#include "game/flow/HalvecsEnv.h"

#include "engine/files/Chunks.h"
#include "engine/files/KRAssetManager.h"
#include "engine/files/KRBDI.h"
#include "engine/files/KRResourceFile.h"
#include "engine/foundation/Complaint.h"
#include "engine/foundation/KRMath.h"
#include "engine/render/materials/MaterialCollisionTable.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/scene/cameras/ViewPortField.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/Sky.h"
#include "engine/script/ScriptManager.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/places/CoverPointManager.h"
#include "game/ai/places/InfoPointManager.h"
#include "game/ai/places/PathManager.h"
#include "game/flow/HalvecsApp.h"
#include "game/screens/BaseField.h"
#include "game/screens/LoadingScreen.h"
#include "game/vehicles/roads/RoadManager.h"
#include "game/weapons/AmmoManager.h"
#include "platform/console/dvd.h"

#include <algorithm>

namespace
{
constexpr uint32_t CHUNK_FAR_CLIP = 0x10003;
constexpr uint32_t CHUNK_FOG = 0x10004;

constexpr float FARTHEST_CLIP = 65535;
constexpr int32_t LEVEL_PRIORITY = -2; // its own assets are found before the disc's

// How far the bar stands when a step begins: about as far as the time has come
constexpr float PROGRESS_RESIDENT_DATA = 0.005f, PROGRESS_LEVEL_DATA = 0.05f, PROGRESS_SCENARIO = 0.25f,
                PROGRESS_START = 0.45f, PROGRESS_DRAWING = 0.6f;

ViewPortField *GetFocusView()
{
	return gBaseApp ? gBaseApp->GetFocusView() : nullptr;
}

// Null when there is none.
std::unique_ptr<KRBDI> RegisterData(const std::string &name)
{
	KRResourceFile *file = gAssetManager->OpenFile("bdi", name.c_str(), "rb");
	if (!file)
		return nullptr;
	auto data = std::make_unique<KRBDI>(file);
	gAssetManager->CloseFile(file);
	data->Register(LEVEL_PRIORITY);
	return data;
}

// Empty when the section is too short for one.
std::string ReadName(KRFile &section)
{
	std::string name;
	Record::Loading(section)(FixedText(name, STORED_NAME_SIZE));
	return name;
}

void LoadNavigation(KRFile &section, KRLevelContainer &level)
{
	gObstacleManager->LoadScenario(section);
	level.AssociateObstacleSpacesToScenes();
	gCoverPointManager->SetupSpaceIDs();
	gInfoPointManager->SetupSpaceIDs();
}
} // namespace

// ---- Loading

int32_t HalvecsEnv::LoadScenario(const char *name, uint32_t sections, bool dumpFirst)
{
	if (dumpFirst)
	{
		if (BaseField *backdrop = gHalvecsApp->GetBaseField())
			backdrop->SetFieldVisible(false);
		gHalvecsApp->ForceUpdate(); // the loading screen
		DumpEnvironment();
	}

	PreloadScenarioData(name);
	const bool opened = ReadScenario(name, sections);
	if (opened)
	{
		gHalvecsApp->ContinueSavedGame();
		StartLevel(sections);
		if (ViewPortField *view = GetFocusView())
			GetLevel().RenderEverything(*view, {},
			                            [this](float share) { ShowProgress(Lerp(PROGRESS_DRAWING, 1, share)); });
	}

	m_pLevelData.reset();
	ShowProgress(1);
	m_pProgress.reset();
	gHalvecsApp->DeleteCurrentScreen();
	return opened ? 0 : 1;
}

void HalvecsEnv::ShowProgress(float share)
{
	if (m_pProgress)
		m_pProgress->Update(share);
}

void HalvecsEnv::PreloadScenarioData(const std::string &name)
{
	if (!gAssetManager->AssetExists("bdi", name.c_str()))
	{
		gScriptManager->PreloadScripts("scripts");
		return;
	}

	m_pProgress = std::make_unique<BinaryLoadProgress>();
	ShowProgress(PROGRESS_RESIDENT_DATA);
	m_pResidentData = RegisterData(name + "Resident");
	ShowProgress(PROGRESS_LEVEL_DATA);
	m_pLevelData = RegisterData(name);
	for (uint32_t record = 0; m_pLevelData && m_pLevelData->BinaryDataShareRecord(record); ++record)
		ShowProgress(
		    Lerp(PROGRESS_LEVEL_DATA, PROGRESS_SCENARIO, float(record + 1) / float(m_pLevelData->GetNumRecords())));
}

bool HalvecsEnv::ReadScenario(const char *name, uint32_t sections)
{
	ShowProgress(PROGRESS_SCENARIO);
	const std::string fileName = std::string(name) + ".scn";
	KRResourceFile *file = gAssetManager->OpenFile("scn", name, "rb");
	if (!file)
		return Complain(fileName, "there is no such scenario");

	const auto size = float(file->Size()); // which it no longer tells at its end
	for (ChunkReader chunk(*file); chunk.Next();)
	{
		LoadSection(chunk.GetNumber(), chunk.GetFile(), sections);
		ShowProgress(Lerp(PROGRESS_START, PROGRESS_SCENARIO, float(file->RemainingSize()) / size));
	}
	gAssetManager->CloseFile(file);
	return !(sections & SECTION_SCENES) || !GetLevel().GetScenes().empty() || Complain(fileName, "brings no scene");
}

void HalvecsEnv::LoadSection(uint32_t number, KRFile &section, uint32_t sections)
{
	const auto is = [&](uint32_t chunk, ScenarioSection flag) { return number == chunk && sections & flag; };
	Chunks chunks = Chunks::Loading(section, number);
	float farClip = 0;
	if (is(KRSceneContainer::CHUNK_SCENE, SECTION_SCENES))
		LoadScene(section);
	else if (is(Sky::CHUNK_SKY, SECTION_SKIES))
		LoadSky(section);
	else if (is(CHUNK_FAR_CLIP, SECTION_FAR_CLIP) && chunks(CHUNK_FAR_CLIP, farClip))
		SetFarClip(farClip);
	else if (is(CHUNK_FOG, SECTION_FOG))
		chunks.Custom(CHUNK_FOG, [this](Record &record) { ListFog(record); });
	else if (is(PathManager::CHUNK_PATHS, SECTION_PATHS))
		gPathManager->LoadScenario(section);
	else if (is(CoverPointManager::CHUNK_COVER_POINTS, SECTION_COVER_POINTS))
		gCoverPointManager->LoadScenario(section);
	else if (is(InfoPointManager::CHUNK_INFO_POINTS, SECTION_INFO_POINTS))
		gInfoPointManager->LoadScenario(section);
	else if (is(RoadManager::CHUNK_ROADS, SECTION_ROADS))
		gRoadManager->LoadScenario(section);
	else if (is(ObstacleManager::CHUNK_NAVIGATION, SECTION_OBSTACLES))
		LoadNavigation(section, GetLevel());
}

void HalvecsEnv::LoadScene(KRFile &section)
{
	std::unique_ptr<KRSceneContainer> loaded = KRLevelContainer::LoadSceneRSRC(ReadName(section).c_str());
	if (!loaded)
		return;
	KRSceneContainer &scene = GetLevel().AddScene(std::move(loaded));
	if (gCamera)
		gCamera->SetScene(&scene); // where node scripts put what they make
	scene.LoadScenario(section);
}

void HalvecsEnv::LoadSky(KRFile &section)
{
	GetLevel().AddSky(std::make_unique<Sky>(ReadName(section).c_str())).LoadScenario(section);
}

void HalvecsEnv::SetFarClip(float distance)
{
	m_fFarClip = std::min(distance, FARTHEST_CLIP);
	if (ViewPortField *view = GetFocusView())
		view->SetFarClip(*m_fFarClip);
}

void HalvecsEnv::ListFog(Record &record)
{
	KRFOG fog = GetFog();
	bool exists = GetFogExists();
	uint8_t colour[] = {uint8_t(fog.color >> 24), uint8_t(fog.color >> 16), uint8_t(fog.color >> 8)};
	record(exists, colour, fog.start, fog.end);
	if (!record.IsLoading() || record.HasFailed())
		return;
	SetFogExists(exists);
	SetFogColor(uint32_t(colour[0]) << 24 | uint32_t(colour[1]) << 16 | uint32_t(colour[2]) << 8);
	SetFogDistances(fog.start, fog.end);
}

void HalvecsEnv::StartLevel(uint32_t sections)
{
	gMaterialCollisionTable->LoadTable();
	gAmmoManager->InitScenario();
	if (sections & SECTION_SCENES)
		GetLevel().FixPortals();
	gdwFrameCount = 0;
	SetLevelActive(true);
	gCommander->BroadcastCommand(FourCC("Spaw"), "loadprf", nullptr, 0);
	Refresh({});
	if (gBaseApp->IsWorldHeld())
		GetLevel().Refresh({}); // for the squad, which is there before the map begins
	gCommander->Refresh({});
}

// ---- Saving

int32_t HalvecsEnv::SaveScenario(const char *name, const KRStringList *names, uint32_t sections)
{
	const std::string fileName = std::string(name) + ".scn";
	if (KRURL locator; !gEditor && gAssetManager->AssetExists("scn", name, &locator) &&
	                   DVDConvertPathToEntrynum(locator.name.c_str()) != -1)
		Complain(fileName, "is saved, but the disc's own of that name will be loaded in its place");

	KRResourceFile *file = gAssetManager->OpenOutputFile("scn", name, nullptr, true);
	if (file)
		WriteScenario(*file, names, sections);
	return gAssetManager->CloseOutputFile(file) || Complain(fileName, "was not written");
}

void HalvecsEnv::WriteScenario(KRFile &file, const KRStringList *names, uint32_t sections)
{
	Chunks chunks = Chunks::Saving(file);
	std::optional<float> farClip = GetFocusView() ? GetFocusView()->GetFarClip() : m_fFarClip;
	if (sections & SECTION_FAR_CLIP && farClip)
		chunks(CHUNK_FAR_CLIP, *farClip);
	if (sections & SECTION_FOG && GetFogExists())
		chunks.Custom(CHUNK_FOG, [this](Record &record) { ListFog(record); });
	if (sections & SECTION_SKIES)
		for (const auto &sky : GetLevel().GetSkies())
			sky->SaveScenario(file, names);
	if (sections & SECTION_SCENES)
		for (const auto &scene : GetLevel().GetScenes())
			scene->SaveScenario(file, names);
	if (sections & SECTION_PATHS)
		gPathManager->SaveScenario(file, names);
	if (sections & SECTION_COVER_POINTS)
		gCoverPointManager->SaveScenario(file, names);
	if (sections & SECTION_INFO_POINTS)
		gInfoPointManager->SaveScenario(file, names);
	if (sections & SECTION_ROADS)
		chunks.Custom(RoadManager::CHUNK_ROADS, [&](Record &) { gRoadManager->SaveScenario(file, names); });
	if (sections & SECTION_OBSTACLES)
		chunks.Custom(ObstacleManager::CHUNK_NAVIGATION,
		              [&](Record &) { gObstacleManager->SaveScenario(file, names); });
}
