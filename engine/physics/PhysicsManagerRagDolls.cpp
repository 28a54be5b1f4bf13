/*
 * Gives skinned figures a simulated body and copies its pose back to their nodes. AddDoll makes
 * the doll, for a character or for a plain figure, and RefreshRagDolls then advances the active
 * ones until they rest. The remaining methods reach a doll through its slot in the level's pool,
 * where a number that finds none does nothing or gives an empty answer.
 */
#include "engine/physics/PhysicsObjects.h"

#include "engine/mesh/CharacterBody.h"
#include "engine/mesh/SkinnedMultiMesh.h"

namespace
{
void PoseNode(SkinnedMeshNode &node, const RagDoll &doll)
{
	// The node moves first, since its transform is read for the bones on the next line.
	node.SetPos(doll.GetRootPos(), false);
	doll.Pose(node.GetSkinnedMesh()->EditBones(), node.GetTransform());
}
} // namespace

RagDoll *PhysicsManager::Level::FindDoll(int32_t doll) const
{
	const RagDollObject *object = dolls.Find(doll);
	return object ? object->pDoll.get() : nullptr;
}

int32_t PhysicsManager::Level::FindDollOf(const Node &node) const
{
	for (int32_t doll = 0; doll < dolls.GetEnd(); ++doll)
		if (const RagDollObject *object = dolls.Find(doll); object && object->pNode.Get() == &node)
			return doll;
	return -1;
}

int32_t PhysicsManager::Level::AddDoll(SkinnedMeshNode &node, std::span<const SimpleBone> bones, int32_t character)
{
	// These checks come before the old doll is removed, so a figure that cannot have a new one
	// keeps what it has.
	const CharacterOBB *boxes = node.GetSkinnedMesh() ? node.GetSkinnedMesh()->GetCharacterOBB() : nullptr;
	if (!boxes || !RagDoll::Suits(bones, *boxes))
		return -1;
	// One doll to a node. Without an old one this passes -1, which Remove ignores.
	dolls.Remove(FindDollOf(node));
	const CharacterObject *walker = characters.Find(character);
	auto doll =
	    std::make_unique<RagDoll>(world, node, bones, *boxes, walker ? walker->pBody->GetVelocity() : KRVECTOR3{});
	// With all slots taken this is -1, and the new doll is destroyed with its object.
	return dolls.Add(std::make_unique<RagDollObject>(std::move(doll), &node, character));
}

int32_t PhysicsManager::RegisterRagDoll(int32_t characterSlot, std::span<const SimpleBone> bones, bool active)
{
	const CharacterObject *object = m_pLevel->characters.Find(characterSlot);
	const int32_t doll = object ? m_pLevel->AddDoll(object->character, bones, characterSlot) : -1;
	SetRagDollActive(doll, active);
	return doll;
}

void PhysicsManager::RegisterRagDollHardCode(BoneNode &node)
{
	auto *figure = dynamic_cast<SkinnedMeshNode *>(&node);
	SkinnedMultiMesh *mesh = figure ? figure->GetSkinnedMesh() : nullptr;
	// The -1 marks a figure without a character, whose doll RefreshRagDolls removes once it rests.
	if (mesh && m_pLevel->AddDoll(*figure, mesh->GetBones(), -1) >= 0)
		mesh->SetAnimating(false);
}

// The number alone does not do: a character may still hold that of a doll which has ended, and is now another's.
void PhysicsManager::UnregisterRagDoll(int32_t characterSlot, int32_t doll)
{
	const CharacterObject *object = m_pLevel->characters.Find(characterSlot);
	const int32_t own = object ? m_pLevel->FindDollOf(object->node) : -1;
	// A negative number means whichever doll he has. If he still holds 3 but his own is now 5, a
	// call with 3 removes nothing.
	if (doll < 0 || doll == own)
		m_pLevel->dolls.Remove(own);
}

void PhysicsManager::RefreshRagDolls(float seconds)
{
	for (int32_t doll = 0; doll < m_pLevel->dolls.GetEnd(); ++doll)
	{
		RagDollObject *object = m_pLevel->dolls.Find(doll);
		if (!object || !object->pDoll->IsActive())
			continue;
		// Posed after the step, so the resting pose reaches the node before the doll is retired.
		const bool atRest = object->pDoll->Refresh(seconds);
		SkinnedMeshNode *node = object->pNode.Get();
		if (node)
			PoseNode(*node, *object->pDoll);
		// A doll whose node has died goes on to be removed, even in mid-fall.
		if (node && !atRest)
			continue;

		if (CharacterObject *dead = node ? m_pLevel->characters.Find(object->nCharacter) : nullptr)
		{
			// A character's doll is switched off but keeps its slot, so its pose can still be
			// asked for.
			object->pDoll->SetActive(false);
			dead->character.DoneDying();
		}
		else
			m_pLevel->dolls.Remove(doll);
	}
}

bool PhysicsManager::SetRagDollActive(int32_t doll, bool active)
{
	RagDoll *found = m_pLevel->FindDoll(doll);
	if (found)
		found->SetActive(active);
	return found;
}

bool PhysicsManager::GetConstrainedBodyActive(int32_t doll) const
{
	const RagDoll *found = m_pLevel->FindDoll(doll);
	return found && found->IsActive();
}

KRVECTOR3 PhysicsManager::GetConstrainedBodyRootPos(int32_t doll) const
{
	const RagDoll *found = m_pLevel->FindDoll(doll);
	return found ? found->GetRootPos() : KRVECTOR3{};
}

RigidBodyState *PhysicsManager::GetConstrainedBodyRB(int32_t doll, int32_t part)
{
	RagDoll *found = m_pLevel->FindDoll(doll);
	// The pointer leads into the doll, so it must not be kept beyond the doll's life.
	return found && part >= 0 && part < RagDoll::PARTS ? &found->GetState(part) : nullptr;
}

void PhysicsManager::UpdateConstrainedBones(int32_t doll, std::span<SimpleBone> bones, const KRMATRIX &world) const
{
	if (const RagDoll *found = m_pLevel->FindDoll(doll))
		found->Pose(bones, world);
}

void PhysicsManager::AddForceToConstrainedBody(int32_t doll, KRVECTOR3 force)
{
	// The force acts for one tick: 600 becomes 10.
	if (GetConstrainedBodyActive(doll))
		m_pLevel->FindDoll(doll)->Throw(force * TICK_SECONDS);
}

void PhysicsManager::AddForceToBone(KRVECTOR3 force, const Node &character, int32_t bone)
{
	if (const int32_t doll = m_pLevel->FindDollOf(character); GetConstrainedBodyActive(doll))
		m_pLevel->FindDoll(doll)->Push(bone, force * TICK_SECONDS);
}
