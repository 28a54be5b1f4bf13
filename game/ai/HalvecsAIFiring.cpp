/*
 * Weighs the enemies in his target list, aims at the one who weighs most, and picks weapon and
 * firing pace to suit. ChooseAimTarget hands a new slot to TakeAim, which sets the first-shot
 * delay and has ChooseROF store a pace in m_Gunnery. AttackAimTarget then goes on from call to
 * call: it chooses a weapon, strikes, reloads or works the trigger by that pace. Shots, bursts and
 * blows share one clock, m_tNextShot, so each holds back the others. The trigger stays down until
 * it is released. AttackAimTarget does not ask DecideAttackAimTarget or MustSpareFriend, so
 * whoever calls it has to.
 */
#include "game/ai/HalvecsAI.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/foundation/Random.h"
#include "engine/scene/level/Environment.h"
#include "game/ai/Bearings.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/characters/TeamMembers.h"
#include "game/tactics/TacticSurrender.h"
#include "game/vehicles/GroundVehicleNode.h"
#include "game/weapons/AmmoManager.h"
#include "game/weapons/WeaponFamily.h"
#include "game/weapons/WeaponNode.h"

#include <cassert>

// His tactic decides when he may fight. Here he decides at whom, with what, and how he works the trigger.

namespace
{
// Surities
constexpr float WORTH_AIMING_AT = 0.05f;
// With a former target at ENGAGED or above he counts as already fighting, and changing to another
// is not called out.
constexpr float ENGAGED = 0.5f, WORTH_CALLING_OUT = 0.85f;
constexpr float WORTH_A_ROCKET = 0.7f, JUST_GONE = 0.78f, WORTH_A_BLOW = 0.97f, IN_SIGHT = 0.975f;

// A target's weight is the danger that he is, times these factors.
constexpr float DANGER_UNARMED = 0.3f, DANGER_IN_VEHICLE = 10, DANGER_IN_VEHICLE_FOR_ROCKET = 20;
constexpr float WHEN_SPARED = 0.001f, WHEN_FLEEING = 0.01f, WHEN_AIMING_ELSEWHERE = 0.75f, WHEN_OUT_OF_VIEW = 0.2f;
constexpr float WHEN_TRACKED = 5, WHEN_KNOWN = 2, WHEN_FORGOTTEN = 0.01f;
constexpr float USUAL_DISTANCE = 200; // at which the distance changes nothing
// Stands in for danger, mercy and distance together when the distance is not above zero, which
// would otherwise be divided by.
constexpr float WEIGHT_WITHOUT_DISTANCE = 0.001f;
// If the present target weighs 10, another must weigh more than 15. Without it he would swing to
// and fro between two of nearly equal weight, and each change would start the first-shot delay
// again.
constexpr float STUBBORNNESS = 1.5f; // so much more must another weigh than the one whom he aims at

// In seconds: a discipline of 0 waits 0.25, a discipline of 1 waits 0.75.
constexpr float FIRST_SHOT_DELAY = 0.25f, FIRST_SHOT_DELAY_BY_DISCIPLINE = 0.5f;
constexpr float MATE_CALLS_OUT = 0.5f, ENEMY_CALLS_OUT = 0.15f;       // chances
constexpr float SPARES_THE_BEATEN = 0.3f, SPARES_THE_COWERING = 0.4f; // from this discipline on
constexpr float BLOCKED_AT_MUZZLE = 20, DISTANT_COVER = 400;          // lengths of his line of sight

// A length, not an angle: IsAimOnTarget divides it by the distance.
constexpr float AIM_TOLERANCE = 40;     // at the target
constexpr float DRIVER_TOLERANCE = 120; // anywhere on his vehicle will do
constexpr float ROCKET_RADIUS = 5;
constexpr float ROCKET_SAFE_DISTANCE = 400;
constexpr float ROCKET_OVERSHOOT = 1.5f; // its flight is tried so much farther than to the target
constexpr float ROCKET_MARGIN = 0.3f;    // of that flight

constexpr AITuning::Duration MELEE_PAUSE = {1.8f, 1};
constexpr AITuning::Duration RELOAD_DELAY = {0.75f, 0.75f}; // until he notices

// Goes by what is in his hands at this moment, so the answer changes when he changes weapons; with
// empty hands it is false.
bool IsRocketeer(const SkinnedCharacterNode &character)
{
	const WeaponNode *weapon = character.GetArms().GetEquippedWeapon();
	return weapon && weapon->IsFor(WeaponRole::ROCKETEER);
}

bool IsOfClass(const WeaponNode *weapon, NodeClassMask kind)
{
	return weapon && weapon->IsNodeOfType(kind);
}

// What he could do to somebody with that weapon in hand, or none.
float GetDanger(const SkinnedCharacterNode &enemy, const SkinnedCharacterNode &me)
{
	// A weapon in hand is looked at first, so an armed man in a vehicle counts by his weapon and
	// not by the vehicle.
	if (const WeaponNode *weapon = enemy.GetArms().GetEquippedWeapon())
		return weapon->GetDamageRate();
	if (enemy.IsInVehicle())
		return IsRocketeer(me) ? DANGER_IN_VEHICLE_FOR_ROCKET : DANGER_IN_VEHICLE;
	return DANGER_UNARMED;
}

// Those who have given up or run, and those who are wanted alive, come last.
float GetMercy(const SkinnedCharacterNode &enemy, uint32_t tactic)
{
	// The factors multiply: one with an m_nHVT other than -1 who also flees keeps 0.001 * 0.01 of
	// his danger. The cast below relies on the tactic passed in being the one the enemy has now;
	// ChooseAimTarget renews it just before weighing.
	float share = enemy.GetIdentity().m_nHVT != -1 ? WHEN_SPARED : 1;
	if (tactic == TACTIC_SURRENDER)
		share *= static_cast<const TacticSurrender *>(enemy.GetAI()->GetTactic())->IsRestrained() ? 0 : WHEN_SPARED;
	else if (tactic == TACTIC_FLEE)
		share *= WHEN_FLEEING;
	return share;
}

// He fires at one whom he sees, and for a moment at the distant cover behind which one has gone.
bool IsWorthAShot(const AITarget &target, bool inMeleeRange)
{
	// A surity of 0.8 is enough when the line of sight is 500 long, but not when it is 300. Within
	// arm's reach the length does not matter, so a blow is possible even where the line is blocked
	// at the muzzle.
	return (target.m_fSurity >= IN_SIGHT && target.m_fSightLength > BLOCKED_AT_MUZZLE) ||
	       (target.m_fSurity > JUST_GONE && target.m_fSightLength > DISTANT_COVER) ||
	       (target.m_fSurity > WORTH_A_BLOW && inMeleeRange);
}

// Draws from the duration at each call, so the result has to be stored; asking again would give
// another moment.
KRAbsoluteTime After(KRAbsoluteTime time, const AITuning::Duration &duration)
{
	return time + KRAbsoluteTime::FromSeconds(duration.Draw());
}
} // namespace

// ---- At whom

SkinnedCharacterNode *HalvecsAI::GetAimCharacter() const
{
	const AITarget *target = GetAimTarget();
	return target ? target->GetNode() : nullptr;
}

KRVECTOR3 HalvecsAI::GetTargetPos() const
{
	// Callers must have made sure of a target. The assert is gone in builds with NDEBUG, and the
	// next line dereferences the target regardless.
	assert(GetAimTarget());
	return GetAimCharacter()->GetSightPoint(GetAimTarget()->m_lAimPart);
}

// An unarmed man in view, 100 away, tracked and aiming at somebody else: 0.3 * 0.75 = 0.225, times
// 200 / 100 is 0.45, times 5 is 2.25.
float HalvecsAI::WeighTarget(const AITarget &target, bool inView) const
{
	const SkinnedCharacterNode &enemy = *target.GetNode();
	float weight = GetDanger(enemy, *m_pCharacter) * GetMercy(enemy, target.m_dwTargetTactic);
	if (enemy.GetAI() && enemy.GetAI()->GetAimCharacter() != m_pCharacter)
		weight *= WHEN_AIMING_ELSEWHERE;
	if (!inView)
		weight *= WHEN_OUT_OF_VIEW;
	weight = target.m_fDistance > 0 ? weight * USUAL_DISTANCE / target.m_fDistance : WEIGHT_WITHOUT_DISTANCE;
	return weight * (target.m_fSurity >= AITarget::TRACKED ? WHEN_TRACKED
	                 : target.m_fSurity >= AITarget::AWARE ? WHEN_KNOWN
	                                                       : WHEN_FORGOTTEN);
}

// Without a facing everybody counts as in view. The slot returned is the heaviest, which need not
// be the one he aims at: he may have stuck to his present target.
int32_t HalvecsAI::ChooseAimTarget(std::optional<KRVECTOR3> facing, float maxAngle)
{
	int32_t best = TargetList::NONE;
	float bestWeight = 0, presentWeight = 0;
	for (int32_t slot = 0; slot < m_Targets.m_lTargetSlots; ++slot)
	{
		AITarget &target = m_Targets.m_aTargets[slot];
		// A present target that is skipped here leaves presentWeight at 0, so the best of the
		// others takes his place without having to outweigh him.
		if (target.m_fSurity <= WORTH_AIMING_AT || !IsEnemy(target) || target.GetNode()->GetWounds().GetHealth() <= 0)
			continue;
		// Must be stored before the weighing, which reads it for mercy.
		target.m_dwTargetTactic = GetTacticOf(*target.GetNode());
		const bool inView =
		    !facing || std::abs(GetTurn(*facing, target.m_vLastKnownPos - m_pCharacter->GetPos())) <= maxAngle;
		const float weight = WeighTarget(target, inView);
		if (slot == m_Targets.m_lAimSlot)
			presentWeight = weight;
		// Strictly more, from 0 upwards: a weight of 0 is never chosen, and of two equals the
		// earlier slot wins.
		if (weight > bestWeight)
		{
			best = slot;
			bestWeight = weight;
		}
	}

	// When the best is the present target, both weights are the same and the second test fails. So
	// his aim, his pace and his delay are left alone instead of starting anew.
	if (best == TargetList::NONE)
		SetAimTarget(best);
	else if (bestWeight > STUBBORNNESS * presentWeight)
		TakeAim(best);
	return best;
}

// The disciplined take longer over their first shot.
void HalvecsAI::TakeAim(int32_t slot)
{
	// Has to be read before SetAimTarget puts the new target in the old one's place. The slot must
	// hold a target, for it is dereferenced below without a test.
	const bool wasEngaged = GetAimTarget() && GetAimTarget()->m_fSurity >= ENGAGED;
	SetAimTarget(slot);
	m_Gunnery.m_tNextShot =
	    m_tNow + KRAbsoluteTime::FromSeconds(FIRST_SHOT_DELAY + FIRST_SHOT_DELAY_BY_DISCIPLINE * GetDiscipline());
	m_Gunnery.m_tNextAimChoice = m_tNow + KRAbsoluteTime::FromSeconds(m_Tuning.m_fChooseROFDelay);
	// Only after SetAimTarget, since the pace depends on the distance to the new target.
	ChooseROF();

	SkinnedCharacterNode &enemy = *GetAimCharacter();
	const float surity = GetAimTarget()->m_fSurity;
	Team &team = *m_pCharacter->GetTeam(); // else he would have no enemy
	if (enemy.GetIdentity().m_nHVT != -1)
		Say("onleader");
	else if (!wasEngaged && surity > WORTH_CALLING_OUT)
	{
		if (m_pCharacter->IsInPlayerTeam() && RandomShare() < MATE_CALLS_OUT)
			Say("engaging_random");
		else if (team.IsOn(SIDE_ENEMY) && RandomShare() < ENEMY_CALLS_OUT)
			Say("intense_engaging");
	}

	// The team hears only of one who is more than just tracked; a vaguer target stays his own
	// affair.
	if (surity <= AITarget::TRACKED)
		return;
	if (!enemy.GetAI())
	{
		constexpr float FADE = 2, VOLUME = 0.7f;
		constexpr uint32_t PRIORITY = 5;
		gAudioManager->PlayMusic("mus_under_fire", FADE, PRIORITY, VOLUME, 0);
	}
	team.NotifyTeamOfTarget(enemy, *this, true);
}

void HalvecsAI::LookAtAimTarget(LookPriority priority)
{
	// Below TRACKED he looks at the place where he last knew the target to be; otherwise his eyes
	// would follow a man whom he has lost. Without a target the look request is emptied and the
	// priority passed in is not used.
	const AITarget *target = GetAimTarget();
	if (!target)
		SetLookAt({});
	else
		SetLookAt(target->m_fSurity < AITarget::TRACKED ? target->m_vLastKnownPos : GetTargetPos(), priority);
}

// ---- With what

void HalvecsAI::ChooseAimWeapon()
{
	SkinnedCharacterNode &me = *m_pCharacter;
	// Undoes the mark that ReloadCurrentWeaponIfNeeded leaves when a weapon has run dry, so that
	// what is chosen now may be fired.
	m_Gunnery.m_bWeaponUsable = true;
	const WeaponNode *held = me.GetArms().GetEquippedWeapon();
	// What he holds goes before what he carries, or he would be told to change from one rifle to
	// another.
	const WeaponNode *rifle = IsOfClass(held, NODECLASS_RIFLE) ? held : me.GetArms().GetPrimaryWeapon();
	const WeaponNode *pistol = IsOfClass(held, NODECLASS_PISTOL) ? held : me.GetArms().GetPistol();
	const auto change = [&](BodyCommand equip, bool isOutOfRounds)
	{
		// The trigger goes up before the weapon changes, so that a burst does not carry over.
		ReleaseTrigger();
		if (isOutOfRounds && me.IsOnPlayerSide())
			Say("warning_ammo");
		me.ExecuteCommand(equip);
	};

	if (me.GetArms().HasRoundsFor(rifle))
	{
		if (held != rifle)
			change(COMMAND_EQUIP_RIFLE, false);
	}
	else if (me.GetArms().HasRoundsFor(pistol))
	{
		if (held != pistol)
			change(COMMAND_EQUIP_ALT_RIFLE, true);
	}
	else if (IsOfClass(held, NODECLASS_RIFLE))
		change(COMMAND_EQUIP_RIFLE, true);
	else
		ReleaseTrigger();
}

void HalvecsAI::ChooseROF()
{
	const WeaponNode *weapon = m_pCharacter->GetArms().GetEquippedWeapon();
	// Without a weapon or a target the former pace stays. A sniper's pace does not depend on range
	// or chance, and the weapon's switch is not touched for him.
	if (weapon && GetAimTarget())
		m_Gunnery.m_lROFMode = GetTacticType() == TACTIC_SNIPER ? FirePace::Sniping : SetUpWeapon(*weapon);
}

// Chooses by the range and by chance, and sets the weapon's switch to match.
FirePace HalvecsAI::SetUpWeapon(const WeaponNode &weapon)
{
	const float distance = Distance(GetAimCharacter()->GetPos(), m_pCharacter->GetPos());
	const AITuning::Range range = distance < weapon.GetShortRange()             ? AITuning::SHORT_RANGE
	                              : distance < weapon.GetOptimumAccuracyRange() ? AITuning::OPTIMUM_RANGE
	                                                                            : AITuning::LONG_RANGE;
	const auto switchTo = [&](RateOfFire rate, BodyCommand command)
	{
		if (weapon.GetRateOfFire() != rate)
			m_pCharacter->ExecuteCommand(command);
	};

	// One draw serves both comparisons for automatic weapons. With chances of 0.3 for single shots
	// and 0.5 for bursts, 0.2 gives single shots, 0.6 bursts and 0.9 continuous fire; a second
	// draw would shift these shares.
	const float draw = RandomShare();
	switch (GetWeaponFamily(weapon.GetWeaponCode()).habit)
	{
	case FireHabit::SHOTS_OR_BURSTS:
	{
		const bool slow = RandomShare() < m_Tuning.m_fM16IntermittentChance;
		if (draw < m_Tuning.m_afM16BurstChance[range])
		{
			switchTo(ROF_BURST, COMMAND_ROF_BURST);
			return slow ? FirePace::SlowPulls : FirePace::QuickPulls;
		}
		switchTo(ROF_SINGLE, COMMAND_ROF_SINGLE);
		return slow ? FirePace::SlowShots : FirePace::QuickShots;
	}
	case FireHabit::SHOTS_OR_AUTOMATIC:
		if (draw < m_Tuning.m_afAK74SingleChance[range])
		{
			switchTo(ROF_SINGLE, COMMAND_ROF_SINGLE);
			return RandomShare() < m_Tuning.m_fAK74IntermittentChance ? FirePace::SlowShots : FirePace::QuickShots;
		}
		// Bursts too are fired with the switch on automatic: FireBursts makes them by the time
		// that it holds the trigger down.
		switchTo(ROF_AUTOMATIC, COMMAND_ROF_AUTO);
		return draw < m_Tuning.m_afAK74SingleChance[range] + m_Tuning.m_afAK74BurstChance[range] ? FirePace::RifleBursts
		                                                                                         : FirePace::Continuous;
	case FireHabit::MACHINE_GUN:
		return range == AITuning::SHORT_RANGE     ? FirePace::Continuous
		       : range == AITuning::OPTIMUM_RANGE ? FirePace::LongMachineGunBursts
		                                          : FirePace::ShortMachineGunBursts;
	default:
		return FirePace::SlowShots;
	}
}

// Works over several calls: the first that finds too few rounds sets a time, and one after that
// time gives the command. It therefore has to be called again and again. When early, a clip size
// of 30 makes him reload at 15 rounds or fewer; otherwise only at none.
void HalvecsAI::ReloadCurrentWeaponIfNeeded(KRAbsoluteTime now, bool early)
{
	SkinnedCharacterNode &me = *m_pCharacter;
	const WeaponNode *weapon = me.GetArms().GetEquippedWeapon();
	if (!weapon || me.GetAnimState().IsReloading())
		return;
	const int32_t reserve = early ? gAmmoManager->GetAmmoTypeData(weapon->GetAmmoType()).nClipSize / 2 : 0;
	if (weapon->GetRoundsInClip() > reserve)
		return;

	std::optional<KRAbsoluteTime> &due = m_Gunnery.m_tReloadAt;
	if (!me.GetArms().HasSpareRounds())
	{
		if (weapon->HasAmmo())
			return; // half a magazine is still worth firing
		// Makes the next AttackAimTarget go to ChooseAimWeapon instead of trying to fire.
		m_Gunnery.m_bWeaponUsable = false;
		me.GetArms().UnEquipItem();
	}
	else if (!due)
	{
		due = After(now, RELOAD_DELAY);
		ReleaseTrigger();
	}
	else if (*due < now)
	{
		// Cleared so that the next empty magazine gets a delay of its own.
		due.reset();
		me.ExecuteCommand(COMMAND_RELOAD);
	}
}

// ---- Whether

// The player's side may shoot past its own, whom its bullets spare.
bool HalvecsAI::MustSpareFriend() const
{
	// Goes by what his senses last noted, which is why CeaseFireForFriends calls CheckLineOfFire
	// before it asks.
	return m_Senses.m_bFriendlyInLineOfFire && GetTacticType() != TACTIC_HALVEC_SNIPER &&
	       !m_pCharacter->IsOnPlayerSide();
}

bool HalvecsAI::DecideAttackAimTarget() const
{
	const SkinnedCharacterNode *enemy = GetAimCharacter();
	if (!enemy || enemy->GetWounds().GetHealth() <= 0 || !HasOrder(ORDER_FIRE) || MustSpareFriend() ||
	    m_pCharacter->GetAnimState().IsTaunting())
		return false;
	// The unarmed are left alone unless they ride or climb. So the rules below for the beaten and
	// the fleeing matter only for those who are armed, in a vehicle or on a ladder.
	if (!enemy->GetArms().GetEquippedWeapon() && !enemy->IsInVehicle() && !enemy->m_pLadder)
		return false;

	// Only the undisciplined shoot one who has given up.
	const uint32_t tactic = GetTacticOf(*enemy);
	if (tactic == TACTIC_SURRENDER)
		return GetDiscipline() < SPARES_THE_BEATEN;
	// One who flees is fair game until he cowers. At a discipline of 0.35 he still shoots the
	// cowering, but no longer one who has surrendered.
	return tactic != TACTIC_FLEE || !enemy->GetAnimState().IsCowering() || GetDiscipline() < SPARES_THE_COWERING;
}

bool HalvecsAI::CanFireRPG() const
{
	const AITarget *target = GetAimTarget();
	if (!target || target->m_fSurity < WORTH_A_ROCKET)
		return false;

	KRVECTOR3 eye, direction;
	m_pCharacter->GetAISightData(eye, direction);
	// At 1.5 times the distance the target lies at two thirds of the flight, so what stands close
	// behind him is tried as well.
	const KRVECTOR3 flight = (GetTargetPos() - eye) * ROCKET_OVERSHOOT;
	const auto hit = gEnvironment->SphereIntersectsAnything(m_pCharacter->GetScene(),
	                                                        {eye, flight, ROCKET_RADIUS, SWEEP_SHOT, m_pCharacter});
	if (!hit)
		return true;
	// Striking the target or what he rides on is right at any distance. Anything else must be far
	// enough off: for a target 1000 away the flight is 1500, and a hit at 0.6 counts as (0.6 -
	// 0.3) * 1500 = 450, which will do, while one at 0.5 counts as 300 and will not.
	return (hit->node && (hit->node == target->GetNode() || target->GetNode()->RidesOn(*hit->node))) ||
	       (hit->fraction - ROCKET_MARGIN) * Length(flight) > ROCKET_SAFE_DISTANCE;
}

bool HalvecsAI::IsAimOnTarget() const
{
	const KRVECTOR3 line = GetTargetPos() - m_pCharacter->GetHeadPos();
	const GroundVehicleNode *vehicle = GetAimCharacter()->GetSeat().GetMyVehicle();
	const float tolerance = vehicle && vehicle->GetDriver() == GetAimCharacter() ? DRIVER_TOLERANCE : AIM_TOLERANCE;
	// Dividing by the distance turns the tolerance into an angle: 40 at 800 is 0.05, about three
	// degrees, and a driver's 120 is 0.15. The nearer the target, the more loosely he may aim.
	return IsNear(Normalized(line), m_pCharacter->GetLookDirection(), tolerance / Length(line));
}

// ---- The trigger

void HalvecsAI::ReleaseTrigger()
{
	// Sends nothing when the trigger is already up, so it can be called on any path.
	if (m_pCharacter->GetArms().HasTriggerDown())
		m_pCharacter->ExecuteCommand(COMMAND_ATTACK, RELEASED);
}

// True means that he was at the trigger, not that a shot was fired. Without a target it returns at
// once and leaves the trigger as it is.
bool HalvecsAI::AttackAimTarget(KRAbsoluteTime now)
{
	SkinnedCharacterNode &me = *m_pCharacter;
	const AITarget *target = GetAimTarget();
	if (!target)
		return false;

	const WeaponNode *weapon = me.GetArms().GetEquippedWeapon();
	const bool inMeleeRange = me.GetArms().IsInMeleeRange(*target->GetNode());
	// Choosing a weapon takes up the whole call; firing waits for a later one.
	if (!weapon || !m_Gunnery.m_bWeaponUsable)
		ChooseAimWeapon();
	else if (IsWorthAShot(*target, inMeleeRange))
	{
		// Comes before the test for ammunition, so he can strike with an empty weapon.
		if (inMeleeRange)
			Strike(now);
		else if (!weapon->HasAmmo())
			ReloadCurrentWeaponIfNeeded(now, false);
		else if (IsAimOnTarget() && (!IsRocketeer(me) || CanFireRPG()))
		{
			// Leaves before the release below, which would cut short a burst or continuous fire at
			// every call.
			WorkTrigger(now);
			return true;
		}
	}
	ReleaseTrigger();
	return false;
}

void HalvecsAI::Strike(KRAbsoluteTime now)
{
	// The same clock as for shots: a fresh target's delay holds back the blow, and the pause after
	// a blow holds back the next shot.
	if (m_Gunnery.m_tNextShot >= now)
		return;
	ReleaseTrigger();
	m_pCharacter->ExecuteCommand(COMMAND_MELEE);
	m_Gunnery.m_tNextShot = After(now, MELEE_PAUSE);
}

void HalvecsAI::WorkTrigger(KRAbsoluteTime now)
{
	switch (m_Gunnery.m_lROFMode)
	{
	case FirePace::SlowShots:
	case FirePace::SlowPulls:
		return PullOnce(now, m_Tuning.m_SingleLongDelay);
	case FirePace::QuickShots:
	case FirePace::QuickPulls:
		return PullOnce(now, m_Tuning.m_SingleShortDelay);
	case FirePace::Sniping:
		return PullOnce(now, {m_Tuning.m_fROFSniperDelay / 2, m_Tuning.m_fROFSniperDelay});
	case FirePace::RifleBursts:
		return FireBursts(now, m_Tuning.m_AKBurstLength);
	case FirePace::ShortMachineGunBursts:
		return FireBursts(now, m_Tuning.m_249ShortBurstLength);
	case FirePace::LongMachineGunBursts:
		return FireBursts(now, m_Tuning.m_249LongBurstLength);
	case FirePace::ShortHeavyBursts:
		return FireBursts(now, m_Tuning.m_50CalShortBurstLength);
	case FirePace::LongHeavyBursts:
		return FireBursts(now, m_Tuning.m_50CalLongBurstLength);
	case FirePace::Continuous:
		// Pressed once and then left down; it is AttackAimTarget that lets go when the target or
		// the aim is lost.
		if (!m_pCharacter->GetArms().HasTriggerDown() && m_Gunnery.m_tNextShot < now)
			m_pCharacter->ExecuteCommand(COMMAND_ATTACK);
	}
}

void HalvecsAI::PullOnce(KRAbsoluteTime now, const AITuning::Duration &pause)
{
	// A trigger that is still down is let go first, even if the pause is over, so two pulls are
	// never closer than every other call. The pause runs from the press: after a pull at 10
	// seconds with a pause of 0.4, the next comes after 10.4.
	if (m_pCharacter->GetArms().HasTriggerDown() || m_Gunnery.m_tNextShot >= now)
		return ReleaseTrigger();
	m_Gunnery.m_tNextShot = After(now, pause);
	const Arms &arms = m_pCharacter->GetArms();
	// The warning is given only if the rocket can really go off, and comes from the target's own
	// team.
	if (IsRocketeer(*m_pCharacter) && arms.CanFireWeapon() && arms.GetEquippedWeapon()->HasAmmo() &&
	    GetAimCharacter()->IsInPlayerTeam())
		SayLater(GetAimCharacter()->GetTeam()->GetClosestMemberToMember(0), "warning_rpgcover", 100);
	m_pCharacter->ExecuteCommand(COMMAND_ATTACK);
}

void HalvecsAI::FireBursts(KRAbsoluteTime now, const AITuning::Duration &length)
{
	if (m_Gunnery.m_tNextShot >= now)
		return;
	// Read once before the command, since it decides both how long the next phase lasts and
	// whether to press or release.
	const bool isFiring = m_pCharacter->GetArms().HasTriggerDown();
	m_Gunnery.m_tNextShot = After(now, isFiring ? m_Tuning.m_AutomaticBurstDelay : length);
	m_pCharacter->ExecuteCommand(COMMAND_ATTACK, isFiring ? RELEASED : PRESSED);
}

// Between two thinks a friend may run into his fire.
void HalvecsAI::CeaseFireForFriends()
{
	// With the trigger up there is nothing to stop, and the player's side need not spare friends,
	// so for them the line of fire is not checked anew.
	if (!m_pCharacter->GetArms().HasTriggerDown() || m_pCharacter->IsOnPlayerSide() ||
	    m_pCharacter->GetAnimState().HasPinOut())
		return;
	CheckLineOfFire();
	if (MustSpareFriend())
		ReleaseTrigger();
}
