#pragma once

#include "engine/files/GltfFile.h"
#include "engine/mesh/MeshManager.h"
#include "engine/mesh/animation/AnimationManager.h"
#include "engine/render/tests/RenderAssets.h"

// A small figure with all that a soldier has, whose every movement is a formula.
namespace Puppet
{

enum Bone : int32_t
{
	PELVIS,
	THIGH,
	SPINE,
	CHEST,
	ARM,
	FOREARM,
	HAND,
	HEAD,
	FLOAT,
	JAW,
	BONES
};

enum Slot : int32_t
{
	IDLE = 0,    // a loop of 1 s
	WALK = 33,   // a loop of 1 s at 60 units a second, with two steps
	RUN = 37,    // a loop of 0.5 s at 150
	KICK = 50,   // 0.2 s
	RELOAD = 52, // 1 s, with events at its start, middle and end
	LADDER = 208,
	NO_CLIP = 49, // with two events
	NO_LINE = 300
};

extern const char *const COB, *const SEQ;
GltfFile MakeSkeleton(); // between spine and chest it has a joint that is no bone
// Of a joint in its parent's axes, when the clip of this name has run so long.
KRMATRIX GetMovement(const std::string &clip, const GltfJoint &joint, float seconds);

} // namespace Puppet

// Two by two units, facing +Z; its left half and its right half are a primitive each.
GltfFile MakePlate(const char *leftMaterial, const char *rightMaterial);
void PutModels(RenderAssets &assets); // "puppet", the skin "sleeve" on its hand, "plate", materials "red" and "green"

// Those models and the managers that load them.
struct ModelAssets : RenderAssets
{
	ModelAssets()
	{
		PutModels(*this);
		Start();
	}

	MeshManager meshes{500};
	AnimationManager animations;
};
