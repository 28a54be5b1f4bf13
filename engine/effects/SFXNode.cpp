/*
 * Plays an effect from a trigger in three ways: when a mover enters, once for each activation, or
 * at random moments in ambient mode. EnterEvent serves the first, and Refresh chooses between the
 * other two by the trigger's shape. Both do without a start while no effect is held. An activation
 * is used up by its start in the second way, but in ambient mode it stays on as a switch.
 */
#include "engine/effects/SFXNode.h"

#include "engine/effects/KRSFX.h"
#include "engine/files/Chunks.h"
#include "engine/foundation/KRMath.h"
#include "engine/foundation/Random.h"
#include "engine/scene/level/Environment.h"
#include "engine/script/Words.h"

#include <algorithm>
#include <utility>

namespace
{
enum : uint32_t
{
	CHUNK_AMBIENT = 0x1C0001,
	CHUNK_EFFECT,
	CHUNK_RESERVED
};

constexpr uint32_t DISPLAY_COLOR = 0x0064FF80;

float RandomSign()
{
	return RandomShare() > 0.5f ? -1 : 1;
}
} // namespace

SFXNode::SFXNode()
{
	m_nClassMask |= NODECLASS_SFX;
	m_dwDisplayColor = DISPLAY_COLOR;
	SetClassName("sfx");
}

void SFXNode::SetEffect(const char *name)
{
	// The name is kept even where no effect is loaded, so that ListChunks still has it to store.
	m_pEffect = *name && !gNoGui ? EffectRef(name) : EffectRef();
	m_sEffect = name;
}

Node *SFXNode::Duplicate(const char *name, const KRVECTOR3 *offset, Node *target)
{
	SFXNode *copy = MakeCopy<SFXNode>("sfx", name, target);
	if (!copy)
		return nullptr;
	TriggerNode::Duplicate(name, offset, copy);
	copy->m_sEffect = m_sEffect;
	copy->m_pEffect = m_pEffect;
	copy->m_bAmbient = m_bAmbient;
	return copy;
}

void SFXNode::EnterEvent(Node *mover)
{
	if (!Admit(mover) || m_Settings.nCount < 0 || !m_pEffect)
		return;
	CountEntry();
	m_pEffect->Start(Translation(GetPos()), GetScene());
}

int32_t SFXNode::Refresh(KRAbsoluteTime now)
{
	if (!m_pEffect)
		return TriggerNode::Refresh(now);
	if (m_Settings.nShape == SHAPE_ON_ACTIVATION)
	{
		const int32_t result = TriggerNode::Refresh(now);
		// The flag is true from construction, so the effect also plays at the first refresh
		// without any command.
		if (std::exchange(m_bActivated, false))
			m_pEffect->Start(m_World, GetScene(), true, this);
		return result;
	}

	if (std::exchange(m_bEnablePending, false) && !m_bAmbient)
		Enable();
	if (m_bAmbient && now.GetValue() > 0) // the time while a level loads
		PlayNowAndThen(now);
	return TriggerNode::Refresh(now);
}

void SFXNode::PlayNowAndThen(KRAbsoluteTime now)
{
	// The first call only chooses a time. While switched off, the chosen time stands still, so
	// switching on after it has passed starts the effect at once.
	const bool isChosen = m_tNextStart.GetValue() >= 0;
	if (isChosen && (!m_bActivated || now < m_tNextStart))
		return;
	if (isChosen)
		m_pEffect->Start(Translation(GetPos() + ChooseOffset()), GetScene());
	// An interval of 5 with a chance of 2 gives pauses of 3 to 7 seconds. A larger chance could
	// make them negative, hence the floor of 0.
	const float pause = m_Settings.fInterval + RandomBetween(-m_Settings.fChance, m_Settings.fChance);
	m_tNextStart = now + KRAbsoluteTime::FromSeconds(std::max(pause, 0.0f));
}

KRVECTOR3 SFXNode::ChooseOffset() const
{
	if (m_Settings.nShape == SHAPE_BOX)
	{
		const KRVECTOR3 most = m_Settings.vHalfSize / 2;
		return {RandomBetween(-most.x, most.x), RandomBetween(-most.y, most.y), RandomBetween(-most.z, most.z)};
	}
	if (m_Settings.nShape != SHAPE_CYLINDER)
		return {};
	// The reach is divided between x and y, so the point cannot leave the radius: a reach of 8
	// with a share of 0.25 gives 2 and 6, which is about 6.3 from the axis.
	const float reach = RandomShare() * m_Settings.fRadius, share = RandomShare();
	return {share * reach * RandomSign(), (1 - share) * reach * RandomSign(),
	        RandomShare() * (m_Settings.fTop - m_Settings.fBottom)};
}

void SFXNode::ListChunks(Chunks &chunks)
{
	TriggerNode::ListChunks(chunks);
	chunks({CHUNK_AMBIENT, "ambient"}, m_bAmbient);
	if (std::string effect = m_sEffect; chunks({CHUNK_EFFECT, "effect"}, FixedText(effect, STORED_NAME_SIZE)))
		SetEffect(effect.c_str());
	chunks(CHUNK_RESERVED, Padding(STORED_NAME_SIZE));
}

int32_t SFXNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<SFXNode> WORDS[] = {
	    {Whole("activate"), Exactly(1), [](auto &node, Arguments in) { node.Activate(in.Boolean(0)); }},
	    {"acti", ANY, NO_EFFECT},
	    {Whole("checkpoint"), ANY, NO_EFFECT},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return TriggerNode::HandleCommand(word, arguments, count, result);
}
