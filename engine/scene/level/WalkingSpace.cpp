#include "engine/scene/level/WalkingSpace.h"

#include "engine/scene/level/KRSceneContainer.h"

void WalkingSpace::SetScene(KRSceneContainer *scene)
{
	if (m_pScene)
		std::erase(m_pScene->m_ObstacleSpaces, this);
	m_pScene = scene;
	if (m_pScene)
		m_pScene->m_ObstacleSpaces.push_back(this);
}
