/*
 * Sorts the finished faces of a level into what is drawn and what is collided with. MakeZone takes
 * the faces of one light map page, spreads their pieces over the cells of a grid and gathers each
 * cell in a Batch, which becomes one or more renderables. A Batch must be asked whether it is full
 * before a polygon is added, since its indices have 16 bits. MakeCollision takes one scene's
 * faces, whatever their page, and groups them by material. Places stay in metres until the buffers
 * are filled.
 */
#include "disc/maker/levels/Zones.h"

#include "disc/maker/levels/Surfaces.h"
#include "engine/files/GltfFile.h"
#include "engine/render/geometry/IndexBuffer.h"
#include "engine/render/geometry/Renderable.h"
#include "engine/render/geometry/VertexBuffer.h"
#include "engine/scene/level/KRZone.h"

#include <algorithm>
#include <utility>

namespace levels
{
namespace
{
constexpr float CELL = 16; // metres; what is in one is seen and sorted together

template <class Value>
void FillStream(KRVertexBuffer &buffer, KRVertexBufferStreamType type, const std::vector<Batch::Vertex> &vertices,
                Value Batch::Vertex::*member, float factor = 1)
{
	// Value has to be the type that the stream was declared with, as the locked memory is written
	// as an array of it.
	std::ranges::transform(vertices, static_cast<Value *>(buffer.Lock(type)),
	                       [&](const Batch::Vertex &vertex) { return vertex.*member * factor; });
	buffer.Unlock(type);
}

// Out on the hills the cells grow, for little is in them.
std::pair<int, int> GetCell(const Level &level, const Face &face, KRVECTOR3 place)
{
	const Room *open = level.FindOpenRoom();
	// Indoor scenes are not divided: their faces share the cell (0, 0).
	if (!open || face.scene != open->scene)
		return {};
	const auto count = [](float from, float size)
	{
		// The cells are stretched to fill the room evenly. A length of 40 gives 3 cells of 13.3
		// metres, so 20 falls into cell 1. Up to 8 metres outside still counts as the border cell;
		// beyond that, everything on one side shares cell -1 or 3.
		const int cells = static_cast<int>(std::ceil(size / CELL));
		return from < -CELL / 2         ? -1
		       : from > size + CELL / 2 ? cells
		                                : std::clamp(int(from * cells / size), 0, cells - 1);
	};
	return {count(place.x - open->box.low.x, open->box.size.x), count(place.y - open->box.low.y, open->box.size.y)};
}

// Patterns go on from one face to the next, for they are laid from the world's origin.
KRVECTOR2 GetTexturePlace(const Face &face, const Surface &surface, KRVECTOR3 point)
{
	// Texture rows count downwards while the face's up points upwards, hence the minus here and
	// the 1 - below.
	if (surface.size > 0)
		return KRVECTOR2{Dot(point, face.across), -Dot(point, face.up)} * (1 / surface.size);
	const KRVECTOR2 place = face.ToPlane(point);
	return {place.x / face.size.x, 1 - place.y / face.size.y};
}

// What covers much comes late, when the depth buffer already hides a part of it.
int GetRank(const Face &face, const Face::Piece &piece)
{
	// Plain pieces get 0, patterned ones 1, the ground 2 and drifts 3.
	return piece.drift ? 3 : face.wear == Face::Wear::Ground ? 2 : piece.surface->shade != nullptr;
}
} // namespace

void Batch::Add(int rank, const std::string &material, const std::vector<Vertex> &polygon)
{
	Polygon corners;
	for (const Vertex &vertex : polygon)
		corners.push_back(vertex.position);
	for (const std::array<int, 3> &triangle : Triangulate(corners))
		for (int corner : triangle)
			m_Indices[{rank, material}].push_back(Find(polygon[corner]));
	// Counts high on purpose: a quad adds 6 indices but is counted as 12. So the number bounds the
	// vertices as well, of which a polygon adds at most one per corner.
	m_nIndices += 3 * polygon.size();
}

uint16_t Batch::Find(const Vertex &vertex)
{
	constexpr size_t RECENT = 96; // a face's pieces come one behind the other
	// Searches backwards and gives up after 96 vertices, which keeps the cost per corner constant.
	// A shared corner that lies further back is simply stored again.
	for (size_t i = m_Vertices.size(); i > 0 && i + RECENT > m_Vertices.size(); --i)
	{
		const Vertex &known = m_Vertices[i - 1];
		// Normal and drift need no comparison within a face, where the first is constant and the
		// second follows from the position. The match is exact, so shared corners must be equal to
		// the last bit.
		if (known.position == vertex.position && known.texture == vertex.texture && known.lightMap == vertex.lightMap)
			return static_cast<uint16_t>(i - 1);
	}
	m_Vertices.push_back(vertex);
	return static_cast<uint16_t>(m_Vertices.size() - 1);
}

bool Batch::IsFull() const
{
	constexpr size_t MOST_INDICES = 60000; // 16 bits count both them and the vertices
	// The limit leaves 65535 - 60000 = 5535 for the polygon that is added after a negative answer,
	// enough for 1845 corners.
	return m_nIndices > MOST_INDICES;
}

std::unique_ptr<KRRenderable> Batch::MakeRenderable() const
{
	constexpr auto LIGHT_MAP = KRVertexBufferStreamType(KRSTREAM_TEXCOORD0 + 1);
	constexpr auto OVERLAY = KRVertexBufferStreamType(KRSTREAM_TEXCOORD0 + 2);
	const auto count = static_cast<uint32_t>(m_Vertices.size());
	auto *vertices = new KRVertexBuffer({{KRSTREAM_POSITION, sizeof(KRVECTOR3)},
	                                     {KRSTREAM_NORMAL, sizeof(KRVECTOR3)},
	                                     {KRSTREAM_TEXCOORD0, sizeof(KRVECTOR2)},
	                                     {LIGHT_MAP, sizeof(KRVECTOR2)},
	                                     {OVERLAY, sizeof(KRVECTOR2)}},
	                                    count);
	FillStream(*vertices, KRSTREAM_POSITION, m_Vertices, &Vertex::position, UNITS_PER_METRE);
	FillStream(*vertices, KRSTREAM_NORMAL, m_Vertices, &Vertex::normal);
	FillStream(*vertices, KRSTREAM_TEXCOORD0, m_Vertices, &Vertex::texture);
	FillStream(*vertices, LIGHT_MAP, m_Vertices, &Vertex::lightMap);
	FillStream(*vertices, OVERLAY, m_Vertices, &Vertex::drift);

	auto *indices = new KRIndexBuffer;
	auto renderable = std::make_unique<KRRenderable>(vertices, indices);
	// The map is sorted by rank and then by material, which gives the drawing order. Each range
	// starts where the indices end so far, so it has to be registered before its own are appended.
	for (const auto &[key, range] : m_Indices)
	{
		renderable->AddMaterial({key.second, KRPRIMITIVETYPE_TRIANGLELIST,
		                         static_cast<uint32_t>(indices->m_Indices.size()), static_cast<uint32_t>(range.size()),
		                         0, count});
		indices->m_Indices.insert(indices->m_Indices.end(), range.begin(), range.end());
	}
	// Taken from the filled buffer and not from m_Vertices, so the bounds are in engine units like
	// the drawn positions.
	renderable->m_Bounds.SetMinMax(
	    static_cast<const KRVECTOR3 *>(vertices->GetStream(KRSTREAM_POSITION)->GetElements()), count);
	return renderable;
}

std::string GetLightMapName(const Level &level, size_t page)
{
	return level.name + "_light" + std::to_string(page);
}

std::string GetDriftMaterial(const Level &level, const Surface &paving)
{
	return level.name + "_sandy_" + paving.name;
}

std::unique_ptr<KRZone> MakeZone(const Level &level, const std::deque<Face> &faces, const std::vector<Page> &pages,
                                 size_t page)
{
	auto zone = std::make_unique<KRZone>();
	zone->SetLightMapTexture(GetLightMapName(level, page).c_str());
	std::map<std::pair<int, int>, Batch> cells;
	for (const Face &face : faces)
	{
		if (!face.IsDrawn() || face.patch.page != static_cast<int>(page))
			continue;
		for (const Face::Piece &piece : face.pieces)
		{
			std::vector<Batch::Vertex> polygon;
			for (const KRVECTOR3 &corner : piece.corners)
			{
				const KRVECTOR2 place = face.ToPlane(corner);
				polygon.push_back({corner,
				                   face.normal,
				                   GetTexturePlace(face, *piece.surface, corner),
				                   GetLightMapPlace(face, pages[page], corner),
				                   {place.x / face.size.x, place.y / face.size.y}});
			}
			// The centre of the piece decides, not that of the face, so a long face is shared out
			// among the cells it crosses.
			Batch &batch = cells[GetCell(level, face, GetCentre(piece.corners))];
			// The full batch becomes a renderable of its own and leaves an empty one in the same
			// cell, which goes on collecting.
			if (batch.IsFull())
				zone->AddRenderable(std::exchange(batch, {}).MakeRenderable());
			batch.Add(GetRank(face, piece),
			          piece.drift ? GetDriftMaterial(level, *piece.surface) : piece.surface->GetLook().GetMaterial(),
			          polygon);
		}
	}
	for (const auto &[cell, batch] : cells)
		zone->AddRenderable(batch.MakeRenderable());
	return zone;
}

std::string MakeCollision(const std::deque<Face> &faces, int scene)
{
	std::map<std::string, GltfPrimitive> byMaterial;
	for (const Face &face : faces)
	{
		if (face.scene != scene || !face.Collides())
			continue;
		for (const Face::Piece &piece : face.pieces)
		{
			// A piece without a surface is not seen but still stops things, under a material name
			// of its own.
			GltfPrimitive &primitive = byMaterial[piece.surface ? piece.surface->GetMaterial() : "barrier"];
			for (const std::array<int, 3> &triangle : Triangulate(piece.corners))
				for (int corner : triangle)
					primitive.indices.push_back(static_cast<uint32_t>(primitive.positions.size() + corner));
			for (const KRVECTOR3 &corner : piece.corners)
				primitive.positions.push_back(corner * UNITS_PER_METRE);
		}
	}
	GltfFile file;
	for (auto &[material, primitive] : byMaterial)
	{
		primitive.material = material;
		file.primitives.push_back(std::move(primitive));
	}
	return file.Write();
}

} // namespace levels
