#include "game/flow/HalvecsApp.h"

#include "engine/foundation/KRMath.h"
#include "engine/foundation/KRScan.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/script/Commander.h"
#include "engine/script/Words.h"
#include "game/ai/AIManager.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/TacticCode.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/flow/HalvecsEnv.h"
#include "game/flow/HalvecsViewPort.h"
#include "game/screens/hud/GPSField.h"
#include "game/weapons/WeaponNode.h"
#include "platform/wii/WiimoteDevice.h"

#include <algorithm>

namespace
{
constexpr int32_t SECOND_PLAYERS_SLOT = 3;
constexpr int32_t LINE_RANDOM = 1, LINE_GOOD_TO_GO = 10;

constexpr int32_t FACTION_SIZE = 6; // teams
constexpr struct
{
	const char *name;
	uint32_t hostility;
} FACTIONS[] = {{"halvec", SIDE_ENEMY},
                {"northern", SIDE_PLAYER | SIDE_EASTERN_AND_MILITIA},
                {"eastern", SIDE_PLAYER | SIDE_NORTHERN_AND_RADICAL},
                {"radical", SIDE_PLAYER | SIDE_EASTERN_AND_MILITIA},
                {"militia", SIDE_PLAYER | SIDE_NORTHERN_AND_RADICAL},
                {"civilian", 0}};

void SetSeen(SkinnedCharacterNode &mate, bool seen)
{
	mate.SetNotRendered(!seen);
	mate.SetFlag(NODE_ANSWERS_SWEEPS, seen);
	for (const WeaponSlot slot : {SLOT_PRIMARY, SLOT_SECONDARY, SLOT_FRAG, SLOT_SMOKE})
		if (WeaponNode *weapon = mate.GetArms().GetWeapon(slot))
			weapon->SetNotRendered(!seen);
	if (WeaponNode *weapon = mate.GetArms().GetWeaponInHand())
		weapon->SetVisible(seen);
}

// The second player is only a reticle in the first one's view: his soldier leaves the field, and lets go of all that
// his brain has held there.
void HandToSecondPlayer(SkinnedCharacterNode &mate)
{
	mate.DetachFrom(); // also from a vehicle's seat
	mate.LetGoOfLadder();
	mate.UnselectCover();
	if (HalvecsAI *brain = mate.GetAI())
	{
		brain->ReleaseTrigger();
		brain->StopMovingToDestination();
		brain->SetFollowing(true);
		brain->ForceTactic(TACTIC_NONE); // the last one gives back the gun that it was bound for
		brain->Deactivate();
	}
	mate.SetNewAnimState(STATE_IDLE, 0);
	mate.SetFloating(true); // the first one may climb, and his own feet are nowhere
	mate.UnregisterPhysics();
	SetSeen(mate, false);
	mate.GetIdentity().m_nCharacterFlags |= CHARACTER_PLAYER;
	mate.GetTeam()->LeaveChoice(mate.GetTeamMember());
	gAIManager->RemoveNodeFromTargetLists(&mate); // or they would aim at where he rides
}

// He is beside the first player again, dead or alive. They come apart by themselves.
void ReturnToField(SkinnedCharacterNode &mate, const SkinnedCharacterNode *player)
{
	mate.GetIdentity().m_nCharacterFlags &= ~CHARACTER_PLAYER;
	SetSeen(mate, true);
	mate.SetFloating(false);
	mate.RegisterPhysics(OBJECT_CHARACTER);
	if (WeaponNode *weapon = mate.GetArms().GetEquippedWeapon())
		weapon->CeaseFire();
	if (player)
	{
		mate.SetScene(player->GetScene());
		mate.Drop(RotationZ(Radians(player->GetYaw())) * Translation(player->GetPlaceOnFoot()));
	}
	if (HalvecsAI *brain = mate.GetAI())
		brain->Activate();
}

void MakeMateSpeak(const HalvecsApp &app, int32_t line, int32_t slot = 1)
{
	if (const SkinnedCharacterNode *mate = app.GetLocalTeam().GetMember(slot))
		gCommander->AddEvent(StrFormat("%s.speak(%d)", mate->GetName(), line));
}

void ProtectPlayer(HalvecsApp &app, Arguments in)
{
	if (SkinnedCharacterNode *player = app.GetLocalPlayer())
		player->GetWounds().BeAGod(in.Boolean(0));
}

void SecondRemoteJoins(HalvecsApp &app, Arguments in)
{
	if (app.GetActiveSquadmate())
		app.SecondaryJoin(in.Boolean(0));
}

void SecondRemoteIsThere(HalvecsApp &app, Arguments in)
{
	if (!app.GetActiveSquadmate())
		return;
	if (!in.Boolean(0))
		app.SecondaryJoin(false);
	app.OfferSquadmate(in.Boolean(0));
}
} // namespace

// ---- Teams

void HalvecsApp::InitTeams()
{
	for (int32_t index = 0; index < TEAMS; ++index)
	{
		const auto &faction = FACTIONS[index / FACTION_SIZE];
		Team &team = m_aTeams[index];
		team.ClearTeam();
		team.Init(index, index == PLAYER_TEAM ? "halvec platoon" : faction.name + std::to_string(index % FACTION_SIZE));
		team.SetHostility(faction.hostility);
	}
	m_apPlayers = {};
	m_pActiveSquadmate = nullptr;
}

Team *HalvecsApp::GetTeamByID(uint32_t index) const
{
	return index < TEAMS ? &m_aTeams[index] : nullptr;
}

Team &HalvecsApp::GetLocalTeam() const
{
	return m_aTeams[PLAYER_TEAM];
}

Team *HalvecsApp::AddTeamMember(int32_t team, int32_t wantedSlot, SkinnedCharacterNode *character, int32_t *slot)
{
	Team *joined = GetTeamByID(team);
	*slot = joined ? joined->AddMember(character, wantedSlot) : Team::NO_SLOT;
	if (team == PLAYER_TEAM && *slot > 0 && m_pViewPort)
	{
		AddToRadars(*character, TRACK_SQUAD);
		GetViewPort()->SetTeamMemberHUDVisible(*slot);
	}
	if (team == PLAYER_TEAM && *slot == SECOND_PLAYERS_SLOT)
	{
		m_pActiveSquadmate = character;
		OfferSquadmate(true);
	}
	return *slot == Team::NO_SLOT ? nullptr : joined;
}

// ---- Players

int32_t HalvecsApp::AddPlayer(SkinnedCharacterNode *character, int32_t slot)
{
	if (slot == ANY_PLAYER_SLOT)
		slot = static_cast<int32_t>(std::ranges::find(m_apPlayers, nullptr, &Handle<SkinnedCharacterNode>::Get) -
		                            m_apPlayers.begin());
	if (slot < 0 || slot >= PLAYER_SLOTS)
		return -1;
	m_apPlayers[slot] = character;
	return slot;
}

void HalvecsApp::RemovePlayer(const SkinnedCharacterNode *character)
{
	for (Handle<SkinnedCharacterNode> &player : m_apPlayers)
		if (player.Get() == character)
			player = nullptr;
}

SkinnedCharacterNode *HalvecsApp::GetPlayerByID(int32_t slot) const
{
	return slot >= 0 && slot < PLAYER_SLOTS ? m_apPlayers[slot].Get() : nullptr;
}

void HalvecsApp::LookThroughPlayer()
{
	SkinnedCharacterNode *player = GetLocalTeam().GetMember(0);
	if (!player)
		return;
	SetViewPortFocusNode(*player);
	if (player->IsInVehicle())
		player->EnterMouseLookMode();
	else
		player->EnterFirstPersonMode();
	gCamera->JumpTo(player->GetTransform(), player->GetScene());
}

// ---- The second remote

bool HalvecsApp::IsActiveSquadmate(const SkinnedCharacterNode *character) const
{
	return character && character == GetActiveSquadmate() && gWiimoteDevice->m_bSecondJoined;
}

void HalvecsApp::SecondaryJoin(bool join)
{
	if (!m_pEnvironment->IsLevelActive())
		return;
	if (SkinnedCharacterNode *mate = GetActiveSquadmate(); mate && join)
		HandToSecondPlayer(*mate);
	else if (mate && mate->IsPlayer())
		ReturnToField(*mate, GetLocalPlayer());
	gWiimoteDevice->m_bSecondJoined = join;
	UpdateHUD();
}

void HalvecsApp::OfferSquadmate(bool offer)
{
	gWiimoteDevice->m_bSecondMayJoin = offer;
	UpdateHUD();
}

// Others find his body, and the corpsman carries it off.
void HalvecsApp::SquadmateDown()
{
	if (SkinnedCharacterNode *mate = GetActiveSquadmate(); mate && mate->IsPlayer())
		ReturnToField(*mate, GetLocalPlayer());
	m_pActiveSquadmate = nullptr;
	OfferSquadmate(false);
}

// ---- Scripts

std::optional<int32_t> HalvecsApp::RunTeamWord(const char *word, Arguments given)
{
	static constexpr Word<HalvecsApp> WORDS[] = {
	    {Whole("speakgoodtogo"), ANY, [](auto &app, Arguments) { MakeMateSpeak(app, LINE_GOOD_TO_GO); }},
	    {Whole("speakrandom"), ANY, [](auto &app, Arguments) { MakeMateSpeak(app, LINE_RANDOM); }},
	    {"speak", ANY,
	     [](auto &app, Arguments in) { MakeMateSpeak(app, in.Integer(0, LINE_RANDOM), in.Integer(1, 1)); }},
	    {"wgod", Exactly(1, REFUSE), CALL<ProtectPlayer>},
	    {"sjoin", Exactly(1, REFUSE), CALL<SecondRemoteJoins>},
	    {"spower", Exactly(1, REFUSE), CALL<SecondRemoteIsThere>},
	};
	return RunWord(WORDS, *this, word, given);
}
