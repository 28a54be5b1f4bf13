/*
 * Carries a pull of the trigger through to the shot and works out where that shot goes. Presses
 * and releases lead to the mounted gun, a blow, a reload or an attack, and an attack fires either
 * at once or later, when the animation calls for it. Grenades take a longer way, in which a shared
 * flag remembers that the trigger was let go before the pin was out. The direction comes from the
 * reticle for players and from a random cone for brains. That cone depends on accuracy, which
 * movement, turning and recoil wear down and which the update, made for each frame, builds up
 * again.
 */
#include "game/characters/SkinnedCharacterNode.h"

#include "engine/foundation/KRMath.h"
#include "engine/foundation/Random.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "engine/script/TimeManager.h"
#include "game/ai/HalvecsAI.h"
#include "game/ai/squads/Team.h"
#include "game/flow/HalvecsApp.h"
#include "game/flow/HalvecsViewPort.h"
#include "game/flow/campaign/GameData.h"
#include "game/screens/hud/GPSField.h"
#include "game/tactics/TacticCode.h"
#include "game/vehicles/GroundVehicleNode.h"
#include "game/weapons/WeaponNode.h"

#include <algorithm>

namespace
{
constexpr int32_t MUZZLE_FLASH_FRAMES = 2;
constexpr float WIDEST_CONE_DEGREES = 9; // to each side, at an accuracy of 0
// Recoil alone cannot push its factor below this, however long the burst.
constexpr float LEAST_RECOIL_ACCURACY = 0.3f;
constexpr float EASY_ACCURACY_BONUS = 0.15f;
constexpr float BEHIND_MUZZLE = 5;    // where a shot begins, so that it hits what the muzzle touches
constexpr float AHEAD_OF_PLAYER = 25; // where the second player's does: he rides along with the first

KRVECTOR3 StrayInCone(KRVECTOR3 axis, KRVECTOR3 side, KRVECTOR3 up, float accuracy)
{
	// At an accuracy of 0.5 the shot strays by up to 4.5 degrees; at 1 the angle is 0 and the axis
	// comes back unchanged. The three vectors must be perpendicular and of length 1 for the result
	// to have length 1.
	const float away = Radians((1 - accuracy) * WIDEST_CONE_DEGREES * RandomShare());
	const float around = 2 * PI * RandomShare();
	return axis * std::cos(away) + (side * std::cos(around) + up * std::sin(around)) * std::sin(away);
}
} // namespace

// ---- The trigger

// The player whom this mate rides along with while a second player has him, or null
SkinnedCharacterNode *SkinnedCharacterNode::GetFirstPlayer() const
{
	return gHalvecsApp->IsActiveSquadmate(this) ? gHalvecsApp->GetLocalPlayer() : nullptr;
}

bool SkinnedCharacterNode::CanFireWeapon() const
{
	const WeaponNode *weapon = GetEquippedWeapon();
	if (!weapon || !IsWeaponReady() || !weapon->CanFire())
		return false;
	const SkinnedCharacterNode *player = GetFirstPlayer();
	// A mate who rides along does not run himself, so the first player's sprint is what stops his
	// gun.
	return player ? !player->GetAnimState().IsSprinting() : m_AnimState.CanFire();
}

bool SkinnedCharacterNode::HasTriggerDown() const
{
	// A weapon in hand answers first; the seat's gun is asked only when there is none.
	if (const WeaponNode *weapon = GetEquippedWeapon())
		return weapon->IsFiring();
	const GroundVehicleNode *vehicle = GetMyVehicle();
	return vehicle && vehicle->IsFiring(m_nVehicleSeat);
}

void SkinnedCharacterNode::StartAttackPrimary(float pressed)
{
	// The vehicle comes before the test for readiness, which concerns the weapon he carries
	// himself.
	if (GroundVehicleNode *vehicle = GetMyVehicle())
		return SetMountedTrigger(*vehicle, pressed > 0);
	if (!IsWeaponReady())
		return;
	WeaponNode *weapon = GetEquippedWeapon();
	if (weapon && pressed > 0)
		PullTrigger(*weapon);
	else if (weapon)
		ReleaseTrigger(*weapon);
}

void SkinnedCharacterNode::SetMountedTrigger(GroundVehicleNode &vehicle, bool down)
{
	if (!down)
		return vehicle.ReleaseTrigger(m_nVehicleSeat);
	vehicle.PullTrigger(m_nVehicleSeat);
	if (HasTriggerDown()) // the vehicle may refuse
		m_Attack.m_nMuzzleFlashFrames = MUZZLE_FLASH_FRAMES;
}

void SkinnedCharacterNode::PullTrigger(WeaponNode &weapon)
{
	const bool strikes = weapon.GetRateOfFire() == ROF_SPECIAL;
	// A blow needs no ammunition. Brains reload by themselves, whereas a player without automatic
	// reloading goes on to pull the trigger of the empty weapon.
	if (!strikes && NeedsReload() && (GetAI() || m_Ammunition.m_bAutoReload))
	{
		ExecuteCommand(COMMAND_RELOAD);
		return;
	}
	// Someone who is carried skips his own checks. The weapon's trigger comes last because pulling
	// it changes the weapon, which must not happen if he may not fire.
	if ((!GetCarrier() && !CanFireWeapon()) || !weapon.PullTrigger(GetPhysicsSlot(), gTimeManager->GetGameTime()))
		return;

	if (strikes)
	{
		PlaySound("Male_Effort_Grunt");
		DoInputAnimStateDesired(REQUEST_MELEE);
	}
	else if (weapon.NeedsReadying())
	{
		// Cleared at the press, so that FinishReadying throws only if the trigger has been let go
		// since.
		m_Attack.m_bAttackStarted = false;
		DoInputAnimStateDesired(REQUEST_PULL_PIN);
		weapon.Ready();
	}
	else
		Attack(weapon);
}

// A grenade is thrown when the trigger is up and the pin is out, whichever comes last.
void SkinnedCharacterNode::ReleaseTrigger(WeaponNode &weapon)
{
	// A release without an accepted pull before it must not throw anything.
	if (weapon.NeedsReadying() && !weapon.IsFiring())
		return;
	const KRAbsoluteTime now = gTimeManager->GetGameTime();
	m_Attack.m_bAttackStarted = weapon.ReleaseTrigger(now);
	// Guns are finished here. For a grenade, true means that the release is noted but the pin is
	// still in, so FinishReadying throws it; false means that it can go now.
	if (!weapon.NeedsReadying() || m_Attack.m_bAttackStarted)
		return;
	if (Team *team = GetTeam())
		team->GetTakeDown().tGrenade = now;
	Attack(weapon);
}

void SkinnedCharacterNode::FinishReadying()
{
	WeaponNode *weapon = GetEquippedWeapon();
	if (!weapon)
		return;
	// Set before the attack, and cleared again by ThrowGrenade for the next one.
	weapon->SetReadied(true);
	if (m_Attack.m_bAttackStarted)
		Attack(*weapon);
}

bool SkinnedCharacterNode::FireAgain()
{
	WeaponNode *weapon = GetEquippedWeapon();
	// False tells the caller that no further shot was begun.
	if (!weapon || m_AnimState.IsSprinting())
		return false;
	Attack(*weapon);
	return true;
}

// A gun fires at once. A grenade leaves the hand when the animation says so.
void SkinnedCharacterNode::Attack(const WeaponNode &weapon)
{
	DoInputAnimStateDesired(REQUEST_FIRE);
	if (!weapon.AttacksOnce())
		AttackPrimary();
}

// ---- One shot

void SkinnedCharacterNode::AttackPrimary()
{
	// Looked up afresh, because the animation may get here well after the trigger was pulled and
	// the weapon may be gone by then.
	WeaponNode *weapon = GetEquippedWeapon();
	if (!weapon)
		return;
	if (m_pMesh)
		m_pMesh->Fire(GetNodeTime());
	if (weapon->IsGrenade())
		ThrowGrenade(*weapon);
	else
	{
		m_Attack.m_nMuzzleFlashFrames = MUZZLE_FLASH_FRAMES;
		weapon->Fire();
	}
}

void SkinnedCharacterNode::GiveHimselfAway()
{
	MakeTrackable();
	// Outside simulation, and for squad members, firing does not show on the radars.
	if (gGameData->GetDifficulty() == DIFFICULTY_SIMULATION && !(m_Identity.m_nCharacterFlags & CHARACTER_SQUAD))
		FlashOnRadars(*this, FLASH_ONCE);
}

void SkinnedCharacterNode::ThrowGrenade(WeaponNode &grenade)
{
	// Reading the flag also clears it, so it holds for one throw.
	if (std::exchange(m_Attack.m_bGrenadeThrown, false))
	{
		LoadGrenade(grenade); // he has not taken it up in the usual way
		grenade.RollNextShot();
	}
	if (GetAI() && IsLedByPlayer())
		Speak("warning_grenadeused");
	else if (IsPlayer())
		Speak(grenade.GetWeaponCode() == WEAPON_M8HC ? "react_smokepopped" : "react_firehole");

	// The shot has to leave before the reload is finished and the rifle taken up, as both change
	// what he holds.
	grenade.Fire();
	grenade.SetReadied(false);
	if (!std::exchange(m_Attack.m_bGrenadeRolled, false))
		FinishReload();
	// Anything but the secondary slot, including no weapon to return to, leads back to the primary
	// one.
	const bool toSecondary = FindSlot(m_Weapons.m_pWeaponToReequip.Get()) == SLOT_SECONDARY;
	StartEquipRifle(toSecondary ? SLOT_SECONDARY : SLOT_PRIMARY, 0, false);
}

void SkinnedCharacterNode::GetFiringData(FireData &shot, bool applyRecoil, WeaponNode *mountedGun)
{
	const WeaponNode *weapon = mountedGun ? mountedGun : GetEquippedWeapon();
	// The caller's data stays untouched when there is nothing to fire.
	if (!weapon)
		return;
	// Has a side effect: with applyRecoil, a straying shot lowers the recoil accuracy, so asking
	// twice would charge one shot double.
	const KRVECTOR3 direction = ChooseShotDirection(*weapon, applyRecoil);
	const FireModeData &mode = weapon->GetMode();

	// Who aims with his eyes shoots from them, so that he hits what he sees at any distance. Only the flash is at the
	// muzzle then.
	const SkinnedCharacterNode *eyes =
	    GetCameraType() == CAMERA_FIRST_PERSON || weapon->IsGrenade() ? this : GetFirstPlayer();
	shot.muzzleMatrix = eyes ? eyes->m_FirstPerson.GetAttachMatrix() : weapon->GetTransform();
	shot.muzzleMatrix.SetPos(TransformPoint(mode.vLaunchPoint, shot.muzzleMatrix));
	const KRVECTOR3 from = eyes ? eyes->m_FirstPerson.GetShootingPos() : shot.muzzleMatrix.GetPos();
	// One more unit is added below. From the muzzle a shot therefore starts 4 units behind, from
	// his own eyes 1 ahead, and from the first player's eyes 26 ahead.
	const float ahead = !eyes ? -BEHIND_MUZZLE : eyes != this ? AHEAD_OF_PLAYER : 0;

	shot.vTarget = {};
	shot.vLaunchPos = from + direction * (ahead + 1);
	// Of the mode's velocity only the speed is used; the direction has been chosen above.
	shot.vVelocity = direction * Length(mode.vVelocity);
	shot.pShooter = this;
	shot.dwSideMask = GetTeam() ? GetTeam()->GetSide() : 0;
	// Grenades leave the time alone, so throwing one does not hold up recovery from recoil.
	if (!weapon->IsGrenade())
		m_Attack.m_tLastShot = gTimeManager->GetGameTime();
}

KRVECTOR3 SkinnedCharacterNode::ChooseShotDirection(const WeaponNode &weapon, bool applyRecoil)
{
	const bool byBrain = GetAI() && GetAI()->IsActive();
	// Grenades and snipers keep an accuracy of 1 and, since RateShot is not called, pay nothing
	// for recoil.
	const bool strays = byBrain && !weapon.IsGrenade() && GetAI()->GetTacticType() != TACTIC_HALVEC_SNIPER;
	const float accuracy = strays ? m_Accuracy.RateShot(applyRecoil, GetTuning()) : 1;
	// The two matrices differ in layout: a barrel points along row 0, the eyes along row 1.
	const KRMATRIX &barrel = weapon.GetTransform(), &eye = GetFirstPersonMatrix();

	if (GetHealth() <= 0 || m_AnimState.IsTaunting())
		return barrel.GetRow(0);
	// A gun other than the one in his hands is mounted, so it shoots where its barrel points and
	// not where he looks.
	if (&weapon != GetEquippedWeapon())
		return StrayInCone(barrel.GetRow(0), barrel.GetRow(1), barrel.GetRow(2), accuracy);
	// Without an active brain the reticle decides. If there is no view to ask, the cone below is
	// used at an accuracy of 1, which is straight ahead.
	if (const std::optional<KRVECTOR3> aim = byBrain ? std::nullopt : GetReticleDirection())
		return *aim;
	return StrayInCone(eye.GetRow(1), -eye.GetRow(0), eye.GetRow(2), accuracy);
}

std::optional<KRVECTOR3> SkinnedCharacterNode::GetReticleDirection() const
{
	const SkinnedCharacterNode *firstPlayer = GetFirstPlayer();
	// A mate who rides along has no view of his own, so the first player's is used with the second
	// reticle. When zoomed, the middle of the screen counts instead.
	const HalvecsViewPort *view = gHalvecsApp->FindViewPort(firstPlayer ? firstPlayer : this);
	if (!view)
		return std::nullopt;
	const KRVECTOR2 reticle = m_Optics.IsZoomed() ? KRVECTOR2{0.5f, 0.5f} : view->GetReticlePos(firstPlayer != nullptr);
	return view->GetVectorFromScreenPoint(reticle.x, reticle.y).vDirection;
}

void SkinnedCharacterNode::AddRecoil(float kick, float lift)
{
	// In first person the view jumps at once, in addition to the input changed below. The wrap
	// keeps the yaw in range: 1 less a kick of 3 becomes 358.
	if (GetCameraType() == CAMERA_FIRST_PERSON)
		m_Facing.m_fYaw = Wrap360(m_Facing.m_fYaw - kick);
	m_Facing.m_fYawInput -= kick;
	m_Facing.m_fPitchInput += lift;
}

// ---- Accuracy. It spreads a brain's shots and opens the player's reticle; his own shots never stray.

float ShootingAccuracy::RateShot(bool applyRecoil, const CharacterTuning &tuning)
{
	const float steady = m_fAccuracy * m_fRecoilAccuracy * m_fInjuryAccuracy;
	if (!applyRecoil)
		return steady;
	const float lowered = std::max(m_fRecoilAccuracy - tuning.fAccuracyRecoilAffecter, LEAST_RECOIL_ACCURACY);
	// The exchange hands back the factor as it was before this kick, so the loss is felt from the
	// next shot on. From 0.35, a kick of 0.1 stops at 0.3.
	return steady * std::exchange(m_fRecoilAccuracy, lowered);
}

void ShootingAccuracy::NoteView(float yaw, float pitch, float costPerDegree)
{
	// The yaw is wrapped so that going from 359 to 1 counts as 2 degrees and not 358.
	const float turned = std::abs(Wrap180(yaw - m_fAccuracyLastYaw)) + std::abs(pitch - m_fAccuracyLastPitch);
	m_fAccuracy = std::max(m_fAccuracy - costPerDegree * turned, 0.0f);
	// The view is remembered on each call, even when nothing is lost. Skipping calls would charge
	// the whole turn made in between at once.
	m_fAccuracyLastYaw = yaw;
	m_fAccuracyLastPitch = pitch;
}

void SkinnedCharacterNode::AdjustShootingAccuracy()
{
	const CharacterTuning &tuning = GetTuning();
	const float seconds = GetFrameSeconds();
	float &accuracy = m_Accuracy.m_fAccuracy;

	if (m_AnimState.IsMoving())
		accuracy = std::max(accuracy - seconds, tuning.fAccuracyMovementCap);
	// Comes after the cap for movement, so that turning while he walks can take the accuracy below
	// it.
	m_Accuracy.NoteView(m_Facing.m_fYaw + m_Facing.m_fUpperBodyRotation, m_Facing.m_fPitch,
	                    tuning.fAccuracyLookSensitivity * seconds);
	if (!m_AnimState.IsMoving())
		accuracy = std::min(RecoverAccuracy(seconds), 1.0f);

	const float pause = (gTimeManager->GetGameTime() - m_Attack.m_tLastShot) / KRAbsoluteTime::FromSeconds(1);
	const float rate = GetAI() ? tuning.fAccuracyRecoverAI : tuning.fAccuracyRecoverPlayer;
	// Nothing comes back until the pause since the last shot exceeds the interval, so steady fire
	// keeps the factor down.
	if (pause > tuning.fAccuracyRecoilInterval)
		m_Accuracy.m_fRecoilAccuracy =
		    std::min(m_Accuracy.m_fRecoilAccuracy + rate * (pause - tuning.fAccuracyRecoilInterval), 1.0f);
}

// What his accuracy is after standing still for so long
float SkinnedCharacterNode::RecoverAccuracy(float seconds) const
{
	const WeaponNode *weapon = GetEquippedWeapon();
	if (!weapon)
		return m_Accuracy.m_fMaxWeaponAccuracy;
	// Sights and zoom give full accuracy at once, without any time to settle.
	if (m_Optics.IsZoomed() || weapon->IsSighted())
		return 1;

	const CharacterTuning &tuning = GetTuning();
	const float help = gGameData->GetDifficulty() == DIFFICULTY_RECRUIT ? EASY_ACCURACY_BONUS : 0;
	// A brain's limit comes from SetMaxWeaponAccuracy, a player's from the weapon, with help for
	// recruits.
	const float best = GetAI() ? m_Accuracy.m_fMaxWeaponAccuracy : weapon->GetMode().fPlayerMaxAccuracy + help;
	// The first stance that fits counts; bonuses do not add up.
	const float stance = m_AnimState.IsCrouched() ? tuning.fCrouchAccuracyBonus
	                     : IsSneaking()           ? tuning.fSneakAccuracyBonus
	                     : m_AnimState.IsProne()  ? tuning.fProneAccuracyBonus
	                                              : 0;
	const float rate = !GetAI() || IsOnPlayerSide() ? tuning.fAccuracyRecoverPlayer : tuning.fAccuracyRecoverAI;
	// The limit also works downwards. With 0.7 at best and a bonus of 0.1, an accuracy of 0.9
	// drops to 0.8 at once, for example when he leaves a better stance.
	return std::min(m_Accuracy.m_fAccuracy + seconds * rate, best + stance);
}

void SkinnedCharacterNode::SetupWeaponAccuracy(std::span<const float> modifiers, std::span<const uint32_t> weaponCodes)
{
	// The lists are paired by index, so the shorter one decides, and what exceeds the table is
	// ignored. Entries past the count keep their old values.
	const size_t count = std::min({modifiers.size(), weaponCodes.size(), ShootingAccuracy::MODIFIERS});
	std::copy_n(modifiers.begin(), count, m_Accuracy.m_afAccuracyMod.begin());
	std::copy_n(weaponCodes.begin(), count, m_Accuracy.m_anAccuracyWeaponCode.begin());
}

void SkinnedCharacterNode::SetMaxWeaponAccuracy()
{
	static constexpr float FRIEND_FACTORS[] = {0.8f, 1, 1.2f, 1}, UNTRAINED[] = {0.6f, 0.8f, 1}; // by difficulty
	const int32_t difficulty = gGameData->GetDifficulty();
	const WeaponNode *weapon = GetEquippedWeapon();
	// Empty hands count as the mounted gun while he is in a vehicle.
	const WeaponCode code = weapon ? weapon->GetWeaponCode() : IsInVehicle() ? WEAPON_MOUNTED : WEAPON_NONE;
	const auto &codes = m_Accuracy.m_anAccuracyWeaponCode;
	const size_t entry = std::ranges::find(codes, code) - codes.begin();

	// A code that is not listed gives an entry equal to the size and fails the test. A listed 0.5
	// becomes 0.6 for a friend at difficulty 2. Everyone else gets the untrained value, except in
	// simulation, where the limit stays as it was; that exception also protects the shorter table.
	if (!IsPlayer() && code != WEAPON_NONE && entry < codes.size())
		m_Accuracy.m_fMaxWeaponAccuracy =
		    m_Accuracy.m_afAccuracyMod[entry] * (IsOnPlayerSide() ? FRIEND_FACTORS[difficulty] : 1);
	else if (difficulty != DIFFICULTY_SIMULATION)
		m_Accuracy.m_fMaxWeaponAccuracy = UNTRAINED[difficulty];
}
