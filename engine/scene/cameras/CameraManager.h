#pragma once

#include "engine/scene/BoneNode.h"
#include "engine/script/Manager.h"

#include <memory>
#include <vector>

class ViewPortField;

// Gives every view a camera of the kind that its focus node asks for, and owns the cameras ("cam").
class CameraManager : public Manager
{
public:
	CameraManager();
	~CameraManager() override;

	// Views come and go by themselves
	int32_t RegisterViewPortField(ViewPortField &view);    // its index; -1, and no camera, when there are four already
	void UnregisterViewPortField(ViewPortField &view);     // releases its camera
	int32_t GetViewIndex(const ViewPortField *view) const; // -1 when it is not registered
	ViewPortField *FindView(const Node *focus) const;      // the first that follows the node, or null

	// The new camera starts where the focus node is, or else where the old one was. It becomes gCamera.
	void SwitchCameras(int32_t view, CameraType type, BoneNode *focus);
	void SwitchAllAtNextRefresh() { m_bSwitchAll = true; } // those that have a focus node
	void UpdateCameraScene(BoneNode &node);                // it was put somewhere else: its first-person camera follows
	void Refresh(KRAbsoluteTime now);

	void Cleanup() override {}
	uint32_t GetCommandHandlerType() const override { return FourCC("Came"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	struct View
	{
		ViewPortField *field; // takes itself back before it dies
		std::unique_ptr<BaseCameraNode> camera;
	};

	static std::unique_ptr<BaseCameraNode> AcquireCamera(BoneNode *focus, CameraType type);
	bool ChooseCamera(int32_t view);

	std::vector<View> m_Views;
	bool m_bSwitchAll = false;
};

extern CameraManager *gCameraManager;
