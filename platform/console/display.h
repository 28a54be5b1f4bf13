#pragma once

#include <cstdint>
#include <string>
#include <vector>

// The window behind the display, for the files of this folder alone.

// Where the picture lies in the window, in its pixels from the top left; bars fill the rest.
struct DisplayRect
{
	int x = 0, y = 0, width = 0, height = 0;
	int windowWidth = 0, windowHeight = 0;
};

DisplayRect DisplayGetRect();
bool DisplayIsWide();
void DisplayTakeEvents(); // from the system into the layer's input; the buttons' callbacks run in here
uint32_t DisplayFramesShown();

bool DisplayIsDeep(); // whether the window's own buffer tells depths as finely as the frame must

void DisplayBlacken();       // all of the window
void DisplayPictureCopied(); // the next flush shows it

// A setting of the form "frame:text,frame:text", in its order.
struct FrameText
{
	unsigned long frame;
	std::string text;
};
std::vector<FrameText> DisplayReadPlan(const char *variable, char separator);
