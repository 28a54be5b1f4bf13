#pragma once

#include "engine/scene/Node.h"

class SoundPlayer;

// A sound at a place ("sound"): once, looping, after a delay, or now and then somewhere around the node. It borrows a
// player, or in ambient mode an entry of the ambient table. Its times are the map's, which stand still in a pause.
// Without the environment's details only explosions are heard.
class SoundNode : public Node
{
public:
	SoundNode();
	~SoundNode() override;

	void Init(const char *name, bool registerName) override; // the name is the sound's too, until a chunk gives another

	void LoadSound(bool is3D, bool ambient);
	void Play(bool now); // needs a loaded player
	void PlayNextRefresh();
	void Stop(); // and is not active afterwards
	bool IsSounding() const;

	void SetLooping(bool loops) { m_bLoops = loops; }
	void SetOneShot(bool oneShot) { m_bOneShot = oneShot; } // as at first: the node is deleted when it has played
	void Set3D(bool is3D) { m_b3D = is3D; }
	void SetVolumeFloat(float volume);
	void SetRanges(float least, float most);

	bool NeedRefresh() const override { return true; }
	int32_t Refresh(KRAbsoluteTime now) override;
	void RenderGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time) override; // a marker
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsNode(const Sweep &sweep) override;

	void ListChunks(Chunks &chunks) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	// Levels hold these; nothing is heard of them.
	struct Cone
	{
		KRVECTOR3 vDirection{0, 0, -1};
		int32_t nFirstAngle = 360, nSecondAngle = 360;
		float fOffsetDistance = 0, fOffsetAngle = 0;
	};

	bool IsWanted() const;
	bool HasSound() const { return m_pPlayer || m_nAmbient >= 0; }
	bool IsShutOut() const;
	bool WasCutOff() const;
	void Begin();
	void Unload();
	void Restart();
	void Activate(bool active);
	void ChoosePosition();
	void StartWhenDue();
	void KeepSounding();
	void RepeatWhenDue();
	void SetDelay(Arguments in);
	void SetOffset(Arguments in);
	void TakeRanges(Arguments in);

	// What it is
	std::string m_sSound;
	float m_fVolume = 1;
	float m_fMinRange = 100;    // how far random places spread; an ambient sound's inner range
	float m_fMaxRange = 100000; // how near the listener must be for a repeat; an ambient sound's outer range
	float m_fDelay = 0;         // seconds before it first plays
	float m_fLeastPause = 0, m_fMostPause = 0; // seconds between random repeats
	bool m_bOneShot = true, m_bLoops = false, m_bRandom = false, m_bAmbient = false, m_b3D = true;
	bool m_bSameSceneOnly = false, m_bDeactivateWhenDone = false;
	bool m_bPendingAtFirst = false;
	Cone m_Cone;

	// How far it has come
	bool m_bActive = true, m_bBegun = false, m_bLoaded = false, m_bPending = false, m_bPlayed = false;
	bool m_bTimedStop = false;
	KRMilliTime m_tRequested, m_tLastHeard, m_tStop;
	KRMilliTime m_tPause{1000}; // before the next repeat
	KRVECTOR3 m_vHeardAt;       // the node's position when the sound's was chosen
	SoundPlayer *m_pPlayer = nullptr;
	int32_t m_nAmbient = -1;
	uint32_t m_nStopsAtLoad = 0; // the audio manager's count
};
