#pragma once

#include <memory>

class SoundPlayer;

// A player from KRAudioManager::GetSoundPlayer, which falls silent and goes back when its holder ends.
struct GiveBackSoundPlayer
{
	void operator()(SoundPlayer *player) const;
};
using BorrowedSound = std::unique_ptr<SoundPlayer, GiveBackSoundPlayer>;
