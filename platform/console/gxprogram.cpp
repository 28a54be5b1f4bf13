/*
 * Turns a combiner set-up into a linked OpenGL program and keeps it for later draws. The key is
 * reduced first, so that set-ups with the same picture meet in one entry of the map. Only when
 * none is found is GLSL written, a block of text for each stage, and set between the fixed parts
 * of the fragment shader. Inputs known beforehand, such as 0, are folded away as the text is put
 * together.
 */
#include "platform/console/gxprogram.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <cstdio>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>

namespace
{

using enum GXTevInput;

bool Uses(const std::array<GXTevInput, 4> &inputs, GXTevInput one, GXTevInput other)
{
	return std::any_of(inputs.begin(), inputs.end(), [=](GXTevInput i) { return i == one || i == other; });
}

void Replace(std::array<GXTevInput, 4> &inputs, GXTevInput one, GXTevInput other)
{
	for (GXTevInput &input : inputs)
	{
		if (input == one || input == other)
			input = ZERO;
	}
}

// Inputs whose source is missing become ZERO first, and only then are sources dropped that no
// input reads. In the other order a map without a coordinate would stay as long as TEXC is named.
// This way both end as NONE or neither does, which StageText needs, as it looks at the map alone.
void ReduceStage(TevStage &stage)
{
	if (stage.map == NONE || stage.coordinate == NONE)
	{
		Replace(stage.color, TEXC, TEXA);
		Replace(stage.alpha, TEXC, TEXA);
	}
	if (stage.channel == NONE)
	{
		Replace(stage.color, RASC, RASA);
		Replace(stage.alpha, RASC, RASA);
	}
	if (!Uses(stage.color, TEXC, TEXA) && !Uses(stage.alpha, TEXC, TEXA))
		stage.map = stage.coordinate = NONE;
	if (!Uses(stage.color, RASC, RASA) && !Uses(stage.alpha, RASC, RASA))
		stage.channel = NONE;
	if (!Uses(stage.color, KONST, KONST))
		stage.konstantColor = 0;
	if (!Uses(stage.alpha, KONST, KONST))
		stage.konstantAlpha = 0;
}

// Clears what makes no difference, so that equal pictures share a program.
void Reduce(ProgramKey &key)
{
	TevStage *const end = key.stages + key.stageCount;
	std::for_each(key.stages, end, ReduceStage);
	std::fill(end, std::end(key.stages), TevStage());
	// The stages have lost their unread channels by now. If none is left, light and vertex colour
	// cannot reach a pixel.
	if (std::none_of(key.stages, end, [](const TevStage &stage) { return stage.channel != NONE; }))
		key.lit = key.vertexColor = false;
}

struct KeyHash
{
	// Takes the bytes as they lie, zeros included, since the length is given. Padding could differ
	// between equal keys and spoil the lookup, so the assertion lets no type with any through.
	size_t operator()(const ProgramKey &key) const
	{
		static_assert(std::has_unique_object_representations_v<ProgramKey>);
		return std::hash<std::string_view>()({reinterpret_cast<const char *>(&key), sizeof key});
	}
};

// ---- Writing the shaders

const char *const REGISTERS[] = {"previous", "register0", "register1"};

std::string Number(uint32_t number)
{
	return std::to_string(number);
}

// Registers that are kept unclamped leave 0 to 1, and are only good for the last input, d.
std::string InputText(const TevStage &stage, GXTevInput input, bool alpha)
{
	const char *part = alpha ? ".a" : ".rgb";
	switch (input)
	{
	case ZERO:
		return "0.0";
	case ONE:
		return "1.0";
	case KONST:
		return "konstants[" + Number(alpha ? stage.konstantAlpha : stage.konstantColor) + "]" + part;
	case TEXC:
		return std::string("texel") + part;
	case TEXA:
		return "texel.a";
	case RASC:
		return std::string("channel") + part;
	case RASA:
		return "channel.a";
	case CPREV:
	case C0:
	case C1:
		// Counts on the colour inputs of the registers lying two apart: C1, four after CPREV,
		// gives 4 / 2 = 2, register1.
		return std::string(REGISTERS[(int(input) - int(CPREV)) / 2]) + part;
	case APREV:
	case A0:
	case A1:
		return std::string(REGISTERS[(int(input) - int(APREV)) / 2]) + ".a";
	}
	return "0.0";
}

// (1 - c) a + c b
std::string MixText(const std::string &a, const std::string &b, const std::string &c)
{
	if (c == "0.0" || a == b)
		return a;
	if (c == "1.0")
		return b;
	if (a == "0.0")
		return b + " * " + c;
	if (b == "0.0")
		return a + " * (1.0 - " + c + ")";
	// The brackets matter after the minus sign of CombineText, which has to take away the whole
	// sum.
	return "(" + a + " * (1.0 - " + c + ") + " + b + " * " + c + ")";
}

std::string CombineText(const TevStage &stage, bool alpha)
{
	const std::array<GXTevInput, 4> &inputs = alpha ? stage.alpha : stage.color;
	const TevStage::Operation &operation = alpha ? stage.alphaOp : stage.colorOp;
	const std::string mix = MixText(InputText(stage, inputs[0], alpha), InputText(stage, inputs[1], alpha),
	                                InputText(stage, inputs[2], alpha));
	const std::string d = InputText(stage, inputs[3], alpha);

	std::string value = d + (operation.op == GXTevAdd ? " + " : " - ") + mix;
	if (operation.scale == GXTevTimes2)
		value = "(" + value + ") * 2.0";
	else if (operation.scale == GXTevHalf)
		value = "(" + value + ") * 0.5";
	value = (alpha ? "float(" : "vec3(") + value + ")";
	// A mix of values from 0 to 1 stays there, halved or not. Only d, a subtraction or doubling
	// can lead out, so otherwise the clamp is spared.
	const bool mayOverflow = d != "0.0" || operation.op != GXTevAdd || operation.scale == GXTevTimes2;
	return operation.clamp && mayOverflow ? "clamp(" + value + ", 0.0, 1.0)" : value;
}

std::string StageText(const TevStage &stage)
{
	// The braces let each stage declare texel, color and alpha anew.
	std::string text = "\t{\n";
	if (stage.map != NONE)
	{
		text += "\t\tvec4 texel = texture(maps[" + Number(stage.map) + "], coordinates[" + Number(stage.coordinate) +
		        "]);\n";
	}
	// Both are worked out before either is kept.
	text += "\t\tvec3 color = " + CombineText(stage, false) + ";\n";
	text += "\t\tfloat alpha = " + CombineText(stage, true) + ";\n";
	text += std::string("\t\t") + REGISTERS[stage.colorOp.result] + ".rgb = color;\n";
	text += std::string("\t\t") + REGISTERS[stage.alphaOp.result] + ".a = alpha;\n\t}\n";
	return text;
}

std::string AlphaTestText(uint32_t compare)
{
	constexpr const char *COMPARISONS[] = {"", "<", "==", "<=", ">", "!=", ">="};
	if (compare == GXAlways)
		return "";
	if (compare == GXNever)
		return "\tdiscard;\n";
	// Alpha is rounded to a whole step of 255 first, so that an equal comparison can hold: 0.5
	// becomes int(127.5 + 0.5) = 128.
	return std::string("\tif (!(int(previous.a * 255.0 + 0.5) ") + COMPARISONS[compare] +
	       " alphaReference))\n\t\tdiscard;\n";
}

// The layout numbers have to match the slots in the header, with the texture coordinates in a row
// from 3 on. Matrices come as rows, one dot product for each part of the result. A texture
// coordinate goes in as (s, t, 1, 1), so the third and the fourth column both shift it.
const char *const VERTEX_SHADER = R"(
layout(location = 0) in vec3 position;
layout(location = 1) in vec3 normal;
layout(location = 2) in vec4 color; // of 0xRRGGBBAA, the last byte comes first
layout(location = 3) in vec2 texCoords[TEXCOORDS];

uniform vec4 clipRows[4];
uniform vec4 viewRows[3];
uniform vec4 normalRows[3];
uniform vec4 textureRows[8];
uniform vec4 lights[32]; // position, direction, colour and distance curve of each; their fourth parts are the cone's curve
uniform int lightCount;

out vec4 channel;
out vec2 coordinates[TEXCOORDS];

#if LIT
vec3 Light()
{
	vec4 point = vec4(position, 1.0);
	vec3 place = vec3(dot(viewRows[0], point), dot(viewRows[1], point), dot(viewRows[2], point));
	vec3 facing = vec3(dot(normalRows[0].xyz, normal), dot(normalRows[1].xyz, normal), dot(normalRows[2].xyz, normal));
	facing /= max(length(facing), 1e-12); // a scaled model is as bright as any other
	vec3 sum = vec3(0.0);
	for (int i = 0; i < 4 * lightCount; i += 4)
	{
		vec3 towards = lights[i].xyz - place;
		float squared = max(dot(towards, towards), 1e-12);
		float distance = sqrt(squared);
		towards /= distance;
		float cosine = max(-dot(towards, lights[i + 1].xyz), 0.0);
		float cone = max(lights[i].w + cosine * (lights[i + 1].w + cosine * lights[i + 2].w), 0.0);
		float fall = dot(lights[i + 3].xyz, vec3(1.0, distance, squared));
		sum += lights[i + 2].rgb * (max(dot(facing, towards), 0.0) * cone / fall);
	}
	return min(sum, 1.0);
}
#endif

void main()
{
	vec4 point = vec4(position, 1.0);
	gl_Position = vec4(dot(clipRows[0], point), dot(clipRows[1], point), dot(clipRows[2], point), dot(clipRows[3], point));
	for (int i = 0; i < TEXCOORDS; i++)
	{
		vec4 coordinate = vec4(texCoords[i], 1.0, 1.0);
		coordinates[i] = vec2(dot(textureRows[2 * i], coordinate), dot(textureRows[2 * i + 1], coordinate));
	}
	channel = VERTEX_COLOR ? color.abgr : vec4(1.0);
#if LIT
	channel.rgb *= Light();
#endif
}
)";

// Leaves main open for the stages and the alpha test. The three locals carry the names in
// REGISTERS, which the stages write.
const char *const FRAGMENT_SHADER_HEAD = R"(
uniform sampler2D maps[8];
uniform vec4 konstants[4];
uniform vec4 registers[3]; // what they start with
uniform int alphaReference;
uniform vec4 fogColor;
uniform vec4 fogCurve;

in vec4 channel;
in vec2 coordinates[TEXCOORDS];
out vec4 pixel;

void main()
{
	vec4 previous = registers[0], register0 = registers[1], register1 = registers[2];
)";

// With a curve of (0.5, 1, 0.5) the fog is 0 at depth 0, 0.5 at depth 0.5 and full from 2/3 on.
// Alpha is left as it was.
const char *const FRAGMENT_SHADER_END = R"(
	vec3 color = previous.rgb;
#if FOG
	float fog = fogCurve.x / (fogCurve.y - gl_FragCoord.z) - fogCurve.z;
	color = mix(color, fogColor.rgb, clamp(fog, 0.0, 1.0));
#endif
	pixel = vec4(color, previous.a);
}
)";

// Doesn't ask whether it worked: a shader that failed to compile makes the linking fail, and
// LinkProgram looks at that.
GLuint Compile(GLenum kind, const std::string &text)
{
	const GLuint shader = gl.CreateShader(kind);
	const char *lines = text.c_str();
	gl.ShaderSource(shader, 1, &lines, nullptr);
	gl.CompileShader(shader);
	return shader;
}

Program MakeProgram(const ProgramKey &key)
{
	// At least 1, as GLSL has no arrays without elements. Otherwise the highest coordinate counts:
	// with 0 and 2 in use it is 3.
	uint32_t texCoords = 1;
	std::string stages;
	for (uint32_t i = 0; i < key.stageCount; i++)
	{
		stages += StageText(key.stages[i]);
		if (key.stages[i].coordinate != NONE)
			texCoords = std::max(texCoords, key.stages[i].coordinate + 1u);
	}
	// The version has to come first in both shaders. LIT and FOG are numbers for #if, VERTEX_COLOR
	// is a bool for the shader's ?: operator.
	const std::string settings = "#version 330 core\n#define LIT " + Number(key.lit) + "\n#define FOG " +
	                             Number(key.fog) + "\n#define VERTEX_COLOR " + (key.vertexColor ? "true" : "false") +
	                             "\n#define TEXCOORDS " + Number(texCoords) + "\n";

	Program program;
	program.name = LinkProgram(settings + VERTEX_SHADER, settings + FRAGMENT_SHADER_HEAD + stages +
	                                                         AlphaTestText(key.alphaCompare) + FRAGMENT_SHADER_END);
	// A uniform the program doesn't use gives -1, which OpenGL passes over when it is set.
	const auto find = [&](const char *uniform) { return gl.GetUniformLocation(program.name, uniform); };
	program.clipRows = find("clipRows");
	program.viewRows = find("viewRows");
	program.normalRows = find("normalRows");
	program.textureRows = find("textureRows");
	program.lights = find("lights");
	program.lightCount = find("lightCount");
	program.konstants = find("konstants");
	program.registers = find("registers");
	program.alphaReference = find("alphaReference");
	program.fogColor = find("fogColor");
	program.fogCurve = find("fogCurve");

	// Uniform1i concerns the program in use. Samplers keep their value with the program, so once
	// is enough: maps[3] reads unit 3, where SendMaps binds map 3.
	gl.UseProgram(program.name);
	for (int map = 0; map < 8; map++)
		gl.Uniform1i(find(("maps[" + Number(map) + "]").c_str()), map);
	return program;
}

} // namespace

// The key comes as a copy because it is reduced here. The map moves no entry when it grows and
// none is taken out, so the reference stays good.
Program &FindProgram(ProgramKey key)
{
	Reduce(key);
	static std::unordered_map<ProgramKey, Program, KeyHash> programs;
	const auto found = programs.find(key);
	return found != programs.end() ? found->second : programs.emplace(key, MakeProgram(key)).first->second;
}

GLuint LinkProgram(const std::string &vertexShader, const std::string &fragmentShader)
{
	const GLuint program = gl.CreateProgram();
	for (const GLuint shader : {Compile(GL_VERTEX_SHADER, vertexShader), Compile(GL_FRAGMENT_SHADER, fragmentShader)})
	{
		gl.AttachShader(program, shader);
		gl.DeleteShader(shader); // with the program
	}
	gl.LinkProgram(program);

	GLint linked = 0;
	gl.GetProgramiv(program, GL_LINK_STATUS, &linked);
	if (!linked)
	{
		char message[2000] = "";
		gl.GetProgramInfoLog(program, sizeof message, nullptr, message);
		std::fprintf(stderr, "OpenGL refuses a shader: %s\n", message);
		assert(false);
	}
	return program;
}
