#include "engine/physics/ProximityManager.h"

#include "engine/foundation/KRMath.h"
#include "engine/mesh/CharacterBody.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/scene/level/PortalNode.h"
#include "engine/script/TimeManager.h"

#include <algorithm>

namespace
{
constexpr float SEEN = 1, HEARD_NEAR = 0.6f, HEARD_FAR = 0.4f;
constexpr KRAbsoluteTime MUZZLE_FLASH_MEMORY{1000};
constexpr uint32_t SIGHT_MASK = SWEEP_SHOT | SWEEP_SIGHT;
constexpr float ELBOW_ROOM = 100; // how far he looks for a wall when there is nobody to look for
constexpr float MANNERS = 200;    // a friend who is nearer has no weapon pointed at him, unless an enemy is in sight

constexpr float FRIEND_RADIUS = 22;    // of his body, and a step more
constexpr float FRIEND_MARGIN = 0.04f; // for each unit of distance, since shots scatter

// The characters among the movers who can be met at all
template <class Visit>
void ForEachOther(const std::vector<Handle<BoneNode>> &movers, const CharacterBody &self, Visit visit)
{
	for (size_t index = 0; index < movers.size(); ++index)
		if (CharacterBody *other = CharacterBody::From(movers[index].Get());
		    other && other != &self && other->IsVisible() && other->IsConscious())
			visit(*other);
}

// In the dark he shows only from near by, or by his muzzle flash.
bool IsLitFor(const CharacterBody &target, const CharacterBody &looker)
{
	const float limit = target.GetVisibleDistance(false);
	const KRAbsoluteTime shot = target.GetLastShotTime();
	return limit == 0 || Distance(target.GetPos(), looker.GetPos()) <= limit || looker.HasNightVision() ||
	       (shot > KRAbsoluteTime() && gTimeManager->GetGameTime() - shot < MUZZLE_FLASH_MEMORY);
}

// The lines of sight from one eye. What may stand in them is gathered once: doors, smoke, crates and vehicles, but no
// people and nothing that they carry or throw.
class Lookout
{
public:
	Lookout(const CharacterBody &looker, float range) : m_pScene(looker.GetScene())
	{
		PlaceEye(looker);
		constexpr NodeClassMask SEEN_PAST =
		    NODECLASS_CHARACTER | NODECLASS_WEAPON | NODECLASS_AMMUNITION | NODECLASS_PORTAL;
		for (const auto &scene : gEnvironment->GetLevel().GetScenes())
			scene->ForEachNode(
			    [&](Node &node)
			    {
				    if (node.GetSphereIntersectFlags() & (SWEEP_SHOOTABLE | SWEEP_SIGHT) &&
				        !(node.GetClassMask() & SEEN_PAST) && node.HasFlag(NODE_ANSWERS_SWEEPS) && node.IsVisible() &&
				        Distance(node.GetPos(), m_vEye) < range + node.GetBSRadius() && !looker.RidesOn(node) &&
				        !CharacterBody::From(node.GetCarrier()))
					    m_aBlockers.push_back(&node);
			    });
	}

	KRVECTOR3 GetEye() const { return m_vEye; }

	// To the first thing on the way, or SIGHT_IS_CLEAR. The vehicle in which the target sits does not hide him.
	float GetClearance(KRVECTOR3 point, const CharacterBody *target) const
	{
		const Sweep line{m_vEye, point - m_vEye, 0, SIGHT_MASK};
		auto nearest = gEnvironment->SphereIntersectsTerrain(m_pScene, line);
		for (Node *blocker : m_aBlockers)
			if (!(target && target->RidesOn(*blocker)))
				KeepNearest(nearest, blocker->SphereIntersectsNode(line));
		return nearest ? nearest->fraction * Length(line.move) : CharacterBody::SIGHT_IS_CLEAR;
	}

private:
	// He looks along his weapon, so that he can hit what he sees. That may reach through a doorway, or into a wall.
	void PlaceEye(const CharacterBody &looker)
	{
		KRVECTOR3 direction;
		looker.GetAISightData(m_vEye, direction);
		const auto contact =
		    m_pScene->SphereIntersectsTerrain({looker.GetPos(), m_vEye - looker.GetPos(), 0, SWEEP_SHOT});
		if (!contact)
			return;
		if (const auto *portal = static_cast<const PortalNode *>(contact->node))
			m_pScene = portal->GetSceneBehind() ? portal->GetSceneBehind() : m_pScene;
		else
			m_vEye = looker.GetSightPoint(SIGHT_HEAD);
	}

	KRSceneContainer *m_pScene;
	KRVECTOR3 m_vEye;
	std::vector<Node *> m_aBlockers;
};

// Tries the part whose turn it is, and then the head, which is what shows above cover.
Perception CheckCharacterCanSeeCharacter(const Lookout &lookout, CharacterBody &target, SightPoint part)
{
	float clearance = lookout.GetClearance(target.GetSightPoint(part), &target);
	if (clearance != CharacterBody::SIGHT_IS_CLEAR && part != SIGHT_HEAD)
		clearance = lookout.GetClearance(target.GetSightPoint(part = SIGHT_HEAD), &target);
	const bool seen = clearance == CharacterBody::SIGHT_IS_CLEAR;
	return {&target, target.GetPos(), seen ? SEEN : 0, seen, !seen, part, clearance};
}
} // namespace

void ProximityManager::GetCharactersInCone(CharacterBody &viewer, float fovDegrees, float distance, bool fullSight,
                                           SightPoint part) const
{
	const KRVECTOR3 view = viewer.GetFirstPersonMatrix().GetRow(1), ahead = Normalized(Flat(view));
	const float leastCosine = std::cos(Radians(fovDegrees / 2));
	const std::optional<Lookout> lookout = fullSight ? std::optional(Lookout(viewer, distance)) : std::nullopt;
	std::optional<float> clearance;
	bool seesEnemy = false;

	ForEachOther(m_Movers, viewer,
	             [&](CharacterBody &other)
	             {
		             const KRVECTOR3 line = other.GetPos() - viewer.GetPos();
		             if (LengthSquared(line) > Square(distance) ||
		                 Dot(ahead, line) < leastCosine * Length(Flat(line)) || other.IsInvisible() ||
		                 !viewer.WatchesFor(other) || !IsLitFor(other, viewer))
			             return;
		             if (!lookout)
			             return viewer.Perceive({.pTarget = &other, .vPosition = other.GetPos(), .bKnownOnly = true});
		             const Perception sighting = CheckCharacterCanSeeCharacter(*lookout, other, part);
		             clearance = std::max(clearance, sighting.fSightLength);
		             seesEnemy |= sighting.bSeen && viewer.IsHostileTo(other);
		             viewer.Perceive(sighting);
	             });

	if (!lookout)
		return;
	if (!seesEnemy && IsFriendInLineOfFire(viewer, MANNERS))
		clearance = 0;
	else if (!clearance)
		clearance = lookout->GetClearance(lookout->GetEye() + view * ELBOW_ROOM, nullptr);
	viewer.SetSightClearance(*clearance);
}

bool ProximityManager::IsFriendInLineOfFire(const CharacterBody &shooter, float reach) const
{
	const KRVECTOR3 eye = shooter.GetSightPoint(SIGHT_HEAD), view = shooter.GetFirstPersonMatrix().GetRow(1);
	bool found = false;
	ForEachOther(m_Movers, shooter,
	             [&](const CharacterBody &other)
	             {
		             const KRVECTOR3 line = other.GetPos() - eye;
		             const float along = Dot(line, view), room = FRIEND_RADIUS + FRIEND_MARGIN * along;
		             const KRVECTOR3 miss = view * along - line; // from his hip
		             if (along <= 0 || along > reach || LengthSquared(Flat(miss)) > Square(room) ||
		                 shooter.IsHostileTo(other))
			             return;
		             const float height = other.GetPos().z + miss.z;
		             found |= height > other.GetFloatBoneWorldPos().z - room &&
		                      height < other.GetSightPoint(SIGHT_HEAD).z + room;
	             });
	return found;
}

void ProximityManager::NotifyAIAboutSound(KRVECTOR3 position, float least, float radius, Node *source) const
{
	CharacterBody *maker = CharacterBody::FindIn(source);
	if (!maker && source)
		maker = CharacterBody::FindIn(source->GetOriginatingNode());
	if (!maker || !maker->IsConscious() || maker->IsInvisible())
		return;

	ForEachOther(m_Movers, *maker,
	             [&](CharacterBody &listener)
	             {
		             const float distance = Distance(listener.GetPos(), position);
		             const float amount = distance < std::max(least, radius / 2) ? HEARD_NEAR : HEARD_FAR;
		             if (distance <= radius)
			             listener.Perceive({.pTarget = maker, .vPosition = position, .fAmount = amount});
	             });
}
