#pragma once

#include "engine/scene/cameras/BaseCameraNode.h"

struct AnimationInfo;

// Flies along the animation "camera" when it is told to, and writes down how many frames that took.
class AnimatedCameraNode : public BaseCameraNode
{
public:
	AnimatedCameraNode();
	~AnimatedCameraNode() override;

	void Start(); // nothing without the animation
	void Stop() { m_bPlaying = false; }
	bool IsPlaying() const { return m_bPlaying; }

	void SetPos(KRVECTOR3, bool) override {}
	int32_t Refresh(KRAbsoluteTime now) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	const char *GetBindingSet() const override { return "animatedcamera"; }
	void FlyTo(KRMATRIX placement);
	void WriteResults() const;

	const std::unique_ptr<AnimationInfo> m_pAnimation;
	float m_fLength = 0; // seconds
	float m_fZOffset = 0;
	bool m_bPlaying = false;
	bool m_bRelative = false; // it goes the animation's way from wherever it is

	std::string m_sBenchmark = "none"; // names the file of results
	KRMilliTime m_tStarted;
	uint32_t m_nFrames = 0;
};
