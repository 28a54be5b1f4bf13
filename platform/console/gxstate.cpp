/*
 * Compares the wanted drawing state with sent, the one OpenGL last got, and passes on the
 * differences. SendDrawState then takes the whole state over into sent, so a call that goes around
 * it has to put sent right itself, as BindForUpload does, or a later change is missed. Uniforms go
 * another way: each program remembers the change counts it last saw, and SendProgram sends it the
 * groups whose count in gChanges has moved since. A program that was out of use thus catches up
 * when it is next picked.
 */
#include "platform/console/gxstate.h"

#include <algorithm>
#include <cstring>
#include <iterator>

DrawState gDrawState;
ProgramKey gProgramKey;
UniformState gUniforms;
UniformChanges gChanges;

namespace
{

DrawState sent;
GLuint sentProgram = 0, sentIndexBuffer = 0;

void SendAttributes(const DrawState &state)
{
	for (uint32_t slot = 0; slot < ATTRIBUTES; slot++)
	{
		const Attribute &attribute = state.attributes[slot];
		if (attribute == sent.attributes[slot])
			continue;
		if (!attribute.buffer)
		{
			gl.DisableVertexAttribArray(slot);
			continue;
		}
		// VertexAttribPointer takes the buffer bound at this moment, and its pointer then counts
		// bytes from the start of that buffer.
		gl.BindBuffer(GL_ARRAY_BUFFER, attribute.buffer);
		const void *offset = reinterpret_cast<const void *>(uintptr_t(attribute.offset));
		// Colours are four bytes, read as 0 to 1. Three floats take 12 bytes, so normals closer
		// together than that are signed bytes; their scale doesn't matter, as Light divides by the
		// length.
		if (slot == COLOR_SLOT)
			gl.VertexAttribPointer(slot, 4, GL_UNSIGNED_BYTE, GL_TRUE, GLsizei(attribute.stride), offset);
		else if (slot == NORMAL_SLOT && attribute.stride < 12)
			gl.VertexAttribPointer(slot, 3, GL_BYTE, GL_FALSE, GLsizei(attribute.stride), offset);
		else
			gl.VertexAttribPointer(slot, slot < TEX_COORD_SLOT ? 3 : 2, GL_FLOAT, GL_FALSE, GLsizei(attribute.stride),
			                       offset);
		if (!sent.attributes[slot].buffer)
			gl.EnableVertexAttribArray(slot);
	}
}

void SendMaps(const DrawState &state)
{
	for (uint32_t map = 0; map < MAPS; map++)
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
	constexpr GLenum SOURCE[] = {
	    GL_ZERO, GL_ONE, GL_DST_COLOR, GL_ONE_MINUS_DST_COLOR, GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ZERO};
	constexpr GLenum DESTINATION[] = {
	    GL_ZERO, GL_ONE, GL_SRC_COLOR, GL_ONE_MINUS_SRC_COLOR, GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ZERO};
	constexpr GLenum CULL[] = {0, GL_BACK, GL_FRONT, GL_FRONT_AND_BACK};

	if (state.depthTest != sent.depthTest)
		Switch(GL_DEPTH_TEST, state.depthTest);
	if (state.depthCompare != sent.depthCompare)
		gl.DepthFunc(GL_NEVER + state.depthCompare % 8); // the same order
	if (state.depthUpdate != sent.depthUpdate)
		gl.DepthMask(state.depthUpdate);
	if (state.blend != sent.blend)
		Switch(GL_BLEND, state.blend);
	if (state.source != sent.source || state.destination != sent.destination)
		gl.BlendFunc(SOURCE[state.source % 8], DESTINATION[state.destination % 8]);
	if (state.colorUpdate != sent.colorUpdate)
		gl.ColorMask(state.colorUpdate, state.colorUpdate, state.colorUpdate, state.colorUpdate);
	if (state.cull != sent.cull)
	{
		Switch(GL_CULL_FACE, state.cull % 4 != GXCullNone);
		if (state.cull % 4 != GXCullNone)
			gl.CullFace(CULL[state.cull % 4]);
	}
}

void SendTransforms(const Program &program)
{
	// OpenGL has the near plane at -w and the far one at w.
	const float *p = gUniforms.projection;
	const bool perspective = uint32_t(p[0]) == GXPerspective;
	const float w[4] = {0, 0, perspective ? -1.0f : 0.0f, perspective ? 0.0f : 1.0f};
	// The incoming depth runs from -w to 0, so twice the depth plus w gives -w to w. In
	// perspective, with p[5] = -0.5 and p[6] = -1.5, the third row is (0, 0, -2, -3): z = -1 gives
	// -1 at w = 1, the near plane, and z = -3 gives 3 at w = 3, the far one.
	const float rows[4][4] = {{p[1], 0, perspective ? p[2] : 0, perspective ? 0 : p[2]},
	                          {0, p[3], perspective ? p[4] : 0, perspective ? 0 : p[4]},
	                          {0, 0, 2 * p[5] + w[2], 2 * p[6] + w[3]},
	                          {w[0], w[1], w[2], w[3]}};
	float clip[4][4];
	for (int row = 0; row < 4; row++)
	{
		for (int column = 0; column < 4; column++)
		{
			// modelView has three rows; its fourth would be (0, 0, 0, 1), which adds rows[row][3]
			// in the last column only.
			clip[row][column] = rows[row][0] * gUniforms.modelView.m[0][column] +
			                    rows[row][1] * gUniforms.modelView.m[1][column] +
			                    rows[row][2] * gUniforms.modelView.m[2][column] + (column == 3 ? rows[row][3] : 0);
		}
	}
	gl.Uniform4fv(program.clipRows, 4, clip[0]);
	if (program.normalRows < 0)
		return;
	MTX34 normals = gUniforms.normalMatrix;
	for (auto &row : normals.m)
	{
		for (float &value : row)
			value *= gUniforms.normalScale;
	}
	gl.Uniform4fv(program.viewRows, 3, gUniforms.modelView.m[0]);
	gl.Uniform4fv(program.normalRows, 3, normals.m[0]);
}

void SendTextureMatrices(const Program &program)
{
	float rows[TEX_COORDS][2][4];
	// The first two rows are enough for s and t, and the size of rows[i] ends the copy there.
	for (uint32_t i = 0; i < TEX_COORDS; i++)
		std::memcpy(rows[i], (gUniforms.textureMatrixUsed[i] ? gUniforms.textureMatrices[i] : MTX34()).m,
		            sizeof rows[i]);
	gl.Uniform4fv(program.textureRows, TEX_COORDS * 2, rows[0][0]);
}

void SendLights(const Program &program)
{
	float rows[LIGHTS][4][4];
	int count = 0;
	for (uint32_t slot = 0; slot < LIGHTS; slot++)
	{
		// Lights in use are packed together, since the shader counts from 0: a mask of 5 puts
		// slots 0 and 2 into places 0 and 1, and count is 2.
		if (!(gUniforms.lightMask & 1u << slot))
			continue;
		const GXLightObj &light = gUniforms.lights[slot];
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
	gl.Uniform4fv(program.konstants, 4, gUniforms.konstants[0].data());
	gl.Uniform4fv(program.registers, 3, gUniforms.registers[0].data());
	gl.Uniform1i(program.alphaReference, gUniforms.alphaReference);
	gl.Uniform4fv(program.fogColor, 1, gUniforms.fogColor.data());
	gl.Uniform4fv(program.fogCurve, 1, gUniforms.fogCurve.data());
}

} // namespace

void SendDrawState(const DrawState &state)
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
	// Last, as everything above compares with the old one.
	sent = state;
}

void SendProgram()
{
	static ProgramKey key; // of the program in force
	static Program *program = nullptr;
	if (!program || key != gProgramKey)
	{
		key = gProgramKey;
		program = &FindProgram(key);
	}
	// Before the uniforms, which go to the program in use.
	UseOtherProgram(program->name);
	if (program->known.transforms != gChanges.transforms)
		SendTransforms(*program);
	if (program->known.textures != gChanges.textures)
		SendTextureMatrices(*program);
	if (program->known.lights != gChanges.lights && program->lights >= 0)
		SendLights(*program);
	if (program->known.pixels != gChanges.pixels)
		SendPixelUniforms(*program);
	program->known = gChanges;
}

void UseOtherProgram(GLuint name)
{
	if (sentProgram != name)
		gl.UseProgram(sentProgram = name);
}

// OpenGL keeps this binding with the vertex array object, so the remembered name holds only while
// the same one is bound.
void SendIndexBuffer(GLuint name)
{
	if (sentIndexBuffer != name)
		gl.BindBuffer(GL_ELEMENT_ARRAY_BUFFER, sentIndexBuffer = name);
}

void BindForUpload(GLuint texture)
{
	// SendMaps may have left another unit active. Noting the texture in sent makes the next draw
	// bind map 0 again if it wants something else there.
	gl.ActiveTexture(GL_TEXTURE0);
	gl.BindTexture(GL_TEXTURE_2D, sent.maps[0] = texture);
}

void ForgetBuffer(GLuint name)
{
	DrawState without = sent;
	std::replace_if(
	    std::begin(without.attributes), std::end(without.attributes),
	    [name](const Attribute &attribute) { return attribute.buffer == name; }, Attribute());
	// Sent like any other state, so that OpenGL lets go of the slots before the buffer is deleted.
	SendDrawState(without);
	if (sentIndexBuffer == name)
		sentIndexBuffer = 0;
	gl.DeleteBuffers(1, &name);
}

void ForgetTexture(GLuint name)
{
	// Deleting a bound texture puts 0 in its place in OpenGL, and sent follows that. gDrawState is
	// cleared too, or the next draw would bind the dead name.
	for (DrawState *state : {&sent, &gDrawState})
		std::replace(std::begin(state->maps), std::end(state->maps), name, GLuint(0));
	gl.DeleteTextures(1, &name);
}
