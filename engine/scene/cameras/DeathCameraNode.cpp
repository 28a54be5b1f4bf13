/*
 * Plays a short sequence timed from m_tStarted: the camera hovers over the body, turns and sinks
 * towards the killer, narrows the view, and fades the screen. ShowDeath restarts the clock and
 * plans the turn once; Refresh and RenderGeometry then work out their state from the time passed,
 * so nothing accumulates from frame to frame. The width of the view is borrowed: it is saved at
 * the start and given back by the destructor.
 */
#include "engine/scene/cameras/DeathCameraNode.h"

#include "engine/collision/Collision.h"
#include "engine/foundation/KRMath.h"
#include "engine/render/RenderUtility.h"
#include "engine/render/textures/TextureManager.h"
#include "engine/scene/cameras/CameraManager.h"
#include "engine/scene/cameras/ViewPortField.h"
#include "engine/scene/level/Environment.h"
#include "engine/script/TimeManager.h"

#include <algorithm>

namespace
{
constexpr float HOVER_HEIGHT = 150, HOVER_RADIUS = 5;
// Nearly straight down. The small part along the body's Y axis leaves a horizontal direction, from
// which an upright camera can take its heading.
constexpr KRVECTOR3 HOVER_VIEW = {0, -0.1f, -0.98f}; // in the body's axes
constexpr float END_HEIGHT = 15;
constexpr float HALF_WIDTH_AT_KILLER = 70;
constexpr float LEAST_DEATH_FOV = 5, MOST_DEATH_FOV = 170;

// Seconds
constexpr float TURN_DELAY = 0.75f, TURN_DURATION = 0.5f;
constexpr float ZOOM_DELAY = 1, ZOOM_DURATION = 0.5f;
constexpr float FADE_DELAY = 1.5f, FADE_DURATION = 1;
} // namespace

DeathCameraNode::DeathCameraNode()
    : BaseCameraNode(CAMERA_DEATH), m_tStarted(gTimeManager->GetGameTime()),
      m_nFadeTexture(gTextureManager->AcquireTexture("scrollback"))
{
}

DeathCameraNode::~DeathCameraNode()
{
	if (ViewPortField *view = m_pView.Get())
		view->SetFOVX(m_fSavedFOV);
	gTextureManager->ReleaseTexture(m_nFadeTexture);
}

void DeathCameraNode::SetInitialView()
{
	m_tStarted = gTimeManager->GetGameTime();
}

void DeathCameraNode::ShowDeath(Node &body, Node *killer)
{
	SetInitialView();
	m_pBody = &body;
	m_Turn.reset();
	ViewPortField *view = gCameraManager->FindView(&body);
	if (!view)
		return;
	// Saved only once: a second call could otherwise take the zoomed width for the original.
	// GetFOVX gives radians, SetFOVX takes degrees.
	if (!m_pView)
		m_fSavedFOV = Degrees(view->GetFOVX());
	m_pView = view;

	// PlanTurn reads the camera's present transform as its start, so the hovering place must be
	// set before it. Without a killer, or when he killed himself, there is no turn and the camera
	// stays above.
	HoverOver(body);
	if (killer && killer != &body)
		PlanTurn(body, *killer);
}

void DeathCameraNode::HoverOver(const Node &body)
{
	// A ceiling lowers the camera: when the sweep is stopped at 0.4 of the way, the height is 150
	// * 0.4 = 60.
	const auto ceiling = gEnvironment->SphereIntersectsAnything(
	    body.GetScene(), {body.GetPos(), WORLD_UP * HOVER_HEIGHT, HOVER_RADIUS, SWEEP_COLLIDEABLE | SWEEP_SHOT, &body});
	const float height = HOVER_HEIGHT * (ceiling ? ceiling->fraction : 1);
	JumpTo(body.GetTransform(), body.GetScene());
	Look(body.GetPos() + WORLD_UP * height, TransformDirection(HOVER_VIEW, body.GetTransform()));
}

void DeathCameraNode::PlanTurn(const Node &body, const Node &killer)
{
	const KRVECTOR3 way = killer.GetPos() - body.GetPos();
	// Two nodes in the same place give no direction to normalize, so the camera keeps the one it
	// has.
	const KRMATRIX facing = way == KRVECTOR3() ? GetTransform() : SetMatFromViewVec(Normalized(way));
	Turn &turn = m_Turn.emplace(Turn());
	QuatRotationMatrix(&turn.from, &GetTransform());
	QuatRotationMatrix(&turn.to, &facing);
	turn.vFrom = GetPos();
	turn.vTo = body.GetPos() + WORLD_UP * END_HEIGHT;
	// The angle that shows 70 units to either side at the killer's distance: 90 degrees at 70
	// units, about 10 at 800. Distance 0 would give 180 and is cut to 170.
	turn.fZoomedFOV =
	    std::clamp(Degrees(2 * std::atan2(HALF_WIDTH_AT_KILLER, Length(way))), LEAST_DEATH_FOV, MOST_DEATH_FOV);
}

// The clock counts milliseconds. For the turn, 1000 ms gives (1 - 0.75) / 0.5 = 0.5; before the
// delay the result stays 0, after the end 1.
float DeathCameraNode::GetProgress(KRAbsoluteTime now, float delay, float duration) const
{
	return std::clamp((float((now - m_tStarted).GetValue()) / 1000 - delay) / duration, 0.0f, 1.0f);
}

void DeathCameraNode::TurnToKiller(KRAbsoluteTime now)
{
	// The sine starts fast and slows into the end: halfway through the time, 0.71 of the turn is
	// done. The zoom below runs evenly.
	const float share = std::sin(PI / 2 * GetProgress(now, TURN_DELAY, TURN_DURATION));
	const KRVECTOR3 position = Lerp(m_Turn->vFrom, m_Turn->vTo, share);
	KRQUATERNION rotation;
	KRMATRIX placement;
	QuatSlerp(&rotation, &m_Turn->from, &m_Turn->to, share);
	MatPosRotQuaternion(&placement, &rotation, position);
	SetTransform(placement);
	if (ViewPortField *view = m_pView.Get())
		view->SetFOVX(Lerp(m_fSavedFOV, m_Turn->fZoomedFOV, GetProgress(now, ZOOM_DELAY, ZOOM_DURATION)));
}

int32_t DeathCameraNode::Refresh(KRAbsoluteTime now)
{
	if (m_Turn)
		TurnToKiller(now);
	else if (const Node *body = m_pBody.Get())
		SetPos(Flat(body->GetPos()) + WORLD_UP * GetPos().z);
	return BaseCameraNode::Refresh(now);
}

void DeathCameraNode::RenderGeometry(BaseCameraNode *, uint32_t, KRAbsoluteTime)
{
	const uint32_t alpha = ToUInt32(255 * GetProgress(gTimeManager->GetGameTime(), FADE_DELAY, FADE_DURATION));
	if (alpha)
		gRenderUtility->DrawScreenSpacePolygon(m_nFadeTexture, nullptr, nullptr, alpha); // of black
}
