#include "game/ai/AIManager.h"

#include "game/ai/AITuning.h"

AIManager *gAIManager = nullptr;

AIManager::AIManager() : m_pTuning(std::make_unique<AITuning>())
{
	RegisterAs("aim");
	gAIManager = this;
}

AIManager::~AIManager()
{
	gAIManager = nullptr;
}

void AIManager::Cleanup() {}
