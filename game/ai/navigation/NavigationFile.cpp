/*
 * Writes the navigation graph as nested, numbered chunks and rebuilds it from them. The same List
 * functions serve both directions: a record writes its fields when saving and fills them when
 * loading, so the order of fields is stated once. Loading offers each chunk to the whole list of
 * its level, and the entry with the same number takes it. Nodes may refer to others that are not
 * read yet, so their names gather in m_aReferences and become pointers in one last pass. Failures
 * travel up as false, and LoadScenario then empties the manager.
 */
#include "game/ai/navigation/NavigationFile.h"

#include "engine/foundation/Complaint.h"
#include "engine/foundation/KRMath.h"
#include "engine/scene/Node.h"
#include "engine/scene/level/Environment.h"
#include "game/ai/navigation/ObstacleSpace.h"

#include <algorithm>
#include <functional>

namespace
{
// Three groups, one for each level: manager, space and obstacle. Files hold these numbers and each
// follows from the one before it, so a new entry goes at the end of its group; one put in between
// would shift those after it, and stored files would be misread.
enum : uint32_t
{
	CHUNK_LINK_CAPACITY = 0x120001,
	CHUNK_LINK_COUNT,
	CHUNK_LINK_POINT,
	CHUNK_JOINS,
	CHUNK_SLOTS,
	CHUNK_SPACE,

	CHUNK_SPACE_ID = 0x1F0001,
	CHUNK_SPACE_CENTRE,
	CHUNK_SPACE_RADIUS,
	CHUNK_FLOOR_HEIGHT,
	CHUNK_OBSTACLE,
	CHUNK_SPACE_NAME,

	CHUNK_INDEX = 0x200001,
	CHUNK_CENTRE,
	CHUNK_RADIUS,
	CHUNK_HEIGHTS,
	CHUNK_CORNER_COUNT,
	CHUNK_PORTAL_COUNT,
	CHUNK_VERTEX_COUNT,
	CHUNK_INVERTED,
	CHUNK_MERGED,
	CHUNK_VERTICES,
	CHUNK_CORNERS,
	CHUNK_PORTALS,
	CHUNK_NAME,
	CHUNK_HULL,
	CHUNK_MIRRORED
};
constexpr uint32_t NAME_SIZE = 128;
// In bytes. A node name is an index of 4 and three fields of 2, which makes 10. The smallest node
// is one without neighbours, so for nodes HasRoomFor tests a lower bound only.
constexpr uint32_t VERTEX_SIZE = 12, NODE_NAME_SIZE = 10, SMALLEST_NODE_SIZE = 23;
constexpr KRVECTOR3 LOADING_SHIFT = {5, 5, 0}; // of every portal node

// Loading gives the list the length that an earlier chunk has told. False when the rest of this one cannot hold that.
template <class List>
bool HasRoomFor(Record &record, List &list, uint32_t count, uint32_t smallestElement)
{
	if (!record.IsLoading())
		return true;
	// A list that already has elements means that its chunk came twice. The product needs 64 bits:
	// 400,000,000 vertices of 12 bytes are 4,800,000,000, which would wrap to 505,032,704 in 32.
	// The test comes before the resize, so a damaged count cannot ask for memory that the file
	// could never fill.
	if (!list.empty() || uint64_t(count) * smallestElement > record.GetFile()->RemainingSize())
		record.Fail();
	else
		list.resize(count);
	return !record.HasFailed();
}

// False when a chunk is cut or damaged, or the visit says so.
template <class Visit>
bool LoadChunks(KRFile &file, Visit visit)
{
	ChunkReader chunk(file);
	while (chunk.Next())
	{
		// Bound to one chunk number, so the visit can run through its complete list and only the
		// matching entry reads.
		Chunks chunks = Chunks::Loading(chunk.GetFile(), chunk.GetNumber());
		if (!chunk.IsWhole() || !visit(chunks, chunk) || chunks.HasFailed())
			return false;
	}
	return chunk.IsWhole();
}
} // namespace

void ObstacleManager::LoadScenario(KRFile &file)
{
	// The editor takes only the links from the file and leaves the graph alone.
	if (gEditor)
		return NavigationFile(*this).LoadLinks(file);
	// The slots must be empty first, because LoadSpace refuses a number that is already taken.
	Cleanup();
	if (!NavigationFile(*this).LoadGraph(file))
	{
		Complain(file.GetFileName(), "its navigation is damaged");
		Cleanup();
	}
}

void ObstacleManager::SaveScenario(KRFile &file, const KRStringList *scenes)
{
	// Has to come before the writing: nodes are stored by their index, so the graph must not
	// change from here on.
	PrepareGraph();
	NavigationFile(*this).Save(file, scenes);
}

void NavigationFile::ListSlots(Chunks &chunks, int32_t &highestSlot)
{
	// Count and first free slot are worked out from the slots for writing; loading replaces them
	// with the stored numbers. The count is kept so that LoadGraph can tell whether a space is
	// missing.
	auto &slots = m_Manager.m_aSlots;
	int32_t count = slots.size() - std::ranges::count_if(slots, &ObstacleManager::Slot::IsFree);
	int32_t firstFree = std::ranges::find_if(slots, &ObstacleManager::Slot::IsFree) - slots.begin();
	if (chunks(CHUNK_SLOTS, count, firstFree, highestSlot))
		m_nStoredSpaces = count;
	chunks.Custom(CHUNK_JOINS,
	              [&](Record &record)
	              {
		              // The joins have no length of their own and rely on highestSlot, so
		              // CHUNK_SLOTS must come earlier in the file. With spaces 0, 1 and 4 the
		              // highest is 4, and five slots are stored, the free ones included.
		              if (highestSlot >= std::ssize(slots))
			              return record.Fail();
		              for (int32_t id = 0; id <= highestSlot; ++id)
			              record(slots[id].neighbourCount, slots[id].joins);
	              });
}

void NavigationFile::ListSpace(Chunks &chunks, ObstacleSpace &space)
{
	chunks(CHUNK_SPACE_NAME, FixedText(space.m_sName, NAME_SIZE));
	chunks(CHUNK_SPACE_ID, space.m_nID);
	chunks(CHUNK_SPACE_CENTRE, space.m_vCentre);
	chunks(CHUNK_SPACE_RADIUS, space.m_fRadius);
	chunks(CHUNK_FLOOR_HEIGHT, space.m_fFloorHeight);
}

void NavigationFile::ListObstacle(Chunks &chunks, Obstacle &obstacle, Counts &counts)
{
	chunks(CHUNK_NAME, FixedText(obstacle.m_sName, NAME_SIZE));
	chunks(CHUNK_INDEX, obstacle.m_nIndex);
	chunks(CHUNK_CENTRE, obstacle.m_vCentre);
	chunks(CHUNK_RADIUS, obstacle.m_fRadius);
	chunks(CHUNK_HEIGHTS, obstacle.m_fBaseHeight, obstacle.m_fWorldHeight);
	// The counts go before the lists that they size. A list read ahead of its count would be given
	// no elements.
	chunks(CHUNK_CORNER_COUNT, counts.corners);
	chunks(CHUNK_PORTAL_COUNT, counts.portals);
	chunks(CHUNK_VERTEX_COUNT, counts.vertices);
	chunks(CHUNK_INVERTED, obstacle.m_bInverted);
	chunks(CHUNK_MERGED, obstacle.m_bMerged);
	chunks(CHUNK_MIRRORED, obstacle.m_bMirrored);
	chunks.Custom(CHUNK_VERTICES,
	              [&](Record &record)
	              {
		              if (HasRoomFor(record, obstacle.m_aVertices, counts.vertices, VERTEX_SIZE))
			              std::ranges::for_each(obstacle.m_aVertices, std::ref(record));
	              });
	chunks.Custom(CHUNK_HULL,
	              [&](Record &record)
	              {
		              if (HasRoomFor(record, obstacle.m_abOnHull, counts.vertices, 1))
			              std::ranges::for_each(obstacle.m_abOnHull, std::ref(record));
	              });
	chunks.Custom(CHUNK_CORNERS,
	              [&](Record &record)
	              {
		              // m_aReferences keeps the addresses of these nodes, which lie in the vector
		              // by value. The list therefore gets its full length before the first node is
		              // read and must not grow afterwards.
		              if (HasRoomFor(record, obstacle.m_aCorners, counts.corners, SMALLEST_NODE_SIZE))
			              for (AStarNode &corner : obstacle.m_aCorners)
				              ListNode(record, corner);
	              });
	chunks.Custom(CHUNK_PORTALS,
	              [&](Record &record)
	              {
		              if (HasRoomFor(record, obstacle.m_aPortals, counts.portals, SMALLEST_NODE_SIZE))
			              for (auto &portal : obstacle.m_aPortals)
			              {
				              // Loading has only made room for null pointers so far.
				              if (!portal)
					              portal = std::make_unique<PortalAStarNode>();
				              ListPortalNode(record, *portal);
			              }
	              });
}

void NavigationFile::ListNode(Record &record, AStarNode &node)
{
	std::vector<NodeName> neighbours;
	for (const AStarNode *neighbour : node.neighbours)
		neighbours.push_back(GetName(*neighbour));
	KRVECTOR3 position = record.IsLoading() ? KRVECTOR3{} : GetStoredPosition(node);
	// A portal node stands on no vertex, so its place among the portal nodes is stored instead.
	uint16_t index = node.IsPortal() && !record.IsLoading() ? GetName(node).index : node.vertex;
	record(Counted(neighbours, NODE_NAME_SIZE), position, node.obstacle, node.space, index, node.onHull);
	if (!record.IsLoading())
		return;

	// Final for a portal node except for the loading shift. A corner is placed again from its
	// vertex by LoadObstacle.
	node.position = node.lookout = Flat(position);
	node.vertex = index;
	for (const NodeName &name : neighbours)
		m_aReferences.push_back({&node, name, false});
}

void NavigationFile::ListPortalNode(Record &record, PortalAStarNode &node)
{
	ListNode(record, node);
	// The ending zero is stored as part of the name; a node without an owner has an empty text.
	std::string owner = node.owner ? std::string(node.owner.Get()->GetName()) + '\0' : "";
	NodeName partner = node.partner ? GetName(*node.partner) : NodeName();
	record(node.kind, KRStringText(owner), partner.index);
	// Works in both directions, since the index has been read by now. The partner's kind is not
	// stored: the default of NodeName has the portal bit, so the lookup searches the portal nodes.
	if (partner.index != -1)
		record(partner.obstacle, partner.space);
	if (!record.IsLoading())
		return;

	// Reading has replaced the kind, and lookups depend on this bit to choose the right list.
	node.kind |= ASTAR_PORTAL;
	if (owner.size() > STORED_NAME_SIZE)
		record.Fail();
	if (!owner.empty())
		node.owner = FindHandler<Node>(owner.c_str());
	if (partner.index != -1)
		m_aReferences.push_back({&node, partner, true});
}

NavigationFile::NodeName NavigationFile::GetName(const AStarNode &node) const
{
	// The index of a corner is its place among the corners, not its vertex: concave vertices have
	// no node.
	return {m_Manager.GetAStarNodeIndex(node), node.obstacle, node.space, node.kind};
}

// So that loading shifts a portal node to where it is now, wherever there is room for that.
KRVECTOR3 NavigationFile::GetStoredPosition(const AStarNode &node) const
{
	// A portal node at (100, 40) is stored as (95, 35) and comes back to (100, 40). If an outline
	// lies between the two points it is stored as it stands, and comes back at (105, 45).
	const KRVECTOR3 before = node.position - LOADING_SHIFT;
	return node.IsPortal() && !m_Manager.SegmentIntersectsAnyObstacle(before, node.position, nullptr, node.space)
	           ? before
	           : node.position;
}

void NavigationFile::Save(KRFile &file, const KRStringList *scenes)
{
	Chunks chunks = Chunks::Saving(file);
	int32_t highestSlot = 0;
	// The last space visited gives the number, which relies on ForEachSpace going up through the
	// slots.
	m_Manager.ForEachSpace([&](const ObstacleSpace &space) { highestSlot = space.GetID(); });
	ListSlots(chunks, highestSlot);
	m_Manager.ForEachSpace([&](ObstacleSpace &space) { SaveSpace(file, space); });

	std::vector<PlacedPoint> &links = m_Manager.m_aLinkPoints;
	chunks(CHUNK_LINK_CAPACITY, uint32_t(links.size()));
	chunks(CHUNK_LINK_COUNT,
	       uint32_t(std::ranges::count_if(links, [&](const PlacedPoint &end) { return end.IsListed(scenes); })));
	// Unlisted points are written too. Two in a row are the ends of one link, and leaving one out
	// would pair the rest wrongly.
	for (PlacedPoint &end : links)
		chunks(CHUNK_LINK_POINT, SceneOf(end, scenes), end.position);
}

void NavigationFile::SaveSpace(KRFile &file, ObstacleSpace &space)
{
	// The chunk stays open until the end of the scope, so everything written below lies within it.
	const ChunkWriter spaceChunk(file, CHUNK_SPACE);
	Chunks chunks = Chunks::Saving(file);
	ListSpace(chunks, space);
	for (const auto &obstacle : space.GetObstacles())
	{
		const ChunkWriter obstacleChunk(file, CHUNK_OBSTACLE);
		Counts counts = {uint32_t(obstacle->m_aCorners.size()), uint32_t(obstacle->m_aPortals.size()),
		                 uint32_t(obstacle->m_aVertices.size())};
		ListObstacle(chunks, *obstacle, counts);
	}
}

bool NavigationFile::LoadGraph(KRFile &file)
{
	int32_t highestSlot = 0;
	const bool whole = LoadChunks(file,
	                              [&](Chunks &chunks, ChunkReader &chunk)
	                              {
		                              ListSlots(chunks, highestSlot);
		                              return chunk.GetNumber() != CHUNK_SPACE || LoadSpace(chunk.GetFile());
	                              });
	// A file cut exactly between two chunks has only whole ones, so the number of spaces is
	// compared as well: five stored and four read is a failure. Only then are the names resolved.
	int32_t loaded = 0;
	m_Manager.ForEachSpace([&](const ObstacleSpace &) { ++loaded; });
	return whole && loaded == m_nStoredSpaces && PostLoadSetupPointers();
}

bool NavigationFile::LoadSpace(KRFile &file)
{
	// Filled outside the manager. Without a chunk for its number it keeps NO_SPACE and is refused
	// below.
	auto space = std::make_unique<ObstacleSpace>(NO_SPACE, "");
	const bool whole =
	    LoadChunks(file,
	               [&](Chunks &chunks, ChunkReader &chunk)
	               {
		               ListSpace(chunks, *space);
		               return chunk.GetNumber() != CHUNK_OBSTACLE || LoadObstacle(chunk.GetFile(), *space);
	               });
	const int32_t id = space->GetID();
	if (!whole || id < 0 || id >= ObstacleManager::MAX_SPACES || m_Manager.GetSpace(id))
		return false;
	// Overrides the space and obstacle that each node brought from the file with those it really
	// belongs to.
	for (const auto &obstacle : space->GetObstacles())
		obstacle->Number(id, obstacle->GetIndex());
	space->MoveAllPortalNodes(LOADING_SHIFT);
	// Only the space is set. Replacing the whole slot would wipe the joins that ListSlots has
	// read.
	m_Manager.m_aSlots[id].space = std::move(space);
	return true;
}

bool NavigationFile::LoadObstacle(KRFile &file, ObstacleSpace &space)
{
	Obstacle &obstacle = *space.m_aObstacles.emplace_back(std::make_unique<Obstacle>("", Outline(), 0));
	Counts counts;
	const bool whole = LoadChunks(file,
	                              [&](Chunks &chunks, ChunkReader &)
	                              {
		                              ListObstacle(chunks, obstacle, counts);
		                              return true;
	                              });
	// PlaceCorner takes remainders by the number of vertices and indexes them by corner, and the
	// hull test reads one mark for each vertex. So there must be vertices, as many marks, and no
	// corner beyond them.
	const size_t vertices = obstacle.m_aVertices.size();
	const auto hasVertex = [&](const AStarNode &corner) { return corner.vertex < vertices; };
	if (!whole || vertices == 0 || obstacle.m_abOnHull.size() != vertices ||
	    !std::ranges::all_of(obstacle.m_aCorners, hasVertex))
		return false;
	// The grouping is not stored; after loading each obstacle is a group of its own.
	obstacle.m_nFirstOfMesh = obstacle.m_nIndex;
	// Positions and normals follow from the vertices and the mirrored flag, so this waits until
	// all chunks are read.
	for (AStarNode &corner : obstacle.m_aCorners)
		obstacle.PlaceCorner(corner);
	return true;
}

// A search resets the spaces that it has entered by a partner, so a neighbour in another space would spoil the next.
bool NavigationFile::PostLoadSetupPointers()
{
	for (const auto &[from, name, isPartner] : m_aReferences)
	{
		// Partners may lie in different spaces, neighbours may not. A name that leads nowhere or
		// back to the node itself counts as damage.
		AStarNode *to = m_Manager.GetNodeByIndicies(name.space, name.obstacle, name.index, name.kind);
		if (!to || to == from || (!isPartner && to->space != from->space))
			return false;
		if (isPartner)
			from->AsPortal()->SetPartner(to->AsPortal());
		else
			from->neighbours.push_back(to);
	}
	m_Manager.ForEachSpace([](ObstacleSpace &space) { space.PrepareSearch(); });
	return true;
}

void NavigationFile::LoadLinks(KRFile &file)
{
	std::vector<PlacedPoint> &links = m_Manager.m_aLinkPoints;
	links.clear();
	// The stored capacity and count are passed over; the points that are really there decide.
	for (ChunkReader chunk(file); chunk.Next();)
		if (PlacedPoint end;
		    Chunks::Loading(chunk.GetFile(), chunk.GetNumber())(CHUNK_LINK_POINT, SceneOf(end), end.position))
			links.push_back(end);

	// Drops a last point without its other end: 7 become 6.
	links.resize(links.size() & ~1);
	// A link needs both ends. Otherwise the pair is blanked but keeps its place, so the indexes of
	// later links do not move.
	for (int32_t first = 0; first < std::ssize(links); first += 2)
		if (links[first].IsUsed() && links[first + 1].IsUsed())
			m_Manager.CreateLinkMarkers(first);
		else
			links[first] = links[first + 1] = {};
}
