#include "game/characters/Wounds.h"

#include "engine/collision/Collision.h"
#include "engine/foundation/KRMath.h"
#include "engine/foundation/Random.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/settings/KRLanguageStrings.h"
#include "game/ai/AIManager.h"
#include "game/ai/HalvecsAI.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/flow/HalvecsViewPort.h"
#include "game/flow/campaign/GameData.h"
#include "game/weapons/projectiles/AmmunitionNode.h"

#include <algorithm>
#include <cctype>
#include <utility>

namespace
{
constexpr float HEAD_FACTOR = 6, FRIEND_HEAD_FACTOR = 3;
constexpr int32_t WEAKENED_HEALTH = 60, WEAKENED_FRIEND_HEALTH = 40;
constexpr float HIT_STRESS = 1.4f;
constexpr float STRESS_DECAY = 0.125f, CIVILIAN_STRESS_DECAY = 0.03125f; // a second
constexpr KRScaledTime TAKING_FIRE_AFTER(15000);                         // of peace, a hit on a mate is news
constexpr float TAKING_FIRE_SECONDS = 3;

constexpr float MELEE_DAMAGE = 120, MELEE_DAMAGE_TO_FRIENDS = 50, MELEE_STRESS = 0.6f;
constexpr float MELEE_IMPULSE = 500, MELEE_FLINCH = 5000;

enum Zone
{
	ZONE_HEAD,
	ZONE_ARMS,
	ZONE_TORSO,
	ZONE_LEGS,
	ZONE_OTHER
};

Zone GetZone(int32_t bone)
{
	const auto isAmong = [bone](std::initializer_list<int32_t> bones) { return std::ranges::count(bones, bone) > 0; };
	if (isAmong({BONE_NECK, BONE_HEAD}))
		return ZONE_HEAD;
	if (isAmong({BONE_R_ARM, BONE_R_FOREARM, BONE_R_HAND, BONE_L_ARM, BONE_L_FOREARM, BONE_L_HAND}))
		return ZONE_ARMS;
	if (isAmong({BONE_PELVIS, BONE_R_THIGH, BONE_R_CALF, BONE_R_FOOT, BONE_R_TOE, BONE_L_THIGH, BONE_L_CALF,
	             BONE_L_FOOT, BONE_L_TOE}))
		return ZONE_LEGS;
	return bone >= BONE_PELVIS && bone <= BONE_PACK ? ZONE_TORSO : ZONE_OTHER;
}

float GetZoneFactor(const SkinnedCharacterNode &victim, Zone zone)
{
	const CharacterIdentity &identity = victim.GetIdentity();
	if (zone != ZONE_HEAD)
		return zone == ZONE_OTHER ? 1 : identity.GetBodyArmorFactor();
	const bool hardest = gGameData->GetDifficulty() == DIFFICULTY_SIMULATION;
	return identity.GetHelmetFactor() * (!victim.IsOnPlayerSide() ? HEAD_FACTOR : hardest ? FRIEND_HEAD_FACTOR : 1);
}

// Whether wounds tell on him by now. The player's side bears them, except on the hardest difficulty.
bool IsWeakened(const SkinnedCharacterNode &victim)
{
	if (!victim.IsOnPlayerSide())
		return victim.GetWounds().GetHealth() <= WEAKENED_HEALTH;
	return victim.GetWounds().GetHealth() <= WEAKENED_FRIEND_HEALTH &&
	       gGameData->GetDifficulty() == DIFFICULTY_SIMULATION;
}

// The arrows of the view: 0 is ahead, and they count clockwise.
uint32_t GetHitSector(KRVECTOR3 towardsSource, KRVECTOR3 forward)
{
	static constexpr float BOUNDS[] = {PI / 8, 0.275f * PI, 5 * PI / 8, 7 * PI / 8};
	static constexpr uint32_t SECTORS = 8;
	const KRVECTOR2 source = {towardsSource.x, towardsSource.y}, ahead = {forward.x, forward.y};
	const float toTheRight = Vec2AngleClamp(source, ahead);
	const auto steps = static_cast<uint32_t>(std::ranges::upper_bound(BOUNDS, std::abs(toTheRight)) - BOUNDS);
	return toTheRight < 0 ? (SECTORS - steps) % SECTORS : steps;
}
} // namespace

// ---- Shots

CollisionResponse Wounds::HandleCollision(Node *other, const TRIANGLE_COLLISION_DATA &contact)
{
	if (!other)
		return RESPONSE_NOTHING_MORE;
	AmmunitionNode *projectile = AmmunitionNode::From(other);
	SkinnedCharacterNode *shooter = projectile ? projectile->GetThrower() : nullptr;
	const KRVECTOR3 velocity =
	    projectile ? gPhysicsManager->GetLinearVelocity(projectile->GetPhysicsType(), projectile->GetPhysicsSlot())
	               : KRVECTOR3{};
	const bool byMate = shooter && m_Man.GetTeam() && shooter->GetTeam() == m_Man.GetTeam();

	// A projectile is already in him, so its place does not tell where it has come from.
	if (!(byMate && shooter->GetAI()))
		IndicateDamageEffect(projectile ? -velocity : other->GetPos() - m_Man.GetPos(), true);

	if (projectile && !projectile->IsNodeOfType(NODECLASS_GRENADE_AMMO) && !IsAGod())
	{
		if (byMate && m_Man.IsOnPlayerSide() && !gGameData->IsFriendlyFireOn())
			gAIManager->ReactToShot(shooter, &m_Man, GetHealth(), GetHealth());
		if (shooter && IsSparedBy(*shooter))
			return RESPONSE_NOTHING_MORE;
		TakeShot(*projectile, contact.point, contact.part);
	}

	AddShotStress(HIT_STRESS);
	if (projectile && !m_Man.GetAnimState().HasAction(ACTION_CROUCHING_DOWN | ACTION_STANDING_UP))
		ComputeCodeRecoil(contact.part, contact.point, velocity);
	if (HalvecsAI *brain = m_Man.GetAI())
		brain->NotifyWasHit();
	return m_Man.GetLimpBody().HasRagDoll() ? RESPONSE_PUSH_RAG_DOLL : RESPONSE_NOTHING_MORE;
}

// Friends are hurt only by a player, with friendly fire on. Enemies hurt one another, but never their officers.
bool Wounds::IsSparedBy(const SkinnedCharacterNode &shooter) const
{
	const bool friendlyFire = gGameData->IsFriendlyFireOn();
	if (!m_Man.GetTeam() || shooter.GetTeam() != m_Man.GetTeam())
		return m_Man.IsOnPlayerSide() && shooter.IsOnPlayerSide() && !(shooter.IsPlayer() && friendlyFire);
	if (m_Man.IsOnPlayerSide() && (!friendlyFire || shooter.GetAI()))
		return true;
	return !m_Man.GetAI() || m_Man.GetIdentity().HasHvtNumber();
}

void Wounds::TakeShot(AmmunitionNode &projectile, KRVECTOR3 point, int32_t bone)
{
	SkinnedCharacterNode *shooter = projectile.GetThrower();
	const AmmoTypeData &type = projectile.GetTypeData();
	const float damage = shooter && shooter->IsPlayer() ? type.fPlayerDamage : type.fDamage;
	const Zone zone = GetZone(bone);
	const int32_t before = GetHealth();
	const bool armed = m_Man.GetArms().GetEquippedWeapon() != nullptr;

	ReportTakingFire();
	TakeDamage(damage * GetZoneFactor(m_Man, zone), DAMAGE_BULLET, point, nullptr, bone, shooter, &projectile);
	if (zone == ZONE_ARMS && IsWeakened(m_Man))
	{
		float &accuracy = m_Man.GetArms().GetAccuracy().m_fInjuryAccuracy;
		accuracy = std::min(accuracy, SkinnedCharacterNode::GetTuning().fAccuracyInjuryMultiplier);
	}
	if (zone == ZONE_LEGS && IsWeakened(m_Man) && GetHealth() > 0 && !m_Man.IsPlayer())
		m_Man.GetControls().SetMaxMove(MAX_MOVE_WOUNDED);
	if (!shooter)
		return;

	gGameData->ScoreShot(*shooter, m_Man, before, GetHealth(), armed);
	if (before > 0 && GetHealth() <= 0)
		shooter->GetArms().ScoredAKill(m_Man.GetLastUpdateTime());
	ReactToAttack(*shooter, before);
}

void Wounds::ReportTakingFire() const
{
	if (!m_Man.GetAI() || !m_Man.IsInPlayerTeam() || m_Man.GetNodeTime() - m_Health.m_tLastDamage <= TAKING_FIRE_AFTER)
		return;
	std::string name = m_Man.GetName();
	name[0] = static_cast<char>(std::toupper(static_cast<unsigned char>(name[0])));
	if (HalvecsViewPort *view = HalvecsViewPort::Find())
		view->SetNoticeText(TranslateWith("format_takingfire", name).c_str(), TAKING_FIRE_SECONDS);
}

void Wounds::ReactToAttack(SkinnedCharacterNode &attacker, int32_t healthBefore)
{
	gAIManager->ReactToShot(&attacker, &m_Man, healthBefore, GetHealth());
	if (m_Man.IsPlayer())
		m_Man.Speak("ouch");
}

void Wounds::AddShotStress(float stress)
{
	static constexpr float CALM = 0.1f, STARTLED = 0.2f, REMARK_CHANCE = 0.25f;
	const float before = m_fShotStress;
	m_fShotStress = std::clamp(before + stress, 0.0f, 1.0f);
	if (before < CALM && GetShotStress() > STARTLED && m_Man.GetAI() && m_Man.IsInPlayerTeam() &&
	    RandomShare() <= REMARK_CHANCE)
		m_Man.Speak("takingfire");
}

void Wounds::CalmDown()
{
	const float decay = m_Man.RunsTactic(TACTIC_CIVILIAN) ? CIVILIAN_STRESS_DECAY : STRESS_DECAY;
	m_fShotStress = Approach(m_fShotStress, 0, decay * m_Man.GetFrameSeconds());
}

// ---- Blows

void Wounds::TakeBlow(SkinnedCharacterNode &attacker, KRVECTOR3 point, int32_t bone)
{
	const KRVECTOR3 direction = attacker.GetLookDirection(), impulse = direction * MELEE_IMPULSE;
	const int32_t before = GetHealth();

	m_Man.PlaySound("w_ar15_riflebutt");
	if (m_Man.IsOnPlayerSide())
		AddShotStress(MELEE_STRESS);
	if (gGameData->IsFriendlyFireOn() || attacker.IsHostileTo(m_Man))
	{
		TakeDamage(m_Man.IsOnPlayerSide() ? MELEE_DAMAGE_TO_FRIENDS : MELEE_DAMAGE, DAMAGE_MELEE, point, &impulse,
		           Attachment::NO_BONE, &attacker);
		gGameData->ScoreShot(attacker, m_Man, before, GetHealth());
	}
	ComputeCodeRecoil(bone, point, direction * MELEE_FLINCH);
	ReactToAttack(attacker, before);
}

// ---- What is seen of a hit

void Wounds::IndicateDamageEffect(KRVECTOR3 towardsSource, bool tilt) const
{
	HalvecsViewPort *view = HalvecsViewPort::FindFollowing(&m_Man);
	if (!view || !view->GetCamera())
		return;
	if (tilt && !IsAGod())
		m_Man.GetFirstPerson().Tilt(towardsSource);
	view->NotifyHit(GetHitSector(towardsSource, view->GetVectorFromScreenPoint(0.5f, 0.5f).vDirection));
}

void Wounds::ComputeCodeRecoil(int32_t bone, KRVECTOR3 point, KRVECTOR3 direction)
{
	const auto getTorqueAbout = [&](int32_t pivot) // in the bone's axes, and in degrees
	{
		static constexpr float DEGREES_PER_TORQUE = 0.001f;
		const KRMATRIX world = m_Man.GetBoneWorldMat(pivot);
		const KRVECTOR3 torque = Cross(point - world.GetPos(), direction) * DEGREES_PER_TORQUE;
		return KRVECTOR3{Dot(torque, world.GetRow(0)), Dot(torque, world.GetRow(1)), Dot(torque, world.GetRow(2))};
	};
	const KRVECTOR3 body = getTorqueAbout(BONE_SHOULDERS);
	const KRVECTOR3 head = bone == BONE_HEAD ? getTorqueAbout(BONE_HEAD) : KRVECTOR3{};
	m_Flinch.Kick({-head.z, -head.y, head.x, -0.5f * body.z, body.x}, m_Man.GetNodeTime());
}

const HitFlinch::Angles &Wounds::UpdateCodeRecoil(KRScaledTime now)
{
	m_Flinch.Refresh(now);
	return m_Flinch.m_afCodeRecoil;
}

void HitFlinch::Kick(const Angles &change, KRScaledTime now)
{
	m_afCodeRecoilStart = m_afCodeRecoil;
	for (size_t i = 0; i < ANGLES; ++i)
		m_afCodeRecoilTarget[i] =
		    std::clamp(m_afCodeRecoil[i] + change[i], -m_afCodeRecoilLimit[i], m_afCodeRecoilLimit[i]);
	m_tCodeRecoilPhase = now;
	m_bCodeRecoilKick = true;
}

void HitFlinch::Refresh(KRScaledTime now)
{
	if (!IsRunning())
		return;
	// His clock runs backwards while he climbs down a ladder.
	const float length = m_bCodeRecoilKick ? m_fCodeRecoilKickTime : m_fCodeRecoilReturnTime;
	const float share = std::abs((now - m_tCodeRecoilPhase) / KRScaledTime::FromSeconds(length));
	for (size_t i = 0; i < ANGLES; ++i)
		m_afCodeRecoil[i] = Lerp(m_afCodeRecoilStart[i], m_afCodeRecoilTarget[i], std::min(share, 1.0f));
	if (share <= 1)
		return;

	m_afCodeRecoilStart = std::exchange(m_afCodeRecoilTarget, {});
	m_tCodeRecoilPhase = m_bCodeRecoilKick ? now : KRScaledTime(-1);
	m_bCodeRecoilKick = !m_bCodeRecoilKick;
}
