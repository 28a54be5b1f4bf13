#pragma once

#include "engine/scene/level/KRSceneContainer.h"

// A scene that travels with the camera and is drawn behind all others. Layer n is the nth renderable of each zone; the
// first eight can turn about the vertical.
class Sky : public KRSceneContainer
{
public:
	static constexpr uint32_t CHUNK_SKY = 0x10002; // its section of a scenario

	explicit Sky(const char *name); // from the "scc" asset of that name; empty without one

	void SetRotationScale(uint32_t layer, float period); // seconds for a full turn, 0 for none
	void SetDetail(float detail) override;               // below 1, only its first material is drawn

	void LoadScenario(KRFile &section) override;
	void SaveScenario(KRFile &file, const KRStringList *names = nullptr) override;

private:
	class VisibilityBuild;
	class RenderableRefresh;

	std::array<float, 8> m_Periods{};
};
