/*
 * Decides from the listener's position which ambient sounds are heard and how loudly. Once a frame
 * the table works out the volume of the entries in use, sorts them and lets the loudest borrow a
 * player, while the others give theirs back. Volumes must be set before the sort, and the sort
 * must come before UpdateSound.
 */
#include "engine/audio/AmbientSound.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/foundation/KRMath.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace
{
constexpr size_t MOST_AUDIBLE = 5;
} // namespace

void AmbientSound::Initialize(int32_t id, bool loop)
{
	*this = {};
	m_nSoundID = id;
	m_bLoops = loop;
	m_bInUse = true;
}

void AmbientSound::Release()
{
	StopSound();
	m_bInUse = false;
}

void AmbientSound::StopSound()
{
	if (m_pPlayer)
		gAudioManager->ReleaseSoundPlayer(std::exchange(m_pPlayer, nullptr));
}

void AmbientSound::SetRange(float inner, float outer)
{
	m_fInnerSquared = Square(inner);
	m_fOuterSquared = Square(outer);
}

// The fade is linear in the squared distance, which saves a root. With ranges 500 and 1500, a
// listener at 1000 gets (2250000 - 1000000) / 2000000 = 0.625. The division is reached only when
// outer exceeds inner, so it cannot be by zero.
void AmbientSound::SetListenerPosition(KRVECTOR3 listener)
{
	const float squared = DistanceSquared(listener, m_vPosition);
	const float share = squared < m_fInnerSquared ? 1
	                    : squared >= m_fOuterSquared
	                        ? 0
	                        : (m_fOuterSquared - squared) / (m_fOuterSquared - m_fInnerSquared);
	// A finished sound counts as silent, and so takes no place among the loudest.
	const float volume = m_bFinished ? 0 : m_fVolume * share;
	if (std::exchange(m_fCurrentVolume, volume) != volume && m_pPlayer)
		m_pPlayer->SetVolumeFloat(volume);
}

void AmbientSound::UpdateSound(bool audible)
{
	const bool hasEnded = m_pPlayer && !m_pPlayer->IsPlaying();
	// Only a sound that ran to its end is finished. One that was cut off for being inaudible
	// starts afresh when it is heard again.
	m_bFinished |= hasEnded && !m_bLoops;
	if (!audible || m_bFinished)
		return StopSound();
	if (m_pPlayer && !hasEnded)
		return;

	// A looping sound that has ended keeps its player and is played again on it.
	if (!m_pPlayer)
		m_pPlayer = gAudioManager->GetSoundPlayer(m_nSoundID, false, false, SOUND_REMOTE_NONE);
	if (!m_pPlayer)
		return;
	m_pPlayer->SetVolumeFloat(m_fCurrentVolume);
	m_pPlayer->Play(false);
}

int32_t AmbientTable::Add(int32_t id, bool loop)
{
	const auto free = std::ranges::find(m_aSounds, false, &AmbientSound::IsInUse);
	if (free == m_aSounds.end())
		return -1;
	free->Initialize(id, loop);
	return static_cast<int32_t>(free - m_aSounds.begin());
}

AmbientSound *AmbientTable::Find(int32_t index)
{
	return index >= 0 && index < std::ssize(m_aSounds) && m_aSounds[index].IsInUse() ? &m_aSounds[index] : nullptr;
}

void AmbientTable::Update(KRVECTOR3 listener)
{
	static std::vector<AmbientSound *> byLoudness; // keeps its memory from frame to frame
	byLoudness.clear();
	for (AmbientSound &sound : m_aSounds)
		if (sound.IsInUse())
		{
			sound.SetListenerPosition(listener);
			byLoudness.push_back(&sound);
		}
	// Equals go by their place in the table. A stable sort would ask for memory.
	std::ranges::sort(byLoudness, {}, [](AmbientSound *sound) { return std::pair(-sound->GetCurrentVolume(), sound); });
	for (size_t rank = 0; rank < byLoudness.size(); ++rank)
		byLoudness[rank]->UpdateSound(rank < MOST_AUDIBLE && byLoudness[rank]->GetCurrentVolume() > 0);
}

void AmbientTable::Clear()
{
	for (AmbientSound &sound : m_aSounds)
		sound.Release();
}
