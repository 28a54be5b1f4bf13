#include "game/ai/HalvecsAI.h"

#include "game/ai/Bearings.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/tactics/Tactic.h"

#include <algorithm>
#include <utility>

// Looking and walking are independent: his legs go forwards, sideways or backwards, whichever leaves his torso the
// least to twist. Turns are degrees to the right, as the yaw input; the torso's twist counts to the left.

namespace
{
constexpr float FAR_AWAY = 1000; // where a direction is taken for a point
// He does not look at a point so near that it would spin him round. A change of gait takes a few steps, which may go
// astray: hence the second distance and the slack, or he would change back and forth on the spot.
constexpr float UNDERFOOT = 20, PASSING_OVER = 60;
constexpr float GAIT_SLACK = 8; // degrees

constexpr float TORSO_REACH = 45;
constexpr float HEAD_REACH = 80, AIMING_REACH_LEFT = 40, AIMING_REACH_RIGHT = 115;
constexpr float HEAD_PITCH_REACH = 35;
constexpr float OVER_THE_SHOULDER = 150; // from his way: beyond it he walks backwards
constexpr float NEGLIGIBLE = 0.001f;

// Less than about half a degree is not worth a turn.
float GetNeededTurn(KRVECTOR3 from, KRVECTOR3 to)
{
	return IsNear(Normalized(Flat(from)), Normalized(Flat(to)), 0.01f) ? 0 : GetTurn(from, to);
}

float GetSide(float turn)
{
	return turn < 0 ? -1 : 1;
}

float Limit(float change, float rate, float seconds)
{
	return seconds == 0 ? change : std::clamp(change, -rate * seconds, rate * seconds);
}
} // namespace

// ---- Requests

void HalvecsAI::RequestLook(LookRequest look)
{
	if (m_Gaze.m_bLookHeld)
		return;
	if (look.m_vLook && Vec3NAN(*look.m_vLook))
		look.m_vLook.reset();
	m_Gaze.m_Request = look;
}

void HalvecsAI::SetLookAt(std::optional<KRVECTOR3> point, LookPriority priority)
{
	RequestLook({point, false, priority});
}

void HalvecsAI::SetLookInDirection(KRVECTOR3 direction, LookPriority priority)
{
	RequestLook({Normalized(direction), true, priority});
}

void HalvecsAI::MasterControlLookAt(KRVECTOR3 point, LookPriority priority)
{
	if (!m_Gaze.m_SavedLook)
	{
		LookRequest &saved = m_Gaze.m_SavedLook.emplace(m_Gaze.m_Request);
		saved.m_lLookPriority = LOOK_WITH_BODY;
		if (!saved.m_vLook)
			saved = {m_pCharacter->GetHeadPos() + m_pCharacter->GetFacingVector() * FAR_AWAY, false, LOOK_WITH_BODY};
	}
	SetLookAt(point, priority);
	m_Gaze.m_bLookHeld = true;
}

bool HalvecsAI::DoTeamMemberFace(KRAbsoluteTime now)
{
	const Team *team = m_pCharacter->GetTeam();
	if (!m_Gaze.m_tFaceMemberUntil || !team)
		return false;
	if (now >= *m_Gaze.m_tFaceMemberUntil)
	{
		m_Gaze.m_tFaceMemberUntil.reset();
		if (const std::optional<LookRequest> saved = std::exchange(m_Gaze.m_SavedLook, {}))
			RequestLook(*saved);
		return false;
	}
	const SkinnedCharacterNode *mate = team->GetMember(m_Gaze.m_lFaceMember);
	if (mate)
		MasterControlLookAt(mate->GetPos(), LOOK_WITH_HEAD);
	return mate;
}

// ---- The inputs

void HalvecsAI::DoYaw(float angle, float seconds)
{
	const auto &rates = m_pCharacter->GetTurnRates().m_afMaxTurn;
	const float rate = m_Walk.m_lMoveDir != MOVE_STOP  ? rates[TurnRates::MOVING]
	                   : m_Walk.m_bMovingToDestination ? rates[TurnRates::MOVING] / 2
	                                                   : rates[TurnRates::STANDING];
	angle = Limit(angle, rate, seconds);
	if (std::abs(angle) > NEGLIGIBLE)
		m_pCharacter->HandleExternalCommand(COMMAND_YAW, angle, 0);
}

void HalvecsAI::SetUpperBodyRotation(float target, float seconds)
{
	const float twist = m_pCharacter->GetFacing().m_fUpperBodyRotation;
	const float change =
	    Limit(target - twist, m_pCharacter->GetTurnRates().m_afMaxTurn[TurnRates::UPPER_BODY], seconds);
	if (std::abs(change) > NEGLIGIBLE)
		m_pCharacter->ExecuteCommand(COMMAND_SET_UPPER_BODY_ROTATION, twist + change);
}

// With a rifle at his shoulder he cannot turn his head far to the left.
float HalvecsAI::TurnHeadYaw(float angle, float side) const
{
	const bool isFree = !m_pCharacter->GetArms().GetEquippedWeapon() || m_pCharacter->GetAnimState().IsSprinting();
	const float reach = isFree ? HEAD_REACH : side < 0 ? AIMING_REACH_LEFT : AIMING_REACH_RIGHT;
	return std::min(angle * reach / (TORSO_REACH + reach), reach);
}

void HalvecsAI::PitchTowards(KRVECTOR3 point, LookPriority priority)
{
	const KRVECTOR3 line = point - m_pCharacter->GetHeadPos();
	float down = m_pCharacter->GetPitch() - Degrees(std::atan2(line.z, Length(Flat(line))));
	if (priority == LOOK_WITH_HEAD)
		down = Approach(down, 0, HEAD_PITCH_REACH);
	if (std::abs(down) > NEGLIGIBLE && !m_pCharacter->GetWaitIdle().IsPlayingWaitIdle())
		m_pCharacter->HandleExternalCommand(COMMAND_PITCH, down, 0);
}

// ---- A step

MoveCode HalvecsAI::SetOrientation(const LookRequest &look, std::optional<KRVECTOR3> moveTo, float seconds)
{
	const SkinnedCharacterNode &me = *m_pCharacter;
	if (me.GetWounds().GetHealth() <= 0)
		return MOVE_STOP;
	if (moveTo && IsNear(*moveTo, me.GetPos(), 0.1f))
		moveTo.reset();
	std::optional<KRVECTOR3> point = look.m_vLook;
	if (point && look.m_bLookIsDirection)
		point = me.GetHeadPos() + *point * FAR_AWAY;
	if (point && Length(Flat(*point - me.GetPos())) < (m_Walk.m_lMoveDir == MOVE_FORWARD ? PASSING_OVER : UNDERFOOT))
		point.reset();

	if (point && moveTo)
		return WalkWhileLooking(*point, *moveTo, look.m_lLookPriority);
	if (moveTo)
	{
		m_pCharacter->ExecuteCommand(COMMAND_SET_PITCH, 0.0f);
		const float turn = std::abs(Face(*moveTo, seconds)); // one who stands turns before he walks
		return turn > (m_Walk.m_lMoveDir == MOVE_STOP ? 0 : TORSO_REACH) ? MOVE_STOP : MOVE_FORWARD;
	}
	if (point && (look.m_lLookPriority == LOOK_WITH_BODY || (m_pTactic && !m_pTactic->LooksIndependently())))
	{
		Face(*point, seconds);
		PitchTowards(*point, LOOK_WITH_BODY);
	}
	else if (point)
		LookWhileStanding(*point, look.m_lLookPriority, seconds);
	return MOVE_STOP;
}

// With his whole body. The turn that was left before this step.
float HalvecsAI::Face(KRVECTOR3 point, float seconds)
{
	const float turn = GetNeededTurn(m_pCharacter->GetFacingVector(), point - m_pCharacter->GetPos());
	SetUpperBodyRotation(0, seconds);
	DoYaw(turn, seconds);
	return turn;
}

// His feet move only for what his torso cannot reach.
void HalvecsAI::LookWhileStanding(KRVECTOR3 point, LookPriority priority, float seconds)
{
	float turn = GetNeededTurn(m_pCharacter->GetFacingVector(), point - m_pCharacter->GetPos());
	if (priority == LOOK_WITH_HEAD)
		turn -= GetSide(turn) * TurnHeadYaw(std::abs(turn), GetSide(turn));
	if (std::abs(turn) >= TORSO_REACH && m_pCharacter->GetCoverPoint() && EndLean())
		return;

	const float twist = std::clamp(turn, -TORSO_REACH, TORSO_REACH);
	SetUpperBodyRotation(-twist, seconds);
	DoYaw(turn - twist, seconds);
	PitchTowards(point, priority);
}

// Legs and torso swing round at once and against each other, so that his view stays where it is.
MoveCode HalvecsAI::WalkWhileLooking(KRVECTOR3 point, KRVECTOR3 moveTo, LookPriority priority)
{
	const KRVECTOR3 way = moveTo - m_pCharacter->GetPos();
	const float aside = GetNeededTurn(point - m_pCharacter->GetPos(), way), side = GetSide(aside);
	float angle = std::abs(aside);
	if (priority == LOOK_WITH_HEAD)
		angle -= TurnHeadYaw(angle < OVER_THE_SHOULDER ? angle : 180 - angle, -side);

	// The angle of his way from his front
	float gait = m_Walk.m_lMoveDir == MOVE_FORWARD ? 0 : m_Walk.m_lMoveDir == MOVE_BACK ? 180 : 90;
	if (m_Walk.m_lMoveDir == MOVE_STOP || std::abs(angle - gait) > TORSO_REACH + GAIT_SLACK)
		gait = 90 * std::round(angle / 90);
	if (const float turn = Wrap180(GetTurn(m_pCharacter->GetFacingVector(), way) - gait * side); std::abs(turn) > 1)
		DoYaw(turn, 0);
	SetUpperBodyRotation((angle - gait) * side, 0);
	PitchTowards(point, priority);
	return gait == 0 ? MOVE_FORWARD : gait == 180 ? MOVE_BACK : side > 0 ? MOVE_RIGHT : MOVE_LEFT;
}
