/*
 * Keeps the way points of patrols and vehicles in numbered slots, joined by links entered at both
 * ends, and answers which point comes next or before. Removing a point and loading a section both
 * end by cutting links to empty slots, so a slot can be used again without an old link leading to
 * it. One list of fields serves for saving and loading, and the size of an older record shortens
 * it.
 */
#include "game/ai/places/PathManager.h"

#include "engine/foundation/Complaint.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "game/ai/places/MarkerNodes.h"

#include <algorithm>

PathManager *gPathManager = nullptr;

namespace
{
enum : uint32_t
{
	CHUNK_CAPACITY = 0xE0001,
	CHUNK_POINT_IN_ORDER = 0xE0003, // of older files: without its index
	CHUNK_POINT = 0xE0004,
};
constexpr int32_t PATH_GROWTH = 8;

// The size of a record tells its age.
constexpr uint32_t SIZE_WITHOUT_MARKER_FLAG = 117, SIZE_WITH_BARE_LINKS = 118;

// The sizes leave out the index. What precedes the links takes 77 bytes, four bare links 32 and
// the two numbers 8, which makes 117; the marker flag makes it 118. Links with wait, action and
// mode bring a whole record to 166.
void ListPoint(Record &record, PathPoint &point, uint32_t size = UINT32_MAX)
{
	record(SceneOf(point), point.position, point.preferred);
	uint32_t linkCount = 0;
	for (PathBranch &link : point.branches)
	{
		record(link.target, link.flags);
		if (size > SIZE_WITH_BARE_LINKS)
			record(link.wait, link.action, link.mode);
		// Loading overwrites this count with the stored one, which is then dropped.
		linkCount += link.target != NO_POINT;
	}
	record(linkCount, point.spare);
	if (size > SIZE_WITHOUT_MARKER_FLAG)
		record(point.hasMarker);
}

PathBranch *FindFreeBranch(PathPoint *point)
{
	if (!point)
		return nullptr;
	const auto free = std::ranges::find(point->branches, NO_POINT, &PathBranch::target);
	return free == point->branches.end() ? nullptr : &*free;
}
} // namespace

PathManager::PathManager()
{
	gPathManager = this;
	RegisterAs("pm");
}

PathManager::~PathManager()
{
	gPathManager = nullptr;
}

PathManager::Step PathManager::FindStep(int32_t index, bool forward) const
{
	const PathPoint *from = m_Points.Find(index);
	if (!from)
		return {};
	Step step;
	for (const PathBranch &link : from->branches)
	{
		const PathPoint *to = m_Points.Find(link.target);
		if (!to || bool(link.flags & PathBranch::FORWARD) != forward)
			continue;
		// Later links overwrite the step until a preferred point ends the search: with links to 1
		// and then 2, neither preferred, 2 wins.
		step = {link.target, to, GetPathBranchToPoint(link.target, index)};
		if (to->preferred)
			break;
	}
	return step;
}

PathBranch *PathManager::GetPathBranch(int32_t index, uint32_t branch)
{
	PathPoint *point = m_Points.Find(index);
	return point && branch < point->branches.size() ? &point->branches[branch] : nullptr;
}

const PathBranch *PathManager::GetPathBranchToPoint(int32_t index, int32_t target) const
{
	if (const PathPoint *point = m_Points.Find(index))
		for (const PathBranch &link : point->branches)
			if (link.target == target)
				return &link;
	return nullptr;
}

int32_t PathManager::AddPoint(KRVECTOR3 position, KRSceneContainer *scene, bool preferred, bool hasMarker)
{
	const int32_t index = m_Points.Add({{scene, position}, {}, 0, hasMarker, preferred}, PATH_GROWTH);
	CreateMarker(index);
	return index;
}

void PathManager::CreateMarker(int32_t index)
{
	if (const PathPoint *point = m_Points.Find(index); gEditor && point && point->hasMarker)
		MarkerNode::Create<PathNode>("pp" + std::to_string(index), index, *point);
}

bool PathManager::LinkPathPoints(int32_t from, int32_t to)
{
	PathBranch *onward = FindFreeBranch(m_Points.Find(from));
	PathBranch *back = FindFreeBranch(m_Points.Find(to));
	// Both ends are sought before either is written, so a full point leaves no half link behind. A
	// point linked to itself would get the same free branch twice, and the second write would undo
	// the first.
	if (!onward || !back || from == to)
		return false;
	*onward = {to, PathBranch::FORWARD};
	*back = {from};
	return true;
}

void PathManager::MovePathPointTo(int32_t index, KRVECTOR3 position)
{
	if (PathPoint *point = m_Points.Find(index))
		point->position = position;
}

void PathManager::SetPathPointScene(int32_t index, KRSceneContainer *scene)
{
	if (PathPoint *point = m_Points.Find(index))
		point->scene = scene;
}

void PathManager::RemovePathPoint(int32_t index)
{
	// The slot has to be empty first, because the cut goes by what Find no longer returns.
	SetPathPointScene(index, nullptr);
	CutLooseLinks();
}

// Such a link would lead to whatever takes the slot next.
void PathManager::CutLooseLinks()
{
	for (PathPoint &point : m_Points)
		for (PathBranch &link : point.branches)
			if (!m_Points.Find(link.target))
			{
				link.target = NO_POINT;
				link.flags = 0;
			}
}

void PathManager::LoadScenario(KRFile &section)
{
	int32_t index = 0;
	for (ChunkReader chunk(section); chunk.Next();)
	{
		const auto loadPoint = [&](Record &record)
		{
			if (chunk.GetNumber() == CHUNK_POINT)
				record(index);
			m_Points.LoadSlot(record, index, [&](PathPoint &point) { ListPoint(record, point, chunk.GetSize()); });
			// A record without an index takes the number after the last one. The limit keeps a
			// huge stored index from overflowing: with 8 slots, INT32_MAX is followed by 9.
			index = std::min(index, m_Points.GetCapacity()) + 1;
		};
		Chunks chunks = Chunks::Loading(chunk.GetFile(), chunk.GetNumber());
		m_Points.ListCapacity(chunks, CHUNK_CAPACITY);
		chunks.Custom(CHUNK_POINT_IN_ORDER, loadPoint);
		chunks.Custom(CHUNK_POINT, loadPoint);
	}
	// This comes before the cut, which would erase such targets. A link to an empty slot is cut
	// without complaint, as its point may belong to a scene that was left out on saving.
	for (const PathPoint &point : m_Points)
		for (const PathBranch &link : point.branches)
			if (link.target != NO_POINT && !m_Points.GetSlot(link.target))
				Complain(section.GetFileName(), "a path leads to a point that there cannot be");
	CutLooseLinks();
	for (index = 0; index < m_Points.GetCapacity(); ++index)
		CreateMarker(index);
}

void PathManager::SaveScenario(KRFile &file, const KRStringList *scenes)
{
	if (m_Points.CountListed(scenes) == 0)
		return;
	const ChunkWriter section(file, CHUNK_PATHS);
	Chunks chunks = Chunks::Saving(file);
	m_Points.ListCapacity(chunks, CHUNK_CAPACITY);
	// Points keep their numbers, gaps included, because the links are saved with their targets
	// unchanged.
	for (int32_t index = 0; index < m_Points.GetCapacity(); ++index)
		if (m_Points[index].IsListed(scenes))
			chunks.Custom(CHUNK_POINT,
			              [&](Record &record)
			              {
				              record(index);
				              ListPoint(record, m_Points[index]);
			              });
}
