/*
 * Builds SDL events by hand and puts them into SDL's queue, where the next event reading finds
 * them. Fields that are not set stay zero.
 */
#pragma once

#include <SDL.h>

#include <cstdint>
#include <cstring>

// What a player's hands would send, seen by the next reading.

inline void PushKey(SDL_Scancode scancode, bool down)
{
	SDL_Event event = {};
	event.type = down ? SDL_KEYDOWN : SDL_KEYUP;
	event.key.keysym.scancode = scancode;
	event.key.keysym.sym = SDL_GetKeyFromScancode(scancode);
	SDL_PushEvent(&event);
}

inline void PushText(const char *text)
{
	SDL_Event event = {};
	event.type = SDL_TEXTINPUT;
	// SDL's field holds 32 bytes, so the text may have at most 31 bytes of UTF-8 before its
	// closing zero.
	std::strcpy(event.text.text, text);
	SDL_PushEvent(&event);
}

inline void PushClick(uint8_t button, bool down)
{
	SDL_Event event = {};
	event.type = down ? SDL_MOUSEBUTTONDOWN : SDL_MOUSEBUTTONUP;
	event.button.button = button;
	SDL_PushEvent(&event);
}

inline void PushMouse(int x, int y, int movedX, int movedY) // in the window
{
	SDL_Event event = {};
	event.type = SDL_MOUSEMOTION;
	event.motion.windowID = 1;
	event.motion.x = x;
	event.motion.y = y;
	event.motion.xrel = movedX;
	event.motion.yrel = movedY;
	SDL_PushEvent(&event);
}
