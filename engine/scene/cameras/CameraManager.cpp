/*
 * Keeps one camera for each registered view and, at a refresh, checks whether its kind is still
 * the one wanted. A view starts with a free camera. After that ChooseCamera asks the focus node,
 * or the view itself when it follows nothing, and has SwitchCameras replace the camera if the
 * granted kind differs. The cameras are owned here and the views are handed plain pointers, so a
 * replacement must reach its view at once.
 */
#include "engine/scene/cameras/CameraManager.h"

#include "engine/scene/cameras/AnimatedCameraNode.h"
#include "engine/scene/cameras/DeathCameraNode.h"
#include "engine/scene/cameras/PlayerCameras.h"
#include "engine/scene/cameras/ViewPortField.h"
#include "engine/script/Words.h"

#include <algorithm>

CameraManager *gCameraManager = nullptr;

namespace
{
constexpr size_t MOST_VIEWS = 4;
constexpr auto KEEP_CAMERA = CameraType(5); // a view's wish for whichever it has

// The kind that a wish gets: all but two need a node to follow.
CameraType Grant(CameraType wish, const BoneNode *focus)
{
	switch (wish)
	{
	case CAMERA_ANIMATED:
		return wish;
	case CAMERA_FIRST_PERSON:
	case CAMERA_MOUSE_LOOK:
	case CAMERA_THIRD_PERSON:
	case CAMERA_OVERHEAD:
	case CAMERA_DEATH:
		return focus ? wish : CAMERA_FREE_ALTERNATE;
	default:
		return CAMERA_FREE_ALTERNATE;
	}
}

std::unique_ptr<BaseCameraNode> MakeCamera(CameraType type)
{
	switch (type)
	{
	case CAMERA_ANIMATED:
		return std::make_unique<AnimatedCameraNode>();
	case CAMERA_FIRST_PERSON:
		return std::make_unique<FirstPersonCameraNode>();
	case CAMERA_MOUSE_LOOK:
		return std::make_unique<MouseLookCameraNode>();
	case CAMERA_THIRD_PERSON:
		return std::make_unique<ThirdPersonCameraNode>();
	case CAMERA_OVERHEAD:
		return std::make_unique<OverheadCameraNode>();
	case CAMERA_DEATH:
		return std::make_unique<DeathCameraNode>();
	default:
		return std::make_unique<FreeCameraNode>();
	}
}
} // namespace

CameraManager::CameraManager()
{
	RegisterAs("cam");
	gCameraManager = this;
}

CameraManager::~CameraManager()
{
	gCameraManager = nullptr;
}

// Granting comes first, so a kind that needs a node is not made without one. The overhead camera
// does not override Follow, so it gets its node as focus handler instead.
std::unique_ptr<BaseCameraNode> CameraManager::AcquireCamera(BoneNode *focus, CameraType type)
{
	std::unique_ptr<BaseCameraNode> camera = MakeCamera(Grant(type, focus));
	camera->Init("camera", false);
	camera->Follow(focus);
	if (camera->GetCameraType() == CAMERA_OVERHEAD)
		camera->SetFocusHandler(focus);
	return camera;
}

int32_t CameraManager::RegisterViewPortField(ViewPortField &view)
{
	if (m_Views.size() == MOST_VIEWS)
		return -1;
	m_Views.push_back({&view, AcquireCamera(nullptr, CAMERA_FREE)});
	// The camera is held by pointer, so its address stays the same when m_Views grows or closes a
	// gap.
	view.SetCamera(m_Views.back().camera.get());
	return GetViewIndex(&view);
}

void CameraManager::UnregisterViewPortField(ViewPortField &view)
{
	const int32_t index = GetViewIndex(&view);
	if (index == -1)
		return;
	m_Views[index].camera->UnloadBindings();
	// The views behind this one move down by one, so an index holds only until a view leaves.
	m_Views.erase(m_Views.begin() + index);
}

int32_t CameraManager::GetViewIndex(const ViewPortField *view) const
{
	const auto found = std::ranges::find(m_Views, view, &View::field);
	return found == m_Views.end() ? -1 : static_cast<int32_t>(found - m_Views.begin());
}

ViewPortField *CameraManager::FindView(const Node *focus) const
{
	// Without the test for null, a null focus would match the first view that follows nothing.
	for (const View &view : m_Views)
		if (focus && view.field->GetFocusNode() == focus)
			return view.field;
	return nullptr;
}

void CameraManager::SwitchCameras(int32_t index, CameraType type, BoneNode *focus)
{
	if (index < 0 || size_t(index) >= m_Views.size())
		return;
	View &view = m_Views[index];
	std::unique_ptr<BaseCameraNode> camera = AcquireCamera(focus, type);
	// Without a focus node the source is the old camera, which must live until its transform,
	// scene and speed are taken over; the assignment further down destroys it.
	const Node &source = focus ? *focus : *view.camera;
	camera->JumpTo(source.GetTransform(), source.GetScene());
	camera->SetSpeed(view.camera->GetSpeed());

	view.camera->UnloadBindings();
	view.camera = std::move(camera);
	view.camera->LoadBindings();
	// This has to follow JumpTo: the third-person and overhead cameras step away from the place
	// they were given there.
	view.camera->SetInitialView();
	gCamera = view.camera.get();
	view.field->SetCamera(gCamera);
}

void CameraManager::UpdateCameraScene(BoneNode &node)
{
	for (const View &view : m_Views)
		if (view.field->GetFocusNode() == &node && view.camera->GetCameraType() == CAMERA_FIRST_PERSON)
		{
			// The position goes first, because JumpTo then takes the camera's own transform, with
			// the new place and the old direction, into the node's scene.
			view.camera->SetPos(node.GetPos());
			view.camera->JumpTo(view.camera->GetTransform(), node.GetScene());
		}
}

// True when the view has a new camera.
bool CameraManager::ChooseCamera(int32_t index)
{
	const View &view = m_Views[index];
	BoneNode *focus = view.field->GetFocusNode();
	const CameraType wish = focus ? focus->GetCameraType() : view.field->GetWantedCameraType();
	if (!focus && wish == KEEP_CAMERA)
		return false;

	// Compares what was granted, not the wish: CAMERA_FREE is granted as CAMERA_FREE_ALTERNATE, so
	// comparing the wish itself would replace the camera at each refresh.
	const bool switches = Grant(wish, focus) != view.camera->GetCameraType() || (focus && m_bSwitchAll);
	if (switches)
		SwitchCameras(index, wish, focus);
	else
		view.camera->Follow(focus);
	return switches;
}

// By index: a camera's animation runs commands, which may end a view.
void CameraManager::Refresh(KRAbsoluteTime now)
{
	for (size_t i = 0; i < m_Views.size(); ++i)
	{
		// A new camera has no time to catch up on, but must take its place before it is drawn.
		const bool isNew = ChooseCamera(static_cast<int32_t>(i));
		// UpdateNodeTime stands first so that it runs for a new camera too; the other way round,
		// || would skip it.
		if (BaseCameraNode &camera = *m_Views[i].camera; camera.UpdateNodeTime(now) || isNew)
			camera.Refresh(now);
	}
	// Cleared only after the loop, so that one request reaches all the views.
	m_bSwitchAll = false;
}

int32_t CameraManager::HandleCommand(const char *word, Variable **, int32_t, Variable *)
{
	return FourCC(word) == FourCC("help") ? HANDLED : NOT_HANDLED;
}
