#include "platform/console/gx.h"
#include "platform/console/display.h"
#include "platform/console/gl.h"
#include "platform/console/gxprogram.h"
#include "platform/console/gxtexture.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <cstring>
#include <iterator>
#include <limits>

namespace
{

constexpr uint32_t kMaps = 8, kLights = 8;
constexpr uint32_t kAttributes = kTexCoordSlot + kTexCoords;
constexpr uint32_t kNoArray = std::numeric_limits<uint32_t>::max();

// ---- The frame that is being drawn, as large as the picture in the window

struct Frame
{
	GLuint framebuffer = 0, color = 0, depth = 0;
	int width = 0, height = 0;
} frame;

// ---- What OpenGL is told just before a draw, where it differs from the draw before

struct Attribute
{
	GLuint buffer = 0;
	uint32_t stride = 0, offset = 0;
	bool operator==(const Attribute &) const = default;
};

struct PixelRect
{
	int left = 0, bottom = 0, width = 0, height = 0;
	bool operator==(const PixelRect &) const = default;
};

struct DrawState
{
	Attribute attributes[kAttributes];
	GLuint maps[kMaps] = {};
	PixelRect viewport, scissor;
	float nearest = 0, farthest = 1;
	bool depthTest = false, depthUpdate = true, blend = false, colorUpdate = true;
	uint32_t depthCompare = GXLess, source = GXBlendOne, destination = GXBlendZero, cull = GXCullNone;
};

DrawState sent;   // starts as OpenGL does
DrawState wanted; // by the calls of this file's header
GLuint sentProgram = 0, sentIndices = 0;

void SendAttributes(const DrawState &state)
{
	for (uint32_t slot = 0; slot < kAttributes; slot++)
	{
		const Attribute &attribute = state.attributes[slot];
		if (attribute == sent.attributes[slot])
			continue;
		if (!attribute.buffer)
		{
			gl.DisableVertexAttribArray(slot);
			continue;
		}
		gl.BindBuffer(GL_ARRAY_BUFFER, attribute.buffer);
		const void *offset = reinterpret_cast<const void *>(uintptr_t(attribute.offset));
		if (slot == kColorSlot)
			gl.VertexAttribPointer(slot, 4, GL_UNSIGNED_BYTE, GL_TRUE, GLsizei(attribute.stride), offset);
		else if (slot == kNormalSlot && attribute.stride < 12)
			gl.VertexAttribPointer(slot, 3, GL_BYTE, GL_FALSE, GLsizei(attribute.stride), offset);
		else
			gl.VertexAttribPointer(slot, slot < kTexCoordSlot ? 3 : 2, GL_FLOAT, GL_FALSE, GLsizei(attribute.stride),
			                       offset);
		if (!sent.attributes[slot].buffer)
			gl.EnableVertexAttribArray(slot);
	}
}

void SendMaps(const DrawState &state)
{
	for (uint32_t map = 0; map < kMaps; map++)
	{
		if (state.maps[map] == sent.maps[map])
			continue;
		gl.ActiveTexture(GL_TEXTURE0 + map);
		gl.BindTexture(GL_TEXTURE_2D, state.maps[map]);
	}
}

void Switch(GLenum capability, bool on)
{
	if (on)
		gl.Enable(capability);
	else
		gl.Disable(capability);
}

void SendPixelRules(const DrawState &state)
{
	// The frame has no alpha: it counts as full.
	constexpr GLenum kSource[] = {
	    GL_ZERO, GL_ONE, GL_DST_COLOR, GL_ONE_MINUS_DST_COLOR, GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ZERO};
	constexpr GLenum kDestination[] = {
	    GL_ZERO, GL_ONE, GL_SRC_COLOR, GL_ONE_MINUS_SRC_COLOR, GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ZERO};
	constexpr GLenum kCull[] = {0, GL_BACK, GL_FRONT, GL_FRONT_AND_BACK};

	if (state.depthTest != sent.depthTest)
		Switch(GL_DEPTH_TEST, state.depthTest);
	if (state.depthCompare != sent.depthCompare)
		gl.DepthFunc(GL_NEVER + state.depthCompare % 8); // the same order
	if (state.depthUpdate != sent.depthUpdate)
		gl.DepthMask(state.depthUpdate);
	if (state.blend != sent.blend)
		Switch(GL_BLEND, state.blend);
	if (state.source != sent.source || state.destination != sent.destination)
		gl.BlendFunc(kSource[state.source % 8], kDestination[state.destination % 8]);
	if (state.colorUpdate != sent.colorUpdate)
		gl.ColorMask(state.colorUpdate, state.colorUpdate, state.colorUpdate, state.colorUpdate);
	if (state.cull != sent.cull)
	{
		Switch(GL_CULL_FACE, state.cull % 4 != GXCullNone);
		if (state.cull % 4 != GXCullNone)
			gl.CullFace(kCull[state.cull % 4]);
	}
}

void Send(const DrawState &state)
{
	SendAttributes(state);
	SendMaps(state);
	SendPixelRules(state);
	if (state.viewport != sent.viewport)
		gl.Viewport(state.viewport.left, state.viewport.bottom, state.viewport.width, state.viewport.height);
	if (state.scissor != sent.scissor)
		gl.Scissor(state.scissor.left, state.scissor.bottom, state.scissor.width, state.scissor.height);
	if (state.nearest != sent.nearest || state.farthest != sent.farthest)
		gl.DepthRange(state.nearest, state.farthest);
	sent = state;
}

// ---- What reaches the programs as uniforms. Each group has a serial number, so that a program gets what it lacks

uint32_t transformSerial = 1, textureSerial = 1, lightSerial = 1, pixelSerial = 1;

float projection[7] = {}; // as GXGetProjectionv answers it
MTX34 modelView, normalMatrix;
float normalScale = 1;

MTX34 textureMatrices[kTexCoords];
bool textureMatrixUsed[kTexCoords] = {};

GXLightObj lights[kLights];
uint32_t lightMask = 0;

struct PixelUniforms
{
	int32_t konstants[4][4];
	int32_t registers[4][4];
	int32_t alphaReference;
	int32_t fogColor[4];
	float fogCurve[4];
} pixel;

void SendTransforms(const Program &program)
{
	// OpenGL has the near plane at -w and the far one at w.
	const float *p = projection;
	const bool perspective = uint32_t(p[0]) == GXPerspective;
	const float w[4] = {0, 0, perspective ? -1.0f : 0.0f, perspective ? 0.0f : 1.0f};
	const float rows[4][4] = {{p[1], 0, perspective ? p[2] : 0, perspective ? 0 : p[2]},
	                          {0, p[3], perspective ? p[4] : 0, perspective ? 0 : p[4]},
	                          {0, 0, 2 * p[5] + w[2], 2 * p[6] + w[3]},
	                          {w[0], w[1], w[2], w[3]}};
	float clip[4][4];
	for (int row = 0; row < 4; row++)
	{
		for (int column = 0; column < 4; column++)
		{
			clip[row][column] = rows[row][0] * modelView.m[0][column] + rows[row][1] * modelView.m[1][column] +
			                    rows[row][2] * modelView.m[2][column] + (column == 3 ? rows[row][3] : 0);
		}
	}
	gl.Uniform4fv(program.clipRows, 4, clip[0]);
	if (program.normalRows < 0)
		return;
	MTX34 normals = normalMatrix;
	for (auto &row : normals.m)
	{
		for (float &value : row)
			value *= normalScale;
	}
	gl.Uniform4fv(program.viewRows, 3, modelView.m[0]);
	gl.Uniform4fv(program.normalRows, 3, normals.m[0]);
}

void SendTextureMatrices(const Program &program)
{
	float rows[kTexCoords][2][4];
	for (uint32_t i = 0; i < kTexCoords; i++)
		std::memcpy(rows[i], (textureMatrixUsed[i] ? textureMatrices[i] : MTX34()).m, sizeof rows[i]);
	gl.Uniform4fv(program.textureRows, kTexCoords * 2, rows[0][0]);
}

void SendLights(const Program &program)
{
	float rows[kLights][4][4];
	int count = 0;
	for (uint32_t slot = 0; slot < kLights; slot++)
	{
		if (!(lightMask & 1u << slot))
			continue;
		const GXLightObj &light = lights[slot];
		const float values[4][4] = {
		    {light.position.x, light.position.y, light.position.z, light.angle[0]},
		    {light.direction.x, light.direction.y, light.direction.z, light.angle[1]},
		    {float(light.color.r) / 255, float(light.color.g) / 255, float(light.color.b) / 255, light.angle[2]},
		    {light.distance[0], light.distance[1], light.distance[2], 0}};
		std::memcpy(rows[count++], values, sizeof values);
	}
	gl.Uniform1i(program.lightCount, count);
	gl.Uniform4fv(program.lights, count * 4, rows[0][0]);
}

void SendPixelUniforms(const Program &program)
{
	gl.Uniform4iv(program.konstants, 4, pixel.konstants[0]);
	gl.Uniform4iv(program.registers, 4, pixel.registers[0]);
	gl.Uniform1i(program.alphaReference, pixel.alphaReference);
	gl.Uniform4iv(program.fogColor, 1, pixel.fogColor);
	gl.Uniform4fv(program.fogCurve, 1, pixel.fogCurve);
}

// ---- The program

ProgramKey key;
Program *program = nullptr; // none while the key has changed

template <typename Value>
void SetKey(Value &part, const Value &value)
{
	if (part == value)
		return;
	part = value;
	program = nullptr;
}

void SendProgram()
{
	if (!program)
	{
		ProgramKey reduced = key;
		reduced.Reduce();
		program = &FindProgram(reduced);
	}
	if (sentProgram != program->name)
		gl.UseProgram(sentProgram = program->name);
	if (program->transformSerial != transformSerial)
		SendTransforms(*program);
	if (program->textureSerial != textureSerial && program->textureRows >= 0)
		SendTextureMatrices(*program);
	if (program->lightSerial != lightSerial && program->lights >= 0)
		SendLights(*program);
	if (program->pixelSerial != pixelSerial)
		SendPixelUniforms(*program);
	program->transformSerial = transformSerial;
	program->textureSerial = textureSerial;
	program->lightSerial = lightSerial;
	program->pixelSerial = pixelSerial;
}

// ---- Vertices and indices that are drawn once go through one buffer, which starts anew when it is full

constexpr uint32_t kStreamSize = 4 << 20;
GLuint stream = 0;
uint32_t streamUsed = 0;

// Where in the stream the data now lies
uint32_t Stream(const void *data, size_t size)
{
	assert(size <= kStreamSize);
	gl.BindBuffer(GL_ARRAY_BUFFER, stream);
	if (streamUsed + size > kStreamSize)
	{
		gl.BufferData(GL_ARRAY_BUFFER, kStreamSize, nullptr, GL_STREAM_DRAW);
		streamUsed = 0;
	}
	const GLbitfield access = GL_MAP_WRITE_BIT | GL_MAP_INVALIDATE_RANGE_BIT | GL_MAP_UNSYNCHRONIZED_BIT;
	if (void *room = gl.MapBufferRange(GL_ARRAY_BUFFER, streamUsed, GLsizeiptr(size), access))
		std::memcpy(room, data, size);
	gl.UnmapBuffer(GL_ARRAY_BUFFER);
	const uint32_t start = streamUsed;
	streamUsed += (uint32_t(size) + 3) / 4 * 4;
	return start;
}

void SendIndices(GLuint buffer)
{
	if (sentIndices != buffer)
		gl.BindBuffer(GL_ELEMENT_ARRAY_BUFFER, sentIndices = buffer);
}

// ---- Arrays

uint32_t arrayLengths[kAttributes];

bool ReachesBeyondArrays(uint32_t highestIndex)
{
	const uint32_t shortest = *std::min_element(std::begin(arrayLengths), std::end(arrayLengths));
	const bool beyond = arrayLengths[kPositionSlot] == kNoArray || highestIndex >= shortest;
	assert(!beyond); // whoever loads indices checks them
	return beyond;
}

void BringUpToDate(GXArray &array)
{
	if (array.staleFrom >= array.staleTo)
		return;
	if (!array.copy.value)
		gl.GenBuffers(1, &array.copy.value);
	gl.BindBuffer(GL_ARRAY_BUFFER, array.copy.value);
	const size_t from = size_t(array.staleFrom) * array.stride, to = size_t(array.staleTo) * array.stride;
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
	const uint32_t first = uint32_t(recordedIndices.size()) - count;
	recordedRanges.push_back({primitive, first, count, highestIndex});
}

void DrawRange(const GXDisplayList::Range &range, uint32_t start)
{
	const void *offset = reinterpret_cast<const void *>(uintptr_t(start + range.first * 2));
	gl.DrawElements(PrimitiveMode(range.primitive), GLsizei(range.count), GL_UNSIGNED_SHORT, offset);
}

// ---- The frame's life

GXColor clearColor;
float copyBrightness = 1;
struct
{
	float x = 0, y = 0, width = kDisplayWidth, height = kDisplayHeight;
} viewportAsked, scissorAsked; // in pixels of the display; the frame may be larger

// Whole pixels of the frame. OpenGL counts them from below.
template <typename Rect>
PixelRect ToFrame(const Rect &rect)
{
	const float across = float(frame.width) / kDisplayWidth, down = float(frame.height) / kDisplayHeight;
	const int left = int(std::lround(rect.x * across)), right = int(std::lround((rect.x + rect.width) * across));
	const int top = int(std::lround(rect.y * down)), bottom = int(std::lround((rect.y + rect.height) * down));
	return {left, frame.height - bottom, std::max(right - left, 0), std::max(bottom - top, 0)};
}

void FitFrameToWindow()
{
	const DisplayRect rect = DisplayGetRect();
	if (rect.width == frame.width && rect.height == frame.height)
		return;
	frame.width = rect.width;
	frame.height = rect.height;
	gl.ActiveTexture(GL_TEXTURE0);
	gl.BindTexture(GL_TEXTURE_2D, sent.maps[0] = frame.color);
	gl.TexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, frame.width, frame.height, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
	gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);
	gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
	gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
	gl.BindRenderbuffer(GL_RENDERBUFFER, frame.depth);
	gl.RenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH_COMPONENT24, frame.width, frame.height);
	gl.FramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, frame.color, 0);
	gl.FramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, frame.depth);
	wanted.viewport = ToFrame(viewportAsked);
	wanted.scissor = ToFrame(scissorAsked);
}

void ClearFrame()
{
	DrawState state;
	state.scissor = {0, 0, frame.width, frame.height};
	Send(state);
	gl.ClearColor(float(clearColor.r) / 255, float(clearColor.g) / 255, float(clearColor.b) / 255, 1);
	gl.Clear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
}

void MakeFrame()
{
	GLuint vertexArray;
	gl.GenVertexArrays(1, &vertexArray); // the only one
	gl.BindVertexArray(vertexArray);
	gl.VertexAttrib4f(kColorSlot, 1, 1, 1, 1);
	gl.GenBuffers(1, &stream);
	streamUsed = kStreamSize;
	gl.GenFramebuffers(1, &frame.framebuffer);
	gl.GenTextures(1, &frame.color);
	gl.GenRenderbuffers(1, &frame.depth);
	gl.BindFramebuffer(GL_FRAMEBUFFER, frame.framebuffer);
	gl.Enable(GL_SCISSOR_TEST);
}

} // namespace

void DisplayPaint(float brightness)
{
	static const GLuint painter = LinkProgram(R"(#version 330 core
		out vec2 place;
		void main()
		{
			place = vec2(gl_VertexID == 1 ? 2.0 : 0.0, gl_VertexID == 2 ? 2.0 : 0.0);
			gl_Position = vec4(place * 2.0 - 1.0, 0.0, 1.0);
		})",
	                                          R"(#version 330 core
		uniform sampler2D picture;
		uniform float brightness;
		in vec2 place;
		out vec4 pixel;
		void main()
		{
			pixel = texture(picture, place) * brightness;
		})");
	static const GLint brightnessUniform = gl.GetUniformLocation(painter, "brightness");

	const DisplayRect rect = DisplayGetRect();
	DrawState state;
	state.viewport = {rect.x, rect.y, rect.width, rect.height};
	state.scissor = {0, 0, rect.windowWidth, rect.windowHeight};
	state.maps[0] = frame.color;
	Send(state);
	gl.UseProgram(sentProgram = painter);
	gl.Uniform1f(brightnessUniform, brightness);
	gl.BindFramebuffer(GL_FRAMEBUFFER, 0);
	if (rect.width != rect.windowWidth || rect.height != rect.windowHeight)
	{
		gl.ClearColor(0, 0, 0, 1);
		gl.Clear(GL_COLOR_BUFFER_BIT);
	}
	gl.DrawArrays(GL_TRIANGLES, 0, 3);
	gl.BindFramebuffer(GL_FRAMEBUFFER, frame.framebuffer);
}

void GXInit()
{
	if (!frame.framebuffer)
		MakeFrame();
	wanted = {};
	key = {};
	pixel = {};
	pixelSerial++;
	program = nullptr;
	FitFrameToWindow();
	GXSetViewport(0, 0, kDisplayWidth, kDisplayHeight, 0, 1);
	GXSetScissor(0, 0, kDisplayWidth, kDisplayHeight);
	GXSetCopyClear({});
	GXSetCopyFilter({0, 0, 21, 22, 21, 0, 0});
	GXClearVtxDesc();
	GXSetProjection({}, GXOrthographic);
	GXLoadPosMtxImm({});
	GXLoadNrmMtxImm({});
	for (uint32_t i = 0; i < kTexCoords; i++)
		GXSetTexCoordGen2(i, kIdentityMatrix);
	GXSetChanCtrl(false, false, 0);
	GXSetZMode(true, GXLessOrEqual, true);
	GXSetFog(GXFogNone, 0, 1, 1, 50000, {});
	ClearFrame();
}

void GXSetViewport(float x, float y, float width, float height, float near, float far)
{
	viewportAsked = {x, y, width, height};
	wanted.viewport = ToFrame(viewportAsked);
	wanted.nearest = near;
	wanted.farthest = far;
}

void GXSetScissor(uint32_t x, uint32_t y, uint32_t width, uint32_t height)
{
	scissorAsked = {float(x), float(y), float(width), float(height)};
	wanted.scissor = ToFrame(scissorAsked);
}

void GXSetCopyClear(GXColor color)
{
	clearColor = color;
}

void GXSetCopyFilter(const uint8_t (&weights)[7])
{
	int sum = 0;
	for (const uint8_t weight : weights)
		sum += weight;
	copyBrightness = float(sum) / 64;
}

void GXCopyDisp()
{
	DisplayPaint(copyBrightness);
	DisplayPictureCopied();
	FitFrameToWindow();
	ClearFrame();
}

GXColor GXPeekPixel(uint32_t x, uint32_t y)
{
	const int across = int((float(x) + 0.5f) * float(frame.width) / kDisplayWidth);
	const int down = int((float(y) + 0.5f) * float(frame.height) / kDisplayHeight);
	GXColor color;
	gl.BindFramebuffer(GL_READ_FRAMEBUFFER, frame.framebuffer);
	gl.ReadPixels(across, frame.height - 1 - down, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, &color);
	return color;
}

// ---- Vertices

void GXDeleteBuffer(uint32_t name)
{
	if (!gl.DeleteBuffers)
		return;
	for (uint32_t slot = 0; slot < kAttributes; slot++)
	{
		if (wanted.attributes[slot].buffer == name)
		{
			wanted.attributes[slot] = {};
			arrayLengths[slot] = 0;
		}
	}
	// OpenGL forgets it as well, and may give its name to the next buffer.
	DrawState without = sent;
	for (Attribute &attribute : without.attributes)
	{
		if (attribute.buffer == name)
			attribute = {};
	}
	SendAttributes(without);
	sent = without;
	if (sentIndices == name)
		sentIndices = 0;
	gl.DeleteBuffers(1, &name);
}

void GXInitArray(GXArray &array, const void *elements, uint32_t count, uint32_t stride)
{
	array.elements = elements;
	array.count = count;
	array.stride = stride;
	array.staleFrom = 0;
	array.staleTo = count;
}

void GXFlushArray(GXArray &array, uint32_t first, uint32_t count)
{
	const uint32_t from = std::min(first, array.count), to = from + std::min(count, array.count - from);
	const bool fresh = array.staleFrom == array.staleTo;
	array.staleFrom = fresh ? from : std::min(array.staleFrom, from);
	array.staleTo = fresh ? to : std::max(array.staleTo, to);
}

void GXClearVtxDesc()
{
	std::fill(std::begin(wanted.attributes), std::end(wanted.attributes), Attribute());
	std::fill(std::begin(arrayLengths), std::end(arrayLengths), kNoArray);
}

void GXSetArray(uint32_t attribute, GXArray &array)
{
	constexpr uint32_t kSlots[] = {kPositionSlot, kNormalSlot,       kColorSlot,        kAttributes,
	                               kTexCoordSlot, kTexCoordSlot + 1, kTexCoordSlot + 2, kTexCoordSlot + 3};
	assert(attribute >= GXPosition && attribute <= GXTexCoord3);
	const uint32_t slot = kSlots[attribute - GXPosition];
	if (slot == kAttributes)
		return;
	BringUpToDate(array);
	wanted.attributes[slot] = {array.copy.value, array.stride, 0};
	arrayLengths[slot] = array.count;
	if (slot != kNormalSlot)
		return;
	const float scale = array.stride < 12 ? 1.0f / 64 : 1;
	if (normalScale != scale)
	{
		normalScale = scale;
		transformSerial++;
	}
}

void GXDrawIndexed(uint32_t primitive, const uint16_t *indices, uint32_t count)
{
	if (count == 0)
		return;
	const uint32_t highest = *std::max_element(indices, indices + count);
	if (recording)
	{
		recordedIndices.insert(recordedIndices.end(), indices, indices + count);
		Record(primitive, count, highest);
		return;
	}
	if (ReachesBeyondArrays(highest))
		return;
	const uint32_t start = Stream(indices, count * sizeof *indices);
	Send(wanted);
	SendProgram();
	SendIndices(stream);
	DrawRange({primitive, 0, count, highest}, start);
}

void GXDrawSequence(uint32_t primitive, uint32_t first, uint32_t count)
{
	if (count == 0)
		return;
	if (recording)
	{
		for (uint32_t i = 0; i < count; i++)
			recordedIndices.push_back(uint16_t(first + i));
		Record(primitive, count, first + count - 1);
		return;
	}
	if (ReachesBeyondArrays(first + count - 1))
		return;
	Send(wanted);
	SendProgram();
	gl.DrawArrays(PrimitiveMode(primitive), GLint(first), GLsizei(count));
}

void GXDrawVertices(uint32_t primitive, const GXVertex *vertices, uint32_t count)
{
	std::vector<GXVertex> triangles;
	if (primitive == GXQuads)
	{
		for (uint32_t i = 0; i + 3 < count; i += 4)
		{
			for (const uint32_t corner : {0, 1, 2, 0, 2, 3})
				triangles.push_back(vertices[i + corner]);
		}
		vertices = triangles.data();
		count = uint32_t(triangles.size());
	}
	if (count == 0)
		return;
	DrawState state = wanted;
	const uint32_t start = Stream(vertices, count * sizeof *vertices);
	std::fill(std::begin(state.attributes), std::end(state.attributes), Attribute());
	state.attributes[kPositionSlot] = {stream, sizeof *vertices, start};
	state.attributes[kTexCoordSlot] = {stream, sizeof *vertices, uint32_t(start + offsetof(GXVertex, s))};
	Send(state);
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
	list = {};
	list.ranges = std::exchange(recordedRanges, {});
	list.indices = std::exchange(recordedIndices, {});
	return uint32_t(list.ranges.size() * sizeof list.ranges[0] + list.indices.size() * sizeof list.indices[0]);
}

void GXCallDisplayList(GXDisplayList &list)
{
	if (!list.indices.empty())
	{
		gl.GenBuffers(1, &list.copy.value);
		gl.BindBuffer(GL_ARRAY_BUFFER, list.copy.value);
		gl.BufferData(GL_ARRAY_BUFFER, GLsizeiptr(list.indices.size() * 2), list.indices.data(), GL_STATIC_DRAW);
		list.indices = {};
	}
	for (const GXDisplayList::Range &range : list.ranges)
	{
		if (ReachesBeyondArrays(range.highestIndex))
			continue;
		Send(wanted);
		SendProgram();
		SendIndices(list.copy.value);
		DrawRange(range, 0);
	}
}

// ---- Transforms

void GXSetProjection(const MTX44 &matrix, uint32_t type)
{
	const auto &m = matrix.m;
	const int offset = type == GXPerspective ? 2 : 3;
	GXSetProjectionv({float(type), m[0][0], m[0][offset], m[1][1], m[1][offset], m[2][2], m[2][3]});
}

void GXGetProjectionv(float (&values)[7])
{
	std::copy(std::begin(projection), std::end(projection), values);
}

void GXSetProjectionv(const float (&values)[7])
{
	std::copy(std::begin(values), std::end(values), projection);
	transformSerial++;
}

void GXLoadPosMtxImm(const MTX34 &matrix)
{
	modelView = matrix;
	transformSerial++;
}

void GXLoadNrmMtxImm(const MTX34 &inverseTranspose)
{
	normalMatrix = inverseTranspose;
	transformSerial++;
}

void GXLoadTexMtxImm(const MTX34 &matrix, uint32_t slot)
{
	const uint32_t coordinate = (slot - kTextureMatrix0) / 3;
	if (coordinate >= kTexCoords)
		return;
	textureMatrices[coordinate] = matrix;
	textureSerial++;
}

void GXSetTexCoordGen2(uint32_t coordinate, uint32_t matrixSlot)
{
	if (coordinate >= kTexCoords)
		return;
	textureMatrixUsed[coordinate] = matrixSlot != kIdentityMatrix;
	textureSerial++;
}

// ---- Lights

void GXInitLightColor(GXLightObj &light, GXColor color)
{
	light.color = color;
}

void GXInitLightPos(GXLightObj &light, float x, float y, float z)
{
	light.position = {x, y, z};
}

void GXInitLightDir(GXLightObj &light, float x, float y, float z)
{
	light.direction = {x, y, z};
}

void GXInitLightDistAttn(GXLightObj &light, float range, float brightnessThere, uint32_t function)
{
	std::fill(std::begin(light.distance), std::end(light.distance), 0.0f);
	light.distance[0] = 1;
	if (range <= 0 || brightnessThere <= 0 || brightnessThere >= 1)
		return;
	const float loss = (1 - brightnessThere) / brightnessThere;
	if (function == GXDistanceGentle)
		light.distance[1] = loss / range;
	else if (function == GXDistanceSteep)
		light.distance[2] = loss / (range * range);
}

void GXInitLightSpot(GXLightObj &light, float cutoffDegrees, uint32_t function)
{
	std::fill(std::begin(light.angle), std::end(light.angle), 0.0f);
	light.angle[0] = 1;
	if (function != GXSpotCosineSquared || cutoffDegrees <= 0 || cutoffDegrees > 90)
		return;
	// 1 in the middle, 0 at the edge: cos (cos - edge) / (1 - edge)
	const float edge = std::cos(cutoffDegrees * 3.14159265f / 180);
	light.angle[0] = 0;
	light.angle[1] = -edge / (1 - edge);
	light.angle[2] = 1 / (1 - edge);
}

void GXLoadLightObjImm(const GXLightObj &light, uint32_t slot)
{
	if (slot >= kLights)
		return;
	lights[slot] = light;
	lightSerial++;
}

void GXSetChanCtrl(bool lit, bool vertexColor, uint32_t mask)
{
	SetKey(key.lit, lit);
	SetKey(key.vertexColor, vertexColor);
	lightMask = mask;
	lightSerial++;
}

// ---- Textures

void GXDeleteTexture(uint32_t name)
{
	if (!gl.DeleteTextures)
		return;
	// OpenGL forgets it as well, and may give its name to the next texture.
	std::replace(std::begin(wanted.maps), std::end(wanted.maps), GLuint(name), GLuint(0));
	std::replace(std::begin(sent.maps), std::end(sent.maps), GLuint(name), GLuint(0));
	gl.DeleteTextures(1, &name);
}

void GXInitTexObj(GXTexObj &texture, const void *texels, uint32_t width, uint32_t height, uint32_t format,
                  uint32_t mips, bool repeat, bool linear)
{
	texture.texels = texels;
	texture.width = width;
	texture.height = height;
	texture.format = format;
	texture.mips = mips;
	texture.repeat = repeat;
	texture.linear = linear;
	texture.stale = true;
}

void GXLoadTexObj(GXTexObj &texture, uint32_t map)
{
	if (map >= kMaps)
		return;
	if (texture.stale)
	{
		if (!texture.copy.value)
			gl.GenTextures(1, &texture.copy.value);
		gl.ActiveTexture(GL_TEXTURE0);
		gl.BindTexture(GL_TEXTURE_2D, sent.maps[0] = texture.copy.value);
		UploadTexture(texture);
		texture.stale = false;
	}
	wanted.maps[map] = texture.copy.value;
}

// ---- Colour combiner

void GXSetNumTevStages(uint32_t count)
{
	SetKey(key.stageCount, uint8_t(std::clamp(count, 1u, kTevStages)));
}

void GXSetTevOrder(uint32_t stage, uint32_t coordinate, uint32_t map, uint32_t channel)
{
	TevStage &tev = key.stages[stage % kTevStages];
	SetKey(tev.coordinate, uint8_t(coordinate < kTexCoords ? coordinate : kNone));
	SetKey(tev.map, uint8_t(map < kMaps ? map : kNone));
	SetKey(tev.channel, uint8_t(channel == kNone ? kNone : 0));
}

void SetInputs(GXTevInput (&inputs)[4], GXTevInput a, GXTevInput b, GXTevInput c, GXTevInput d)
{
	SetKey(inputs[0], a);
	SetKey(inputs[1], b);
	SetKey(inputs[2], c);
	SetKey(inputs[3], d);
}

void GXSetTevColorIn(uint32_t stage, GXTevInput a, GXTevInput b, GXTevInput c, GXTevInput d)
{
	SetInputs(key.stages[stage % kTevStages].color, a, b, c, d);
}

void GXSetTevAlphaIn(uint32_t stage, GXTevInput a, GXTevInput b, GXTevInput c, GXTevInput d)
{
	SetInputs(key.stages[stage % kTevStages].alpha, a, b, c, d);
}

void GXSetTevColorOp(uint32_t stage, uint32_t op, uint32_t scale, bool clamp, uint32_t result)
{
	SetKey(key.stages[stage % kTevStages].colorOp, {uint8_t(op), uint8_t(scale), clamp, uint8_t(result % 4)});
}

void GXSetTevAlphaOp(uint32_t stage, uint32_t op, uint32_t scale, bool clamp, uint32_t result)
{
	SetKey(key.stages[stage % kTevStages].alphaOp, {uint8_t(op), uint8_t(scale), clamp, uint8_t(result % 4)});
}

void GXSetTevKColor(uint32_t konstant, GXColor color)
{
	const int32_t values[4] = {color.r, color.g, color.b, color.a};
	std::copy(std::begin(values), std::end(values), pixel.konstants[konstant % 4]);
	pixelSerial++;
}

void GXSetTevKColorSel(uint32_t stage, uint32_t konstant)
{
	SetKey(key.stages[stage % kTevStages].konstantColor, uint8_t(konstant % 4));
}

void GXSetTevKAlphaSel(uint32_t stage, uint32_t konstant)
{
	SetKey(key.stages[stage % kTevStages].konstantAlpha, uint8_t(konstant % 4));
}

void GXSetTevColorS10(uint32_t result, int16_t r, int16_t g, int16_t b, int16_t a)
{
	const int32_t values[4] = {r, g, b, a};
	std::copy(std::begin(values), std::end(values), pixel.registers[result % 4]);
	pixelSerial++;
}

// ---- Pixels

void GXSetZMode(bool test, uint32_t compare, bool update)
{
	wanted.depthTest = test;
	wanted.depthCompare = compare;
	wanted.depthUpdate = update;
}

void GXSetAlphaCompare(uint32_t compare, uint8_t reference)
{
	SetKey(key.alphaCompare, uint8_t(compare % 8));
	pixel.alphaReference = reference;
	pixelSerial++;
}

void GXSetBlendMode(bool blend, uint32_t source, uint32_t destination)
{
	wanted.blend = blend && (source != GXBlendOne || destination != GXBlendZero);
	wanted.source = source;
	wanted.destination = destination;
}

void GXSetCullMode(uint32_t mode)
{
	wanted.cull = mode;
}

void GXSetColorUpdate(bool on)
{
	wanted.colorUpdate = on;
}

void GXSetFog(uint32_t type, float start, float end, float near, float far, GXColor color)
{
	SetKey(key.fog, type != GXFogNone && start != end);
	if (!key.fog)
		return;
	// The distance is near far / (far - depth (far - near)); thickness grows from 0 at the start to 1 at the end.
	const float curve[4] = {near * far / ((far - near) * (end - start)), far / (far - near), start / (end - start)};
	std::copy(std::begin(curve), std::end(curve), pixel.fogCurve);
	const int32_t values[4] = {color.r, color.g, color.b, 0};
	std::copy(std::begin(values), std::end(values), pixel.fogColor);
	pixelSerial++;
}
