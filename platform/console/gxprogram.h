#pragma once

#include "platform/console/gl.h"
#include "platform/console/gx.h"

#include <array>
#include <cstdint>
#include <string>

// The colour combiner, the lighting and what else needs a shader, as OpenGL programs. One is made for each set-up that
// occurs, a few dozen ever; the first draw with a new one costs the player a few frames.

constexpr uint32_t TEV_STAGES = 8;
constexpr uint32_t TEX_COORDS = 4;

struct TevStage
{
	struct Operation
	{
		uint8_t op = GXTevAdd, scale = GXTevTimes1;
		bool clamp = true;
		uint8_t result = GXTevPrevious;
		bool operator==(const Operation &) const = default;
	};

	std::array<GXTevInput, 4> color{}, alpha{}; // a, b, c, d
	uint8_t coordinate = NONE, map = NONE, channel = NONE;
	uint8_t konstantColor = 0, konstantAlpha = 0;
	Operation colorOp, alphaOp;
	bool operator==(const TevStage &) const = default;
};

// Everything that tells one program from another. Only bytes, so that it can be hashed as it lies.
struct ProgramKey
{
	TevStage stages[TEV_STAGES];
	uint8_t stageCount = 1;
	uint8_t alphaCompare = GXAlways;
	bool lit = false, vertexColor = false, fog = false;
	bool operator==(const ProgramKey &) const = default;
};

// Where the vertex attributes lie
constexpr uint32_t POSITION_SLOT = 0, NORMAL_SLOT = 1, COLOR_SLOT = 2, TEX_COORD_SLOT = 3;

// How often each group of uniforms has changed
struct UniformChanges
{
	uint32_t transforms = 0, textures = 0, lights = 0, pixels = 0;
};

struct Program
{
	GLuint name = 0;
	GLint clipRows = -1, viewRows = -1, normalRows = -1, textureRows = -1, lights = -1, lightCount = -1;
	GLint konstants = -1, registers = -1, alphaReference = -1, fogColor = -1, fogCurve = -1;
	UniformChanges known; // up to which it has them
};

Program &FindProgram(ProgramKey key);
GLuint LinkProgram(const std::string &vertexShader, const std::string &fragmentShader);
