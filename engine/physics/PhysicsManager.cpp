#include "engine/physics/PhysicsManager.h"

PhysicsManager *gPhysicsManager = nullptr;

struct PhysicsManager::Level
{
};

PhysicsManager::PhysicsManager() : m_pLevel(std::make_unique<Level>())
{
	gPhysicsManager = this;
	RegisterAs("phys");
}

PhysicsManager::~PhysicsManager()
{
	gPhysicsManager = nullptr;
}

void PhysicsManager::Cleanup()
{
	m_pLevel = std::make_unique<Level>();
}
