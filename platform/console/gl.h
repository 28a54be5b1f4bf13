/*
 * Gathers the OpenGL functions in use into one table of function pointers, called as gl.Clear(...)
 * where a linked program would write glClear(...). A single list, OPENGL_CALLS, names each
 * function with its pointer type and hands both to whatever macro it is given. Here that macro
 * turns every pair into a member of OpenGL, and other code can pass a macro of its own to go
 * through the same functions. The types come from glcorearb.h, which declares the functions
 * themselves only on request, so nothing here has to be linked against them.
 */
#pragma once

#include <GL/glcorearb.h>

// OpenGL's entry points, as found at run time. Only the files of this folder call them.
#define OPENGL_CALLS(CALL)                                                                                             \
	CALL(PFNGLACTIVETEXTUREPROC, ActiveTexture)                                                                        \
	CALL(PFNGLATTACHSHADERPROC, AttachShader)                                                                          \
	CALL(PFNGLBINDBUFFERPROC, BindBuffer)                                                                              \
	CALL(PFNGLBINDFRAMEBUFFERPROC, BindFramebuffer)                                                                    \
	CALL(PFNGLBINDRENDERBUFFERPROC, BindRenderbuffer)                                                                  \
	CALL(PFNGLBINDTEXTUREPROC, BindTexture)                                                                            \
	CALL(PFNGLBINDVERTEXARRAYPROC, BindVertexArray)                                                                    \
	CALL(PFNGLBLENDFUNCPROC, BlendFunc)                                                                                \
	CALL(PFNGLBUFFERDATAPROC, BufferData)                                                                              \
	CALL(PFNGLBUFFERSUBDATAPROC, BufferSubData)                                                                        \
	CALL(PFNGLCLEARPROC, Clear)                                                                                        \
	CALL(PFNGLCLEARCOLORPROC, ClearColor)                                                                              \
	CALL(PFNGLCLIENTWAITSYNCPROC, ClientWaitSync)                                                                      \
	CALL(PFNGLCOLORMASKPROC, ColorMask)                                                                                \
	CALL(PFNGLCOMPILESHADERPROC, CompileShader)                                                                        \
	CALL(PFNGLCOPYTEXIMAGE2DPROC, CopyTexImage2D)                                                                      \
	CALL(PFNGLCREATEPROGRAMPROC, CreateProgram)                                                                        \
	CALL(PFNGLCREATESHADERPROC, CreateShader)                                                                          \
	CALL(PFNGLCULLFACEPROC, CullFace)                                                                                  \
	CALL(PFNGLDELETEBUFFERSPROC, DeleteBuffers)                                                                        \
	CALL(PFNGLDELETESHADERPROC, DeleteShader)                                                                          \
	CALL(PFNGLDELETESYNCPROC, DeleteSync)                                                                              \
	CALL(PFNGLDELETETEXTURESPROC, DeleteTextures)                                                                      \
	CALL(PFNGLDEPTHFUNCPROC, DepthFunc)                                                                                \
	CALL(PFNGLDEPTHMASKPROC, DepthMask)                                                                                \
	CALL(PFNGLDEPTHRANGEPROC, DepthRange)                                                                              \
	CALL(PFNGLDISABLEPROC, Disable)                                                                                    \
	CALL(PFNGLDISABLEVERTEXATTRIBARRAYPROC, DisableVertexAttribArray)                                                  \
	CALL(PFNGLDRAWARRAYSPROC, DrawArrays)                                                                              \
	CALL(PFNGLDRAWELEMENTSPROC, DrawElements)                                                                          \
	CALL(PFNGLENABLEPROC, Enable)                                                                                      \
	CALL(PFNGLENABLEVERTEXATTRIBARRAYPROC, EnableVertexAttribArray)                                                    \
	CALL(PFNGLFENCESYNCPROC, FenceSync)                                                                                \
	CALL(PFNGLFRAMEBUFFERRENDERBUFFERPROC, FramebufferRenderbuffer)                                                    \
	CALL(PFNGLFRAMEBUFFERTEXTURE2DPROC, FramebufferTexture2D)                                                          \
	CALL(PFNGLGENBUFFERSPROC, GenBuffers)                                                                              \
	CALL(PFNGLGENFRAMEBUFFERSPROC, GenFramebuffers)                                                                    \
	CALL(PFNGLGENRENDERBUFFERSPROC, GenRenderbuffers)                                                                  \
	CALL(PFNGLGENTEXTURESPROC, GenTextures)                                                                            \
	CALL(PFNGLGENVERTEXARRAYSPROC, GenVertexArrays)                                                                    \
	CALL(PFNGLGETPROGRAMINFOLOGPROC, GetProgramInfoLog)                                                                \
	CALL(PFNGLGETPROGRAMIVPROC, GetProgramiv)                                                                          \
	CALL(PFNGLGETSTRINGPROC, GetString)                                                                                \
	CALL(PFNGLGETUNIFORMLOCATIONPROC, GetUniformLocation)                                                              \
	CALL(PFNGLLINKPROGRAMPROC, LinkProgram)                                                                            \
	CALL(PFNGLMAPBUFFERRANGEPROC, MapBufferRange)                                                                      \
	CALL(PFNGLPIXELSTOREIPROC, PixelStorei)                                                                            \
	CALL(PFNGLREADPIXELSPROC, ReadPixels)                                                                              \
	CALL(PFNGLRENDERBUFFERSTORAGEPROC, RenderbufferStorage)                                                            \
	CALL(PFNGLSCISSORPROC, Scissor)                                                                                    \
	CALL(PFNGLSHADERSOURCEPROC, ShaderSource)                                                                          \
	CALL(PFNGLTEXIMAGE2DPROC, TexImage2D)                                                                              \
	CALL(PFNGLTEXPARAMETERFPROC, TexParameterf)                                                                        \
	CALL(PFNGLTEXPARAMETERIPROC, TexParameteri)                                                                        \
	CALL(PFNGLUNIFORM1FPROC, Uniform1f)                                                                                \
	CALL(PFNGLUNIFORM1IPROC, Uniform1i)                                                                                \
	CALL(PFNGLUNIFORM4FVPROC, Uniform4fv)                                                                              \
	CALL(PFNGLUNMAPBUFFERPROC, UnmapBuffer)                                                                            \
	CALL(PFNGLUSEPROGRAMPROC, UseProgram)                                                                              \
	CALL(PFNGLVERTEXATTRIB4FPROC, VertexAttrib4f)                                                                      \
	CALL(PFNGLVERTEXATTRIBPOINTERPROC, VertexAttribPointer)                                                            \
	CALL(PFNGLVIEWPORTPROC, Viewport)

// Turns one entry of the list into one member: CALL(PFNGLCLEARPROC, Clear) becomes "PFNGLCLEARPROC
// Clear = nullptr;". The semicolon belongs in here, because the list puts nothing between its
// entries. The macro is needed just for the struct below and is undefined right after it, so that
// its name stays free in the files that include this header, while OPENGL_CALLS remains for them
// to use.
#define DECLARE_CALL(Type, Name) Type Name = nullptr;
// The members are plain function pointers, not methods: a call through one passes no object along
// and goes straight to the address stored there. Nothing checks that address, so a call through a
// member that is still null is undefined and will usually crash. As with any OpenGL call, the
// context must also be current on the calling thread. The null initializers are constants, so a
// global object defined without further values is already null before any constructor runs.
struct OpenGL
{
	// Expands to the whole list, in its order, and needs no semicolon of its own. To use one more
	// function, add its pair to the list: the member then exists, but holds null until its address
	// has been looked up. Type and name must be matched by hand, since the compiler cannot compare
	// them. PFNGLUNIFORM1FPROC beside Uniform1i would compile here and then pass a float where the
	// function expects an integer.
	OPENGL_CALLS(DECLARE_CALL)
};
#undef DECLARE_CALL

// Only declared here; one source file has to define it. All files that include the header thus
// share the same pointers, and filling them in once serves everybody. Were it static instead, each
// file would get a table of its own, and those that nobody filled would stay null.
extern OpenGL gl; // all null until the window is open
