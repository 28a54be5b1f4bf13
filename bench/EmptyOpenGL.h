#pragma once

#include "platform/console/gl.h"

template <typename Result, typename... Arguments>
auto MakeEmpty(Result (*)(Arguments...))
{
	return +[](Arguments...) -> Result { return Result(); };
}

// From now on OpenGL's calls do nothing: what a frame still takes is our own.
inline void EmptyOpenGL()
{
#define EMPTY_CALL(Type, Name) gl.Name = MakeEmpty(gl.Name);
	OPENGL_CALLS(EMPTY_CALL)
#undef EMPTY_CALL
}
