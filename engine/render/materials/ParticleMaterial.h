#pragma once

#include "engine/render/materials/BaseMaterial.h"

// Smoke, dust and sparks: one texture, unlit, blended by its alpha or added to the picture.
class ParticleMaterial : public BaseMaterial
{
public:
	explicit ParticleMaterial(const char *name = nullptr) : BaseMaterial(8, name) {}

	void ListFields(Record &record) override;
	int32_t SetupPass(uint32_t renderFlags, int32_t pass, KRAbsoluteTime now) override;

	bool FollowsVelocity() const { return m_bVelocity; } // each particle lies along its way, else it faces the camera

protected:
	bool ParseChunk(const std::string &key, TextReader &text) override;

private:
	TextureMap m_DiffuseMap;
	uint32_t m_dwKind = 1; // stored only, as is "animated"
	bool m_bFire = false, m_bAnimated = false, m_bVelocity = false;
};
