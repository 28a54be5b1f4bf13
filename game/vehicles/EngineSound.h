#pragma once

#include "engine/audio/BorrowedSound.h"
#include "engine/foundation/KRTypes.h"

// The noise of a vehicle: one loop at a time, which fades into the next.
class EngineSound
{
public:
	static constexpr int32_t NONE = -1;

	struct Sounds
	{
		int32_t nIdle = NONE, nDrive = NONE; // loops
		int32_t nRev = NONE;                 // once, as it sets off
	};

	void Drive(const Sounds &sounds);
	void Idle(const Sounds &sounds); // an engine that is off stays off
	void SwitchOff() { SetVehicleSound(NONE); }
	void Refresh(KRVECTOR3 position, float seconds);

private:
	bool SetVehicleSound(int32_t loop); // false when that is the present one
	void Apply() const;

	int32_t m_nLoop = NONE;
	BorrowedSound m_pCurrent, m_pFading;
	float m_fFaded = 0; // 0..1
	KRVECTOR3 m_vPosition;
};
