#pragma once

#include "engine/scene/cameras/BaseCameraNode.h"

#include <optional>

class ViewPortField;

// What the player sees when he has died: his body from above, then a turn and a zoom to his killer, then black.
class DeathCameraNode : public BaseCameraNode
{
public:
	DeathCameraNode();
	~DeathCameraNode() override; // gives the view its old width again

	// From the dying character, once a view that follows him has switched to this camera. The killer may be null.
	void ShowDeath(Node &body, Node *killer);

	void SetInitialView() override;
	int32_t Refresh(KRAbsoluteTime now) override;
	void RenderGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time) override; // the fading

private:
	// The move from over the body to the view of the killer
	struct Turn
	{
		KRQUATERNION from, to;
		KRVECTOR3 vFrom, vTo;
		float fZoomedFOV = 0; // degrees
	};

	void HoverOver(const Node &body);
	void PlanTurn(const Node &body, const Node &killer);
	void TurnToKiller(KRAbsoluteTime now);
	float GetProgress(KRAbsoluteTime now, float delay, float duration) const; // 0..1

	Handle<Node> m_pBody;
	Handle<ViewPortField> m_pView;
	float m_fSavedFOV = 0; // degrees
	std::optional<Turn> m_Turn;
	KRAbsoluteTime m_tStarted;
	const int32_t m_nFadeTexture; // one use
};
