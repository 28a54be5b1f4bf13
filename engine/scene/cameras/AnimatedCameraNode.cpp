/*
 * Flies a camera along an animation and measures the frame rate on the way. Start takes the
 * animation and resets the clock and the frame count; Refresh then asks for a placement each
 * frame, lets FlyTo apply it, and stops the flight once its length has passed. The results are
 * written only at that end, not when Stop is called from outside. Script words start, stop and
 * adjust the flight.
 */
#include "engine/scene/cameras/AnimatedCameraNode.h"

#include "engine/files/KRFile.h"
#include "engine/foundation/Complaint.h"
#include "engine/foundation/KRText.h"
#include "engine/mesh/animation/AnimationManager.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/script/TimeManager.h"
#include "engine/script/Words.h"

AnimatedCameraNode::AnimatedCameraNode()
    : BaseCameraNode(CAMERA_ANIMATED), m_pAnimation(std::make_unique<AnimationInfo>())
{
}

AnimatedCameraNode::~AnimatedCameraNode() = default;

// The animation is taken only now, for it goes with the level, which the camera may outlive.
void AnimatedCameraNode::Start()
{
	*m_pAnimation = {};
	m_pAnimation->nAnimation = gAnimationManager->AcquireAnimation("camera", nullptr);
	// Cancels the node's present time: at 12 seconds the offset is -12, so their sum starts at 0.
	m_pAnimation->tOffset = -GetNodeTime();
	gAnimationManager->SetLoop(m_pAnimation->nAnimation, false);
	m_fLength = gAnimationManager->GetAnimationLength(m_pAnimation->nAnimation);
	// A length of 0 leaves the camera idle, which also keeps WriteResults from dividing by zero.
	m_bPlaying = m_fLength > 0;
	m_nFrames = 0;
	m_tStarted = gTimeManager->GetSystemTime();
}

int32_t AnimatedCameraNode::Refresh(KRAbsoluteTime now)
{
	if (m_bPlaying)
	{
		// Playing can run commands that delete this camera. The handle is then empty, and no
		// member may be touched any more.
		const Handle<AnimatedCameraNode> self = this;
		KRMATRIX placement = GetTransform();
		gAnimationManager->PlayNodeAnimation(*m_pAnimation, placement, GetNodeTime(), *this);
		if (!self)
			return REFRESH_DONE; // one of the flight's commands has ended the view
		FlyTo(placement);
		// The end is judged by system time, while the animation itself is played by node time.
		if (gTimeManager->GetSystemTime() - m_tStarted >= KRMilliTime::FromSeconds(m_fLength))
		{
			Stop();
			WriteResults();
		}
		++m_nFrames;
	}
	return BaseCameraNode::Refresh(now);
}

void AnimatedCameraNode::FlyTo(KRMATRIX placement)
{
	// A relative flight has the offset in its position once it has begun.
	const bool begins = m_nFrames == 0;
	// Keeps the animation's turn but replaces its position with the camera's own, moved by this
	// frame's offset.
	if (m_bRelative)
		placement.SetPos(GetPos() + m_pAnimation->vOffset);
	// An absolute placement comes fresh from the animation and needs the height each frame. Added
	// each frame to a relative flight, a height of 5 would have grown to 15 after three.
	if (begins || !m_bRelative)
		placement.m[3][2] += m_fZOffset;

	// An absolute flight may begin far from where the camera was, so its scene is looked up from
	// the new position.
	if (begins && !m_bRelative)
		JumpTo(placement, gEnvironment->GetLevel().GuessScene(placement.GetPos()));
	else
		SetTransform(placement);
}

void AnimatedCameraNode::WriteResults() const
{
	const std::string name = RemoveFilePath(m_sBenchmark.c_str()) + ".txt";
	KRFile file(name.c_str(), "w");
	// A flight of 10 seconds with 600 frames gives 60 fps.
	file.Format("Benchmark Results\n\tTime = %f\n\tFrames = %d\n\tfps = %f\n", double(m_fLength), int(m_nFrames),
	            double(m_nFrames) / double(m_fLength));
	if (!file.IsValid() || !file.Close())
		Complain(name, "was not written");
}

int32_t AnimatedCameraNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<AnimatedCameraNode> WORDS[] = {
	    {"immf", ANY, [](auto &camera, Arguments) { camera.Start(); }},
	    {"immb", ANY, [](auto &camera, Arguments) { camera.Stop(); }},
	    {"benchmark", Exactly(1, PASS_ON),
	     [](auto &camera, Arguments in)
	     {
		     camera.m_sBenchmark = in.Text(0);
		     camera.Start();
	     }},
	    {"relative", AtMost(1),
	     [](auto &camera, Arguments in) { camera.m_bRelative = in.Has(0) ? in.Number(0) == 1 : !camera.m_bRelative; }},
	    {"zadd", Exactly(1, PASS_ON), [](auto &camera, Arguments in) { camera.m_fZOffset = in.Number(0); }},
	    {"immd", ANY, NO_EFFECT},
	    {"imml", ANY, NO_EFFECT},
	    {"immr", ANY, NO_EFFECT},
	    {"immu", ANY, NO_EFFECT},
	    {"impi", ANY, NO_EFFECT},
	    {"imya", ANY, NO_EFFECT},
	    {"type", ANY, NO_EFFECT},
	};
	// "help 2" becomes "help 1" here and is not taken, so it runs on to BaseCameraNode, which
	// takes it.
	if (TakesHelpPage(word, {arguments, count, result}))
		return HANDLED;
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return BaseCameraNode::HandleCommand(word, arguments, count, result);
}
