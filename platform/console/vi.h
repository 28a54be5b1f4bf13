#pragma once

// The display.

void VIInit();               // opens the window; ends the program with one line when there is no OpenGL 3.3
void VISetBlack(bool black); // black until told otherwise; takes effect with the next flush, as it is at the start
void VIFlush();              // shows the last copied frame, and waits for its 1/60 second
void VISaveNextFrame(const char *file); // as a PNG picture, like those of HALVECS_SHOT
void VIWaitForRetrace();
