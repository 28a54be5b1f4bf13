/*
 * Keeps the geometry of a climb and the list of those on it. Position, height and reach say who is
 * near enough and what a ray hits, while the two end points go to the navigation graph and are
 * what the editor drags. The end points are world positions of their own, so methods that change
 * the height or move the node must carry them along. Climbers are held by handles that can turn
 * empty.
 */
#include "engine/scene/nodes/LadderNode.h"

#include "engine/collision/Collision.h"
#include "engine/files/Chunks.h"
#include "engine/foundation/KRMath.h"
#include "engine/mesh/CharacterBody.h"
#include "engine/scene/level/WalkingSpace.h"
#include "engine/script/Words.h"

#include <algorithm>

namespace
{
enum : uint32_t
{
	CHUNK_HEIGHT = 0x180001,
	CHUNK_END_POINTS
};

constexpr float ABOVE_THE_TOP = 40; // so far it can be seen and reached from the upper floor
constexpr float THICKNESS = 10;     // the radius that rays hit
constexpr float LEAST_REACH = 0.001f;
constexpr float PICK_LENGTH = 10000, PICK_RADIUS = 1, END_POINT_RADIUS = 5;
} // namespace

LadderNode::LadderNode()
{
	m_nClassMask |= NODECLASS_LADDER;
	SetSphereIntersectFlags(SWEEP_PICKABLE | SWEEP_LADDERS);
}

void LadderNode::SetHeight(float height)
{
	// A height below 0 becomes 0. Of the top point only z follows; its place on the upper floor
	// stays.
	m_fHeight = std::max(height, 0.0f);
	m_vTop.z = GetPos().z + m_fHeight;
}

void LadderNode::SetEndPoints(KRVECTOR3 bottom, KRVECTOR3 top)
{
	m_vBottom = bottom;
	m_vTop = top;
}

bool LadderNode::AddToNavigation()
{
	// Refresh asks again until the link is made; from then on m_bInGraph keeps it from being added
	// twice.
	if (!m_bInGraph && gWalkingSpaceOwner)
		m_bInGraph = gWalkingSpaceOwner->AddLadder(*this, m_vBottom, m_vTop);
	return m_bInGraph;
}

size_t LadderNode::CountClimbers() const
{
	// Handles of characters that are gone give null and are not counted, though they stay listed
	// until someone gets off.
	return m_aClimbers.size() - std::ranges::count(m_aClimbers, nullptr, &Handle<CharacterBody>::Get);
}

bool LadderNode::IsClimbedBy(const CharacterBody &character) const
{
	return std::ranges::count(m_aClimbers, &character, &Handle<CharacterBody>::Get) > 0;
}

bool LadderNode::CharacterGetsOn(CharacterBody *character)
{
	if (!character || IsClimbedBy(*character))
		return false;
	// Only the living count: with 8 entries of which one is empty, another character may still get
	// on.
	if (CountClimbers() == MAX_CLIMBERS)
	{
		character->m_pLadderPending = nullptr;
		return false;
	}
	m_aClimbers.emplace_back(character);
	return true;
}

void LadderNode::CharacterGetsOff(CharacterBody *character)
{
	if (!character || !IsClimbedBy(*character))
		return;
	std::erase_if(m_aClimbers, [&](const auto &climber) { return !climber || climber.Get() == character; });
	// Pointers are cleared and floating is ended before the notice, so the character is already
	// off the ladder when it is told.
	character->m_pLadder = character->m_pLadderPending = nullptr;
	character->SetFloating(false);
	character->NotifyGotOffLadder();
}

bool LadderNode::InRadius(KRVECTOR3 point, float) const
{
	const KRVECTOR3 offset = point - GetPos();
	// Upstairs a parapet may keep people further away than its foot does: there they reach it from where it sets them down.
	const bool isUpstairs = offset.z > m_fHeight && Length(Flat(point - m_vTop)) < m_fReach;
	// With a reach of 40 and a height of 200, points more than 0 and less than 280 above the foot
	// count; the foot's own level does not.
	return offset.z > 0 && offset.z < m_fReach + m_fHeight + ABOVE_THE_TOP &&
	       (isUpstairs || Length(Flat(offset)) < m_fReach);
}

std::optional<TRIANGLE_COLLISION_DATA> LadderNode::SphereIntersectsNode(const Sweep &sweep)
{
	// The cylinder stands on the foot: at a height of 200 it is 240 long and centred 120 up.
	const float length = m_fHeight + ABOVE_THE_TOP;
	if (!(sweep.mask & GetSphereIntersectFlags()))
		return {};
	return AsHit(RayIntersectsCylinder(sweep, GetPos() + WORLD_UP * (length / 2), nullptr, length, THICKNESS));
}

void LadderNode::SetTransform(const KRMATRIX &world, bool movePhysics)
{
	// Taken before the base class moves the node, after which the difference would be lost. A turn
	// alone leaves the end points in place.
	const KRVECTOR3 offset = world.GetPos() - GetPos();
	SetEndPoints(m_vBottom + offset, m_vTop + offset);
	Node::SetTransform(world, movePhysics);
}

int32_t LadderNode::Refresh(KRAbsoluteTime now)
{
	AddToNavigation();
	return Node::Refresh(now);
}

void LadderNode::Stretch(KRVECTOR3 change)
{
	SetHeight(m_fHeight + change.y);
	m_fReach = std::max(m_fReach + change.x, LEAST_REACH);
}

bool LadderNode::ClickedOnSubItem(KRVECTOR3 rayStart, KRVECTOR3 rayDirection)
{
	const Sweep ray{rayStart, rayDirection * PICK_LENGTH, PICK_RADIUS};
	const bool hitsTop = CapsuleIntersectsSphere(ray, m_vTop, END_POINT_RADIUS).has_value();
	// When the ray hits both spheres the top wins; a miss keeps the earlier selection.
	if (!hitsTop && !CapsuleIntersectsSphere(ray, m_vBottom, END_POINT_RADIUS))
		return false;
	m_bTopSelected = hitsTop;
	return true;
}

void LadderNode::SubItemDrag(KRVECTOR3 rayStart, KRVECTOR3 rayDirection)
{
	if (rayDirection.z == 0)
		return;
	const float floor = GetPos().z + (m_bTopSelected ? m_fHeight : 0);
	// Where the ray meets the floor's plane: from z 300 with a direction of z -0.5, a floor at 100
	// is met after 400 lengths of the direction. The point is then drawn in to the reach, and the
	// end keeps its own z.
	KRVECTOR3 offset = Flat(rayStart + rayDirection * ((floor - rayStart.z) / rayDirection.z) - GetPos());
	if (Length(offset) > m_fReach)
		offset = Normalized(offset) * m_fReach;
	KRVECTOR3 &end = m_bTopSelected ? m_vTop : m_vBottom;
	end = Flat(GetPos()) + offset + WORLD_UP * end.z;
}

uint32_t LadderNode::SaveScenario(KRFile *file, const char *)
{
	return Node::SaveScenario(file, "ladder");
}

void LadderNode::ListChunks(Chunks &chunks)
{
	Node::ListChunks(chunks);
	// SetHeight also moves the top point, so the end points are listed afterwards and have the
	// last word.
	if (chunks({CHUNK_HEIGHT, "height"}, m_fHeight))
		SetHeight(m_fHeight);
	chunks(CHUNK_END_POINTS, m_vBottom, m_vTop);
}

int32_t LadderNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr ArgumentCount POINT = {2, 3, IGNORE}; // without a height, on its floor
	static constexpr Word<LadderNode> WORDS[] = {
	    {"sdelete", ANY, [](auto &ladder, Arguments) { ladder.m_aClimbers.clear(); }},
	    {"setheight", Exactly(1), [](auto &ladder, Arguments in) { ladder.SetHeight(in.Number(0)); }},
	    {"settop", POINT,
	     [](auto &ladder, Arguments in) {
		     ladder.m_vTop = {in.Number(0), in.Number(1), in.Number(2, ladder.GetPos().z + ladder.m_fHeight)};
	     }},
	    {"setbottom", POINT,
	     [](auto &ladder, Arguments in) {
		     ladder.m_vBottom = {in.Number(0), in.Number(1), in.Number(2, ladder.GetPos().z)};
	     }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return Node::HandleCommand(word, arguments, count, result);
}
