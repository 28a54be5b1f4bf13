#pragma once

#include "engine/collision/RigidBodyState.h"
#include "engine/foundation/KRTypes.h"

#include <array>

class KRSceneContainer;

enum WheelType : int32_t
{
	WHEEL_NONE = -1,
	WHEEL_LEFT_FRONT,
	WHEEL_RIGHT_FRONT,
	WHEEL_LEFT_REAR,
	WHEEL_RIGHT_REAR,
	WHEEL_LEFT_MID_FRONT,
	WHEEL_RIGHT_MID_FRONT,
	WHEEL_LEFT_MID_REAR,
	WHEEL_RIGHT_MID_REAR,
	MOST_WHEELS
};

enum Gear : int32_t
{
	GEAR_NEUTRAL = 0,
	GEAR_REVERSE = 1,
	GEAR_FORWARD = 3
};

// How a vehicle moves. Along the ground it is a "kinematic bicycle": it goes where its wheels point and never skids.
// Height, pitch and roll are those of a body on a spring and a damper for each wheel. It feels only the terrain under
// its wheels: whoever lays its path keeps it clear of walls. Its position is its centre of gravity.
class VehicleDynamics
{
public:
	static constexpr float FULL_LOCK = 40;        // degrees, at a steering of 1
	static constexpr float FULL_THROTTLE = 0.8f;  // the cruise control gives as much
	static constexpr float LONGEST_STEP = 0.018f; // seconds: Process is given no more at once

	struct Chassis
	{
		float fWheelBase = 120, fWheelTrack = 70;
		float fCGHeight = 0, fCGXOffset = 0; // from the ground midway between the axles
		float fRenderZOffset = 0;            // of the model's origin below the centre of gravity
		bool bTracked = false;

		float fMaxSpeed = 100;
		float fAccelerationRate = 0.5f, fBrakeRate = 2; // 1 is five metres a second, each second
		float fRollStopRate = 0.95f;                    // what a tenth of a second of coasting leaves of the speed
	};
	struct Controls
	{
		float fThrottle = 0, fBrake = 0;
		float fSteering = 0; // -1 to 1, above 0 to the left
	};

	VehicleDynamics();

	// What it is. Only a wheel with a radius carries it.
	void SetMass(float mass);
	float GetMass() const { return m_Body.mass; }
	RigidBodyState &GetRigidBody() { return m_Body; }
	void SetWheelRadius(WheelType wheel, float radius);
	void SetWheelSpringConstant(WheelType wheel, float constant);  // acceleration for each unit of travel
	void SetWheelDampingConstant(WheelType wheel, float constant); // and for each unit a second
	void SetWheelRestingSuspensionOffset(WheelType wheel, float offset);
	void SetWheelMaxSuspensionOffset(WheelType wheel, float offset);
	void SetWheelFrontWheelLinkID(WheelType wheel, WheelType other) { m_aWheels[wheel].nFrontLink = other; }
	void SetWheelRearWheelLinkID(WheelType wheel, WheelType other) { m_aWheels[wheel].nRearLink = other; }
	WheelType GetWheelFrontWheelLinkID(WheelType wheel) const { return m_aWheels[wheel].nFrontLink; }
	WheelType GetWheelRearWheelLinkID(WheelType wheel) const { return m_aWheels[wheel].nRearLink; }

	// Where it is
	void Reset(); // at a standstill, in neutral
	void SetPosition(KRVECTOR3 position);
	void SetAttitude(const KRMATRIX &rotation);
	void PlaceOnGround(KRSceneContainer *scene);
	KRVECTOR3 GetPosition() const { return m_vPosition; }
	KRMATRIX GetAttitude() const;
	KRVECTOR3 GetModelOffset() const { return {-m_Chassis.fCGXOffset, 0, -m_Chassis.fRenderZOffset}; }
	KRMATRIX GetModelMatrix() const;

	// Driving
	void SetGear(Gear gear) { m_nGear = gear; }
	Gear GetGear() const { return m_nGear; }
	void SetCruiseControl(bool on, float speed = 0); // the gear says which way
	void Process(KRSceneContainer *scene, float seconds);
	bool IsOverTerrain() const { return m_bOverTerrain; } // with any wheel; otherwise it keeps its height
	float GetSpeed() const { return m_fSpeed; }           // below 0 backwards
	KRVECTOR3 GetVelocity() const;

	// Shoves
	void AddLinearVelocity(KRVECTOR3 change);
	void AddAngularVelocityLocalSpace(KRVECTOR3 change); // radians a second
	void AddAngularImpulse(KRVECTOR3 impulse);           // in the world's axes

	// The wheels as they are shown. Angles are radians.
	KRVECTOR3 GetWheelPosition(WheelType wheel) const; // of its foot at rest, in the vehicle's axes
	float GetSuspensionOffset(WheelType wheel) const;  // 0 while it hangs
	float GetRenderOffset(WheelType wheel) const;      // upwards, from where it rests
	float GetMaxWheelRenderOffset() const;             // 0 without wheels
	float GetWheelCurrentRotation(WheelType wheel) const { return m_aWheels[wheel].fRotation; }
	float GetWheelRelativeHeading(WheelType wheel) const;
	void RenderGeometry() const; // the springs, for whoever looks for a fault

	Chassis m_Chassis;
	Controls m_Controls;

private:
	struct Wheel
	{
		float fRadius = 0;
		float fSpring = 60, fDamping = 7;
		float fRestingOffset = 5, fMaxOffset = 10;
		WheelType nFrontLink = WHEEL_NONE, nRearLink = WHEEL_NONE;

		float fLift = 0; // of the ground, above where its foot would rest
		float fRotation = 0;
	};
	// What the wheels do to the hull, when each asks for so much at its own place: a plane through all their wishes.
	struct Sway
	{
		float fHeave = 0, fPitch = 0, fRoll = 0;
	};
	using WheelValues = std::array<float, MOST_WHEELS>;

	float ChooseSpeed(float seconds) const;
	float GetYawRate() const;
	void Travel(float seconds);
	void RideOnSprings(KRSceneContainer *scene, float acceleration, float seconds);
	void StopAtBumpers();
	WheelValues FeelGround(KRSceneContainer *scene);
	Sway FitSway(const WheelValues &values) const;
	template <class Visit>
	void ForEachWheel(Visit visit) const;

	RigidBodyState m_Body;
	std::array<Wheel, MOST_WHEELS> m_aWheels;

	Gear m_nGear = GEAR_NEUTRAL;
	bool m_bCruiseControl = false;
	float m_fCruiseSpeed = 0;

	KRVECTOR3 m_vPosition;
	KRVECTOR3 m_vAngles; // roll, pitch and heading
	float m_fSpeed = 0;
	KRVECTOR3 m_vDrift, m_vSpin; // what springs and shoves add to the driving
	bool m_bOverTerrain = true;
	bool m_bAsleep = false; // it stands still, and need not feel the ground
};
