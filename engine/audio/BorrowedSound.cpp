/*
 * Hands a held player back through gAudioManager, which must still exist.
 */
#include "engine/audio/BorrowedSound.h"

#include "engine/audio/KRAudioManager.h"

void GiveBackSoundPlayer::operator()(SoundPlayer *player) const
{
	gAudioManager->ReleaseSoundPlayer(player);
}
