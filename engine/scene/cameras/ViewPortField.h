#pragma once

#include "engine/scene/BoneNode.h"
#include "engine/ui/Field.h"

class Environment;
class KRLightEnv;

// A field that shows the world through a camera, with its children on top. The camera manager gives it the camera
// that its focus node asks for, and a free one while it has no such node.
class ViewPortField : public Field
{
public:
	struct Ray
	{
		KRVECTOR3 vOrigin, vDirection; // the eye, and a unit vector away from it
	};

	ViewPortField(Field *parent, const KRFLOATRECT &bounds, Environment &environment);
	~ViewPortField() override;

	// The camera
	BaseCameraNode *GetCamera() const;      // null only for a view too many
	void SetCamera(BaseCameraNode *camera); // the camera manager's call
	KRVECTOR3 GetEyePosition() const;
	BoneNode *GetFocusNode() const { return m_pFocusNode.Get(); }
	void SetFocusNode(BoneNode *node);                                 // null for none
	CameraType GetWantedCameraType() const { return m_nWantedCamera; } // while there is no focus node
	void SetWantedCameraType(CameraType type) { m_nWantedCamera = type; }

	// The lens. Angles are set in degrees and read in radians; each of the two follows from the other.
	void SetFOVX(float degrees);
	void SetFOVY(float degrees);
	float GetFOVX() const;
	float GetFOVY() const { return m_fFOVY; }
	float GetAspectRatio() const; // width over height, as the player sees it
	void SetNearClip(float distance);
	void SetFarClip(float distance);
	float GetNearClip() const { return m_fNear; }
	float GetFarClip() const { return m_fFar; }
	KRMATRIX GetProjectionMatrix() const;
	Ray GetVectorFromScreenPoint(float x, float y) const; // fractions of this field, from its top left corner
	virtual int32_t GetCurrentZoomLevel() const { return 0; }

	// Drawing
	int32_t FieldRedraw() override;
	virtual void PushLensEffects(KRLightEnv &) {} // for each scene that is seen with night vision
	virtual void RenderFirstPersonGeometry(BaseCameraNode *, uint32_t, KRAbsoluteTime) {}

	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

protected:
	Environment &GetEnvironment() const { return m_Environment; }
	void RenderWorld();

private:
	Environment &m_Environment;
	Handle<BaseCameraNode> m_pCamera; // the manager's
	Handle<BoneNode> m_pFocusNode;
	CameraType m_nWantedCamera = CAMERA_FREE;
	float m_fFOVY; // radians
	float m_fNear = 1, m_fFar = 50000;
};
