/*
 * Draws the world through the camera that it has been given and turns the lens settings into a
 * projection. A redraw renders the world first and leaves the rest to the base field. The vertical
 * angle is the only one stored; the horizontal one is worked out from it and the present aspect
 * ratio at each call. The view is registered with the camera manager from construction to
 * destruction, so the manager must outlive it.
 */
#include "engine/scene/cameras/ViewPortField.h"

#include "engine/app/BaseApp.h"
#include "engine/foundation/KRMath.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/scene/cameras/CameraManager.h"
#include "engine/scene/level/Environment.h"
#include "engine/script/Words.h"

#include <algorithm>

namespace
{
constexpr float FIRST_FOV = 50, LEAST_FOV = 0.1f, MOST_FOV = 179; // degrees

// At 180 degrees the tangent of the half angle has no finite value, and at zero the picture has no
// width, so both ends are cut off before the conversion.
float ToSoundRadians(float degrees)
{
	return Radians(std::clamp(degrees, LEAST_FOV, MOST_FOV));
}
} // namespace

ViewPortField::ViewPortField(Field *parent, const KRFLOATRECT &bounds, Environment &environment)
    : m_Environment(environment), m_fFOVY(Radians(FIRST_FOV))
{
	SetFieldParent(parent);
	Field::ResizeField(bounds.left, bounds.top, bounds.right - bounds.left, bounds.bottom - bounds.top);
	gCameraManager->RegisterViewPortField(*this);
}

ViewPortField::~ViewPortField()
{
	SetFocusNode(nullptr);
	gCameraManager->UnregisterViewPortField(*this);
	if (gBaseApp->GetFocusView() == this)
		gBaseApp->SetFocusView(nullptr);
}

// ---- The camera

BaseCameraNode *ViewPortField::GetCamera() const
{
	return m_pCamera.Get();
}

void ViewPortField::SetCamera(BaseCameraNode *camera)
{
	m_pCamera = camera;
}

KRVECTOR3 ViewPortField::GetEyePosition() const
{
	return GetCamera() ? GetCamera()->GetEyePosition() : KRVECTOR3();
}

// The old node hears of its loss while it is still the focus, and the new one of its gain once it
// is stored. Setting the same node again calls neither.
void ViewPortField::SetFocusNode(BoneNode *node)
{
	if (node == GetFocusNode())
		return;
	if (GetFocusNode())
		GetFocusNode()->UponUnFocus();
	m_pFocusNode = node;
	if (node)
		node->UponFocus();
}

// ---- The lens

float ViewPortField::GetAspectRatio() const
{
	const KRVIEWPORT &area = GetViewport();
	// An area without width or height counts as square, which keeps the division in SetFOVX
	// finite.
	return area.width > 0 && area.height > 0 ? float(area.width) * gBaseApp->GetPixelAspect() / float(area.height) : 1;
}

void ViewPortField::SetFOVX(float degrees)
{
	// The tangents of the half angles are to each other as width to height: 90 degrees at 4:3
	// gives 2 * atan(0.75), about 73.7 degrees. A later resize keeps this vertical angle and
	// changes the horizontal one.
	m_fFOVY = 2 * std::atan(std::tan(ToSoundRadians(degrees) / 2) / GetAspectRatio());
}

void ViewPortField::SetFOVY(float degrees)
{
	m_fFOVY = ToSoundRadians(degrees);
}

float ViewPortField::GetFOVX() const
{
	return 2 * std::atan(std::tan(m_fFOVY / 2) * GetAspectRatio());
}

void ViewPortField::SetNearClip(float distance)
{
	// Distances that break 0 < near < far are ignored, so order counts: from 1 and 50000, a near
	// clip of 60000 is taken only after the far clip has been moved beyond it.
	if (distance > 0 && distance < m_fFar)
		m_fNear = distance;
}

void ViewPortField::SetFarClip(float distance)
{
	if (distance > m_fNear)
		m_fFar = distance;
}

KRMATRIX ViewPortField::GetProjectionMatrix() const
{
	KRMATRIX projection;
	MatPerspectiveFOV(&projection, m_fFOVY, GetAspectRatio(), m_fNear, m_fFar);
	return projection;
}

ViewPortField::Ray ViewPortField::GetVectorFromScreenPoint(float x, float y) const
{
	const BaseCameraNode *camera = GetCamera();
	if (!camera)
		return {{}, {0, 1, 0}};
	const float height = std::tan(m_fFOVY / 2);
	// The fractions are stretched to -1 to 1, with y turned round because it counts downwards. For
	// 0.5 and 0.5 both offsets vanish and the view vector remains.
	const KRVECTOR3 right = Cross(camera->GetViewVector(), camera->GetUpVector());
	return {camera->GetEyePosition(),
	        Normalized(camera->GetViewVector() + right * ((2 * x - 1) * height * GetAspectRatio()) +
	                   camera->GetUpVector() * ((1 - 2 * y) * height))};
}

// ---- Drawing

int32_t ViewPortField::FieldRedraw()
{
	RenderWorld();
	return Field::FieldRedraw();
}

void ViewPortField::RenderWorld()
{
	if (!GetCamera())
		return;
	const KRMATRIX projection = GetProjectionMatrix();
	gCamera = GetCamera();
	gCamera->SetView();
	gCamera->GetPlanesFromProjMat(projection, m_fNear);
	UseViewport();
	gKRRenderer->SetTransform(KRTRANSFORM_PROJECTION, projection);
	m_Environment.Render(*this);
}

int32_t ViewPortField::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<ViewPortField> WORDS[] = {
	    {"acam", ANY,
	     [](auto &view, Arguments)
	     {
		     // The wanted type counts only without a focus node, so the focus has to go as well.
		     view.SetFocusNode(nullptr);
		     view.SetWantedCameraType(CAMERA_ANIMATED);
	     }},
	    {"tint", ANY, NO_EFFECT},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return Field::HandleCommand(word, arguments, count, result);
}
