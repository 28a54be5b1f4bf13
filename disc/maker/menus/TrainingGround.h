#pragma once

#include "disc/maker/pictures/Picture.h"

// The training ground at dawn, seen from beside its gate: the scene behind all menus and of the opening movie. Places
// on it are heights of the whole scene, x from its middle and y from its top.

// A part of the scene, and how large it is painted.
struct View
{
	int width, height; // texels, which need not be squares
	float aspect;      // of the part as it is seen
	float x = 0, y = 0.5f;
	float size = 1; // its height

	float GetX(int column) const { return x + ((static_cast<float>(column) + 0.5f) / width - 0.5f) * size * aspect; }
	float GetY(int row) const { return y + ((static_cast<float>(row) + 0.5f) / height - 0.5f) * size; }
	float GetColumn(float at) const { return ((at - x) / (size * aspect) + 0.5f) * width; }
	float GetRow(float at) const { return ((at - y) / size + 0.5f) * height; }
};

Picture PaintTrainingGround(const View &view); // without what moves
void DrawLamps(Picture &picture, const View &view, float strength);

// What moves, at a time and in a light of 0 to 1
void DrawFlag(Picture &picture, const View &view, float seconds, float light);
void DrawSquad(Picture &picture, const View &view, float seconds, float light); // walks to the right
