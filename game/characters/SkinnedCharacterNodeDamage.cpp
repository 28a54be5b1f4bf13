/*
 * Takes health from a character, gives it back, and carries out what follows from either. Damage
 * is scaled and subtracted, and the new health decides whether he is wounded or goes down; going
 * down ends in death or, for a mate of the player, in a state from which healing can raise him. A
 * rag doll may then take over from the animation, after which pushes act on its body. Getting up
 * again, by healing or by resurrection, runs through one shared reset that must drop the doll
 * before the living body is registered with physics. Kills and captures are booked here as well.
 */
#include "game/characters/SkinnedCharacterNode.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/effects/KRSFX.h"
#include "engine/foundation/KRMath.h"
#include "engine/foundation/Random.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/scene/cameras/CameraManager.h"
#include "engine/scene/cameras/DeathCameraNode.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/scene/nodes/LadderNode.h"
#include "engine/script/Commander.h"
#include "engine/script/TimeManager.h"
#include "engine/settings/KRLanguageStrings.h"
#include "game/ai/AIManager.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/TacticCode.h"
#include "game/ai/squads/Spawner.h"
#include "game/ai/squads/Team.h"
#include "game/characters/CharacterVoice.h"
#include "game/characters/player/PlayerOrders.h"
#include "game/flow/HalvecsApp.h"
#include "game/flow/HalvecsViewPort.h"
#include "game/flow/campaign/Dossier.h"
#include "game/flow/campaign/GameData.h"
#include "game/flow/campaign/Platoon.h"
#include "game/flow/campaign/Shot.h"
#include "game/screens/hud/GPSField.h"
#include "game/weapons/WeaponNode.h"
#include "game/weapons/projectiles/AmmunitionNode.h"
#include "platform/wii/WiimoteDevice.h"

#include <algorithm>

// At a health of 0 or less he goes down. A mate of the player's side then lies wounded until he is fetched or loses
// another 100; everybody else is dead at once.

namespace
{
// Reaching this value is enough: a fall from 35 to 20 cripples, a fall to 21 does not.
constexpr int32_t CRIPPLED_HEALTH = 20;
constexpr float CRIPPLED_ACCURACY = 0.4f;
constexpr KRAbsoluteTime FIRST_REGENERATION_STEP(100);
constexpr uint32_t FAIL_DELAY_MILLISECONDS = 5000;
constexpr int32_t TOO_FEW_TO_GO_ON = 2; // conscious members of the squad
constexpr float MATE_DOWN_SECONDS = 8;
constexpr float WEAPON_DROP_CHANCE = 0.5f;

void PlayDeathMusic(bool forLeader)
{
	static constexpr float FADE_SECONDS = 0.1f, VOLUME = 0.8f;
	gAudioManager->PlayMusic("mus_teammate_death", FADE_SECONDS, forLeader ? 9 : 8, VOLUME, 0);
}

bool IsBlast(uint32_t cause)
{
	return cause == DAMAGE_MISSILE || cause == DAMAGE_GRENADE || cause == DAMAGE_ROCKET;
}
} // namespace

// ---- Damage

void SkinnedCharacterNode::TakeDamage(float damage, uint32_t cause, KRVECTOR3 point, const KRVECTOR3 *impulse,
                                      int32_t bone, bool)
{
	// With neither attacker nor ammunition named, a rag doll needs an impulse, and also either a
	// squad led by the player or a blast as the cause.
	TakeDamage(damage, cause, point, impulse, bone, nullptr, nullptr);
}

void SkinnedCharacterNode::SetHealthLevel(int32_t level, uint32_t cause)
{
	// The wanted level is turned into a difference, so a change made by script has the same
	// consequences as a hit. From 70, a level of 50 means 20 damage, while a level of 90 means -20
	// and therefore healing. The subtraction is done in 64 bits so that extreme levels cannot
	// overflow.
	TakeDamage(static_cast<float>(int64_t{GetHealth()} - level), cause, GetPos(), nullptr, Attachment::NO_BONE, false);
}

void SkinnedCharacterNode::TakeDamage(float damage, uint32_t cause, KRVECTOR3 point, const KRVECTOR3 *impulse,
                                      int32_t bone, SkinnedCharacterNode *attacker, AmmunitionNode *ammunition)
{
	// Negative damage is healing. It branches off before the time of the last damage is noted and
	// before the test for gods, so gods can be healed too.
	if (damage < 0)
		return Heal(-damage);
	// Noted before gods are let off, so a hit without effect still counts as the latest one.
	m_Health.m_tLastDamage = GetNodeTime();
	if (IsAGod())
		return;

	if (!IsDead())
	{
		// The impulse points the way the blow travels, so its negative points back to where it
		// came from.
		if (cause == DAMAGE_MELEE && impulse && m_bFocused)
			IndicateDamageEffect(-*impulse, true);
		// Must be read before health is lost. It tells the hit that fells him from later hits on a
		// man already lying down, for which GoDown runs again.
		const bool wasConscious = GetHealth() > 0;
		LoseHealth(ScaleDamage(damage, cause));
		if (GetHealth() <= 0)
			GoDown(point, attacker, wasConscious);
		else if (damage > 0)
			BeWounded(point);

		// Rag dolls are dear, so they are kept for what the player is likely to see.
		const bool felled = wasConscious && GetHealth() <= 0;
		if (felled && ammunition)
			ammunition->SetMadeTheKill(true);
		// Comes after GoDown, because RagDoll replaces the dying animation requested there with
		// the dead state.
		if (felled && (impulse || ammunition) &&
		    ((attacker && attacker->IsPlayer()) || IsLedByPlayer() || IsBlast(cause)))
			RagDoll(true);
	}
	// Stands outside the test for the dead so that corpses can still be knocked about. It also has
	// to follow RagDoll, which registers the doll that a killing shot pushes.
	if (impulse)
		PushRagDoll(*impulse, bone);
}

void SkinnedCharacterNode::Heal(float amount)
{
	// The dead cannot be healed; Resurrect sets their health directly instead.
	if (IsDead())
		return;
	const bool wasDown = !IsConscious();
	// Fractions of the amount are dropped towards zero: 12.7 added to 40 gives 52.
	m_Health.m_nHealth = ToSInt32(static_cast<float>(GetHealth()) + std::trunc(amount));
	// Getting up happens once, on crossing back into consciousness. Healing a man who is still
	// down, or one who never fell, changes his number and nothing else.
	if (wasDown && IsConscious())
		Recover();
}

float SkinnedCharacterNode::ScaleDamage(float damage, uint32_t cause) const
{
	// For a friend at difficulty 0, a blow of 40 becomes 20. If its cause ranks above melee,
	// chance then makes that 18 to 22. Melee takes the friend's factor but no chance, and causes
	// ranked below it skip both.
	static constexpr float FRIEND_FACTORS[] = {0.5f, 1, 1.5f, 1}; // by difficulty
	if (cause >= DAMAGE_MELEE && IsOnPlayerSide())
		damage *= FRIEND_FACTORS[gGameData->GetDifficulty()];
	if (cause > DAMAGE_MELEE)
		damage *= RandomBetween(0.9f, 1.1f);
	return cause == DAMAGE_GRENADE ? damage * m_Identity.GetBodyArmorFactor() : damage;
}

void SkinnedCharacterNode::DelayRegeneration()
{
	// The time is counted from now, so each call pushes regeneration back by the full delay again.
	m_Health.m_tHealthRegen = gTimeManager->GetGameTime() + KRAbsoluteTime::FromSeconds(m_Health.m_fHealthRegenDelay) +
	                          FIRST_REGENERATION_STEP;
}

void SkinnedCharacterNode::SetCarriedHealth(int32_t health)
{
	// Health is set without passing through TakeDamage, so neither GoDown nor Recover follows,
	// whatever the number is.
	m_Health.m_nHealth = health;
	DelayRegeneration();
}

void SkinnedCharacterNode::LoseHealth(float damage)
{
	// Widened to 64 bits so that enormous damage cannot wrap round to good health before it is
	// clamped to DEAD_HEALTH.
	const int64_t left = int64_t{GetHealth()} - ToSInt32(damage);
	m_Health.m_nHealth = static_cast<int32_t>(std::max<int64_t>(left, DEAD_HEALTH));
	// A hit that goes past the limit needs no regeneration time and gives no rumble. Landing
	// exactly on DEAD_HEALTH still goes on.
	if (left < DEAD_HEALTH)
		return;
	DelayRegeneration();
	if (IsPlayer() && gWiimoteDevice)
		gWiimoteDevice->Rumble(damage / FULL_HEALTH);
}

void SkinnedCharacterNode::BeWounded(KRVECTOR3 point)
{
	// The player is never slowed by wounds, and his side is spared except in simulation, where
	// mates are crippled like enemies.
	const bool bearsIt = IsPlayer() || (IsOnPlayerSide() && gGameData->GetDifficulty() != DIFFICULTY_SIMULATION);
	if (GetHealth() <= CRIPPLED_HEALTH && !bearsIt)
	{
		SetMaxMove(MAX_MOVE_WOUNDED);
		// RateShot multiplies this in, so a steady 0.8 falls to 0.32 while recoil costs nothing.
		m_Arms.GetAccuracy().m_fInjuryAccuracy = CRIPPLED_ACCURACY;
	}
	if (!IsSeenFromInside())
		StartEffect(m_pBloodEffect, point);
}

// The player's side bleeds in silence.
void SkinnedCharacterNode::StartEffect(const EffectRef &effect, KRVECTOR3 point)
{
	// The effect takes its orientation from the character but its place from the point that was
	// hit.
	KRMATRIX place = GetTransform();
	place.SetPos(point);
	if (effect && GetScene())
		effect->Start(place, GetScene(), true, nullptr, Attachment::NO_BONE,
		              IsOnPlayerSide() ? ~SFX_SOUNDS : SFX_EVERYTHING);
}

// ---- Going down

void SkinnedCharacterNode::GoDown(KRVECTOR3 point, SkinnedCharacterNode *attacker, bool wasConscious)
{
	// This assignment decides the branch below, where the fallen count either as dead or as
	// critical. A mate who was already down is not reported a second time, though each new hit
	// brings him through here.
	if (!IsOnPlayerSide() || IsPlayer())
		m_Health.m_nHealth = DEAD_HEALTH;
	else if (wasConscious && IsInPlayerTeam())
		ReportMateDown();

	if (IsDead())
		HandleDeath(attacker);
	else if (IsInPlayerTeam())
		gGameData->GetPlatoon().SetCriticalHalvecByID(GetTeamMember());
	if (gHalvecsApp->GetActiveSquadmate() == this)
		gHalvecsApp->SquadmateDown();

	// He has to be off the ladder or seat, and the side he falls to has to be chosen, before the
	// dying animation is requested.
	LetGo();
	ChooseSideToFall();
	DoInputAnimStateDesired(REQUEST_DIE);
	if (!IsOnPlayerSide())
		StartEffect(m_pDeathEffect, point);
	// Squad members drop their weapon without fail, others about half the time. For the dead,
	// HandleDeath has already saved the weapon states, so Resurrect can bring them back after the
	// drop.
	if (m_Arms.GetEquippedWeapon() && (IsInPlayerTeam() || RandomShare() < WEAPON_DROP_CHANCE))
		m_Arms.DropWeaponOnDeath();
	if (HalvecsViewPort *view = gHalvecsApp->FindViewPort(this))
		view->RemoveRadialMenu();
}

void SkinnedCharacterNode::ReportMateDown()
{
	FlashOnRadars(*this, FLASH_REPEATEDLY);
	// He is already down when the conscious are counted. In a squad of four the first loss leaves
	// three and shows a hint; the second leaves two and fails the map. Testing for equality keeps
	// later losses from failing it again here.
	if (GetTeam()->GetNumMembersConscious() == TOO_FEW_TO_GO_ON)
	{
		gGameData->FailMap(FAIL_TEAM_DEAD, FAIL_DELAY_MILLISECONDS);
		GameData::PlayOfficerLine("gpf_team");
	}
	else if (const PlatoonMember *listed = gGameData->GetPlatoon().GetRealName(GetName()))
		gHalvecsApp->SetGameHintText(0, TranslateWith("mate_down", listed->displayName).c_str(), MATE_DOWN_SECONDS);
}

// Of his words, his ladder and his seat
void SkinnedCharacterNode::LetGo()
{
	SetTimeScale(1);
	m_pVoice->StopVoice();
	// He may be on one ladder while another is pending, so both have to forget him. Either pointer
	// can be null.
	for (LadderNode *ladder : {m_pLadder.Get(), m_pLadderPending.Get()})
		if (ladder)
			ladder->CharacterGetsOff(this);
	if (GetCarrier())
		DetachFrom(false);
}

void SkinnedCharacterNode::ChooseSideToFall()
{
	static constexpr float ROOM_TO_FALL = 40;
	// The sweep covers 40 units to each side of him.
	const KRVECTOR3 left = GetTransform().GetRow(0) * ROOM_TO_FALL;
	const auto hasWall = [this](KRVECTOR3 side) {
		return GetScene() && GetScene()->SphereIntersectsTerrain({GetPos(), side, 0, SWEEP_SHOOTABLE});
	};
	// A wall on the first side picks variant 0, even if there is one on the other side too; a wall
	// on the second side alone picks 1. With room on both sides the variant stays as it was.
	if (hasWall(left))
		m_AnimState.SetDeathVariant(0);
	else if (hasWall(-left))
		m_AnimState.SetDeathVariant(1);
}

void SkinnedCharacterNode::HandleDeath(SkinnedCharacterNode *killer)
{
	// Must happen while he still holds his weapon, since GoDown may make him drop it right after
	// this returns.
	m_Arms.SaveWeaponStates();
	// The input is a toggle, so without the test it would switch night vision on for those who had
	// it off.
	if (m_Optics.IsNightVisionOn())
		m_Optics.InputToggleNightVision();
	m_nOverrideAnimation = SkinnedMultiMesh::NONE;

	// The test for null matters: if neither team existed, two null pointers would compare equal
	// and a stranger would be treated as one of the squad.
	if (const Team *team = GetTeam(); team && team == gHalvecsApp->GetTeamByID(PLAYER_TEAM))
	{
		const bool isLeader = team->GetLeader() == this;
		PlayDeathMusic(isLeader);
		gGameData->GetPlatoon().KillHalvecByID(GetTeamMember());
		if (isLeader)
			HandlePlayerDeath(killer);
	}
	if (m_pPlayerOrders)
		m_pPlayerOrders->CancelStrike();
	LeaveTheFight();
	gGameData->IncrementDeathCount(AsCombatant());
}

void SkinnedCharacterNode::HandlePlayerDeath(SkinnedCharacterNode *killer)
{
	SetCameraType(CAMERA_DEATH);
	if (HalvecsViewPort *view = gHalvecsApp->GetViewPort())
	{
		// The switch has to come first, because the camera asked for below is the one the view
		// holds afterwards. If that is some other kind, the cast gives null and the scene is
		// skipped.
		gCameraManager->SwitchCameras(gCameraManager->GetViewIndex(view), CAMERA_DEATH, this);
		if (auto *camera = dynamic_cast<DeathCameraNode *>(view->GetCamera()))
			camera->ShowDeath(*this, killer);
	}
	if (killer && killer->GetAI()) // he stands still for the camera
	{
		// Stopping the brain is not enough, as move inputs it has already given would still be
		// held.
		killer->GetAI()->Deactivate();
		killer->ReleaseMoveInputs();
	}
	if (gGameData->IsHardcore())
	{
		if (!gGameData->HasMapFailed()) // or the line that brings the dialog would go too, and never be queued again
			gCommander->ClearEventQueue();
		// Set before saving, so that the saved game records the death.
		gGameData->SetHardDead();
		gDossier->SaveGame();
	}
	// Comes after the check of HasMapFailed, which has to see whether the map had failed before
	// this death.
	gGameData->FailMap(FAIL_PLAYER_DEAD, FAIL_DELAY_MILLISECONDS);
	GameData::PlayOfficerLine("gpf_playerdeath");
}

// Dead or a prisoner
void SkinnedCharacterNode::LeaveTheFight()
{
	// Despite its name the time is also stamped for the dead, since HandleDeath and DoRestrained
	// share this path.
	m_Health.m_tRestrained = gTimeManager->GetGameTime();
	if (Spawner *spawner = GetSpawner())
		spawner->SpawnDied(this);
}

// ---- The body

bool SkinnedCharacterNode::RagDoll(bool active)
{
	// The result is true when a doll has just been made active. Switching one off returns false
	// even if that worked.
	if (IsAGod() || !m_pMesh)
		return false;
	int32_t &doll = m_Death.m_nRagDoll;
	// The doll is registered on first use and its slot kept, so later calls switch the same doll
	// on or off.
	if (doll == NO_SLOT)
		doll = gPhysicsManager->RegisterRagDoll(GetPhysicsSlot(), m_pMesh->GetBones(), active);
	if (!gPhysicsManager->SetRagDollActive(doll, active) || !active)
		return false;

	// The fall's animation would end with "dead", and stop the doll in mid-air.
	SetNewAnimState(STATE_DEAD);
	RefreshAnimState();
	// The upper and lower body are animated separately, so both have to be set.
	for (const bool upper : {true, false})
		m_pMesh->SetAnimationSlot(0, GetNodeTime(), 0, upper);
	m_Death.m_bRagDollActive = true;
	return true;
}

void SkinnedCharacterNode::PushRagDoll(KRVECTOR3 force, int32_t bone)
{
	// Pushing also wakes a doll that had been switched off. If none can be activated, the force is
	// dropped.
	if (!gPhysicsManager->SetRagDollActive(m_Death.m_nRagDoll, true))
		return;
	if (bone == Attachment::NO_BONE)
		gPhysicsManager->AddForceToConstrainedBody(m_Death.m_nRagDoll, force);
	else
		gPhysicsManager->AddForceToBone(force, *this, bone);
}

KRVECTOR3 SkinnedCharacterNode::CalcRagdollForce(const ShockWaveInfo &blast, float distance)
{
	static constexpr float OUTWARDS = 7300, UPWARDS = 14500;
	// Beyond the range the square below would grow again: at twice the range it is back to full
	// strength. Leaving here also avoids dividing by a range of 0.
	if (distance >= blast.fRange)
		return {};
	// Halfway out, a quarter of the force is left. A blast force of 1 then gives 1825 outwards and
	// 3625 upwards, so bodies are thrown up more than away.
	const float strength = Square(1 - distance / blast.fRange) * blast.fForce;
	return (Flat(blast.vDirection) * OUTWARDS + WORLD_UP * UPWARDS) * strength;
}

void SkinnedCharacterNode::ApplyExplosionForce(const ShockWaveInfo &blast, float distance)
{
	PushRagDoll(CalcRagdollForce(blast, distance), Attachment::NO_BONE);
}

void SkinnedCharacterNode::DoneDying()
{
	if (WeaponNode *weapon = m_Arms.GetEquippedWeapon())
		weapon->CeaseFire();
	if (m_pMesh)
		m_pMesh->SetAnimating(false);
	UnregisterPhysics(); // and with that his doll
	// The old number must not outlive the doll. With NO_SLOT here, a later RagDoll registers a new
	// one.
	m_Death.m_nRagDoll = NO_SLOT;
}

// ---- A new life

// A corpsman only keeps a mate from dying. Whom a script heals further goes on with what he still carries.
void SkinnedCharacterNode::Recover()
{
	// Runs before the last weapon is chosen, because it resets the state of his arms through
	// BeginNewLife.
	GetBackOnFeet();
	DelayRegeneration();
	m_Arms.SetLastWeapon(m_Arms.GetPrimaryWeapon() ? m_Arms.GetPrimaryWeapon() : m_Arms.GetSecondaryWeapon());
	FlashOnRadars(*this, FLASH_STEADY);
	// Takes back the mark that GoDown set in the platoon when he fell.
	if (PlatoonMember *listed = IsInPlayerTeam() ? gGameData->GetHalvecFromPlatoon(GetTeamMember()) : nullptr)
		listed->critical = false;
}

void SkinnedCharacterNode::Resurrect()
{
	// Set directly because Heal refuses the dead. The accuracy and movement limits left by
	// BeWounded are overwritten along with it.
	m_Health.m_nHealth = FULL_HEALTH;
	m_Arms.GetAccuracy().m_fInjuryAccuracy = 1;
	m_Arms.DeleteWeapons();
	SetMaxMove(0);
	SetVisibleDistance(0);
	m_Visibility.m_bHiddenByTakeDown = false;

	// He needs his scene before GetBackOnFeet moves him and registers his body.
	if (gCamera)
		SetScene(gCamera->GetScene());
	GetBackOnFeet();
	RejoinTeam();
	// Brings back what HandleDeath saved. It has to come last, as DeleteWeapons above has emptied
	// his hands.
	m_Arms.RestoreWeaponStates();
}

// At once, and with empty hands
void SkinnedCharacterNode::GetBackOnFeet()
{
	static constexpr float LIFT = 46, FLOOR_TRACK_SECONDS = 20;
	gPhysicsManager->UnregisterRagDoll(GetPhysicsSlot(), NO_SLOT);
	m_Death.m_nRagDoll = NO_SLOT;
	m_Death.m_bRagDollActive = false;
	m_Flinch = {};
	m_Arms.BeginNewLife();

	ResetRefreshCount();
	if (m_pMesh)
		m_pMesh->SetAnimating(true);
	SetNewAnimState(STATE_IDLE, 0);
	SetLowerBodyRotation(0);
	m_Facing.m_fYawInput = m_Facing.m_fPitchInput = m_Facing.m_fPitch = 0;

	// Fields not named in the braces go back to their defaults, so nothing of his old footing
	// survives.
	m_Footing = {.m_fFloorTrackTime = FLOOR_TRACK_SECONDS};
	// He is raised before his body is registered, so physics takes him up at the new height and
	// not where he lay.
	Move({0, 0, LIFT});
	RegisterPhysics(OBJECT_CHARACTER);
}

void SkinnedCharacterNode::RejoinTeam()
{
	if (IsInPlayerTeam() && GetTeamMember() > 0)
		AddToRadars(*this, TRACK_SQUAD);
	if (IsInPlayerTeam())
	{
		// Member 0 leads and gets no brain here; the other members do. The brain is asked for
		// again below, so a newly made one receives its tactic too.
		if (GetTeamMember() == 0)
			GetTeam()->AppointNewLeader(GetLastUpdateTime(), 0);
		else
			gAIManager->CreateAIForCharacter(*this);
	}
	if (HalvecsAI *brain = GetAI())
		brain->ForceTactic(IsInPlayerTeam() ? TACTIC_HOLD : TACTIC_CAUTIOUS);
}

// ---- Kills and captures

Combatant SkinnedCharacterNode::AsCombatant() const
{
	// The order counts. Squad members are picked out before the wider player's side, and civilians
	// before friends, so each man gets the narrowest side that fits.
	const Combatant::Side side = IsInPlayerTeam()                              ? Combatant::SQUAD
	                             : GetTeam() && GetTeam()->IsOn(SIDE_CIVILIAN) ? Combatant::CIVILIAN
	                             : IsOnPlayerSide()                            ? Combatant::FRIEND
	                                                                           : Combatant::ENEMY;
	return {GetName(), side, GetTeamMember(), IsHumanPlayer()};
}

void SkinnedCharacterNode::ScoredAKill(KRAbsoluteTime when)
{
	if (!IsInPlayerTeam())
		return;
	static constexpr const char *PRAISE[] = {"shotlc", "shotc", "shots"}; // from the lance corporal on
	const PlatoonMember *member = gGameData->GetHalvecFromPlatoon(GetTeamMember());
	// A member who is not listed in the platoon is given the human player's rank.
	const int32_t rank = member ? member->rank : gGameData->GetPlayerStats(HUMAN_PLAYER).rank;

	const int32_t kills = ++m_Streak.m_nKillCount;
	// The third kill is praised by rank, and the bounds on the rank also keep the index within the
	// three lines: a lance corporal gets "shotlc". At other ranks the third kill passes in
	// silence.
	if (kills == 1)
		m_Streak.m_tKillStreakStart = when;
	else if (kills == 3 && rank >= RANK_LANCE_CORPORAL && rank <= RANK_SERGEANT)
		LetNearestMateSay(PRAISE[rank - RANK_LANCE_CORPORAL]);
	else if (kills == 5)
		LetNearestMateSay("steady");
	else if (kills == 11)
		LetNearestMateSay("ambient_random");
}

void SkinnedCharacterNode::DoRestrained(SkinnedCharacterNode *restrainer)
{
	// Read before the request below can change the state, so that securing a man twice does not
	// count him as two captures.
	const bool wasFree = !m_AnimState.IsRestrained();
	if (wasFree)
		DoInputAnimStateDesired(REQUEST_BE_SECURED);
	if (HalvecsAI *brain = GetAI())
		brain->Restrain();
	LeaveTheFight();
	AddToRadars(*this, TRACK_NEUTRAL);

	const int32_t captor = restrainer ? restrainer->GetTeamMember() : NO_PLAYER;
	if (m_Identity.HasHvtNumber())
		ReportCapturedHVT(captor);
	else if (captor != NO_PLAYER && wasFree && !IsDead())
		gGameData->CaptureOpfor(captor, GetName(), m_Identity.m_nSurrenderPoints);
}

void SkinnedCharacterNode::ReportCapturedHVT(int32_t captor)
{
	static constexpr const char *WARNINGS[] = {"warning_tarvo", "warning_orlis", "warning_besk", "warning_drenn",
	                                           "warning_yurko"};
	const int32_t hvt = m_Identity.m_nHVT;
	// The flag is set only when there is a captor, because the test stops at NO_PLAYER. Without
	// one the capture stays open for a player to earn later, but it is credited once.
	if (captor != NO_PLAYER && !std::exchange(m_Death.m_bRestrained, true))
		gGameData->CaptureHVT(hvt, captor, GetName(), m_Identity.m_nSurrenderPoints);
	if (Team *team = GetTeam())
		team->HandleAffecter("hvtc");
	// The cast turns a negative number into a huge one, so a single comparison keeps out both -1
	// and 5.
	if (static_cast<size_t>(hvt) < std::size(WARNINGS))
		LetNearestMateSay(WARNINGS[hvt]);
}
