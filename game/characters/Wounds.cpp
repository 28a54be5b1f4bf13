#include "game/characters/Wounds.h"

#include "engine/effects/KRSFX.h"
#include "engine/foundation/Random.h"
#include "engine/script/TimeManager.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/flow/campaign/GameData.h"
#include "game/weapons/projectiles/AmmunitionNode.h"
#include "platform/wii/WiimoteDevice.h"

#include <algorithm>
#include <cmath>

namespace
{
struct Regeneration
{
	float rate, delay;
};
constexpr Regeneration REGENERATION[] = {{25, 2}, {20, 3}, {15, 4}, {10, 5}}; // by difficulty
constexpr KRAbsoluteTime HEALING_STEP(100);
constexpr KRAbsoluteTime UNTIL_NEXT_WOUND(99'999'000);
constexpr KRAbsoluteTime BETWEEN_MED_KITS(5000);

constexpr int32_t BADLY_HURT = 40, CRIPPLED_HEALTH = 20;
constexpr float CRIPPLED_ACCURACY = 0.4f;

bool IsBlast(uint32_t cause)
{
	return cause == DAMAGE_MISSILE || cause == DAMAGE_GRENADE || cause == DAMAGE_ROCKET;
}

float ScaleDamage(const SkinnedCharacterNode &victim, float damage, uint32_t cause)
{
	static constexpr float FRIEND_FACTORS[] = {0.5f, 1, 1.5f, 1}; // by difficulty
	if (cause >= DAMAGE_MELEE && victim.IsOnPlayerSide())
		damage *= FRIEND_FACTORS[gGameData->GetDifficulty()];
	if (cause > DAMAGE_MELEE)
		damage *= RandomBetween(0.9f, 1.1f);
	return cause == DAMAGE_GRENADE ? damage * victim.GetIdentity().GetBodyArmorFactor() : damage;
}
} // namespace

Wounds::Wounds(SkinnedCharacterNode &man) : m_Man(man)
{
	const Regeneration &regeneration = REGENERATION[gGameData->GetDifficulty()];
	m_Health.m_fHealthRegenRate = regeneration.rate;
	m_Health.m_fHealthRegenDelay = regeneration.delay;
}

void Wounds::CopyHealth(const Wounds &other)
{
	m_Health = other.m_Health;
	m_Flinch = other.m_Flinch;
}

// ---- Damage

void Wounds::SetHealthLevel(int32_t level, uint32_t cause)
{
	TakeDamage(static_cast<float>(int64_t{GetHealth()} - level), cause, m_Man.GetPos(), nullptr, Attachment::NO_BONE);
}

void Wounds::TakeDamage(float damage, uint32_t cause, KRVECTOR3 point, const KRVECTOR3 *impulse, int32_t bone,
                        SkinnedCharacterNode *attacker, AmmunitionNode *ammunition)
{
	if (damage < 0)
		return Heal(-damage);
	m_Health.m_tLastDamage = m_Man.GetNodeTime();
	if (IsAGod())
		return;

	if (!IsDead())
	{
		if (cause == DAMAGE_MELEE && impulse)
			IndicateDamageEffect(-*impulse, true);
		const bool wasConscious = GetHealth() > 0;
		LoseHealth(ScaleDamage(m_Man, damage, cause));
		if (GetHealth() <= 0)
			GoDown(point, attacker, wasConscious);
		else if (damage > 0)
			BeWounded(point);

		// Rag dolls are dear, so they are kept for what the player is likely to see.
		const bool felled = wasConscious && GetHealth() <= 0;
		if (felled && ammunition)
			ammunition->SetMadeTheKill(true);
		if (felled && (impulse || ammunition) &&
		    ((attacker && attacker->IsPlayer()) || m_Man.IsLedByPlayer() || IsBlast(cause)))
			m_Man.GetLimpBody().RagDoll(true);
	}
	if (impulse)
		m_Man.GetLimpBody().Push(*impulse, bone);
}

void Wounds::LoseHealth(float damage)
{
	const int64_t left = int64_t{GetHealth()} - ToSInt32(damage);
	m_Health.m_nHealth = static_cast<int32_t>(std::max<int64_t>(left, DEAD_HEALTH));
	if (left < DEAD_HEALTH)
		return;
	DelayRegeneration();
	if (m_Man.IsPlayer() && gWiimoteDevice)
		gWiimoteDevice->Rumble(damage / FULL_HEALTH);
}

void Wounds::BeWounded(KRVECTOR3 point)
{
	const bool bearsIt =
	    m_Man.IsPlayer() || (m_Man.IsOnPlayerSide() && gGameData->GetDifficulty() != DIFFICULTY_SIMULATION);
	if (GetHealth() <= CRIPPLED_HEALTH && !bearsIt)
	{
		m_Man.GetControls().SetMaxMove(MAX_MOVE_WOUNDED);
		m_Man.GetArms().GetAccuracy().m_fInjuryAccuracy = CRIPPLED_ACCURACY;
	}
	if (!m_Man.IsSeenFromInside())
		StartEffect(m_pBloodEffect, point);
}

// The player's side bleeds in silence.
void Wounds::StartEffect(const EffectRef &effect, KRVECTOR3 point) const
{
	KRMATRIX place = m_Man.GetTransform();
	place.SetPos(point);
	if (effect && m_Man.GetScene())
		effect->Start(place, m_Man.GetScene(), true, nullptr, Attachment::NO_BONE,
		              m_Man.IsOnPlayerSide() ? ~SFX_SOUNDS : SFX_EVERYTHING);
}

bool Wounds::HasTakenDamageWithinTime(float seconds) const
{
	const KRScaledTime hurt = GetLastDamageTime();
	return hurt > KRScaledTime() && m_Man.GetNodeTime() - hurt < KRScaledTime::FromSeconds(seconds);
}

// ---- Healing

void Wounds::Heal(float amount)
{
	if (IsDead())
		return;
	const bool wasDown = GetHealth() <= 0;
	m_Health.m_nHealth = ToSInt32(static_cast<float>(GetHealth()) + std::trunc(amount));
	if (wasDown && GetHealth() > 0)
		Recover();
}

void Wounds::SetCarriedHealth(int32_t health)
{
	m_Health.m_nHealth = health;
	DelayRegeneration();
}

void Wounds::DelayRegeneration()
{
	m_Health.m_tHealthRegen =
	    gTimeManager->GetGameTime() + KRAbsoluteTime::FromSeconds(m_Health.m_fHealthRegenDelay) + HEALING_STEP;
}

void Wounds::RegenerateHealth(KRAbsoluteTime now)
{
	int32_t &health = m_Health.m_nHealth;
	KRAbsoluteTime &since = m_Health.m_tHealthRegen;
	if (!(m_Man.GetIdentity().m_nCharacterFlags & CHARACTER_SQUAD) || since >= now)
		return;
	if (health > 0 && health < FULL_HEALTH)
	{
		const float seconds = static_cast<float>((now - since + HEALING_STEP).GetValue()) / 1000;
		health = std::min(ToSInt32(static_cast<float>(health) + m_Health.m_fHealthRegenRate * seconds), FULL_HEALTH);
		since = since + HEALING_STEP;
		return;
	}
	if (!IsDead())
		health = std::max(health, 0);
	since = UNTIL_NEXT_WOUND;
}

// A kit only comforts.
void Wounds::UseMedKit(KRAbsoluteTime now)
{
	if (IsDead() || GetHealth() == 0 || GetHealth() >= FULL_HEALTH || m_Health.m_tLastHealed + BETWEEN_MED_KITS >= now)
		return;
	m_Health.m_tLastHealed = now;
	if (GetHealth() > 0)
		m_Man.Speak(GetHealth() < BADLY_HURT && !m_Man.GetAI() ? "corpsman_thankslong" : "corpsman_thanks");
}
