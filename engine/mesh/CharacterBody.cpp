/*
 * Lets the engine find characters among the scene's nodes and ask about their place, light and hit
 * boxes. FindIn goes down through attachments, RidesOn up through carriers.
 */
#include "engine/mesh/CharacterBody.h"

#include "engine/mesh/SkinnedMultiMesh.h"

CharacterBody::CharacterBody()
{
	m_nClassMask |= NODECLASS_CHARACTER;
}

CharacterBody *CharacterBody::From(Node *node)
{
	// The cast relies on the class bit that the constructor sets, so no other kind of node may set
	// it.
	return node && node->IsNodeOfType(NODECLASS_CHARACTER) ? static_cast<CharacterBody *>(node) : nullptr;
}

KRVECTOR3 CharacterBody::GetFloatBoneWorldPos() const
{
	return m_pMesh && m_nFloatBone >= 0 ? m_pMesh->GetBoneWorldPos(m_nFloatBone, m_World) : KRVECTOR3{};
}

const CharacterOBB *CharacterBody::GetCharacterOBB() const
{
	return m_pMesh ? m_pMesh->GetCharacterOBB() : nullptr;
}

void CharacterBody::RefreshEffectingLight()
{
	EffectingLight light;
	const bool lit = CalculateAveragePointLight(&light.vPosition, &light.color, &light.fRange);
	m_EffectingLight = lit ? std::optional(light) : std::nullopt;
}

CharacterBody *CharacterBody::FindIn(Node *node)
{
	if (!node || From(node))
		return From(node);
	for (const Attachment &attachment : node->GetAttachments())
		if (CharacterBody *rider = FindIn(attachment.pNode))
			return rider;
	return nullptr;
}

bool CharacterBody::RidesOn(const Node &node) const
{
	const Node *carrier = GetCarrier();
	// The walk starts at the carrier, so he does not ride on himself.
	while (carrier && carrier != &node)
		carrier = carrier->GetCarrier();
	return carrier;
}
