#pragma once

#include "engine/foundation/KRMath.h"
#include "engine/scene/BoneNode.h"
#include "engine/scene/EffectingLight.h"

#include <array>

class Arguments;
class PortalNode;

// The node through which a view sees the world, and the listener of all sounds. Its world matrix has the rows right,
// view, up and eye. The camera manager owns and refreshes it; its scene only holds it.
class BaseCameraNode : public BoneNode
{
public:
	explicit BaseCameraNode(CameraType type);
	~BaseCameraNode() override;

	// What the manager calls when the camera comes into a view, and when it leaves
	void LoadBindings();
	virtual void SetInitialView() {}
	void UnloadBindings();
	virtual void Follow(BoneNode *) {} // for the kinds that do

	// Where it is and looks
	void SetTransform(const KRMATRIX &world, bool movePhysics = true) override;
	void JumpTo(const KRMATRIX &world, KRSceneContainer *scene); // through no portal on the way
	int32_t Refresh(KRAbsoluteTime now) override;
	KRVECTOR3 GetEyePosition() const { return m_vPosition; }
	KRVECTOR3 GetViewVector() const { return m_vView; }
	KRVECTOR3 GetUpVector() const { return m_vUp; }
	KRVECTOR3 GetRightVector() const { return m_vRight; }
	KRMATRIX GetBillboard(KRVECTOR3 position) const // for what faces it: X to the right, Y up, Z towards it
	{
		return MatrixFromRows(Cross(m_vUp, -m_vView), m_vUp, -m_vView, position);
	}
	float GetSpeed() const { return m_fSpeed; }
	void SetSpeed(float speed) { m_fSpeed = speed; }
	static KRMATRIX SetMatFromViewVec(KRVECTOR3 view); // upright, at the origin

	// Shaking: yaw, pitch and roll, which swing back like a damped spring
	void AddShake(KRVECTOR3 velocity) { m_vShakeVelocity = m_vShakeVelocity + velocity; } // radians a frame
	KRVECTOR3 GetShakeAngles() const { return m_vShakeAngles; }
	void ApplyShockWave(const ShockWaveInfo &wave) override;

	// Drawing
	KRMATRIX GetViewMatrix() const; // with the shake
	void SetView() const;           // hands it to the renderer
	void GetPlanesFromProjMat(const KRMATRIX &projection, float near);
	const std::array<KRPLANE, 6> &GetPlanes() const { return m_Planes; } // top, left, bottom, right, near, far
	void RenderGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time) override; // the first-person arms
	bool CalculateAveragePointLight(KRVECTOR3 *position, KRCOLORVALUE *color, float *range) override;
	void RefreshEffectingLight(); // before the next is asked for
	const EffectingLight &GetEffectingLight() const { return m_EffectingLight; }

	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
	int32_t GetConsoleVariable(const char *name, Variable *variable) override;

protected:
	void Look(KRVECTOR3 position, KRVECTOR3 view); // upright
	void StayWith(const Node &followed);           // in its scene, unless just a portal lies between them
	// "help" with a page above 1 is for the next class in the chain, one page lower.
	static bool TakesHelpPage(const char *word, Arguments in);

private:
	virtual const char *GetBindingSet() const { return nullptr; } // that steers it, if any
	void TakeVectorsFromTransform();
	void Shake();
	void FindNearestPortal();
	void GoTo(Arguments in);

	KRVECTOR3 m_vPosition, m_vRight{1, 0, 0}, m_vView{0, 1, 0}, m_vUp{0, 0, 1};
	KRVECTOR3 m_vShakeVelocity, m_vShakeAngles;
	float m_fSpeed = 100; // units a second
	std::array<KRPLANE, 6> m_Planes;
	Handle<PortalNode> m_pNearestPortal;
	EffectingLight m_EffectingLight;
};

extern BaseCameraNode *gCamera; // of the view that is being drawn, or was drawn or switched last; null without one
