#pragma once

#include "game/vehicles/strikes/AircraftNode.h"

// A helicopter of a strike ("cobra", "ch_46"). It lowers its nose to gain speed and raises it to lose some, and its
// gun turns down to the target.
class HeloNode : public AircraftNode
{
public:
	struct Rotors
	{
		int32_t nFirstBone, nSecondBone;
		bool bTandem; // the second lies flat like the first; else it stands at the tail
	};

	explicit HeloNode(Rotors rotors);
	void Render(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time) override; // clear of the fog

private:
	static constexpr float CRUISING_TILT = 1;

	void MoveCraft(float seconds) override;
	void UpdateOrientation(float seconds) override;
	void Aim(const WeaponNode &gun) override;

	void ChangeSpeed(float seconds);
	void Turn(float seconds);
	void TurnBone(int32_t bone, const KRMATRIX &rotation);

	Rotors m_Rotors;
	float m_fRotorAngle = 0;                           // degrees, as the tilts
	float m_fTilt = 0, m_fDesiredTilt = CRUISING_TILT; // of the nose, without changing where it flies
	float m_fAccelerationShare = 0;                    // that the tilt allows so far
};
