#pragma once

#include "engine/audio/BorrowedSound.h"
#include "engine/mesh/SkinnedMeshNode.h"
#include "game/vehicles/strikes/StrikeAsset.h"
#include "game/weapons/FireData.h"

class SoundNode;

// An aircraft of a strike ("a10", "harrier"). It faces +X. It flies its runs instruction by instruction, fires its
// ordnance or its gun at the target, and removes itself behind the last. It outlives its target.
class AircraftNode : public SkinnedMeshNode, public GunPlatform
{
public:
	// ---- Its flight (AircraftNode.cpp)
	AircraftNode();
	~AircraftNode() override; // takes its gun and its sound along

	// The launch, in this order
	void SetAttackRuns(std::vector<AttackRun> runs);                     // at least one
	void StrikeInit(const StrikeAsset &start, Node &target, bool first); // the first of a strike spreads the panic
	void SetFlightSound(const char *name, bool positional);              // heard from the first "velocity" on

	int32_t Refresh(KRAbsoluteTime now) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

	// ---- Its arms (AircraftNodeFiring.cpp)
	void GetFiringData(FireData &shot, WeaponNode &gun) override;

protected:
	static constexpr int32_t GUN_BONE = 1;

	// Degrees. More pitch lowers the nose, and more yaw turns it to the left.
	struct Attitude
	{
		void StepTowards(const Attitude &goal, float degrees); // about each axis
		bool IsNear(const Attitude &other, float tolerance) const;

		float fRoll = 0, fPitch = 0, fYaw = 0;
	};

	virtual void MoveCraft(float seconds);
	virtual void UpdateOrientation(float seconds);
	void TakeAttitude(float extraPitch = 0);
	virtual void Aim(const WeaponNode &gun); // before each shot, until the aim is locked

	float m_fSpeed = 0, m_fDesiredSpeed = 0; // units a second
	Attitude m_Attitude, m_Desired;
	bool m_bOriented = true; // it has come round to what is desired
	KRVECTOR3 m_vAim;        // from the gun to the target
	bool m_bAimLocked = false;

private:
	// AircraftNode.cpp
	bool UpdateAircraftStage(float seconds); // true when the last run is over
	bool Execute(StageInstruction &instruction, float seconds);
	void GetNextInstruction();
	void TurnToTarget(bool toTheLeft);
	bool Wait(float length, float seconds);
	void StartFlightSound();
	bool IsFinished() const { return m_nRun >= m_Runs.size(); }
	bool IsLost() const;

	// AircraftNodeFiring.cpp. Firing takes several steps, and answers true at the last.
	void PrepAttackRun();
	void MountWeapon(const std::string &name);
	void DropWeapon();
	bool Fire();
	bool FireOrdinance();
	bool FireWeapon();
	void OpenFire(WeaponNode &gun);

	Handle<Node> m_pTarget;
	KRVECTOR3 m_vTarget; // where it was last
	KRSceneContainer *m_pTargetScene = nullptr;

	std::vector<AttackRun> m_Runs; // its own copy, which flying changes
	size_t m_nRun = 0, m_nStage = STAGE_INBOUND, m_nInstruction = 0;
	float m_fWaitSeconds = 0; // that are left
	float m_fSecondsAtInstruction = 0;
	bool m_bActive = false;

	int32_t m_nOrdnanceLeft = 0;
	Handle<WeaponNode> m_pWeapon;
	int32_t m_nRoundsAtPull = 0;
	bool m_bComesAround = false;
	bool m_bSpreadsPanic = false; // with its first burst

	BorrowedSound m_pFlightSound;    // heard everywhere alike
	Handle<SoundNode> m_pFlybySound; // or from where it is
};
