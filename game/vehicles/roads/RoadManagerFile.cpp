/*
 * Loads and saves the road network as two tables of chunks, one for intersections and one for road
 * points. Points refer to each other by slot, so empty slots are written too and the order of the
 * chunks gives the numbers back. Loading first fills the slots, then makes the links anew,
 * measures the roads along them and creates the markers, and each step needs the one before.
 * Saving first brings stair roads, cover points and transfers up to date, and then writes both
 * tables.
 */
#include "game/vehicles/roads/RoadManager.h"

#include "engine/foundation/Complaint.h"
#include "engine/foundation/KRMath.h"
#include "game/ai/places/CoverPointManager.h"

#include <algorithm>
#include <utility>

namespace
{
// The chunk of each table holds the number of its slots, and then the chunks that follow it here.
enum : uint32_t
{
	// The later members count up from the first of their table, so CHUNK_OUTLINE is 0x140004. They
	// are written to files: a new one in the middle would shift those after it.
	CHUNK_INTERSECTIONS = 0x140001,
	CHUNK_INTERSECTION_COUNT,
	CHUNK_OUTLINE_POINT,
	CHUNK_OUTLINE, // before its twelve points

	CHUNK_ROAD_POINTS = 0x150001,
	CHUNK_ROAD_POINT_COUNT,
	CHUNK_ROAD_POINT
};

constexpr float COVER_REACH = 100;
constexpr float TRANSFER_REACH = 100;

// Serves loading and saving alike, so the order of the arguments is the layout in the file. The
// road's length isn't in it, as CalculateRoadDistances finds it again.
void ListPoint(Record &record, IntersectionPoint &point, const KRStringList *scenes = nullptr)
{
	record(SceneOf(point, scenes), point.position, point.coverIndex, point.spare, point.roadIndex, point.roadType);
}

// The previous point is written, but loading replaces it with what follows from the next ones.
void ListPoint(Record &record, RoadPoint &point, const KRStringList *scenes = nullptr)
{
	record(SceneOf(point, scenes), point.position, point.intersection, point.intersectionPoint, point.next,
	       point.previous);
}
} // namespace

void RoadManager::LoadScenario(KRFile &section)
{
	for (ChunkReader table(section); table.Next();)
	{
		Chunks chunks = Chunks::Loading(table.GetFile(), table.GetNumber());
		if (m_Intersections.ListCapacity(chunks, CHUNK_INTERSECTIONS))
			LoadIntersections(table.GetFile());
		if (m_Roads.ListCapacity(chunks, CHUNK_ROAD_POINTS))
			LoadRoads(table.GetFile());
	}
	if (!ConnectRoadNodes())
		Complain(section.GetFileName(), "a road is broken or runs in a circle");
	// Needs the finished links, and also the intersections, whose mouths receive the lengths. So
	// it waits until both tables have been read, in whichever order they came.
	CalculateRoadDistances();

	for (int32_t point = 0; point < m_Roads.GetCapacity(); ++point)
		CreateRoadMarker(point);
	for (int32_t intersection = 0; intersection < m_Intersections.GetCapacity(); ++intersection)
		for (int32_t point = 0; point < m_Intersections[intersection].count; ++point)
			CreateIntersectionMarker(intersection, point);
}

void RoadManager::LoadIntersections(KRFile &group)
{
	// An outline's chunk comes before its points and moves the slot on, so the first one makes it
	// 0. A point that comes before any outline finds no slot and fails.
	int32_t slot = -1;
	size_t next = 0;
	for (ChunkReader chunk(group); chunk.Next();)
	{
		Chunks chunks = Chunks::Loading(chunk.GetFile(), chunk.GetNumber());
		chunks.Custom(CHUNK_OUTLINE,
		              [&](Record &record)
		              {
			              next = 0;
			              m_Intersections.LoadSlot(record, ++slot,
			                                       [&](RoadIntersection &outline)
			                                       {
				                                       record(outline.count);
				                                       // Loops over the points trust the count, so anything
				                                       // outside 0 to 12 has to fail here.
				                                       if (outline.count < 0 ||
				                                           outline.count > std::ssize(outline.points))
					                                       record.Fail();
			                                       });
		              });
		chunks.Custom(CHUNK_OUTLINE_POINT,
		              [&](Record &record)
		              {
			              RoadIntersection *outline = m_Intersections.GetSlot(slot);
			              // Checked against the array and not the count, because the places past
			              // the count are in the file as well.
			              if (outline && next < outline->points.size())
				              ListPoint(record, outline->points[next++]);
			              else
				              record.Fail();
		              });
	}
}

void RoadManager::LoadRoads(KRFile &group)
{
	int32_t slot = 0;
	for (ChunkReader chunk(group); chunk.Next();)
		Chunks::Loading(chunk.GetFile(), chunk.GetNumber())
		    .Custom(CHUNK_ROAD_POINT, [&](Record &record)
		            { m_Roads.LoadSlot(record, slot++, [&](RoadPoint &point) { ListPoint(record, point); }); });
}

// The links are made anew, one by one, so that both ends agree on each and none closes a loop. False when one had
// to be left out, unless it led into a scene that is not there.
bool RoadManager::ConnectRoadNodes()
{
	// All links are taken out before the first is made, so the loop check in SetNextRoad meets
	// only links that it has accepted.
	std::vector<int32_t> wanted;
	for (RoadPoint &point : m_Roads)
	{
		wanted.push_back(std::exchange(point.next, NO_POINT));
		point.previous = NO_POINT;
	}
	// SetNextRoad lets the later call win, so going downwards gives a contested point to the
	// lowest slot. If 2 and 5 both want 7, 5 gets it first and then loses it to 2, and the result
	// below is false.
	for (int32_t point = m_Roads.GetCapacity(); point-- > 0;)
		SetNextRoad(point, wanted[point]);

	bool whole = true;
	for (int32_t point = 0; point < m_Roads.GetCapacity(); ++point)
	{
		// A slot that exists but holds no point is excused, a number outside the table is not.
		// NO_POINT passes because the link is NO_POINT too.
		const bool leadsToEmptySlot = m_Roads.GetSlot(wanted[point]) && !GetRoadPoint(wanted[point]);
		whole &= !GetRoadPoint(point) || leadsToEmptySlot || m_Roads[point].next == wanted[point];
	}
	return whole;
}

void RoadManager::CalculateRoadDistances()
{
	for (RoadPoint &first : m_Roads)
	{
		// Each road is measured once, from its first point.
		if (!first.IsUsed() || first.previous != NO_POINT)
			continue;
		first.distance = 0;
		RoadPoint *last = &first;
		// Stretches of 30 and 40 give the points 0, 30 and 70, and 70 is the length of the road.
		for (; RoadPoint *next = m_Roads.Find(last->next); last = next)
			next->distance = last->distance + Distance(last->position, next->position);
		// The two ends may be attached to different mouths, and each of these learns the length.
		for (const RoadPoint *end : {&first, last})
			if (IntersectionPoint *mouth = FindOutlinePoint(end->intersection, end->intersectionPoint))
				mouth->roadLength = last->distance;
	}
}

void RoadManager::SaveScenario(KRFile &file, const KRStringList *scenes)
{
	// This and the loop after it change the network in memory, not just what is written.
	CreateStairRoadStandard();
	for (RoadIntersection &intersection : m_Intersections)
		LinkCoverAndTransfers(intersection);
	SaveIntersections(file, scenes);
	SaveRoads(file, scenes);
}

void RoadManager::CreateStairRoadStandard()
{
	for (int32_t first = 0; first < m_Roads.GetCapacity(); ++first)
	{
		RoadPoint *point = m_Roads.Find(first);
		// Only a stair road whose first point lies above its last is turned; one with both at the
		// same height stays.
		if (!point || point->previous != NO_POINT ||
		    GetIntersectionPointRoadType(point->intersection, point->intersectionPoint) != ROAD_STAIRS ||
		    point->position.z <= m_Roads[FindLastPoint(first)].position.z)
			continue;
		// After the swap the old next is in previous, so following previous goes on in the old
		// direction: 1, 2, 3 becomes 3, 2, 1. The new first point is the lower one, so the outer
		// loop leaves it alone if it comes to it later.
		for (; point; point = m_Roads.Find(point->previous))
			std::swap(point->next, point->previous);
	}
}

void RoadManager::LinkCoverAndTransfers(RoadIntersection &intersection)
{
	for (int32_t index = 0; index < intersection.count; ++index)
	{
		IntersectionPoint &point = intersection.points[index];
		if (!point.IsUsed())
			continue;
		// The scene is dereferenced, so unused points had to be passed over first.
		point.coverIndex =
		    gCoverPointManager->GetNearestCoverPointIndex(point.position, *point.GetScene(), COVER_REACH);
		// A mouth is handled once, by its even point, whose type decides for the pair.
		if (point.roadType == ROAD_TRANSFER && index % 2 == 0 && index + 1 < intersection.count)
			LinkRoadsToTransfers(point, intersection.points[index + 1]);
	}
}

void RoadManager::LinkRoadsToTransfers(IntersectionPoint &first, IntersectionPoint &second)
{
	// How far a road point is from the line between the mouth's two points.
	const auto offMouth = [&](int32_t road)
	{
		KRVECTOR3 closest = first.position;
		FindClosestPointOnLineSegment(m_Roads[road].position, first.position, second.position, &closest, nullptr);
		return Distance(closest, m_Roads[road].position);
	};
	int32_t road = GetRoadPoint(first.roadIndex) ? first.roadIndex : NO_POINT;
	// A road that is already set and near enough stays, and neither point is changed.
	if (road != NO_POINT && offMouth(road) <= TRANSFER_REACH)
		return;
	// Only a mouth without a road searches the table. One whose road is too far off doesn't look
	// for another and loses it below.
	if (road == NO_POINT)
		for (int32_t other = 0; other < m_Roads.GetCapacity(); ++other)
			if (GetRoadPoint(other) && (road == NO_POINT || offMouth(other) < offMouth(road)))
				road = other;
	// Both points get the same road. A nearest road point 80 away is taken, one 120 away leaves
	// both with NO_POINT.
	first.roadIndex = second.roadIndex = road != NO_POINT && offMouth(road) <= TRANSFER_REACH ? road : NO_POINT;
}

void RoadManager::SaveIntersections(KRFile &file, const KRStringList *scenes)
{
	const ChunkWriter table(file, CHUNK_INTERSECTIONS);
	Record::Saving(file)(m_Intersections.GetCapacity());
	Chunks chunks = Chunks::Saving(file);
	chunks(CHUNK_INTERSECTION_COUNT, m_Intersections.CountListed(scenes));
	for (RoadIntersection &intersection : m_Intersections)
	{
		chunks(CHUNK_OUTLINE, intersection.count);
		// Writes all twelve places whatever the count, so every outline takes the same number of
		// chunks.
		for (IntersectionPoint &point : intersection.points)
			chunks.Custom(CHUNK_OUTLINE_POINT, [&](Record &record) { ListPoint(record, point, scenes); });
	}
}

void RoadManager::SaveRoads(KRFile &file, const KRStringList *scenes)
{
	const ChunkWriter table(file, CHUNK_ROAD_POINTS);
	Record::Saving(file)(m_Roads.GetCapacity());
	Chunks chunks = Chunks::Saving(file);
	chunks(CHUNK_ROAD_POINT_COUNT, m_Roads.CountListed(scenes));
	// LoadRoads counts these chunks to number the slots, so skipping an empty one would shift
	// every link after it.
	for (RoadPoint &point : m_Roads)
		chunks.Custom(CHUNK_ROAD_POINT, [&](Record &record) { ListPoint(record, point, scenes); });
}
