#include "game/vehicles/GroundVehicleNode.h"

#include "engine/collision/Collision.h"
#include "engine/collision/OBBTree.h"
#include "engine/foundation/KRMath.h"
#include "engine/foundation/KRScan.h"
#include "engine/physics/ProximityManager.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/scene/level/PortalNode.h"
#include "engine/script/Commander.h"
#include "game/ai/AIManager.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/places/PathManager.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/vehicles/Footprint.h"

#include <algorithm>

// The built-in driver works the same controls as a script. He heads for the next way point, takes the one after it
// when he is near, and does what the link between them says.

namespace
{
enum DriveInput : uint32_t
{
	DRIVE_FORWARD = FourCC("immf"),
	DRIVE_BACKWARD = FourCC("immb"),
	DRIVE_LEFT = FourCC("imml"),
	DRIVE_RIGHT = FourCC("immr"),
	DRIVE_WHEEL_LEFT = FourCC("ivwl"),
	DRIVE_WHEEL_RIGHT = FourCC("ivwr"),
	DRIVE_BRAKE = FourCC("ivbr"),
	DRIVE_SPEED = FourCC("ivds"),
	DRIVE_STOP = FourCC("ivst")
};

enum LinkAction : uint32_t
{
	LINK_TURN_BACK = FourCC("vbac"),
	LINK_WARP = FourCC("vwar"),
	LINK_STOP_ON_SIGHTING = FourCC("vsee"),
	LINK_DRIVE_ON = FourCC("vsto"),
	LINK_INVULNERABLE = FourCC("vgod"),
	LINK_MORTAL = FourCC("vmor")
};
constexpr LinkAction LINK_ACTIONS[] = {LINK_TURN_BACK, LINK_WARP,         LINK_STOP_ON_SIGHTING,
                                       LINK_DRIVE_ON,  LINK_INVULNERABLE, LINK_MORTAL};
constexpr uint32_t QUARTER_SPEED_MODE = 4, FULL_SPEED_MODE = 7;

constexpr float FULL_BRAKE = 1.5f;
constexpr float STANDSTILL = 1;    // units a second
constexpr float LAST_ARRIVAL = 50; // from the path's last point
constexpr float ENGINE_EARSHOT = 4000;
constexpr uint32_t WARP_DELAY = 60; // milliseconds: by then it is gone, and its name is free
constexpr float GROUND_SEARCH_DEPTH = 500;

PathManager::Step StepFrom(int32_t point, bool backwards)
{
	return backwards ? gPathManager->GetPreviousPathPoint(point) : gPathManager->GetNextPathPoint(point);
}
} // namespace

// ---- The controls

bool GroundVehicleNode::ExecuteCommand(uint32_t word, float value)
{
	VehicleDynamics &dynamics = m_File.dynamics;
	VehicleDynamics::Controls &controls = dynamics.m_Controls;
	switch (word)
	{
	case DRIVE_FORWARD:
	case DRIVE_BACKWARD:
		controls.fThrottle = value > 0 ? VehicleDynamics::FULL_THROTTLE : 0;
		if (value > 0)
		{
			controls.fBrake = 0;
			dynamics.SetGear(word == DRIVE_FORWARD ? GEAR_FORWARD : GEAR_REVERSE);
		}
		return true;
	case DRIVE_LEFT:
	case DRIVE_WHEEL_LEFT:
		controls.fSteering = std::max(value, 0.0f);
		return true;
	case DRIVE_RIGHT:
	case DRIVE_WHEEL_RIGHT:
		controls.fSteering = -std::max(value, 0.0f);
		return true;
	case DRIVE_BRAKE:
		controls.fBrake = value > 0 ? FULL_BRAKE : 0;
		if (value <= 0)
			controls.fThrottle = 0;
		return true;
	case DRIVE_SPEED:
		m_Driving.fCruiseSpeed = (IsManned() || m_bFriendlyUnmanned) && !IsDestroyed() ? value : 0;
		HoldCruiseSpeed();
		return true;
	case DRIVE_STOP:
		if (m_Driving.nState != MOVEMENT_WRECKED)
			m_Driving.nState = MOVEMENT_IDLE;
		dynamics.SetGear(GEAR_NEUTRAL);
		m_Engine.SwitchOff();
		return true;
	default:
		return false;
	}
}

bool GroundVehicleNode::HasPathWord(uint32_t word)
{
	return std::ranges::count(LINK_ACTIONS, word) > 0;
}

void GroundVehicleNode::HoldCruiseSpeed()
{
	m_File.dynamics.SetCruiseControl(true, m_Driving.fCruiseSpeed);
	if (m_Driving.fCruiseSpeed > 0)
		m_Engine.Drive(m_File.sounds);
	else
		m_Engine.Idle(m_File.sounds);
}

void GroundVehicleNode::Cruise()
{
	m_Driving.nState = MOVEMENT_DRIVING;
	ExecuteCommand(m_Driving.bBackwards != (m_Driving.fCruiseSpeed < 0) ? DRIVE_BACKWARD : DRIVE_FORWARD, 1);
	HoldCruiseSpeed();
}

void GroundVehicleNode::Brake()
{
	m_File.dynamics.SetCruiseControl(false);
	m_Engine.Idle(m_File.sounds);
	ExecuteCommand(DRIVE_BRAKE, 1);
}

void GroundVehicleNode::ComeToRest()
{
	if (std::abs(m_File.dynamics.GetSpeed()) >= STANDSTILL)
		return Brake();
	ExecuteCommand(DRIVE_BRAKE, 0);
	ExecuteCommand(DRIVE_STOP, 1);
}

void GroundVehicleNode::ToggleDynamics()
{
	constexpr float DROP = 20;
	m_Driving.bDynamicsOn = !m_Driving.bDynamicsOn;
	if (!m_Driving.bDynamicsOn)
		return;
	m_File.dynamics.SetAttitude(m_World);
	m_File.dynamics.SetPosition(TransformPoint(-m_File.dynamics.GetModelOffset(), m_World) + WORLD_UP * DROP);
}

// ---- The frame

// A long frame is cut into steps, so that it takes the same line at any frame rate.
void GroundVehicleNode::UpdateMovement(KRAbsoluteTime now)
{
	VehicleDynamics &dynamics = m_File.dynamics;
	const int32_t steps = ToSInt32(std::ceil(GetFrameSeconds() / VehicleDynamics::LONGEST_STEP));
	for (int32_t left = steps - 1; left >= 0; --left)
	{
		const float seconds = GetFrameSeconds() / static_cast<float>(steps);
		if (IsVisible())
			UpdateVehicleAI(now - KRAbsoluteTime::FromSeconds(seconds * static_cast<float>(left)), seconds);
		dynamics.Process(GetScene(), seconds);
		if (!dynamics.IsOverTerrain())
			FindSceneBelow();
		SetTransform(dynamics.GetModelMatrix());
	}
	UpdatePathingBox();
	ShoveBystanders();

	if (m_Driving.nState == MOVEMENT_DRIVING)
		gProximityManager->NotifyAIAboutSound(GetPos(), 0, ENGINE_EARSHOT, GetGunner(0) ? GetGunner(0) : GetDriver());
}

// Its origin is on the ground, and may slip under a portal.
void GroundVehicleNode::FindSceneBelow()
{
	if (!GetScene())
		return;
	for (const PortalNode *portal : GetScene()->GetPortals())
		if (KRSceneContainer *scene = portal->GetSceneBehind();
		    scene && scene->SphereIntersectsTerrain(
		                 {m_File.dynamics.GetPosition(), WORLD_UP * -GROUND_SEARCH_DEPTH, 1, SWEEP_COLLIDEABLE}))
			return SetScene(scene);
}

// ---- The driver

void GroundVehicleNode::UpdateVehicleAI(KRAbsoluteTime now, float seconds)
{
	switch (m_Driving.nState)
	{
	case MOVEMENT_WAITING:
		if (now < m_Driving.tWaitEnds)
			break;
		m_Driving.nState = MOVEMENT_IDLE; // who sits in it may have changed meanwhile
		[[fallthrough]];
	case MOVEMENT_IDLE:
		if (WantsToSetOff())
			SetOff(now);
		break;
	case MOVEMENT_DRIVING:
		if (m_Driving.fCruiseSpeed == 0)
			ComeToRest();
		else if (StopsToFight())
			Brake();
		else if (m_File.dynamics.m_Controls.fBrake > 0)
			Cruise();
		break;
	case MOVEMENT_WRECKED:
		ComeToRest();
		break;
	}

	if (m_File.dynamics.GetSpeed() == 0 || m_Path.nNext == NO_POINT)
		return;
	if (m_Driving.nState != MOVEMENT_WAITING && HasArrived())
		UpdatePath(m_Path.nNext, now);
	else
		UpdateDrivingDirection(seconds);
}

// The player and his squad only ever work the gun.
bool GroundVehicleNode::WantsToSetOff() const
{
	const bool hasDriver = m_bFriendlyUnmanned || (IsManned() && !GetFirstGunner()->IsInPlayerTeam());
	return m_Driving.fCruiseSpeed != 0 && hasDriver && !StopsToFight();
}

void GroundVehicleNode::SetOff(KRAbsoluteTime now)
{
	if (m_Path.nNext == NO_POINT && !m_Path.bEnded)
		UpdatePath(m_Driving.nStartPoint, now);
	if (m_Driving.fCruiseSpeed != 0 && m_Driving.nState == MOVEMENT_IDLE)
		Cruise();
}

// A point that lies within its turning circle counts once it is passed: else it would drive round it for ever.
bool GroundVehicleNode::HasArrived() const
{
	const VehicleDynamics &dynamics = m_File.dynamics;
	const KRVECTOR3 way = Flat(m_Path.vTarget - GetPos());
	if (Length(way) < (m_Path.nAfterNext == NO_POINT ? LAST_ARRIVAL : m_File.fArrivalDistance))
		return true;

	const float radius = dynamics.m_Chassis.fWheelBase / std::tan(Radians(VehicleDynamics::FULL_LOCK));
	const bool isBehind = Dot(way, m_World.GetRow(0)) * (dynamics.GetGear() == GEAR_REVERSE ? -1 : 1) < 0;
	return isBehind && LengthSquared(way) < 2 * radius * std::abs(Dot(way, m_World.GetRow(1)));
}

void GroundVehicleNode::UpdatePath(int32_t point, KRAbsoluteTime now)
{
	PathManager::Step next = StepFrom(point, m_Driving.bBackwards);
	if (!next)
	{
		next = StepFrom(point, !m_Driving.bBackwards);
		const PathBranch *back = gPathManager->GetPathBranchToPoint(point, next.index);
		if (!next || !back || back->action != LINK_TURN_BACK)
			return EndPath(next && back && back->action == LINK_WARP);
		m_Driving.bBackwards = !m_Driving.bBackwards;
		Cruise();
	}

	m_Path = {false, next.index, StepFrom(next.index, m_Driving.bBackwards).index, next.point->position};
	if (const PathBranch *link = gPathManager->GetPathBranchToPoint(point, next.index))
		Obey(*link, now);
}

void GroundVehicleNode::EndPath(bool warps)
{
	m_Path = {.bEnded = true};
	m_Driving.fCruiseSpeed = m_Driving.fSteering = 0;
	ExecuteCommand(DRIVE_WHEEL_LEFT, 0);
	if (!warps)
		return;
	gCommander->AddEvent(StrFormat("spawn%s.warp()", GetName()), WARP_DELAY);
	MarkForDeletion();
}

void GroundVehicleNode::Obey(const PathBranch &link, KRAbsoluteTime now)
{
	if (link.mode >= QUARTER_SPEED_MODE && link.mode <= FULL_SPEED_MODE)
		ExecuteCommand(DRIVE_SPEED, static_cast<float>(link.mode - QUARTER_SPEED_MODE + 1) / 4 *
		                                m_File.dynamics.m_Chassis.fMaxSpeed);
	if (link.wait > 0)
	{
		m_Driving.nState = MOVEMENT_WAITING;
		m_Driving.tWaitEnds = now + KRAbsoluteTime::FromSeconds(link.wait);
		Brake();
	}
	if (link.action == LINK_STOP_ON_SIGHTING || link.action == LINK_DRIVE_ON)
		m_Orders.bStopsOnSighting = link.action == LINK_STOP_ON_SIGHTING;
	if (link.action == LINK_INVULNERABLE || link.action == LINK_MORTAL)
		m_Orders.bInvulnerable = link.action == LINK_INVULNERABLE;
}

// He turns the wheel by as many degrees as he is off his course.
void GroundVehicleNode::UpdateDrivingDirection(float seconds)
{
	constexpr float LOCK = VehicleDynamics::FULL_LOCK;
	const float sense = m_File.dynamics.GetGear() == GEAR_REVERSE ? -1 : 1;
	const float error = Wrap180(GetYaw((m_Path.vTarget - GetPos()) * sense) - GetYaw(m_World.GetRow(0)));
	m_Driving.fSteering = Approach(m_Driving.fSteering, std::clamp(error, -LOCK, LOCK), m_File.fTurnRate * seconds);
	m_File.dynamics.m_Controls.fSteering = sense * m_Driving.fSteering / LOCK;
}

// The two points tell which way along the path it was going.
void GroundVehicleNode::SetPathState(const PathState &state)
{
	if (IsDestroyed())
		return;
	m_Path = state.bEnded ? PathState{.bEnded = true} : state;
	m_Driving.nState = MOVEMENT_IDLE;
	m_Driving.bBackwards = m_Path.nNext != NO_POINT && StepFrom(m_Path.nNext, false).index != m_Path.nAfterNext;
	m_Driving.fCruiseSpeed = m_bFriendlyUnmanned && !state.bEnded ? m_File.dynamics.m_Chassis.fMaxSpeed : 0;
}

// ---- Those who walk round it

// The physics pushes a man off the nearest face, which under a slanting nose draws him into the hull when it brakes.
// So while it moves, it keeps its whole box clear.
void GroundVehicleNode::ShoveBystanders()
{
	constexpr float HIGHEST_HIP = 2 * UNITS_PER_METRE; // above that he is on another floor
	constexpr float FASTER = 2;                        // than it drives, for its corners swing out
	const float speed = Length(Flat(GetVehicleWorldVelocity()));
	if (speed < STANDSTILL || !IsVisible())
		return;
	for (const Handle<SkinnedCharacterNode> &found : FindCharactersWithin(m_PathingBox.GetRadius()))
	{
		SkinnedCharacterNode &man = *found.Get();
		const float hip = man.GetPos().z - GetPos().z;
		KRVECTOR3 outside = man.GetPos();
		if (man.GetCarrier() || man.GetWounds().IsDead() || hip < 0 || hip > HIGHEST_HIP ||
		    !PushPointOutsidePathingBox(&outside))
			continue;
		const KRVECTOR3 way = Flat(outside - man.GetPos()), left = Normalized(Flat(m_World.GetRow(1)));
		const KRVECTOR3 push = Normalized(way) * std::min(Length(way), FASTER * speed * GetFrameSeconds());
		// Only pushed ahead, he would be driven along to the end of the road: so he also slips off to his side of it.
		const float slip = std::copysign(Dot(push, m_World.GetRow(0)), Dot(man.GetPos() - GetPos(), left));
		man.Push(Normalized(way), push + left * slip);
	}
}

// While it stands, every way leads round it. Before one that drives they step aside.
void GroundVehicleNode::GuideWalkers()
{
	constexpr float ROLLED_ON = 4;
	if (m_vStand && Length(Flat(*m_vStand - GetPos())) > ROLLED_ON)
		LeaveWalkersMap();
	if (m_vStand)
		return;
	if (Length(Flat(GetVehicleWorldVelocity())) < STANDSTILL)
	{
		m_vStand = GetPos();
		const float boarding = IsDestroyed() ? INFINITY : -m_PathingBox.GetRearPoint().x;
		if (OBBTree *tree = GetOBBTree())
			if (Outline footprint = GetFootprint(tree->GetTriangleTree(), m_World, boarding); !footprint.empty())
				gObstacleManager->AddThing(*this, std::move(footprint));
	}
	gAIManager->PathAIAroundVehicle(*this);
}

void GroundVehicleNode::LeaveWalkersMap()
{
	if (m_vStand)
		gObstacleManager->RemoveThing(*this);
	m_vStand.reset();
}

bool GroundVehicleNode::PushPointOutsidePathingBox(KRVECTOR3 *point) const
{
	return m_PathingBox.PushPointOutside(point);
}

bool GroundVehicleNode::SegmentIntersectsPathingBox(KRVECTOR3 from, KRVECTOR3 to, KRVECTOR3 *corner) const
{
	return m_PathingBox.Intersects(from, to, corner);
}
