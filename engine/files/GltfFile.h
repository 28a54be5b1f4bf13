#pragma once

#include "engine/foundation/KRTypes.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Meshes ("msb"), skeletons with their clips ("skm"), lone clips ("sqb") and collision triangles ("obb") are all binary
// glTF. Here everything is in game units with Z up; only the stored bytes are in metres with Y up.

// The joints that one vertex follows, as places in GltfFile::joints. The weights add up to 1.
struct GltfInfluence
{
	std::array<uint16_t, 4> joints{};
	std::array<float, 4> weights{1, 0, 0, 0};
};

// Triangles of one material. Every list of vertex values is as long as the positions, or empty.
struct GltfPrimitive
{
	std::string material; // its name; empty for none
	std::vector<KRVECTOR3> positions;
	std::vector<KRVECTOR3> normals;
	std::vector<KRVECTOR2> uvs;   // from the picture's top left
	std::vector<uint32_t> colors; // 0xRRGGBBAA
	std::vector<GltfInfluence> influences;
	std::vector<uint32_t> indices; // three for each triangle, counter-clockwise seen from its front
};

// A joint at rest, relative to its parent. Vertices with influences are modelled around the joints at rest.
struct GltfJoint
{
	std::string name;
	int32_t parent = -1; // always an earlier joint; -1 for none
	KRVECTOR3 position;
	KRQUATERNION rotation;
	KRMATRIX inverseBind = {}; // from the mesh into the joint's axes; the writer works it out by itself
};

// Values at rising times in seconds; between them the way is straight.
template <class Value>
struct GltfKeys
{
	std::vector<float> times;
	std::vector<Value> values;
};

// What a clip does with one joint, relative to its parent. Without keys the position or rotation stays at rest.
struct GltfTrack
{
	int32_t joint = 0;
	GltfKeys<KRVECTOR3> positions;
	GltfKeys<KRQUATERNION> rotations;
};

// It lasts until its latest key. A loop's last key repeats its first.
struct GltfClip
{
	std::string name;
	std::vector<GltfTrack> tracks;
};

struct GltfFile
{
	// Nothing for a file that is cut or lies, after one log line with its name. In what is given back every number is
	// finite and every index fits. No other file is ever opened, whatever this one names.
	static std::optional<GltfFile> Read(const std::string &name, std::string_view bytes);
	static std::optional<GltfFile> Load(const char *kind, const char *name); // an asset; a missing one is logged too

	std::string Write() const; // the file's bytes; primitives without triangles and clips without keys are left out

	std::vector<GltfPrimitive> primitives; // in the file's order, already moved by the nodes that hold them
	std::vector<GltfJoint> joints;         // all nodes but those that only hold a mesh
	std::vector<GltfClip> clips;
};
