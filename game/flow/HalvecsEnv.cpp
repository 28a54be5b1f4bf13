#include "game/flow/HalvecsEnv.h"

#include "engine/effects/EmitterNode.h"
#include "engine/files/KRAssetManager.h"
#include "engine/files/KRBDI.h"
#include "engine/files/SnapshotRecords.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/render/materials/MaterialManager.h"
#include "engine/scene/cameras/CameraManager.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/Sky.h"
#include "engine/script/TimeManager.h"
#include "engine/script/Words.h"
#include "game/ai/AIManager.h"
#include "game/flow/HalvecsApp.h"
#include "game/screens/LoadingScreen.h"

namespace
{
void RemoveIfTransient(Node &node)
{
	const bool transient =
	    node.IsNodeOfType(NODECLASS_AMMUNITION) ||
	    (node.IsNodeOfType(NODECLASS_EMITTER) && static_cast<EmitterNode &>(node).StopEmittingFromNewEmitters());
	if (transient && node.OwnedByOtherNode())
		node.SetScene(nullptr);
	else if (transient)
		delete &node;
}

void AddSky(HalvecsEnv &world, Arguments in)
{
	// Not under the level's own walk over its skies
	if (world.GetLevel().IsRefreshing())
		gCommander->AddEvent(("env.loadsky(\"" + in.Text(0) + "\")").c_str());
	else if (gAssetManager->AssetExists("scc", in.Text(0).c_str()))
		world.GetLevel().AddSky(std::make_unique<Sky>(in.Text(0).c_str()));
}

void TurnSkyLayer(HalvecsEnv &world, Arguments in)
{
	if (!world.GetLevel().GetSkies().empty())
		world.GetLevel().GetSkies().front()->SetRotationScale(in.Unsigned(0), in.Number(1));
}
} // namespace

HalvecsEnv::HalvecsEnv() = default;
HalvecsEnv::~HalvecsEnv() = default;

void HalvecsEnv::Refresh(const KRAbsoluteTime &now)
{
	gMaterialManager->Refresh(now);
	if (!gBaseApp->IsWorldHeld())
		GetLevel().Refresh(now);
	gPhysicsManager->Refresh(now);
	if (gAIManager) // not yet behind the start screen
		gAIManager->Refresh(now);
	gCameraManager->Refresh(now);
	if (gTimeManager->GetGameTime() == KRAbsoluteTime())
		gTimeManager->Start(); // the first frame in which the world moves
}

void HalvecsEnv::RemoveTransientObjects()
{
	for (const auto &scene : GetLevel().GetScenes())
	{
		scene->ForEachNode(RemoveIfTransient);
		scene->RemoveDecals();
	}
}

// It holds no count of scenes: a snapshot only ever goes back into the level that it came from.
void HalvecsEnv::ListSnapshot(Record &record)
{
	for (const auto &scene : GetLevel().GetScenes())
	{
		KRVECTOR4 colour = scene->m_Look.vAttenuationColor;
		bool on = scene->m_Look.bLightingOn;
		record.BigEndian(colour);
		record(on);
		if (record.IsLoading())
			scene->m_Look.SetLighting(on, colour);
	}

	KRFOG fog = GetFog();
	bool exists = GetFogExists();
	record(fog.color, exists);
	record.BigEndian(fog.start, fog.end, 1 / (fog.end - fog.start), 1 / (fog.start - fog.end));
	SetFogExists(exists);
	SetFogColor(fog.color);
	SetFogDistances(fog.start, fog.end);
}

void HalvecsEnv::SnapshotSave(bool withHeader)
{
	SaveSnapshot(GetName(), withHeader, [this](Record &record) { ListSnapshot(record); });
}

void HalvecsEnv::SnapshotRestart()
{
	LoadSnapshot([this](Record &record) { ListSnapshot(record); });
}

int32_t HalvecsEnv::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<HalvecsEnv> WORDS[] = {
	    {Whole("loadsky"), AtLeast(1), CALL<::AddSky>},
	    {Whole("laptime"), Exactly(2), CALL<TurnSkyLayer>},
	    {"ssave", ANY, [](auto &world, Arguments) { world.SnapshotSave(true); }},
	    {"sdelete", ANY, [](auto &world, Arguments) { world.RemoveTransientObjects(); }},
	    {Whole("debugreticle"), ANY, NO_EFFECT},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	const int32_t answer = Environment::HandleCommand(word, arguments, count, result);
	if (std::string_view(word) == "loadscenario" && count > 0 && !IsLevelActive())
	{
		gHalvecsApp->RequestMode(eHALVECS_MAIN_MENU); // the old level is gone, and play would go on in the dark
		gHalvecsApp->PostNotice("err_load_map");
	}
	return answer;
}
