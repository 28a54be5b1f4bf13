#pragma once

#include "disc/maker/levels/Atlas.h"

#include <map>
#include <memory>

class KRRenderable;
class KRZone;

namespace levels
{

// The triangles of one renderable while they are gathered. Places are in metres.
class Batch
{
public:
	struct Vertex
	{
		KRVECTOR3 position, normal;
		KRVECTOR2 texture, lightMap, drift;
	};

	// Materials are drawn by rising rank. Corners that one face's pieces share become one vertex.
	void Add(int rank, const std::string &material, const std::vector<Vertex> &polygon);
	bool IsFull() const;
	std::unique_ptr<KRRenderable> MakeRenderable() const;

private:
	uint16_t Find(const Vertex &vertex);

	std::vector<Vertex> m_Vertices;
	std::map<std::pair<int, std::string>, std::vector<uint16_t>> m_Indices;
	size_t m_nIndices = 0;
};

std::string GetLightMapName(const Level &level, size_t page);
std::string GetDriftMaterial(const Level &level, const Surface &paving);
std::unique_ptr<KRZone> MakeZone(const Level &level, const std::deque<Face> &faces, const std::vector<Page> &pages,
                                 size_t page);
std::string MakeCollision(const std::deque<Face> &faces, int scene); // the bytes of its "obb"

} // namespace levels
