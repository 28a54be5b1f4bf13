/*
 * Holds the cameras that a player steers or that follow a node. Commands only change state, such
 * as held directions, angles, limits or the followed node; Refresh turns that state into a place
 * and a direction, then hands on to BaseCameraNode::Refresh. Each class tries its own words first
 * and passes the rest to its parent, so a word in a derived class hides the same word further up.
 * A camera whose node is missing skips its own placing and stays where it is.
 */
#include "engine/scene/cameras/PlayerCameras.h"

#include "engine/foundation/KRMath.h"
#include "engine/mesh/CharacterBody.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/script/Words.h"

#include <algorithm>

namespace
{
constexpr float TURN_RATE = 0.01f;          // radians for each unit of input
constexpr float MOST_LATITUDE = 1.5692255f; // just short of the vertical
constexpr float BEHIND_VEHICLE_GUN = 10;

// The third-person camera
constexpr float TARGET_HEIGHT = 30;                // over the feet
constexpr float MIN_HEIGHT = 50, MAX_HEIGHT = 100; // over the target
// Keeps the height below the distance, so that the root in FindWantedOffset is never taken of a
// negative number.
constexpr float STEEPEST = 0.95f;                  // the share of the distance that may be height
constexpr float CAMERA_RADIUS = 10, WALL_GAP = 0.25f;
constexpr float LEAST_LENGTH = 0.0001f; // of a way that has a direction
constexpr int MOST_SLIDES = 11;

// In the world's axes, so the picture does not turn with the node: the small Y part keeps +Y at
// the top.
constexpr KRVECTOR3 OVERHEAD_VIEW = {0, 0.1f, -0.98f};
} // namespace

// ---- Steering

KRVECTOR3 SteeredCameraNode::GetMovement() const
{
	const auto axis = [this](Direction positive, Direction negative) {
		return IsHeld(positive) ? 1.0f : IsHeld(negative) ? -1.0f : 0.0f;
	};
	// The cross product of view and up points right, hence the minus for LEFT. When opposite
	// directions are held, the first one named wins.
	KRVECTOR3 way = GetViewVector() * axis(FORWARD, BACK) - Cross(GetViewVector(), GetUpVector()) * axis(LEFT, RIGHT);
	// UP or DOWN replaces the height that the view direction brought in, rather than adding to it.
	if (IsHeld(UP) || IsHeld(DOWN))
		way.z = axis(UP, DOWN);
	// Normalizing makes a diagonal as fast as a straight line. At speed 100 and a frame of 0.02
	// seconds the step is 2 units.
	return Normalized(way) * GetStep();
}

int32_t SteeredCameraNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr std::pair<uint32_t, Direction> DIRECTIONS[] = {{FourCC("immf"), FORWARD}, {FourCC("immb"), BACK},
	                                                                {FourCC("imml"), LEFT},    {FourCC("immr"), RIGHT},
	                                                                {FourCC("immu"), UP},      {FourCC("immd"), DOWN}};
	static constexpr Word<SteeredCameraNode> WORDS[] = {
	    {"impi", ANY, NO_EFFECT},
	    {"imya", ANY, NO_EFFECT},
	    {"type", ANY, NO_EFFECT},
	};

	const Arguments in(arguments, count, result);
	// A number above 0 presses the direction, anything else releases it. A direction that this
	// camera does not steer by falls through to the words below and to the parent.
	for (const auto &[code, direction] : DIRECTIONS)
		if (code == FourCC(word) && direction & GetSteerableDirections())
		{
			m_dwHeld = in.Number(0) > 0 ? m_dwHeld | direction : m_dwHeld & ~direction;
			return HANDLED;
		}
	if (RunWord(WORDS, *this, word, in) || TakesHelpPage(word, in))
		return HANDLED;
	return BaseCameraNode::HandleCommand(word, arguments, count, result);
}

// ---- Free

void FreeCameraNode::Turn(float longitude, float latitude)
{
	// The longitude may go round and is only kept small; fmod keeps its sign, so it lies between
	// -2 PI and 2 PI. The latitude stops short of the vertical, where the view would lose its
	// horizontal part and with it the heading.
	m_fLongitude = std::fmod(m_fLongitude + longitude, 2 * PI);
	m_fLatitude = std::clamp(m_fLatitude + latitude, -MOST_LATITUDE, MOST_LATITUDE);
}

void FreeCameraNode::SetTransform(const KRMATRIX &world, bool movePhysics)
{
	// Refresh builds the view from the two angles, so a direction set from outside must be put
	// into them or the next frame would undo it.
	MatToLongLat(&world, &m_fLongitude, &m_fLatitude);
	BaseCameraNode::SetTransform(world, movePhysics);
}

// Without reading the angles back from the matrix, which has not yet had the turns of this frame.
void FreeCameraNode::SetPos(KRVECTOR3 position, bool)
{
	Look(position, GetViewVector());
}

int32_t FreeCameraNode::Refresh(KRAbsoluteTime now)
{
	const float flat = std::cos(m_fLatitude);
	// Longitude PI / 2 with latitude 0 gives (1, 0, 0), along +X; a positive latitude makes Z
	// negative.
	const KRVECTOR3 view = {std::sin(m_fLongitude) * flat, std::cos(m_fLongitude) * flat, -std::sin(m_fLatitude)};
	// Turning comes before moving, because GetMovement goes by the view vector and should use this
	// frame's.
	Look(GetEyePosition(), view);
	SetPos(GetPos() + GetMovement());
	const bool hasMoved = GetPos() != GetOldMatrix().GetPos();
	BaseCameraNode::Refresh(now);

	// Looked up only after a move that ends outside the present scene, so a resting camera costs
	// no search.
	if (hasMoved && GetScene() && !GetScene()->IsWithinBounds(GetPos())) // it has left through a wall
		SetScene(gEnvironment->GetLevel().GuessScene(GetPos()));
	return REFRESH_DONE;
}

int32_t FreeCameraNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	// An input of 50 turns by 0.5 radians. "impi" and "imya" are found here before
	// SteeredCameraNode can swallow them without effect.
	static constexpr auto DOWNWARDS = [](auto &camera, Arguments in) { camera.Turn(0, in.Number(0) * TURN_RATE); };
	static constexpr auto RIGHTWARDS = [](auto &camera, Arguments in) { camera.Turn(in.Number(0) * TURN_RATE, 0); };
	static constexpr Word<FreeCameraNode> WORDS[] = {
	    {"impi", ANY, DOWNWARDS},
	    {"impd", ANY, DOWNWARDS},
	    {"impu", ANY, [](auto &camera, Arguments in) { camera.Turn(0, -in.Number(0) * TURN_RATE); }},
	    {"imya", ANY, RIGHTWARDS},
	    {"imyr", ANY, RIGHTWARDS},
	    {"imyl", ANY, [](auto &camera, Arguments in) { camera.Turn(-in.Number(0) * TURN_RATE, 0); }},
	    {Whole("longlat"), Exactly(2),
	     [](auto &camera, Arguments in)
	     {
		     // Radians, not input units, so TURN_RATE does not apply. This bypasses Turn and needs
		     // its own clamp for the latitude.
		     camera.m_fLongitude = in.Number(0);
		     camera.m_fLatitude = std::clamp(in.Number(1), -MOST_LATITUDE, MOST_LATITUDE);
	     }},
	    {Whole("settransform"), Exactly(1),
	     [](auto &camera, Arguments in)
	     {
		     if (const Node *node = gEnvironment->GetLevel().GetNode(in.Text(0).c_str()))
			     camera.JumpTo(node->GetTransform(), node->GetScene());
	     }},
	    {"move", ANY, [](auto &camera, Arguments in) { camera.m_bMoves = in.Boolean(0, !camera.m_bMoves); }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return SteeredCameraNode::HandleCommand(word, arguments, count, result);
}

// ---- Following a character

void FollowingCameraNode::Follow(BoneNode *node)
{
	m_pCharacter = CharacterBody::From(node);
}

int32_t FollowingCameraNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<FollowingCameraNode> WORDS[] = {
	    {"focus", Exactly(1, REFUSE),
	     [](auto &camera, Arguments in) { camera.Follow(FindHandler<BoneNode>(in.Text(0))); }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return SteeredCameraNode::HandleCommand(word, arguments, count, result);
}

int32_t FirstPersonCameraNode::Refresh(KRAbsoluteTime now)
{
	CharacterBody *character = GetCharacter();
	if (!character)
		return BaseCameraNode::Refresh(now);

	// The matrix gives the direction; its position is replaced by the one meant for the camera.
	KRMATRIX eyes = character->CalculateFirstPersonMatrix();
	eyes.SetPos(character->GetFirstPersonCameraPos());
	SetTransform(eyes);
	BaseCameraNode::Refresh(now);
	StayWith(*character);
	return REFRESH_DONE;
}

int32_t MouseLookCameraNode::Refresh(KRAbsoluteTime now)
{
	const CharacterBody *character = GetCharacter();
	if (!character)
		return BaseCameraNode::Refresh(now);

	const KRVECTOR3 view = character->GetMouseLookViewVector();
	// In a vehicle the camera sits 10 units back along the view. Look does the placing because
	// SetPos is empty for this kind.
	Look(character->GetMouseLookCameraPos() - view * (character->IsInVehicle() ? BEHIND_VEHICLE_GUN : 0), view);
	BaseCameraNode::Refresh(now);
	StayWith(*character);
	return REFRESH_DONE;
}

// ---- Third person

void ThirdPersonCameraNode::SetInitialView()
{
	if (!GetCharacter())
		return;
	// Row 1 is the view direction. The camera starts at the followed node and backs off by the
	// least distance, or less if something is in the way: a free share of 0.6 gives 90 of 150
	// units.
	const KRVECTOR3 back = GetCharacter()->GetFirstPersonMatrix().GetRow(1) * -m_fMinDistance;
	const auto obstacle = FindObstacle(GetPos(), back);
	Look(GetPos() + back * (obstacle ? obstacle->fraction : 1), GetViewVector());
}

// From the target to where the camera belongs, given where it would be: in the same direction as seen from above.
KRVECTOR3 ThirdPersonCameraNode::FindWantedOffset(KRVECTOR3 offset) const
{
	// Straight above or below the target there is no horizontal direction to keep, so a fixed one
	// is chosen: with the default limits (0, 225, 50).
	if (Length(Flat(offset)) < LEAST_LENGTH)
		return {0, (m_fMinDistance + m_fMaxDistance) / 2, MIN_HEIGHT};
	// Not std::clamp, which is undefined when the lower limit exceeds the upper; the "min" and
	// "max" words can bring that about, and then the maximum wins.
	const float distance = std::min(std::max(Length(offset), m_fMinDistance), m_fMaxDistance);
	const float height = std::min(std::clamp(offset.z, MIN_HEIGHT, MAX_HEIGHT), STEEPEST * std::abs(distance));
	// The height is settled first and the horizontal part fills up the distance. An offset of (0,
	// 400, 20) is cut to distance 300 and raised to 50, which leaves a horizontal part of about
	// 295.8.
	return Normalized(Flat(offset)) * std::sqrt(Square(distance) - Square(height)) + WORLD_UP * height;
}

// Its fraction is the share of the move that is free.
std::optional<TRIANGLE_COLLISION_DATA> ThirdPersonCameraNode::FindObstacle(KRVECTOR3 from, KRVECTOR3 move) const
{
	// Also keeps the division by the length below away from zero.
	if (Length(move) <= LEAST_LENGTH)
		return {};
	auto obstacle = gEnvironment->SphereIntersectsAnything(
	    GetScene(), {from, move, CAMERA_RADIUS, SWEEP_COLLIDEABLE | SWEEP_PORTALS, GetCharacter()});
	if (obstacle)
		obstacle->fraction -= WALL_GAP / Length(move);
	return obstacle;
}

KRVECTOR3 ThirdPersonCameraNode::Slide(KRVECTOR3 from, KRVECTOR3 move) const
{
	for (int slide = 0; slide < MOST_SLIDES; ++slide)
	{
		const auto obstacle = FindObstacle(from, move);
		if (!obstacle)
			return from + move;
		// Goes the free share, then drops the part of the rest that points into the wall. A move
		// of (10, 10, 0) stopped at 0.4 by a wall with normal (-1, 0, 0) leaves (6, 6, 0), which
		// becomes (0, 6, 0).
		from += move * obstacle->fraction;
		move *= 1 - obstacle->fraction;
		move -= obstacle->normal * Dot(move, obstacle->normal);
	}
	return from; // wedged into a corner
}

int32_t ThirdPersonCameraNode::Refresh(KRAbsoluteTime now)
{
	if (const CharacterBody *character = GetCharacter())
	{
		const KRVECTOR3 target = character->GetFloatBoneWorldPos() + WORLD_UP * TARGET_HEIGHT;
		// An offset already within the limits comes back unchanged, so the camera rests and only
		// turns until the character pulls it or the player steers.
		const KRVECTOR3 offset = FindWantedOffset(GetPos() + GetMovement() - target);
		// The view follows the wanted offset, even when a wall has kept the camera from reaching
		// that place.
		Look(Slide(GetPos(), target + offset - GetPos()), -offset);
	}
	return BaseCameraNode::Refresh(now);
}

int32_t ThirdPersonCameraNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<ThirdPersonCameraNode> WORDS[] = {
	    {"max", Exactly(1, REFUSE), [](auto &camera, Arguments in) { camera.m_fMaxDistance = in.Number(0); }},
	    {"min", Exactly(1, REFUSE), [](auto &camera, Arguments in) { camera.m_fMinDistance = in.Number(0); }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return FollowingCameraNode::HandleCommand(word, arguments, count, result);
}

// ---- Overhead

void OverheadCameraNode::SetInitialView()
{
	// The height must be set here, as Refresh changes it only while a direction is held. GetPos is
	// still the place of the focus node, if there is one.
	m_fHeight = m_fMinHeight;
	Look(GetPos() + WORLD_UP * m_fHeight, OVERHEAD_VIEW);
}

int32_t OverheadCameraNode::Refresh(KRAbsoluteTime now)
{
	// The focus handler need not be a node; if it is none, or null, the camera stays put.
	if (const auto *focus = dynamic_cast<const Node *>(GetFocusHandler()))
	{
		if (IsHeld(FORWARD))
			m_fHeight = std::max(m_fHeight - GetStep(), m_fMinHeight);
		else if (IsHeld(BACK))
			m_fHeight = std::min(m_fHeight + GetStep(), m_fMaxHeight);
		Look(focus->GetPos() + WORLD_UP * m_fHeight, OVERHEAD_VIEW);
		// Look has set the place; JumpTo keeps it and brings the camera into the scene of its
		// focus.
		JumpTo(GetTransform(), focus->GetScene());
	}
	return BaseCameraNode::Refresh(now);
}

int32_t OverheadCameraNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<OverheadCameraNode> WORDS[] = {
	    {"focus", Exactly(1, REFUSE),
	     [](auto &camera, Arguments in) { camera.SetFocusHandler(FindHandler<Node>(in.Text(0))); }},
	    {"max", Exactly(1, REFUSE), [](auto &camera, Arguments in) { camera.m_fMaxHeight = in.Number(0); }},
	    {"min", Exactly(1, REFUSE), [](auto &camera, Arguments in) { camera.m_fMinHeight = in.Number(0); }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return SteeredCameraNode::HandleCommand(word, arguments, count, result);
}
