#pragma once

#include "engine/foundation/KRTime.h"
#include "engine/script/Manager.h"

#include <memory>
#include <vector>

class ParticleBatch;
struct ParticleGroup;

// Draws the particles of all emitters that a view has seen, after its scenes: layer by layer, and all neighbours of one
// material in a single draw.
class ParticleManager : public Manager
{
public:
	static constexpr uint32_t PARTICLE_PASS = 0x11;

	ParticleManager(); // as the player's preferences say
	~ParticleManager() override;
	void Cleanup() override { m_RenderList.clear(); }

	// For emitters, but for those whose smoke hides somebody
	bool IsEnabled() const { return m_bEnabled; }
	void SetEnabled(bool enabled) { m_bEnabled = enabled; }
	bool IsHalfDetail() const { return m_bHalfDetail; }

	void AddParticleGroupToRenderList(const ParticleGroup &group);
	void RenderParticleGroups(uint32_t pass, KRAbsoluteTime time); // only in the particle pass, which empties the list

private:
	std::vector<Handle<const ParticleGroup>> m_RenderList;
	std::unique_ptr<ParticleBatch> m_pBatch;
	bool m_bEnabled, m_bHalfDetail;
};

extern ParticleManager *gParticleManager; // null while there is no picture
