#pragma once

#include "platform/console/gl.h"

#include <algorithm>
#include <chrono>
#include <functional>
#include <vector>

// Milliseconds of a frame, the middle one of many.
inline double MeasureFrame(const std::function<void(int number)> &drawFrame)
{
	std::vector<double> times;
	for (int i = 0; i < 200; i++)
	{
		const auto start = std::chrono::steady_clock::now();
		drawFrame(i);
		times.push_back(std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
	}
	std::nth_element(times.begin(), times.begin() + 100, times.end());
	return times[100];
}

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
