#include "game/vehicles/GroundVehicleNode.h"

#include "engine/collision/BoundingVolumes.h"
#include "engine/effects/EmitterNode.h"
#include "engine/files/Asset.h"
#include "engine/files/TextReader.h"
#include "engine/foundation/KRMath.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "engine/physics/ProximityManager.h"
#include "engine/scene/NodeFactory.h"
#include "engine/scene/TriggerBy.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/script/Words.h"
#include "game/ai/squads/Spawner.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/flow/campaign/GameData.h"
#include "game/weapons/WeaponNode.h"

namespace
{
constexpr VehicleKind KINDS[] = {
    {"aav", "AAV"},
    {"humvee", "Humvee"},
    {"lav", "LAV"},
    {"m1", "M1"},
    {"bmp", "BMP", true},
    {"brdm", "BRDM", true},
    {"technical", "Technical", true, 231},
    {"m2_nest", "MGNest", true, 232, true},
};

template <size_t... INDEX>
void RegisterKinds(std::index_sequence<INDEX...>)
{
	(RegisterNodeClass(KINDS[INDEX].className, []() -> Node * { return new GroundVehicleNode(KINDS[INDEX]); }), ...);
}
} // namespace

void RegisterGroundVehicleClasses()
{
	RegisterKinds(std::make_index_sequence<std::size(KINDS)>());
}

// ---- Making and ending

GroundVehicleNode::GroundVehicleNode(const VehicleKind &kind) : m_Kind(kind)
{
	m_nClassMask |= NODECLASS_GROUND_VEHICLE;
	m_anWheelBones.fill(SkinnedMultiMesh::NONE);
}

// Its guns go at once, for after a restart those of its successor take their names.
GroundVehicleNode::~GroundVehicleNode()
{
	for (const VehicleMount &mount : m_File.aMounts)
	{
		if (IsSeated(mount))
			mount.pGunner.Get()->DetachFrom();
		delete mount.pGunWeapon.Get();
		delete mount.pGunMount.Get();
	}
	RemoveDriverFromPlay();
	delete m_pStrikeTarget.Get();
	UnregisterPhysics(); // while the wreck's tree is still there
	LeaveWalkersMap();
}

GroundVehicleNode *GroundVehicleNode::From(Node *node)
{
	return node && node->IsNodeOfType(NODECLASS_GROUND_VEHICLE) ? static_cast<GroundVehicleNode *>(node) : nullptr;
}

const GroundVehicleNode *GroundVehicleNode::From(const Node *node)
{
	return From(const_cast<Node *>(node));
}

void GroundVehicleNode::Init(const char *name, bool registerName)
{
	SkinnedMeshNode::Init(name, registerName);
	LoadVehicleData();
	m_pDestructionEffect = EffectRef("vehicle_destroyed");
	if (m_Kind.isEnemy)
		SetOpforVehicle();
}

void GroundVehicleNode::LoadVehicleData()
{
	TextReader text(Asset("gnd", m_Kind.name));
	m_File.Read(text);
	m_nHealth = m_File.nHealth;
	m_Driving.fCruiseSpeed = m_File.dynamics.m_Chassis.fMaxSpeed;
}

void GroundVehicleNode::FinishCreate()
{
	if (std::exchange(m_bCreated, true))
		return;
	if (const BoxBVol *box = GetBoundingVolumes() ? GetBoundingVolumes()->GetFirstBox() : nullptr)
		m_PathingBox.Fit(*box);
	for (size_t wheel = 0; wheel < m_anWheelBones.size(); ++wheel)
		if (!m_File.asWheelBones[wheel].empty())
			m_anWheelBones[wheel] = FindBoneIDByName(m_File.asWheelBones[wheel].c_str());
	if (!m_File.sTurretBone.empty())
		m_TurretBone.nBone = FindBoneIDByName(m_File.sTurretBone.c_str());

	UpdateVehicleData();
	for (int32_t seat = 0; seat < GetMountCount() && !IsDestroyed(); ++seat)
		CreateMount(m_File.aMounts[seat], seat);
	SetVisible(IsVisible());
}

void GroundVehicleNode::UpdateVehicleData()
{
	VehicleDynamics &dynamics = m_File.dynamics;
	dynamics.Reset();
	dynamics.SetAttitude(m_World);
	dynamics.SetPosition(TransformPoint(-dynamics.GetModelOffset(), m_World));
	dynamics.PlaceOnGround(GetScene());
	Place(dynamics.GetModelMatrix());
	m_Engine.SwitchOff();
	UpdatePathingBox();

	UnregisterPhysics(); // else its body would sweep all the way here
	RefreshPresence();
}

void GroundVehicleNode::SetSpawner(Spawner &spawner, int32_t spawnType, int32_t pathPoint)
{
	m_pSpawner = &spawner;
	m_nSpawnType = spawnType;
	m_Driving.nStartPoint = pathPoint;
}

uint32_t GroundVehicleNode::GetTriggerKind() const
{
	return TRIGGER_BY_VEHICLE;
}

void GroundVehicleNode::SetVisible(bool visible, bool withCarried)
{
	SkinnedMeshNode::SetVisible(visible, withCarried);
	if (m_bGunsHidden)
		HideGuns();
	RefreshPresence();
}

void GroundVehicleNode::RefreshPresence()
{
	const bool isThere = m_bCreated && IsVisible();
	if (isThere)
		RegisterPhysics(OBJECT_STATIC);
	else
	{
		UnregisterPhysics();
		LeaveWalkersMap();
	}
	if (isThere && !IsDestroyed())
		gProximityManager->RegisterMover(this);
	else if (m_bCreated)
		gProximityManager->UnregisterMoverNode(this);
}

// The offset is from the ground under its middle; by itself a node would ride on the first bone.
void GroundVehicleNode::Carry(Node &node, KRVECTOR3 offset)
{
	node.Attach(this, TransformPoint(TransformPoint(offset, m_World), Inverse(GetBoneWorldMat(0))));
}

std::vector<Handle<SkinnedCharacterNode>> GroundVehicleNode::FindCharactersWithin(float radius) const
{
	constexpr int32_t MOST = 64;
	Node *found[MOST];
	NodeList list{found, MOST};
	if (GetScene())
		GetScene()->BuildNodeListInSphere(GetPos(), radius, &list, NODECLASS_CHARACTER, 0, 0, true, false);

	std::vector<Handle<SkinnedCharacterNode>> characters;
	for (Node *node : std::span(found, list.count))
		if (SkinnedCharacterNode *character = SkinnedCharacterNode::From(node))
			characters.emplace_back(character);
	return characters;
}

// ---- The frame

int32_t GroundVehicleNode::Refresh(KRAbsoluteTime now)
{
	FinishCreate(); // for one that no spawner has made
	if (IsVisible())
	{
		AimGuns(GetFrameSeconds());
		UpdateCombat(now);
		UpdateTriggers();
	}
	if (IsVisible() || m_Driving.bDynamicsOn)
		UpdateMovement(now);
	if (IsVisible())
		GuideWalkers();
	m_Engine.Refresh(m_File.dynamics.GetPosition(), GetFrameSeconds());

	const int32_t result = SkinnedMeshNode::Refresh(now);
	PoseWheels();
	return result;
}

// On a tracked vehicle the bones do not roll. One that is linked to its neighbours lies along the track between them.
void GroundVehicleNode::PoseWheels()
{
	const VehicleDynamics &dynamics = m_File.dynamics;
	for (int32_t number = 0; number < MOST_WHEELS; ++number)
	{
		if (m_anWheelBones[number] == SkinnedMultiMesh::NONE || !m_pMesh->GetBoneByID(m_anWheelBones[number]))
			continue;
		const auto wheel = WheelType(number);
		const auto hub = [&](WheelType link)
		{
			const WheelType other = link == WHEEL_NONE ? wheel : link;
			return dynamics.GetWheelPosition(other) + WORLD_UP * dynamics.GetSuspensionOffset(other);
		};
		const KRVECTOR3 track =
		    hub(dynamics.GetWheelFrontWheelLinkID(wheel)) - hub(dynamics.GetWheelRearWheelLinkID(wheel));
		const KRMATRIX turn = dynamics.m_Chassis.bTracked ? RotationY(std::atan2(-track.z, track.x))
		                                                  : RotationY(dynamics.GetWheelCurrentRotation(wheel)) *
		                                                        RotationZ(dynamics.GetWheelRelativeHeading(wheel));
		KRMATRIX &bone = m_pMesh->EditBones()[m_anWheelBones[number]].matrix;
		bone = turn * bone * Translation(WORLD_UP * dynamics.GetRenderOffset(wheel));
	}
}

// ---- Drawing

void GroundVehicleNode::RenderGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time)
{
	RenderShadow(pass, time);
	if (ShowsWreck())
		m_File.deadMesh.Render(m_World, pass, time);
	else
		SkinnedMeshNode::RenderGeometry(camera, pass, time);
	m_Decals.Render(pass, time, m_World);
	if (m_bShowsDynamics)
		m_File.dynamics.RenderGeometry();
}

// It tilts with the hull, so it is lifted until no corner lies under the ground.
void GroundVehicleNode::RenderShadow(uint32_t pass, KRAbsoluteTime time)
{
	constexpr float ABOVE_GROUND = 1;
	const float lift = m_File.dynamics.GetMaxWheelRenderOffset() + ABOVE_GROUND;
	m_File.shadowMesh.Render(m_World * Translation(WORLD_UP * lift), pass, time);
}

// ---- Scripts

int32_t GroundVehicleNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	using Vehicle = GroundVehicleNode;
	static constexpr Word<Vehicle> WORDS[] = {
	    {"active", ANY, [](Vehicle &vehicle, Arguments in) { in.Answer(vehicle.IsStrikeAvailable()); }},
	    {"camo", Exactly(4),
	     [](Vehicle &vehicle, Arguments in)
	     {
		     if (const int32_t seat = in.Integer(0); seat >= 0 && seat < vehicle.GetMountCount())
			     vehicle.m_File.aMounts[seat].vCameraOffset = in.Vector(1);
		     else
			     vehicle.ComplainOfSeat(seat);
	     }},
	    {"cannon", ANY, [](Vehicle &vehicle, Arguments) { vehicle.FireCannon(); }},
	    {"die", ANY,
	     [](Vehicle &vehicle, Arguments) {
		     vehicle.TakeDamage(FATAL_DAMAGE, DAMAGE_FATE, {1, 0, 0}, nullptr, -1, false);
	     }},
	    {"hostile", ANY,
	     [](Vehicle &vehicle, Arguments in)
	     {
		     const SkinnedCharacterNode *gunner = vehicle.IsManned() ? vehicle.GetFirstGunner() : nullptr;
		     in.Answer(gunner && gunner->GetTeam() && gunner->GetTeam()->IsOn(SIDE_ENEMY));
	     }},
	    {"manned", ANY, [](Vehicle &vehicle, Arguments in) { in.Answer(vehicle.IsManned()); }},
	    {"rend", ANY, [](Vehicle &vehicle, Arguments) { vehicle.m_bShowsDynamics = !vehicle.m_bShowsDynamics; }},
	    {"renz", AtLeast(1),
	     [](Vehicle &vehicle, Arguments in) { vehicle.m_File.dynamics.m_Chassis.fRenderZOffset = in.Number(0); }},
	    {"setusable", AtLeast(1), [](Vehicle &vehicle, Arguments in) { vehicle.m_Crew.bUsable = in.Boolean(0); }},
	    {"turo", AtLeast(1), [](Vehicle &vehicle, Arguments in) { vehicle.m_Turret.fTarget = in.Number(0); }},
	    {"vehi", ANY, [](Vehicle &vehicle, Arguments) { vehicle.ToggleDynamics(); }},
	    {"vgod", ANY, [](Vehicle &vehicle, Arguments in) { vehicle.m_Orders.bInvulnerable = in.Number(0) != 0; }},
	    {"adva", ANY, NO_EFFECT},
	    {"gunm", ANY, NO_EFFECT},
	    {"turp", ANY, NO_EFFECT},
	};
	const Arguments in(arguments, count, result);
	if (const auto answer = RunWord(WORDS, *this, word, in))
		return *answer;
	if (ExecuteCommand(FourCC(word), in.IsText(0) ? 0 : in.Number(0)))
		return HANDLED;
	return SkinnedMeshNode::HandleCommand(word, arguments, count, result);
}
