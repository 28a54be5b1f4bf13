/*
 * Acts as a person at the controls: the actions press controls or turn the view through Hands, let
 * frames pass, and read the game's state to see whether it worked. Time passes in Step, which
 * Until and Pause repeat, and the larger actions are built on those. m_Held mirrors the controls
 * that are down. Many actions ask IsPlaying again at their end, because the map may be lost during
 * the frames that they let pass.
 */
#include "tests/playthrough/ScriptedPlayer.h"

#include "engine/foundation/Random.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/script/Commander.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/places/DoorwayNode.h"
#include "game/flow/campaign/Dossier.h"
#include "game/flow/campaign/GameData.h"
#include "platform/console/console.h"
#include "platform/console/vi.h"
#include "tests/playthrough/Route.h"

#include <algorithm>

namespace
{
constexpr float EYE_HEIGHT = 1.5f; // metres
constexpr float A_TOUCH = 0.05f;   // seconds

// The weapon menu never offers what he holds: the rifle takes its arm.
RadialMenu::Arm FindWeaponArm(WeaponSlot slot)
{
	return slot == SLOT_SMOKE ? RadialMenu::RIGHT : slot == SLOT_FRAG ? RadialMenu::DOWN : RadialMenu::UP;
}
} // namespace

ScriptedPlayer::ScriptedPlayer(Hands::Kind hands, uint32_t startPage) : Game(startPage), m_pHands(Hands::Make(hands)) {}

ScriptedPlayer::~ScriptedPlayer()
{
	LetGo(); // or the next test would find the keys down
	ConsoleWait();
	ConsoleReadInput();
}

bool ScriptedPlayer::Enter(const std::string &map, uint32_t seed, int32_t difficulty)
{
	gDossier->InitDossier();
	gDossier->SetProfileName("Tester");
	if (!gDossier->SaveDossier())
		return false;
	ConsoleClock::Advance(seed); // a new game draws its squad by the clock
	gCommander->ParseCommandLine(("app.loadscene(" + map + ")").c_str());
	gGameData->SetDifficulty(difficulty);
	Step();
	const bool entered = Until(IsPlaying, 1);
	// Seeded after the loading, so that the draws from here on do not depend on how many it made.
	KRSeedRand(seed);
	Pause(0.5f);
	return entered;
}

void ScriptedPlayer::Photograph(const std::string &file)
{
	// This only asks for the picture; the frame that Step makes is the one saved.
	VISaveNextFrame(file.c_str());
	Step();
}

// ---- What he knows

bool ScriptedPlayer::IsPlaying()
{
	// The pending mode counts as well, so a change that is asked for but not yet made ends play at
	// once. Self() dereferences the local player, so ask this before it.
	return gHalvecsApp->GetAppMode() == eHALVECS_PLAY && gHalvecsApp->GetPendingMode() == eHALVECS_PLAY &&
	       gSides->GetLocalPlayer() && !gGameData->HasMapFailed();
}

KRVECTOR3 ScriptedPlayer::Feet(const SkinnedCharacterNode &of)
{
	return of.GetFloatBoneWorldPos() / UNITS_PER_METRE;
}

std::vector<Node *> ScriptedPlayer::GetNodes()
{
	std::vector<Node *> nodes;
	for (const auto &scene : gEnvironment->GetLevel().GetScenes())
		scene->ForEachNode([&](Node &node) { nodes.push_back(&node); });
	return nodes;
}

std::vector<SkinnedCharacterNode *> ScriptedPlayer::GetPeople(Side side)
{
	std::vector<SkinnedCharacterNode *> people;
	for (int32_t index = 0; index < TEAMS; ++index)
		for (SkinnedCharacterNode *member : gSides->GetTeamByID(index)->GetMembers())
			if (member->GetTeam()->IsOn(side) && member->IsConscious() && member->IsVisible())
				people.push_back(member);
	return people;
}

// ---- Time

void ScriptedPlayer::Step()
{
	// The watchers see the finished frame. They must not add to the list, which would invalidate
	// the loop, nor call Step, which would call them again.
	app.MainLoop();
	m_pHands->EndFrame();
	for (const auto &watch : m_AfterFrame)
		watch();
}

// The condition may turn his head, so it is asked once a frame.
bool ScriptedPlayer::Until(const Condition &condition, float seconds)
{
	// Sixty frames make a second. The condition is asked before each frame and once after the
	// last: 0.5 s gives 30 frames and 31 questions, 0 s one question and no frame.
	for (int frames = ToSInt32(seconds * 60); !condition(); Step())
		if (frames-- == 0)
			return false;
	return true;
}

void ScriptedPlayer::Pause(float seconds)
{
	Until([] { return false; }, seconds);
}

// ---- His hands

void ScriptedPlayer::Hold(Control control, bool down)
{
	// Only changes reach the hands, so LetGo can run through every control, whatever is down.
	if (m_Held[size_t(control)] == down)
		return;
	m_Held[size_t(control)] = down;
	m_pHands->Hold(control, down);
}

void ScriptedPlayer::Tap(Control control, float thenSeconds)
{
	HoldFor(control, A_TOUCH);
	Pause(thenSeconds);
}

void ScriptedPlayer::HoldFor(Control control, float seconds)
{
	Hold(control, true);
	Pause(seconds);
	Hold(control, false);
	// Gives the release a frame of its own; without it, two taps with no pause between them could
	// look like one long press.
	Step();
}

bool ScriptedPlayer::HoldUntil(Control control, const Condition &until, float seconds)
{
	Hold(control, true);
	const bool done = Until(until, seconds);
	Hold(control, false);
	Pause(0.2f);
	return done;
}

void ScriptedPlayer::LetGo()
{
	for (size_t control = 0; control < m_Held.size(); ++control)
		Hold(Control(control), false);
}

// ---- Getting about

bool ScriptedPlayer::TurnTowards(KRVECTOR3 place, float tolerance)
{
	constexpr float COUNTS_PER_DEGREE = 8;
	if (!IsPlaying())
		return false;
	const KRVECTOR3 wanted = Normalized(place * UNITS_PER_METRE - gCamera->GetPos()), view = gCamera->GetViewVector();
	// Wrap180 takes the short way round: from 170 to -170 degrees the difference of 340 becomes
	// -20. Each call sends one movement for the error that is left and answers by the error before
	// that movement, so it is to be repeated frame by frame.
	const float right = Wrap180(GetYaw(view) - GetYaw(wanted)), down = Degrees(std::asin(view.z) - std::asin(wanted.z));
	m_pHands->Move(right * COUNTS_PER_DEGREE, down * COUNTS_PER_DEGREE);
	return std::abs(right) < tolerance && std::abs(down) < tolerance;
}

bool ScriptedPlayer::LookAt(KRVECTOR3 place)
{
	const bool there = Until([&] { return TurnTowards(place); }, 3);
	Pause(0.1f);
	return there && IsPlaying();
}

// The view looks only five times a second.
bool ScriptedPlayer::PointAt(KRVECTOR3 place)
{
	if (!LookAt(place))
		return false;
	Pause(0.2f);
	return true;
}

bool ScriptedPlayer::Use(KRVECTOR3 place)
{
	if (!LookAt(place))
		return false;
	Tap(Control::Use, 1);
	return IsPlaying();
}

bool ScriptedPlayer::WalkTo(float x, float y)
{
	if (!IsPlaying())
		return false;
	// At the height of his eyes, so that the view stays level. He steers anew in each frame, but
	// goes round nothing.
	const KRVECTOR3 goal = {x, y, Feet().z + EYE_HEIGHT};
	const auto isOver = [&]
	{
		TurnTowards(goal);
		return !IsPlaying() || GetDistanceTo(goal) < 0.3f;
	};
	return LookAt(goal) && HoldUntil(Control::Forward, isOver, 15) && IsPlaying();
}

bool ScriptedPlayer::Open(const char *doorway, KRVECTOR3 middle)
{
	const auto isOpen = [=] { return IsPlaying() && !FindHandler<DoorwayNode>(doorway)->IsShut(); };
	for (int tries = 0; tries < 3 && !isOpen(); ++tries) // whoever kneels before it is bound first
		if (!Use(middle))
			return false;
	return isOpen();
}

bool ScriptedPlayer::Climb(KRVECTOR3 rung, Control way)
{
	// Also true when the map is lost, which ends the climb early; the IsPlaying at the end tells
	// that from having left the ladder.
	const auto isOff = [] { return !IsPlaying() || !Self().m_pLadder; };
	const auto hasFreeHands = [] { return IsPlaying() && Self().GetArms().CanEquip(); };
	for (int tries = 0; tries < 5 && isOff() && Until(hasFreeHands, 5); ++tries) // a mate on the rungs hides them
		Use(rung);
	return !isOff() && HoldUntil(way, isOff, 15) && IsPlaying();
}

bool ScriptedPlayer::Take(WeaponSlot slot)
{
	if (!IsPlaying())
		return false;
	// Asking for the rifle with smoke in his hands flicks RIGHT, where the smoke would otherwise
	// stand; asking for smoke with the rifle in his hands flicks RIGHT, too.
	if (const WeaponSlot held = Self().GetArms().GetEquippedWeaponType(); held != slot)
		Choose(Control::Weapons, FindWeaponArm(slot == SLOT_PRIMARY ? held : slot));
	const auto isReady = [=] {
		return IsPlaying() && Self().GetArms().GetEquippedWeaponType() == slot &&
		       !Self().GetAnimState().IsTransitioning();
	};
	return Until(isReady, 4);
}

// ---- Orders

void ScriptedPlayer::Choose(Control menu, RadialMenu::Arm arm)
{
	constexpr float FLICK = 45; // counts
	Hold(menu, true);
	Pause(0.3f);
	// LEFT gives (-45, 0) and DOWN gives (0, 45). The menu must still be held while he flicks.
	m_pHands->Move(FLICK * float((arm == RadialMenu::RIGHT) - (arm == RadialMenu::LEFT)),
	               FLICK * float((arm == RadialMenu::DOWN) - (arm == RadialMenu::UP)));
	Pause(0.2f);
	Hold(menu, false);
	Pause(0.2f);
}

void ScriptedPlayer::Order(RadialMenu::Arm arm)
{
	Choose(Control::Orders, arm);
}

void ScriptedPlayer::Order(Control withOrdersHeld)
{
	Hold(Control::Orders, true);
	Pause(0.3f);
	Tap(withOrdersHeld);
	Hold(Control::Orders, false);
	Pause(0.2f);
}

void ScriptedPlayer::Motivate(const SkinnedCharacterNode &mate)
{
	if (PointAt(Lerp(mate.GetPos(), mate.GetHeadPos(), 0.5f) / UNITS_PER_METRE))
		Order(Control::Use);
}

// The key tells those who follow to hold, and the others to follow.
void ScriptedPlayer::Gather()
{
	const auto staysBehind = [](const SkinnedCharacterNode *mate)
	{ return mate->IsConscious() && mate->GetAI() && !mate->GetAI()->HasOrder(ORDER_FOLLOW); };
	// Asked again before each tap, so no key is pressed when all of them follow already. The
	// unconscious and those without an AI do not count.
	for (int taps = 0; taps < 2 && IsPlaying() && std::ranges::any_of(gSides->GetLocalTeam().GetMembers(), staysBehind);
	     ++taps)
		Tap(Control::FollowOrHold, 0.5f);
}

bool ScriptedPlayer::SendSquadIn(KRVECTOR3 from, KRVECTOR3 door)
{
	if (!Advance(from) || !Rest() || !PointAt(door))
		return false;
	Order(RadialMenu::UP);
	// Until, unlike HoldOut, does not let him shoot while he waits.
	if (!Until(IsTold("takedown_word"), 20))
		return false;
	Tap(Control::Use);
	return true;
}
