#pragma once

#include "engine/effects/EffectRef.h"
#include "engine/mesh/GeometryDecal.h"
#include "engine/mesh/SkinnedMeshNode.h"
#include "game/vehicles/PathingBox.h"
#include "game/vehicles/VehicleFile.h"
#include "game/weapons/FireData.h"

#include <optional>

class AmmunitionNode;
class EmitterNode;
class Spawner;
class TargetNode;
struct PathBranch;

// What the node factory knows of one kind of vehicle.
struct VehicleKind
{
	const char *className; // "m2_nest": of the node and its script
	const char *name;      // "MGNest": of its "gnd" file
	bool isEnemy = false;
	int32_t seatedAnimation = 230;
	bool isNest = false; // it does not smoke, is entered from behind, and its gunner can duck away
};

void RegisterGroundVehicleClasses();

// A carrier, a car, a tank or a machine-gun nest. Unlike a figure it faces +X. It drives along way points by itself
// once it has a crew, who only work its guns. A seat that it does not have is refused, or stands for its own position.
class GroundVehicleNode : public SkinnedMeshNode, public GunPlatform
{
public:
	static constexpr int32_t NO_SEAT = -1;

	// How far it has come along its way points.
	struct PathState
	{
		bool bEnded = false;
		int32_t nNext = -1, nAfterNext = -1; // none before it has set off
		KRVECTOR3 vTarget;                   // where the next one lies
	};

	// What a way point, or a script, has told it until further notice.
	struct Orders
	{
		bool bStopsOnSighting = true;
		bool bInvulnerable = false;
	};

	// ---- Making, the frame, ending (GroundVehicleNode.cpp)
	explicit GroundVehicleNode(const VehicleKind &kind);
	~GroundVehicleNode() override;
	static GroundVehicleNode *From(Node *node); // null for any other node, and for none
	static const GroundVehicleNode *From(const Node *node);
	void Init(const char *name, bool registerName) override;
	void FinishCreate();      // once it has its model, its scene and its place
	void UpdateVehicleData(); // after it was put elsewhere
	int32_t Refresh(KRAbsoluteTime now) override;
	void SetVisible(bool visible, bool withCarried = true) override; // while hidden it waits, and is in nobody's way
	void RenderGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

	// ---- What it is
	const char *GetKindName() const { return m_Kind.name; } // "Technical", "BMP", "MGNest", "BRDM" ...
	bool IsNest() const { return m_Kind.isNest; }
	bool IsOpforVehicle() const { return m_bEnemy; }
	int32_t GetHostility() const { return m_bEnemy ? 0 : 1; }               // 1 is friendly
	bool HalvecKilledOnVehicleDeath() const { return m_bFriendlyUnmanned; } // it has a driver of ours
	int32_t GetSpawnType() const { return m_nSpawnType; } // a SpawnKind, or -1 when no spawner made it
	uint32_t GetTriggerKind() const override;
	void SetSpawner(Spawner &spawner, int32_t spawnType, int32_t pathPoint); // which hears of its end

	// ---- Driving (GroundVehicleNodeDriving.cpp)
	bool ExecuteCommand(uint32_t word, float value); // false for a word that is no drive input
	static bool HasPathWord(uint32_t word);          // whether it does it at a way point
	PathState GetPathState() const { return m_Path; }
	void SetPathState(const PathState &state); // after a restart; it stands until it has its crew again
	const Orders &GetOrders() const { return m_Orders; }
	void SetOrders(const Orders &orders) { m_Orders = orders; }
	KRVECTOR3 GetVehicleWorldVelocity() const { return m_File.dynamics.GetVelocity(); }
	bool PushPointOutsidePathingBox(KRVECTOR3 *point) const; // true when it was inside
	// The corner, which may be null, is the one to go round by.
	bool SegmentIntersectsPathingBox(KRVECTOR3 from, KRVECTOR3 to, KRVECTOR3 *corner) const;
	bool IsOnWalkersMap() const { return m_vStand.has_value(); } // as long as it stands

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
	int32_t GetMountCount() const { return int32_t(m_File.aMounts.size()); }
	const VehicleMount *GetMount(int32_t seat) const;              // null for none, and for one without a gun
	KRVECTOR3 GetMountPosition() const;                            // on the ground behind it: where soldiers board
	KRVECTOR3 GetSeatOffset() const { return m_Crew.vSeatOffset; } // in its own axes: where the last gunner climbed in
	void SetSeatOffset(KRVECTOR3 offset) { m_Crew.vSeatOffset = offset; }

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
	CollisionResponse HandleCollision(Node *other, const TRIANGLE_COLLISION_DATA &contact, float *impulse) override;
	void ApplyExplosionForce(const ShockWaveInfo &blast, float distance) override;
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsNode(const Sweep &sweep) override;
	void AddGeometryDecal(Mesh *mesh, int32_t material, GEOMETRYDECAL_MODE mode, const KRMATRIX &matrix) override;
	OBBTree *GetOBBTree() override;
	RigidBodyState *GetRigidBody(int32_t) override { return &m_File.dynamics.GetRigidBody(); }

	// ---- Strikes that are called on it (GroundVehicleNodeStrikes.cpp)
	void SetAirScript(const char *script);
	bool IsStrikeAvailable() const { return m_bStrikeAvailable; } // it has a script, and nobody has called it
	bool IsMortarStrike() const;
	void RequestAirstrike(); // of the kind that the script's name says
	void ResetStrike();
	bool AirStrikeInProgress() const;
	TargetNode *GetStrikeTarget() const; // null until one is requested

private:
	static constexpr float FATAL_DAMAGE = 500000;

	enum Movement
	{
		MOVEMENT_IDLE,
		MOVEMENT_DRIVING,
		MOVEMENT_WAITING, // at a way point
		MOVEMENT_WRECKED
	};
	struct Driving
	{
		Movement nState = MOVEMENT_IDLE;
		int32_t nStartPoint = -1;
		bool bBackwards = false; // along the path, and so in reverse gear
		KRAbsoluteTime tWaitEnds;
		float fCruiseSpeed = 0;
		float fSteering = 0; // degrees, to the left
		bool bDynamicsOn = false; // it moves even while it is hidden
	};
	struct Crew
	{
		Handle<SkinnedCharacterNode> pDriver;
		bool bWantsGunner = true;
		std::optional<KRAbsoluteTime> tWantsGunner; // again, after it has lost one
		bool bSeesTarget = false;
		bool bUsable = true;
		KRVECTOR3 vSeatOffset;
	};

	// GroundVehicleNode.cpp
	void LoadVehicleData();
	void RefreshPresence();
	void PoseWheels();
	void RenderShadow(uint32_t pass, KRAbsoluteTime time);
	void Carry(Node &node, KRVECTOR3 offset);
	std::vector<Handle<SkinnedCharacterNode>> FindCharactersWithin(float radius) const;

	// GroundVehicleNodeDriving.cpp
	void UpdateMovement(KRAbsoluteTime now);
	void UpdateVehicleAI(KRAbsoluteTime now, float seconds);
	void UpdatePath(int32_t point, KRAbsoluteTime now);
	void UpdateDrivingDirection(float seconds);
	void UpdatePathingBox() { m_PathingBox.Update(m_World); }
	bool WantsToSetOff() const;
	void SetOff(KRAbsoluteTime now);
	void HoldCruiseSpeed();
	void Cruise();
	void Brake();
	void ComeToRest();
	void ToggleDynamics();
	bool StopsToFight() const { return m_Crew.bSeesTarget && m_Orders.bStopsOnSighting; }
	bool HasArrived() const;
	void EndPath(bool warps);
	void Obey(const PathBranch &link, KRAbsoluteTime now);
	void FindSceneBelow();
	void ShoveBystanders();
	void GuideWalkers();
	void LeaveWalkersMap();

	// GroundVehicleNodeCrew.cpp
	void ComplainOfSeat(int32_t seat) const;
	bool IsSeated(const VehicleMount &mount) const; // its gunner has arrived
	void Seat(SkinnedCharacterNode &character, int32_t seat);
	static void Vacate(VehicleMount &mount);
	void UpdateCombat(KRAbsoluteTime now);
	void CallForGunner(KRAbsoluteTime now);
	void RemoveDriverFromPlay();

	// GroundVehicleNodeGuns.cpp
	void CreateMount(VehicleMount &mount, int32_t seat);
	void HideGuns();
	VehicleMount *EditMount(int32_t seat) { return const_cast<VehicleMount *>(GetMount(seat)); }
	SkinnedMeshNode *GetBearer(const VehicleMount &mount, const MountBone &bone); // null for a missing stand
	void AimGuns(float seconds);
	void TurnTurretAfterGun(const VehicleMount &mount);
	void UpdateWeaponMount(const VehicleMount &mount);
	void UpdateTriggers();
	void FireCannon();
	std::optional<KRMATRIX> GetLimbMatrix(int32_t seat, GunnerLimb limb) const;

	// GroundVehicleNodeDamage.cpp
	bool IsHurtBy(const AmmunitionNode &projectile) const;
	void LoadSmokeEmitter();
	void Explode(uint32_t kind, KRVECTOR3 point, const KRVECTOR3 *push);
	void BecomeWreck();
	void CountDestruction() const;
	void HurtBystanders();
	std::optional<TRIANGLE_COLLISION_DATA> SweepGun(const Sweep &sweep, const VehicleMount &mount);
	bool ShowsWreck() const { return IsDestroyed() && m_File.deadMesh.GetMesh(0); }

	const VehicleKind m_Kind;
	VehicleFile m_File; // its dynamics and mounts go on to hold the present state
	bool m_bCreated = false;
	bool m_bEnemy = false;
	bool m_bFriendlyUnmanned = false;
	int32_t m_nSpawnType = -1;
	Handle<Spawner> m_pSpawner;

	Driving m_Driving;
	PathState m_Path;
	Orders m_Orders;
	PathingBox m_PathingBox;
	std::optional<KRVECTOR3> m_vStand; // where it is on the walkers' map
	EngineSound m_Engine;
	std::array<int32_t, MOST_WHEELS> m_anWheelBones = {};
	bool m_bShowsDynamics = false;

	Crew m_Crew;
	bool m_bGunsHidden = false;
	MountBone m_TurretBone;
	GunAxis m_Turret{VehicleMount::UNLIMITED_YAW, 40};

	int32_t m_nHealth = 0;
	std::unique_ptr<EmitterNode> m_pSmoke; // null until it is first hurt
	EffectRef m_pDestructionEffect;
	NodeDecals m_Decals;

	std::string m_sStrikeScript;
	bool m_bStrikeAvailable = false;
	Handle<Node> m_pStrikeTarget; // the scene's
};
