#pragma once

#include "engine/effects/EffectRef.h"
#include "engine/scene/nodes/TriggerNode.h"

// A trigger that plays an effect ("sfx"): at each entry while its count lasts, once each time it is activated, or in
// ambient mode now and then somewhere in its volume. The trigger's interval is then the mean of the pauses in seconds,
// and its chance their spread.
class SFXNode : public TriggerNode
{
public:
	static constexpr int32_t SHAPE_ON_ACTIVATION = -1;

	SFXNode();

	void SetEffect(const char *name);
	void Activate(bool on) { m_bActivated = on; }

	void EnterEvent(Node *mover) override;
	Node *Duplicate(const char *name, const KRVECTOR3 *offset, Node *target) override;
	bool NeedRefresh() const override { return true; }
	int32_t Refresh(KRAbsoluteTime now) override;
	void ListChunks(Chunks &chunks) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	void LeaveEvent(Node *) override {}
	void PlayNowAndThen(KRAbsoluteTime now);
	KRVECTOR3 ChooseOffset() const;

	std::string m_sEffect;
	EffectRef m_pEffect;
	bool m_bAmbient = true, m_bActivated = true;
	KRAbsoluteTime m_tNextStart{-1}; // in ambient mode; -1 until it has been chosen
};
