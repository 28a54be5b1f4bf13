#pragma once

#include "engine/mesh/animation/Playback.h"
#include "engine/script/Manager.h"

#include <map>
#include <memory>

class Node;
class Skeleton;
class SkinnedMultiMesh;

// The state of an animation that moves a whole object.
struct AnimationInfo
{
	int32_t nAnimation = -1;
	KRScaledTime tOffset; // added to the node's time: minus that time starts it from its beginning
	KRVECTOR3 vOffset;    // answered: the way that the last call has covered

	// PlayNodeAnimation's own
	Playback playback;
	KRScaledTime tStartedWith;
	KRVECTOR3 vLastPosition;
};

// The skeletons and lone clips of a level, shared by name. Animations are known by a number, -1 for none; one that is
// not in use is ignored, and has length 0.
class AnimationManager : public Manager
{
public:
	AnimationManager();
	~AnimationManager() override;

	std::shared_ptr<Skeleton> AcquireSkeleton(const char *name); // of kind "skm"; null when it cannot be loaded
	// A clip of the mesh's skeleton, else an asset of kind "sqb". Without a mesh it moves a whole object. It loops
	// unless a slot says otherwise.
	int32_t AcquireAnimation(const char *name, SkinnedMultiMesh *mesh);
	void SetLoop(int32_t animation, bool loop); // for all who play it
	float GetAnimationLength(int32_t animation) const;

	// Writes the object's placement at the node's time and runs the events since the last call, which may do anything
	// to the node. Without an animation the matrix stays as it is.
	void PlayNodeAnimation(AnimationInfo &info, KRMATRIX &matrix, KRScaledTime time, Node &node);

	void Cleanup() override; // of all that no mesh uses
	uint32_t GetCommandHandlerType() const override { return FourCC("AMGR"); }

private:
	std::shared_ptr<Skeleton> Acquire(const char *kind, const char *name);
	std::shared_ptr<Animation> FindAnimation(int32_t id) const; // which keeps its skeleton alive

	std::map<std::string, std::shared_ptr<Skeleton>> m_Skeletons; // by file name; null for what cannot be loaded
	int32_t m_nLastID = -1;
};

extern AnimationManager *gAnimationManager; // while there is one
