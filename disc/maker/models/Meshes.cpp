/*
 * Turns a shape's faces into a mesh with one primitive for each material, and bakes ambient
 * occlusion into the palette's texture coordinates. Shade first collects the palette faces as
 * obstacles, placed in the rig's spread pose if there is one. MakeMesh then measures each palette
 * face against them and hands the face, still in its described pose, to the Welder of its
 * material. Only when all faces are in are the welders emptied into the file.
 */
#include "disc/maker/models/Meshes.h"

#include "engine/collision/TriangleTree.h"

#include <algorithm>
#include <map>
#include <utility>

namespace
{
constexpr int SHADE_RAYS = 48;
constexpr float SHADE_REACH_CM = 22;
constexpr float FOOT_SHADE = 0.4f, FOOT_SHADE_HEIGHT_CM = 60; // the ground hides light from a figure's feet

// Bones joined by '+' share the corner equally, so two get 0.5 each; names beyond the room in
// "joints" are dropped before the weights are set. Without a rig the influence stays at its
// default.
GltfInfluence FindInfluence(const Rigging *rigging, const ShapeFace &face, const ShapeCorner &corner)
{
	GltfInfluence influence;
	if (!rigging)
		return influence;
	const std::vector<std::string_view> names = SplitList(corner.bones, '+');
	const size_t count = std::min(names.size(), influence.joints.size());
	for (size_t i = 0; i < count; ++i)
	{
		const int32_t bone = rigging->rig.Find(names[i], corner.left);
		if (bone < 0)
			face.source->Refuse("there is no bone " + Quoted(names[i]) + " in " + Quoted(rigging->rig.GetName()));
		influence.joints[i] = static_cast<uint16_t>(std::max(bone, 0));
		influence.weights[i] = 1 / static_cast<float>(count);
	}
	return influence;
}

// Ambient occlusion: the share of short rays from a place that meet the model itself.
class Shade
{
public:
	Shade(const Shape &shape, const Rigging *rigging, float reach) : m_pRigging(rigging), m_fReach(reach)
	{
		std::vector<CollisionTriangle> triangles;
		for (const ShapeFace &described : shape.faces)
		{
			// Faces of other materials cast no shade on the palette's.
			if (shape.materials[described.material] != PALETTE_MATERIAL)
				continue;
			const std::vector<ShapeCorner> corners = Spread(described).corners;
			// A fan from the first corner: five corners give three triangles. Welder::Add splits
			// faces the same way.
			for (size_t i = 2; i < corners.size(); ++i)
				triangles.push_back({corners[0].position, corners[i - 1].position, corners[i].position});
		}
		m_Tree = TriangleTree(triangles);
	}

	// For each corner. The rays start a quarter of the way into the face, since corners are often buried in a
	// neighbour.
	std::vector<float> Measure(const ShapeFace &described) const
	{
		// The rays must start in the same pose as the obstacles in the tree.
		const ShapeFace face = Spread(described);
		const KRVECTOR3 normal = face.GetNormal();
		KRVECTOR3 middle;
		for (const ShapeCorner &corner : face.corners)
			middle += corner.position / static_cast<float>(face.corners.size());
		std::vector<float> shades;
		for (const ShapeCorner &corner : face.corners)
		{
			// Lifted off the surface by a hundredth of the reach, so that the rays do not start
			// within the face itself.
			float shade = CastRays(Lerp(corner.position, middle, 0.25f) + normal * (m_fReach / 100), normal);
			// The share taken towards full shade is 0.4 at the ground, 0.2 at 30 cm and 0 from 60
			// cm up: at 30 cm, a shade of 0.5 becomes 0.6.
			if (m_pRigging && m_pRigging->rig.IsFigure())
				shade = Lerp(shade, 1, FOOT_SHADE * std::max(1 - corner.position.z / FOOT_SHADE_HEIGHT_CM, 0.0f));
			shades.push_back(shade);
		}
		return shades;
	}

private:
	// Works on its own copy of the face, and moves positions only, not the corners' normals.
	ShapeFace Spread(ShapeFace face) const
	{
		if (!m_pRigging)
			return face;
		for (ShapeCorner &corner : face.corners)
		{
			const auto [joints, weights] = FindInfluence(m_pRigging, face, corner);
			// Cleared because the loop sums the weighted places of all its bones into it.
			const KRVECTOR3 rest = std::exchange(corner.position, {});
			for (size_t i = 0; i < joints.size(); ++i)
				corner.position += TransformPoint(rest, m_pRigging->spread[joints[i]]) * weights[i];
		}
		return face;
	}

	// Along a sunflower's spiral, which lifted onto the hemisphere weights them by their cosine.
	float CastRays(KRVECTOR3 start, KRVECTOR3 normal) const
	{
		constexpr float GOLDEN_DEGREES = 137.508f;
		KRMATRIX around;
		MatFromNormal(&around, normal);
		float blocked = 0;
		for (float ray = 0; ray < SHADE_RAYS; ++ray)
		{
			// The squared distance from the axis, taken at the middle of each ray's equal portion.
			// The two roots below then make a direction of length 1.
			const float spread = (ray + 0.5f) / SHADE_RAYS;
			const KRVECTOR3 way =
			    YawDirection(ray * GOLDEN_DEGREES) * std::sqrt(spread) + WORLD_UP * std::sqrt(1 - spread);
			blocked += m_Tree.IsBlocked(start, TransformDirection(way, around) * m_fReach) ? 1 : 0;
		}
		return blocked / SHADE_RAYS;
	}

	const Rigging *m_pRigging;
	float m_fReach;
	TriangleTree m_Tree;
};

// Gathers faces into a primitive. Corners that are alike become one vertex, with the mean of their shades.
class Welder
{
public:
	Welder(const KRMATRIX &axes, const Rigging *rigging) : m_Axes(axes), m_pRigging(rigging) {}

	// Needs one uv for each corner, in the same order.
	void Add(const ShapeFace &face, const std::vector<KRVECTOR2> &uvs)
	{
		std::vector<uint32_t> vertices;
		for (size_t i = 0; i < uvs.size(); ++i)
			vertices.push_back(FindVertex(face, face.corners[i], uvs[i]));
		for (size_t i = 2; i < vertices.size(); ++i)
			m_Primitive.indices.insert(m_Primitive.indices.end(), {vertices[0], vertices[i - 1], vertices[i]});
	}

	// Moves the primitive out, so it is the last call on a welder.
	GltfPrimitive Finish(std::string material)
	{
		m_Primitive.material = std::move(material);
		return std::move(m_Primitive);
	}

private:
	uint32_t FindVertex(const ShapeFace &face, const ShapeCorner &corner, KRVECTOR2 uv)
	{
		const GltfInfluence influence = FindInfluence(m_pRigging, face, corner);
		// Scaled so that rounding joins normals that differ slightly: 0.700 and 0.704 both become
		// 35. Positions must match exactly. The key leaves out uv.y, which holds a palette
		// corner's shade and is averaged below.
		const KRVECTOR3 at = corner.position, normal = corner.normal * 50;
		const Key key = {{at.x, at.y, at.z, std::round(normal.x), std::round(normal.y), std::round(normal.z), uv.x},
		                 influence.joints};
		// The count of vertices so far is the new one's index; for a known key, emplace changes
		// nothing and returns the old one.
		const auto [found, isNew] = m_Vertices.emplace(key, static_cast<uint32_t>(m_Uses.size()));
		if (isNew)
		{
			m_Primitive.positions.push_back(TransformPoint(at, m_Axes));
			m_Primitive.normals.push_back(Normalized(TransformDirection(normal, m_Axes)));
			m_Primitive.uvs.push_back(uv);
			if (m_pRigging)
				m_Primitive.influences.push_back(influence);
			m_Uses.push_back(0);
		}
		const uint32_t vertex = found->second;
		// A running mean: shades of 0.2, 0.4 and 0.6 leave 0.2, 0.3 and 0.4 in turn. The counts
		// are floats so that 1 / count is not cut to 0.
		m_Primitive.uvs[vertex].y = Lerp(m_Primitive.uvs[vertex].y, uv.y, 1 / ++m_Uses[vertex]);
		return vertex;
	}

	using Key = std::pair<std::array<float, 7>, std::array<uint16_t, 4>>;

	KRMATRIX m_Axes;
	const Rigging *m_pRigging;
	GltfPrimitive m_Primitive;
	std::map<Key, uint32_t> m_Vertices;
	std::vector<float> m_Uses;
};
} // namespace

GltfFile MakeMesh(const Clause &heading, const Shape &shape, const Rigging *rigging)
{
	const Shade shade(shape, rigging, heading.GetNumber("shade", SHADE_REACH_CM));
	// Indexed by the material's number, so a material without faces still gets its primitive, an
	// empty one.
	std::vector<Welder> welders(shape.materials.size(),
	                            Welder(GetGameAxes(rigging ? rigging->rig.GetHeading() : heading), rigging));
	for (const ShapeFace &face : shape.faces)
	{
		std::vector<KRVECTOR2> uvs;
		// The colour picks the column and the shade the row, from the first when open to the last
		// when wholly hidden. The halves aim at the middle of a texel, so colour 3 lies at 3.5
		// columns.
		if (shape.materials[face.material] == PALETTE_MATERIAL)
			for (float hidden : shade.Measure(face))
				uvs.push_back({(static_cast<float>(face.colour) + 0.5f) / PALETTE_COLUMNS,
				               Lerp(0.5f, PALETTE_ROWS - 0.5f, hidden) / PALETTE_ROWS});
		else
			for (const ShapeCorner &corner : face.corners)
				uvs.push_back(corner.uv);
		welders[face.material].Add(face, uvs);
	}

	GltfFile file;
	for (size_t i = 0; i < welders.size(); ++i)
	{
		// The first primitive has the bare name, later ones add their index, as in "_1"; materials
		// other than the palette keep their own name.
		const std::string own = heading.names[0] + (i > 0 ? "_" + std::to_string(i) : "");
		file.primitives.push_back(
		    welders[i].Finish(shape.materials[i] == PALETTE_MATERIAL ? own : std::string(shape.materials[i])));
	}
	// The joints get default moves, one for each bone, since the spread pose serves only to
	// measure shade.
	if (rigging)
		file.joints = rigging->rig.GetJoints(Moves(rigging->spread.size()), true);
	return file;
}
