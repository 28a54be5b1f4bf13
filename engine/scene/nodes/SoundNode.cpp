/*
 * Plays one named sound for a node and decides frame by frame when it starts, ends, repeats or
 * frees the node. Records and script words set flags, times and ranges; Refresh reads them, loads
 * the sound and hands over to StartWhenDue, KeepSounding or RepeatWhenDue. Either m_pPlayer or
 * m_nAmbient stands for the borrowed sound, and Unload gives it back. m_bPending, m_bPlayed and
 * m_bTimedStop carry the progress from one frame to the next.
 */
#include "engine/scene/nodes/SoundNode.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/audio/SoundInfo.h"
#include "engine/files/Chunks.h"
#include "engine/foundation/KRMath.h"
#include "engine/foundation/Random.h"
#include "engine/render/RenderUtility.h"
#include "engine/render/fonts/XFont.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/scene/level/Environment.h"
#include "engine/script/TimeManager.h"
#include "engine/script/Words.h"

#include <utility>

namespace
{
enum : uint32_t
{
	CHUNK_VOLUME = 0xA0005,
	CHUNK_LOOPS,
	CHUNK_ONE_SHOT,
	CHUNK_PLAYED,
	CHUNK_PENDING,
	CHUNK_DIRECTION,
	CHUNK_FIRST_ANGLE,
	CHUNK_SECOND_ANGLE,
	CHUNK_MIN_RANGE,
	CHUNK_MAX_RANGE,
	CHUNK_AMBIENT = 0xA0010,
	CHUNK_RANDOM,
	CHUNK_SOUND,
	CHUNK_ACTIVE,
	CHUNK_OFFSET,
	CHUNK_DEACTIVATE_WHEN_DONE,
	CHUNK_SAME_SCENE_ONLY,
	CHUNK_DELAY
};

constexpr uint32_t SOUND_NAME_SIZE = 32;
constexpr float HEIGHT_SPREAD = 0.25f; // of random places, against that on the ground
constexpr uint32_t MARKER_COLOR = 0xFF000080, LABEL_COLOR = 0x969696FA;
constexpr uint32_t LABEL_SIZE = 10;

KRMilliTime Now()
{
	return gTimeManager->GetMapTime();
}
} // namespace

SoundNode::SoundNode()
{
	m_nClassMask |= NODECLASS_SOUND;
	SetClassName("sound");
}

SoundNode::~SoundNode()
{
	if (gAudioManager) // the level maker has none
		Unload();
}

void SoundNode::Init(const char *name, bool registerName)
{
	Node::Init(name, registerName);
	m_sSound = name ? name : "";
}

bool SoundNode::IsWanted() const
{
	return gEnvironment->WantsDetails() || m_sSound == "w_frag_explode" || m_sSound == "w_smoke_explode" ||
	       m_sSound == "fx_ac_2explodebuilding";
}

bool SoundNode::IsShutOut() const
{
	return m_bSameSceneOnly && (!gCamera || gCamera->GetScene() != GetScene());
}

// By a stop of all sounds, as when the HOME menu opens. An ambient entry of that number may be another's by now.
bool SoundNode::WasCutOff() const
{
	// The count of stops taken at loading is compared with the present one; a difference means
	// that everything was stopped in between.
	return HasSound() && m_nStopsAtLoad != gAudioManager->CountStops();
}

bool SoundNode::IsSounding() const
{
	return m_pPlayer ? m_pPlayer->IsPlaying() : gAudioManager->IsAmbientSoundPlaying(m_nAmbient);
}

void SoundNode::LoadSound(bool is3D, bool ambient)
{
	if (!IsWanted())
		return;
	Unload();
	m_bAmbient = ambient;
	m_b3D = is3D && !ambient;
	if (ambient)
		m_nAmbient = gAudioManager->PlayAmbientSound(m_sSound.c_str(), !m_bOneShot);
	else
		m_pPlayer =
		    gAudioManager->GetSoundPlayer(gAudioManager->GetSoundID(m_sSound.c_str()), is3D, false, SOUND_REMOTE_NONE);
	m_bLoaded = HasSound();
	m_nStopsAtLoad = gAudioManager->CountStops();
	// A fresh player or ambient entry knows nothing of the node, so place, ranges and volume are
	// handed over after every loading.
	ChoosePosition();
	SetRanges(m_fMinRange, m_fMaxRange);
	SetVolumeFloat(m_fVolume);
}

void SoundNode::Unload()
{
	// Skipped after a general stop, or another's ambient sound could be silenced.
	if (!WasCutOff())
		gAudioManager->StopAmbientSound(m_nAmbient);
	m_nAmbient = -1;
	if (m_pPlayer)
		gAudioManager->ReleaseSoundPlayer(std::exchange(m_pPlayer, nullptr));
	m_bLoaded = false;
}

void SoundNode::SetVolumeFloat(float volume)
{
	m_fVolume = volume;
	if (m_pPlayer)
		m_pPlayer->SetVolumeFloat(volume);
	else if (HasSound())
		gAudioManager->SetAmbientSoundVolume(m_nAmbient, volume);
}

void SoundNode::SetRanges(float least, float most)
{
	m_fMinRange = least;
	m_fMaxRange = most;
	// A player is not told: for it the two numbers only steer random places and repeats.
	if (m_nAmbient >= 0)
		gAudioManager->SetAmbientSoundRange(m_nAmbient, least, most);
}

void SoundNode::ChoosePosition()
{
	// m_vHeardAt takes the node's own position, not the random place, so KeepSounding can tell
	// whether the node has moved.
	KRVECTOR3 place = m_vHeardAt = GetPos();
	// With an inner range of 100 the place lies up to 50 away in x and y, but only 0.25 * 0.5 *
	// 100 = 12.5 in z.
	if (m_bRandom)
		place +=
		    KRVECTOR3{RandomShare() - 0.5f, RandomShare() - 0.5f, HEIGHT_SPREAD * (RandomShare() - 0.5f)} * m_fMinRange;
	if (Vec3NAN(place))
		place = {};
	if (m_pPlayer)
		m_pPlayer->SetPosition(place.x, place.y, place.z);
	else
		gAudioManager->SetAmbientSoundPosition(m_nAmbient, place);
}

// ---- Starting and stopping

void SoundNode::Play(bool now)
{
	// Ambient sounds have no player and are left alone here, whatever the argument.
	if (!m_pPlayer)
		return;
	if (!now)
		return PlayNextRefresh();
	ChoosePosition();
	m_pPlayer->Play(false);
	m_bPending = false;
	m_bPlayed = true;
}

void SoundNode::PlayNextRefresh()
{
	m_bPending = true;
	m_tRequested = Now();
}

void SoundNode::Stop()
{
	Unload();
	m_bActive = false;
}

void SoundNode::Activate(bool active)
{
	if (!active)
		return Stop();
	m_bActive = true;
	PlayNextRefresh();
}

void SoundNode::Restart()
{
	Unload();
	// The next Refresh calls Begin again, which restarts the delay; pending returns to what the
	// record said.
	m_bBegun = m_bTimedStop = false;
	m_bPending = m_bPendingAtFirst;
}

// ---- The frame

// A sound is loaded when the node is first active, is pending until its delay is over, sounds, and has then been
// played. After that the node is deleted, rests, or is pending again after a random pause.
int32_t SoundNode::Refresh(KRAbsoluteTime now)
{
	if (!IsWanted())
		return m_bOneShot ? REFRESH_DELETE_ME : REFRESH_DONE;
	if (gdwFrameCount == 0) // nothing is heard before the level is seen
		return REFRESH_DONE;
	// Comes before the test for being active, so the delay is counted from the first frame even
	// for an inactive node.
	if (!m_bBegun)
		Begin();
	// This too stands ahead of the active test: a one-shot that has played is deleted even when a
	// stop has made it inactive.
	if (m_bPlayed && m_bOneShot && !m_bPending && !IsSounding())
		return REFRESH_DELETE_ME;
	if (!m_bActive || !gEnvironment->IsLevelActive())
		return REFRESH_DONE;
	if (IsShutOut() || WasCutOff())
	{
		// Has to precede Unload, after which HasSound is false. The loop turns pending and starts
		// again once the node may be heard.
		m_bPending |= m_bLoops && m_bPlayed && HasSound(); // a loop goes on afterwards
		Unload();
		return REFRESH_DONE;
	}

	Node::Refresh(now);
	if (!m_bLoaded)
		LoadSound(m_b3D, m_bAmbient);
	if (!HasSound())
	{
		// Marked as played too, so a one-shot whose sound is missing is deleted at a later refresh
		// instead of waiting forever.
		m_bLoaded = m_bPlayed = true; // a sound that cannot be had is not asked for again
		m_bPending = false;
	}
	else if (m_bPending)
		StartWhenDue();
	else if (IsSounding())
		KeepSounding();
	else if (std::exchange(m_bTimedStop, false)) // it was cut off before its time
		m_bPlayed = true;
	else if (m_bRandom)
		RepeatWhenDue();
	else if (m_bPlayed && m_bDeactivateWhenDone)
		m_bActive = false;
	return REFRESH_DONE;
}

void SoundNode::Begin()
{
	m_bBegun = true;
	m_tRequested = Now();
	// For a random sound the delay is its first pause: with 5 seconds, RepeatWhenDue makes it
	// pending after 5 seconds at the earliest, and only with the listener near enough.
	if (!m_bRandom || m_fDelay <= 0)
		return;
	m_bPending = false;
	m_tPause = KRMilliTime::FromSeconds(m_fDelay);
	m_tLastHeard = Now();
}

void SoundNode::StartWhenDue()
{
	// A delay of 2 seconds requested at second 10 holds until second 12. Random sounds have done
	// their waiting in RepeatWhenDue.
	if (!m_bRandom && Now() - m_tRequested < KRMilliTime::FromSeconds(m_fDelay))
		return;
	m_bPending = false;
	m_tLastHeard = Now();
	ChoosePosition();
	if (m_pPlayer)
	{
		// Samples that never end are ended by the node, unless it was told to loop.
		const SoundInfo &sound = gSoundInfo[static_cast<size_t>(m_pPlayer->GetSoundID())];
		m_bTimedStop = sound.Loops() && !m_bLoops;
		m_tStop = Now() + KRMilliTime(sound.m_nLoop);
		// A one-shot that ends by itself is left to its player: the node forgets the pointer, so
		// that deleting the node does not release the player in mid-sound. A timed one must be
		// kept, since KeepSounding has to stop it.
		const bool letGo = m_bOneShot && !m_bLoops && !m_bTimedStop;
		m_pPlayer->Play(letGo);
		if (letGo)
			m_pPlayer = nullptr;
	}
	m_bPlayed = !m_bTimedStop;
}

void SoundNode::KeepSounding()
{
	// Renewed while it sounds, so a random pause runs from the end of the sound and not from its
	// start.
	m_tLastHeard = Now();
	if (GetPos() != m_vHeardAt)
		ChoosePosition();
	if (m_bTimedStop && m_pPlayer && Now() > m_tStop)
	{
		m_pPlayer->Stop();
		m_bPlayed = true;
	}
}

void SoundNode::RepeatWhenDue()
{
	// Asked anew each frame: if the listener is too far away when the pause ends, the sound waits
	// until he comes into range.
	if (Now() < m_tLastHeard + m_tPause || !InRadius(gAudioManager->GetListenerPosition(), m_fMaxRange))
		return;
	m_tPause = KRMilliTime::FromSeconds(RandomBetween(m_fLeastPause, m_fMostPause));
	m_bPending = true;
}

// ---- The editor

void SoundNode::RenderGeometry(BaseCameraNode *, uint32_t, KRAbsoluteTime)
{
	if (!IsVisible())
		return;
	gRenderUtility->DrawSphere(GetPos(), GetBSRadius(), MARKER_COLOR, RenderUtility::VEIL);
	gRenderUtility->DrawText3D(GetPos(), (std::string("sound:") + GetName()).c_str(), LABEL_SIZE, "arial", LABEL_COLOR,
	                           XFONT_LEFT);
}

std::optional<TRIANGLE_COLLISION_DATA> SoundNode::SphereIntersectsNode(const Sweep &sweep)
{
	if (!(sweep.mask & GetSphereIntersectFlags()))
		return {};
	return SweepOwnSphere(sweep, GetBSRadius());
}

// ---- Records and scripts

void SoundNode::ListChunks(Chunks &chunks)
{
	Node::ListChunks(chunks);
	// Stored as whole percent: 0.756 becomes 76 and is read back as 0.76.
	if (int32_t percent = ToSInt32(std::round(m_fVolume * 100)); chunks({CHUNK_VOLUME, "volume"}, percent))
		SetVolumeFloat(static_cast<float>(percent) / 100);
	if (chunks.IsSaving() && m_bRandom)
		m_bLoops = false;
	chunks({CHUNK_LOOPS, "loops"}, m_bLoops);
	chunks({CHUNK_AMBIENT, "ambient"}, m_bAmbient);
	chunks({CHUNK_ONE_SHOT, "oneshot"}, m_bOneShot);
	chunks(CHUNK_PLAYED, m_bPlayed);
	// A random sound does not start pending from a record, it waits for its pause. The value is
	// kept for Restart.
	if (chunks({CHUNK_PENDING, "play"}, m_bPending))
		m_bPendingAtFirst = m_bPending = m_bPending && !m_bRandom;
	chunks(CHUNK_DIRECTION, m_Cone.vDirection);
	chunks(CHUNK_FIRST_ANGLE, m_Cone.nFirstAngle);
	chunks(CHUNK_SECOND_ANGLE, m_Cone.nSecondAngle);
	chunks({CHUNK_MIN_RANGE, "inner"}, m_fMinRange);
	chunks({CHUNK_MAX_RANGE, "outer"}, m_fMaxRange);
	chunks({CHUNK_RANDOM, "random"}, m_bRandom, m_fLeastPause, m_fMostPause);
	chunks({CHUNK_SOUND, "sound"}, FixedText(m_sSound, SOUND_NAME_SIZE));
	chunks({CHUNK_ACTIVE, "active"}, m_bActive);
	chunks(CHUNK_OFFSET, m_Cone.fOffsetDistance, m_Cone.fOffsetAngle);
	chunks({CHUNK_DEACTIVATE_WHEN_DONE, "deactivate"}, m_bDeactivateWhenDone);
	chunks({CHUNK_SAME_SCENE_ONLY, "samescene"}, m_bSameSceneOnly);
	chunks({CHUNK_DELAY, "delay"}, m_fDelay);
}

void SoundNode::SetDelay(Arguments in)
{
	// No argument, or more than one, means no delay. The pause is set too, because a random sound
	// reads that instead.
	m_fDelay = in.Count() == 1 ? in.Number(0) : 0;
	m_tPause = KRMilliTime::FromSeconds(m_fDelay);
	m_tRequested = Now();
}

void SoundNode::SetOffset(Arguments in)
{
	m_Cone.fOffsetDistance = in.Number(0);
	if (in.Count() >= 3)
		m_Cone.fOffsetAngle = in.Number(1);
}

void SoundNode::TakeRanges(Arguments in)
{
	if (in.Count() == 2 && m_bAmbient)
		SetRanges(in.Number(0), in.Number(1));
	else if (in.Count() < 2 && m_pPlayer)
		SetRanges(m_pPlayer->GetMinDistance(), m_pPlayer->GetMaxDistance());
}

int32_t SoundNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	// The entry for active without arguments comes first, as the later one accepts any count.
	// Without an argument persistent flips the setting, since its default is m_bOneShot and the
	// result is negated; persistent(1) makes the node stay.
	static constexpr Word<SoundNode> WORDS[] = {
	    {"active", Exactly(0, PASS_ON), [](auto &sound, Arguments) { sound.m_bActive = true; }},
	    {"active", ANY, [](auto &sound, Arguments in) { sound.Activate(in.Boolean(0)); }},
	    {"play", ANY, [](auto &sound, Arguments in) { sound.Play(in.Count() == 1 && in.Boolean(0)); }},
	    {"stop", ANY, [](auto &sound, Arguments) { sound.Stop(); }},
	    {"sdelete", ANY, [](auto &sound, Arguments) { sound.Restart(); }},
	    {"persistent", ANY, [](auto &sound, Arguments in) { sound.SetOneShot(!in.Boolean(0, sound.m_bOneShot)); }},
	    {"volume", Exactly(1), [](auto &sound, Arguments in) { sound.SetVolumeFloat(std::trunc(in.Number(0)) / 100); }},
	    {"delay", ANY, CALL<&SoundNode::SetDelay>},
	    {"offset", AtLeast(2), CALL<&SoundNode::SetOffset>},
	    {"range", ANY, CALL<&SoundNode::TakeRanges>},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return Node::HandleCommand(word, arguments, count, result);
}
