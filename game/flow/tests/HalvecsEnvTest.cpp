#include "game/flow/HalvecsEnv.h"

#include "engine/effects/EffectRef.h"
#include "engine/effects/KRSFX.h"
#include "engine/files/Asset.h"
#include "engine/files/KRResourceFile.h"
#include "engine/files/SnapshotStream.h"
#include "engine/render/geometry/Renderable.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/scene/level/KRZone.h"
#include "engine/scene/level/PortalNode.h"
#include "engine/scene/level/Sky.h"
#include "engine/scene/level/tests/Rooms.h"
#include "engine/script/TimeManager.h"
#include "engine/ui/TextField.h"
#include "game/flow/campaign/Dossier.h"
#include "game/flow/campaign/ProfileFiles.h"
#include "game/screens/hud/HudItem.h"
#include "tests/Damage.h"
#include "tests/EditorScene.h"

#include <set>

namespace
{
std::string WriteScene(const TestScene &game, KRSceneContainer &scene)
{
	const KRURL locator("scene.bin");
	KRResourceFile file(&locator, "wb");
	EXPECT_TRUE(scene.Write(&file) && file.Close());
	return ReadWholeFile(game.m_Save / "data/scene.bin");
}

std::string WriteScenario(const char *name)
{
	EXPECT_EQ(gEnvironment->SaveScenario(name), 1);
	return std::string(Asset("scn", name).GetBytes());
}

std::set<std::pair<uint32_t, std::string>> GetStoredChunks(Node &node)
{
	constexpr size_t HEAD = 8 + 2 * STORED_NAME_SIZE; // of the record, with the node's name and class
	const std::string bytes = EditorScene::Save([&](KRFile &file) { node.SaveScenario(&file); }).substr(HEAD);
	KRFile file;
	file.Open(bytes.data(), bytes.size(), "rb", "test.scn");
	std::set<std::pair<uint32_t, std::string>> chunks;
	for (ChunkReader chunk(file); chunk.Next();)
		chunks.emplace(chunk.GetNumber(), ReadRestOfFile(chunk.GetFile()));
	return chunks;
}

size_t CountResources()
{
	size_t count = 0;
	for (KRResource *found = nullptr; (found = KRResource::FindNext(found, KRRESOURCE_ANY, nullptr, true));)
		++count;
	return count;
}

// The three rooms as assets, furnished, under a sky
struct StoredRooms : Rooms
{
	StoredRooms()
	{
		PutAsset("nod", "marker", "env.addnode(bone, \"\")\n");
		AddFromScript("marker", "marker1", {1, 2, 3});
		gEnvironment->AddNode("bone", "rider", &first)->Attach(first.GetNode("marker1"), {0, 0, 10});
		gEnvironment->AddLight("point", "lamp", &second);
		gEnvironment->AddNode("trigger", "gate", &third)->SetPos({0, 900, 0});
		second.m_Look.vZoneAmbient = {0.3f, 0.7f, 0.123f, 1};
		second.m_Look.vNodeAmbient = {0.2f, 0.2f, 0.3f, 0};
		for (const auto &room : GetLevel().GetScenes())
			PutAsset("scc", room->GetResourceName().c_str(), WriteScene(*this, *room));
		PutAsset("scc", "heaven", WriteScene(*this, closed));
		Command("env.loadsky(heaven); env.laptime(0, 60); env.skyfog(1); env.skyfogparams(300, 900); app.farc(7000)");
		Step();
		scenario = WriteScenario("rooms");
	}

	// What it has said in the log
	std::string Load(const std::string &bytes, int32_t result = 0)
	{
		const std::string name = "broken" + std::to_string(++loads);
		PutAsset("scn", name.c_str(), bytes);
		testing::internal::CaptureStderr();
		EXPECT_EQ(gEnvironment->LoadScenario(name.c_str()), result);
		return testing::internal::GetCapturedStderr();
	}

	std::string scenario;
	int loads = 0;
};

std::string ReadViewsTexts(TestScene &scene)
{
	scene.Draw();
	std::string texts;
	for (const Field *child : scene.GetView().GetFieldChildren())
		if (const auto *text = dynamic_cast<const TextField *>(child); text && text->IsFieldVisible())
			texts += text->GetText() + '|';
	return texts;
}

struct ViewsTextsInTurn : testing::Test
{
	ViewsTextsInTurn() { scene.Draw(); }
	void Look(float seconds)
	{
		scene.Run(seconds);
		seen += ReadViewsTexts(scene).substr(5); // behind the clock
	}

	TestScene scene;
	HalvecsViewPort &view = scene.GetView();
	std::string seen;
};
} // namespace

TEST(Scenario, ComesBackAsItWasSaved)
{
	StoredRooms rooms;
	const std::string second = WriteScene(rooms, rooms.second);
	rooms.Command("app.farc(500)");
	ASSERT_EQ(gEnvironment->LoadScenario("rooms"), 0);

	EXPECT_TRUE(WriteScenario("again") == rooms.scenario);
	KRSceneContainer &room = *rooms.GetLevel().GetScene("second");
	EXPECT_TRUE(WriteScene(rooms, room) == second);
	EXPECT_NEAR(room.m_Look.vZoneAmbient.y, 0.7f, 1e-6f);
	EXPECT_EQ(room.GetPortals()[1]->GetSceneBehind(), rooms.GetLevel().GetScene("third"));
	EXPECT_EQ(rooms.GetLevel().GetNode("rider")->GetCarrier(), rooms.GetLevel().GetNode("marker1"));
	EXPECT_EQ(rooms.GetView().GetFarClip(), 7000);
	EXPECT_EQ(gEnvironment->GetFog().end, 900);
}

TEST(Scenario, OfTheVillageIsSavedAsItWasLoadedAndLeavesNothingBehind)
{
	TestScene game(TestScene::EMPTY);
	ASSERT_EQ(gEnvironment->LoadScenario("village"), 0);
	const std::string saved = WriteScenario("copy");
	ASSERT_EQ(gEnvironment->LoadScenario("copy"), 0);
	EXPECT_TRUE(WriteScenario("again") == saved);

	gEnvironment->DumpEnvironment();
	const size_t resources = CountResources();
	for (int visit = 0; visit < 20; ++visit)
	{
		ASSERT_EQ(gEnvironment->LoadScenario(visit % 10 ? "yard" : "village"), 0);
		game.Run(0.1f);
	}
	gEnvironment->DumpEnvironment();
	EXPECT_EQ(CountResources(), resources);
	EXPECT_EQ(*gKRRenderer->GetDisplayListBytes(), 0u);
}

TEST(Scenario, CopiesOfItsTriggersEffectsAndSpawnersAreStoredLikeTheirOriginals)
{
	TestScene game(TestScene::EMPTY);
	ASSERT_EQ(gEnvironment->LoadScenario("pass"), 0);
	std::vector<Node *> originals;
	for (const auto &scene : game.GetLevel().GetScenes())
		scene->ForEachNode([&](Node &node) { originals.push_back(&node); });

	// A spawner's copy has a way point of its own.
	for (const auto &[kind, ownChunks] : {std::pair{"trigger", 0}, {"sfx", 0}, {"spawner", 1}})
	{
		int copies = 0;
		for (Node *original : originals)
			if (original->GetClassName() == kind)
			{
				const std::unique_ptr<Node> copy(original->Duplicate("copy", nullptr, nullptr));
				ASSERT_TRUE(copy) << original->GetName();
				std::vector<std::pair<uint32_t, std::string>> own;
				std::ranges::set_difference(GetStoredChunks(*copy), GetStoredChunks(*original), back_inserter(own));
				EXPECT_EQ(std::ssize(own), ownChunks) << original->GetName() << testing::PrintToString(own);
				++copies;
			}
		EXPECT_GT(copies, 0) << kind;
	}
}

TEST(Scenario, SavedInPlayHoldsNeitherSoldiersNorWhatTheyHaveSetOff)
{
	TestScene game(TestScene::EMPTY);
	game.Command("app.loadscene(yard)");
	game.Run(0.5f);
	const Node *player = gEnvironment->GetLevel().GetNode("player");
	ASSERT_TRUE(player);
	const size_t size = WriteScenario("copy").size();

	const EffectRef blast("grenade_explosion");
	ASSERT_TRUE(blast);
	blast->Start(player->GetTransform(), player->GetScene(), true, nullptr, Attachment::NO_BONE,
	             SFX_SOUNDS | SFX_LIGHTS);
	const std::string saved = WriteScenario("again");
	EXPECT_EQ(saved.size(), size);
	EXPECT_EQ(saved.find("halvec"), std::string::npos);
	EXPECT_EQ(saved.find("rifle_m16"), std::string::npos);
}

TEST(Scenario, LoadsWhatIsWholeAndNamesTheRest)
{
	StoredRooms rooms;
	const auto replaced = [&](const std::string &word, const std::string &with)
	{ return std::string(rooms.scenario).replace(rooms.scenario.find(word), word.size(), with); };
	const KRLevelContainer &level = rooms.GetLevel();

	EXPECT_NE(rooms.Load(replaced("trigger", "nothing")).find("\"gate\""), std::string::npos);
	EXPECT_TRUE(!level.GetNode("gate") && level.GetNode("lamp") && level.GetScene("closed"));

	EXPECT_NE(rooms.Load(replaced(std::string("closed\0", 7), std::string("absent\0", 7))).find("absent.scc"),
	          std::string::npos);
	EXPECT_EQ(level.GetScenes().size(), 3u);

	EXPECT_NE(rooms.Load(rooms.scenario.substr(0, rooms.scenario.find("trigger") + 90)).find("is cut off"),
	          std::string::npos);
	EXPECT_TRUE(level.GetScene("third") && !level.GetNode("gate") && level.GetNode("lamp"));

	EXPECT_NE(rooms.Load("nothing that a scenario would hold", 1).find(".scn"), std::string::npos);
	EXPECT_FALSE(gEnvironment->IsLevelActive());
	EXPECT_EQ(gEnvironment->LoadScenario("nowhere"), 1);
}

TEST(Scenario, ThatAScriptAsksForInVainLeadsBackToTheMenu)
{
	TestScene game;
	game.Command("env.loadscenario(nowhere)");
	game.Run(0.1f);
	EXPECT_EQ(game.app.GetMode(), eHALVECS_MAIN_MENU);
	EXPECT_NE(game.app.GetPopupMessage(), nullptr);
}

TEST(Scenario, AScenesFilesSurviveAnyDamage)
{
	TestScene game(TestScene::EMPTY);
	KRSceneContainer &room = game.AddScene("room", {}, {100, 100, 100});
	game.AddDoorway(room, game.AddScene("next", {100, 0, 0}, {200, 100, 100}), {100, 0, 0}, {100, 50, 80});
	gEnvironment->AddNode("bone", "marker", &room);
	const std::string scene = WriteScene(game, room);
	const auto read = [](const std::string &bytes)
	{
		const KRURL locator("room.scc", bytes.data(), uint32_t(bytes.size()), nullptr);
		KRResourceFile file(&locator, "rb");
		auto loaded = std::make_unique<KRSceneContainer>("room");
		loaded->Read(&file);
		return loaded;
	};
	ExpectSurvivesDamage(scene, read);
	EXPECT_EQ(read(scene.substr(0, scene.find("room_next") + 80))->GetZones().size(), 1u) << "cut within its portal";

	const std::string scenario = WriteScenario("two");
	ExpectSurvivesDamage(scenario.substr(scenario.find("room") + STORED_NAME_SIZE),
	                     [&](const std::string &bytes)
	                     {
		                     KRFile section;
		                     section.Open(bytes.data(), uint32_t(bytes.size()), "rb", "two.scn");
		                     read(scene)->LoadScenario(section);
	                     });
}

TEST(Sky, TravelsWithTheCameraBehindEverythingAndTurnsItsLayers)
{
	StoredRooms rooms;
	const Sky &sky = *rooms.GetLevel().GetSkies().front();
	rooms.Command("env.skyfog(0)");
	rooms.Look({0, 200, 40}, {210, 600, 0}); // where it has its room, which is nearer than the walls
	rooms.Draw();
	EXPECT_EQ(sky.GetMatrix().GetPos(), gCamera->GetPos());
	EXPECT_EQ(rooms.GetLevel().GetVisibilityList().GetScenes().front().scene, &sky);
	EXPECT_PRED2(LooksLike, GXPeekPixel(320, 200), Rooms::RED);

	rooms.GetLevel().Refresh(KRAbsoluteTime(75000));
	EXPECT_LT(Distance(sky.GetZones()[0]->GetRenderables()[0]->m_Local.GetRow(0), {0, 1, 0}), 0.001f);
}

TEST(HalvecsEnv, ACheckpointKeepsLightsAndFog)
{
	Rooms rooms;
	rooms.second.m_Look.SetLighting(false, {0.25f, 0, 0.5f, 1});
	rooms.Command("env.skyfog(1); env.skyfogparams(300, 900)");
	KRFile saved("snapshot", "wb");
	gSnapshot.pWriting = &saved;
	gEnvironment->SnapshotSave(false);
	gSnapshot.pWriting = nullptr;
	ASSERT_TRUE(saved.Close());

	rooms.second.m_Look.SetLighting(true, {1, 1, 1, 1});
	rooms.Command("env.skyfog(0); env.skyfogparams(1, 2)");
	KRFile restored("snapshot", "rb");
	gSnapshot.pReading = &restored;
	gEnvironment->SnapshotRestart();
	gSnapshot.pReading = nullptr;
	EXPECT_EQ(restored.Size(), 4 * 17 + 21u);
	EXPECT_FALSE(rooms.second.m_Look.bLightingOn);
	EXPECT_EQ(rooms.second.m_Look.vAttenuationColor, KRVECTOR4(0.25f, 0.001f, 0.5f, 1));
	EXPECT_TRUE(gEnvironment->GetFogExists() && gEnvironment->GetFog().start == 300);
}

TEST(HalvecsViewPort, ShowsTheMoreUrgentMessageForItsTime)
{
	TestScene scene;
	HalvecsViewPort &view = scene.GetView();
	const auto shown = [&] { return ReadViewsTexts(scene); };
	scene.Draw();
	gTimeManager->SetMapTime(KRMilliTime(61000));
	view.SetGameHintText("hint", 3);
	view.SetGameMessageText("plain", 5, 100);
	view.SetGameMessageText("urgent", 1, 50);
	view.SetGameMessageText("late", 5, 60);
	EXPECT_EQ(shown(), "1:01|hint|urgent|");
	scene.Run(1.1f);
	EXPECT_EQ(shown(), "1:02|hint|");
	view.SetGameMessageText("late", 5, 60);
	view.ShowHUD(false);
	EXPECT_EQ(shown(), "late|");
}

TEST_F(ViewsTextsInTurn, TheTaskStandsAndNewsCoversItForItsOwnTime)
{
	view.SetTaskText("task");
	Look(20);
	view.SetGameHintText("news", 3);
	Look(1);
	view.SetTaskText("task"); // as it is told every second
	Look(1);
	Look(1.5f);
	view.SetGameHintText("news", 3);
	view.SetNoticeText("notice", 1);
	view.SetTaskText("next");
	Look(0.5f);
	Look(1);
	Look(3.5f);
	view.SetTaskText(nullptr);
	Look(1);
	EXPECT_EQ(seen, "task|news|news|task|notice|news|next|");
}

TEST_F(ViewsTextsInTurn, ANoticeCostsTheHintNoTime)
{
	view.SetGameHintText("hint", 4);
	Look(1);
	view.SetNoticeText("first", 3);
	Look(1);
	view.SetNoticeText("second", 3);
	Look(2);
	Look(1.5f);
	Look(3.5f);
	EXPECT_EQ(seen, "hint|first|second|hint|");

	seen.clear();
	view.SetNoticeText("first", 3);
	Look(1);
	view.SetNoticeText("second", 3);
	Look(2);
	Look(1.5f);
	EXPECT_EQ(seen, "first|second|") << "no notice is a hint that waits";

	seen.clear();
	view.SetGameHintText("hint", 2);
	gDossier->SetHUDItems(HUD_EVERYTHING & ~HUD_HINTS);
	view.AdjustHUDVisibleItems();
	view.SetNoticeText("first", 3);
	Look(2.5f);
	Look(1);
	EXPECT_EQ(seen, "") << "whoever wants no hints gets none";
}
