/*
 * Holds what the kinds of camera share: the eye's position and directions, its scene, shaking,
 * view matrix, clipping planes and script words. The world matrix is the source; SetTransform
 * copies its rows into the vectors from which the view matrix and the listener are fed. Refresh
 * runs each frame, first the node, then the vectors, the nearest portal, the shake and the
 * listener. The nearest portal found there is used later for the lighting. Commands and variables
 * not known here go on to the base classes.
 */
#include "engine/scene/cameras/BaseCameraNode.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/collision/Collision.h"
#include "engine/foundation/KRMath.h"
#include "engine/render/KRRenderer.h"
#include "engine/scene/cameras/ViewPortField.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/scene/level/PortalNode.h"
#include "engine/script/Variable.h"
#include "engine/script/Words.h"
#include "platform/wii/InputManager.h"

#include <algorithm>
#include <cfloat>

BaseCameraNode *gCamera = nullptr;

namespace
{
constexpr float RADIUS = 100;
constexpr KRVECTOR3 SHAKE_STIFFNESS = {1.5f, 1.1f, 1.5f};
constexpr float SHAKE_DAMPING = 0.9f; // what is left of the velocity after a frame
constexpr KRVECTOR3 MOST_SHAKE = {0.5f, 0.5f, 0.5f};
constexpr float LEAST_BLAST_DISTANCE = 1;
constexpr size_t NEAR_PLANE = 4;
constexpr float NEAR_PLANE_BEHIND_EYE = 5;
constexpr float REACH_THROUGH_PORTAL = 80; // of an eye from the scene of its body
} // namespace

BaseCameraNode::BaseCameraNode(CameraType type)
{
	// Added to the bits that the base constructors have set, since a node carries those of its
	// bases too.
	m_nClassMask |= NODECLASS_CAMERA;
	SetCameraType(type);
	SetFloating(true);
	SetFlag(NODE_OWNED_BY_OTHER, true);
	SetBSRadius(RADIUS);
}

BaseCameraNode::~BaseCameraNode()
{
	// Keeps the global from pointing at a destroyed camera; if another camera is current, it stays
	// so.
	if (gCamera == this)
		gCamera = nullptr;
}

void BaseCameraNode::LoadBindings()
{
	// A kind of camera without a binding set returns null and loads nothing.
	if (GetBindingSet())
		gInputManager->LoadBindings(GetBindingSet());
}

void BaseCameraNode::UnloadBindings()
{
	if (GetBindingSet())
		gInputManager->UnloadBindings(GetBindingSet());
}

// ---- Where it is and looks

void BaseCameraNode::SetTransform(const KRMATRIX &world, bool movePhysics)
{
	// The base must store the new matrix first, for the vectors are read from m_World.
	BoneNode::SetTransform(world, movePhysics);
	TakeVectorsFromTransform();
}

void BaseCameraNode::TakeVectorsFromTransform()
{
	// Row 0 is right, row 1 the view and row 2 up. They are normalized because the matrix may
	// carry a scale.
	m_vRight = Normalized(m_World.GetRow(0));
	m_vView = Normalized(m_World.GetRow(1));
	m_vUp = Normalized(m_World.GetRow(2));
	m_vPosition = m_World.GetPos();
}

void BaseCameraNode::JumpTo(const KRMATRIX &world, KRSceneContainer *scene)
{
	Place(world);
	SetScene(scene);
}

KRMATRIX BaseCameraNode::SetMatFromViewVec(KRVECTOR3 view)
{
	// Looking straight along WORLD_UP, the cross product is zero and gives no right; the x axis
	// then stands in. With WORLD_UP along z, a view of {0, 1, 0} gives right {1, 0, 0} and up {0,
	// 0, 1}.
	KRVECTOR3 right = Normalized(Cross(view, WORLD_UP));
	if (right == KRVECTOR3())
		right = {1, 0, 0};
	return MatrixFromRows(right, view, Normalized(Cross(right, view)));
}

void BaseCameraNode::Look(KRVECTOR3 position, KRVECTOR3 view)
{
	KRMATRIX world = SetMatFromViewVec(Normalized(view));
	world.SetPos(position);
	// Named with its class so that an override in a derived camera is passed over.
	BaseCameraNode::SetTransform(world);
}

int32_t BaseCameraNode::Refresh(KRAbsoluteTime now)
{
	Node::Refresh(now);
	// A carrier can move the matrix without going through SetTransform here, so the vectors are
	// taken again before anything below uses them.
	if (GetCarrier())
		TakeVectorsFromTransform();
	FindNearestPortal();
	Shake();
	gAudioManager->SetListenerPosition(m_vPosition.x, m_vPosition.y, m_vPosition.z);
	gAudioManager->SetListenerOrientation(m_vView, m_vUp);
	return REFRESH_DONE;
}

void BaseCameraNode::FindNearestPortal()
{
	// Cleared first, so that a camera without a scene, or in one without a fitting portal, keeps
	// no old one.
	m_pNearestPortal = nullptr;
	if (!GetScene())
		return;
	float least = FLT_MAX;
	// Squared distances order the portals just as well and save the root. A portal without an
	// opposite face does not count.
	for (PortalNode *portal : GetScene()->GetPortals())
		if (const float distance = DistanceSquared(GetPos(), portal->CalcCenter());
		    portal->GetOppositeFace() && distance < least)
		{
			m_pNearestPortal = portal;
			least = distance;
		}
}

// An eye passes a portal a little before or after its body. Where it has missed one, it would never find back: there it
// is beyond the portal's plane, though not through it.
void BaseCameraNode::StayWith(const Node &followed)
{
	// True for a portal that leads to the followed node's scene, with the eye on or beyond its
	// plane and less than 80 from its face.
	const auto liesBetween = [&](const PortalNode *portal)
	{
		return portal->GetSceneBehind() == followed.GetScene() &&
		       SignedDistance(portal->GetFacePlane(), GetPos()) <= 0 &&
		       portal->CalculateDistanceToFace(GetPos()) < REACH_THROUGH_PORTAL;
	};
	// One such portal is enough to leave the eye in its own scene for now. Otherwise, and also
	// without a scene or portals, it joins the followed node.
	if (!GetScene() || std::ranges::none_of(GetScene()->GetPortals(), liesBetween))
		SetScene(followed.GetScene());
}

// ---- Shaking

void BaseCameraNode::Shake()
{
	const KRVECTOR3 pull = {m_vShakeAngles.x * SHAKE_STIFFNESS.x, m_vShakeAngles.y * SHAKE_STIFFNESS.y,
	                        m_vShakeAngles.z * SHAKE_STIFFNESS.z};
	// A damped spring, stepped once per call. From rest at an angle of 0.1 about x, the pull is
	// 0.15, the velocity becomes -0.135 and the angle -0.035, so it swings past zero and dies
	// away.
	m_vShakeVelocity = (m_vShakeVelocity - pull) * SHAKE_DAMPING;
	// Limits each angle to 0.5 either way; the velocity itself is not limited.
	m_vShakeAngles = Max(-MOST_SHAKE, Min(m_vShakeAngles + m_vShakeVelocity, MOST_SHAKE));
}

void BaseCameraNode::ApplyShockWave(const ShockWaveInfo &wave)
{
	const float distance = Distance(GetPos(), wave.vOrigin);
	// The push falls with distance: a force of 10 gives 0.5 at 20 and 2 at 5. Below a distance of
	// 1 it grows no further, which also avoids dividing by zero. It replaces the velocity instead
	// of adding to it.
	if (distance <= wave.fRange)
		m_vShakeVelocity = KRVECTOR3{1, 1, 1} * (wave.fForce / std::max(distance, LEAST_BLAST_DISTANCE));
}

// ---- Drawing

KRMATRIX BaseCameraNode::GetViewMatrix() const
{
	// Turned at the origin and moved afterwards: far out, eye plus view has too few bits left for the direction.
	KRMATRIX turn, shake;
	MatLookAt(&turn, {}, m_vView, m_vUp);
	MatRotationYawPitchRoll(&shake, m_vShakeAngles.x, m_vShakeAngles.y, m_vShakeAngles.z);
	// Vectors are rows, so the factors work from left to right: the eye goes to the origin, the
	// world turns into view space, and the shake comes last, about the eye.
	return Translation(-m_vPosition) * turn * shake;
}

void BaseCameraNode::SetView() const
{
	gKRRenderer->SetTransform(KRTRANSFORM_VIEW, GetViewMatrix());
}

void BaseCameraNode::GetPlanesFromProjMat(const KRMATRIX &projection, float near)
{
	const KRMATRIX m = GetViewMatrix() * projection;
	// With row vectors, column 3 of the product yields w and the others x, y and z. A point is
	// inside while w + sign * x is not negative, so column 3 plus or minus another column is a
	// plane whose normal points inwards.
	const auto side = [&m](int column, float sign)
	{
		KRPLANE plane = {m.m[0][3] + sign * m.m[0][column], m.m[1][3] + sign * m.m[1][column],
		                 m.m[2][3] + sign * m.m[2][column], m.m[3][3] + sign * m.m[3][column]};
		PlaneNormalize(&plane);
		return plane;
	};
	// The order is fixed: NEAR_PLANE picks the fifth entry by its index.
	m_Planes = {side(1, -1), side(0, 1), side(1, 1), side(0, -1), side(2, 1), side(2, -1)};
	// Works because the plane is normalized, so d is in world units. With near at 10 the eye is at
	// -10 from the plane; adding 5 + 10 makes that 5, which puts the plane 5 behind the eye.
	m_Planes[NEAR_PLANE].d += NEAR_PLANE_BEHIND_EYE + near;
}

void BaseCameraNode::RenderGeometry(BaseCameraNode *, uint32_t pass, KRAbsoluteTime time)
{
	// Draws only for a first-person camera, and needs the global clipper to exist.
	if (GetCameraType() == CAMERA_FIRST_PERSON && gGlobalClipper)
		gGlobalClipper->GetMasterView()->RenderFirstPersonGeometry(this, pass, time);
}

bool BaseCameraNode::CalculateAveragePointLight(KRVECTOR3 *position, KRCOLORVALUE *color, float *range)
{
	// True only if the light comes from a portal's boundary. Otherwise Node fills in the same
	// outputs and the answer is false.
	if (GetScene() &&
	    GetScene()->CalculatePortalBoundaryPointLight(GetPos(), m_pNearestPortal.Get(), position, color, range))
		return true;
	Node::CalculateAveragePointLight(position, color, range);
	return false;
}

void BaseCameraNode::RefreshEffectingLight()
{
	CalculateAveragePointLight(&m_EffectingLight.vPosition, &m_EffectingLight.color, &m_EffectingLight.fRange);
}

// ---- Scripts

bool BaseCameraNode::TakesHelpPage(const char *word, Arguments in)
{
	if (FourCC(word) != FourCC("help") || !in.Has(0))
		return false;
	const float page = in.Number(0);
	// Each class takes page 1 and lowers a higher number in the argument itself, so that the base
	// class asked next sees its own page 1.
	if (page > 1)
		in.Get(0)->SetNumber(page - 1);
	return page <= 1;
}

void BaseCameraNode::GoTo(Arguments in)
{
	const Node *node = FindHandler<Node>(in.Text(0));
	if (!node)
		return;
	SetPos(node->GetPos());
	// Equal positions show that SetPos has worked. Only then does the camera take the node's
	// scene; its own transform is passed, so nothing else moves.
	if (GetPos() == node->GetPos()) // some kinds cannot be moved
		JumpTo(GetTransform(), node->GetScene());
}

int32_t BaseCameraNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	// Without a number, "faster" doubles the speed and "slower" halves it: 10 becomes 20 or 5.
	static constexpr Word<BaseCameraNode> WORDS[] = {
	    {"addshake", Exactly(3, PASS_ON), [](auto &camera, Arguments in) { camera.AddShake(in.Vector(0)); }},
	    {"faster", ANY, [](auto &camera, Arguments in) { camera.m_fSpeed += in.Number(0, camera.m_fSpeed); }},
	    {"slower", ANY, [](auto &camera, Arguments in) { camera.m_fSpeed -= in.Number(0, camera.m_fSpeed / 2); }},
	    {"speed", AtLeast(1), [](auto &camera, Arguments in) { camera.m_fSpeed = in.Number(0); }},
	    {"goto", AtLeast(1), [](auto &camera, Arguments in) { camera.GoTo(in); }},
	    {Whole("setocttree"), Exactly(1),
	     [](auto &camera, Arguments in) { gEnvironment->MoveToScene(camera, in.Text(0).c_str()); }},
	    // No kind of camera has a use for what these set.
	    {"fire", ANY, NO_EFFECT},
	    {"lock", ANY, NO_EFFECT},
	    {"unlock", ANY, NO_EFFECT},
	    {"view", ANY, NO_EFFECT},
	    {Whole("shake"), ANY, NO_EFFECT},
	    {"sensitivity", Exactly(1, REFUSE), NO_EFFECT},
	};
	if (TakesHelpPage(word, {arguments, count, result}))
		return HANDLED;
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return BoneNode::HandleCommand(word, arguments, count, result);
}

int32_t BaseCameraNode::GetConsoleVariable(const char *name, Variable *variable)
{
	static constexpr std::string_view OF_FOCUS = "focus.";
	const std::string_view wanted = name;
	// "focus.x" asks the focus handler for "x". Without a handler the name is not handled, and the
	// list below is not tried.
	if (wanted.starts_with(OF_FOCUS))
		return GetFocusHandler() ? GetFocusHandler()->GetConsoleVariable(name + OF_FOCUS.size(), variable)
		                         : NOT_HANDLED;

	// Not static like the table of words, for it holds the addresses of this one camera's fields.
	const struct
	{
		const char *name, *title;
		Variable::Kind kind;
		void *field;
	} variables[] = {
	    {"pos", " pos", Variable::Vector, &m_vPosition},          {"view", " view", Variable::Vector, &m_vView},
	    {"viewx", " viewx", Variable::Float, &m_vView.x},         {"viewy", " viewy", Variable::Float, &m_vView.y},
	    {"viewz", " viewz", Variable::Float, &m_vView.z},         {"up", " up vector", Variable::Vector, &m_vUp},
	    {"focus", " Focus", Variable::Object, GetFocusHandler()},
	};
	for (const auto &candidate : variables)
		if (wanted == candidate.name)
		{
			variable->PointAt(GetName() + std::string(candidate.title), candidate.kind, candidate.field);
			return HANDLED;
		}
	// Reached for names such as "x" or "radius", which Node knows.
	return Node::GetConsoleVariable(name, variable);
}
