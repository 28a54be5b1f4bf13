/*
 * Answers the script words for the world by turning their arguments into calls on Environment.
 * HandleCommand tries the level's words, those that make nodes, the look of the camera's scene and
 * the tools' words, in this order, and offers the rest to the current node. For a node script,
 * BeginNode forgets the current node and keeps a name, addnode makes the node that later words
 * reach, and FinishNode returns it. Words that would take scenes away are queued while the level
 * is refreshing.
 */
#include "engine/scene/level/Environment.h"

#include "engine/app/BaseApp.h"
#include "engine/effects/ParticleManager.h"
#include "engine/foundation/KRText.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/scene/level/KRZone.h"
#include "engine/scene/lights/LightNode.h"
#include "engine/script/Words.h"

namespace
{
KRVECTOR4 Colour(Arguments in, float alpha)
{
	return {in.Number(0), in.Number(1), in.Number(2), alpha};
}

// They change the scene that the camera is in.
constexpr Word<SceneLook> LOOK_WORDS[] = {
    {Whole("setattenuationcolor"), Exactly(3),
     [](auto &look, Arguments in)
     {
	     // The fourth component is 1 here and 0 for the two ambient colours below. Setting this
	     // colour also switches the glows of the look off.
	     look.vAttenuationColor = Colour(in, 1);
	     look.ShowGlows(false);
     }},
    {Whole("setlightmapatt"), Exactly(2),
     [](auto &look, Arguments in)
     {
	     look.vLightMapAttenuation.x = in.Number(0);
	     look.vLightMapAttenuation.y = in.Number(1);
     }},
    {Whole("setnodeambient"), Exactly(3), [](auto &look, Arguments in) { look.vNodeAmbient = Colour(in, 0); }},
    {Whole("setzoneambient"), Exactly(3), [](auto &look, Arguments in) { look.vZoneAmbient = Colour(in, 0); }},
};

void SetLightMap(Environment &world, Arguments in)
{
	// A scene name that is not found changes nothing; otherwise all zones of the scene get the
	// same texture.
	if (const KRSceneContainer *scene = world.GetLevel().GetScene(in.Text(0).c_str()))
		for (const auto &zone : scene->GetZones())
			zone->SetLightMapTexture(in.Text(1).c_str());
}

void SetFogColor(Environment &world, Arguments in)
{
	// The mask keeps each number inside its own byte, so 256 becomes 0 and -1 becomes 255 instead
	// of spilling into the neighbour. The arguments 255, 128 and 0 give 0xFF8000FF, with the
	// lowest byte always full.
	const auto channel = [in](int32_t index) { return static_cast<uint32_t>(in.Integer(index)) & 0xFF; };
	world.SetFogColor(channel(0) << 24 | channel(1) << 16 | channel(2) << 8 | 0xFF);
}

// A node's script must not take the level away under its own refresh: such a line is put off until that is over.
bool PutOff(const Environment &world, const char *word, Arguments in)
{
	if (!world.GetLevel().IsRefreshing())
		return false;
	// Writes the call out again as a line for the event queue: loadscenario with village becomes
	// env.loadscenario("village"). Only the first argument is carried over. The caller must do
	// nothing more when this returns true, or the level would go at once after all.
	gCommander->AddEvent((std::string("env.") + word + (in.Has(0) ? "(\"" + in.Text(0) + "\")" : "()")).c_str());
	return true;
}

constexpr Word<Environment> LEVEL_WORDS[] = {
    {Whole("loadscenario"), AtLeast(1, PASS_ON),
     [](auto &world, Arguments in)
     {
	     if (!PutOff(world, "loadscenario", in))
		     world.LoadScenario(in.Text(0).c_str());
     }},
    {"dump", ANY,
     [](auto &world, Arguments in)
     {
	     if (!PutOff(world, "dump", in))
		     world.DumpEnvironment();
     }},
    {"delocttree", AtLeast(1),
     [](auto &world, Arguments in)
     {
	     if (!PutOff(world, "delocttree", in))
		     world.RemoveScene(in.Text(0).c_str());
     }},
    {"save", Exactly(1, PASS_ON), [](auto &world, Arguments in) { world.SaveScenario(in.Text(0).c_str()); }},
    {"writesceneinfo", ANY, [](auto &world, Arguments) { world.WriteSceneInfo(); }},
    {"fixportals", ANY, [](auto &world, Arguments) { world.GetLevel().FixPortals(); }},
    {Whole("disablerendering"), AtLeast(1),
     [](auto &world, Arguments in) { world.GetLevel().DisableRendering(in.Boolean(0)); }},
    {Whole("lightmap"), AtLeast(2), CALL<SetLightMap>},
    {Whole("skyfog"), AtLeast(1), [](auto &world, Arguments in) { world.SetFogExists(in.Boolean(0)); }},
    {Whole("skyfogcolor"), AtLeast(3), CALL<SetFogColor>},
    {Whole("skyfogparams"), AtLeast(2),
     [](auto &world, Arguments in) { world.SetFogDistances(in.Number(0), in.Number(1)); }},
    {"particles", ANY,
     [](auto &, Arguments in) { gParticleManager->SetEnabled(in.Boolean(0, !gParticleManager->IsEnabled())); }},
    {Whole("shadowtoggle"), ANY,
     [](auto &, Arguments)
     {
	     // The light is looked up by the name "d1" at each call, as it may have gone with a level;
	     // without it nothing is toggled.
	     if (LightNode *sun = FindHandler<LightNode>("d1"))
		     sun->ToggleShadowCaster();
     }},
    {"gets", ANY, NO_EFFECT},
    {"heap", ANY, NO_EFFECT},
    {"help", ANY, NO_EFFECT},
    {"invl", ANY, NO_EFFECT},
    {"rstr", ANY, NO_EFFECT},
    {Whole("wire"), ANY, NO_EFFECT},
};

// Past their first four letters, these may be spelt in any case.
bool RunToolWord(const char *word, Arguments in)
{
	// The first four letters must match exactly, and the comparison of the whole word then ignores
	// case: "profILE" passes for "profile", "PROFile" does not.
	const auto is = [word](const char *whole)
	{ return FourCC(word) == FourCC(whole) && !StringCompare(word, whole, true); };
	// Only the bounds bit is replaced, so other widget flags keep their state. Without an argument
	// nothing changes, but the word still counts as known.
	if (is("renderwidgets") && in.Has(0))
		gKRRenderer->SetWidgetFlags((gKRRenderer->GetWidgetFlags() & ~KRRenderer::SHOW_BOUNDS) |
		                            (in.Boolean(0) ? KRRenderer::SHOW_BOUNDS : 0));
	return is("profileresources") || is("renderwidgets") || is("profile"); // no resource has anything to tell
}

// These are for the current node, and count as handled whatever becomes of them.
bool IsBuildingWord(std::string_view word)
{
	for (const char *known : {"addphysbvol", "loadani", "loadmesh", "loadmtl", "loadobstacle", "loadhskin"})
		if (word == known)
			return true;
	return false;
}
} // namespace

// The order decides who gets a word: one that a table here answers never reaches the current node,
// even if the node knows a word of the same name.
int32_t Environment::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	const Arguments in(arguments, count, result);
	if (const auto answer = RunWord(LEVEL_WORDS, *this, word, in))
		return *answer;
	if (const auto answer = RunNodeWord(word, in))
		return *answer;
	// Stands in when there is no camera or the camera has no scene. The look words are then still
	// answered, and what they set is dropped with this local object.
	SceneLook unseen;
	if (const auto answer =
	        RunWord(LOOK_WORDS, gCamera && gCamera->GetScene() ? gCamera->GetScene()->m_Look : unseen, word, in))
		return *answer;
	// A word that begins with a brace is swallowed here, so the braces around a script's block
	// never reach the node.
	if (RunToolWord(word, in) || *word == '{' || *word == '}')
		return HANDLED;

	// The node gets null for the result, so a word passed on this way brings no value back to the
	// script. Without a current node the word is not handled, unless it is a building word.
	const int32_t answer =
	    GetCurrentNode() ? GetCurrentNode()->HandleCommand(word, arguments, count, nullptr) : NOT_HANDLED;
	return IsBuildingWord(word) ? HANDLED : answer;
}

// An empty name is replaced by the one that BeginNode kept: while the script of "lamp" runs,
// addlight with an empty second argument makes a light called "lamp". Unlike addnode, addlight
// does not make its light the current node.
std::optional<int32_t> Environment::RunNodeWord(const char *word, Arguments given)
{
	static constexpr Word<Environment> WORDS[] = {
	    {"addnode", AtLeast(2), [](auto &world, Arguments in) { world.AddNodeFromScript(in); }},
	    {Whole("addlight"), Exactly(2),
	     [](auto &world, Arguments in)
	     { world.AddLight(in.Text(0).c_str(), world.NameOrPending(in.Text(1)).c_str()); }},
	    {Whole("loadnode"), ANY, [](auto &, Arguments in) { in.PassTo(*gCommander, "loadnode"); }},
	};
	return RunWord(WORDS, *this, word, given);
}

// The class, the name, and perhaps as the last of more a scene
void Environment::AddNodeFromScript(Arguments in)
{
	// With two arguments no scene is named; with four, the fourth names it and the third is not
	// read. A name that is not found also gives null, and AddNode then chooses the scene itself.
	KRSceneContainer *scene = in.Count() > 2 ? m_pLevel->GetScene(in.Text(in.Count() - 1).c_str()) : nullptr;
	Node *node = AddNode(in.Text(0).c_str(), NameOrPending(in.Text(1)).c_str(), scene);
	if (!node)
		gCommander->Report(in.Text(0), "is no class of nodes");
	// Set even when it is null, so that the words which follow a failed addnode do not change the
	// node made before it.
	SetCurrentNode(node);
}

CommandHandler *Environment::GetFocusHandler()
{
	return gBaseApp ? gBaseApp->GetInputFocus() : nullptr;
}

CommandHandler *Environment::GetCameraHandler()
{
	return gCamera;
}

void Environment::BeginNode(const char *name)
{
	// Null is taken as an empty name, since a string cannot be built from a null pointer.
	m_sPendingNodeName = name ? name : "";
	m_pCurrentNode = nullptr; // a script that makes no node must not pass for the maker of the one before
}

// Gives null when the script has made no node. The node remains the current one, so words that
// come after the script still reach it.
Node *Environment::FinishNode(const char *script)
{
	Node *node = GetCurrentNode();
	if (node)
		node->SetNodeFile(script);
	return node;
}

// If no scene has this name, the node stays where it is.
void Environment::MoveToScene(Node &node, const char *scene)
{
	if (KRSceneContainer *found = m_pLevel->GetScene(scene))
		node.SetScene(found);
}
