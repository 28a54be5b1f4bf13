#pragma once

#include "engine/script/Manager.h"

#include <span>
#include <string>
#include <vector>

// A scope: the picture laid over the view, all of it, and the steps of its zoom.
struct ZoomData
{
	static constexpr uint32_t COLOR = 0xC3AA80FF; // of every picture

	std::string sName;
	int32_t nTexture = -1;     // a handle of the texture manager; without one there are no levels
	std::vector<float> levels; // fields of view in degrees
};

// The scopes of the weapons and the goggles of this level.
class ZoomManager : public Manager
{
public:
	static constexpr size_t MOST_TYPES = 8, MOST_LEVELS = 8;

	ZoomManager();
	~ZoomManager() override;
	void Cleanup() override;

	// Its index, the old one when the name is known; -1 when the table is full. Without levels it has one, of 50.
	int32_t RegisterZoomType(const char *name, std::span<const float> levels = {});
	const ZoomData *GetZoomData(int32_t index) const; // null for none; good until the next Cleanup

private:
	std::vector<ZoomData> m_Types;
};

extern ZoomManager *gZoomManager;
