#pragma once

#include "platform/console/gl.h"
#include "platform/console/gx.h"
#include "platform/console/gxprogram.h"

#include <array>
#include <cstdint>

// Between the calls of gx.h, which set state, and OpenGL, which is told just before a draw what differs from the last.

constexpr uint32_t MAPS = 8, LIGHTS = 8;
constexpr uint32_t ATTRIBUTES = TEX_COORD_SLOT + TEX_COORDS;

struct Attribute
{
	GLuint buffer = 0; // none: the attribute reads as a constant
	uint32_t stride = 0, offset = 0;
	bool operator==(const Attribute &) const = default;
};

// In pixels of the frame; OpenGL counts them from below.
struct PixelRect
{
	int left = 0, bottom = 0, width = 0, height = 0;
	bool operator==(const PixelRect &) const = default;
};

// What OpenGL itself remembers. The defaults are its own.
struct DrawState
{
	Attribute attributes[ATTRIBUTES];
	GLuint maps[MAPS] = {};
	PixelRect viewport, scissor;
	float nearest = 0, farthest = 1;
	bool depthTest = false, depthUpdate = true, blend = false, colorUpdate = true;
	uint32_t depthCompare = GXLess, source = GXBlendOne, destination = GXBlendZero, cull = GXCullNone;
};

// What the programs get as uniforms
struct UniformState
{
	float projection[7] = {}; // as GXGetProjectionv answers it
	MTX34 modelView, normalMatrix;
	float normalScale = 1;

	MTX34 textureMatrices[TEX_COORDS];
	bool textureMatrixUsed[TEX_COORDS] = {};

	GXLightObj lights[LIGHTS];
	uint32_t lightMask = 0;

	std::array<std::array<float, 4>, 4> konstants{};
	std::array<std::array<float, 4>, 3> registers{}; // what they start with
	int32_t alphaReference = 0;
	std::array<float, 4> fogColor{};
	std::array<float, 4> fogCurve{};
};

extern DrawState gDrawState;
extern ProgramKey gProgramKey;
extern UniformState gUniforms;
extern UniformChanges gChanges; // whoever changes uniforms counts their group up

void SendDrawState(const DrawState &state);
void SendProgram(); // the one for gProgramKey, with its uniforms
void UseOtherProgram(GLuint name);
void SendIndexBuffer(GLuint name);

void BindForUpload(GLuint texture); // OpenGL's texture calls concern it until the next draw

// A frame begins with its first draw, clear and as large as the picture in the window: until then the last one may
// still lie there, on its way to the player.
bool StartDrawing(); // false while drawing is dropped
void BeginFrame();   // unless it has begun
void EndFrame();

// Deletes them, also from what OpenGL and we remember: it may give their names to the next ones.
void ForgetBuffer(GLuint name);
void ForgetTexture(GLuint name);
