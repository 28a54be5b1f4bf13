/*
 * Turns a GltfFile into the bytes of a binary glTF file by filling one tinygltf model and
 * serialising it at the end. Lists of values are converted to the file's axes and units, appended
 * to a single buffer and described by an accessor, whose place is what the rest of the model
 * refers to. Joints go in before the mesh and the clips, because parents and tracks name a joint
 * by its place among the nodes.
 */
#include "engine/files/GltfAxes.h"
#include "engine/files/GltfFile.h"
#include "engine/foundation/KRMath.h"

#include <tiny_gltf.h>

#include <algorithm>
#include <map>
#include <sstream>

using namespace GltfAxes;

namespace
{

constexpr int FLOAT = TINYGLTF_COMPONENT_TYPE_FLOAT;
constexpr int VERTICES = TINYGLTF_TARGET_ARRAY_BUFFER, INDICES = TINYGLTF_TARGET_ELEMENT_ARRAY_BUFFER;

// The element type is what convert returns, so bytes or matrices can replace the source values. An
// empty list gives an empty list: values[0] only stands in decltype and is never evaluated.
template <class Value, class Convert>
auto Converted(const std::vector<Value> &values, Convert convert)
{
	std::vector<decltype(convert(values[0]))> result(values.size());
	std::ranges::transform(values, result.begin(), convert);
	return result;
}

KRVECTOR3 StoredNormal(KRVECTOR3 normal)
{
	// The test also normalises the copy, so it must run before the normal is used. glTF wants unit
	// length; a normal without length becomes straight up in game axes.
	return DirectionToFile(Vec3Normalize(&normal) > 0 ? normal : KRVECTOR3{0, 0, 1});
}

KRQUATERNION StoredRotation(KRQUATERNION rotation)
{
	QuatNormalize(&rotation);
	return RotationToFile(rotation);
}

std::array<uint8_t, 4> StoredColor(uint32_t color)
{
	// Shifting puts red first whatever the machine's byte order: 0x11223344 is stored as 11, 22,
	// 33, 44.
	return {uint8_t(color >> 24), uint8_t(color >> 16), uint8_t(color >> 8), uint8_t(color)};
}

// glTF wants 0 where a joint has no weight.
std::array<uint16_t, 4> StoredJoints(GltfInfluence influence)
{
	for (size_t i = 0; i < 4; ++i)
		if (influence.weights[i] == 0)
			influence.joints[i] = 0;
	return influence.joints;
}

class Writer
{
public:
	explicit Writer(const GltfFile &file);
	std::string GetBytes() const;

private:
	template <class Value>
	int AddAccessor(const std::vector<Value> &values, int type, int componentType = FLOAT, int target = 0);
	int AddPositions(const std::vector<KRVECTOR3> &positions);
	int AddIndices(const GltfPrimitive &primitive);
	int AddTimes(const std::vector<float> &times);
	int AddMaterial(const std::string &name);
	int AddNode(const tinygltf::Node &node);

	void AddJoints(const std::vector<GltfJoint> &joints);
	void AddMesh(const std::vector<GltfPrimitive> &primitives);
	tinygltf::Primitive AddPrimitive(const GltfPrimitive &primitive, bool skinned);
	void AddClip(const GltfClip &clip);
	void AddChannel(tinygltf::Animation &animation, int joint, const char *path, int times, int values);

	tinygltf::Model m_Model;
	std::map<std::vector<float>, int> m_Times; // accessors, which tracks share
};

Writer::Writer(const GltfFile &file)
{
	m_Model.asset.version = "2.0";
	m_Model.scenes.emplace_back();
	m_Model.defaultScene = 0;
	AddJoints(file.joints); // first: a joint's place is its node's
	AddMesh(file.primitives);
	for (const GltfClip &clip : file.clips)
		AddClip(clip);
}

std::string Writer::GetBytes() const
{
	std::ostringstream stream;
	tinygltf::TinyGLTF().WriteGltfSceneToStream(&m_Model, stream, false, true);
	return stream.str();
}

template <class Value>
int Writer::AddAccessor(const std::vector<Value> &values, int type, int componentType, int target)
{
	m_Model.buffers.resize(1);
	std::vector<uint8_t> &data = m_Model.buffers[0].data;
	tinygltf::BufferView &view = m_Model.bufferViews.emplace_back();
	view.buffer = 0;
	view.byteOffset = data.size();
	view.byteLength = values.size() * sizeof(Value);
	view.target = target;
	const auto *bytes = reinterpret_cast<const uint8_t *>(values.data());
	data.insert(data.end(), bytes, bytes + view.byteLength);
	// Lists start at a multiple of four, which floats and 32-bit indices need. Five 16-bit indices
	// take 10 bytes, and (10 + 3) / 4 * 4 pads the buffer to 12; the view's length stays 10.
	data.resize((data.size() + 3) / 4 * 4);

	tinygltf::Accessor &accessor = m_Model.accessors.emplace_back();
	accessor.bufferView = int(m_Model.bufferViews.size() - 1);
	accessor.type = type;
	accessor.componentType = componentType;
	accessor.normalized = componentType == TINYGLTF_COMPONENT_TYPE_UNSIGNED_BYTE; // only colours are bytes
	accessor.count = values.size();
	return int(m_Model.accessors.size() - 1);
}

int Writer::AddPositions(const std::vector<KRVECTOR3> &positions)
{
	const std::vector<KRVECTOR3> stored = Converted(positions, PointToFile);
	const int accessor = AddAccessor(stored, TINYGLTF_TYPE_VEC3, FLOAT, VERTICES);
	// glTF demands the bounds of the positions as stored, so they are taken after the conversion,
	// which changes axes and scale. The list must not be empty, since minmax needs a first
	// element.
	for (float KRVECTOR3::*axis : {&KRVECTOR3::x, &KRVECTOR3::y, &KRVECTOR3::z})
	{
		const auto [lowest, highest] = std::ranges::minmax(stored, {}, axis);
		m_Model.accessors[accessor].minValues.push_back(lowest.*axis);
		m_Model.accessors[accessor].maxValues.push_back(highest.*axis);
	}
	return accessor;
}

int Writer::AddIndices(const GltfPrimitive &primitive)
{
	// 65535 vertices have 65534 as their highest index, which fits in 16 bits and stays below
	// 65535, the value glTF reserves. One vertex more and the indices take 32 bits.
	if (primitive.positions.size() > 0xFFFF)
		return AddAccessor(primitive.indices, TINYGLTF_TYPE_SCALAR, TINYGLTF_COMPONENT_TYPE_UNSIGNED_INT, INDICES);
	return AddAccessor(std::vector<uint16_t>(primitive.indices.begin(), primitive.indices.end()), TINYGLTF_TYPE_SCALAR,
	                   TINYGLTF_COMPONENT_TYPE_UNSIGNED_SHORT, INDICES);
}

int Writer::AddTimes(const std::vector<float> &times)
{
	// Equal lists of times share one accessor. A new one must not be empty; as its times rise, the
	// first and last are the bounds that glTF asks for: 0, 0.5, 2 gives 0 and 2.
	const auto [entry, isNew] = m_Times.try_emplace(times);
	if (isNew)
	{
		entry->second = AddAccessor(times, TINYGLTF_TYPE_SCALAR);
		m_Model.accessors.back().minValues = {times.front()};
		m_Model.accessors.back().maxValues = {times.back()};
	}
	return entry->second;
}

int Writer::AddMaterial(const std::string &name)
{
	if (name.empty())
		return -1;
	// Primitives with the same name share a material. A name not found gives the size of the list,
	// which is the place the new one takes: with only "rock" stored, "sand" gives 1.
	const size_t place =
	    std::ranges::find(m_Model.materials, name, &tinygltf::Material::name) - m_Model.materials.begin();
	if (place == m_Model.materials.size())
		m_Model.materials.emplace_back().name = name;
	return int(place);
}

int Writer::AddNode(const tinygltf::Node &node)
{
	m_Model.nodes.push_back(node);
	return int(m_Model.nodes.size() - 1);
}

void Writer::AddJoints(const std::vector<GltfJoint> &joints)
{
	if (joints.empty())
		return;

	tinygltf::Skin skin;
	tinygltf::Node roots;
	std::vector<KRMATRIX> worlds;
	for (const GltfJoint &joint : joints)
	{
		const KRVECTOR3 position = PointToFile(joint.position);
		const KRQUATERNION rotation = StoredRotation(joint.rotation);
		tinygltf::Node node;
		node.name = joint.name;
		node.translation = {position.x, position.y, position.z};
		node.rotation = {rotation.x, rotation.y, rotation.z, rotation.w};
		// The node is added before a child list is touched, as growing the nodes may move them.
		// Parents come earlier, so nodes[joint.parent] is already there; the nodes start empty, so
		// joint 3 is node 3.
		skin.joints.push_back(AddNode(node));
		(joint.parent >= 0 ? m_Model.nodes[joint.parent] : roots).children.push_back(skin.joints.back());

		KRMATRIX world;
		MatPosRotQuaternion(&world, &joint.rotation, joint.position);
		worlds.push_back(joint.parent >= 0 ? world * worlds[joint.parent] : world);
	}

	// The inverse takes a point from the mesh into the joint's axes. It is worked out in game
	// units, and only the result is converted.
	const auto storedInverse = [](const KRMATRIX &world) { return MatrixToFile(Inverse(world)); };
	skin.inverseBindMatrices = AddAccessor(Converted(worlds, storedInverse), TINYGLTF_TYPE_MAT4);
	m_Model.skins.push_back(skin);
	// The joints of a skin must have one root.
	m_Model.scenes[0].nodes.push_back(roots.children.size() == 1 ? roots.children[0] : AddNode(roots));
}

void Writer::AddMesh(const std::vector<GltfPrimitive> &primitives)
{
	// The skin belongs to the node, not to a primitive, so one primitive with influences makes the
	// whole mesh skinned.
	const bool skinned = std::ranges::any_of(primitives, [](auto &each) { return !each.influences.empty(); });
	tinygltf::Mesh mesh;
	for (const GltfPrimitive &primitive : primitives)
		if (!primitive.indices.empty())
			mesh.primitives.push_back(AddPrimitive(primitive, skinned));
	if (mesh.primitives.empty())
		return;

	m_Model.meshes.push_back(mesh);
	tinygltf::Node node;
	node.mesh = 0;
	// Skin 0 is the one that AddJoints made, so influences need joints in the same file.
	node.skin = skinned ? 0 : -1;
	m_Model.scenes[0].nodes.push_back(AddNode(node));
}

tinygltf::Primitive Writer::AddPrimitive(const GltfPrimitive &primitive, bool skinned)
{
	tinygltf::Primitive stored;
	stored.mode = TINYGLTF_MODE_TRIANGLES;
	stored.material = AddMaterial(primitive.material);
	stored.indices = AddIndices(primitive);
	stored.attributes["POSITION"] = AddPositions(primitive.positions);
	const auto add = [&](const char *attribute, const auto &values, int type, int componentType)
	{
		if (!values.empty())
			stored.attributes[attribute] = AddAccessor(values, type, componentType, VERTICES);
	};
	add("NORMAL", Converted(primitive.normals, StoredNormal), TINYGLTF_TYPE_VEC3, FLOAT);
	add("TEXCOORD_0", primitive.uvs, TINYGLTF_TYPE_VEC2, FLOAT);
	add("COLOR_0", Converted(primitive.colors, StoredColor), TINYGLTF_TYPE_VEC4, TINYGLTF_COMPONENT_TYPE_UNSIGNED_BYTE);

	// In a skinned mesh every vertex needs a joint: what names none follows the first.
	std::vector<GltfInfluence> influences = primitive.influences;
	// Growing appends default influences, joint 0 with weight 1. Without a skin the list is empty,
	// and add leaves both attributes out.
	influences.resize(skinned ? primitive.positions.size() : 0);
	add("JOINTS_0", Converted(influences, StoredJoints), TINYGLTF_TYPE_VEC4, TINYGLTF_COMPONENT_TYPE_UNSIGNED_SHORT);
	add("WEIGHTS_0", Converted(influences, [](auto &each) { return each.weights; }), TINYGLTF_TYPE_VEC4, FLOAT);
	return stored;
}

void Writer::AddClip(const GltfClip &clip)
{
	tinygltf::Animation animation;
	animation.name = clip.name;
	for (const auto &[joint, positions, rotations] : clip.tracks)
	{
		if (!positions.times.empty())
		{
			const int values = AddAccessor(Converted(positions.values, PointToFile), TINYGLTF_TYPE_VEC3);
			AddChannel(animation, joint, "translation", AddTimes(positions.times), values);
		}
		if (!rotations.times.empty())
		{
			const int values = AddAccessor(Converted(rotations.values, StoredRotation), TINYGLTF_TYPE_VEC4);
			AddChannel(animation, joint, "rotation", AddTimes(rotations.times), values);
		}
	}
	if (!animation.channels.empty())
		m_Model.animations.push_back(animation);
}

void Writer::AddChannel(tinygltf::Animation &animation, int joint, const char *path, int times, int values)
{
	// Each channel has a sampler of its own, whose place is the count before it is added. The
	// interpolation stays at its default, which is linear in glTF.
	tinygltf::AnimationChannel &channel = animation.channels.emplace_back();
	channel.sampler = int(animation.samplers.size());
	channel.target_node = joint;
	channel.target_path = path;
	tinygltf::AnimationSampler &sampler = animation.samplers.emplace_back();
	sampler.input = times;
	sampler.output = values;
}

} // namespace

std::string GltfFile::Write() const
{
	return Writer(*this).GetBytes();
}
