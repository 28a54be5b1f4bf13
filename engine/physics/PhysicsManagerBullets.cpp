#include "engine/physics/PhysicsObjects.h"

#include "engine/mesh/CharacterBody.h"
#include "engine/scene/level/Environment.h"

namespace
{
constexpr float STAND_OFF = 0.05f;   // a bullet stops this far before what it hits, and so stays on its own side
constexpr float SHOT_STRESS = 0.25f; // of a bullet that passes very close
constexpr float WHIZ_RADIUS = 30;
} // namespace

int32_t PhysicsManager::RegisterBullet(BoneNode &node)
{
	return m_pLevel->bullets.Add(std::make_unique<BulletObject>(node));
}

void PhysicsManager::UnregisterBullet(int32_t slot)
{
	m_pLevel->bullets.Remove(slot);
}

void PhysicsManager::SetBulletAsTracer(int32_t slot)
{
	if (BulletObject *bullet = m_pLevel->bullets.Find(slot))
		bullet->bTracer = true;
}

void PhysicsManager::ClearCharacterFromBullets(const Node &character)
{
	m_pLevel->bullets.ForEach([&](PhysicsObject &bullet) { bullet.Forget(character); });
}

// The whole way of a frame is one ray, so no speed is too high and no wall too thin.
void PhysicsManager::Level::MoveBullet(BulletObject &bullet, float seconds, float stressRange)
{
	BoneNode &node = bullet.node;
	if (!bullet.bActive || !node.GetScene())
		return;
	const KRVECTOR3 from = node.GetPos(), gain = node.GetAcceleration() * seconds;
	const KRVECTOR3 move = (bullet.vVelocity + gain / 2) * seconds;
	bullet.vVelocity = bullet.vVelocity + gain;

	KRVECTOR3 to = from + move;
	const auto hit =
	    gEnvironment->SphereIntersectsAnything(node.GetScene(), {from, move, 0, SWEEP_SHOT, bullet.pIgnored.Get()});
	if (hit)
	{
		reports.push_back({&bullet, hit->node, *hit, bullet.vVelocity});
		to = from + move * hit->fraction - Normalized(move) * STAND_OFF;
	}
	node.SetPos(to, false);
	FollowThroughPortals(node, from);
	GiveCharactersShotStress(bullet, from, to, hit.has_value(), stressRange);
}

// Each is frightened once, when the bullet is closest to him. Those behind the muzzle are not.
void PhysicsManager::Level::GiveCharactersShotStress(BulletObject &bullet, KRVECTOR3 from, KRVECTOR3 to, bool ended,
                                                     float range) const
{
	for (int32_t slot = 0; slot < characters.GetEnd(); ++slot)
	{
		const CharacterObject *object = characters.Find(slot);
		if (!object || !object->bActive || bullet.passed[slot] || &object->node == bullet.pIgnored.Get())
			continue;
		CharacterBody &character = object->character;
		const float closest = Dot(character.GetPos() - from, to - from) / DistanceSquared(from, to);
		if (!(closest > 0) || (closest > 1 && !ended))
			continue;
		const float distance = Distance(character.GetPos(), Lerp(from, to, std::min(closest, 1.0f)));
		if (distance >= range)
			continue;
		bullet.passed[slot] = true;
		character.TestForBulletWhiz(from, to, WHIZ_RADIUS);
		character.AddShotStress(SHOT_STRESS * (1 - distance / range));
	}
}
