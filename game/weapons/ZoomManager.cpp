#include "game/weapons/ZoomManager.h"

#include "engine/foundation/Complaint.h"
#include "engine/render/textures/TextureManager.h"

#include <algorithm>

ZoomManager *gZoomManager = nullptr;

namespace
{
constexpr float PLAIN_LEVEL = 50;
}

ZoomManager::ZoomManager()
{
	m_Types.reserve(MOST_TYPES); // the records never move
	gZoomManager = this;
}

ZoomManager::~ZoomManager()
{
	ZoomManager::Cleanup();
	gZoomManager = nullptr;
}

void ZoomManager::Cleanup()
{
	for (const ZoomData &type : m_Types)
		if (type.nTexture >= 0)
			gTextureManager->ReleaseTexture(type.nTexture);
	m_Types.clear();
}

int32_t ZoomManager::RegisterZoomType(const char *name, std::span<const float> levels)
{
	if (const auto known = std::ranges::find(m_Types, name, &ZoomData::sName); known != m_Types.end())
		return static_cast<int32_t>(known - m_Types.begin());
	if (m_Types.size() == MOST_TYPES)
	{
		Complain(name, "there is no room for another scope");
		return -1;
	}

	ZoomData &type = m_Types.emplace_back();
	type.sName = name;
	type.nTexture = gTextureManager->AcquireTexture(type.sName == "scoperpg" ? "scopesniper" : name);
	if (type.nTexture >= 0 && levels.empty())
		type.levels = {PLAIN_LEVEL};
	else if (type.nTexture >= 0)
		type.levels.assign(levels.begin(), levels.begin() + std::min(levels.size(), MOST_LEVELS));
	return static_cast<int32_t>(m_Types.size()) - 1;
}

const ZoomData *ZoomManager::GetZoomData(int32_t index) const
{
	return index >= 0 && index < std::ssize(m_Types) ? &m_Types[index] : nullptr;
}
