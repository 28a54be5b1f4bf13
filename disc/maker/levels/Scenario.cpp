/*
 * Builds a level as a running world and saves that world as the scenario. WriteScenario loads the
 * scenes first, since weather, lamps and nodes are then put into them by index, and checks the
 * play and bakes navigation only once the nodes stand. What goes wrong on the way is blamed on a
 * line of the level's text, and later steps look at level.mistake before they go on. Apart from
 * that, MakeFlight samples the camera's keys into a glTF clip, and ListFlightCommands writes the
 * commands that go with it.
 */
#include "disc/maker/levels/Scenario.h"

#include "disc/maker/DiscMaker.h"
#include "disc/maker/levels/Editor.h"
#include "disc/maker/levels/Playing.h"
#include "disc/maker/levels/Skies.h"
#include "disc/maker/levels/ways/Navigation.h"
#include "engine/audio/SoundInfo.h"
#include "engine/files/Asset.h"
#include "engine/files/Chunks.h"
#include "engine/files/GltfFile.h"
#include "engine/files/TextReader.h"
#include "engine/foundation/KRMath.h"
#include "engine/mesh/Mesh.h"
#include "engine/render/materials/BaseMaterial.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/Sky.h"
#include "engine/scene/lights/LightNode.h"
#include "game/ai/squads/Spawner.h"
#include "game/ai/squads/Team.h"
#include "game/flow/HalvecsEnv.h"
#include "game/tactics/Tactic.h"

#include <algorithm>

namespace levels
{
namespace
{
constexpr float FAR_CLIP = 520; // metres: beyond the hills

// The rows are right, forward and up, and only the position is scaled to the engine's units. The
// target may not be straight above or below the eye, where the cross product with WORLD_UP
// vanishes.
KRMATRIX LookAt(KRVECTOR3 eye, KRVECTOR3 target)
{
	const KRVECTOR3 view = Normalized(target - eye), right = Normalized(Cross(view, WORLD_UP));
	return MatrixFromRows(right, view, Cross(right, view), eye * UNITS_PER_METRE);
}

void AddLamp(Level &level, const Lamp &lamp)
{
	LightNode *light =
	    gEnvironment->AddLight("point", lamp.name.c_str(), gEnvironment->GetLevel().GetSceneAt(lamp.scene));
	if (!light)
		return level.Blame(lamp.line, "there are too many lights");
	// Each channel is cut off at 1, so a lamp brighter than that loses some of its hue.
	const KRVECTOR3 colour = Min(lamp.colour, {1, 1, 1});
	light->SetDiffuse({colour.x, colour.y, colour.z, 1});
	light->SetRange(lamp.range * UNITS_PER_METRE);
	light->Place(Translation(lamp.position * UNITS_PER_METRE));
}

// What moves is lit alike in sun and shade, which helps it stand out: by the sun, from above, and a little against the
// sun. Only point lights are ever chosen, so these are far away and reach much farther.
void AddDaylight(Level &level, const Room &open)
{
	constexpr float DISTANCE = 1000, RANGE = 10000;
	constexpr float SUN_SHARE = 0.66f, SKY_SHARE = 0.5f, BACK_SHARE = 0.23f;
	const Weather &weather = level.weather;
	const KRVECTOR3 sun = ToScreen(weather.sunLight), sky = ToScreen(weather.skyLight);
	const auto add = [&](const char *name, KRVECTOR3 way, KRVECTOR3 colour) {
		// The lights take the open room's scene and line, so that running out of lights is blamed
		// on that room.
		AddLamp(level, {{open.scene, open.line}, name, open.box.GetMiddle() + way * DISTANCE, colour, RANGE});
	};
	add("sunlight", weather.toSun, sun * SUN_SHARE);
	add("skylight", WORLD_UP, sky * SKY_SHARE);
	add("backlight", -Normalized(Flat(weather.toSun)), sun * BACK_SHARE);
}

// Outdoors the daylight does most for those who walk by, and the sky's full blue would tint them.
void LightScenes(Level &level)
{
	constexpr float OUTDOOR_GREY = 0.6f, OUTDOOR_SHARE = 0.69f, INDOOR_SHARE = 1.2f;
	for (size_t i = 0; i < level.scenes.size(); ++i)
	{
		const Scene &scene = level.scenes[i];
		const KRVECTOR3 light = ToScreen(scene.open ? level.weather.skyLight : scene.ambient);
		const KRVECTOR3 grey = KRVECTOR3{1, 1, 1} * ((light.x + light.y + light.z) / 3);
		// Outdoors a screen colour of 0.3, 0.6, 0.9 has the grey 0.6; it is drawn to 0.48, 0.6,
		// 0.72 and then dimmed to about 0.33, 0.41, 0.5.
		const KRVECTOR3 ambient = scene.open ? Lerp(light, grey, OUTDOOR_GREY) * OUTDOOR_SHARE : light * INDOOR_SHARE;
		// Index i fits both lists because WriteScenario adds the scenes in the level's order.
		gEnvironment->GetLevel().GetSceneAt(i)->m_Look.vNodeAmbient = {ambient.x, ambient.y, ambient.z, 1};
	}
	if (const Room *open = level.FindOpenRoom())
		AddDaylight(level, *open);
	for (const Lamp &lamp : level.lamps)
		AddLamp(level, lamp);
}

void SetWeather(HalvecsEnv &world, const Level &level)
{
	const Weather &weather = level.weather;
	world.SetFarClip(FAR_CLIP * UNITS_PER_METRE);
	if (level.FindOpenRoom())
		world.GetLevel().AddSky(std::make_unique<Sky>(GetSkyName(level).c_str())).SetRotationScale(0, weather.turn);

	// Fog shows at twice the distances that it is given.
	world.SetFogExists(weather.fogEnd > 0);
	world.SetFogColor(BaseMaterial::ToColorWord({weather.fog.x, weather.fog.y, weather.fog.z, 0}));
	// Fog that ends at 300 metres is therefore handed over as 150. An end of 0 means that there is
	// none.
	world.SetFogDistances(weather.fogStart * UNITS_PER_METRE / 2, weather.fogEnd * UNITS_PER_METRE / 2);
}

// Lights, node scripts and plain classes are each made by a call of their own. The result is null
// when none can be made, which AddNode turns into a mistake.
Node *CreateNode(const NodeLine &line)
{
	constexpr std::string_view FROM_SCRIPT = "nod:";
	const char *className = line.className.c_str(), *name = line.name.c_str();
	KRSceneContainer *scene = gEnvironment->GetLevel().GetSceneAt(line.scene);
	if (line.className == "point" || line.className == "spot" || line.className == "directional")
		return gEnvironment->AddLight(className, name, scene);
	if (!line.className.starts_with(FROM_SCRIPT))
		return gEnvironment->AddNode(className, name, scene);
	// Skips the prefix, so "nod:door" loads the script "door". LoadNode is told no scene, hence
	// the call below.
	Node *node = gCommander->LoadNode(className + FROM_SCRIPT.size(), name);
	if (node)
		node->SetScene(scene);
	return node;
}

// The game would only leave the man out, or make a player or a coward of him.
void CheckSpawner(Level &level, int32_t line, const Spawner &spawner)
{
	const SpawnSettings &spawn = spawner.m_Spawn;
	if (spawner.IsOfVehicle() && spawn.sName.empty())
		level.Blame(line, "a vehicle needs a \"name\"");
	if (!spawner.IsOfVehicle() && !spawner.IsOfAircraft() && spawn.nKind != SPAWN_CHARACTER)
		level.Blame(line, "there is no kind " + std::to_string(spawn.nKind));
	if (spawn.nKind != SPAWN_CHARACTER)
		return;
	// NO_TEAM itself is allowed; TEAMS is one past the last.
	if (spawn.nTeam < NO_TEAM || spawn.nTeam >= TEAMS)
		level.Blame(line, "there is no team " + std::to_string(spawn.nTeam));
	if (!spawn.sLoadout.empty() && !Asset("lod", "loadout_" + spawn.sLoadout))
		level.Blame(line, "there is no loadout " + Quoted(spawn.sLoadout));
	if (spawn.nTeam == PLAYER_TEAM && spawn.nSlot > 0)
		return; // he comes from the roster

	const Asset profile("prf", "profile_" + spawn.sProfile);
	if (!profile)
		return level.Blame(line, "there is no profile " + Quoted(spawn.sProfile));
	for (const std::string_view needed : {"chartype", "[psychstats]"})
	{
		// A new reader for each word starts at the top again, so the profile may have them in
		// either order.
		TextReader text(profile);
		bool found = false;
		while (!found && text.NextLine())
			found = text.Take(needed);
		if (!found)
			level.Blame(line, "the profile " + Quoted(spawn.sProfile) + " lacks " + Quoted(needed));
	}
}

// The game would go on without a word, and the node be unseen, silent or idle.
void CheckNamed(Level &level, int32_t line, const Setting &setting)
{
	// Only keys whose value names something else are looked up; other keys pass without a check.
	const auto &[key, value] = setting;
	const auto need = [&](bool exists, const char *what)
	{
		if (!exists)
			level.Blame(line, std::string("there is no ") + what + " " + Quoted(value));
	};
	if (key == "mesh")
		need(value == Mesh::QUAD || Asset("msb", value), "mesh");
	else if (key == "effect")
		need(static_cast<bool>(Asset("sfx", value)), "effect");
	else if (key == "sound")
		need(SoundInfo::GetSoundID(value.c_str()) >= 0, "sound");
	else if (key == "tactic")
		need(Tactic::Exists(FourCC(value.c_str())), "tactic");
	else if (key == "death") // with the script's arguments
		need(static_cast<bool>(Asset("spt", value.substr(0, value.find(',')))), "script");
	else if (key == "strike" || key == "script")
		need(static_cast<bool>(Asset("txt", value)), "strike");
}

// Where the free camera starts while the level has no player
void AddViewpoint(const Level &level)
{
	constexpr float FROM_WALL = 1, EYE_HEIGHT = 1.55f;
	const Box &room = level.rooms[0].box;
	// One metre from the wall, or in the middle of a room that is less than two metres deep.
	const KRVECTOR3 eye = room.ToWorld({room.size.x / 2, std::min(FROM_WALL, room.size.y / 2), EYE_HEIGHT});
	const FlightKey view = level.flight.empty() ? FlightKey{0, eye, eye + GetFacing(0)} : level.flight[0];
	// An eye outside of the scenes finds none, a negative index, and then goes to scene 0.
	gEnvironment
	    ->AddNode("bone", "viewpoint", gEnvironment->GetLevel().GetSceneAt(std::max(level.FindScene(view.eye), 0)))
	    ->Place(LookAt(view.eye, view.target));
}

// A cubic Hermite curve through the keys, at rest at the first and the last
KRVECTOR3 FollowKeys(const std::vector<FlightKey> &keys, KRVECTOR3 FlightKey::*value, float seconds)
{
	// Only the inner keys are searched, so next is at least the second key and at most the last,
	// and next[-1] exists. With keys at 0, 2 and 5 seconds, second 2 already belongs to the
	// stretch that ends at 5. There must be two keys or more.
	const auto next = std::ranges::upper_bound(keys.begin() + 1, keys.end() - 1, seconds, {}, &FlightKey::seconds);
	const auto speed = [&](auto key)
	{
		const bool end = key == keys.begin() || key == keys.end() - 1;
		// An inner key's speed is that from the key before it to the one behind it, so the curve
		// passes through without a kink.
		return end ? KRVECTOR3{} : (key[1].*value - key[-1].*value) / (key[1].seconds - key[-1].seconds);
	};
	const float span = next->seconds - next[-1].seconds, t = (seconds - next[-1].seconds) / span;
	// The first part eases from key to key; the second bends it to the speeds and is 0 at both
	// ends, so the keys are hit exactly. Halfway it adds an eighth of the span times the
	// difference of the speeds. The speeds are per second, hence the span.
	return Lerp(next[-1].*value, next[0].*value, t * t * (3 - 2 * t)) +
	       (speed(next - 1) * (1 - t) - speed(next) * t) * (span * t * (1 - t));
}
} // namespace

void AddNode(Level &level, const NodeLine &line)
{
	Node *node = CreateNode(line);
	if (!node)
		return level.Blame(line.line, "there is no class or node script " + Quoted(line.className));
	// The environment may give the node another name than it was asked for, and whatever refers to
	// it by name would then miss it.
	if (node->GetName() != line.name)
		return level.Blame(line.line, Quoted(line.name) + " is taken, or is no name for a node");
	node->Place(RotationZ(Radians(line.yaw)) * Translation(line.position * UNITS_PER_METRE));
	for (const Setting &setting : line.settings)
	{
		// Each setting is offered to the node by itself. ListChunks goes through what the node can
		// store, which tells an unknown key from a value that cannot be read.
		Chunks chunks = Chunks::Setting(setting.key, setting.value);
		node->ListChunks(chunks);
		if (!chunks.WasListed())
			level.Blame(line.line, Quoted(setting.key) + " cannot be set for " + Quoted(line.className));
		else if (chunks.HasFailed())
			level.Blame(line.line, Quoted(setting.value) + " is no value for " + Quoted(setting.key));
		else
			CheckNamed(level, line.line, setting);
	}
	// The tag leads from a trigger back to the text, as in "yard.txt:12".
	if (auto *trigger = dynamic_cast<TriggerNode *>(node))
		trigger->m_sTag = level.file + ':' + std::to_string(line.line);
	if (const auto *spawner = dynamic_cast<const Spawner *>(node))
		CheckSpawner(level, line.line, *spawner);
	// A mistake in an earlier node counts too: from then on nodes are still made and checked, but
	// not finished.
	if (level.mistake.empty())
		node->FinishLoading();
}

void WriteScenario(DiscWriter &disc, Level &level)
{
	Editor editor(disc);
	KRLevelContainer &scenes = editor.GetWorld().GetLevel();
	for (int scene = 0; scene < std::ssize(level.scenes); ++scene)
		scenes.AddScene(KRLevelContainer::LoadSceneRSRC(level.GetSceneName(scene).c_str()));
	scenes.FixPortals();
	SetWeather(editor.GetWorld(), level);
	LightScenes(level);
	AddViewpoint(level);
	for (const NodeLine &line : level.nodes)
		AddNode(level, line);
	// A mistake skips the checks and the navigation but not the saving below, so level.mistake has
	// to be looked at after the call.
	if (level.mistake.empty())
		CheckPlay(level);
	if (level.mistake.empty())
		BakeNavigation(level);

	const std::string path = disc.GetPath("scn", level.name);
	KRFile file(path.c_str(), "wb");
	editor.GetWorld().WriteScenario(file, nullptr, Environment::ALL_SECTIONS);
	// Closing reports whether the file was written, so a failed write is noticed here at the
	// latest.
	if (!file.Close())
		GiveUp(path, "cannot be written");
}

std::string MakeFlight(const Level &level)
{
	constexpr float KEYS_A_SECOND = 15;
	GltfTrack track;
	// The end is included: a flight of 4 seconds has 61 keys, from 0 to 60. The flight may not be
	// empty, and FollowKeys needs two keys.
	for (int key = 0; key <= level.flight.back().seconds * KEYS_A_SECOND; ++key)
	{
		const float seconds = key / KEYS_A_SECOND;
		const KRMATRIX view = LookAt(FollowKeys(level.flight, &FlightKey::eye, seconds),
		                             FollowKeys(level.flight, &FlightKey::target, seconds));
		track.positions.times.push_back(seconds);
		track.positions.values.push_back(view.GetPos());
		QuatRotationMatrix(&track.rotations.values.emplace_back(), &view);
	}
	track.rotations.times = track.positions.times;
	GltfFile file;
	file.joints.emplace_back().name = "camera";
	file.clips.push_back({"camera", {track}});
	return file.Write();
}

std::string ListFlightCommands(const Level &level)
{
	// A key at 2.5 seconds with the command "fade" makes this "0 camera once 2.500000 fade".
	std::string slot = "0 camera once";
	for (const FlightKey &key : level.flight)
		if (!key.command.empty())
			slot += " " + std::to_string(key.seconds) + " " + key.command;
	return slot + "\n";
}

} // namespace levels
