// Vertices: arrays, draws and display lists

#include "platform/console/gxstate.h"

#include <algorithm>
#include <cassert>
#include <cstddef>
#include <cstring>
#include <iterator>
#include <limits>

namespace
{

// The largest number, so that a slot without an array never counts as the shortest in
// ReachesBeyondArrays.
constexpr uint32_t NO_ARRAY = std::numeric_limits<uint32_t>::max();

// ---- Vertices and indices that are drawn once go through one buffer, which starts anew when it is full

constexpr uint32_t STREAM_SIZE = 4 << 20;
GLuint stream = 0;
// Starts out as full, which makes the first call of Stream allocate the storage.
uint32_t streamUsed = STREAM_SIZE;

// Where in the stream the data now lies
uint32_t Stream(const void *data, size_t size)
{
	assert(size <= STREAM_SIZE);
	if (!stream)
		gl.GenBuffers(1, &stream);
	gl.BindBuffer(GL_ARRAY_BUFFER, stream);
	if (streamUsed + size > STREAM_SIZE)
	{
		// Gives the same name new storage. Draws still under way keep reading the old one.
		gl.BufferData(GL_ARRAY_BUFFER, STREAM_SIZE, nullptr, GL_STREAM_DRAW);
		streamUsed = 0;
	}
	// Unsynchronized means that OpenGL does not wait for earlier draws. That holds only because
	// streamUsed just grows until there is new storage, so no bytes are written twice.
	const GLbitfield access = GL_MAP_WRITE_BIT | GL_MAP_INVALIDATE_RANGE_BIT | GL_MAP_UNSYNCHRONIZED_BIT;
	if (void *room = gl.MapBufferRange(GL_ARRAY_BUFFER, streamUsed, GLsizeiptr(size), access))
		std::memcpy(room, data, size);
	gl.UnmapBuffer(GL_ARRAY_BUFFER);
	const uint32_t start = streamUsed;
	// Rounded up to a multiple of 4: three indices take 6 bytes but use up 8, and floats that
	// follow them stay aligned.
	streamUsed += (uint32_t(size) + 3) / 4 * 4;
	return start;
}

// ---- Arrays

uint32_t arrayLengths[ATTRIBUTES];

bool ReachesBeyondArrays(uint32_t highestIndex)
{
	// The shortest array sets the limit for all: with 100 positions and 80 colours, index 80 is
	// already refused. Positions are the one attribute that must be there.
	const uint32_t shortest = *std::min_element(std::begin(arrayLengths), std::end(arrayLengths));
	const bool beyond = arrayLengths[POSITION_SLOT] == NO_ARRAY || highestIndex >= shortest;
	assert(!beyond); // whoever loads indices checks them
	return beyond;
}

void BringUpToDate(GXArray &array)
{
	// An empty range means the copy is current, which makes setting an unchanged array cheap.
	if (array.staleFrom >= array.staleTo)
		return;
	if (!array.copy.value)
		gl.GenBuffers(1, &array.copy.value);
	gl.BindBuffer(GL_ARRAY_BUFFER, array.copy.value);
	const size_t from = size_t(array.staleFrom) * array.stride, to = size_t(array.staleTo) * array.stride;
	// All elements are stale after GXInitArray, when there may be no storage yet or one of another
	// size, so it is allocated anew. Writing a part needs storage that exists.
	if (array.staleTo - array.staleFrom == array.count)
		gl.BufferData(GL_ARRAY_BUFFER, GLsizeiptr(to), array.elements, GL_DYNAMIC_DRAW);
	else
		gl.BufferSubData(GL_ARRAY_BUFFER, GLintptr(from), GLsizeiptr(to - from),
		                 static_cast<const uint8_t *>(array.elements) + from);
	array.staleFrom = array.staleTo = 0;
}

GLenum PrimitiveMode(uint32_t primitive)
{
	switch (primitive)
	{
	case GXPoints:
		return GL_POINTS;
	case GXLines:
		return GL_LINES;
	case GXLineStrip:
		return GL_LINE_STRIP;
	case GXTriangleStrip:
		return GL_TRIANGLE_STRIP;
	case GXTriangleFan:
		return GL_TRIANGLE_FAN;
	// Quads from GXDrawVertices also end here, already cut into triangles.
	default:
		return GL_TRIANGLES;
	}
}

// ---- Display lists

bool recording = false;
std::vector<GXDisplayList::Range> recordedRanges;
std::vector<uint16_t> recordedIndices;

void Record(uint32_t primitive, uint32_t count, uint32_t highestIndex)
{
	// The caller has appended its indices by now: with 6 there before and 4 new ones the size is
	// 10, and the range starts at 6.
	const uint32_t first = uint32_t(recordedIndices.size()) - count;
	recordedRanges.push_back({primitive, first, count, highestIndex});
}

void DrawRange(const GXDisplayList::Range &range, uint32_t start)
{
	// With an index buffer bound, OpenGL takes this pointer as an offset in bytes; an index has
	// two.
	const void *offset = reinterpret_cast<const void *>(uintptr_t(start + range.first * 2));
	gl.DrawElements(PrimitiveMode(range.primitive), GLsizei(range.count), GL_UNSIGNED_SHORT, offset);
}

} // namespace

void GXDeleteBuffer(uint32_t name)
{
	if (!gl.DeleteBuffers)
		return;
	for (uint32_t slot = 0; slot < ATTRIBUTES; slot++)
	{
		if (gDrawState.attributes[slot].buffer != name)
			continue;
		// OpenGL may give the name to another buffer later, so no slot may keep it. Length 0,
		// unlike NO_ARRAY, refuses draws until the slot gets a new array or all are cleared.
		gDrawState.attributes[slot] = {};
		arrayLengths[slot] = 0;
	}
	ForgetBuffer(name);
}

void GXInitArray(GXArray &array, const void *elements, uint32_t count, uint32_t stride)
{
	array.elements = elements;
	array.count = count;
	array.stride = stride;
	// Marks everything as stale but uploads nothing; GXSetArray does that. An existing copy keeps
	// its name.
	array.staleFrom = 0;
	array.staleTo = count;
}

void GXFlushArray(GXArray &array, uint32_t first, uint32_t count)
{
	// Cuts the range to the array: of 100 elements, 50 from 90 on become 90 to 100. Subtracting
	// first avoids an overflow of first + count.
	const uint32_t from = std::min(first, array.count), to = from + std::min(count, array.count - from);
	// After an upload both ends are 0, and taking the minimum with that would drag the range down
	// to element 0. Otherwise there is one range for all changes: 5 to 10 and 50 to 60 become 5 to
	// 60.
	const bool fresh = array.staleFrom == array.staleTo;
	array.staleFrom = fresh ? from : std::min(array.staleFrom, from);
	array.staleTo = fresh ? to : std::max(array.staleTo, to);
}

void GXClearVtxDesc()
{
	std::fill(std::begin(gDrawState.attributes), std::end(gDrawState.attributes), Attribute());
	std::fill(std::begin(arrayLengths), std::end(arrayLengths), NO_ARRAY);
}

void GXSetArray(uint32_t attribute, GXArray &array)
{
	// Indexed by the attribute's number less 9. Number 12 has no slot here, and setting it does
	// nothing.
	constexpr uint32_t SLOTS[] = {POSITION_SLOT,  NORMAL_SLOT,        COLOR_SLOT,         ATTRIBUTES,
	                              TEX_COORD_SLOT, TEX_COORD_SLOT + 1, TEX_COORD_SLOT + 2, TEX_COORD_SLOT + 3};
	assert(attribute >= GXPosition && attribute <= GXTexCoord3);
	const uint32_t slot = SLOTS[attribute - GXPosition];
	if (slot == ATTRIBUTES)
		return;
	// Has to come first, since it may create the name that the slot takes.
	BringUpToDate(array);
	gDrawState.attributes[slot] = {array.copy.value, array.stride, 0};
	arrayLengths[slot] = array.count;
	if (slot != NORMAL_SLOT)
		return;
	const float scale = array.stride < 12 ? 1.0f / 64 : 1;
	if (gUniforms.normalScale != scale)
	{
		gUniforms.normalScale = scale;
		gChanges.transforms++;
	}
}

void GXDrawIndexed(uint32_t primitive, const uint16_t *indices, uint32_t count)
{
	if (count == 0)
		return;
	const uint32_t highest = *std::max_element(indices, indices + count);
	// Recording comes before StartDrawing, so it begins no frame. The highest index is kept
	// because the arrays to check it against are those set when the list is called.
	if (recording)
	{
		recordedIndices.insert(recordedIndices.end(), indices, indices + count);
		Record(primitive, count, highest);
		return;
	}
	if (!StartDrawing() || ReachesBeyondArrays(highest))
		return;
	const uint32_t start = Stream(indices, count * sizeof *indices);
	SendDrawState(gDrawState);
	SendProgram();
	SendIndexBuffer(stream);
	DrawRange({primitive, 0, count, highest}, start);
}

void GXDrawSequence(uint32_t primitive, uint32_t first, uint32_t count)
{
	if (count == 0)
		return;
	if (recording)
	{
		// Written out as indices, so that a list has one kind of range: 3 from 10 on become 10,
		// 11, 12.
		for (uint32_t i = 0; i < count; i++)
			recordedIndices.push_back(uint16_t(first + i));
		Record(primitive, count, first + count - 1);
		return;
	}
	if (!StartDrawing() || ReachesBeyondArrays(first + count - 1))
		return;
	SendDrawState(gDrawState);
	SendProgram();
	gl.DrawArrays(PrimitiveMode(primitive), GLint(first), GLsizei(count));
}

void GXDrawVertices(uint32_t primitive, const GXVertex *vertices, uint32_t count)
{
	static std::vector<GXVertex> triangles; // keeps its memory from draw to draw
	if (primitive == GXQuads)
	{
		triangles.clear();
		// Corners left over are dropped: 10 vertices make two quads.
		for (uint32_t i = 0; i + 3 < count; i += 4)
		{
			// Both triangles keep the quad's winding, on which culling depends.
			for (const uint32_t corner : {0, 1, 2, 0, 2, 3})
				triangles.push_back(vertices[i + corner]);
		}
		vertices = triangles.data();
		count = uint32_t(triangles.size());
	}
	if (count == 0 || !StartDrawing())
		return;
	// A copy, so that the arrays in gDrawState are still there for the next draw.
	DrawState state = gDrawState;
	// Must precede the attributes below: the first call creates the buffer they name.
	const uint32_t start = Stream(vertices, count * sizeof *vertices);
	std::fill(std::begin(state.attributes), std::end(state.attributes), Attribute());
	state.attributes[POSITION_SLOT] = {stream, sizeof *vertices, start};
	state.attributes[TEX_COORD_SLOT] = {stream, sizeof *vertices, uint32_t(start + offsetof(GXVertex, s))};
	SendDrawState(state);
	SendProgram();
	gl.DrawArrays(PrimitiveMode(primitive), 0, GLsizei(count));
}

void GXBeginDisplayList()
{
	recording = true;
}

uint32_t GXEndDisplayList(GXDisplayList &list)
{
	recording = false;
	// Swaps the old buffer into a temporary that deletes it; GXCallDisplayList would otherwise
	// write a new name over it.
	list = {};
	list.ranges = std::exchange(recordedRanges, {});
	list.indices = std::exchange(recordedIndices, {});
	return uint32_t(list.ranges.size() * sizeof list.ranges[0] + list.indices.size() * sizeof list.indices[0]);
}

void GXCallDisplayList(GXDisplayList &list)
{
	// Only before the first call are there indices here. Emptying them afterwards marks the buffer
	// as filled.
	if (!list.indices.empty())
	{
		gl.GenBuffers(1, &list.copy.value);
		gl.BindBuffer(GL_ARRAY_BUFFER, list.copy.value);
		gl.BufferData(GL_ARRAY_BUFFER, GLsizeiptr(list.indices.size() * 2), list.indices.data(), GL_STATIC_DRAW);
		list.indices = {};
	}
	for (const GXDisplayList::Range &range : list.ranges)
	{
		// Checked for each range, so one that is refused does not keep the others from being
		// drawn.
		if (!StartDrawing() || ReachesBeyondArrays(range.highestIndex))
			continue;
		SendDrawState(gDrawState);
		SendProgram();
		SendIndexBuffer(list.copy.value);
		DrawRange(range, 0);
	}
}
