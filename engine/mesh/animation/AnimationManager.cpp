/*
 * Keeps what has been loaded under its lower-case name and kind, and turns names into animation
 * numbers and numbers back into animations. One counter, m_nLastID, serves the loading of each
 * skeleton. Numbers hold nothing alive: once Cleanup has dropped a skeleton, its numbers find
 * nothing. PlayNodeAnimation looks its animation up anew on each call and leaves the timing to a
 * Playback.
 */
#include "engine/mesh/animation/AnimationManager.h"

#include "engine/files/GltfFile.h"
#include "engine/foundation/KRText.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "engine/scene/Node.h"

#include <utility>

AnimationManager *gAnimationManager = nullptr;

AnimationManager::AnimationManager()
{
	gAnimationManager = this;
}

AnimationManager::~AnimationManager()
{
	gAnimationManager = nullptr;
}

void AnimationManager::Cleanup()
{
	// A null entry has a count of 0, so a failed load is forgotten here too and tried again at the
	// next request.
	std::erase_if(m_Skeletons, [](const auto &entry) { return entry.second.use_count() <= 1; });
}

// ---- Loading

std::shared_ptr<Skeleton> AnimationManager::Acquire(const char *kind, const char *name)
{
	const auto [entry, isNew] = m_Skeletons.try_emplace(LowerCase(name) + "." + kind);
	// A failed load leaves its null in the map, so that later requests do not read the file again.
	if (isNew)
		entry->second = Skeleton::Load(kind, name, m_nLastID);
	return entry->second;
}

std::shared_ptr<Skeleton> AnimationManager::AcquireSkeleton(const char *name)
{
	return Acquire("skm", name);
}

int32_t AnimationManager::AcquireAnimation(const char *name, SkinnedMultiMesh *mesh)
{
	const Animation *animation = nullptr;
	if (!mesh)
	{
		const std::shared_ptr<Skeleton> object = Acquire("sqb", name);
		animation = object ? object->GetFirstAnimation() : nullptr;
	}
	else if (Skeleton *skeleton = mesh->GetSkeleton())
	{
		animation = skeleton->FindAnimation(name);
		if (const auto file = animation ? std::nullopt : GltfFile::Load("sqb", name))
			animation = skeleton->AddClipOf(*file, name, m_nLastID);
	}
	return animation ? animation->nID : -1;
}

// ---- Animations by number

std::shared_ptr<Animation> AnimationManager::FindAnimation(int32_t id) const
{
	for (const auto &[name, skeleton] : m_Skeletons)
		if (Animation *animation = skeleton ? skeleton->FindAnimation(id) : nullptr)
			return {skeleton, animation};
	return nullptr;
}

void AnimationManager::SetLoop(int32_t animation, bool loop)
{
	if (const auto found = FindAnimation(animation))
		found->bLoop = loop;
}

float AnimationManager::GetAnimationLength(int32_t animation) const
{
	const auto found = FindAnimation(animation);
	return found ? found->GetLength() : 0;
}

void AnimationManager::PlayNodeAnimation(AnimationInfo &info, KRMATRIX &matrix, KRScaledTime time, Node &node)
{
	const std::shared_ptr<Animation> animation = FindAnimation(info.nAnimation);
	if (!animation || !animation->pClip)
		return;
	const Clip &clip = *animation->pClip;
	// A changed offset restarts the same animation as well. The start lies at minus the offset:
	// with -5000, node time 5000 is second 0.
	if (info.playback.GetAnimation() != animation.get() || info.tStartedWith != info.tOffset)
	{
		info.playback.Start(animation.get(), -info.tOffset, 0);
		info.tStartedWith = info.tOffset;
		info.vLastPosition = clip.At(0).Get(0).position;
	}

	PendingEvents events;
	info.playback.Advance(time, &events);
	matrix = ToMatrix(clip.At(info.playback.GetPosition()).Get(0));
	info.vOffset = matrix.GetPos() - std::exchange(info.vLastPosition, matrix.GetPos());

	// An event may delete the node, which the handle notices. The events belong to the skeleton,
	// which `animation` keeps alive until the loop is done.
	for (const Handle<Node> listener(&node); listener && !events.IsEmpty();)
		RunAnimationEvent(events.TakeFirst(), node);
}
