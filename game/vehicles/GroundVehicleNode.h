#pragma once

#include "engine/effects/EffectRef.h"
#include "engine/mesh/GeometryDecal.h"
#include "engine/mesh/SkinnedMeshNode.h"
#include "game/vehicles/VehicleMount.h"
#include "game/weapons/FireData.h"

#include <optional>

class Spawner;
class TargetNode;
class VehicleDynamics;

// What the node factory knows of one kind of vehicle.
struct VehicleKind
{
	const char *className; // "m2_nest": of the node and its script
	const char *name;      // "MGNest": of its "gnd" file
	bool isEnemy = false;
	int32_t seatedAnimation = 230;
	bool isNest = false; // it does not smoke, is entered from behind, and its gunner can duck away
};

// A carrier, a car, a tank or a machine-gun nest. Unlike a figure it faces +X. It drives along way points by itself
// once it has a crew, who only work its guns. A seat that it does not have is refused, or stands for its own position.
class GroundVehicleNode : public SkinnedMeshNode, public GunPlatform
{
public:
	static constexpr int32_t NO_SEAT = -1;
	static constexpr int32_t MOST_MOUNTS = 3;

	// ---- Making, the frame, ending (GroundVehicleNode.cpp)
	explicit GroundVehicleNode(const VehicleKind &kind);
	~GroundVehicleNode() override;
	static GroundVehicleNode *From(Node *node); // null for any other node, and for none
	static const GroundVehicleNode *From(const Node *node);
	void Init(const char *name, bool registerName) override;
	void FinishCreate();      // once it has its model, its scene and its place
	void UpdateVehicleData(); // after it was put elsewhere
	int32_t Refresh(KRAbsoluteTime now) override;

	// ---- What it is
	const char *GetKindName() const { return m_Kind.name; } // "Technical", "BMP", "MGNest", "BRDM" ...
	bool IsNest() const { return m_Kind.isNest; }
	bool IsOpforVehicle() const { return m_bEnemy; }
	int32_t GetHostility() const { return m_bEnemy ? 0 : 1; } // 1 is friendly
	bool HalvecKilledOnVehicleDeath() const;                  // it has a driver of ours
	int32_t GetSpawnType() const { return m_nSpawnType; }     // a SpawnKind, or -1 when no spawner made it

	// ---- Driving (GroundVehicleNodeDriving.cpp)
	bool ExecuteCommand(uint32_t word, float value); // false for a word that is no drive input
	KRVECTOR3 GetVehicleWorldVelocity() const;
	bool PushPointOutsidePathingBox(KRVECTOR3 *point) const; // true when it was inside
	// The corner, which may be null, is the one to go round by.
	bool SegmentIntersectsPathingBox(KRVECTOR3 from, KRVECTOR3 to, KRVECTOR3 *corner) const;

	// ---- The crew (GroundVehicleNodeCrew.cpp)
	int32_t TakeControl(SkinnedCharacterNode *character, int32_t seat); // null frees the seat. The seat, or NO_SEAT
	void MountPosition(SkinnedCharacterNode &character, int32_t seat);  // a rider changes seats
	void RemoveGunner(const SkinnedCharacterNode &character);
	void RemoveDriver(const SkinnedCharacterNode &character);
	void SetSummonedAI(SkinnedCharacterNode &character, int32_t seat);
	SkinnedCharacterNode *SummonNearestAI(); // null when nobody can come
	void SetUnmannedHalvecVehicle();
	void ReportArrival(Node *node) override;
	bool CanMountGun(const SkinnedCharacterNode &character) const; // from where he stands
	bool IsUsable() const;
	bool IsManned() const;  // somebody sits at a gun
	bool HasGunner() const; // or is on his way to one
	SkinnedCharacterNode *GetFirstGunner() const;
	SkinnedCharacterNode *GetGunner(int32_t seat) const;
	SkinnedCharacterNode *GetDriver() const;
	int32_t FindSeatOf(const SkinnedCharacterNode &character) const; // the last that names him, or NO_SEAT
	int32_t GetMountCount() const;
	const VehicleMount *GetMount(int32_t seat) const; // null for none
	KRVECTOR3 GetMountPosition() const;               // on the ground behind it: where soldiers board
	KRVECTOR3 GetSeatOffset() const;                  // in its own axes: where the last gunner climbed in
	void SetSeatOffset(KRVECTOR3 offset);

	// ---- The guns (GroundVehicleNodeGuns.cpp). Degrees; pitch counts downwards, yaw to the left.
	void InputPitch(int32_t seat, float degrees);
	void InputYaw(int32_t seat, float degrees);
	void PullTrigger(int32_t seat);
	void ReleaseTrigger(int32_t seat);
	bool IsFiring(int32_t seat) const;
	WeaponNode *GetGunWeapon(int32_t seat) const; // null for none
	KRVECTOR3 GetCamAttachPoint(int32_t seat) const;
	KRVECTOR3 GetAimVector(int32_t seat) const;
	KRVECTOR3 GetGunPosition(int32_t seat) const;
	float GetGunPitch(int32_t seat) const; // in the world
	float GetGunYaw(int32_t seat) const;   // in the world, 0 to 360, as Vec3GetPitchYaw counts it
	float GetMinTurretPitch(float turretYaw) const;
	// Where the gunner holds on and stands, in the world; none where the stand has no such bone.
	std::optional<KRMATRIX> GetLHandAttachMat(int32_t seat) const { return GetLimbMatrix(seat, LIMB_LEFT_HAND); }
	std::optional<KRMATRIX> GetRHandAttachMat(int32_t seat) const { return GetLimbMatrix(seat, LIMB_RIGHT_HAND); }
	std::optional<KRMATRIX> GetLFootAttachMat(int32_t seat) const { return GetLimbMatrix(seat, LIMB_LEFT_FOOT); }
	std::optional<KRMATRIX> GetRFootAttachMat(int32_t seat) const { return GetLimbMatrix(seat, LIMB_RIGHT_FOOT); }
	void GetFiringData(FireData &shot, WeaponNode &gun) override;
	void AddRecoil(const SkinnedCharacterNode &gunner, float yaw, float pitch) override;

	// ---- Harm (GroundVehicleNodeDamage.cpp)
	int32_t GetHealth() const { return m_nHealth; }
	bool IsDestroyed() const { return m_nHealth <= 0; }
	void SetHealth(int32_t health); // 0 or less makes a wreck of it, without a bang
	void SetOpforVehicle();
	void KillOccupants(const KRVECTOR3 *push);
	void TakeDamage(float amount, uint32_t kind, KRVECTOR3 point, const KRVECTOR3 *push, int32_t part,
	                bool flag) override;
	// For whoever has just harmed it: books the kill to him, if that has destroyed it.
	void ScoreHit(const SkinnedCharacterNode &shooter, int32_t healthBefore) const;

	// ---- Strikes that are called on it (GroundVehicleNodeStrikes.cpp)
	void SetAirScript(const char *script);
	bool IsStrikeAvailable() const { return m_bStrikeAvailable; } // it has a script, and nobody has called it
	bool IsMortarStrike() const;
	void RequestAirstrike(); // of the kind that the script's name says
	void ResetStrike();
	bool AirStrikeInProgress() const;
	TargetNode *GetStrikeTarget() const; // null until one is requested

private:
	std::optional<KRMATRIX> GetLimbMatrix(int32_t seat, GunnerLimb limb) const;

	const VehicleKind m_Kind;
	bool m_bEnemy = false;
	int32_t m_nSpawnType = -1;
	int32_t m_nHealth = 800;
	bool m_bStrikeAvailable = false;
};
