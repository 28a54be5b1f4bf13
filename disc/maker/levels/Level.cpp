/*
 * Answers questions about a level that has been read: where a turned box lies, what a man runs
 * into, which scene a point is in. Box's methods share one frame, measured from the low corner and
 * turned about the middle of the footprint. The finders return pointers into the level's own
 * lists, so those must not grow while a result is held.
 */
#include "disc/maker/levels/Level.h"

#include "engine/foundation/KRMath.h"

#include <algorithm>

namespace levels
{

KRVECTOR3 GetFacing(float yaw)
{
	return YawDirection(yaw + 90);
}

KRVECTOR3 ToScreen(KRVECTOR3 light)
{
	// The light must not be below 0, or the power is not a number. A light of 0.5 shows as about
	// 0.73.
	constexpr float GAMMA = 2.2f;
	return {std::pow(light.x, 1 / GAMMA), std::pow(light.y, 1 / GAMMA), std::pow(light.z, 1 / GAMMA)};
}

KRMATRIX Box::GetFrame() const
{
	const KRVECTOR3 half = Flat(size) / 2;
	return yaw == 0 ? Translation(low) : Translation(-half) * RotationZ(Radians(yaw)) * Translation(low + half);
}

KRVECTOR3 Box::ToWorld(KRVECTOR3 fromLow) const
{
	return TransformPoint(fromLow, GetFrame());
}

KRVECTOR3 Box::GetGap(KRVECTOR3 point) const
{
	// Measured along the box's own turned axes and mirrored to one side, so half the size is the
	// bound: in a box 4 m wide, 3 m from the middle gives 1, and 1.5 m gives -0.5.
	const KRVECTOR3 away = point - GetMiddle(), x = yaw == 0 ? KRVECTOR3{1, 0, 0} : YawDirection(yaw);
	return KRVECTOR3{std::abs(Dot(away, x)), std::abs(Dot(away, Cross(WORLD_UP, x))), std::abs(away.z)} - size / 2;
}

bool Box::Contains(KRVECTOR3 point, float margin) const
{
	const KRVECTOR3 gap = GetGap(point);
	return gap.x <= margin && gap.y <= margin && gap.z <= margin;
}

std::vector<KRVECTOR3> Box::GetFootprint() const
{
	return {ToWorld({}), ToWorld({size.x, 0, 0}), ToWorld(Flat(size)), ToWorld({0, size.y, 0})};
}

std::vector<Box> Solid::GetObstacles() const
{
	if (gate == 0)
		return {box};
	const KRVECTOR3 along = box.size.x >= box.size.y ? KRVECTOR3{1, 0, 0} : KRVECTOR3{0, 1, 0};
	// With a length of 10 and a gate of 2, cut is 6 and each half is 4 long: from 0 to 4 and from
	// 6 to 10. A half is turned about its own middle, so it is that middle which ToWorld places.
	const KRVECTOR3 cut = along * ((Dot(box.size, along) + gate) / 2), size = box.size - cut;
	return {{box.ToWorld(size / 2) - size / 2, size, box.yaw}, {box.ToWorld(cut + size / 2) - size / 2, size, box.yaw}};
}

bool NodeLine::Says(std::string_view key, std::string_view value) const
{
	return std::ranges::any_of(settings,
	                           [&](const Setting &setting) { return setting.key == key && setting.value == value; });
}

void Level::Blame(int line, const std::string &what)
{
	if (mistake.empty())
		mistake = file + ":" + std::to_string(line) + ": " + what;
}

const Room *Level::FindOpenRoom() const
{
	for (const Room &room : rooms)
		if (scenes[room.scene].open)
			return &room;
	return nullptr;
}

const NodeLine *Level::FindPlayer() const
{
	const auto found = std::ranges::find_if(
	    nodes, [](const NodeLine &node)
	    { return node.className == "spawner" && node.Says("team", "0") && node.Says("slot", "0"); });
	return found == nodes.end() ? nullptr : &*found;
}

// A point exactly in the middle of a hole counts to its low side. What lies in no indoor room and
// no hole falls to the open scene, however far out it is.
int Level::FindScene(KRVECTOR3 point) const
{
	constexpr float TOUCH = 0.01f;
	for (const Room &room : rooms)
		if (!scenes[room.scene].open && room.box.Contains(point, TOUCH))
			return room.scene;
	for (const Hole &hole : holes)
		if (hole.box.Contains(point, TOUCH))
			return hole.scenes[Dot(point - hole.box.GetMiddle(), GetAxis(hole.axis)) > 0];
	const Room *open = FindOpenRoom();
	return open ? open->scene : -1;
}

} // namespace levels
