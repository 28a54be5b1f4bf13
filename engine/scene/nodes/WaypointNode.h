#pragma once

#include "engine/scene/BoneNode.h"

// Marks a place ("waypoint"), and shows nothing.
class WaypointNode : public BoneNode
{
public:
	WaypointNode();

	float GetRadius() const { return m_fRadius; } // of the place
	void RenderGeometry(BaseCameraNode *, uint32_t, KRAbsoluteTime) override {}
	uint32_t GetCommandHandlerType() const override { return FourCC("Wayp"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	float m_fRadius = 10;
};
