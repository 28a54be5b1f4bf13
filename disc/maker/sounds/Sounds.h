#pragma once

#include "disc/maker/sounds/Synth.h"

class SoundBank;

void AddSurroundings(SoundBank &bank); // birds, bells and machines, for sound nodes
void AddPeople(SoundBank &bank);       // breath, cries and gear
void AddWeapons(SoundBank &bank);      // shots, blasts, and the handling of guns
void AddEffectSounds(SoundBank &bank); // hits, smoke and fire
void AddVehicles(SoundBank &bank);     // engines, rotors and jets

// Of the game's sounds, those that its movies share
Wave Wind(); // ten seconds that follow themselves
Wave StepOnSoil();
