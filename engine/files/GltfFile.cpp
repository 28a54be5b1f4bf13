/*
 * Turns a binary glTF file into joints, triangle primitives and clips in the game's axes and
 * units. The raw bytes are checked first, then tinygltf parses them into a model, then a Reader
 * checks and converts that model. Within the Reader, nodes come first, because skins, meshes and
 * clips look up the joints and world matrices made from them. Its checks share one fault, which
 * makes each later check fail too, and one budget of numbers. GltfFile::Read hands out a file only
 * if no fault was noted, so half-filled lists never leave it.
 */
#include "engine/files/GltfFile.h"

#include "engine/files/Asset.h"
#include "engine/files/GltfAxes.h"
#include "engine/foundation/Complaint.h"
#include "engine/foundation/KRMath.h"

#include <tiny_gltf.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <exception>
#include <limits>
#include <numeric>
#include <utility>

using namespace GltfAxes;

namespace
{

// Twelve bytes of magic, version and total length, then eight with the length and type of the
// chunk.
constexpr size_t HEADER_SIZE = 20; // of the file and of its first chunk, the JSON text
constexpr int DEEPEST_JSON = 64;
constexpr float LARGEST_NUMBER = 1e6f;      // so that sums and products of what was read stay finite
// 1e30 times 1e6 is 1e36, and a float reaches about 3.4e38, which leaves room for adding up a few
// such products.
constexpr float LARGEST_OF_INVERSE = 1e30f; // still finite when it is multiplied by such a number
constexpr size_t MOST_NODES = 0xFFFF;
constexpr int MOST_BUFFERS = 8;
// Accessors and meshes may be used again and again. Without a limit a small file could ask for any amount of memory.
constexpr uint64_t NUMBERS_PER_BYTE = 32;

// ---- Before the library sees the file

uint32_t WordAt(std::string_view bytes, size_t offset)
{
	// Little-endian, whatever the machine's own order. The caller makes sure that four bytes
	// follow the offset.
	uint32_t word = 0;
	for (size_t i = 0; i < 4; ++i)
		word |= uint32_t(uint8_t(bytes[offset + i])) << 8 * i;
	return word;
}

// The library descends into nested values by recursion, and gives every buffer its own copy of the file's numbers.
bool IsModest(std::string_view json)
{
	// In {"buffers":[{ the name stands at depth 1 and the brace of the first buffer at depth 2,
	// since a brace is counted before it raises the depth.
	constexpr int MEMBER_DEPTH = 1, ITEM_DEPTH = 2; // in the root, and in one of its lists
	int depth = 0, buffers = 0;
	bool quoted = false, inBuffers = false;
	for (size_t i = 0; i < json.size(); ++i)
	{
		const char c = json[i];
		if (quoted && c == '\\')
		{
			// Taken for "buffers" until the next string at this depth begins, so a disguised name
			// is counted rather than missed.
			inBuffers |= depth == MEMBER_DEPTH; // an escape may spell any name
			// Skips the escaped character, or \" would seem to end the string and brackets within
			// it would count.
			++i;
		}
		else if (c == '"')
		{
			// A string value at this depth clears the flag as well, which does no harm: the list
			// of buffers follows its name directly.
			if (!quoted && depth == MEMBER_DEPTH)
				inBuffers = json.substr(i).starts_with("\"buffers\"");
			quoted = !quoted;
		}
		else if (!quoted)
		{
			buffers += inBuffers && depth == ITEM_DEPTH && c == '{';
			depth += (c == '[' || c == '{') - (c == ']' || c == '}');
		}
		// Tested at each character, so the scan stops at the first excess. Whether the brackets
		// match is left to the library.
		if (depth > DEEPEST_JSON || buffers > MOST_BUFFERS)
			return false;
	}
	return true;
}

bool HasSoundChunks(std::string_view bytes)
{
	// The size test comes first, for WordAt reads up to byte 12 here. That word is the length
	// which the file states for itself.
	if (bytes.size() < HEADER_SIZE || !bytes.starts_with("glTF") || WordAt(bytes, 8) != bytes.size())
		return false;
	// Added in 64 bits, so a length near 4 GB cannot wrap round to a small end.
	const uint64_t jsonEnd = HEADER_SIZE + uint64_t(WordAt(bytes, 12));
	if (jsonEnd > bytes.size() || !IsModest(bytes.substr(HEADER_SIZE, jsonEnd - HEADER_SIZE)))
		return false;
	// Behind the JSON comes either nothing or a chunk that fits with its head of eight bytes. The
	// first comparison keeps WordAt from reading that head where there is none.
	return jsonEnd == bytes.size() ||
	       (jsonEnd + 8 <= bytes.size() && jsonEnd + 8 + WordAt(bytes, jsonEnd) <= bytes.size());
}

// Left alone, the library opens whatever file a buffer or a picture names. It takes these only if none is missing, and
// newer versions have more of them.
template <class Callbacks>
Callbacks RefuseAllFiles()
{
	Callbacks callbacks = {};
	callbacks.FileExists = [](auto &, void *) { return false; };
	callbacks.ExpandFilePath = [](auto &path, void *) { return path; };
	callbacks.ReadWholeFile = [](auto *, auto *, auto &, void *) { return false; };
	callbacks.WriteWholeFile = [](auto *, auto &, auto &, void *) { return false; };
	// The test depends on the template's parameter, so with a library that lacks this member the
	// branch is dropped instead of failing to compile.
	if constexpr (requires { callbacks.GetFileSizeInBytes; })
		callbacks.GetFileSizeInBytes = [](auto *, auto *, auto &, void *) { return false; };
	return callbacks;
}

bool IsInAnotherFile(const tinygltf::Buffer &buffer)
{
	// A buffer without a URI lies in the binary chunk, and a data URI carries its bytes in the
	// text.
	return !buffer.uri.empty() && !tinygltf::IsDataURI(buffer.uri);
}

bool Parse(std::string_view bytes, tinygltf::Model &model)
{
	tinygltf::TinyGLTF library;
	library.SetFsCallbacks(RefuseAllFiles<tinygltf::FsCallbacks>());
	// Accepts each picture without decoding it, for the Reader takes no more than the name of a
	// material.
	library.SetImageLoader([](auto...) { return true; }, nullptr);

	std::string error, warning;
	try
	{
		// The cast loses nothing, since HasSoundChunks has found the size equal to a 32-bit word.
		return library.LoadBinaryFromMemory(&model, &error, &warning, reinterpret_cast<const uint8_t *>(bytes.data()),
		                                    uint32_t(bytes.size())) &&
		       std::ranges::none_of(model.buffers, IsInAnotherFile);
	}
	catch (const std::exception &) // its containers throw for an empty buffer
	{
		return false;
	}
}

// ---- Numbers

template <class Item>
const Item *Find(const std::vector<Item> &items, int index)
{
	// Null for -1, by which the library marks a reference left out, and for an index past the end.
	// Where the two differ, the caller also looks at the sign of the index.
	return index >= 0 && size_t(index) < items.size() ? &items[index] : nullptr;
}

bool IsSane(double number)
{
	// Compared as a double, before the number is narrowed to a float.
	return std::abs(number) <= LARGEST_NUMBER; // false for a NaN
}

bool IsWithin(const KRMATRIX &matrix, float largest)
{
	const auto fits = [largest](float number) { return std::abs(number) <= largest; };
	return std::ranges::all_of(matrix.m, [&](auto &row) { return std::ranges::all_of(row, fits); });
}

template <class Stored>
double ReadAs(const uint8_t *bytes, bool normalized)
{
	Stored value;
	// Copied, because a stride or offset may leave the value unaligned.
	std::memcpy(&value, bytes, sizeof(value));
	// Normalized integers are divided by the largest of their type: a byte of 255 becomes 1, and
	// 51 becomes 0.2.
	return normalized ? double(value) / std::numeric_limits<Stored>::max() : double(value);
}

// NaN for a type that glTF does not have.
double ReadComponent(const uint8_t *bytes, const tinygltf::Accessor &accessor)
{
	switch (accessor.componentType)
	{
	case TINYGLTF_COMPONENT_TYPE_BYTE:
		return ReadAs<int8_t>(bytes, accessor.normalized);
	case TINYGLTF_COMPONENT_TYPE_UNSIGNED_BYTE:
		return ReadAs<uint8_t>(bytes, accessor.normalized);
	case TINYGLTF_COMPONENT_TYPE_SHORT:
		return ReadAs<int16_t>(bytes, accessor.normalized);
	case TINYGLTF_COMPONENT_TYPE_UNSIGNED_SHORT:
		return ReadAs<uint16_t>(bytes, accessor.normalized);
	case TINYGLTF_COMPONENT_TYPE_UNSIGNED_INT:
		return ReadAs<uint32_t>(bytes, false);
	case TINYGLTF_COMPONENT_TYPE_FLOAT:
		return ReadAs<float>(bytes, false);
	}
	// IsSane is false for it, so ReadNumbers reports a fault.
	return NAN;
}

KRVECTOR3 ToVector(const float *n)
{
	return {n[0], n[1], n[2]};
}

KRVECTOR3 ToPoint(const float *n)
{
	return PointToGame(ToVector(n));
}

KRQUATERNION ToRotation(const float *n)
{
	// Stored rotations may be off unit length and are normalized here. One too short for that
	// yields a default rotation instead of a division by almost zero.
	const float length = std::sqrt(n[0] * n[0] + n[1] * n[1] + n[2] * n[2] + n[3] * n[3]);
	if (length < 1e-6f)
		return {};
	return RotationToGame({n[0] / length, n[1] / length, n[2] / length, n[3] / length});
}

KRMATRIX ToMatrix(const float *n)
{
	KRMATRIX matrix;
	std::memcpy(matrix.m, n, sizeof(matrix.m));
	return MatrixToGame(matrix);
}

uint32_t ToColor(const float *n, size_t channels)
{
	// The first channel ends up in the highest byte, and a missing one counts as 1. With three
	// channels, {1, 0.5, 0} becomes 0xFF8000FF.
	uint32_t word = 0;
	for (size_t i = 0; i < 4; ++i)
		word = word << 8 | uint32_t(std::lround((i < channels ? std::clamp(n[i], 0.0f, 1.0f) : 1) * 255));
	return word;
}

float Determinant(const KRMATRIX &matrix)
{
	// The factor by which the matrix scales volumes, negative if it mirrors. The position has no
	// part in it.
	return Dot(matrix.GetRow(0), Cross(matrix.GetRow(1), matrix.GetRow(2)));
}

void Transform(GltfPrimitive &primitive, const KRMATRIX &matrix)
{
	for (KRVECTOR3 &position : primitive.positions)
		Vec3Transform(&position, &matrix);
	// Under an uneven scale, normals stay upright on their surface only if they go through the
	// transposed inverse. ReadNode has made sure that the numbers of this inverse are finite.
	const KRMATRIX inverse = Inverse(matrix);
	for (KRVECTOR3 &normal : primitive.normals)
	{
		Vec3TransformNormalTranspose(&normal, &inverse);
		Vec3Normalize(&normal);
	}
	if (Determinant(matrix) < 0) // a mirror turns the triangles inside out
		for (size_t i = 0; i < primitive.indices.size(); i += 3)
			std::swap(primitive.indices[i + 1], primitive.indices[i + 2]);
}

// Turns what the library parsed into a GltfFile, and believes none of it. After the first fault the steps go on with
// empty lists, and only that fault is told.
class Reader
{
public:
	// The budget for the whole file: one of 1000 bytes may be read as 32000 numbers, counting each
	// repeated use.
	Reader(const tinygltf::Model &model, size_t fileSize) : m_Model(model), m_nNumbersLeft(NUMBERS_PER_BYTE * fileSize)
	{
	}

	GltfFile Read();
	const char *GetFault() const { return m_pFault; }

private:
	struct Node
	{
		// -1 stands for a root here, and below for a node that is no joint.
		int32_t parent = -1;
		int32_t joint = -1;
		// ReadNode multiplies a root by the matrix of a default Node, so it relies on a new
		// KRMATRIX being the identity.
		KRMATRIX world;
	};

	bool Require(bool sound, const char *fault);
	bool Spend(uint64_t numbers);
	std::vector<float> ReadNumbers(int accessor, size_t width);
	template <class Convert>
	auto ReadValues(int accessor, size_t width, Convert convert);
	std::array<float, 16> ReadOwnNumbers(const std::vector<double> &numbers, std::initializer_list<float> otherwise);

	std::vector<int32_t> SortNodes();
	KRMATRIX ReadPlacement(const tinygltf::Node &node);
	void ReadNode(int32_t index);
	int32_t FindJoint(int node);
	void ReadSkin(const tinygltf::Skin &skin);
	void ReadMesh(const tinygltf::Node &node, const KRMATRIX &world);
	GltfPrimitive ReadPrimitive(const tinygltf::Primitive &stored, const tinygltf::Skin *skin);
	std::vector<uint32_t> ReadIndices(int accessor, size_t vertices);
	std::vector<GltfInfluence> ReadInfluences(int joints, int weights, const tinygltf::Skin &skin);
	void ReadChannel(const tinygltf::Animation &animation, const tinygltf::AnimationChannel &channel, GltfClip &clip);
	template <class Convert>
	auto ReadKeys(const tinygltf::AnimationSampler &sampler, size_t width, Convert convert);

	// Held by reference, so the model has to outlive the Reader.
	const tinygltf::Model &m_Model;
	uint64_t m_nNumbersLeft;
	// A pointer to the text, not a copy, so faults are given as literals.
	const char *m_pFault = nullptr;
	// Indexed like the model's nodes. Joints have numbers of their own, in the order in which
	// ReadNode adds them.
	std::vector<Node> m_Nodes;
	GltfFile m_File;
};

// False from the first fault on.
bool Reader::Require(bool sound, const char *fault)
{
	// The first fault is kept, as later ones may merely follow from it. A false answer therefore
	// means that something has failed by now, not necessarily this check.
	if (!sound && !m_pFault)
		m_pFault = fault;
	return !m_pFault;
}

bool Reader::Spend(uint64_t numbers)
{
	// Compared before the subtraction, which would otherwise wrap to a huge budget.
	if (!Require(numbers <= m_nNumbersLeft, "it uses its numbers too often"))
		return false;
	m_nNumbersLeft -= numbers;
	return true;
}

std::vector<float> Reader::ReadNumbers(int index, size_t width)
{
	// An accessor refers to a view and the view to a buffer. Any missing link leaves buffer null,
	// so one test covers all three.
	const tinygltf::Accessor *accessor = Find(m_Model.accessors, index);
	const tinygltf::BufferView *view = accessor ? Find(m_Model.bufferViews, accessor->bufferView) : nullptr;
	const tinygltf::Buffer *buffer = view ? Find(m_Model.buffers, view->buffer) : nullptr;
	if (!Require(buffer && !accessor->sparse.isSparse, "an accessor is missing, sparse or without a buffer"))
		return {};
	const int componentSize = tinygltf::GetComponentSizeInBytes(accessor->componentType);
	if (!Require(componentSize > 0 && tinygltf::GetNumComponentsInType(accessor->type) == int(width),
	             "an accessor has the wrong type"))
		return {};

	// A stride of 0 means that the elements are packed: three floats then lie 12 bytes apart.
	const uint64_t size = width * componentSize, stride = view->byteStride ? view->byteStride : size;
	const uint64_t available = buffer->data.size(), count = accessor->count;
	// Each value is held to the buffer's size first, so that adding two of them below cannot wrap.
	const bool small =
	    std::max<uint64_t>({view->byteOffset, view->byteLength, accessor->byteOffset, count}) <= available;
	// The last element needs no padding behind it: four elements of 12 bytes with a stride of 16
	// end at 3 * 16 + 12 = 60. A count of 0 is refused, as count - 1 would wrap, so a list that
	// was read without a fault is never empty. Spend comes last, but before the memory is taken.
	if (!Require(small && count > 0 && view->byteOffset + view->byteLength <= available &&
	                 accessor->byteOffset + (count - 1) * stride + size <= view->byteLength,
	             "an accessor reaches beyond its buffer") ||
	    !Spend(count * width))
		return {};

	std::vector<float> numbers(count * width);
	const uint8_t *first = buffer->data.data() + view->byteOffset + accessor->byteOffset;
	for (size_t i = 0; i < numbers.size(); ++i)
	{
		// With a width of 3, number 7 is component 1 of element 2.
		const double number = ReadComponent(first + i / width * stride + i % width * componentSize, *accessor);
		if (!Require(IsSane(number), "a number is too large or none at all"))
			return {};
		numbers[i] = float(number);
	}
	return numbers;
}

template <class Convert>
auto Reader::ReadValues(int accessor, size_t width, Convert convert)
{
	// Each call of convert gets a pointer to the width numbers of one element, and its return type
	// sets that of the list. After a fault there are no numbers, and the list is empty.
	const std::vector<float> numbers = ReadNumbers(accessor, width);
	std::vector<decltype(convert(numbers.data()))> values;
	values.reserve(numbers.size() / width);
	for (size_t i = 0; i < numbers.size(); i += width)
		values.push_back(convert(&numbers[i]));
	return values;
}

// Numbers that stand in the text, where they may be left out.
std::array<float, 16> Reader::ReadOwnNumbers(const std::vector<double> &numbers, std::initializer_list<float> otherwise)
{
	std::array<float, 16> result{};
	// The defaults also tell how many numbers are expected: 4 for a rotation, 16 for a matrix.
	// They stay in place after a fault, so callers can go on converting.
	std::ranges::copy(otherwise, result.begin());
	const bool sane = std::ranges::all_of(numbers, [](double number) { return IsSane(number); });
	if (!numbers.empty() && Require(sane && numbers.size() == otherwise.size(), "a node's placement is damaged"))
		std::ranges::copy(numbers, result.begin());
	return result;
}

// ---- Nodes and joints

// Parents first, and else in the file's order.
std::vector<int32_t> Reader::SortNodes()
{
	// This also keeps every joint's index within the 16 bits that ReadInfluences stores.
	if (!Require(m_Model.nodes.size() <= MOST_NODES, "it has too many nodes"))
		return {};
	m_Nodes.resize(m_Model.nodes.size());
	for (size_t parent = 0; parent < m_Nodes.size(); ++parent)
		for (int child : m_Model.nodes[parent].children)
			if (Require(Find(m_Nodes, child) && m_Nodes[child].parent < 0, "a node is missing or has two parents"))
				m_Nodes[child].parent = int32_t(parent);

	std::vector<int32_t> order;
	std::vector<bool> sorted(m_Nodes.size());
	for (size_t node = 0; node < m_Nodes.size(); ++node)
	{
		// Climbs from the node to the nearest ancestor that is already in the list, then reverses
		// the new stretch. If node 0 hangs on 2 and 2 on the root 1, the climb appends 0, 2, 1,
		// which becomes 1, 2, 0.
		const size_t first = order.size();
		int32_t ancestor = int32_t(node);
		for (; ancestor >= 0 && !sorted[ancestor]; ancestor = m_Nodes[ancestor].parent)
		{
			sorted[ancestor] = true;
			order.push_back(ancestor);
		}
		// The climb ends at -1, at a node of an earlier round, or at one from this round. Only the
		// last is a ring, so the search begins at first.
		if (!Require(std::find(order.begin() + first, order.end(), ancestor) == order.end(), "its nodes form a ring"))
			return {};
		std::reverse(order.begin() + first, order.end());
	}
	return order;
}

KRMATRIX Reader::ReadPlacement(const tinygltf::Node &node)
{
	// A matrix takes the place of the three separate parts.
	if (!node.matrix.empty())
		return ToMatrix(ReadOwnNumbers(node.matrix, {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}).data());

	const KRVECTOR3 position = ToPoint(ReadOwnNumbers(node.translation, {0, 0, 0}).data());
	const KRQUATERNION rotation = ToRotation(ReadOwnNumbers(node.rotation, {0, 0, 0, 1}).data());
	const auto scale = ReadOwnNumbers(node.scale, {1, 1, 1});
	KRMATRIX placement, stretch;
	// The file's Y is the game's Z, so the second and third factors change places. The flipped
	// sign of an axis doesn't matter to a scale.
	stretch.m[0][0] = scale[0];
	stretch.m[1][1] = scale[2];
	stretch.m[2][2] = scale[1];
	MatPosRotQuaternion(&placement, &rotation, position);
	// Vectors are rows here, so the left factor acts first: scale, then rotation and position.
	return stretch * placement;
}

void Reader::ReadNode(int32_t index)
{
	const tinygltf::Node &stored = m_Model.nodes[index];
	Node &node = m_Nodes[index];
	// SortNodes puts parents first, so the parent's world matrix and joint are final by now.
	const Node parent = node.parent >= 0 ? m_Nodes[node.parent] : Node{};
	const KRMATRIX local = ReadPlacement(stored);
	node.world = local * parent.world;
	// Later steps rely on both checks: Transform and the joints use the world matrix and its
	// inverse.
	if (!Require(IsWithin(node.world, LARGEST_NUMBER), "a node lies too far out") ||
	    !Require(IsWithin(Inverse(node.world), LARGEST_OF_INVERSE), "a node is scaled to almost nothing"))
		return;

	// Two kinds of node don't become joints: a mesh without children, and an unnamed root that
	// merely holds others together. Such a root may still have a scale, which reaches its children
	// through the world matrix.
	const bool holdsMesh = stored.mesh >= 0 && stored.children.empty();
	const bool groupsRoots = stored.name.empty() && node.parent < 0 && stored.matrix.empty() &&
	                         stored.translation.empty() && stored.rotation.empty() && !stored.children.empty();
	if (holdsMesh || groupsRoots)
		return;

	// Taken before the joint is added, so it is the new joint's index. A parent's index is always
	// the smaller one.
	node.joint = int32_t(m_File.joints.size());
	GltfJoint &joint = m_File.joints.emplace_back();
	joint.name = stored.name;
	joint.parent = parent.joint;
	joint.position = local.GetPos();
	QuatRotationMatrix(&joint.rotation, &local);
	QuatNormalize(&joint.rotation);
	// From the pose in which the nodes are stored. ReadSkin replaces it for joints that a skin
	// lists.
	joint.inverseBind = Inverse(node.world);
}

// For a node that is to bear vertices or to move; 0 after a fault.
int32_t Reader::FindJoint(int index)
{
	constexpr float SCALE_TOLERANCE = 0.01f;
	// The determinant is the cube of an even scale, so 1.01 already gives about 1.03 and is
	// refused. A mirrored joint gives -1 and is refused too.
	const Node *node = Find(m_Nodes, index);
	const bool sound = Require(node && node->joint >= 0, "a skin or clip names a node that is no joint") &&
	                   Require(std::abs(Determinant(node->world) - 1) < SCALE_TOLERANCE, "a joint is scaled");
	return sound ? node->joint : 0;
}

void Reader::ReadSkin(const tinygltf::Skin &skin)
{
	// A skin that stores no matrices gives its joints default ones, in place of those from
	// ReadNode.
	std::vector<KRMATRIX> matrices(skin.joints.size());
	if (skin.inverseBindMatrices >= 0)
		matrices = ReadValues(skin.inverseBindMatrices, 16, ToMatrix);
	for (size_t i = 0; i < skin.joints.size(); ++i)
	{
		const int32_t joint = FindJoint(skin.joints[i]);
		// After a fault FindJoint answers 0, and there may be no joint at all. Require is false
		// then, which keeps the index from being used.
		if (Require(i < matrices.size(), "a skin has too few matrices"))
			m_File.joints[joint].inverseBind = matrices[i];
	}
}

// ---- Meshes

void Reader::ReadMesh(const tinygltf::Node &node, const KRMATRIX &world)
{
	const tinygltf::Mesh *mesh = Find(m_Model.meshes, node.mesh);
	const tinygltf::Skin *skin = Find(m_Model.skins, node.skin);
	// A node without a skin has -1; any other index has to lead to one.
	if (!Require(mesh && (skin || node.skin < 0), "a node names a mesh or skin that is missing"))
		return;
	for (const tinygltf::Primitive &stored : mesh->primitives)
	{
		GltfPrimitive primitive = ReadPrimitive(stored, skin);
		// This fails after any earlier fault as well, so Transform below gets only whole triangles
		// whose corners exist.
		if (!Spend(sizeof(primitive) + primitive.material.size())) // any number of nodes may hold one mesh
			return;
		if (!skin) // a skinned mesh is placed by its joints alone
			Transform(primitive, world);
		m_File.primitives.push_back(std::move(primitive));
	}
}

GltfPrimitive Reader::ReadPrimitive(const tinygltf::Primitive &stored, const tinygltf::Skin *skin)
{
	const auto attribute = [&stored](const char *name)
	{
		// -1 for an attribute that isn't there. Normals, texture coordinates and colors may be
		// absent, whereas for positions, joints and weights ReadNumbers makes a fault of it.
		const auto found = stored.attributes.find(name);
		return found == stored.attributes.end() ? -1 : found->second;
	};
	const tinygltf::Material *material = Find(m_Model.materials, stored.material);
	// The answers can be ignored here, for the fault is remembered and the file refused in the
	// end.
	Require(stored.mode == TINYGLTF_MODE_TRIANGLES, "a primitive is no list of triangles");
	Require(material || stored.material < 0, "a material is missing");

	GltfPrimitive primitive;
	primitive.material = material ? material->name : "";
	primitive.positions = ReadValues(attribute("POSITION"), 3, ToPoint);
	if (const int normals = attribute("NORMAL"); normals >= 0)
		primitive.normals = ReadValues(normals, 3, [](const float *n) { return DirectionToGame(ToVector(n)); });
	if (const int uvs = attribute("TEXCOORD_0"); uvs >= 0)
		primitive.uvs = ReadValues(uvs, 2, [](const float *n) { return KRVECTOR2{n[0], n[1]}; });
	if (const tinygltf::Accessor *colors = Find(m_Model.accessors, attribute("COLOR_0")))
	{
		// Any type but three channels is read as four, and ReadNumbers refuses it if it isn't
		// that.
		const size_t channels = colors->type == TINYGLTF_TYPE_VEC3 ? 3 : 4;
		primitive.colors =
		    ReadValues(attribute("COLOR_0"), channels, [=](const float *n) { return ToColor(n, channels); });
	}
	if (skin)
		primitive.influences = ReadInfluences(attribute("JOINTS_0"), attribute("WEIGHTS_0"), *skin);

	const size_t vertices = primitive.positions.size();
	// An empty list means that the attribute is absent; otherwise there is one entry for each
	// vertex.
	for (size_t count :
	     {primitive.normals.size(), primitive.uvs.size(), primitive.colors.size(), primitive.influences.size()})
		Require(count == 0 || count == vertices, "the lists of a primitive differ in length");
	primitive.indices = ReadIndices(stored.indices, vertices);
	return primitive;
}

std::vector<uint32_t> Reader::ReadIndices(int accessor, size_t vertices)
{
	// Without an accessor, each three vertices in a row form a triangle.
	std::vector<uint32_t> indices(vertices);
	std::iota(indices.begin(), indices.end(), 0);
	// Indices survive the way through float, which holds whole numbers exactly up to 16777216, far
	// above LARGEST_NUMBER. A negative one goes through int32_t to become a huge unsigned number,
	// which the range check below refuses.
	if (accessor >= 0)
		indices = ReadValues(accessor, 1, [](const float *n) { return uint32_t(int32_t(*n)); });
	Require(indices.size() % 3 == 0 && std::ranges::all_of(indices, [=](uint32_t index) { return index < vertices; }),
	        "a triangle lacks a corner");
	return indices;
}

std::vector<GltfInfluence> Reader::ReadInfluences(int jointAccessor, int weightAccessor, const tinygltf::Skin &skin)
{
	const std::vector<float> joints = ReadNumbers(jointAccessor, 4), weights = ReadNumbers(weightAccessor, 4);
	if (!Require(joints.size() == weights.size(), "joints and weights differ in number"))
		return {};

	std::vector<GltfInfluence> influences(joints.size() / 4);
	for (size_t i = 0; i < joints.size(); ++i)
	{
		// The four weights of the vertex to which number i belongs: for i = 6 they start at 4.
		const float *four = &weights[i / 4 * 4];
		const float sum = four[0] + four[1] + four[2] + four[3];
		// The stored number counts within the skin's own list, which names a node, and FindJoint
		// turns that into our joint. All four have to be valid, even those with a weight of 0.
		const int *node = Find(skin.joints, int(joints[i]));
		if (!Require(node && weights[i] >= 0 && sum > 0, "a vertex follows no joint"))
			return {};
		influences[i / 4].joints[i % 4] = uint16_t(FindJoint(*node));
		// Divided by the sum so that the four add up to 1: weights of 2, 1, 1, 0 become 0.5, 0.25,
		// 0.25, 0.
		influences[i / 4].weights[i % 4] = weights[i] / sum;
	}
	return influences;
}

// ---- Clips

template <class Convert>
auto Reader::ReadKeys(const tinygltf::AnimationSampler &sampler, size_t width, Convert convert)
{
	GltfKeys<decltype(convert(nullptr))> keys;
	keys.times = ReadNumbers(sampler.input, 1);
	const auto values = ReadValues(sampler.output, width, convert);
	// The key of a spline stands between its two tangents, which we do without.
	const size_t step = sampler.interpolation == "CUBICSPLINE" ? 3 : 1;
	// For a spline this takes values 1, 4, 7 and so on, and otherwise every value from 0 on.
	for (size_t i = step / 2; i < values.size(); i += step)
		keys.values.push_back(values[i]);
	// If this holds, there is at least one time, as ReadNumbers refuses empty accessors, so
	// times[0] exists. Equal times in a row are let through.
	if (Require(keys.times.size() == keys.values.size(), "a clip's times and values differ in number"))
		Require(keys.times[0] >= 0 && std::ranges::is_sorted(keys.times), "a clip's times do not rise");
	return keys;
}

void Reader::ReadChannel(const tinygltf::Animation &animation, const tinygltf::AnimationChannel &channel,
                         GltfClip &clip)
{
	// Channels for scales or morph weights are passed over without a fault.
	if (channel.target_path != "translation" && channel.target_path != "rotation")
		return;
	const tinygltf::AnimationSampler *sampler = Find(animation.samplers, channel.sampler);
	const int32_t joint = FindJoint(channel.target_node);
	if (!Require(sampler, "a clip's sampler is missing"))
		return;

	// The two kinds of channel for one joint share a track. A second channel of the same kind
	// replaces the keys of the first.
	auto track = std::ranges::find(clip.tracks, joint, &GltfTrack::joint);
	// Inserting may move the tracks in memory, so the iterator is taken anew from the result.
	if (track == clip.tracks.end())
		track = clip.tracks.insert(track, {joint, {}, {}});
	if (channel.target_path == "translation")
		track->positions = ReadKeys(*sampler, 3, ToPoint);
	else
		track->rotations = ReadKeys(*sampler, 4, ToRotation);
}

GltfFile Reader::Read()
{
	// Skins follow the nodes because they overwrite the inverse bind matrices that ReadNode sets.
	for (int32_t node : SortNodes())
		ReadNode(node);
	for (const tinygltf::Skin &skin : m_Model.skins)
		ReadSkin(skin);
	for (size_t node = 0; node < m_Nodes.size(); ++node)
		if (m_Model.nodes[node].mesh >= 0)
			ReadMesh(m_Model.nodes[node], m_Nodes[node].world);
	for (const tinygltf::Animation &animation : m_Model.animations)
	{
		GltfClip &clip = m_File.clips.emplace_back();
		clip.name = animation.name;
		for (const tinygltf::AnimationChannel &channel : animation.channels)
			ReadChannel(animation, channel, clip);
	}
	// Moves the result out, so a Reader serves for one call.
	return std::move(m_File);
}

std::nullopt_t Refuse(const std::string &name, const char *fault)
{
	// Complains and gives back an empty optional, so that a caller can do both in its return
	// statement.
	Complain(name, fault);
	return std::nullopt;
}

} // namespace

std::optional<GltfFile> GltfFile::Read(const std::string &name, std::string_view bytes)
{
	tinygltf::Model model;
	// The order matters: the library gets the bytes only after their lengths, nesting and number
	// of buffers have been checked.
	if (!HasSoundChunks(bytes) || !Parse(bytes, model))
		return Refuse(name, "it is no whole binary glTF file");

	Reader reader(model, bytes.size());
	GltfFile file = reader.Read();
	// The fault decides, not the contents, for the lists may be partly filled when it is set.
	if (reader.GetFault())
		return Refuse(name, reader.GetFault());
	return file;
}

std::optional<GltfFile> GltfFile::Load(const char *kind, const char *name)
{
	// Lives until Read has returned, for GetBytes is a view into it.
	const Asset asset(kind, name);
	if (!asset)
		return Refuse(std::string(name) + "." + kind, "there is no such file");
	return Read(asset.GetFileName(), asset.GetBytes());
}
