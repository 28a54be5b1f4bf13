#pragma once

#include "disc/maker/sounds/Synth.h"

// The orchestra. Keys are counted as on a piano, with 69 for the A of 440 Hz. Notes that return all the time are made
// once and kept.
const Wave &Strings(int key, float seconds);
Wave Horn(int key, float seconds);
const Wave &Harp(int key);
Wave Bass(int key, float seconds);
Wave Drum();
Wave Snare();
Wave Shaker();

// Where all of them sit: each instrument at its place, and the hall around them. What sounds over the end goes on at
// the start.
class Stage
{
public:
	explicit Stage(float seconds);
	// From -1 on the left to 1 on the right.
	void Play(const Wave &wave, float at, float gain, float place, float hall);
	void Finish(); // the hall's answer, when all has been played

	Wave m_Left, m_Right;

private:
	Wave m_Hall;
};
