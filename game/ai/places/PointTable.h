#pragma once

#include "engine/files/Chunks.h"
#include "engine/foundation/Handle.h"

#include <deque>
#include <utility>

class KRSceneContainer;
class KRStringList;

// What the level designer marks for the AI stands somewhere in a scene.
struct PlacedPoint
{
	KRSceneContainer *GetScene() const { return scene.Get(); }
	bool IsUsed() const { return GetScene() != nullptr; }
	bool IsListed(const KRStringList *scenes) const; // in use, and in one of these scenes where there is a list
	int32_t FindSpace() const;                       // the obstacle space that it stands in, or -1

	Handle<KRSceneContainer> scene; // none for an empty slot
	KRVECTOR3 position;
};

// A point's scene in a file: its name, or an empty one for a point that is not listed. Loading looks it up.
struct SceneOf
{
	explicit SceneOf(PlacedPoint &placed, const KRStringList *list = nullptr) : point(placed), scenes(list) {}
	void ListFields(Record &record);

	PlacedPoint &point;
	const KRStringList *scenes;
};

constexpr int32_t NO_POINT = -1;

// Numbered slots for such points. Markers and files know a point by its number, soldiers by its address: neither
// changes while the level lasts.
template <class Point>
class PointTable
{
public:
	static constexpr uint32_t MOST_SLOTS = 16384; // that a file may ask for

	int32_t GetCapacity() const { return static_cast<int32_t>(m_Slots.size()); }
	Point *GetSlot(int32_t index) { return index >= 0 && index < GetCapacity() ? &m_Slots[index] : nullptr; }
	const Point *GetSlot(int32_t index) const { return const_cast<PointTable *>(this)->GetSlot(index); }
	Point *Find(int32_t index) { return GetSlot(index) && m_Slots[index].IsUsed() ? &m_Slots[index] : nullptr; }
	const Point *Find(int32_t index) const { return const_cast<PointTable *>(this)->Find(index); }
	Point &operator[](int32_t index) { return m_Slots[index]; }
	const Point &operator[](int32_t index) const { return m_Slots[index]; }
	auto begin() { return m_Slots.begin(); } // all slots, the empty ones too
	auto end() { return m_Slots.end(); }

	// Into the first empty slot; a full table grows by so many.
	int32_t Add(Point point, int32_t growth)
	{
		int32_t index = 0;
		while (Find(index))
			++index;
		if (index == GetCapacity())
			m_Slots.resize(index + growth);
		m_Slots[index] = std::move(point);
		return index;
	}

	void Clear() { m_Slots.clear(); }

	uint32_t CountListed(const KRStringList *scenes) const
	{
		uint32_t count = 0;
		for (const Point &point : m_Slots)
			count += point.IsListed(scenes);
		return count;
	}

	// The chunk that holds the number of slots. Loading it empties them all, and answers true.
	bool ListCapacity(Chunks &chunks, uint32_t chunk)
	{
		return chunks.Custom(chunk,
		                     [this](Record &record)
		                     {
			                     uint32_t capacity = m_Slots.size();
			                     record(capacity);
			                     if (capacity > MOST_SLOTS && record.IsLoading())
				                     record.Fail();
			                     else if (record.IsLoading())
				                     m_Slots.assign(capacity, {});
		                     });
	}

	// A record that is damaged, or has no slot, fails and is dropped.
	template <class List>
	void LoadSlot(Record &record, int32_t index, List list)
	{
		Point point;
		list(point);
		if (!GetSlot(index))
			record.Fail();
		if (!record.HasFailed())
			m_Slots[index] = std::move(point);
	}

	// The layout of cover and info points: in a section the chunks of the capacity, of the count, and one for each
	// point, without gaps. Their numbers follow each other. Nothing is written when there is no point.
	void SavePacked(KRFile &file, uint32_t section, uint32_t capacityChunk, const KRStringList *scenes)
	{
		uint32_t count = CountListed(scenes);
		if (count == 0)
			return;
		const ChunkWriter group(file, section);
		Chunks chunks = Chunks::Saving(file);
		ListCapacity(chunks, capacityChunk);
		chunks(capacityChunk + 1, count);
		for (Point &point : m_Slots)
			chunks.SavedIf(point.IsListed(scenes), capacityChunk + 2, point);
	}

	void LoadPacked(KRFile &file, uint32_t capacityChunk)
	{
		int32_t next = 0;
		for (ChunkReader chunk(file); chunk.Next();)
		{
			Chunks chunks = Chunks::Loading(chunk.GetFile(), chunk.GetNumber());
			ListCapacity(chunks, capacityChunk);
			chunks.Custom(capacityChunk + 2,
			              [&](Record &record) { LoadSlot(record, next++, [&](Point &point) { record(point); }); });
		}
	}

private:
	std::deque<Point> m_Slots;
};
