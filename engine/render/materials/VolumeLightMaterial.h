#pragma once

#include "engine/render/materials/BaseMaterial.h"

// The visible beam of a lamp in dusty air. Every beam is drawn with the texture "ffvlmap1".
class VolumeLightMaterial : public BaseMaterial
{
public:
	explicit VolumeLightMaterial(const char *name = nullptr);

	void ListFields(Record &record) override;
	int32_t SetupPass(uint32_t renderFlags, int32_t pass, KRAbsoluteTime now) override;
	bool IsBlended() const override { return true; }

protected:
	bool ParseChunk(const std::string &key, TextReader &text) override;

private:
	// The dust that drifts in the beam, in the order of the file: kept and not drawn
	enum DustValue
	{
		DUST1_REPEAT,
		DUST1_RATE_X,
		DUST1_RATE_Y,
		DUST1_OFFSET_X,
		DUST1_OFFSET_Y,
		DUST2_REPEAT,
		DUST2_RATE_X,
		DUST2_RATE_Y,
		DUST2_OFFSET_X,
		DUST2_OFFSET_Y,
		MAXIMUM_BRIGHTNESS,
		DUST_VALUE_COUNT
	};

	TextureMap m_DiffuseMap, m_DustMap, m_BeamMap;
	float m_aDust[DUST_VALUE_COUNT] = {7, 0.001f, 0.002f, 0, 0, 7.5f, 0.002f, 0.002f, 0, 0, 0.75f};
};
