#include "game/characters/SkinnedCharacterNode.h"

#include "engine/collision/CharacterOBB.h"
#include "engine/foundation/KRMath.h"
#include "engine/foundation/Random.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/scene/level/Environment.h"
#include "engine/settings/KRLanguageStrings.h"
#include "game/ai/AIManager.h"
#include "game/ai/HalvecsAI.h"
#include "game/flow/HalvecsApp.h"
#include "game/flow/HalvecsViewPort.h"
#include "game/flow/campaign/GameData.h"
#include "game/weapons/projectiles/AmmunitionNode.h"

#include <algorithm>
#include <cctype>

namespace
{
constexpr float WHIZ_RADIUS = 10;
constexpr float HEAD_FACTOR = 6, FRIEND_HEAD_FACTOR = 3;
constexpr int32_t WEAKENED_HEALTH = 60, WEAKENED_FRIEND_HEALTH = 40;
constexpr float HIT_STRESS = 1.4f;
constexpr KRScaledTime TAKING_FIRE_AFTER(15000); // of peace, a hit on a mate is news
constexpr float TAKING_FIRE_SECONDS = 3;

constexpr float MELEE_REACH = 55, MELEE_RADIUS = 5;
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
		return victim.GetHealth() <= WEAKENED_HEALTH;
	return victim.GetHealth() <= WEAKENED_FRIEND_HEALTH && gGameData->GetDifficulty() == DIFFICULTY_SIMULATION;
}

// Friends are hurt only by a player, with friendly fire on. Enemies hurt one another, but never their officers.
bool CanHurt(const SkinnedCharacterNode &shooter, const SkinnedCharacterNode &victim)
{
	const bool friendlyFire = gGameData->IsFriendlyFireOn();
	if (!victim.GetTeam() || shooter.GetTeam() != victim.GetTeam())
		return !victim.IsOnPlayerSide() || !shooter.IsOnPlayerSide() || (shooter.IsPlayer() && friendlyFire);
	if (victim.IsOnPlayerSide() && (!friendlyFire || shooter.GetAI()))
		return false;
	return victim.GetAI() && !victim.GetIdentity().HasHvtNumber();
}

// The arrows of the view: 0 is ahead, and they count clockwise.
uint32_t GetHitSector(KRVECTOR3 towardsSource, KRVECTOR3 forward)
{
	static constexpr float BOUNDS[] = {PI / 8, 0.275f * PI, 5 * PI / 8, 7 * PI / 8};
	static constexpr uint32_t SECTORS = 8;
	const KRVECTOR2 source = {towardsSource.x, towardsSource.y}, ahead = {forward.x, forward.y};
	const float toTheRight = Vec2AngleClamp(&source, &ahead);
	const auto steps = static_cast<uint32_t>(std::ranges::upper_bound(BOUNDS, std::abs(toTheRight)) - BOUNDS);
	return toTheRight < 0 ? (SECTORS - steps) % SECTORS : steps;
}
} // namespace

// ---- Sweeps. He is hit where he is drawn.

std::optional<TRIANGLE_COLLISION_DATA> SkinnedCharacterNode::SphereIntersectsNode(const Sweep &sweep)
{
	static constexpr float REACH = 60; // of a limb from the hip, in any pose
	const CharacterOBB *boxes = GetCharacterOBB();
	if (!IsVisible() || !(sweep.mask & GetSphereIntersectFlags()) || !boxes)
		return {};
	const KRMATRIX drawn = GetTransform() * Translation(GetRenderOffset());
	if (!CapsuleIntersectsSphere(sweep, drawn.GetPos(), REACH))
		return {};
	return AsHit(boxes->RayIntersectsChOBB(drawn, sweep));
}

void SkinnedCharacterNode::TestForBulletWhiz(KRVECTOR3 from, KRVECTOR3 to, float radius)
{
	if (CapsuleIntersectsSphere({from, to - from, radius}, GetHeadPos(), WHIZ_RADIUS))
		PlaySound("fx_ev_bulletby_random");
}

// ---- Shots

CollisionResponse SkinnedCharacterNode::HandleCollision(Node *other, const TRIANGLE_COLLISION_DATA &contact, float *)
{
	if (!other)
		return RESPONSE_NOTHING_MORE;
	AmmunitionNode *projectile = AmmunitionNode::From(other);
	SkinnedCharacterNode *shooter = projectile ? projectile->GetThrower() : nullptr;
	const KRVECTOR3 velocity =
	    projectile ? gPhysicsManager->GetLinearVelocity(projectile->GetPhysicsType(), projectile->GetPhysicsSlot())
	               : KRVECTOR3{};
	const bool byMate = shooter && GetTeam() && shooter->GetTeam() == GetTeam();

	// A projectile is already in him, so its place does not tell where it has come from.
	if (m_bFocused && !(byMate && shooter->GetAI()))
		IndicateDamageEffect(projectile ? -velocity : other->GetPos() - GetPos(), true);

	if (projectile && !projectile->IsNodeOfType(NODECLASS_GRENADE_AMMO) && !IsAGod())
	{
		if (byMate && IsOnPlayerSide() && !gGameData->IsFriendlyFireOn())
			gAIManager->ReactToShot(shooter, this, GetHealth(), GetHealth());
		if (shooter && !CanHurt(*shooter, *this))
			return RESPONSE_NOTHING_MORE;
		TakeShot(*projectile, contact.point, contact.part);
	}

	AddShotStress(HIT_STRESS);
	if (projectile && !m_AnimState.HasAction(ACTION_CROUCHING_DOWN | ACTION_STANDING_UP))
		ComputeCodeRecoil(contact.part, contact.point, velocity);
	if (HalvecsAI *brain = GetAI())
		brain->NotifyWasHit();
	return m_Death.m_nRagDoll != NO_SLOT ? RESPONSE_PUSH_RAG_DOLL : RESPONSE_NOTHING_MORE;
}

void SkinnedCharacterNode::TakeShot(AmmunitionNode &projectile, KRVECTOR3 point, int32_t bone)
{
	SkinnedCharacterNode *shooter = projectile.GetThrower();
	const AmmoTypeData &type = projectile.GetTypeData();
	const float damage = shooter && shooter->IsPlayer() ? type.fPlayerDamage : type.fDamage;
	const Zone zone = GetZone(bone);
	const int32_t before = GetHealth();
	const bool armed = m_Arms.GetEquippedWeapon() != nullptr;

	ReportTakingFire();
	TakeDamage(damage * GetZoneFactor(*this, zone), DAMAGE_BULLET, point, nullptr, bone, shooter, &projectile);
	if (zone == ZONE_ARMS && IsWeakened(*this))
	{
		float &accuracy = m_Arms.GetAccuracy().m_fInjuryAccuracy;
		accuracy = std::min(accuracy, GetTuning().fAccuracyInjuryMultiplier);
	}
	if (zone == ZONE_LEGS && IsWeakened(*this) && GetHealth() > 0 && !IsPlayer())
		SetMaxMove(MAX_MOVE_WOUNDED);
	if (!shooter)
		return;

	gGameData->ScoreShot(*shooter, *this, before, GetHealth(), armed);
	if (before > 0 && GetHealth() <= 0)
		shooter->ScoredAKill(GetLastUpdateTime());
	ReactToAttack(*shooter, before);
}

void SkinnedCharacterNode::ReportTakingFire() const
{
	if (!GetAI() || !IsInPlayerTeam() || GetNodeTime() - m_Health.m_tLastDamage <= TAKING_FIRE_AFTER)
		return;
	std::string name = GetName();
	name[0] = static_cast<char>(std::toupper(static_cast<unsigned char>(name[0])));
	gHalvecsApp->SetGameHintText(0, TranslateWith("format_takingfire", name).c_str(), TAKING_FIRE_SECONDS);
}

void SkinnedCharacterNode::ReactToAttack(SkinnedCharacterNode &attacker, int32_t healthBefore)
{
	gAIManager->ReactToShot(&attacker, this, healthBefore, GetHealth());
	if (IsPlayer())
		Speak("ouch");
}

void SkinnedCharacterNode::AddShotStress(float stress)
{
	static constexpr float CALM = 0.1f, STARTLED = 0.2f, REMARK_CHANCE = 0.25f;
	const float before = m_fShotStress;
	m_fShotStress = std::clamp(before + stress, 0.0f, 1.0f);
	if (before < CALM && GetShotStress() > STARTLED && GetAI() && IsInPlayerTeam() && RandomShare() <= REMARK_CHANCE)
		Speak("takingfire");
}

// ---- Blows

bool SkinnedCharacterNode::IsInMeleeRange(const SkinnedCharacterNode &other) const
{
	return DistanceSquared(GetPos(), other.GetPos()) <= Square(MELEE_REACH);
}

void SkinnedCharacterNode::DoMeleeStrike()
{
	if (!m_Arms.GetEquippedWeapon() || !GetScene())
		return;
	const auto hit = gEnvironment->SphereIntersectsAnything(
	    GetScene(), {GetPos(), GetLookDirection() * MELEE_REACH, MELEE_RADIUS, SWEEP_SHOT, this});
	if (SkinnedCharacterNode *victim = hit ? From(hit->node) : nullptr)
		victim->TakeBlow(*this, hit->point, hit->part);
}

void SkinnedCharacterNode::TakeBlow(SkinnedCharacterNode &attacker, KRVECTOR3 point, int32_t bone)
{
	const KRVECTOR3 direction = attacker.GetLookDirection(), impulse = direction * MELEE_IMPULSE;
	const int32_t before = GetHealth();

	PlaySound("w_ar15_riflebutt");
	if (IsOnPlayerSide())
		AddShotStress(MELEE_STRESS);
	if (gGameData->IsFriendlyFireOn() || attacker.IsHostileTo(*this))
	{
		TakeDamage(IsOnPlayerSide() ? MELEE_DAMAGE_TO_FRIENDS : MELEE_DAMAGE, DAMAGE_MELEE, point, &impulse,
		           Attachment::NO_BONE, &attacker, nullptr);
		gGameData->ScoreShot(attacker, *this, before, GetHealth());
	}
	ComputeCodeRecoil(bone, point, direction * MELEE_FLINCH);
	ReactToAttack(attacker, before);
}

// ---- What is seen of a hit

void SkinnedCharacterNode::IndicateDamageEffect(KRVECTOR3 towardsSource, bool tilt)
{
	HalvecsViewPort *view = gHalvecsApp->FindViewPort(this);
	if (!view || !view->GetCamera())
		return;
	if (tilt && !IsAGod())
		m_FirstPerson.Tilt(towardsSource);
	view->NotifyHit(GetHitSector(towardsSource, view->GetVectorFromScreenPoint(0.5f, 0.5f).vDirection));
}

void SkinnedCharacterNode::ComputeCodeRecoil(int32_t bone, KRVECTOR3 point, KRVECTOR3 direction)
{
	const auto getTorqueAbout = [&](int32_t pivot) // in the bone's axes, and in degrees
	{
		static constexpr float DEGREES_PER_TORQUE = 0.001f;
		const KRMATRIX world = GetBoneWorldMat(pivot);
		const KRVECTOR3 torque = Cross(point - world.GetPos(), direction) * DEGREES_PER_TORQUE;
		return KRVECTOR3{Dot(torque, world.GetRow(0)), Dot(torque, world.GetRow(1)), Dot(torque, world.GetRow(2))};
	};
	const KRVECTOR3 body = getTorqueAbout(BONE_SHOULDERS);
	const KRVECTOR3 head = bone == BONE_HEAD ? getTorqueAbout(BONE_HEAD) : KRVECTOR3{};
	m_Flinch.Kick({-head.z, -head.y, head.x, -0.5f * body.z, body.x}, GetNodeTime());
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
